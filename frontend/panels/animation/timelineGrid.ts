import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {createSVGChild} from '#ui/legacy/controls/UIUtils.ts';

/** The position of time 0, which leaves room for the head of the scrubber. */
export const GRID_MARGIN = 10;

const LINE_DISTANCE = 5;
const LABEL_DISTANCE = 50;
const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const STEPS = [
  SECOND / 4,
  ...[0.5, 1, 2, 5, 10, 30].map(seconds => seconds * SECOND),
  ...[1, 2, 5, 10, 30].map(minutes => minutes * MINUTE),
  ...[1, 3, 6, 12, 24].map(hours => hours * HOUR),
];

/** The milliseconds between two grid lines, chosen so that they don't get too close. */
export function timeStep(duration: number, pixelTimeRatio: number): number {
  return STEPS.find(step => step * pixelTimeRatio >= LINE_DISTANCE) ?? Math.max(duration / 50, STEPS[0]);
}

/** Draws vertical lines and their labels: milliseconds, or pixels when scrolling drives the animations. */
export function renderGrid(svg: SVGElement, duration: number, pixelTimeRatio: number, isScrollDriven: boolean): void {
  svg.replaceChildren();
  const step = isScrollDriven ? duration / 10 : timeStep(duration, pixelTimeRatio);
  let lastLabelled = -Infinity;
  for (let time = 0; time < duration; time += step) {
    const x = time * pixelTimeRatio;
    const line = createSVGChild(svg, 'rect', 'animation-timeline-grid-line');
    line.setAttribute('x', String(x + GRID_MARGIN));
    line.setAttribute('y', '23');
    line.setAttribute('width', '1');
    line.setAttribute('height', '100%');
    if (x - lastLabelled > LABEL_DISTANCE) {
      lastLabelled = x;
      const label = createSVGChild(svg, 'text', 'animation-timeline-grid-label');
      label.textContent = isScrollDriven ? `${time.toFixed(0)}px` : millisToString(time);
      label.setAttribute('x', String(x + GRID_MARGIN + 2));
      label.setAttribute('y', '16');
      label.classList.toggle('first', time === 0);
    }
  }
}
