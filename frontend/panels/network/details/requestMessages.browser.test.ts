/*
 * Drives two message lists in a real browser, one for WebSocket frames and one for stream events,
 * and checks sorting, copying, filtering and clearing. A test fills a NetworkRequest by hand,
 * mounts a view of it with show() and reads the rendered cells back with rows(). Messages are
 * added both before and after mounting, since a view has to take in what is already there and what
 * arrives later. The tests share the root widget, which is made anew for each; filter() types into
 * the toolbar of the mounted view, so show() has to come first.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {NetworkRequest, type WebSocketFrame} from '#core/sdk/network/NetworkRequest.ts';
import {deepElements} from '#testing/appearance.ts';
import {rightClick} from '#testing/menus.ts';
import {setUpPage} from '#testing/page.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import {EventSourceMessagesView} from './EventSourceMessagesView.ts';
import {ResourceWebSocketFrameView} from './ResourceWebSocketFrameView.ts';

let root: VBox;

beforeEach(() => {
  setUpPage();
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => 1}});
  root = new VBox();
  // The box fills the window, which gives the mounted view a real size to lay out in.
  root.element.style.cssText = 'position: absolute; inset: 0';
  root.markAsRoot();
  root.show(document.body);
});
afterEach(() => {
  // Otherwise a spy on the shared host object would outlast its test.
  vi.restoreAllMocks();
  root.detach();
});

/**
 * Detaches the view mounted before, so that selectors find only elements of the new one. Showing a
 * second view of one request reveals what outlives a view.
 */
function show<View extends Widget>(view: View): View {
  root.detachChildWidgets();
  view.show(root.element);
  return view;
}

/**
 * The selector is tested on each element by itself, so a compound one such as ".selected
 * td.data-column" needs the ancestor in the same DOM tree.
 */
const elements = (selector: string) =>
  [...deepElements(root.element)].filter((element): element is HTMLElement => element.matches(selector));

/** The texts of each row without its time. */
async function rows(): Promise<string[]> {
  await RenderCoordinator.done();
  // Leaves out the last two cells of a row and joins the others, as in "second|6".
  return elements('.data-grid-data-grid-node').map(row =>
    [...row.children]
      .slice(0, -2)
      .map(({textContent}) => textContent)
      .join('|'),
  );
}

async function filter(text: string): Promise<void> {
  const [input] = elements('.toolbar-input-prompt');
  await userEvent.click(input);
  // Replaces the old text instead of adding to it. In userEvent.keyboard, "[" and "{" begin the
  // name of a key, and doubling them types the character itself: "[" is passed as "[[".
  await userEvent.keyboard(`{Control>}a{/Control}{Delete}${text.replaceAll(/[[{]/g, '$&$&')}`);
}

