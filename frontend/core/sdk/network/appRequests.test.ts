import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {WebSocket} from 'ws';
import {DemoRuntime} from '#app/demo/DemoRuntime.ts';
import {RorEzuvuServer} from '#app/server/RorEzuvuServer.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {createSettings} from '#testing/settings.ts';
import '#testing/targets.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {initMainConnection} from '#core/sdk/target/Connections.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkManager} from './NetworkManager.ts';
import type {NetworkRequest} from './NetworkRequest.ts';

// An app, the real debug server and the page's models together: everything that an app reports must arrive, whether the
// page was open before or is opened afterwards.

let server: RorEzuvuServer;
let app: DemoRuntime;
let requests: NetworkRequest[];

beforeEach(async () => {
  createSettings();
  vi.stubGlobal('WebSocket', WebSocket);
  vi.spyOn(console, 'debug').mockReturnValue(); // The server knows neither streams nor searches.
  SDKModel.registeredModels.clear();
  SDKModel.register(NetworkManager, {capabilities: 0, autostart: true});
  server = new RorEzuvuServer({port: 0});
  const {reporterUrl} = await server.start();
  app = new DemoRuntime({endpoint: reporterUrl, intervalMs: 1e6});
  app.start();
  await vi.waitFor(() => expect(app.sampleNumber).toBe(1));
});

afterEach(async () => {
  app.stop();
  await server.stop();
  vi.unstubAllGlobals();
  Runtime.setQueryParamForTesting('ws', '');
});

async function inspect(): Promise<void> {
  Runtime.setQueryParamForTesting('ws', `127.0.0.1:${server.port}/cdp/${app.runtimeId}`);
  let target = null as unknown as Target;
  await initMainConnection(
    async () => {
      target = TargetManager.instance({forceNew: true}).createTarget('main', '', Type.FRAME, null);
    },
    () => {},
  );
  requests = [];
  target.model(NetworkManager)!.addEventListener('RequestStarted', ({data: {request}}) => requests.push(request));
}

test('requests, failures, bodies and frames of an app arrive whole', async () => {
  const body = JSON.stringify({text: '咖啡 😀'.repeat(1000)});
  app.send('http.request.started', {requestId: 'early', url: 'https://h/early?q=1', method: 'PUT', body: {sku: 7}});
  app.send('http.request.failed', {requestId: 'early', error: {message: 'timed out'}});
  await inspect();
  await vi.waitFor(() => expect(requests).toHaveLength(3));
  app.send('http.request.started', {requestId: 'late', url: 'https://h/late', method: 'GET', headers: {n: [1, 2]}});
  app.send('http.response.received', {requestId: 'late', status: 200, mimeType: 'application/json', headers: {n: 3}});
  app.send('http.response.body', {requestId: 'late', body});
  app.send('http.request.completed', {requestId: 'late', size: body.length});
  app.send('websocket.frameReceived', {socketId: app.demoSocketId, data: {binary: true}});
  app.send('websocket.frameReceived', {socketId: app.demoSocketId});
  await vi.waitFor(() => expect(requests[1].frames()).toHaveLength(4));

  const [demo, socket, early, late] = requests;
  expect([demo.name(), demo.statusCode, demo.finished, demo.transferSize]).toEqual(['demo?sample=1', 200, true, 64]);
  expect(socket.frames().map(({type, opCode, text}) => [type, opCode, text.slice(0, 16)])).toEqual([
    ['send', 1, '{"action":"ping"'],
    ['receive', 1, '{"action":"pong"'],
    ['receive', 2, Buffer.from('{"binary":true}').toString('base64').slice(0, 16)],
    ['receive', 1, ''],
  ]);
  expect([early.failed, early.localizedFailDescription, await early.requestFormData()]).toEqual([
    true,
    'timed out',
    '{"sku":7}',
  ]);
  expect(late.requestHeaders()).toHaveLength(2);
  expect(ContentData.textOr(await late.requestContentData(), null)).toBe(body);
  expect(await late.searchInContent('咖啡', false, false)).toHaveLength(1000);
});

