import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Settings} from '#core/common/settings/Settings.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {deepElements} from '#testing/appearance.ts';
import {finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import {createLoggedTarget} from '#testing/networkLog.ts';
import {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import type {UIRequestTabs} from '../forward/UIRequestLocation.ts';
import {NetworkTransferTimeCalculator} from '../time/NetworkTimeCalculator.ts';
import {NetworkItemView} from './NetworkItemView.ts';

let shown: Awaited<ReturnType<typeof createLoggedTarget>>;
let view: NetworkItemView | undefined;

beforeEach(async () => {
  shown = await createLoggedTarget({'auto-pretty-print-minified': true});
  shown.peer.on('Network.streamResourceContent', () => {
    throw new Error('Method not found');
  });
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  shown.root.detach();
});

type Options = Parameters<typeof startRequest>[2];

function start(id: string, options?: Options): NetworkRequest {
  startRequest(shown.peer, id, options);
  return shown.log.requestsForId(id)[0];
}

function open(request: NetworkRequest, tab?: UIRequestTabs): NetworkItemView {
  view?.detach();
  view = new NetworkItemView(request, new NetworkTransferTimeCalculator(), tab);
  view.show(shown.root.element);
  return view;
}

it('has the tabs that the request has something for, the payload second', async () => {
  const plain = ['headers-component', 'preview', 'response', 'initiator', 'timing'];
  expect(open(start('a')).tabIds()).toEqual(plain);
  expect(open(start('b', {url: 'https://a.test/?q=1'})).tabIds()).toEqual(plain.toSpliced(1, 0, 'payload'));

  const posted = open(start('c', {method: 'POST', hasPostData: true, postData: 'x=1'}));
  await vi.waitFor(() => expect(posted.tabIds()).toEqual(plain.toSpliced(1, 0, 'payload')));
  posted.requestHeadersChanged();
  await posted.maybeAppendPayloadPanel();
  expect(posted.tabIds(), 'once').toHaveLength(6);

  shown.peer.emit('Network.webSocketCreated', {requestId: 's', url: 'wss://a.test/'});
  expect(open(shown.log.requestsForId('s')[0]).tabIds()).toEqual([
    'headers-component',
    'web-socket-frames',
    'initiator',
    'timing',
  ]);
});

it('gets more tabs while the request is under way, and keeps the selected one', () => {
  const request = start('a');
  const details = open(request, 'timing');
  receiveResponse(shown.peer, 'a', {mimeType: 'text/event-stream', headers: {'Set-Cookie': 'a=1'}});
  expect(details.tabIds()).toEqual([
    'headers-component',
    'eventSource',
    'preview',
    'response',
    'initiator',
    'timing',
    'cookies',
  ]);
  expect(details.selectedTabId).toBe('timing');
  expect(open(request).tabIds()).toEqual([
    'headers-component',
    'eventSource',
    'response',
    'initiator',
    'timing',
    'cookies',
  ]);
});

it('opens every request on the tab that the user chose last', async () => {
  const remembered = Settings.instance().createSetting('resource-view-tab', 'headers-component');
  const first = open(start('a'));
  expect(first.selectedTabId).toBe('headers-component');
  first.selectTab('response');
  expect(remembered.get(), 'not the user').toBe('headers-component');
  await first.waitForTabElementUpdate();
  await userEvent.click(first.shownTabElements().find(({id}) => id === 'tab-preview')!);
  expect(open(start('b')).selectedTabId).toBe('preview');

  shown.peer.emit('Network.webSocketCreated', {requestId: 's', url: 'wss://a.test/'});
  const socket = open(shown.log.requestsForId('s')[0]);
  await vi.waitFor(() => expect(socket.selectedTabId).toBe('headers-component'));
  expect(remembered.get()).toBe('preview');

  // The tab isn't there yet when the view is shown.
  const posted = open(start('c', {method: 'POST', hasPostData: true, postData: 'x'}), 'payload');
  await vi.waitFor(() => expect(posted.selectedTabId).toBe('payload'));
});

it('leads to a place in the body', async () => {
  shown.peer.on('Network.getResponseBody', {body: 'one\ntwo coats', base64Encoded: false});
  const request = start('a');
  receiveResponse(shown.peer, 'a', {mimeType: 'text/plain'});
  finishRequest(shown.peer, 'a');
  // This request has no such tab, which the view finds out a moment later.
  const details = open(request, 'cookies');
  await details.revealResponseBody(new TextRange(1, 4, 1, 9));
  await vi.waitFor(() => expect(currentLineIn(details.element)).toBe('two coats'));
  expect(details.selectedTabId).toBe('response');
});

/** The text of the line that the editor below the element has its cursor in. */
function currentLineIn(element: Element): string {
  const editor = [...deepElements(element)].find(child => child instanceof TextEditor)!;
  const {doc, selection} = editor.state;
  return doc.lineAt(selection.main.from).text;
}
