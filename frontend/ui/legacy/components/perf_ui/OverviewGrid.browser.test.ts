/*
 * Drives the overview window with real layout and input events, first alone on a bare strip and
 * then inside a grid with a time axis. Positions are pixels within the strip; the helpers convert
 * them to client coordinates for the events and turn the window's ratios back into pixels for the
 * expectations.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {drag} from '#testing/drag.ts';
import {setUpPage} from '#testing/page.ts';
import {OverviewGrid} from './OverviewGrid.ts';
import {Window} from './OverviewWindow.ts';
import {TimelineOverviewCalculator} from './TimelineOverviewCalculator.ts';

const WIDTH = 700;

let strip: HTMLElement;
let selection: Window;

beforeEach(() => {
  setUpPage();
  strip = document.createElement('div');
  // The offset of 100 makes client and strip coordinates differ, so mixing them up would fail the
  // tests. The fixed width lets every expected pixel be computed.
  strip.style.cssText = `position: absolute; top: 0; left: 100px; width: ${WIDTH}px; height: 60px`;
  document.body.append(strip);
  selection = new Window(strip);
});
afterEach(() => strip.remove());

/**
 * Rounding hides the floating point error of the ratios.
 */
const edges = (): number[] =>
  [selection.windowLeftRatio, selection.windowRightRatio].map(ratio => Math.round(ratio * WIDTH));
const dragOver = (...positions: number[]): void =>
  drag(
    strip,
    positions.map(x => [100 + x, 40]),
  );
/**
 * These are functions because the strip and its resizers are new for each test.
 */
const [left, right] = ['Left Resizer', 'Right Resizer'].map(
  name => () => strip.querySelector<HTMLElement>(`[aria-label="${name}"]`)!,
);

// A selection under 14 pixels is widened to that. A click at 400 is centred, 393 to 407, and one
// at 698 is cut off at the end of the strip. A short drag from 100 grows to 114, but one that ends
// at 698 grows to the left, to 684.
it.each([
  {name: 'a range', from: 100, to: 300, selected: [100, 300]},
  {name: 'backwards and out of the strip', from: 300, to: -50, selected: [0, 300]},
  {name: 'a click', from: 400, to: 400, selected: [393, 407]},
  {name: 'a click at the edge', from: 698, to: 698, selected: [691, 700]},
  {name: 'too short a range', from: 100, to: 110, selected: [100, 114]},
  {name: 'too short a range at the edge', from: 688, to: 698, selected: [684, 698]},
])('selects by dragging over the strip: $name', ({from, to, selected}) => {
  const onChange = vi.fn();
  selection.addEventListener('WindowChanged', onChange);
  dragOver(from, to);
  expect(edges()).toEqual(selected);
  // One change is reported for the whole drag, and the temporary selector is gone afterwards.
  expect(onChange).toHaveBeenCalledOnce();
  expect(strip.querySelector('.overview-grid-window-selector')).toBeNull();
});

it('leaves a click to its handler', () => {
  selection.setClickHandler(() => true);
  dragOver(400, 402);
  // The handler claimed the click, so the window still covers the whole strip.
  expect(edges()).toEqual([0, WIDTH]);
  selection.setClickHandler(() => false);
  dragOver(400, 402);
  // The declined click selects 14 pixels around 402, where the button was released.
  expect(edges()).toEqual([395, 409]);
});

it('moves its edges, which snap to the ends and keep apart', async () => {
  // The drags all start at the same point, wherever the edge is, since the edge goes to the
  // pointer's final position instead of moving by the distance.
  const pull = (resizer: HTMLElement, x: number): void =>
    drag(resizer, [
      [105, 10],
      [100 + x, 10],
    ]);
  pull(right(), 200);
  pull(left(), 150);
  expect(edges()).toEqual([150, 200]);
  pull(left(), 198);
  // The left edge stops 9 pixels before the right one.
  expect(edges()).toEqual([191, 200]);
  pull(left(), 8);
  pull(right(), 695);
  // Released at 8 and 695, the edges jump to the ends at 0 and 700.
  expect(edges()).toEqual([0, WIDTH]);

  left().focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(edges()).toEqual([10, WIDTH]);
  await userEvent.keyboard('{Control>}{ArrowRight}{/Control}{ArrowRight}');
  // An arrow key moves an edge by 10 pixels, and with Control by 2: 10 + 2 + 10 = 22.
  expect(edges()).toEqual([22, WIDTH]);
  right().focus();
  await userEvent.keyboard('{ArrowLeft}');
  expect(edges()).toEqual([22, 690]);
});

