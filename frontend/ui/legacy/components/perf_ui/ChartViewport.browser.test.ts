/*
 * Drives a viewport laid out in the page with keys, wheel turns and drags, and reads what it asks
 * of its owner. Before each test a fresh one is shown, whose delegate records windows and ranges
 * in shared arrays. Windows are handed back only once a test sets the flag for it; otherwise a
 * request leaves the visible window as it was. The numbers follow from one layout: 1000 by 400
 * pixels, and a window from 300 to 800.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {drag} from '#testing/drag.ts';
import {setUpPage} from '#testing/page.ts';
import {ChartViewport, type ChartViewportDelegate} from './ChartViewport.ts';

let viewport: ChartViewport;
/** Windows that were asked for, with the flag for animation. */
let windows: Array<[start: number, end: number, animate: boolean]>;
let ranges: Array<[start: number, end: number]>;
let applies: boolean;

function show(navigation = 'classic'): void {
  setUpPage({'flamechart-selected-navigation': navigation});
  windows = [];
  ranges = [];
  applies = false;
  const delegate: ChartViewportDelegate = {
    windowChanged(...window) {
      windows.push(window);
      if (applies) {
        viewport.setWindowTimes(...window);
      }
    },
    updateRangeSelection: (...range) => void ranges.push(range),
    setSize() {},
    update() {},
  };
  viewport = new ChartViewport(delegate, {enableCursorElement: true});
  viewport.markAsRoot();
  viewport.element.style.cssText = 'position: absolute; top: 0; left: 0; width: 1000px; height: 400px';
  viewport.show(document.body);
  // The second number is a length, so the chart ends at 1100. With the window set next, a pixel
  // stands for half a unit of time.
  viewport.setBoundaries(100, 1000);
  viewport.setWindowTimes(300, 800);
}
beforeEach(() => show());
afterEach(() => viewport.detach());

/**
 * False if the event was consumed, as dispatchEvent tells for cancelable events.
 */
const press = (code: string, init: KeyboardEventInit = {}): boolean =>
  viewport.viewportElement.dispatchEvent(new KeyboardEvent('keydown', {code, cancelable: true, ...init}));
const turn = (delta: WheelEventInit): boolean =>
  viewport.viewportElement.dispatchEvent(new WheelEvent('wheel', {cancelable: true, ...delta}));
const moveTo = (clientX: number, init: MouseEventInit = {}): boolean =>
  viewport.viewportElement.dispatchEvent(new MouseEvent('mousemove', {clientX, ...init}));

// No mouse has moved yet, so zooming holds the left edge: KeyW takes 0.3 of 500 off the right,
// which gives 650. Minus with Shift would reach from 300 to 1200 and is moved back to 200 to 1100.
// Panning by 160 pixels is 80 units.
it.each<[string, KeyboardEventInit, number[] | null]>([
  ['KeyW', {}, [300, 650]],
  ['KeyW', {shiftKey: true}, [300, 400]],
  ['KeyS', {}, [300, 950]],
  ['Minus', {shiftKey: true}, [200, 1100]],
  ['KeyA', {}, [220, 720]],
  ['KeyD', {}, [380, 880]],
  ['ArrowRight', {shiftKey: true}, [380, 880]],
  ['KeyA', {ctrlKey: true, shiftKey: true}, [220, 720]],
  ['ArrowUp', {}, null],
])('answers the key %s %o', (code, init, window) => {
  expect(press(code, init)).toBe(false);
  expect(windows.map(([start, end]) => [Math.round(start), Math.round(end)])).toEqual(window ? [window] : []);
});

it('leaves shortcuts and other keys alone', () => {
  expect([press('KeyA', {ctrlKey: true}), press('KeyQ')]).toEqual([true, true]);
  expect(windows).toEqual([]);
});

it('zooms around the mouse, neither beyond the chart nor closer than makes sense', () => {
  moveTo(500);
  press('KeyW');
  // The mouse is at 550, halfway, so both edges come nearer by 0.3 of 250, that is 75.
  expect(windows.pop()).toEqual([375, 725, true]);
  viewport.setWindowTimes(100, 1100);
  press('KeyS');
  expect(windows.pop()).toEqual([100, 1100, true]);
  viewport.setWindowTimes(300, 300.6);
  // 0.6 would shrink to 0.42, below the least width of 0.5, so nothing is asked for.
  press('KeyW');
  expect(windows).toEqual([]);
});

