/*
 * Tests the request log as a whole in a real browser: protocol events go in through a simulated
 * peer, and the results are mostly read from the rows and texts on the page. A fresh log is shown
 * for each test and shared by the helpers. The view gathers changes and draws them later, so a
 * test sends its events, waits for a refresh and only then looks at the rows.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {Settings} from '#core/common/settings/Settings.ts';
import {formatBytesToKb} from '#core/i18n/ByteUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import {ownText, showNetworkLog} from '#testing/networkLog.ts';
import {createTarget} from '#testing/targets.ts';

/**
 * Replaced before each test. The helpers read it when they are called, so they only work inside a
 * test.
 */
let shown: Awaited<ReturnType<typeof showNetworkLog>>;

beforeEach(async () => {
  shown = await showNetworkLog();
});

afterEach(() => {
  // Some tests replace `document.hidden` or the lookup of frames, which would otherwise stay
  // replaced in the next test.
  vi.restoreAllMocks();
  shown.root.detach();
});

const grid = () => document.querySelector<HTMLElement>('.network-log-grid')!;
/**
 * These are only the rows that have an element. In a long log that is the part around the view, so
 * the number of rows here is not the number of requests.
 */
const rows = () => [...grid().querySelectorAll<HTMLElement>('tr.data-grid-data-grid-node')];
const cells = (columnId: string) => rows().map(row => ownText(row.querySelector(`.${columnId}-column`)));
const summary = () =>
  [...document.querySelectorAll('.network-summary-bar .toolbar-text')].map(({textContent}) => textContent);
/**
 * Undefined as soon as the pane with the hint is gone.
 */
const hint = () => document.querySelector('.network-status-pane .empty-state-header')?.textContent;

/** A request with its answer. */
function request(id: string, response: Partial<Protocol.Network.Response> = {}, sent: object = {}): void {
  startRequest(shown.peer, id, sent);
  receiveResponse(shown.peer, id, response);
  // The 1200 bytes are what the size column shows for the request.
  finishRequest(shown.peer, id, 1200);
}

/**
 * An id can stand for several requests; this takes the first. The request must have started and
 * still be in the log.
 */
const find = (id: string): NetworkRequest => shown.log.requestsForId(id)[0];

async function nextRefresh(): Promise<void> {
  // Work that was queued for the same frame may still be ahead when the first callback runs. When
  // the second one runs, it is done.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
}

test('a request shows as it starts and fills as it goes; a burst of changes builds its row once', async () => {
  expect(hint()).toBe('No network activity recorded');
  startRequest(shown.peer, 'cart', {method: 'POST'});
  await nextRefresh();
  expect(hint()).toBeUndefined();
  expect([cells('name'), cells('status'), cells('time')]).toEqual([['cart'], ['Pending'], ['Pending']]);

  // The spy is set on the existing row after its first drawing, so it counts only what the next
  // two events cause. Both arrive before the refresh and must lead to a single build.
  const build = vi.spyOn(shown.view.nodeForRequest(find('cart'))!, 'createCells');
  receiveResponse(shown.peer, 'cart', {status: 201, timestamp: 100.5});
  finishRequest(shown.peer, 'cart', 1200, 100.5);
  await nextRefresh();
  expect(build).toHaveBeenCalledOnce();
  expect([cells('status'), cells('size')]).toEqual([['201'], [formatBytesToKb(1200)]]);
  expect(summary()[0]).toBe('1 requests');
});

test('the summary has all its items in the tooltip when there is no room for them', async () => {
  request('cart');
  await nextRefresh();
  const bar = document.querySelector('.network-summary-bar')!;
  const [first] = bar.querySelectorAll<HTMLElement>('.toolbar-text');
  const titleAt = (width: string) => {
    // An empty width removes the limit. The tooltip is read right after the pointer enters, so it
    // must be computed in that event and not at the time of the resize.
    shown.root.element.style.width = width;
    bar.dispatchEvent(new PointerEvent('pointerenter'));
    return first.title;
  };
  expect(titleAt('')).toBe('1 requests');
  expect(titleAt('150px')).toBe(summary().join('\n'));
  const {left, right} = bar.querySelector('.toolbar-text:last-of-type')!.getBoundingClientRect();
  // The bar now ends in the middle of its last item. An item that is only cut off has to count as
  // one without room.
  expect(titleAt(`${(left + right) / 2}px`)).toBe(summary().join('\n'));
  // With a single item the joined text would equal that item, and the comparisons above would
  // prove nothing.
  expect(summary().length).toBeGreaterThan(2);
});

