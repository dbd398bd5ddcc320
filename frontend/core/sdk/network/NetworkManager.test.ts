/*
 * Drives a network manager against a scripted protocol peer, which answers commands with fixed
 * results or failures, records what was sent and emits network events by hand. A test usually
 * starts a request under an id, looks it up in the manager by that id, and then moves it through
 * response, data and finish events. Promises for content are often taken before the finishing
 * event and awaited after it, so the order of the steps is part of what is tested. Settings and
 * host configuration are shared by the whole module and are set up anew for each test.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {bytesToBase64} from '#core/platform/StringUtilities.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {RevealableNetworkRequest} from '#core/sdk/profiling/TraceObject.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';
import {createNetworkManager, finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import {ProtocolFailure, ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {NetworkManager} from './NetworkManager.ts';
import {NetworkRequest} from './NetworkRequest.ts';

beforeEach(() => {
  createSettings();
  // The first test switches this flag on in the shared host configuration, so without the delete
  // it would leak into the tests that follow.
  delete hostConfig.rorEzuvuPrivacyUI;
});

/**
 * Typing the parameters as never lets this one handler stand in for methods with different
 * parameter types. The code -32601 is JSON-RPC's "method not found", which tells a missing command
 * apart from one that merely failed.
 */
const unknownMethod = (_params: never, {method}: {method: string}) => {
  throw new ProtocolFailure(`Method not found: ${method}`, -32601);
};

/** Answers like the debug server, which has bodies but can neither stream nor search them. */
const appPeer = (body: string) =>
  new ProtocolPeer()
    .on('Network.getResponseBody', {body, base64Encoded: false})
    .on('Network.streamResourceContent', unknownMethod)
    .on('Network.searchInResponseBody', unknownMethod);

test('the settings that are on go out before the network is enabled, later changes at once', async () => {
  createSettings({'cache-disabled': true});
  hostConfig.rorEzuvuPrivacyUI = {enabled: true};
  const cookieControl = Settings.instance().createSetting<boolean | undefined>(
    'cookie-control-override-enabled',
    undefined,
  );
  // Must be set before the manager is created, since the assertion below expects the cookie
  // command among the first ones, ahead of Network.enable.
  cookieControl.set(true);
  const {peer, manager} = createNetworkManager();
  // Only the first four commands are pinned, in order; more may follow without breaking the test.
  expect(peer.methods().slice(0, 4)).toEqual([
    'Network.setCacheDisabled',
    'Network.setCookieControls',
    'Network.enable',
    'Network.setAttachDebugStack',
  ]);
  // The list holds one entry per call, so this also proves that the network was enabled exactly
  // once.
  expect(peer.sent('Network.enable')).toEqual([{maxPostDataSize: 65536, maxResourceBufferSize: 50_000_000}]);

  Settings.instance().moduleSetting('cache-disabled').set(false);
  Settings.instance().createSetting('bypass-service-worker', false).set(true);
  Settings.instance().createSetting<boolean | undefined>('heuristic-mitigation-disabled', undefined).set(true);
  expect(peer.sent('Network.setCacheDisabled')).toEqual([{cacheDisabled: true}, {cacheDisabled: false}]);
  // A single entry means that nothing was sent for this setting at startup, while it was still
  // off.
  expect(peer.sent('Network.setBypassServiceWorker')).toEqual([{bypass: true}]);
  // The cookie settings travel together in one command: the restriction is still on from before
  // the start, the metadata setting was never touched, and the heuristics have just been disabled.
  expect(peer.sent('Network.setCookieControls').at(-1)).toEqual({
    enableThirdPartyCookieRestriction: true,
    disableThirdPartyCookieMetadata: false,
    disableThirdPartyCookieHeuristics: true,
  });

  // Lets outstanding traffic end before counting, so that a late command isn't mistaken for a
  // reaction to the setting changed after disposal.
  await peer.settled();
  const sent = peer.requests.length;
  manager.target().dispose('gone');
  cookieControl.set(false);
  expect(peer.requests).toHaveLength(sent);
});

