/*
 * Checks how each kind of connection carries messages and reports its end, and which kind the
 * page's parameters lead to. The WebSocket tests talk to a real local server through the `ws`
 * package, while those of the main connection replace `WebSocket` with a class that only records
 * addresses. Globals, spies and query parameters are shared between tests, so hooks put them back
 * after each one.
 */
import type {AddressInfo} from 'node:net';
import {afterEach, beforeEach, describe, expect, test, vi} from 'vitest';
import {WebSocket as NodeWebSocket, WebSocketServer} from 'ws';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Connection} from '#core/protocol_client/Connection.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {createSettings} from '#testing/settings.ts';
import {
  createMainConnection,
  EmbedderConnection,
  initMainConnection,
  ParallelConnection,
  StubConnection,
  WebSocketConnection,
} from './Connections.ts';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe('a WebSocket connection', () => {
  let server: WebSocketServer;
  let url: string;

  beforeEach(async () => {
    // The connection constructs the global `WebSocket`, so this has to be in place before a test
    // creates one.
    vi.stubGlobal('WebSocket', NodeWebSocket);
    // Port 0 lets the system choose a free port, which is known only once the server listens.
    // Hence the wait before `url` is put together.
    server = new WebSocketServer({port: 0, host: '127.0.0.1'});
    await new Promise(resolve => server.once('listening', resolve));
    url = `ws://127.0.0.1:${(server.address() as AddressInfo).port}`;
  });
  afterEach(() => {
    // Drops sockets that a test left open, without waiting for a closing handshake.
    for (const client of server.clients) {
      client.terminate();
    }
    server.close();
  });

  test('sends what was given before it opened, in order, and reports its close once', async () => {
    const received: string[] = [];
    server.on('connection', socket => {
      socket.on('message', data => {
        received.push(String(data));
        if (received.length === 3) {
          // The answer goes out before the close, so the client must deliver it before it reports
          // the end.
          socket.send('{"id":1}');
          socket.close(1011, 'gone');
        }
      });
    });
    const lost = vi.fn();
    const messages: unknown[] = [];
    const connection = new WebSocketConnection(url, lost);
    connection.setOnMessage(message => messages.push(message));
    const disconnected = new Promise(resolve => connection.setOnDisconnect(resolve));
    // Runs in the same tick as the constructor, when the socket can't be open yet. So all three
    // texts go through the queue that `onOpen` empties.
    for (const text of ['a', 'b', 'c']) {
      connection.sendRawMessage(text);
    }
    expect(await disconnected).toBe('websocket closed');
    expect(received).toEqual(['a', 'b', 'c']);
    expect(messages).toEqual(['{"id":1}']);
    // One call with one argument. The numeric close code 1011 arrives as a string, and `close`
    // then clears the callback so that it can't run again.
    expect(lost.mock.calls).toEqual([[{reason: 'gone', code: '1011'}]]);
  });

  test('takes several events in one message, also when one of them fails', async () => {
    server.on('connection', socket => {
      socket.send('[{"method":"A.a"},{"method":"B.b"},{"method":"C.c"}]');
      socket.close();
    });
    const failures: unknown[] = [];
    vi.stubGlobal('queueMicrotask', (report: () => void) => {
      expect(report).toThrow('B.b');
      failures.push(report);
    });
    const connection = new WebSocketConnection(url, null);
    const methods: unknown[] = [];
    connection.setOnMessage(message => {
      const {method} = message as {method: string};
      methods.push(method);
      if (method === 'B.b') {
        throw new Error(method);
      }
    });
    // The close event follows the message, so by now the whole array has been handled.
    await new Promise(resolve => connection.setOnDisconnect(resolve));
    expect(methods).toEqual(['A.a', 'B.b', 'C.c']);
    expect(failures).toHaveLength(1);
  });

  test('that cannot open reports this once', async () => {
    server.close();
    const lost = vi.fn();
    const ends: string[] = [];
    // Nothing is expected to listen on port 1, so the socket fails with an error instead of
    // opening.
    const connection = new WebSocketConnection('ws://127.0.0.1:1', lost);
    await new Promise<void>(resolve => {
      connection.setOnDisconnect(reason => {
        ends.push(reason);
        resolve();
      });
    });
    // A failed socket also emits a close event after its error. The wait gives it time to arrive:
    // if `onError` didn't detach the close handler, a second end and a second loss would be
    // recorded.
    await new Promise(resolve => setTimeout(resolve, 20));
    expect(ends).toEqual(['connection failed']);
    expect(lost.mock.calls).toEqual([[{reason: 'WebSocket disconnected', errorType: 'error'}]]);
  });

  test('that is ended on purpose does not count as lost', async () => {
    const lost = vi.fn();
    const ends: string[] = [];
    const connection = new WebSocketConnection(url, lost);
    connection.setOnDisconnect(reason => ends.push(reason));
    connection.sendRawMessage('opened');
    // Once the server has this message, the socket is surely open, so `disconnect` ends a working
    // connection and not one that is still being set up.
    await new Promise(resolve => server.once('connection', socket => socket.once('message', resolve)));
    await connection.disconnect();
    // The first call resolves when the socket has closed. The second finds no socket and resolves
    // without reporting anything.
    await connection.disconnect();
    expect(ends).toEqual(['force disconnect']);
    expect(lost).not.toHaveBeenCalled();
  });
});

