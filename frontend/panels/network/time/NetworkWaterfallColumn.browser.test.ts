/*
 * Draws the real column in a browser and compares pixels of its canvas with the theme's colours.
 * Requests come from protocol events sent through a test peer, while grid nodes are small fakes
 * around them. `show` fixes the geometry on which the coordinates in the tests rest: 50 pixels for
 * a second, after 5 pixels of padding. Pointer tests send mouse events to the column and watch the
 * fakes or the popover.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import type {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {createNetworkManager, finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setDarkTheme, setUpPage} from '#testing/page.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import type {NetworkNode} from '../log/NetworkDataGridNode.ts';
import {registerSettings} from '../network-meta.ts';
import {NetworkTransferDurationCalculator, NetworkTransferTimeCalculator} from './NetworkTimeCalculator.ts';
import {NetworkWaterfallColumn} from './NetworkWaterfallColumn.ts';

/**
 * 5 pixels of padding and 500 for the axis.
 */
const WIDTH = 505;
const ROW = 21;
const HEADER = 27;

let column: NetworkWaterfallColumn;
let manager: NetworkManager;
let peer: ProtocolPeer;

beforeEach(() => {
  setUpPage({}, registerSettings);
  ({manager, peer} = createNetworkManager());
});
// The theme and its cached colours are shared by the tests, so a dark one must not stay behind.
afterEach(() => {
  column.detach();
  setDarkTheme(false);
  ThemeSupport.clearThemeCache();
});

/** Times are seconds after the start. A missing one means that it hasn't happened. */
function request(id: string, start: number, response?: number, end?: number): NetworkRequest {
  startRequest(peer, id, {timestamp: 100 + start});
  if (response !== undefined) {
    receiveResponse(peer, id, {timestamp: 100 + response});
  }
  const created = manager.requestForId(id)!;
  if (end !== undefined) {
    finishRequest(peer, id, 0, 100 + end);
  }
  return created;
}

function nodeOf(content: NetworkRequest | NetworkNode[], expanded = false): NetworkNode {
  const children = Array.isArray(content) ? content : [];
  // Holds just the members that the column uses, hence the cast below. As `hovered` is false, no
  // labels are drawn over the pixels to be read.
  const node = {
    expanded,
    dataGrid: {element: document.body},
    request: () => (Array.isArray(content) ? null : content),
    hasChildren: () => children.length > 0,
    flatChildren: () => children,
    backgroundColor: () => '--color-grid-default',
    hovered: () => false,
    setHovered: vi.fn(),
    select: vi.fn(),
  };
  return node as unknown as NetworkNode;
}

/** Shows ten seconds on 500 pixels. */
function show(nodes: NetworkNode[], calculator = new NetworkTransferTimeCalculator()): void {
  // These two requests stretch the axis from 0 to 10 s whatever the test adds within it. A time t
  // is then at 5 + 50 * t pixels.
  calculator.updateBoundaries(request('first', 0, 0, 0));
  calculator.updateBoundaries(request('last', 10, 10, 10));
  column = new NetworkWaterfallColumn(calculator);
  column.markAsRoot();
  column.element.style.cssText = `position: absolute; top: 0; left: 0; width: ${WIDTH}px; height: 200px`;
  // Both heights must be set before the rows are drawn: without a row height the column draws
  // nothing.
  column.setRowHeight(ROW);
  column.setHeaderHeight(HEADER);
  column.show(document.body);
  column.update(0, new Map(), nodes);
}

/** The drawn colour in the middle of a row. */
function colorAt(x: number, row: number): string {
  const canvas = column.element.querySelector('canvas')!;
  // `getImageData` counts the canvas's own pixels and ignores transforms, so CSS pixels are
  // converted by this ratio.
  const ratio = canvas.width / WIDTH;
  const y = HEADER + ROW * row + ROW / 2;
  const [r, g, b] = canvas.getContext('2d')!.getImageData(Math.round(x * ratio), Math.floor(y * ratio), 1, 1).data;
  return `${r} ${g} ${b}`;
}

const tokenColor = (name: string): string => {
  const context = document.createElement('canvas').getContext('2d')!;
  // Painting one pixel turns a colour of any CSS notation into the same three numbers that
  // `colorAt` returns.
  context.fillStyle = getComputedStyle(document.documentElement).getPropertyValue(name);
  context.fillRect(0, 0, 1, 1);
  return [...context.getImageData(0, 0, 1, 1).data].slice(0, 3).join(' ');
};
const ground = (): string => tokenColor('--color-grid-default');
const waiting = (): string => tokenColor('--app-color-waterfall-wait');
const receiving = (): string => tokenColor('--app-color-waterfall-receive');

it('draws a quiet part until the response and a coloured one from there on', () => {
  // The bar of `a` starts at 105, changes colour at 205 and ends at 305. `b` and `c` start at 255
  // and go on to the right edge, `b` without a response, `c` with one from 305 on.
  show([nodeOf(request('a', 2, 4, 6)), nodeOf(request('b', 5)), nodeOf(request('c', 5, 6))]);
  // 2 s are at 105 px.
  expect([95, 110, 200, 215, 300, 315].map(x => colorAt(x, 0))).toEqual([
    ground(),
    waiting(),
    waiting(),
    receiving(),
    receiving(),
    ground(),
  ]);
  expect([240, 270, 495].map(x => colorAt(x, 1))).toEqual([ground(), waiting(), waiting()]);
  expect([270, 320, 495].map(x => colorAt(x, 2))).toEqual([waiting(), receiving(), receiving()]);
});