test('a body is fetched once its request has finished', async () => {
  const {peer, manager} = createNetworkManager({peer: appPeer('{"ok":true}')});
  startRequest(peer, 'r');
  receiveResponse(peer, 'r');
  const request = manager.requestForId('r')!;
  // Not awaited here, because the promise resolves only after finishRequest below; awaiting it now
  // would block the test.
  const content = NetworkManager.requestContentData(request);
  await peer.settled();
  // After settling, a premature fetch would already have been recorded, so the empty list shows
  // that the manager is waiting.
  expect(peer.sent('Network.getResponseBody')).toEqual([]);
  finishRequest(peer, 'r');
  expect(ContentData.textOr(await content, null)).toBe('{"ok":true}');
  expect(await content).toMatchObject({mimeType: 'application/json'});
});

test('if there is no body, the reason is given', async () => {
  const {peer, manager} = createNetworkManager();
  // Created directly instead of through a protocol event, so no manager is associated with it.
  const stray = NetworkRequest.create('x', 'https://h/', '', null, '', null);
  stray.finished = true;
  expect(await stray.requestContentData()).toEqual({error: 'No network manager for request'});
  peer.emit('Network.webSocketCreated', {requestId: 's', url: 'wss://h/'});
  expect(await manager.requestForId('s')!.requestContentData()).toEqual({
    error: 'Content for WebSockets is currently not supported',
  });
  peer.on('Network.getResponseBody', () => {
    throw new ProtocolFailure('No data found');
  });
  startRequest(peer, 'r');
  finishRequest(peer, 'r');
  expect(await manager.requestForId('r')!.requestContentData()).toEqual({error: 'No data found'});
});

// Browsers report an empty response that the page doesn't read as canceled, like one that the page has aborted.
test.each([
  {method: 'DELETE', status: 204, canceled: true, expected: ''},
  {method: 'HEAD', status: 200, headers: {'Content-Length': '9'}, canceled: true, expected: ''},
  {method: 'GET', status: 200, headers: {'content-length': '0'}, canceled: true, expected: ''},
  {method: 'GET', status: 200, headers: {'Content-Length': '9'}, canceled: true, expected: null},
  {method: 'GET', status: 204, canceled: false, expected: null},
  {method: 'HEAD', canceled: true, expected: null},
])('a response that the browser no longer has is empty, or lost: %o', async answer => {
  // A missing body counts as empty only if the load was canceled and a response had shown that
  // there was nothing to read: status 204, a HEAD request, or a content length of 0 in either
  // spelling. With a length of 9, nine bytes are lost, so the result is null. A failure that
  // wasn't a cancellation is a loss even with 204, and so is a HEAD request that never got a
  // response.
  const {method, status, headers, canceled, expected} = answer;
  const peer = new ProtocolPeer().on('Network.getResponseBody', () => {
    throw new ProtocolFailure('No data found');
  });
  const {manager} = createNetworkManager({peer});
  startRequest(peer, 'r', {method});
  if (status) {
    receiveResponse(peer, 'r', {status, headers, encodedDataLength: 125});
  }
  peer.emit('Network.loadingFailed', {requestId: 'r', timestamp: 102, type: 'Fetch', errorText: '', canceled});
  // The null fallback keeps an error distinct from a body that is really empty, which gives ''.
  expect(ContentData.textOr(await manager.requestForId('r')!.requestContentData(), null)).toBe(expected);
});

test('a body can be read while it comes in, and no piece is lost', async () => {
  const base64 = (text: string) => bytesToBase64(new TextEncoder().encode(text));
  // The reply to the streaming command carries what had arrived before streaming began; it has to
  // end up in front of the later pieces.
  const peer = new ProtocolPeer().on('Network.streamResourceContent', {bufferedData: base64('one')});
  const {manager} = createNetworkManager({peer});
  const receive = (text: string) =>
    peer.emit('Network.dataReceived', {
      requestId: 'r',
      timestamp: 101,
      dataLength: text.length,
      encodedDataLength: 2,
      data: base64(text),
    });
  startRequest(peer, 'r');
  const request = manager.requestForId('r')!;
  const streaming = request.requestStreamingContent();
  await peer.settled();
  receive(' two'); // While the stream still waits for the response.
  receiveResponse(peer, 'r', {mimeType: 'text/plain'});
  const content = (await streaming) as StreamingContentData;
  receive(' three');
  // Joins the buffered 'one', the piece that came before the response and the one that came after
  // it, in order of arrival.
  expect(content.content().text).toBe('one two three');
  finishRequest(peer, 'r', -1);
  expect(await request.requestStreamingContent()).toBe(content);
  // The resource size adds up the data events: ' two' has 4 bytes and ' three' has 6, which makes
  // 10, while the buffered 'one' came without an event and isn't counted. The transfer size is 2,
  // not the 4 that adding both events would give.
  expect([request.resourceSize, request.transferSize]).toEqual([10, 2]);
});