// One step of 53 scrolls an eighth of the 400 pixels, hence 50.
it.each([
  {navigation: 'classic', event: {deltaY: 53}, zooms: true, scrolled: 0},
  {navigation: 'classic', event: {deltaY: 53, shiftKey: true}, zooms: false, scrolled: 50},
  {navigation: 'modern', event: {deltaY: 53}, zooms: false, scrolled: 50},
  {navigation: 'modern', event: {deltaY: 53, ctrlKey: true}, zooms: true, scrolled: 0},
])('with $navigation navigation takes the wheel $event', ({navigation, event, zooms, scrolled}) => {
  viewport.detach();
  show(navigation);
  viewport.setContentHeight(2000);
  expect(turn(event)).toBe(false);
  expect([windows.length > 0, viewport.scrollOffset()]).toEqual([zooms, scrolled]);
});

it('pans and scrolls by dragging, and selects a range with Shift', () => {
  applies = true;
  viewport.setContentHeight(2000);
  drag(viewport.viewportElement, [
    [500, 200],
    [400, 150],
    [300, 120],
  ]);
  // The scale is read from the viewport, as the scroll bar can narrow the drawing area below 1000
  // pixels.
  const moved = 300 + viewport.pixelToTimeOffset(200);
  expect(viewport.windowLeftTime()).toBeCloseTo(moved);
  expect(viewport.windowRightTime()).toBeCloseTo(moved + 500);
  expect(viewport.scrollOffset()).toBe(80);
  expect(ranges).toEqual([]);

  viewport.setWindowTimes(300, 800);
  drag(
    viewport.viewportElement,
    [
      [600, 200],
      [200, 200],
    ],
    {shiftKey: true},
  );
  // Dragged from right to left, yet reported with the smaller time first.
  expect(ranges).toEqual([[200, 600].map(x => expect.closeTo(viewport.pixelToTime(x)))]);
  expect(viewport.isDragging()).toBe(false);
  viewport.disableRangeSelection();
  drag(
    viewport.viewportElement,
    [
      [600, 200],
      [200, 200],
    ],
    {shiftKey: true},
  );
  expect(ranges).toHaveLength(1);
});

it('goes to a window in a short animation, which a newer window ends', async () => {
  viewport.setWindowTimes(400, 900, true);
  expect(viewport.windowLeftTime()).toBe(300);
  viewport.setWindowTimes(500, 1000, true);
  // The first animation is cut short, and the second sets out from its goal, not from where it was
  // drawn last.
  expect(viewport.windowLeftTime()).toBe(400);
  await vi.waitFor(() => expect([viewport.windowLeftTime(), viewport.windowRightTime()]).toEqual([500, 1000]));
  viewport.setWindowTimes(600, 1000, true);
  viewport.setWindowTimes(700, 1000);
  // Longer than the animation would take, so a late frame of the cancelled one would show up here.
  await new Promise(resolve => setTimeout(resolve, 150));
  expect(viewport.windowLeftTime()).toBe(700);
});

it('brings rows into view and stays within its content', () => {
  viewport.setContentHeight(2000);
  viewport.setScrollOffset(1000, 20);
  // 1000 + 20 - 400: the row ends at the lower edge.
  expect(viewport.scrollOffset()).toBe(620);
  viewport.setScrollOffset(500, 20);
  expect(viewport.scrollOffset()).toBe(500);
  viewport.setContentHeight(600);
  expect(viewport.scrollOffset()).toBe(200);
  viewport.setContentHeight(100);
  expect(viewport.scrollOffset()).toBe(0);
});

it('shows a line under the mouse while Shift is held', () => {
  const line = viewport.element.querySelector<HTMLElement>('.chart-cursor-element')!;
  moveTo(200);
  expect(line.checkVisibility()).toBe(false);
  press('ShiftLeft', {shiftKey: true});
  expect([line.checkVisibility(), line.offsetLeft]).toEqual([true, 200]);
  // Without an init, shiftKey is false, as when Shift is let go.
  viewport.viewportElement.dispatchEvent(new KeyboardEvent('keyup'));
  expect(line.checkVisibility()).toBe(false);
});
