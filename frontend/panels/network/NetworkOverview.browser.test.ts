/*
 * Checks the network overview by reading pixels from its canvas. Requests go through a network
 * manager with a simulated protocol peer, are handed to the overview by `add`, and are then looked
 * up by time and row. Most checks call `update` themselves and so don't wait for a frame; the last
 * test is about the scheduling. Times in the tests are milliseconds after 100 s, where the axis
 * begins.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import type {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {createNetworkManager, finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import {createLoggedTarget} from '#testing/networkLog.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {TimelineOverviewPane} from '#ui/legacy/components/perf_ui/TimelineOverviewPane.ts';
import {NetworkOverview} from './NetworkOverview.ts';

/**
 * Bounds of 1000 ms give an axis of about 1010 ms, so a pixel is close to a millisecond.
 */
const WIDTH = 1000;

let pane: TimelineOverviewPane;
let overview: NetworkOverview;
let manager: NetworkManager;
let peer: ProtocolPeer;

beforeEach(() => {
  setUpPage();
  ({manager, peer} = createNetworkManager());
  pane = new TimelineOverviewPane('network');
  pane.markAsRoot();
  pane.element.style.cssText = `position: absolute; top: 0; left: 0; width: ${WIDTH}px`;
  pane.show(document.body);
  overview = new NetworkOverview();
  overview.element.style.height = '60px';
  pane.setOverviewControls([overview]);
  // The axis grows by a factor of 1.25 at a time.
  pane.setBounds(100_000, 101_000);
});
afterEach(() => pane.detach());

/** The response arrives halfway. Without `end` the request is still running. */
function add(id: string, start: number, end?: number, connectionId = 0): NetworkRequest {
  // The protocol counts in seconds: `add('a', 100, 300)` starts at 100.1, gets its response at
  // 100.2 and finishes at 100.3.
  startRequest(peer, id, {timestamp: 100 + start / 1000});
  const request = manager.requestForId(id)!;
  if (end !== undefined) {
    receiveResponse(peer, id, {timestamp: 100 + (start + end) / 2000, connectionId});
    finishRequest(peer, id, 0, 100 + end / 1000);
  }
  overview.updateRequest(request);
  return request;
}

/** The coloured rows of pixels at a time in milliseconds. */
function rowsAt(time: number): number[] {
  overview.update();
  const {height} = overview.element.querySelector('canvas')!;
  const x = Math.round(overview.calculator()!.computePosition(100_000 + time) * window.devicePixelRatio);
  const {data} = overview.context().getImageData(x, 0, 1, height);
  // A height of 60 pixels leaves room for 18 rows: the first one and 17 for connections.
  return Array.from({length: 18}, (_, row) => row).filter(row => {
    // Half a band below the top padding of 5, which is 6.5 for row 0 and 9.5 for row 1. The
    // borders of this band and its neighbours don't reach the middle.
    const middle = Math.floor((row * 3 + 6.5) * window.devicePixelRatio);
    // Each pixel has four bytes, the last of which is its opacity.
    return data[4 * middle + 3] === 255;
  });
}

it('draws each connection in a row of its own, and requests without one in the first', () => {
  // Connection 7 comes first and gets row 1, connection 8 row 2. The third request reuses
  // connection 7 and so returns to row 1.
  add('a', 100, 300, 7);
  add('b', 200, 400, 8);
  add('c', 500, 700, 7);
  add('d', 600, 900);
  expect([50, 150, 250, 350, 650, 800].map(rowsAt)).toEqual([[], [1], [1, 2], [2], [0, 1], [0]]);
});

it('begins again with the first row when there are more connections than rows', () => {
  for (let index = 0; index < 19; ++index) {
    add(`r${index}`, index * 50, index * 50 + 40, index + 1);
  }
  // Request 16 is in the last row, 17. Connection number 17, counted from 0, wraps around: 17 % 17
  // + 1 = 1.
  expect([20, 820, 870, 920].map(rowsAt)).toEqual([[1], [17], [1], [2]]);
});

it('gives each request a row where the backend knows no connections', () => {
  add('a', 100, 300);
  // Still running, so its bar reaches the end of the axis and is found at 950 too.
  add('b', 200);
  expect([150, 250, 950].map(rowsAt)).toEqual([[1], [1, 2], [2]]);
});