test("an app's body is shown and searched although its backend only hands it out whole", async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const {peer, manager} = createNetworkManager({peer: appPeer('one\ntwo')});
  startRequest(peer, 'r');
  receiveResponse(peer, 'r', {mimeType: 'text/event-stream'});
  const request = manager.requestForId('r')!;
  const streaming = request.requestStreamingContent();
  await peer.settled();
  // With streaming refused, the content can only come from the whole body, which is fetched after
  // the finish. The promise from above is therefore awaited only after this line.
  finishRequest(peer, 'r');
  expect(((await streaming) as StreamingContentData).content().text).toBe('one\ntwo');
  expect(await request.requestStreamingContent()).toBeInstanceOf(StreamingContentData);
  // Each query matches one line: 'two' the second, 'on' only the first.
  for (const query of ['two', 'on']) {
    expect(await request.searchInContent(query, true, false)).toHaveLength(1);
  }
  // Two searches but one command: after the first refusal the backend isn't asked again, and the
  // text at hand is searched instead.
  expect(peer.sent('Network.searchInResponseBody')).toHaveLength(1);
});

test('server-sent events are read from a body when the backend does not report them', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const {peer, manager} = createNetworkManager({peer: appPeer('event: tick\ndata: 1\n\ndata: 2\n\n')});
  startRequest(peer, 'r');
  receiveResponse(peer, 'r', {mimeType: 'text/event-stream'});
  finishRequest(peer, 'r');
  // The messages are read synchronously below, so the body must have been fetched and parsed by
  // then.
  await peer.settled();
  // A blank line ends an event, and one without an event field gets the standard name 'message'.
  // Both share one time, as the body doesn't tell when each arrived.
  expect(manager.requestForId('r')!.eventSourceMessages()).toEqual([
    {eventName: 'tick', eventId: '', data: '1', time: 100},
    {eventName: 'message', eventId: '', data: '2', time: 100},
  ]);
});

test('only what an XMLHttpRequest sent can be sent again', () => {
  const {peer, manager} = createNetworkManager();
  startRequest(peer, 'fetch');
  expect(NetworkManager.canReplayRequest(manager.requestForId('fetch')!)).toBe(false);
  // The id stays the same; the type in this response event alone turns the answer from false to
  // true.
  peer.emit('Network.responseReceived', {requestId: 'fetch', timestamp: 1, type: 'XHR', response: {headers: {}}});
  expect(NetworkManager.canReplayRequest(manager.requestForId('fetch')!)).toBe(true);
});

test('post data that did not come along is fetched', async () => {
  const {peer, manager} = createNetworkManager();
  peer.on('Network.getRequestPostData', {postData: 'long text'});
  // Announces post data without including it, so the text has to come from the
  // Network.getRequestPostData handler.
  startRequest(peer, 'r', {hasPostData: true});
  expect(await manager.requestForId('r')!.requestFormData()).toBe('long text');
});

test('of headers that differ only in case the last stays', () => {
  // Both names become the same key, so 'b' overwrites 'a'.
  expect(NetworkManager.lowercaseHeaders({'Content-Type': 'a', 'content-type': 'b'})).toEqual({'content-type': 'b'});
});

test("a trace's event leads to its request while a target knows it", () => {
  const {peer, manager} = createNetworkManager();
  startRequest(peer, 'r', {url: 'https://h/x'});
  const event = (url: string) => ({args: {data: {requestId: 'r', url}}});
  expect(RevealableNetworkRequest.create(event('https://h/x'))?.networkRequest).toBe(manager.requestForId('r'));
  // The id 'r' still matches here, but a different URL is enough to give null, so an id alone
  // doesn't identify the request.
  expect(RevealableNetworkRequest.create(event('https://other/'))).toBeNull();
});