it('shows in a closed group all that is in it', () => {
  const children = [nodeOf(request('a', 1, 1, 3)), nodeOf(request('b', 5, 5, 7))];
  // Row 0 is a closed group, row 1 the same group opened, which leaves the bars to the rows of its
  // children. Those of `a` and `b` reach from 55 to 155 and from 255 to 355.
  show([nodeOf(children), nodeOf(children, true), ...children]);
  expect([100, 300].map(x => [0, 1, 2].map(row => colorAt(x, row)))).toEqual([
    [receiving(), ground(), receiving()],
    [receiving(), ground(), ground()],
  ]);
});

it('draws anew when the theme changes, and nothing while hidden', async () => {
  show([nodeOf(request('a', 2, 4, 6))]);
  const light = waiting();
  setDarkTheme(true);
  // Colours already looked up are cached, so the cache is emptied before the column hears of the
  // change.
  ThemeSupport.clearThemeCache();
  ThemeSupport.instance().dispatchEvent(new Event('themechange'));
  // The event only schedules a drawing, so the pixel changes some time later.
  await vi.waitFor(() => expect(colorAt(150, 0)).toBe(waiting()));
  expect(waiting()).not.toBe(light);

  column.hideWidget();
  // The empty list is stored but not drawn: the old pixels stay until the column is shown again.
  column.update(0, new Map(), []);
  column.scheduleDraw();
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(colorAt(150, 0)).toBe(waiting());
  column.showWidget();
  // With no rows, not even a background is painted, and the pixel is transparent black.
  expect(colorAt(150, 0)).toBe('0 0 0');
});

it('colours bars by the type of the request on demand, and always where all begin at zero', () => {
  const node = nodeOf(request('a', 2, 4, 6));
  // This request failed without a response, so it counts as waiting until its end at 205.
  show([node, nodeOf(request('failed', 2, undefined, 4))]);
  Settings.instance().moduleSetting('network-color-code-resource-types').set(true);
  // Nothing listens to the setting; it is read at each update.
  column.update();
  const byType = [150, 250].map(x => colorAt(x, 0));
  expect([150, 250].map(x => colorAt(x, 1))).toEqual([byType[0], ground()]);
  expect(byType).toEqual([tokenFree('hsl(53 100% 88%)'), tokenFree('hsl(53 100% 80%)')]);
  Settings.instance().moduleSetting('network-color-code-resource-types').set(false);
  // On this axis 4 s fill the width, so the response is in the middle, at 255. Colours go by type
  // although the setting is off again.
  const durations = new NetworkTransferDurationCalculator();
  durations.updateBoundaries(node.request()!);
  column.setCalculator(durations);
  column.update();
  expect([100, 400].map(x => colorAt(x, 0))).toEqual(byType);
});

function tokenFree(color: string): string {
  document.documentElement.style.setProperty('--tested', color);
  return tokenColor('--tested');
}

it('marks the row under the pointer, and selects it by a click', () => {
  const nodes = [nodeOf(request('a', 2, 4, 6)), nodeOf(request('b', 2, 4, 6))];
  show(nodes);
  const send = (type: string, y: number, init: MouseEventInit = {}): boolean =>
    column.element.dispatchEvent(new MouseEvent(type, {clientX: 300, clientY: y, cancelable: true, ...init}));
  // A point in the header belongs to no row, so this move must cause no call.
  send('mousemove', HEADER - 5);
  send('mousemove', HEADER + 5);
  // Moving on first releases the old row, then marks the new one; Shift asks for the chain of
  // initiators.
  send('mousemove', HEADER + ROW + 5, {shiftKey: true});
  send('mouseleave', 0);
  expect(vi.mocked(nodes[0].setHovered).mock.calls).toEqual([
    [true, false],
    [false, false],
  ]);
  expect(vi.mocked(nodes[1].setHovered).mock.calls).toEqual([
    [true, true],
    [false, false],
  ]);
  // Scrolled by one row, the place right below the header now belongs to the second node.
  column.update(ROW);
  // `dispatchEvent` returns false for a cancelled event: a click on a row is consumed, one below
  // the last row is not.
  expect(send('click', HEADER + 5)).toBe(false);
  expect(nodes[1].select).toHaveBeenCalledOnce();
  expect(send('click', HEADER + 5 * ROW)).toBe(true);
});

it('tells the phases of a request while the pointer rests on its bar, however short that is', async () => {
  show([nodeOf(request('a', 5, 5.1, 5.2))]);
  const rest = (x: number, y = HEADER + 10): boolean =>
    column.element.dispatchEvent(new MouseEvent('mousemove', {clientX: x, clientY: y, bubbles: true}));
  const table = (): Element | null | undefined =>
    document.querySelector('[data-rorezuvu-glass-pane]')?.shadowRoot?.querySelector('table');
  // The bar covers just 10 pixels from 255 and is widened to 50, about 235 to 285. 300 is beside
  // that; the next point is in range but above the bar, which begins 4 pixels below the row's top.
  rest(300);
  rest(255, HEADER + 2);
  // Longer than the delay of the popover, so it would have opened by now.
  await new Promise(resolve => setTimeout(resolve, 400));
  expect(table()).toBeFalsy();
  rest(275);
  await vi.waitFor(() => expect(table()?.textContent).toContain('Content Download'));
  // Scrolling moves the row away from under the popover, which therefore closes.
  column.update(5);
  expect(table()).toBeFalsy();
});
