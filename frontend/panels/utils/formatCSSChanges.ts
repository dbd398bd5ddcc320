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
  properties?: ReadonlyArray<{range: {startLine: number; endLine: number}}>;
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
    const lines = isDeletion ? originalLines : currentLines;
    const side = isDeletion ? original : current;
    const {rules, declarations} = side;
    // A declaration of several lines is copied whole and only once, because a part of it isn't valid CSS.
    const {first = index, last = index, selector: owner} = declarations.get(index) ?? {};
    const line = lines
      .slice(Math.max(first, side.nextLine), last + 1)
      .map(each => each.trim())
      .filter(each => each && each !== '}') // Rules are closed here as they are opened.
      .join(' ');
    side.nextLine = Math.max(side.nextLine, last + 1);
    if (!line) {
      continue;
    }
    const beginsRule = rules.has(first);
    const selector = beginsRule ? undefined : owner;
    if (selector !== openRule) {
      closeRule();
      changes += selector === undefined ? '' : `${selector} {\n`;
      openRule = selector;
    }
    // Comments don't nest.
    const text = isDeletion ? `/* ${line.replace(/\/\*\s*|\s*\*\//g, '')} */` : line;
    changes += `${openRule === undefined ? '' : '  '}${text}\n`;
    if (beginsRule && !isDeletion && !line.endsWith('}')) {
      openRule = rules.get(first);
    }
  }
  return changes + (openRule === undefined ? '' : '}');
}

/** The selectors of the rules that begin, and of those that declare something, on a line; lines count from 0. */
function selectorsByLine(parsedRules: readonly ParsedRule[]) {
  const rules = new Map<number, string>();
  const declarations = new Map<number, {selector: string; first: number; last: number}>();
  for (const {selectorText = '', styleRange, properties = []} of parsedRules) {
    const selector = selectorText.split('\n').at(-1)?.trim();
    if (selector && styleRange) {
      rules.set(styleRange.startLine, selector);
      for (const {range} of properties) {
        const declaration = {selector, first: range.startLine, last: range.endLine};
        for (let line = range.startLine; line <= range.endLine; line++) {
          declarations.set(line, declaration);
        }
      }
    }
  }
  return {rules, declarations, nextLine: 0};
}
