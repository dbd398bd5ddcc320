/*
 * Checks the drawn gamut line by parsing the points of its polyline back into numbers.
 */
import {expect, it} from 'vitest';
import {SrgbOverlay} from './SrgbOverlay.ts';

const pointsOf = ({shadowRoot}: SrgbOverlay): number[][] =>
  (shadowRoot!.querySelector('polyline')?.getAttribute('points') ?? '')
    .split(' ')
    .map(pair => pair.split(',').map(Number));

it('draws the border of sRGB from the first row to the right edge, as the last call of a frame wants it', async () => {
  const overlay = new SrgbOverlay();
  document.body.append(overlay);
  // Both calls fall into one frame, so only the second is drawn, and the line has to end at 200
  // instead of 50.
  await Promise.all([
    overlay.render({hue: 0.6, width: 50, height: 50}),
    overlay.render({hue: 0, width: 200, height: 100}),
  ]);
  const points = pointsOf(overlay);
  // A full value leaves sRGB with the least saturation, half of it only with most of it.
  expect(points[0]).toEqual([1, 0]);
  // The row at 50 of 100 stands for a value of 0.5.
  expect(points.find(([, y]) => y === 50)![0]).toBeGreaterThan(150);
  expect(points.at(-1)![0]).toBe(200);
  expect(points.every(([x], i) => i === 0 || x >= points[i - 1][0])).toBe(true);
  expect(overlay.shadowRoot!.querySelector('.label')!.textContent).toBe('sRGB');
  // An area without width yields no points, and the earlier drawing stays.
  await overlay.render({hue: 0, width: 0, height: 100});
  expect(pointsOf(overlay)).toEqual(points);
});
