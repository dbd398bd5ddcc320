/*
 * Draws single requests in a real log view and reads the cells of the resulting row. The function
 * show() builds a request, lets the test change it, imports it, refreshes the view and returns
 * readers for the cells. The log is set up before each test and detached afterwards, so a test may
 * call show() several times but shares no log with others.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ownText, showNetworkLog} from '#testing/networkLog.ts';

let shown: Awaited<ReturnType<typeof showNetworkLog>>;

/**
 * Made visible through the setting for the log's columns, so that their cells exist in the row.
 */
const COLUMNS = ['method', 'connection-id', 'protocol', 'cache-control', 'initiator-address-space', 'set-cookies'];

beforeEach(async () => {
  shown = await showNetworkLog({'network-log-columns': Object.fromEntries(COLUMNS.map(id => [id, {visible: true}]))});
});

afterEach(() => {
  vi.restoreAllMocks();
  shown.root.detach();
});

/** Shows the cells of a request that gets no more updates. */
function show(change: (request: NetworkRequest) => void, url = 'https://api.shop.example/v2/cart') {
  const request = NetworkRequest.createWithoutBackendRequest('1', url, '', null);
  request.setResourceType(resourceTypes.Fetch);
  request.requestMethod = 'GET';
  // Runs after the defaults, so a test can override type and method, and before the import, so the
  // row is drawn from the final state.
  change(request);
  shown.log.importRequests([request]);
  shown.view.refresh();
  // Takes the first row, so when a test calls show() again, the request imported last has to be
  // the one found there.
  const row = document.querySelector<HTMLElement>('tr.data-grid-data-grid-node')!;
  const cell = (id: string) => row.querySelector<HTMLElement>(`.${id}-column`)!;
  return {
    row,
    cell,
    text: (id: string) => ownText(cell(id)),
    dims: (id: string) => cell(id).matches('.network-dim-cell'),
  };
}

const CORS = {corsError: 'MissingAllowOriginHeader', failedParameter: ''} as const;

// Each entry gives the text, the tooltip, whether the row is marked as an error, and the change
// that leads there. A canceled request with status 204 shows its number, since Canceled is for
// requests without a status. The last reason is missing from the table of reasons and falls back
// to other.
test.each<[status: string, tooltip: string, isError: boolean, change: (request: NetworkRequest) => void]>([
  ['200', '200 OK', false, request => Object.assign(request, {statusCode: 200})],
  ['404', '404 Not Found', true, request => Object.assign(request, {statusCode: 404})],
  ['Pending', 'Pending', false, () => {}],
  ['Finished', 'Finished', false, request => Object.assign(request, {finished: true})],
  ['Canceled', 'Canceled', true, request => Object.assign(request, {failed: true, canceled: true})],
  ['204', '204 No Content', false, request => Object.assign(request, {failed: true, canceled: true, statusCode: 204})],
  [
    'Failed',
    'Failed net::ERR_TIMED_OUT',
    true,
    request => Object.assign(request, {failed: true, localizedFailDescription: 'net::ERR_TIMED_OUT'}),
  ],
  [
    'CORS error',
    'Cross-origin resource sharing error: MissingAllowOriginHeader',
    true,
    r => r.setCorsErrorStatus(CORS),
  ],
  ['Blocked: RorEzuvu', 'Blocked: RorEzuvu', false, request => request.setBlockedReason('inspector')],
  ['Blocked: other', 'Blocked: other', false, request => request.setBlockedReason('unheard-of' as 'other')],
])('the status "%s" with the tooltip "%s"', (status, tooltip, isError, change) => {
  const {row, cell} = show(change);
  expect([cell('status').firstChild?.textContent, cell('status').title]).toEqual([status, tooltip]);
  expect(row.matches('.network-error-row')).toBe(isError);
});

test('why a request failed shows in small rows too; a screen reader hears both lines apart', () => {
  let {cell} = show(request => Object.assign(request, {failed: true, localizedFailDescription: 'timed out'}));
  // Reads the variable at each call, so after the reassignment below it looks at the new row.
  const isSubtitleShown = () => cell('status').querySelector('.network-cell-subtitle')!.checkVisibility();
  expect(isSubtitleShown()).toBe(true);
  expect(shown.view.flatNodesList()[0].nodeAccessibleText).toContain('Status: Failed timed out');
  ({cell} = show(request => Object.assign(request, {statusCode: 200})));
  // The subtitle exists for status 200 too but is hidden, because only a failure's description is
  // marked as always visible.
  expect(isSubtitleShown()).toBe(false);
});

test('a reason that the headers explain leads to them', () => {
  // This reason is marked in the table as one with details in the headers, so its text is a link.
  const {cell} = show(request => request.setBlockedReason('corp-not-same-site'));
  expect(cell('status').textContent).toBe('Blocked: NotSameSite');
  const activated = vi.fn();
  shown.view.addEventListener('RequestActivated', ({data}) => activated(data));
  cell('status').querySelector<HTMLElement>('.rorezuvu-link')!.click();
  expect(activated).toHaveBeenCalledWith({showPanel: true, tab: 'headers-component'});
});

