/** The rows of a diff; their line numbers count from 1. */
interface DiffRows {
  originalLines: readonly string[];
  currentLines: readonly string[];
  rows: ReadonlyArray<{type: string; originalLineNumber: number; currentLineNumber: number}>;
}

/** A rule as the CSS parser gives it; rules without a style, such as imports, have no range. */
export interface ParsedRule {
  selectorText?: string;
  styleRange?: {startLine: number};
  properties?: ReadonlyArray<{range: {startLine: number}}>;
}

/** The changed lines of a style sheet, within their rules; what is no longer there stands in comments. */
export function formatCSSChanges(
  {originalLines, currentLines, rows}: DiffRows,
  originalRules: readonly ParsedRule[],
  currentRules: readonly ParsedRule[],
): string {
  const [original, current] = [originalRules, currentRules].map(selectorsByLine);
  let changes = '';
  let openRule: string | undefined;
  const closeRule = (): void => {
    changes += openRule === undefined ? '' : '}\n\n';
    openRule = undefined;
  };
  for (const {type, originalLineNumber, currentLineNumber} of rows) {
    if (type !== 'deletion' && type !== 'addition') {
      continue;
    }
    const isDeletion = type === 'deletion';
    const index = (isDeletion ? originalLineNumber : currentLineNumber) - 1;
    const line = (isDeletion ? originalLines : currentLines)[index].trim();
    if (!line || line === '}') {
      continue; // Rules are closed here as they are opened.
    }
    const {rules, declarations} = isDeletion ? original : current;
    const beginsRule = rules.has(index);
    const selector = beginsRule ? undefined : declarations.get(index);
    if (selector !== openRule) {
      closeRule();
      changes += selector === undefined ? '' : `${selector} {\n`;
      openRule = selector;
    }
    changes += `${openRule === undefined ? '' : '  '}${isDeletion ? `/* ${line} */` : line}\n`;
    if (beginsRule && !isDeletion && !line.endsWith('}')) {
      openRule = rules.get(index);
    }
  }
  return changes + (openRule === undefined ? '' : '}');
}

/** The selectors of the rules that begin, and of those that declare something, on a line; lines count from 0. */
function selectorsByLine(parsedRules: readonly ParsedRule[]) {
  const rules = new Map<number, string>();
  const declarations = new Map<number, string>();
  for (const {selectorText = '', styleRange, properties = []} of parsedRules) {
    const selector = selectorText.split('\n').at(-1)?.trim();
    if (selector && styleRange) {
      rules.set(styleRange.startLine, selector);
      for (const {range} of properties) {
        declarations.set(range.startLine, selector);
      }
    }
  }
  return {rules, declarations};
}