test('a body that is requested too early is delivered when it arrives', async () => {
  await inspect();
  app.send('http.request.started', {requestId: 'slow', url: 'https://h/slow', method: 'GET'});
  await vi.waitFor(() => expect(requests).toHaveLength(3));
  const content = requests[2].requestStreamingContent();
  app.send('http.response.body', {requestId: 'slow', body: 'at last'});
  app.send('http.request.completed', {requestId: 'slow'});
  const received = await content;
  expect('error' in received ? received : received.content().text).toBe('at last');
});

const unreported = {error: 'The content was not reported'};
test.each([
  {end: 'completed', payload: {size: 0}, expected: ''},
  {end: 'completed', payload: {size: 70}, expected: unreported},
  {end: 'completed', payload: {size: 3_000_000}, expected: unreported},
  {end: 'failed', payload: {error: 'connection lost'}, expected: unreported},
  // Reporters may send this for what they can't read, such as images.
  {body: null, end: 'completed', payload: {size: 70}, expected: unreported},
  {body: '', end: 'completed', payload: {size: 70}, expected: unreported},
  {body: '', end: 'completed', payload: {size: 0}, expected: ''},
  {method: 'HEAD', body: '', end: 'completed', payload: {size: 70}, expected: ''},
])('without the text of a body, the size tells whether there was one: %j', async use => {
  const {method = 'GET', body, end, payload, expected} = use;
  await inspect();
  app.send('http.request.started', {requestId: 'r', url: 'https://h/r', method});
  app.send('http.response.received', {requestId: 'r', status: 200, mimeType: 'image/png'});
  if (body !== undefined) {
    app.send('http.response.body', {requestId: 'r', body, truncated: false});
  }
  app.send(`http.request.${end}`, {requestId: 'r', ...payload});
  await vi.waitFor(() => expect(requests[2]?.finished).toBe(true));
  const content = await requests[2].requestContentData();
  expect(ContentData.isError(content) ? content : content.text).toEqual(expected);
});

test.each([true, false, undefined])('a body with truncated: %s is known as such', async truncated => {
  await inspect();
  app.send('http.request.started', {requestId: 'r', url: 'https://h/r', method: 'GET'});
  app.send('http.response.body', {requestId: 'r', body: 'The first', truncated});
  app.send('http.request.completed', {requestId: 'r', size: 70});
  await vi.waitFor(() => expect(requests[2]?.finished).toBe(true));
  expect(ContentData.textOr(await requests[2].requestContentData(), null)).toBe('The first');
  expect(requests[2].isContentCut).toBe(truncated === true);
});

const upgrade = ['Connection: Upgrade', 'Upgrade: websocket'];
test.each([
  {created: undefined, opened: undefined, expected: upgrade},
  {created: {Cookie: 'sid=1'}, opened: undefined, expected: ['Cookie: sid=1']},
  {created: undefined, opened: {Cookie: 'sid=2'}, expected: ['Cookie: sid=2']},
])('a WebSocket has the request headers that were named when it was created or opened: %j', async use => {
  await inspect();
  const socket = {socketId: 'named', url: 'wss://h/named'};
  app.send('websocket.created', {...socket, requestHeaders: use.created});
  app.send('websocket.opened', {...socket, requestHeaders: use.opened});
  await vi.waitFor(() => expect(requests[2]?.statusCode).toBe(101));
  expect(requests[2].requestHeaders().map(({name, value}) => `${name}: ${value}`)).toEqual(use.expected);
});

test('a WebSocket that stayed open while its app reconnected is known once, to new pages and open ones', async () => {
  await inspect();
  await vi.waitFor(() => expect(requests[1]?.frames()).toHaveLength(2));
  const [, known] = requests;
  app.send('runtime.hello', {runtimeId: app.runtimeId, appName: 'Demo'});
  await vi.waitFor(() => expect(server.runtimes.get(app.runtimeId)!.events.entries()).toEqual([]));
  await inspect();
  await vi.waitFor(() => {
    const pages = [...server.cdp.cdpClients.get(app.runtimeId)!];
    expect(pages.map(({knownSince}) => knownSince.Network >= 0)).toEqual([true, true]);
  });
  app.send('websocket.frameReceived', {socketId: app.demoSocketId, data: 'after the gap'});
  await vi.waitFor(() => expect([known.frames().length, requests[0]?.frames().length]).toEqual([3, 1]));
  expect(requests.map(request => [request.url(), request.statusCode])).toEqual([
    ['wss://live.example.com/events', 101],
  ]);
});
