/*
 * Checks the searching, merging, removing and partial sorting of arrays on small lists whose
 * results can be worked out by hand. The list for the searches holds a run of equal elements,
 * which tells the lower bound from the upper one. The sorting cases compare with a full sort,
 * because the pivots are random and only the result inside the window is fixed.
 */
import {describe, expect, it} from 'vitest';
import {
  binaryIndexOf,
  DEFAULT_COMPARATOR,
  intersectOrdered,
  lowerBound,
  mergeOrdered,
  nearestIndexFromBeginning,
  nearestIndexFromEnd,
  removeElement,
  sortRange,
  upperBound,
} from './ArrayUtilities.ts';

describe('searching ordered lists', () => {
  const list = [1, 3, 3, 3, 7];

  it.each([
    [0, 0, 0],
    [3, 1, 4],
    [4, 4, 4],
    [7, 4, 5],
    [9, 5, 5],
  ])('bounds %d', (needle, lower, upper) => {
    // For 3 the bounds 1 and 4 enclose its three occurrences; for the absent 4 both give 4, where
    // it would be inserted.
    expect([lowerBound(list, needle), upperBound(list, needle)]).toEqual([lower, upper]);
    expect(binaryIndexOf(list, needle, DEFAULT_COMPARATOR)).toBe(list.includes(needle) ? lower : -1);
  });

  it('keeps to the given part of the list', () => {
    // Index 1 holds a 3 as well, but lies before the part searched.
    expect(lowerBound(list, 3, DEFAULT_COMPARATOR, 2, 4)).toBe(2);
    expect(upperBound(list, 3, DEFAULT_COMPARATOR, 0, 2)).toBe(2);
  });

  it('finds the element at which the result of a test changes', () => {
    expect([2, 8].map(from => nearestIndexFromBeginning(list, value => value >= from))).toEqual([1, null]);
    expect([4, 1].map(to => nearestIndexFromEnd(list, value => value < to))).toEqual([3, null]);
  });
});

it('merges and intersects, taking what is shared once', () => {
  const [a, b] = [
    [1, 2, 4, 4],
    [2, 3, 4, 9],
  ];
  // The 4 in `b` pairs with one of the two in `a`, so two remain.
  expect(mergeOrdered(a, b, DEFAULT_COMPARATOR)).toEqual([1, 2, 3, 4, 4, 9]);
  expect(intersectOrdered(a, b, DEFAULT_COMPARATOR)).toEqual([2, 4]);
});

it('removes elements in place', () => {
  const list = [1, 2, 1, 3, 1];
  expect(removeElement(list, 1, true)).toBe(true);
  expect(list).toEqual([2, 1, 3, 1]);
  removeElement(list, 1);
  expect(list).toEqual([2, 3]);
  expect(removeElement(list, 9)).toBe(false);
});

it.each([
  [0, 99, 0, 99],
  [0, 99, 40, 59],
  [10, 89, 10, 19],
  [10, 89, 0, 99],
  [5, 5, 5, 5],
])('sorts from %d to %d what shows in the window from %d to %d', (left, right, windowLeft, windowRight) => {
  // Many equal elements, in a scattered but fixed order.
  const list = Array.from({length: 100}, (_, i) => (i * 37) % 20);
  const full = [...list.slice(0, left), ...list.slice(left, right + 1).sort((a, b) => a - b), ...list.slice(right + 1)];
  const sorted = sortRange([...list], DEFAULT_COMPARATOR, left, right, windowLeft, windowRight);
  // Positions outside the window may still be unsorted, so they are not compared.
  expect(sorted.slice(windowLeft, windowRight + 1)).toEqual(full.slice(windowLeft, windowRight + 1));
  // Shows that no element was lost or doubled. The string order of a plain `sort()` is enough, as
  // both sides use it.
  expect([...sorted].sort()).toEqual([...list].sort());
  expect([sorted.slice(0, left), sorted.slice(right + 1)]).toEqual([list.slice(0, left), list.slice(right + 1)]);
});
