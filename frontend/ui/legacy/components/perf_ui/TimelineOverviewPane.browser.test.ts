/*
 * Drives the pane with real layout and mouse events in a browser page, and checks what it
 * dispatches and draws. Each test gets a fresh pane with one strip, 1000 pixels wide and at the
 * left edge of the page, so with bounds of 5000 and 6000 one pixel is one millisecond and a client
 * x is also the offset on the axis. The strip records its updates and answers with the position it
 * was asked about. Drawing that the pane schedules is awaited, while tests that need positions at
 * once call update themselves.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {drag} from '#testing/drag.ts';
import {setUpPage} from '#testing/page.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {TimelineOverviewBase} from './TimelineOverviewBase.ts';
import {TimelineOverviewCalculator} from './TimelineOverviewCalculator.ts';
import {TimelineOverviewPane} from './TimelineOverviewPane.ts';

class Strip extends TimelineOverviewBase {
  override update = vi.fn();
  override async overviewInfoPromise(x: number): Promise<Element> {
    const element = document.createElement('b');
    element.textContent = `at ${x}`;
    return element;
  }
}

let pane: TimelineOverviewPane;
let strip: Strip;
const onWindow = vi.fn();

beforeEach(() => {
  setUpPage();
  pane = new TimelineOverviewPane('test');
  pane.markAsRoot();
  // The fixed place and width are what the numbers in the tests rest on: another left or width
  // would change the time under each x.
  pane.element.style.cssText = 'position: absolute; top: 0; left: 0; width: 1000px';
  pane.show(document.body);
  strip = new Strip();
  strip.element.style.height = '40px';
  pane.setOverviewControls([strip]);
  onWindow.mockReset();
  pane.addEventListener('OverviewPaneWindowChanged', ({data}) => onWindow(data));
});
afterEach(() => pane.detach());

const grid = (): HTMLElement => pane.element.querySelector('#test-overview-container')!;

it('tells the selected times, and 0 and infinity for the ends', () => {
  pane.setBounds(5000, 6000);
  drag(grid(), [
    [200, 30],
    [400, 30],
  ]);
  expect(onWindow).toHaveBeenLastCalledWith({startTime: 5200, endTime: 5400});
  // The left edge is the minimum, 5000, which the pane tells as 0, just as the right edge below
  // becomes infinity.
  drag(grid(), [
    [0, 30],
    [400, 30],
  ]);
  expect(onWindow).toHaveBeenLastCalledWith({startTime: 0, endTime: 5400});
  drag(grid(), [
    [300, 30],
    [1000, 30],
  ]);
  expect(onWindow).toHaveBeenLastCalledWith({startTime: 5300, endTime: Infinity});
  // These are the times that the last drag has left, so nothing is dispatched and the count stays
  // at the three drags.
  pane.setWindowTimes(5300, Infinity);
  expect(onWindow).toHaveBeenCalledTimes(3);
});

it('keeps the selected times in place while the recording grows', async () => {
  pane.setBounds(5000, 6000);
  pane.setWindowTimes(5500, 5750);
  pane.setBounds(5000, 7000);
  const resizers = grid().querySelectorAll<HTMLElement>('.overview-grid-window-resizer');
  // The span has grown to 2000, so the window starts at 500 / 2000 and ends at 750 / 2000 of the
  // width.
  await vi.waitFor(() => expect([...resizers].map(({style}) => style.left)).toEqual(['25%', '37.5%']));
  // The one call is from setWindowTimes; moving the window for the new bounds is not told as a
  // change.
  expect(onWindow).toHaveBeenCalledOnce();
});

it('draws when something changed and while it is shown', async () => {
  // For its strips, and for the width that it has got.
  await vi.waitFor(() => expect(strip.update).toHaveBeenCalledTimes(2));
  // Forgets the two updates of the setup, so that the counts below start from zero.
  strip.update.mockClear();
  pane.setBounds(5000, 6000);
  await vi.waitFor(() => expect(strip.update).toHaveBeenCalledExactlyOnceWith(5000, 6000));
  ThemeSupport.instance().fetchColorsAndApplyHostTheme();
  await vi.waitFor(() => expect(strip.update).toHaveBeenCalledTimes(2));
  pane.hideWidget();
  pane.setBounds(5000, 7000);
  // Longer than the update interval of 100 ms, so a scheduled update has had its turn and was
  // dropped for the hidden pane.
  await new Promise(resolve => setTimeout(resolve, 250));
  expect(strip.update).toHaveBeenCalledTimes(2);
  pane.showWidget();
  // Needs no waiting, because the pane draws directly when it is shown again.
  expect(strip.update).toHaveBeenCalledTimes(3);
});

it('follows the mouse with a line and what the strips tell there', async () => {
  const onMove = vi.fn();
  const onLeave = vi.fn();
  pane.addEventListener('OverviewPaneMouseMove', ({data}) => onMove(data.timeInMicroSeconds));
  pane.addEventListener('OverviewPaneMouseLeave', onLeave);
  const area = pane.element.querySelector('.overview-grid-cursor-area')!;
  const line = pane.element.querySelector<HTMLElement>('.overview-grid-cursor-position')!;
  const moveTo = (x: number): boolean => area.dispatchEvent(new MouseEvent('mousemove', {clientX: x, clientY: 40}));
  // The info box lies in a glass pane outside the pane's element, behind two shadow roots, so the
  // whole document is searched; undefined means that no box has content.
  const told = (): string | undefined =>
    [...document.querySelectorAll('[data-rorezuvu-glass-pane]')]
      .map(({shadowRoot}) => shadowRoot!.querySelector('.widget')?.shadowRoot?.querySelector('.overview-info'))
      .find(info => info)?.textContent;

  // Without bounds the cursor is still off, so this move must not show the line.
  moveTo(100);
  expect(line.checkVisibility({visibilityProperty: true})).toBe(false);
  pane.setBounds(5000, 6000);
  // Draws the new bounds now, instead of waiting for the update that setBounds has scheduled.
  pane.update();
  pane.setWindowTimes(5200, 5600);
  moveTo(300);
  // 300 pixels are 5300 ms, inside the window of 5200 to 5600, and are told in microseconds.
  expect([onMove.mock.lastCall, onLeave.mock.calls.length]).toEqual([[5_300_000], 0]);
  await vi.waitFor(() => expect(told()).toBe('at 300'));
  moveTo(700);
  // 5700 ms is outside the window, which counts as leaving it, yet the line goes on following the
  // mouse.
  expect([onLeave.mock.calls.length, line.offsetLeft]).toEqual([1, 700]);
  area.dispatchEvent(new MouseEvent('mouseleave'));
  await new Promise(resolve => setTimeout(resolve, 20));
  expect([told(), line.checkVisibility({visibilityProperty: true})]).toEqual([undefined, false]);
});

it('shows one marker for each pixel, grey outside a highlighted range', () => {
  pane.setBounds(5000, 6000);
  const markers = [5100, 5100.2, 5900].map(time => [time, document.createElement('i')] as const);
  pane.setMarkers(new Map(markers));
  pane.update();
  const shown = pane.element.querySelector('.resources-event-dividers')!.children;
  // The first two markers round to pixel 100, where the first one wins; the third is at 900.
  expect([...shown]).toEqual([markers[0][1], markers[2][1]]);
  const highlight = pane.element.querySelector('.timeline-minimap-dim-highlight-svg')!;
  pane.highlightBounds({min: 5_050_000, max: 5_200_000}, false);
  // The second marker was not drawn but is coloured as well, since the filter goes by time and not
  // by pixel.
  expect(markers.map(([, {style}]) => style.filter)).toEqual(['grayscale(0)', 'grayscale(0)', 'grayscale(1)']);
  // The range runs from pixel 50 to pixel 200.
  expect(highlight.querySelector<SVGRectElement>('.punch')!.width.baseVal.value).toBeCloseTo(150);
  pane.clearBoundsHighlight();
  expect(highlight.checkVisibility()).toBe(false);
});

it('counts times from the last navigation before them', () => {
  const calculator = new TimelineOverviewCalculator();
  // No display width has been set, and a position then has no time but 0.
  expect(calculator.positionToTime(50)).toBe(0);
  calculator.setBounds(1000, 2000);
  calculator.setNavStartTimes([{ts: 1_200_000}, {ts: 1_500_000}]);
  // 1100 has no navigation before it and counts from the minimum, 1000. 1500 is not after the
  // navigation at 1500, so it counts from 1200. 1600.25 counts from 1500, and 100.25 is rounded to
  // one digit.
  expect([1100, 1500, 1600.25].map(time => calculator.formatValue(time, 1).replace(/\s/, ' '))).toEqual([
    '100.0 ms',
    '300.0 ms',
    '100.3 ms',
  ]);
});
