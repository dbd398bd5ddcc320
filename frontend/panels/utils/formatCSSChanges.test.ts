import {expect, test} from 'vitest';
import {formatCSSChanges, type ParsedRule} from './formatCSSChanges.ts';

/** Enough of a parser for rules that are written with no more than one declaration to a line. */
function parse(lines: string[]): ParsedRule[] {
  const rules: Array<ParsedRule & {properties: Array<{range: {startLine: number; endLine: number}}>}> = [];
  lines.forEach((line, startLine) => {
    if (line.includes('{')) {
      rules.push({selectorText: line.split('{')[0], styleRange: {startLine}, properties: []});
    }
    if (line.includes(':')) {
      const endLine = lines.findIndex((each, index) => index >= startLine && each.includes(';'));
      rules.at(-1)?.properties.push({range: {startLine, endLine}});
    }
  });
  return rules;
}

/** Lines that begin with "-" or "+" are changed. */
function changesOf(diff: string): string {
  const originalLines: string[] = [];
  const currentLines: string[] = [];
  const rows = diff.split('\n').map(line => {
    const type = {'-': 'deletion', '+': 'addition'}[line[0]] ?? 'equal';
    if (type !== 'addition') {
      originalLines.push(line.slice(1));
    }
    if (type !== 'deletion') {
      currentLines.push(line.slice(1));
    }
    return {type, originalLineNumber: originalLines.length, currentLineNumber: currentLines.length};
  });
  return formatCSSChanges({originalLines, currentLines, rows}, parse(originalLines), parse(currentLines));
}

test.each([
  ['nothing', ' .a {\n   color: red;\n }', ''],
  [
    'a declaration',
    ' .a {\n   top: 0;\n-  color: red;\n+  color: blue;\n }',
    '.a {\n  /* color: red; */\n  color: blue;\n}',
  ],
  [
    'two rules',
    ' .a {\n+  top: 0;\n }\n \n .b {\n-  top: 1px;\n }',
    '.a {\n  top: 0;\n}\n\n.b {\n  /* top: 1px; */\n}',
  ],
  ['a new rule', ' .a {\n+  top: 0;\n }\n+\n+.b {\n+  top: 1px;\n+}', '.a {\n  top: 0;\n}\n\n.b {\n  top: 1px;\n}'],
  [
    'a declaration of several lines',
    ' .a {\n   grid:\n-    "a"\n+    "b"\n+    "c"\n     "d";\n }',
    '.a {\n  /* grid: "a" "d"; */\n  grid: "b" "c" "d";\n}',
  ],
  ['a line with a comment', ' .a {\n-  top: 0; /* why */\n }', '.a {\n  /* top: 0; why */\n}'],
  ['a selector', '-.a {\n+.b {\n   top: 0;\n }', '/* .a { */\n.b {\n}'],
  ['a rule in one line', '-.a { top: 0; }\n+.a { top: 1px; }', '/* .a { top: 0; } */\n.a { top: 1px; }\n'],
])('the changes of %s can be copied as a style sheet', (_, diff, changes) => {
  expect(changesOf(diff)).toBe(changes);
});