test('what the filters hide counts in the summary and for the time axis', async () => {
  for (const [index, id] of ['cart', 'products', 'track', 'banner', 'login'].entries()) {
    // The requests start at 100, 101, 102, 103 and 104.
    request(id, {}, {timestamp: 100 + index});
  }
  await nextRefresh();
  shown.view.setTextFilterValue('/products|banner/');
  await nextRefresh();
  expect(cells('name')).toEqual(['products', 'banner']);
  expect(summary()[0]).toBe('2 / 5 requests');
  // The first listed request, products, starts at 101. The axis still begins at 100, the time of
  // the hidden cart.
  expect(shown.view.timeCalculator().minimumBoundary()).toBe(100);
  expect(shown.view.isRequestListed(find('cart'))).toBe(false);

  shown.view.resetFilter();
  await nextRefresh();
  expect(cells('name')).toEqual(['cart', 'products', 'track', 'banner', 'login']);
});

test('only what went on in the time window is listed', async () => {
  for (const timestamp of [100, 110, 120]) {
    const id = `${timestamp}`;
    startRequest(shown.peer, id, {timestamp});
    // The requests last from 100 to 105, 110 to 115 and 120 to 125.
    finishRequest(shown.peer, id, 0, timestamp + 5);
  }
  // The window holds only the end of the first request and the start of the second. An overlap is
  // enough to be listed, and the third starts too late.
  shown.view.setWindow(104, 111);
  await nextRefresh();
  expect(cells('name')).toEqual(['100', '110']);
  // A window from 0 to 0 means no limit.
  shown.view.setWindow(0, 0);
  await nextRefresh();
  expect(rows()).toHaveLength(3);
});

test('a reset empties the log and closes the details; a request that comes back has its old row', async () => {
  request('cart');
  await nextRefresh();
  const node = shown.view.nodeForRequest(find('cart'));
  const activated = vi.fn();
  shown.view.addEventListener('RequestActivated', ({data}) => activated(data));
  // The request is kept here because the log can't find it by its id after the reset.
  const cart = find('cart');
  shown.log.reset(true);
  expect(activated).toHaveBeenCalledWith({showPanel: false});
  // There is no wait before this, so the reset must empty the view at once.
  expect(hint()).toBe('No network activity recorded');
  shown.view.setRecording(true);
  expect(hint()).toBe('Currently recording network activity');

  shown.log.importRequests([cart]);
  await nextRefresh();
  expect(cells('name')).toEqual(['cart']);
  // It is the same object, not just an equal row: the view finds the row again by its request.
  expect(shown.view.nodeForRequest(cart)).toBe(node);
});

test('the list stays when the connection ends, and empties when another target takes its place', async () => {
  request('cart');
  await nextRefresh();
  const targets = TargetManager.instance();
  const {target: other} = createTarget({id: 'other'});
  // Choosing the target that the requests came from must not empty the list.
  targets.setScopeTarget(shown.target);
  await nextRefresh();
  expect(cells('name')).toEqual(['cart']);
  targets.setScopeTarget(other);
  await nextRefresh();
  expect(cells('name')).toEqual([]);

  // With the first target in scope again its request is listed, and it has to stay after both
  // targets are closed.
  targets.setScopeTarget(shown.target);
  other.dispose('closed');
  shown.target.dispose('closed');
  await nextRefresh();
  expect(cells('name')).toEqual(['cart']);
});

test('a page that nobody sees draws nothing, and everything is there when it is looked at', async () => {
  request('first');
  await nextRefresh();
  // The getter is replaced, as a test can't really hide its page. The event below has to be sent
  // by hand for the same reason.
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  request('second');
  request('third');
  shown.view.refresh();
  const draw = vi.spyOn(shown.view.nodeForRequest(find('second'))!, 'createCells');
  expect(draw).not.toHaveBeenCalled();
  // The summary still has the number from before the page was hidden, although the log holds three
  // requests.
  expect(summary()[0]).toBe('1 requests');
  hidden.mockReturnValue(false);
  document.dispatchEvent(new Event('visibilitychange'));
  // Nothing is awaited here: the rows must be drawn while the event is handled.
  expect(cells('name')).toEqual(['first', 'second', 'third']);
  expect(summary()[0]).toBe('3 requests');
});

test('rows sort by their columns; new ones come to their place', async () => {
  for (const id of ['b', 'd', 'a']) {
    request(id);
  }
  await nextRefresh();
  expect(cells('name')).toEqual(['b', 'd', 'a']);
  grid().querySelector<HTMLElement>('th.name-column')!.click();
  request('c');
  await nextRefresh();
  // The new request came last but belongs between b and d.
  expect(cells('name')).toEqual(['a', 'b', 'c', 'd']);
});

