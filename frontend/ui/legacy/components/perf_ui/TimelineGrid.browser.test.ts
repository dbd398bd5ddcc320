/*
 * Tests the choice of divider times with plain numbers, the canvas labels through a spy on
 * fillText, and the elements in a laid out page. All of them use the linear calculator that axis
 * builds.
 */
import {beforeEach, expect, it, vi} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {type Calculator, TimelineGrid} from './TimelineGrid.ts';

beforeEach(() => setUpPage());

/**
 * Puts the minimum at pixel 0 and the maximum at the given width.
 */
const axis = (minimum: number, maximum: number, width: number): Calculator => ({
  minimumBoundary: () => minimum,
  maximumBoundary: () => maximum,
  zeroTime: () => 0,
  boundarySpan: () => maximum - minimum,
  computePosition: time => ((time - minimum) / (maximum - minimum)) * width,
  formatValue: (value, precision) => value.toFixed(precision),
});

it.each([
  {name: 'a tenth', from: 0, to: 1000, width: 640, count: 11, first: [0, 0], step: 100, precision: 0},
  {name: 'halved', from: 0, to: 1000, width: 3000, count: 21, first: [0, 0], step: 50, precision: 0},
  {name: 'a fifth', from: 0, to: 1000, width: 4000, count: 51, first: [0, 0], step: 20, precision: 0},
  {name: 'below one', from: 0, to: 0.5, width: 640, count: 11, first: [0, 0], step: 0.05, precision: 2},
  {name: 'away from zero', from: 1234, to: 2234, width: 640, count: 11, first: [1300, 42], step: 100, precision: 0},
])('divides an axis at round times: $name', ({from, to, width, count, first, step, precision}) => {
  // At 3000 pixels a step of 100 would be 300 wide and is halved; at 4000 it would be 400 wide and
  // is divided by five. From 1234, the first round time is 1300, at 66 * 0.64 = 42.24 pixels.
  const grid = TimelineGrid.calculateGridOffsets(axis(from, to, width));
  expect([grid.offsets[0].time, grid.offsets[0].position]).toEqual(first);
  expect(grid.offsets[1].time - grid.offsets[0].time).toBeCloseTo(step);
  expect([grid.offsets.length, grid.precision]).toEqual([count, precision]);
});

it.each([
  ['no length', axis(5, 5, 640)],
  ['no width', axis(0, 100, 0)],
])('gives no dividers to an axis with %s', (_, calculator) => {
  // The first axis makes the step NaN, the second makes it infinite.
  expect(TimelineGrid.calculateGridOffsets(calculator).offsets).toEqual([]);
});

it('writes the times of a canvas to the left of their dividers', () => {
  const context = document.createElement('canvas').getContext('2d')!;
  // The canvas counts device pixels, so this is 640 CSS pixels at whatever ratio the browser has.
  context.canvas.width = 640 * devicePixelRatio;
  const fillText = vi.spyOn(context, 'fillText');
  const grid = TimelineGrid.calculateGridOffsets(axis(0, 1000, 640));
  TimelineGrid.drawCanvasHeaders(context, grid, time => `${time} ms`, 4, 15);
  const ends = fillText.mock.calls.map(([text, x]) => [text, x + context.measureText(text).width]);
  // Of the eleven dividers from 0 to 1000, the one at 0 has no room for a label on its left.
  expect(ends).toHaveLength(10);
  for (const [text, end] of ends) {
    // One millisecond is 0.64 pixels wide.
    const divider = Number.parseInt(text as string, 10) * 0.64;
    expect.soft(end, `${text}`).toBeLessThan(divider);
    expect.soft(end, `${text}`).toBeGreaterThan(divider - 10);
  }
});

it('keeps its elements from one update to the next', () => {
  const grid = new TimelineGrid();
  grid.element.style.cssText = 'position: relative; width: 640px; height: 50px';
  // The grid must be in the page, because updateDividers measures its width.
  document.body.append(grid.element);
  const labels = (): string[] => [...grid.dividersLabelBarElement.children].map(slot => slot.textContent);
  grid.updateDividers(axis(0, 1000, 640));
  const [first] = grid.dividersElement.children;
  expect(labels().slice(0, 3)).toEqual(['0', '100', '200']);
  // The step becomes 50, and the divider at 0 falls into the free zone of 100 pixels, which leaves
  // six.
  grid.updateDividers(axis(0, 300, 640), 100);
  expect(labels()).toEqual(['50', '100', '150', '200', '250', '300']);
  expect(grid.dividersElement.children).toHaveLength(6);
  // The first line has been moved from 0 to 50, not replaced.
  expect(grid.dividersElement.firstElementChild).toBe(first);
  // 50 of 300 over 640 pixels is 106.67, rounded down.
  expect((first as HTMLElement).offsetLeft).toBe(106);
  grid.element.remove();
});
