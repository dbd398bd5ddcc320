/*
 * Checks the segment functions against results that are easy to verify: a brute-force count over
 * random ranges, sizes worked out by hand, and a small style sheet.
 */
import {expect, test} from 'vitest';
import {CoverageInfo} from './CoverageInfo.ts';
import {convertToDisjointSegments, endOfPrelude, usedSizeBySource} from './segments.ts';

const segmentsOf = (...ranges: number[][]) =>
  convertToDisjointSegments(
    ranges.map(([startOffset, endOffset, count]) => ({startOffset, endOffset, count})),
    0,
  );

test('merged deltas agree with counting every offset, on random nested ranges', () => {
  // A fixed seed makes every run draw the same numbers, so a failure can be repeated. An added or
  // removed call of random() shifts all draws after it.
  let seed = 1;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  const nested = (start: number, end: number): number[][] => {
    // Four sorted cuts make two children that can't overlap: 5, 20, 40 and 70 give 5–20 and 40–70.
    const cuts = [0, 0, 0, 0].map(() => start + random(end - start + 1)).sort((a, b) => a - b);
    const inner = end - start > 8 ? [cuts.slice(0, 2), cuts.slice(2)] : [];
    // A parent is listed before its children. The search for the innermost range below relies on
    // this, as does the stable sort in the conversion when both start at the same offset.
    return [[start, end, random(2)], ...inner.flatMap(([from, to]) => (from < to ? nested(from, to) : []))];
  };
  for (let round = 0; round < 200; round++) {
    const info = new CoverageInfo(null, 100, 0, 0, 2);
    const used = new Set<number>();
    for (const ranges of [nested(0, 100), nested(0, 100)]) {
      info.mergeCoverage(segmentsOf(...ranges));
      for (let offset = 0; offset < 100; offset++) {
        // The last range that contains the offset is the innermost one, and its count alone
        // decides. An offset used in either round stays used.
        if (ranges.findLast(([start, end]) => start <= offset && offset < end)?.[2]) {
          used.add(offset);
        }
      }
    }
    const exported = info
      .rangesForExport()
      .flatMap(({start, end}) => Array.from({length: end - start}, (_, i) => start + i));
    expect(new Set(exported)).toEqual(used);
    expect(info.getUsedSize()).toBe(used.size);
    const offset = random(100);
    expect(info.usageForRange(offset, offset)).toBe(used.has(offset));
  }
});

test('each used offset counts for exactly one source', () => {
  const spans = [
    {end: 0, sourceUrl: ''},
    {end: 100, sourceUrl: 'a'},
    {end: 200, sourceUrl: 'b'},
  ];
  // Source a gets 100 - 10 = 90 and b gets 50 + 10 = 60. The first span has no length but still
  // receives an entry of 0.
  const sizes = usedSizeBySource(segmentsOf([0, 150, 1], [10, 20, 0], [190, 200, 1]), spans);
  expect(Object.fromEntries(sizes)).toEqual({'': 0, a: 90, b: 60});
});

test('a closing brace leads to the end of what its block belongs to', () => {
  const css = '@media print {\n  p { top: 0 }\n  b { top: 0 }\n}\n';
  // The returned offset is that of the last character itself, hence the + 1 for slice(). The inner
  // blocks are skipped as balanced pairs.
  expect(css.slice(0, endOfPrelude(css, css.lastIndexOf('}')) + 1)).toBe('@media print');
  expect(css.slice(0, endOfPrelude(css, css.indexOf('}')) + 1)).toBe('@media print {\n  p');
});
