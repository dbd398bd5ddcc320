/*
 * Checks that line diffs keep both texts intact, whatever their size, and that the clean-up of
 * character diffs changes their result.
 */
import {expect, it} from 'vitest';
import {charDiff, lineDiff, Operation} from './TextDiff.ts';

const {Equal, Insert, Delete} = Operation;

it('finds removed, added and unchanged lines', () => {
  expect(lineDiff(['a', 'b', 'c', 'd'], ['a', 'x', 'c', 'd', 'a'])).toEqual([
    [Equal, ['a']],
    [Delete, ['b']],
    [Insert, ['x']],
    [Equal, ['c', 'd']],
    [Insert, ['a']],
  ]);
  // The empty runs for the shared beginning and end are filtered out.
  expect(lineDiff([], [])).toEqual([]);
});

it('is correct for more distinct lines than there are characters', () => {
  const original = Array.from({length: 120_000}, (_, index) => `line ${index}`);
  // Both ends differ, so all lines have to be encoded, but only 55,040 characters are available
  // for shared ones.
  const current = [...original.slice(1), 'last'].with(70_000, 'changed');
  const diff = lineDiff(original, current);
  // Without the insertions a diff must give the original, and without the deletions the current
  // text. This holds however long the diff is.
  const side = (without: Operation) => diff.flatMap(([operation, lines]) => (operation === without ? [] : lines));
  expect(side(Insert)).toEqual(original);
  expect(side(Delete)).toEqual(current);
});

it('marks whole words if it is asked to', () => {
  expect(charDiff('mouse', 'sofas')).not.toEqual(charDiff('mouse', 'sofas', true));
  expect(charDiff('mouse', 'sofas', true)).toEqual([
    [Delete, 'mouse'],
    [Insert, 'sofas'],
  ]);
});
