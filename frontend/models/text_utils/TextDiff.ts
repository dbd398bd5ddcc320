import {cleanupSemantic, DIFF_DELETE, DIFF_EQUAL, DIFF_INSERT, makeDiff} from '@sanity/diff-match-patch';
import {sharedEnds} from './sharedEnds.ts';

export const Operation = Object.freeze({
  Equal: DIFF_EQUAL,
  Insert: DIFF_INSERT,
  Delete: DIFF_DELETE,
} as const);
export type Operation = (typeof Operation)[keyof typeof Operation];

export type CharDiff = Array<[Operation, string]>;
export type LineDiff = Array<[Operation, string[]]>;

/** With `cleanUp`, words aren't split just because both versions happen to have a few letters in common. */
export function charDiff(original: string, current: string, cleanUp = false): CharDiff {
  const diff = makeDiff(original, current);
  return cleanUp ? cleanupSemantic(diff) : diff;
}

// To compare lines, each is replaced with a character. Lines that occur in only one of the texts share one character
// per text.
const ONLY_ORIGINAL = '\u0001';
const ONLY_CURRENT = '\u0002';
const FIRST_SHARED = 0x100;
/**
 * Characters after this one consist of two units. If there are more distinct lines than characters, the remaining lines
 * count as different. This makes the diff longer but not wrong.
 */
const LAST_SHARED = 0xd7ff;

export function lineDiff(original: readonly string[], current: readonly string[]): LineDiff {
  const [start, end] = sharedEnds(original, current);
  const diff: LineDiff = [
    [Operation.Equal, original.slice(0, start)],
    ...diffOfChangedLines(original.slice(start, original.length - end), current.slice(start, current.length - end)),
    [Operation.Equal, original.slice(original.length - end)],
  ];
  return diff.filter(([, lines]) => lines.length);
}

function diffOfChangedLines(original: readonly string[], current: readonly string[]): LineDiff {
  const characters = new Map<string, string>();
  const originalLines = new Set(original);
  for (const line of current) {
    const code = FIRST_SHARED + characters.size;
    if (code <= LAST_SHARED && originalLines.has(line) && !characters.has(line)) {
      characters.set(line, String.fromCharCode(code));
    }
  }
  const encode = (lines: readonly string[], other: string) => lines.map(line => characters.get(line) ?? other).join('');

  let originalLine = 0;
  let currentLine = 0;
  const diff = makeDiff(encode(original, ONLY_ORIGINAL), encode(current, ONLY_CURRENT), {checkLines: false});
  return diff.map(([operation, {length}]) => {
    const lines =
      operation === Operation.Insert
        ? current.slice(currentLine, currentLine + length)
        : original.slice(originalLine, originalLine + length);
    originalLine += operation === Operation.Insert ? 0 : length;
    currentLine += operation === Operation.Delete ? 0 : length;
    return [operation, lines];
  });
}

/**
 * Rates how well the text matches the query. Long common parts count most, followed by a text with few other
 * characters.
 */
export function characterScore(query: string, text: string): number {
  if (!query) {
    return 0;
  }
  const rest = query.length / Math.max(text.length, query.length);
  if (text.includes(query)) {
    return query.length ** 2 + rest + (text === query ? query.length : 0);
  }
  let score = 0;
  for (const [operation, run] of charDiff(query, text)) {
    score += operation === Operation.Equal ? run.length ** 2 : 0;
  }
  return score;
}
