import {createSearchRegex} from '#core/platform/StringUtilities.ts';
import {ContentData, type ContentDataOrError} from './ContentData.ts';
import {SearchMatch} from './ContentProvider.ts';
import type {Text} from './Text.ts';

export interface SplitPart {
  value: string;
  /** The offset in the whole text. */
  position: number;
  /** The index of the pattern that matched, or -1 for the text between matches. */
  regexIndex: number;
  captureGroups: Array<string | undefined>;
}

export const Utils = {
  isSpaceChar(character: string): boolean {
    return /^\s$/.test(character);
  },

  /** The white space at the beginning of the line. */
  lineIndent(line: string): string {
    return line.match(/^\s*/)![0];
  },

  /**
   * Splits a text at the matches of several patterns. Earlier patterns have priority: later patterns are applied only
   * to the parts between their matches, and each of these parts is treated as a separate text.
   */
  splitStringByRegexes(text: string, regexes: readonly RegExp[]): SplitPart[] {
    const globalRegexes = regexes.map(regex => (regex.global ? regex : new RegExp(regex.source, `${regex.flags}g`)));
    const parts: SplitPart[] = [];
    split(text, 0, 0);
    return parts;

    function split(stretch: string, regexIndex: number, offset: number): void {
      if (regexIndex >= globalRegexes.length) {
        parts.push({value: stretch, position: offset, regexIndex: -1, captureGroups: []});
        return;
      }
      let end = 0;
      for (const match of stretch.matchAll(globalRegexes[regexIndex])) {
        if (!match[0]) {
          // Empty matches are ignored.
          continue;
        }
        if (match.index > end) {
          split(stretch.slice(end, match.index), regexIndex + 1, offset + end);
        }
        const [value, ...captureGroups] = match;
        parts.push({value, position: offset + match.index, regexIndex, captureGroups});
        end = match.index + value.length;
      }
      if (end < stretch.length) {
        split(stretch.slice(end), regexIndex + 1, offset + end);
      }
    }
  },
} as const;

/** Whether the text is probably minified, judging by the average length of its lines. */
export function isMinified(text: string): boolean {
  let lineCount = text.length && !text.endsWith('\n') ? 1 : 0;
  for (let index = text.indexOf('\n'); index !== -1; index = text.indexOf('\n', index + 1)) {
    lineCount++;
  }
  return lineCount > 0 && (text.length - lineCount) / lineCount >= 80;
}

const MAX_INDENT_WIDTH = 8;

/** The indentation of the lines: a tab or a number of spaces. Null if no line is indented. */
export function detectIndentation(lines: Iterable<string>): string | null {
  const steps: number[] = new Array(MAX_INDENT_WIDTH + 1).fill(0);
  let tabLines = 0;
  let previousIndent = 0;
  for (const line of lines) {
    if (line.startsWith('\t')) {
      tabLines++;
      continue;
    }
    const indent = line.search(/[^ ]|$/);
    if (indent === line.length) {
      previousIndent = 0;
      continue;
    }
    const step = Math.abs(indent - previousIndent);
    if (step <= MAX_INDENT_WIDTH) {
      steps[step]++;
    }
    previousIndent = indent;
  }
  steps[0] = 0;
  const width = steps.indexOf(Math.max(...steps));
  if (tabLines > width) {
    return '\t';
  }
  return width ? ' '.repeat(width) : null;
}

function* searchInLine(lineNumber: number, line: string, regex: RegExp): Generator<SearchMatch> {
  for (const match of line.matchAll(regex)) {
    yield new SearchMatch(lineNumber, line, match.index, match[0].length);
  }
}

/** All matches in the text, line by line. */
export function performSearchInContent(
  text: Text,
  query: string,
  caseSensitive: boolean,
  isRegex: boolean,
): SearchMatch[] {
  const regex = createSearchRegex(query, caseSensitive, isRegex);
  const matches: SearchMatch[] = [];
  for (let lineNumber = 0; lineNumber < text.lineCount(); ++lineNumber) {
    for (const match of searchInLine(lineNumber, text.lineAt(lineNumber), regex)) {
      matches.push(match);
    }
  }
  return matches;
}

/** Returns no matches if there is no text. */
export function performSearchInContentData(
  contentData: ContentDataOrError,
  query: string,
  caseSensitive: boolean,
  isRegex: boolean,
): SearchMatch[] {
  if (ContentData.isError(contentData) || !contentData.isTextContent) {
    return [];
  }
  return performSearchInContent(contentData.textObj, query, caseSensitive, isRegex);
}

/**
 * Whether a browser may have misread the text that it has searched. Some find no characters from U+0080 to U+00FF in a
 * text that has none above, and report them as characters from U+FF80 on.
 */
export function isSearchUnreliable(query: string, matches: ReadonlyArray<{lineContent: string}>): boolean {
  return /[\x80-\xff]/.test(query) || matches.some(({lineContent}) => /[\uff80-\uffff]/.test(lineContent));
}

/** The exact positions inside lines that another search has found. */
export function performSearchInSearchMatches(
  matches: ReadonlyArray<{lineNumber: number; lineContent: string}>,
  query: string,
  caseSensitive: boolean,
  isRegex: boolean,
): SearchMatch[] {
  const regex = createSearchRegex(query, caseSensitive, isRegex);
  return matches.flatMap(({lineNumber, lineContent}) => [...searchInLine(lineNumber, lineContent, regex)]);
}