test('a log that follows its newest rows shows the first ones when it is sorted by a column', async () => {
  // All numbers have three digits, so the order of the names is also the order of arrival.
  for (let index = 100; index < 300; ++index) {
    request(`r${index}`);
  }
  await nextRefresh();
  // The last built row is the newest request, which shows that the log followed its end.
  expect(cells('name').at(-1)).toBe('r299');
  grid().querySelector<HTMLElement>('th.name-column')!.click();
  await nextRefresh();
  expect(cells('name')[0]).toBe('r100');
  // By name this row goes to the end. A log that still followed its newest rows would scroll there
  // and lose r100.
  request('r300');
  await nextRefresh();
  expect(cells('name')[0]).toBe('r100');
});

test('requests of frames stand below the row of their frame, as long as one is listed', async () => {
  const frame = {url: 'https://ads.example/banner', name: '', isOutermostFrame: () => false};
  vi.spyOn(ResourceTreeModel, 'frameForRequest').mockImplementation(request =>
    request.requestId().startsWith('ad') ? (frame as never) : null,
  );
  for (const id of ['ad1', 'page', 'ad2']) {
    request(id);
  }
  await nextRefresh();
  Settings.instance().moduleSetting('network.group-by-frame').set(true);
  await nextRefresh();
  // The group is closed, so its two requests have no rows of their own here. It stands where its
  // first request, ad1, came in.
  expect(cells('name')).toEqual(['ads.example', 'page']);
  const selected = vi.fn();
  shown.view.addEventListener('RequestSelected', ({data}) => selected(data.requestId()));
  shown.view.flatNodesList()[0].revealAndSelect();
  // The first node is the group row. Selecting it reports a request from the group.
  expect(selected).toHaveBeenLastCalledWith('ad1');
  shown.view.setTextFilterValue('ad2');
  await nextRefresh();
  shown.view.flatNodesList()[0].revealAndSelect();
  expect(selected, 'the first one is hidden').toHaveBeenLastCalledWith('ad2');

  // This hides both requests of the frame, and their group row has to go with them.
  shown.view.setTextFilterValue('page');
  await nextRefresh();
  expect(cells('name')).toEqual(['page']);
  shown.view.resetFilter();
  Settings.instance().moduleSetting('network.group-by-frame').set(false);
  await nextRefresh();
  // Without groups the requests are back in their order of arrival.
  expect(cells('name')).toEqual(['ad1', 'page', 'ad2']);
});

test('a revealed request is listed, selected or highlighted, whatever hid it', async () => {
  for (let index = 0; index < 200; index++) {
    request(`r${index}`);
  }
  // The filter leaves a single row, so r7 can only be shown if selecting it lifts the filter.
  shown.view.setTextFilterValue('r199');
  await nextRefresh();
  shown.view.selectRequest(find('r7'));
  await nextRefresh();
  expect(ownText(grid().querySelector('.selected .name-column'))).toBe('r7');
  // No filter hides this one any more, but in a list of 200 rows it is far from r7 and has to be
  // scrolled to.
  shown.view.revealAndHighlightRequest(find('r150'));
  await nextRefresh();
  expect(ownText(grid().querySelector('.highlighted-row .name-column'))).toBe('r150');
});

test('keys open a request, move to its links and send it again', async () => {
  startRequest(shown.peer, 'cart');
  // The response is sent as a raw event because the request must have the type XHR to be sent
  // again.
  shown.peer.emit('Network.responseReceived', {
    requestId: 'cart',
    loaderId: 'cart',
    timestamp: 101,
    type: 'XHR',
    response: {url: '', status: 200, statusText: '', headers: {}, mimeType: 'text/plain'},
  });
  await nextRefresh();
  const activated = vi.fn();
  shown.view.addEventListener('RequestActivated', ({data}) => activated(data));
  const press = (type: string, key: string, options = {}) =>
    grid().dispatchEvent(new KeyboardEvent(type, {key, bubbles: true, cancelable: true, ...options}));
  // No row is selected yet, so there is nothing to open.
  press('keydown', 'Enter');
  expect(activated).not.toHaveBeenCalled();
  grid().focus();
  // The arrow key selects the first row, which Enter then opens.
  press('keydown', 'ArrowDown');
  press('keydown', 'Enter');
  expect(activated).toHaveBeenCalledWith({showPanel: true, takeFocus: true});
  // With Ctrl the key must do nothing here. Only the plain key sends the request again, hence the
  // single entry expected below.
  press('keyup', 'r', {ctrlKey: true});
  press('keyup', 'R');
  await shown.peer.settled();
  expect(shown.peer.sent('Network.replayXHR')).toEqual([{requestId: 'cart'}]);
});

