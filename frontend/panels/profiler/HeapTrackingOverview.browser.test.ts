/*
 * Checks the calculations behind the allocation timeline: the gridline step for a scale, and the
 * ids and total size inside a window.
 */
import {expect, it} from 'vitest';
import {AllocationSamples, gridlineStep, rangeInWindow} from './HeapTrackingOverview.ts';

it.each([
  [500, 500],
  [3000, 1024],
  [100_000, 51_200],
  [6_000_000, 5_242_880],
])('draws the gridline of a scale up to %i at %i', (top, step) => {
  expect(gridlineStep(top)).toBe(step);
});

it.each([
  [0, 1, {minId: 0, maxId: Number.POSITIVE_INFINITY, size: 15}],
  [0.1, 0.25, {minId: 11, maxId: 41, size: 6}],
  [0.5, 1, {minId: 41, maxId: Number.POSITIVE_INFINITY, size: 0}],
])('reports what lies in a window from %f to %f', (left, right, range) => {
  // Times count from the first sample. The window from 0.1 to 0.25 of 1000 covers 100 to 250, thus
  // the samples at 600 and 700, whose sizes 2 and 4 make 6. The ids come from the neighbours on
  // either side, 11 and 41.
  const samples = {timestamps: [500, 600, 700, 800], ids: [11, 21, 31, 41], sizes: [1, 2, 4, 8], totalTime: 1000};
  expect(rangeInWindow(Object.assign(new AllocationSamples(), samples), left, right)).toEqual(range);
});
