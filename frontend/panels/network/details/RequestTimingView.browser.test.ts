/*
 * Checks the timing table in a real browser page, with requests driven by simulated protocol
 * events. The helpers start a request with the id "a", attach a view for it and turn the table
 * into strings that are easy to compare. The tests cover the phases and server timings, live
 * updates, a calculator that starts at zero, and the foldable service worker details.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {userMetrics} from '#core/host/UserMetrics.ts';
import type {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {createNetworkManager, finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {NetworkTransferDurationCalculator, NetworkTransferTimeCalculator} from '../time/NetworkTimeCalculator.ts';
import {RequestTimingView} from './RequestTimingView.ts';

let manager: NetworkManager;
let peer: ProtocolPeer;
let view: RequestTimingView | undefined;

beforeEach(() => {
  setUpPage();
  ({manager, peer} = createNetworkManager());
});
// The view is optional, since a test may build a table without ever attaching a view.
afterEach(() => view?.detach());

function start(): NetworkRequest {
  startRequest(peer, 'a');
  return manager.requestForId('a')!;
}

function show(request: NetworkRequest): HTMLElement {
  const calculator = new NetworkTransferTimeCalculator();
  // Gives the calculator the request's own start as its minimum, which is why the tables begin at
  // 0 μs.
  calculator.updateBoundaries(request);
  view = new RequestTimingView(request, calculator);
  view.markAsRoot();
  view.show(document.body);
  return view.element;
}

/**
 * One string per row with cells joined by "|", so an empty cell remains visible as "||".
 * Non-breaking spaces become plain ones to keep the expected strings readable.
 */
const textsOf = (table: Element): string[] =>
  [...table.querySelectorAll('tr')].map(row =>
    [...row.cells].map(cell => cell.textContent.replaceAll('\u00a0', ' ')).join('|'),
  );

it('lists the phases of a request and what its server measured, with the totals last', () => {
  const request = start();
  receiveResponse(peer, 'a', {
    timestamp: 100.2,
    headers: {'server-timing': 'total;dur=80, db;dur=20;desc="Data", miss, slow;dur=900'},
  });
  finishRequest(peer, 'a', 0, 100.3);
  const table = show(request).querySelector('table')!;
  // The request starts at 100 s, so headers at 100.2 give 200 ms of waiting, the end at 100.3
  // gives 100 ms of download, and the sum is 300 ms.
  expect(textsOf(table)).toEqual([
    'Label|Waterfall|Duration',
    'Queued at 0 μs',
    'Started at 0 μs',
    'Request/Response||DURATION',
    'Waiting for server response||200.00 ms',
    'Content Download||100.00 ms',
    'Explanation||300.00 ms',
    '',
    'Server Timing||TIME',
    'Data||20.00 ms',
    'miss||',
    'slow||900.00 ms',
    'total||80.00 ms',
  ]);
  const bars = [...table.querySelectorAll<HTMLElement>('.network-timing-bar')].map(({className, style}) => [
    className.split(' ').at(-1),
    ...[style.left, style.right].map(parseFloat).map(Math.round),
  ]);
  // Left and right insets in percent of 300 ms. Waiting ends 100 ms before the end, hence 33 on
  // the right; the download starts at 200 ms, hence 67 on the left. Server timings are aligned to
  // the right: 20 ms leaves 93 and 80 ms leaves 73. `miss` and `slow` get no bar.
  expect(bars).toEqual([
    ['waiting', 0, 33],
    ['receiving', 67, 0],
    ['server-timing', 93, 0],
    ['server-timing', 73, 0],
  ]);
});

it('follows the request while it is shown', async () => {
  const request = start();
  const {element} = {element: show(request)};
  expect(element.textContent).toContain('CAUTION: request is not finished yet!');
  expect(element.textContent).toContain('you can use the Server Timing API to add');
  receiveResponse(peer, 'a', {timestamp: 100.2});
  finishRequest(peer, 'a', 0, 100.3);
  // The view updates asynchronously after the events, so the test polls instead of checking at
  // once.
  await vi.waitFor(() => expect(element.textContent).not.toContain('CAUTION'));
  // A refresh has to replace the table, not add another one.
  expect(element.querySelectorAll('table')).toHaveLength(1);
  expect(element.textContent).toContain('Content Download');
});

it('counts from the start of the request where all requests begin at zero', () => {
  const request = start();
  const table = RequestTimingView.createTimingTable(request, new NetworkTransferDurationCalculator());
  // Skips the header row and takes the two rows with the start times.
  expect(textsOf(table).slice(1, 3)).toEqual(['Queued at 0 μs', 'Started at 0 μs']);
});

it('folds out where a service worker got the response', async () => {
  const request = start();
  receiveResponse(peer, 'a', {
    timestamp: 100.2,
    fromServiceWorker: true,
    serviceWorkerResponseSource: 'cache-storage',
    timing: {
      ...{requestTime: 100, workerStart: 1, workerReady: 2, workerFetchStart: 3, workerRespondWithSettled: 9},
      ...{
        proxyStart: -1,
        proxyEnd: -1,
        dnsStart: -1,
        dnsEnd: -1,
        connectStart: -1,
        connectEnd: -1,
        sslStart: -1,
        sslEnd: -1,
      },
      ...{sendStart: 10, sendEnd: 11, pushStart: 0, pushEnd: 0, receiveHeadersStart: 190, receiveHeadersEnd: 200},
    },
  });
  const actionTaken = vi.spyOn(userMetrics, 'actionTaken');
  const element = show(request);
  const title = element.querySelector<HTMLElement>('[role="switch"]')!;
  const details = element.querySelector('.network-fetch-timing-bar-details')!;
  expect([title.textContent, details.checkVisibility()]).toEqual(['respondWith', false]);
  // Opens with the keyboard and closes with the mouse further down, so both ways of invoking the
  // title are covered.
  title.focus();
  await userEvent.keyboard('{Enter}');
  expect([title.ariaChecked, details.checkVisibility()]).toEqual(['true', true]);
  // The details are a tree with its own shadow root, whose text is not part of the cell's
  // `textContent`.
  const tree = details.querySelector('td')!.firstElementChild!.shadowRoot!;
  expect(tree.textContent).toContain('Source of response: ServiceWorker cache storage');
  expect(tree.textContent).toContain('Cache storage cache name: Unknown');
  title.click();
  expect([title.ariaChecked, details.checkVisibility()]).toEqual(['false', false]);
  // The title was invoked twice, but only expanding is counted.
  expect(actionTaken).toHaveBeenCalledOnce();
});