test('a focused grid without a selection has its ring around the whole view', async () => {
  request('cart');
  await nextRefresh();
  const {element} = shown.view;
  /** What is drawn in the middle of each edge. */
  const edges = async (): Promise<string[]> => {
    const image = await page.elementLocator(element).screenshot({save: false, base64: true});
    const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${image}`)).blob());
    const {width, height} = bitmap;
    const context = new OffscreenCanvas(width, height).getContext('2d')!;
    context.drawImage(bitmap, 0, 0);
    // Each place is the upper left corner of a square of 3 by 3 pixels. The subtracted 3 keeps the
    // squares at the right and lower edge inside the image.
    const places = [
      [width / 2, 0],
      [width - 3, height / 2],
      [width / 2, height - 3],
      [0, height / 2],
    ];
    // The pixel values become one string, so two states of an edge can be compared directly.
    return places.map(([x, y]) => context.getImageData(x, y, 3, 3).data.join());
  };
  const before = await edges();
  // The click goes to the empty area below the only row, so the grid gets the focus without a
  // selection.
  await userEvent.click(grid(), {position: {x: 400, y: 400}});
  const after = await edges();
  expect(after.map((edge, index) => edge !== before[index])).toEqual([true, true, true, true]);
});

test('with Shift the rows of what a request led to, and what led to it, are marked', async () => {
  request('page');
  shown.peer.emit('Network.requestWillBeSent', {
    requestId: 'style',
    loaderId: 'style',
    documentURL: '',
    request: {url: 'https://api.example/style', method: 'GET', headers: {}},
    timestamp: 101,
    wallTime: 101,
    initiator: {type: 'parser', url: 'https://api.example/page'},
    type: 'Stylesheet',
  });
  await nextRefresh();
  const [page, style] = shown.view.flatNodesList();
  // The pointer is on the style sheet, so the page is marked as what led to it.
  shown.view.setHoveredNode(style, true);
  expect([page, style].map(node => node.backgroundColor())).toEqual([
    '--network-grid-initiator-path-color',
    '--color-grid-hovered',
  ]);
  // The pointer moves straight to the other row. The style sheet must lose its hover state and be
  // marked in the other direction.
  shown.view.setHoveredNode(page, true);
  expect(style.backgroundColor()).toBe('--network-grid-initiated-path-color');
  shown.view.setHoveredNode(null);
  // Both kinds of marks are checked on both rows, so none may be left over from either hover.
  expect([page, style].map(node => node.isOnInitiatorPath() || node.isOnInitiatedPath())).toEqual([false, false]);
});

test('a chosen row stays in view while others come, until one scrolls to the end again', async () => {
  // The count runs on through all calls, so each request has a new name and a later time than
  // those before.
  let count = 0;
  const add = async (number: number) => {
    for (let index = 0; index < number; ++index, ++count) {
      startRequest(shown.peer, `r${count}`, {timestamp: 100 + count});
    }
    await nextRefresh();
    await nextRefresh();
  };
  // The newest row has an element only if the end of the list is in or near the view.
  const isAtEnd = () => cells('name').includes(`r${count - 1}`);
  await add(100);
  expect(isAtEnd()).toBe(true);

  // Of the rows r0 to r99 this one is near the end, so it is in view and its position can be
  // measured.
  const chosen = shown.view.nodeForRequest(find('r95'))!;
  const top = () => Math.round(chosen.existingElement()!.getBoundingClientRect().top);
  chosen.select();
  const before = top();
  await add(100);
  // A hundred rows were added below. The chosen one has not moved on the screen, and the newest is
  // out of view.
  expect([isAtEnd(), top()]).toEqual([false, before]);

  const [scroller] = shown.view.elementsToRestoreScrollPositionsFor();
  // Scrolling to the end makes the log follow new rows again, even though the row is still
  // selected.
  scroller.scrollTop = scroller.scrollHeight;
  await nextRefresh();
  await add(100);
  expect(isAtEnd()).toBe(true);

  const press = (key: string) => grid().dispatchEvent(new KeyboardEvent('keydown', {key}));
  press('Home');
  await nextRefresh();
  await add(1);
  // After Home a new row must not pull the list away from its start.
  expect(cells('name')[0]).toBe('r0');
  press('End');
  await nextRefresh();
  await add(1);
  expect(isAtEnd()).toBe(true);

  // With the newest on top they come in above it.
  const name = grid().querySelector<HTMLElement>('th.name-column')!;
  // The first click sorts by name, the second reverses the order.
  name.click();
  name.click();
  await nextRefresh();
  scroller.scrollTop = 0;
  await nextRefresh();
  const another = shown.view.nodeForRequest(find('r95'))!;
  another.revealAndSelect();
  await nextRefresh();
  const place = top();
  // In reversed order z comes before all names with r, so it is inserted above the chosen row. The
  // list has to scroll by the height of one row to keep that row in place.
  startRequest(shown.peer, 'z', {timestamp: 1000});
  await nextRefresh();
  await nextRefresh();
  expect(top()).toBe(place);
});
