/*
 * Compares pairs of style sheets through `formatCSSChanges` and checks the exact text that would
 * be copied. The rules come straight from the parser, without the worker pool that the diff-based
 * entry point uses.
 */
import {expect, test} from 'vitest';
import {parseCSS} from '#entrypoints/formatter_worker/CSSRuleParser.ts';
import type {CSSRule} from '#models/formatter/FormatterActions.ts';
import {formatCSSChanges} from './formatCSSChanges.ts';

/**
 * The parser hands over rules in chunks through a callback. They are collected before returning,
 * which works because the callback runs during the call.
 */
function parse(text: string): CSSRule[] {
  const rules: CSSRule[] = [];
  parseCSS(text, ({chunk}) => rules.push(...chunk));
  return rules;
}

// Each row has a name, the original, the current text and the expected changes. Renaming `.a` to
// `.b` changes the path of every declaration inside, so they appear as removed under one and added
// under the other.
test.each([
  ['nothing but white space', '.a {\n  color: red;\n}', '.a{color:red}', ''],
  [
    'a declaration',
    '.a { top: 0; color: red; }',
    '.a { top: 0; color: blue; }',
    '.a {\n  /* color: red; */\n  color: blue;\n}',
  ],
  [
    'two rules',
    '.a {}\n.b { top: 1px /* why */ }',
    '.a { top: 0 }\n.b {}',
    '.a {\n  top: 0;\n}\n\n.b {\n  /* top: 1px; */\n}',
  ],
  [
    'a declaration of several lines',
    '.a {\n  grid:\n    "a"\n    "d";\n}',
    '.a {\n  grid:\n    "b"\n    "d";\n}',
    '.a {\n  /* grid: "a" "d"; */\n  grid: "b" "d";\n}',
  ],
  [
    'a declaration that was switched off',
    '.a { top: 0; }',
    '.a { /* top: 0; */ }',
    '.a {\n  /* top: 0; */\n  /* top: 0; */\n}',
  ],
  ['a selector', '.a { top: 0 }', '.b { top: 0 }', '.a {\n  /* top: 0; */\n}\n\n.b {\n  top: 0;\n}'],
  [
    'nested and layered rules',
    '@layer base{.card{color:red;&:hover{top:0}@media (width > 1px){left:0}}}',
    '@layer base{.card{color:red;&:hover{top:1px}@media (width > 1px){left:1px}}}',
    '@layer base {\n  .card {\n    &:hover {\n      /* top: 0; */\n      top: 1px;\n    }\n\n' +
      '    @media (width > 1px) {\n      /* left: 0; */\n      left: 1px;\n    }\n  }\n}',
  ],
  [
    'rules that only look alike',
    '',
    '@import "a";p{top:0;@apply b;left:0}@font-face{src:url(a)}@font-face{src:url(b)}',
    '@import "a";\np {\n  top: 0;\n  @apply b;\n  left: 0;\n}\n\n@font-face {\n  src: url(a);\n}\n\n@font-face {\n  src: url(b);\n}',
  ],
])('the changes of %s can be copied as a style sheet', (_, original, current, changes) => {
  // Compared as a whole string, so indentation and blank lines between blocks count too.
  expect(formatCSSChanges(parse(original), parse(current))).toBe(changes);
});