describe('messages of a WebSocket', () => {
  const start = () => NetworkRequest.createForWebSocket('s', 'wss://a.test/');
  const add = (request: NetworkRequest, frame: Partial<WebSocketFrame>) =>
    request.addFrame({type: 'receive', time: 1, opCode: 1, mask: false, text: '', ...frame});

  it('lists them by their time, with what they are and how long', async () => {
    const request = start();
    add(request, {text: 'second', time: 2});
    // Added second but with the earlier time, so it has to come first in the list.
    add(request, {type: 'send', text: '{"a": [1]}', time: 1});
    show(new ResourceWebSocketFrameView(request));
    // Binary frames carry base64: 16 characters without padding make 12 bytes, the size expected
    // below.
    add(request, {opCode: 2, text: 'AAECAwQFBgcICQoL', time: 3});
    add(request, {opCode: 8, mask: true, time: 4});
    add(request, {type: 'error', opCode: -1, text: 'gone', time: 5});
    expect(await rows()).toEqual([
      '{"a": [1]}|10',
      'second|6',
      'Binary Message|12\u00a0B',
      'Connection Close Message (Opcode 8, mask)|0',
      'gone|N/A',
    ]);
    // A click on the time column turns the order around, so the frame with time 5 comes first.
    await userEvent.click(elements('th.time-column')[0]);
    expect((await rows())[0]).toBe('gone|N/A');

    const copied = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockResolvedValue();
    // In the reversed order the error is first, then the close frame, then the binary one; the
    // error is skipped.
    const [, close, binary] = elements('.data-grid-data-grid-node td.data-column');
    const binaryMenu = rightClick(binary);
    expect(binaryMenu.labels).toEqual(
      expect.arrayContaining(['Copy message...', 'Copy as Base64', 'Copy as Hex', 'Copy as UTF-8', 'Clear all']),
    );
    binaryMenu.choose('Copy as Hex');
    rightClick(close).choose('Copy message');
    expect(copied.mock.calls).toEqual([['000102030405060708090a0b'], ['Connection Close Message (Opcode 8, mask)']]);
  });

  it('shows the content of the selected one, also after a look at another tab', async () => {
    const request = start();
    add(request, {text: '{"price": 12}'});
    const view = show(new ResourceWebSocketFrameView(request));
    await rows();
    expect(elements('.empty-state-header').map(({textContent}) => textContent)).toEqual(['No message selected']);
    await userEvent.click(elements('td.data-column')[0]);
    // The content appears some time after the click, hence the polling.
    await vi.waitFor(() => expect(elements('.name').map(({textContent}) => textContent)).toEqual(['price']));
    // A frame that arrives while the view is detached must be listed afterwards, and the selection
    // and its content must survive.
    view.detach();
    add(request, {text: 'while hidden'});
    view.show(root.element);
    expect(await rows()).toEqual(['{"price": 12}|13', 'while hidden|12']);
    await vi.waitFor(() => expect(elements('.json-view')).toHaveLength(1));
    expect(elements('.selected td.data-column')[0].textContent).toBe('{"price": 12}');
  });

  it('filters, for every connection, and hides for good what was cleared', async () => {
    const request = start();
    for (const text of ['a(b', 'ab']) {
      add(request, {text});
    }
    add(request, {type: 'error', opCode: -1, text: '('});
    show(new ResourceWebSocketFrameView(request));
    // "(" alone is no valid regular expression, so it is searched for as plain text: "a(b" and "("
    // match, "ab" doesn't.
    await filter('(');
    expect(await rows(), 'no expression').toEqual(['a(b|3', '(|N/A']);
    // Both filters apply together: the error still matches "(" but isn't of the chosen type.
    await userEvent.selectOptions(elements('select')[0], 'receive');
    expect(await rows()).toEqual(['a(b|3']);

    await userEvent.click(elements('rorezuvu-toolbar rorezuvu-button')[0]);
    expect(await rows()).toEqual([]);
    // The new view still has the filter, which hides ")", and still leaves out the frames cleared
    // in the old view.
    show(new ResourceWebSocketFrameView(request));
    add(request, {text: '('});
    add(request, {text: ')'});
    expect(await rows()).toEqual(['(|1']);
    // Clearing hides frames only in the list. The request keeps its three old ones beside the two
    // new ones.
    expect(request.frames()).toHaveLength(5);
  });
});

describe('events of a stream', () => {
  function start(): NetworkRequest {
    const request = NetworkRequest.createWithoutBackendRequest('1', 'https://a.test/', '', null);
    request.addEventSourceMessage(0.5, 'price', 'B2', '12');
    request.addEventSourceMessage(2, 'done', 'a1', 'bye');
    return request;
  }

  it('lists them as they come in, in any order, and copies their data', async () => {
    const request = start();
    show(new EventSourceMessagesView(request));
    request.addEventSourceMessage(1, 'late', 'c3', '');
    expect(await rows()).toEqual(['B2|price|12', 'c3|late|', 'a1|done|bye']);
    // Hours and minutes depend on the time zone; time 0.5 fixes only the seconds and milliseconds.
    expect(elements('td.time-column')[0].textContent).toMatch(/^\d\d:\d\d:00\.500$/);
    await userEvent.click(elements('th.type-column')[0]);
    // Arrives after the list was sorted by type and must land in its place, between "done" and
    // "late".
    request.addEventSourceMessage(3, 'in', 'd4', '');
    expect(await rows()).toEqual(['a1|done|bye', 'd4|in|', 'c3|late|', 'B2|price|12']);
    const copied = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockResolvedValue();
    rightClick(elements('td.data-column')[0]).choose('Copy message');
    expect(copied).toHaveBeenCalledWith('bye');
  });

  it('filters by any part, and hides for good what was cleared', async () => {
    const request = start();
    // Has to be set before the view is created, which starts with this filter. "b2" finds "B2", so
    // case doesn't matter.
    Settings.instance().createSetting('network-event-source-message-filter', '').set('b2');
    show(new EventSourceMessagesView(request));
    expect(await rows()).toEqual(['B2|price|12']);
    await filter('[');
    expect(await rows(), 'until the expression is mended').toEqual([]);
    // Matches one event by its data and the other by its type.
    await filter('bye|price');
    expect(await rows()).toHaveLength(2);
    await userEvent.click(elements('rorezuvu-toolbar rorezuvu-button')[0]);
    show(new EventSourceMessagesView(request));
    request.addEventSourceMessage(3, 'price', '', '13');
    // The beginning of a stream may become known last.
    request.addEventSourceMessage(0.1, 'price', '', '11');
    // Both new events have the type "price", so the filter doesn't tell them apart. The one at 0.1
    // stays hidden because its time lies before the cleared events, although it was added after
    // the clearing.
    expect(await rows()).toEqual(['|price|13']);
  });
});