it('zooms and pans by the wheel, never beyond the strip', () => {
  // The result is false when the window has cancelled the event, as it does for panning but not
  // for zooming.
  const turn = (x: number, delta: WheelEventInit): boolean =>
    strip.dispatchEvent(new WheelEvent('wheel', {clientX: 100 + x, clientY: 30, cancelable: true, ...delta}));
  selection.setWindowPosition(200, 400);
  expect(turn(200, {deltaY: -53})).toBe(true);
  // The pointer is on the left edge, which therefore stays, while the width shrinks from 200 to
  // 182.
  expect(edges()).toEqual([200, 382]);
  expect(turn(200, {deltaX: 1000})).toBe(false);
  // Panning keeps the width of 182 and stops at the start of the strip.
  expect(edges()).toEqual([0, 182]);
  turn(0, {deltaY: 2000});
  expect(edges()).toEqual([0, WIDTH]);
  // With resizing disabled, neither the wheel nor a drag changes the full window.
  selection.setResizeEnabled(false);
  turn(0, {deltaY: -53});
  dragOver(100, 200);
  expect(edges()).toEqual([0, WIDTH]);
});

it('draws a tiny window wide enough to be seen, and keeps its values', () => {
  selection.setWindowPosition(350, 351);
  expect(edges()).toEqual([350, 351]);
  // The resizers are drawn 7 pixels apart although the window spans only 1.
  expect(right().offsetLeft - left().offsetLeft).toBe(7);
  strip.dispatchEvent(new MouseEvent('dblclick'));
  expect(edges()).toEqual([0, WIDTH]);
  expect(left().getAttribute('aria-valuetext')).toBe('0%');
});

it('is moved as a whole by the labels of its axis, and tells the times', () => {
  const calculator = new TimelineOverviewCalculator();
  calculator.setBounds(1000, 2000);
  const grid = new OverviewGrid('test', calculator);
  strip.replaceChildren(grid.element);
  grid.element.style.height = '60px';
  grid.setWindowRatio(0.2, 0.5);
  const onChange = vi.fn();
  grid.addEventListener('WindowChangedWithPosition', ({data}) => onChange(data));
  const labels = strip.querySelector('.resources-dividers-label-bar')!;
  drag(labels, [
    [300, 5],
    [370, 5],
  ]);
  // 70 of 700 pixels are a tenth of the axis, or 100 units, so the window from 1200 to 1500 moves
  // to 1300 and 1600.
  expect(onChange.mock.lastCall).toEqual([{rawStartValue: expect.closeTo(1300), rawEndValue: expect.closeTo(1600)}]);
  drag(labels, [
    [300, 5],
    [900, 5],
  ]);
  // The drag reaches beyond the end, where the window stops with its width of 0.3 intact.
  expect([grid.windowLeftRatio(), grid.windowRightRatio()]).toEqual([expect.closeTo(0.7), 1]);
});

it('offers a window that is long enough as a new zoom level', () => {
  const calculator = new TimelineOverviewCalculator();
  const grid = new OverviewGrid('test', calculator);
  strip.replaceChildren(grid.element);
  const container = grid.enableCreateBreadcrumbsButton();
  const onAdded = vi.fn();
  grid.addEventListener('BreadcrumbAdded', ({data}) => onAdded(data));
  const isOffered = (): boolean => container.classList.contains('is-breadcrumb-button-visible');
  grid.element.dispatchEvent(new MouseEvent('mouseover'));
  // The window still covers everything, so there is nothing to zoom into.
  expect(isOffered()).toBe(false);
  grid.setWindowRatio(0.1, 0.5);
  grid.element.dispatchEvent(new MouseEvent('mouseover'));
  // The calculator keeps its initial bounds, with which the ratios 0.1 and 0.5 stand for 10 and
  // 50.
  expect([isOffered(), container.textContent]).toEqual([true, '40 ms']);
  container.querySelector('button')!.click();
  expect(onAdded).toHaveBeenCalledExactlyOnceWith({rawStartValue: 10, rawEndValue: 50});
  grid.setWindowRatio(0.1, 0.14);
  // At 4 percent of the strip, or 28 pixels, the window is too short, and the button no longer
  // takes clicks.
  expect(getComputedStyle(container).pointerEvents).toBe('none');
  grid.element.dispatchEvent(new MouseEvent('mouseleave'));
  expect(isOffered()).toBe(false);
});
