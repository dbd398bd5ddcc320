/*
 * Pins how chart scales are rounded up and where their two grid lines fall, including fractions,
 * millions and a maximum of zero.
 */
import {expect, test} from 'vitest';
import {gridValues, roundedMax} from './scale.ts';

test.each([
  [37, 40],
  [230, 400],
  [1.3, 2],
  [37_000_000, 40_000_000],
  [0, 10],
])('values up to %d get a scale up to %d', (max, scale) => {
  expect(roundedMax(max)).toBeCloseTo(scale);
});

test.each([
  [42_000_000, [40_000_000, 20_000_000]],
  [3.7, [2, 1]],
  [1.05, [1, 0.5]],
])('on a scale up to %d the lines stand at %j', (scale, lines) => {
  expect(gridValues(scale)).toEqual(lines);
});