test('names come from the app, then from the address, and are shortened in the middle', () => {
  // These are 210 characters, of which at most 100 remain. The start and the end take 10 of them,
  // so the pattern asks for at least 85 in between.
  const name = `start ${'-'.repeat(200)} end`;
  expect(show(request => request.setRequestHeaders([{name: 'X-QZ-Friendly-Name', value: name}])).text('name')).toMatch(
    /^start .{85,} end$/,
  );
  const {cell, text} = show(() => {}, 'data:text/plain,hello');
  // A data URL gets no tooltip. Its 21 characters are below the cell's limit of 100, so the
  // shortening seen here already happens in the node's display name.
  expect([text('name'), cell('name').title]).toEqual(['data:text/…ain,hello', '']);
});

test('a response says where it came from, and how large it is', () => {
  const fromMemory = show(request => {
    request.setTransferSize(5000);
    request.setFromMemoryCache();
  });
  expect([fromMemory.text('size'), fromMemory.dims('size')]).toEqual(['Memory cache', true]);
  const fromNetwork = show(request => request.setTransferSize(5000));
  // The dots accept any decimal sign and any kind of space. No resource size was set, so the
  // tooltip repeats the 5000 bytes.
  expect(fromNetwork.cell('size').title).toMatch(/^5.0.kB transferred over network, resource size: 5.0.kB$/);
  // Rule 0 means that no rule matched, so the request counts as answered by the worker itself.
  for (const [ruleIdMatched, size] of [
    [0, 'ServiceWorker'],
    [1, '(ServiceWorker router)'],
  ] as const) {
    const fromWorker = show(request => {
      request.fetchedViaServiceWorker = true;
      request.serviceWorkerRouterInfo = {ruleIdMatched};
    });
    expect(fromWorker.text('size')).toContain(size);
  }
});

test('what is unknown leaves its cell empty', () => {
  const {text, cell} = show(request => {
    // Nothing more will be learnt of this request, so it must read Unknown and not Pending.
    request.senderHasGone = true;
    request.responseHeaders = [{name: 'Cache-Control', value: 'no-store'}];
    request.setTransferSize(undefined);
  });
  const names = ['connection-id', 'initiator-address-space', 'size', 'cache-control'];
  expect(names.map(text)).toEqual(['', '', '', 'no-store']);
  expect([text('status'), text('time')]).toEqual(['Unknown', 'Unknown']);
  expect(cell('time').title).toBe(cell('status').title);
});

test.each([
  [false, 'Pending'],
  [true, '0 ms'],
])('a request that began and ended in one millisecond, finished: %s', (finished, time) => {
  const {text} = show(request => {
    // Start and end are both 5, so the duration is 0, which alone does not tell a finished request
    // from a pending one.
    request.setIssueTime(5, 1_700_000_000);
    request.endTime = 5;
    request.finished = finished;
  });
  // The number and its unit are joined by a non-breaking space.
  expect(text('time').replace('\u00a0', ' ')).toBe(time);
});

test('images are typed by their kind, redirects say so', () => {
  const image = (request: NetworkRequest) => {
    request.setResourceType(resourceTypes.Image);
    request.mimeType = 'image/svg+xml';
  };
  expect(show(image).text('type')).toBe('svg+xml');
  expect(
    show(request => {
      image(request);
      request.markAsRedirect(0);
    }).text('type'),
  ).toBe('svg+xml / Redirect');
});

test('a press on the name opens the request; a double click opens web addresses only', () => {
  const openInNewTab = vi.spyOn(InspectorFrontendHostInstance, 'openInNewTab').mockImplementation(() => {});
  const activated = vi.fn();
  shown.view.addEventListener('RequestActivated', ({data}) => activated(data));
  const {cell} = show(() => {});
  // Button 2 is the right one, which opens the context menu and must leave the details closed.
  cell('name').dispatchEvent(new MouseEvent('mousedown', {bubbles: true, button: 2}));
  expect(activated).not.toHaveBeenCalledWith({showPanel: true});
  // An event created without a button counts as a press of the main one, 0.
  cell('name').dispatchEvent(new MouseEvent('mousedown', {bubbles: true}));
  expect(activated).toHaveBeenLastCalledWith({showPanel: true});
  cell('name').dispatchEvent(new MouseEvent('dblclick'));
  expect(openInNewTab).toHaveBeenCalledExactlyOnceWith('https://api.shop.example/v2/cart');
  show(() => {}, 'rorezuvu://shell/bridge')
    .cell('name')
    .dispatchEvent(new MouseEvent('dblclick'));
  // Still one call: an address with an app's own scheme is ignored.
  expect(openInNewTab).toHaveBeenCalledOnce();
});
