/*
 * Checks the drawn shapes and the keyboard focus of the chart in a real browser, on charts that
 * show adds to the page.
 */
import {afterEach, expect, it} from 'vitest';
import {PieChart} from './PieChart.ts';

function show(values: number[], total: number): ShadowRoot {
  const chart = document.body.appendChild(new PieChart());
  const slices = values.map((value, index) => ({value, color: 'red', title: `s${index}`}));
  chart.data = {chartName: 'Time', size: 100, showLegend: true, total, slices};
  return chart.shadowRoot!;
}
afterEach(() => document.body.replaceChildren());

it('runs clockwise from twelve, and draws nothing of a total of 0', () => {
  // Three of four parts cover all but the upper left quarter. The points at 0.6 are about 0.85
  // from the centre, between the inner radius and 1.
  const [large, small] = show([3, 1], 4).querySelectorAll('path');
  const covers = (path: SVGPathElement, x: number, y: number) => path.isPointInFill(new DOMPoint(x, y));
  expect([covers(large, 0.6, -0.6), covers(large, -0.6, 0.6), covers(small, -0.6, -0.6)]).toEqual([true, true, true]);
  // The centre lies in the hole of the ring.
  expect([covers(large, -0.6, -0.6), covers(large, 0, 0)]).toEqual([false, false]);
  expect(show([0], 0).querySelector('path')!.hasAttribute('d')).toBe(false);
});

it('cycles through the legend with the arrow keys', () => {
  const root = show([1, 2, 3], 6);
  // From the total, up goes to the last slice, and down wraps round again.
  const visited = ['ArrowUp', 'ArrowDown', 'ArrowDown'].map(key => {
    root.querySelector('.root')!.dispatchEvent(new KeyboardEvent('keydown', {key}));
    return root.activeElement?.querySelector('.pie-chart-name')?.textContent;
  });
  expect(visited).toEqual(['s2', 'Total', 's0']);
});