it('draws a short request wide enough to be seen', () => {
  add('a', 500, 501);
  // The bar would be 2 pixels wide but is drawn with 10, from about 495 to 505. The times 498 and
  // 513 lie at about 493 and 508, just outside.
  expect([498, 502, 508, 513].map(rowsAt)).toEqual([[], [1], [1], []]);
});

it('lets the axis grow in steps and never shrink', () => {
  overview.update();
  // The 30th step is about 808 ms and too short for 1000 ms; the 31st is about 1010 ms.
  expect(overview.calculator()!.boundarySpan()).toBeCloseTo(1.25 ** 31);
  pane.setBounds(100_000, 100_500);
  overview.update();
  expect(overview.calculator()!.boundarySpan()).toBeCloseTo(1.25 ** 31);
  overview.reset();
  pane.setBounds(100_000, 100_400);
  overview.update();
  // After a reset the axis starts small again: 400 ms need 27 steps, about 414 ms.
  expect(overview.calculator()!.boundarySpan()).toBeCloseTo(1.25 ** 27);
});

it('marks the selected request and a time', () => {
  const request = add('a', 500, 700);
  const colorAt = (time: number, y: number): string => {
    overview.update();
    const ratio = window.devicePixelRatio;
    const x = overview.calculator()!.computePosition(100_000 + time);
    return overview
      .context()
      .getImageData(Math.round(x * ratio), y * ratio, 1, 1)
      .data.join(' ');
  };
  // The bar begins at y = 8 and its highlight at 3.5, so y = 4 is coloured by the highlight alone.
  // Nothing but the frame's line can be at 300 ms.
  const plain = [colorAt(600, 4), colorAt(300, 40)];
  overview.setHighlightedRequest(request);
  overview.selectFilmStripFrame(100_300);
  const marked = [colorAt(600, 4), colorAt(300, 40)];
  expect(plain).toEqual(['0 0 0 0', '0 0 0 0']);
  expect(marked.every(color => color.endsWith(' 255'))).toBe(true);
  overview.setHighlightedRequest(null);
  overview.clearFilmStripFrame();
  expect([colorAt(600, 4), colorAt(300, 40)]).toEqual(plain);
});

it('has a line where the page was loaded, not where a frame in another process was', async () => {
  const {target, peer, root} = await createLoggedTarget();
  const frame = TargetManager.instance().createTarget('frame', '', Type.FRAME, target, 'session-frame');
  overview = new NetworkOverview();
  overview.element.style.height = '60px';
  pane.setOverviewControls([overview]);
  pane.setBounds(100_000, 101_000);
  const hasLine = (time: number): boolean => {
    overview.update();
    // The top row of pixels lies above all bands, so only a line over the whole height can colour
    // it.
    const x = Math.round(overview.calculator()!.computePosition(100_000 + time) * window.devicePixelRatio);
    return overview.context().getImageData(x, 0, 1, 1).data[3] > 0;
  };
  for (const [start, session] of [
    [100.2, undefined],
    [100.6, frame.sessionId],
  ] as const) {
    peer.emit('Page.domContentEventFired', {timestamp: start}, session);
    peer.emit('Page.loadEventFired', {timestamp: start + 0.1}, session);
  }
  expect([200, 300, 600, 700].map(hasLine)).toEqual([true, true, false, false]);
  overview.dispose();
  root.detach();
});

it('draws seldom for many requests, and not while hidden', async () => {
  const update = vi.spyOn(overview, 'update');
  // Lets the drawings caused by the setup pass before counting.
  await new Promise(resolve => setTimeout(resolve, 150));
  update.mockClear();
  for (let index = 0; index < 20; ++index) {
    add(`r${index}`, index, index + 10);
  }
  await vi.waitFor(() => expect(update).toHaveBeenCalled());
  // The axis that has grown may ask for one more.
  await new Promise(resolve => setTimeout(resolve, 150));
  expect(update.mock.calls.length).toBeLessThan(4);
  pane.hideWidget();
  update.mockClear();
  add('late', 1, 2);
  // Long enough for a scheduled drawing to have happened.
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(update).not.toHaveBeenCalled();
});