test('an embedder connection joins chunks until it is disconnected', async () => {
  const {events} = InspectorFrontendHostInstance;
  const connection = new EmbedderConnection();
  const messages: unknown[] = [];
  const ended = vi.fn();
  connection.setOnMessage(message => messages.push(message));
  connection.setOnDisconnect(ended);
  // Four of 99 characters, never completed. The next chunk has a size of its own, which throws
  // this rest away.
  events.dispatchEventToListeners('dispatchMessageChunk', {messageChunk: 'lost', messageSize: 99});
  events.dispatchEventToListeners('dispatchMessageChunk', {messageChunk: 'abc', messageSize: 8});
  // Size 0 marks a continuation: 3 + 5 characters reach the 8 announced by the chunk before, and
  // the message is delivered.
  events.dispatchEventToListeners('dispatchMessageChunk', {messageChunk: 'defgh', messageSize: 0});
  events.dispatchEventToListeners('dispatchMessageChunk', {messageChunk: 'one', messageSize: 3});
  events.dispatchEventToListeners('dispatchMessage', 'whole');
  expect(messages).toEqual(['abcdefgh', 'one', 'whole']);

  await connection.disconnect();
  await connection.disconnect();
  // The listeners are removed by now, so this reaches nobody and the count stays at three.
  events.dispatchEventToListeners('dispatchMessage', 'late');
  expect(messages).toHaveLength(3);
  expect(ended.mock.calls).toEqual([['force disconnect']]);
});

test('a stub answers every request with an error', async () => {
  const connection = new StubConnection();
  // The stub answers from a timer, so the result has to be awaited.
  const answer = new Promise(resolve => connection.setOnMessage(resolve));
  connection.sendRawMessage('{"id":3,"method":"Page.enable"}');
  expect(await answer).toEqual({
    id: 3,
    error: {
      code: -32015,
      message: "This is a stub connection, can't dispatch message.",
      data: {id: 3, method: 'Page.enable'},
    },
  });
});

test('a parallel connection names its session unless the request names one', () => {
  const sent: string[] = [];
  // The instance's own `sendRawMessage` hides that of the class, so texts are collected and
  // nothing is answered.
  const under = Object.assign(new StubConnection(), {sendRawMessage: (text: string) => sent.push(text)});
  const connection = new ParallelConnection(under, 'P');
  connection.sendRawMessage('{"id":1}');
  connection.sendRawMessage('{"id":2,"sessionId":"other"}');
  // Compared as text: the added `sessionId` comes last because it is assigned to the parsed
  // request.
  expect(sent).toEqual(['{"id":1,"sessionId":"P"}', '{"id":2,"sessionId":"other"}']);
});

describe('the main connection', () => {
  const opened: string[] = [];

  beforeEach(() => {
    createSettings();
    opened.length = 0;
    // `host` completes addresses that start with a slash.
    vi.stubGlobal('location', {host: 'page:8080', pathname: '/rn_keldra.html', search: ''});
    vi.stubGlobal(
      'WebSocket',
      class {
        /**
         * Opens nothing. The handlers that the connection assigns become plain properties which
         * are never called.
         */
        constructor(url: string) {
          opened.push(url);
        }
      },
    );
  });
  afterEach(() => {
    // The parameters outlive a test. Left in place, they would make the test without an address
    // open a WebSocket.
    Runtime.setQueryParamForTesting('ws', '');
    Runtime.setQueryParamForTesting('wss', '');
  });

  test.each([
    [{ws: 'a:1/cdp/x', wss: 'b'}, 'ws://a:1/cdp/x?batches'],
    [{ws: '', wss: 'b:2/x'}, 'wss://b:2/x'],
    [{ws: 'ws://a:1/page/x', wss: ''}, 'ws://a:1/page/x'],
    [{ws: '/cdp/x?token=t', wss: ''}, 'ws://page:8080/cdp/x?token=t&batches'],
    [{ws: 'ws://0.0.0.0:9229/x', wss: ''}, 'ws://127.0.0.1:9229/x'],
    [{ws: '[::]:9229/x', wss: ''}, 'ws://127.0.0.1:9229/x'],
  ])('goes, for %j, to %s', (params, url) => {
    for (const [name, value] of Object.entries(params)) {
      Runtime.setQueryParamForTesting(name, value);
    }
    expect(createMainConnection(() => {})).toBeInstanceOf(WebSocketConnection);
    expect(opened).toEqual([url]);
  });

  test('without an address is a stub, or the embedder where there is one', () => {
    expect(createMainConnection(() => {})).toBeInstanceOf(StubConnection);
    // Without this, the tests run as hosted, which is why the first call gives a stub.
    vi.spyOn(InspectorFrontendHostInstance, 'isHostedMode').mockReturnValue(false);
    expect(createMainConnection(() => {})).toBeInstanceOf(EmbedderConnection);
  });

  test('exists when the root target is created', async () => {
    // The expectation runs inside the callback, at the moment when the root target would be
    // created: the factory must be set by then.
    await initMainConnection(
      async () => expect(Connection.getFactory()?.()).toBeInstanceOf(StubConnection),
      () => {},
    );
    // Fails the test if the callback was never called, as its expectation would then be missed
    // silently.
    expect.assertions(1);
  });
});
