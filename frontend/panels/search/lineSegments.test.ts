/*
 * Checks which part of a long line a search result shows and which characters it highlights. The
 * function marked flattens each result into a string with brackets, so that text and ranges are
 * compared at once. The tests pass either a known match position or a query that has to be found
 * in the text.
 */
import {expect, test} from 'vitest';
import {SearchConfig} from '#models/workspace/SearchConfig.ts';
import {type LineSegment, lineSegmentForMatch, lineSegmentForQueries} from './lineSegments.ts';

/** The text with its marked parts in brackets. */
function marked({text, ranges}: LineSegment): string {
  // Brackets go in from the last range to the first, because each pair lengthens the text and
  // would shift the offsets after it.
  return ranges.toReversed().reduce((line, {offset, length}) => {
    const end = offset + length;
    return `${line.slice(0, offset)}[${line.slice(offset, end)}]${line.slice(end)}`;
  }, text);
}

/**
 * The x is at offset 10 and the y at 100, after an indentation of 4.
 */
const line = `    ${'a'.repeat(6)}x${'b'.repeat(89)}y${'c'.repeat(2000)}`;

test.each([
  ['near the beginning', 10, 1, `${'a'.repeat(6)}[x]${'b'.repeat(89)}y${'c'.repeat(903)}`],
  ['far in the line', 100, 1, `…${'b'.repeat(25)}[y]${'c'.repeat(974)}`],
  ['inside the indentation', 2, 3, `[  a]${'a'.repeat(5)}x${'b'.repeat(89)}y${'c'.repeat(901)}`],
  ['longer than the row', 101, 2000, `…${'b'.repeat(24)}y[${'c'.repeat(975)}]`],
])('a match %s is seen', (_name, offset, length, expected) => {
  expect(marked(lineSegmentForMatch(line, {offset, length}))).toBe(expected);
});

test.each([
  ['shop', '  https://shop.example/?shop=1 ', 'https://[shop].example/?[shop]=1'],
  ['SHOP', 'https://shop.example/', 'https://[shop].example/'],
  ['"cart" f:x id', 'https://shop.example/v2/cart?id=7', '…ample/v2/[cart]?[id]=7'],
  ['a.', 'a.b ab', '[a.]b ab'],
  ['(', '(', '[(]'],
])('%s is marked in %s', (query, text, expected) => {
  expect(marked(lineSegmentForQueries(text, new SearchConfig(query, true, false)))).toBe(expected);
});

test('patterns may match nothing or overlap', () => {
  const searchConfig = new SearchConfig('a* f:x aab', false, true);
  expect(marked(lineSegmentForQueries('caabA', searchConfig))).toBe('c[aab]A');
});
