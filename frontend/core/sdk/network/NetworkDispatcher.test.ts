/*
 * Feeds Network events into a simulated protocol peer and compares the requests and manager events
 * that come out of them. Before each test a new manager and peer are made, and listeners fill two
 * shared records: `log`, with a line per event of the manager, and `started`, with each announced
 * request. A test then emits events in an order that a backend may use, and checks either record.
 * Because `started` holds the request objects themselves, whatever later events change is visible
 * there. One test attaches to a real Node process and therefore has to wait for its events.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {createNetworkManager, finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {CookieModel} from './CookieModel.ts';
import {Events, NetworkManager} from './NetworkManager.ts';
import {NetworkRequest} from './NetworkRequest.ts';

let manager: NetworkManager;
let peer: ProtocolPeer;
let log: string[];
let started: NetworkRequest[];

/** Records the manager's events with the URLs or messages that they carry. */
beforeEach(() => {
  // Settings have to exist before a request ends, because finishing one of the XHR category looks
  // up `monitoring-xhr-enabled`.
  createSettings();
  ({manager, peer} = createNetworkManager());
  log = [];
  started = [];
  // Listening to every event means that a comparison of the whole log also fails on an extra event
  // or a changed order, not just on a missing one.
  for (const event of Object.values(Events)) {
    manager.addEventListener(event, ({data}) => {
      // Some events carry the request itself, others an object with a `request` field. The default
      // covers the first kind: `RequestFinished` has no such field, so its data is taken as the
      // request.
      const {request = data, message} = data as {request?: unknown; message?: string};
      log.push(`${event} ${message ?? (request instanceof NetworkRequest ? request.url() : '')}`.trim());
    });
  }
  manager.addEventListener('RequestStarted', ({data: {request}}) => started.push(request));
});

/**
 * Keeps the order and repeated names of headers, both of which would be lost in an object.
 */
const values = (headers: Array<{name: string; value: string}>) => headers.map(({name, value}) => `${name}=${value}`);

test('a request of an app is followed from start to end', () => {
  startRequest(peer, 'r', {
    url: 'https://h/x',
    method: 'POST',
    headers: {a: 'one\ntwo'},
    hasPostData: true,
    postData: 'b',
  });
  // The same id and URL while the first request is still running is a repeated report, not a new
  // request, so the log below has just one `RequestStarted`.
  startRequest(peer, 'r', {url: 'https://h/x', timestamp: 100.5});
  receiveResponse(peer, 'r', {
    status: 201,
    statusText: 'Created',
    headers: {'Content-Type': 'application/wasm'},
    mimeType: 'application/wasm',
  });
  // The status of the first response stays, as the expected 201 shows, but the second one is still
  // announced. That is why the log has the pair `RequestUpdated` and `ResponseReceived` twice.
  receiveResponse(peer, 'r', {status: 500, statusText: 'Late'});
  finishRequest(peer, 'r', 1234);
  expect(log).toEqual([
    'RequestStarted https://h/x',
    'RequestUpdated https://h/x',
    'ResponseReceived https://h/x',
    'RequestUpdated https://h/x',
    'ResponseReceived https://h/x',
    'RequestFinished https://h/x',
    'LoadingFinished https://h/x',
  ]);
  const [request] = started;
  // The line break in the header's value separated two values, which become two headers of the
  // same name.
  expect(values(request.requestHeaders())).toEqual(['a=one', 'a=two']);
  expect([request.statusCode, request.statusText, request.transferSize, request.resourceSize]).toEqual([
    201,
    'Created',
    1234,
    1234,
  ]);
  expect([request.duration, request.latency, request.requestHeadersText()]).toEqual([2, 1, '']);
  expect([manager.requestForURL('https://h/x'), manager.requestForLoaderId('r')]).toEqual([request, request]);
  // The request has ended, so it is dropped. The search by URL goes through the same map and finds
  // nothing either.
  manager.clearRequests();
  expect([manager.requestForId('r'), manager.requestForURL('https://h/x')]).toEqual([null, null]);
});

test('the parameters of a MIME type are not part of it, but its charset is known', () => {
  startRequest(peer, 'r');
  // The type is lowercased and loses its parameter, and the charset loses its quotes as well.
  receiveResponse(peer, 'r', {mimeType: 'Text/XML; charset="GBK"'});
  startRequest(peer, 'untyped');
  // With an empty MIME type, the `content-type` header is used instead, whatever the case of its
  // name.
  receiveResponse(peer, 'untyped', {mimeType: '', headers: {'content-type': 'text/css;charset=utf-8'}});
  expect(started.map(request => [request.mimeType, request.charset()])).toEqual([
    ['text/xml', 'gbk'],
    ['text/css', 'utf-8'],
  ]);
});

test('the host of the inspected page is left out, also after it has changed', () => {
  startRequest(peer, 'document', {url: 'https://shop.test/'});
  startRequest(peer, 'picture', {url: 'https://shop.test/a/b.png'});
  // A function, because names and paths depend on the inspected URL at the moment they are read.
  // The same two requests are read again after each change.
  const shown = () => started.map(request => `${request.name()} in ${request.path()}`);
  manager.target().setInspectedURL('https://other.test/');
  expect(shown()).toEqual(['shop.test in ', 'b.png in shop.test/a']);
  manager.target().setInspectedURL('https://shop.test/');
  expect(shown()).toEqual(['shop.test in ', 'b.png in /a']);
});

test("the requests of a Node process have today's date and their announced size", async () => {
  registerModels();
  // Port 0 lets the system choose a free port. `ask` is defined only in the callback of `listen`,
  // so its existence also proves that the server accepts connections.
  const program = `const server = require('http').createServer((request, response) => response.end('tea'));
    server.listen(0, '127.0.0.1', () => { globalThis.ask = () => require('http').get({port: server.address().port}).end(); });`;
  const {target, node} = await attachToNode(program, {waits: false, args: ['--experimental-network-inspection']});
  await vi.waitUntil(() => node.evaluate("typeof ask === 'function'"));
  const requests: NetworkRequest[] = [];
  target.model(NetworkManager)!.addEventListener('RequestFinished', ({data}) => requests.push(data));
  await node.evaluate('void ask()');
  // The event comes from another process at an unknown moment, so the test polls until the
  // listener has stored a request.
  const request = await vi.waitUntil(() => requests[0]);
  // Both sides are in seconds since 1970. The tolerance of a minute allows for a slow start but
  // would reveal a date derived from a wrong clock.
  expect(Math.abs(request.pseudoWallTime(request.issueTime()) - Date.now() / 1000)).toBeLessThan(60);
  // Node gives no connection id, which becomes the text `0`, and no length, so the three bytes of
  // the body come from elsewhere than the finishing event.
  expect([request.connectionId, request.transferSize]).toEqual(['0', 'tea'.length]);
});

test('the resource type is updated with the response', () => {
  startRequest(peer, 'r');
  receiveResponse(peer, 'r', {mimeType: 'application/wasm'});
  // The event's own type is replaced by the one that follows from the MIME type.
  expect(started[0].resourceType()).toBe(resourceTypes.Wasm);
});

test('requests are shown even if an app reports unexpected values', () => {
  // The clock stands at 7000 ms, so a time that is filled in for a missing timestamp is exactly 7
  // seconds.
  vi.useFakeTimers({now: 7000});
  const body = {deep: [1, null]};
  // Each kind of value has its own conversion: a list gives one header per item, an object its
  // JSON text, a number its digits, and null an empty value.
  const headers = {list: ['a', {b: 1}], number: 5, none: null, record: {c: 'd'}};
  startRequest(peer, 'r', {url: undefined, method: undefined, headers, hasPostData: true, postData: body as never});
  // The id is a number here and the text `17` in the response below. Both must lead to the same
  // request.
  peer.emit('Network.requestWillBeSent', {
    requestId: 17,
    request: {url: 'https://h/17', headers: 'a: b'},
    timestamp: null,
  });
  receiveResponse(peer, '17', {status: '404' as never, mimeType: {} as never, headers: null as never, url: 5 as never});
  peer.emit('Network.loadingFailed', {requestId: 17, type: 'Fetch', errorText: {code: 1}});
  // Restored before the checks, so that a failing one can't leave the fake clock to later tests.
  vi.useRealTimers();
  const [first, second] = started;
  expect(values(first.requestHeaders())).toEqual(['list=a', 'list={"b":1}', 'number=5', 'none=', 'record={"c":"d"}']);
  expect([second.issueTime(), second.endTime, second.statusCode, second.mimeType, second.url()]).toEqual([
    7,
    7,
    404,
    '{}',
    '5',
  ]);
  expect([second.localizedFailDescription, second.failed, second.name()]).toEqual(['{"code":1}', true, '5']);
  return expect(first.requestFormData()).resolves.toBe('{"deep":[1,null]}');
});

// All of these are falsy, so a plain truth check would lose them. Only null means that there is no
// body; an empty text is a body of length zero.
test.each([
  [0, '0'],
  [false, 'false'],
  ['', ''],
  [null, null],
])('the body %j of a request is the text %j', async (postData, text) => {
  startRequest(peer, 'r', {hasPostData: true, postData: postData as never});
  expect(await started[0].requestFormData()).toBe(text);
});

test('an app that starts anew may use its request ids again', () => {
  startRequest(peer, 'r1', {url: 'https://h/first'});
  finishRequest(peer, 'r1');
  // The id was used by a request that has finished, so even the same URL at another time is a new
  // request.
  startRequest(peer, 'r1', {url: 'https://h/first', timestamp: 200});
  // Here the former request is still running, but its URL differs, which also makes this a new
  // one. The response after it reaches only this last request, and the other two keep status 0.
  startRequest(peer, 'r1', {url: 'https://h/second', timestamp: 300});
  receiveResponse(peer, 'r1', {status: 204});
  expect(started.map(request => [request.url(), request.statusCode])).toEqual([
    ['https://h/first', 0],
    ['https://h/first', 0],
    ['https://h/second', 204],
  ]);
});

test('each hop of a redirect is a request, with the extra information that belongs to it', () => {
  // `redirectResponse` is the answer to the previous hop, while `url` belongs to the next one. All
  // hops share the id `r`.
  const send = (url: string, timestamp: number, redirectResponse?: object) =>
    peer.emit('Network.requestWillBeSent', {
      requestId: 'r',
      loaderId: 'l',
      documentURL: url,
      request: {url, method: 'GET', headers: {}},
      timestamp,
      wallTime: timestamp,
      type: 'Document',
      redirectResponse,
    });
  const requestInfo = (hop: string) =>
    peer.emit('Network.requestWillBeSentExtraInfo', {requestId: 'r', associatedCookies: [], headers: {hop}});
  const responseInfo = (hop: string) =>
    peer.emit('Network.responseReceivedExtraInfo', {
      requestId: 'r',
      blockedCookies: [],
      headers: {hop},
      resourceIPAddressSpace: 'Public',
      statusCode: 302,
    });
  requestInfo('a');
  responseInfo('a');
  send('https://a/', 1);
  send('https://b/', 2, {url: 'https://a/', status: 307, headers: {}, mimeType: ''});
  send('https://c/', 3, {url: 'https://b/', status: 308, headers: {}, mimeType: ''});
  // Two hops are waiting by now. Information is assigned in the order in which the hops were sent,
  // so `b` gets the first and `c` the second.
  requestInfo('b');
  requestInfo('c');
  const [a, b, c] = started;
  expect(started.map(request => request.requestHeaderValue('hop'))).toEqual(['a', 'b', 'c']);
  // The status 302 of the extra information wins over the 307 of the redirect response. The hop
  // ends at 2, when the next one was sent, and its transferred size stays 0.
  expect([a.statusCode, a.responseHeaderValue('hop'), a.endTime, a.transferSize]).toEqual([302, 'a', 2, 0]);
  // The backend uses one id for the chain, but each hop gets a distinct one. The original id then
  // leads to the last hop.
  expect(new Set(started.map(request => request.requestId())).size).toBe(3);
  expect([a.isRedirect(), b.redirectSource(), b.redirectDestination(), manager.requestForId('r')]).toEqual([
    true,
    a,
    c,
    c,
  ]);
  // For each redirect the former hop finishes first, then the redirect is announced, then the next
  // hop starts.
  expect(log.filter(line => !/Response|Updated/.test(line))).toEqual([
    'RequestStarted https://a/',
    'RequestFinished https://a/',
    'RequestRedirected https://b/',
    'RequestStarted https://b/',
    'RequestFinished https://b/',
    'RequestRedirected https://c/',
    'RequestStarted https://c/',
  ]);
});

// S: the first request is sent; T and F: it is redirected, and the former hop has extra information or none; q and r: extra
// information about a request and a response. Browsers were seen to report a chain in each of these orders.
test.each(['SqrTFqrTFqr', 'STFTFqrqrqr', 'qrSTFqrTFqr', 'SqrTqFrTFqr'])(
  'hops that the browser answers itself have no extra information of others: %s',
  order => {
    const statuses = [302, 301, 302, 301, 200];
    // Hops 1 and 3 are those without extra information; they also have the status 301, so that a
    // mix-up with their neighbours shows.
    const reported = [0, 2, 4];
    // Two separate queues, because the information about requests and about responses may advance
    // at a different pace, as in `SqrTqFrTFqr`.
    const [sent, answered] = [[...reported], [...reported]];
    let hop = -1;
    // In `SqrTFqrTFqr`, S sends hop 0 and `qr` describes it. T sends hop 1 and says that hop 0 had
    // extra information, F sends hop 2 and says that hop 1 had none, so the next `qr` belongs to
    // hop 2.
    for (const event of order) {
      if (event === 'q') {
        const headers = {hop: sent.shift()};
        peer.emit('Network.requestWillBeSentExtraInfo', {requestId: 'r', associatedCookies: [], headers});
      } else if (event === 'r') {
        const index = answered.shift()!;
        peer.emit('Network.responseReceivedExtraInfo', {
          requestId: 'r',
          blockedCookies: [],
          headers: {hop: index},
          resourceIPAddressSpace: 'Loopback',
          statusCode: statuses[index],
        });
      } else {
        // Built before `hop` is increased, so it describes the hop that is being left. The
        // increment in the next line gives the URL of the new one.
        const redirectResponse = {url: `https://h/${hop}`, status: statuses[hop], headers: {hop}, mimeType: ''};
        const url = `https://h/${++hop}`;
        peer.emit('Network.requestWillBeSent', {
          requestId: 'r',
          loaderId: 'r',
          documentURL: url,
          request: {url, method: 'GET', headers: {}},
          timestamp: hop,
          wallTime: hop,
          type: 'Document',
          redirectHasExtraInfo: event === 'T',
          redirectResponse: event === 'S' ? undefined : redirectResponse,
        });
      }
    }
    expect(started.map(({statusCode}) => statusCode)).toEqual(statuses);
    // Every hop has the header: 1 and 3 from their redirect responses, 4 only from its extra
    // information, since no response event is emitted for it.
    expect(started.map(request => request.responseHeaderValue('hop'))).toEqual(['0', '1', '2', '3', '4']);
    expect(reported.map(index => started[index].requestHeaderValue('hop'))).toEqual(['0', '2', '4']);
  },
);

test('a failed request has a reason, and blocking by the user has priority', () => {
  // Replaces the settings made before the test. The manager notices, because the setting is looked
  // up when the request ends.
  createSettings({'monitoring-xhr-enabled': true});
  startRequest(peer, 'r', {url: 'https://h/x'});
  peer.emit('Network.loadingFailed', {
    requestId: 'r',
    timestamp: 103,
    type: 'Fetch',
    errorText: 'net::ERR_BLOCKED',
    blockedReason: 'inspector',
  });
  // The first entry, `RequestStarted`, is skipped. The message about blocking is sent before the
  // request finishes, and the one of the XHR monitor after it.
  expect(log.slice(1)).toEqual([
    'MessageGenerated Request was blocked by RorEzuvu: "https://h/x"',
    'RequestFinished https://h/x',
    'MessageGenerated Fetch failed loading: GET "https://h/x".',
  ]);
  expect([started[0].wasBlocked(), started[0].localizedFailDescription]).toEqual([true, 'net::ERR_BLOCKED']);
});

test('a response to an unknown request is passed on for its page', () => {
  const dropped = vi.fn();
  manager.addEventListener('RequestUpdateDropped', ({data}) => dropped(data));
  receiveResponse(peer, 'unknown', {
    url: 'https://h/x',
    headers: {'Last-Modified': 'Wed, 21 Oct 2015 07:28:00 GMT'},
    mimeType: 'text/css',
  });
  // No frame was named, which is passed on as null, and the header has been parsed into a date.
  expect(dropped).toHaveBeenCalledWith({
    url: 'https://h/x',
    frameId: null,
    loaderId: 'unknown',
    resourceType: 'Fetch',
    mimeType: 'text/css',
    lastModified: new Date('2015-10-21T07:28:00Z'),
  });
});

// The last column is the expected failure, or null if the socket was open. Being open is shown by
// a status or by a frame that isn't an error; the last row has only the frame.
test.each<[string, object, string | null]>([
  ['webSocketWillSendHandshakeRequest', {request: {}}, 'Closed before the connection was established'],
  ['webSocketFrameError', {errorMessage: 'Unexpected response code: 403'}, 'Unexpected response code: 403'],
  ['webSocketHandshakeResponseReceived', {response: {status: 101}}, null],
  ['webSocketFrameReceived', {}, null],
])('a WebSocket that closes after %s has failed only if it never opened', (event, params, failure) => {
  peer.emit('Network.webSocketCreated', {requestId: 's', url: 'wss://h/live'});
  peer.emit(`Network.${event}`, {requestId: 's', timestamp: 1, ...params});
  peer.emit('Network.webSocketClosed', {requestId: 's', timestamp: 2});
  const [{failed, localizedFailDescription, finished}] = started;
  expect([finished, failed ? localizedFailDescription : null]).toEqual([true, failure]);
});

test('a WebSocket that could not connect has the time of its error', () => {
  peer.emit('Network.webSocketCreated', {requestId: 's', url: 'wss://h/live'});
  peer.emit('Network.webSocketFrameError', {requestId: 's', timestamp: 7, errorMessage: 'Refused'});
  peer.emit('Network.webSocketClosed', {requestId: 's', timestamp: 8});
  const [request] = started;
  // No handshake was reported, so the error at 7 counts as the start, and closing at 8 gives a
  // duration of 1.
  expect([request.issueTime(), request.duration]).toEqual([7, 1]);
  // The frame's time is a date. It can be right only if the start was paired with today's date
  // before the frame was added.
  expect(Math.abs(request.frames()[0].time - Date.now() / 1000)).toBeLessThan(60);
});

test('a WebSocket of Node, which reports no request for it, lasts from its opening to its end', () => {
  const requestId = 'node-network-event-6';
  peer.emit('Network.webSocketCreated', {requestId, url: 'ws://127.0.0.1:5613/', initiator: {type: 'script'}});
  const response = {status: 101, statusText: 'Switching Protocols', headers: {upgrade: 'websocket'}};
  peer.emit('Network.webSocketHandshakeResponseReceived', {requestId, timestamp: 0.5, response});
  peer.emit('Network.webSocketClosed', {requestId, timestamp: 0.75});
  // From the handshake's answer at 0.5 to the closing at 0.75, as no earlier time is known.
  expect(started[0].duration).toBe(0.25);
});

test('what a lost app had left open goes on if it reports more of it', () => {
  startRequest(peer, 'r', {timestamp: 1});
  peer.emit('Network.loadingFailed', {requestId: 'r', timestamp: 2, type: 'Fetch', errorText: '', canceled: true});
  // The success takes back both the failure and the cancellation, and the end moves from 2 to 5.
  // With the start at 1 this makes 4.
  peer.emit('Network.loadingFinished', {requestId: 'r', timestamp: 5, encodedDataLength: 0});
  peer.emit('Network.webSocketCreated', {requestId: 's', url: 'wss://h/live'});
  peer.emit('Network.webSocketFrameSent', {requestId: 's', timestamp: 1});
  peer.emit('Network.webSocketClosed', {requestId: 's', timestamp: 2});
  // A frame after the closing shows that the socket is open, so its end is reset and the duration
  // is -1 again.
  peer.emit('Network.webSocketFrameSent', {requestId: 's', timestamp: 5});
  const [request, socket] = started;
  expect([request.failed, request.canceled, request.duration]).toEqual([false, false, 4]);
  expect([socket.finished, socket.duration]).toEqual([false, -1]);
});

test('an app sends its requests at once, a browser when it has a connection', () => {
  startRequest(peer, 'app');
  // Having a priority marks the report as a browser's. Such a request counts as sent only once the
  // extra information arrives, whose connect timing also gives the start time 100.1.
  startRequest(peer, 'browser', {initialPriority: 'High'});
  expect(started.map(({wasSent}) => wasSent)).toEqual([true, false]);
  peer.emit('Network.requestWillBeSentExtraInfo', {
    requestId: 'browser',
    associatedCookies: [],
    headers: {},
    connectTiming: {requestTime: 100.1},
  });
  expect([started[1].wasSent, started[1].startTime]).toEqual([true, 100.1]);
});

test('a response that is reported after its end has the time at which its headers arrived', () => {
  startRequest(peer, 'r', {timestamp: 100});
  // `receiveHeadersEnd` is in milliseconds after `requestTime`: 100 s + 500 ms = 100.5 s, hence a
  // latency of 0.5. The event's own time of 103 would give 3.
  const timing = {requestTime: 100, receiveHeadersEnd: 500} as Protocol.Network.ResourceTiming;
  receiveResponse(peer, 'r', {timestamp: 103, timing});
  expect(started[0].latency).toBe(0.5);
});

test('a WebSocket collects its frames, empty ones and those of a forgotten socket too', () => {
  const frame = (direction: string, requestId: string, timestamp: number, more: object) =>
    peer.emit(`Network.webSocketFrame${direction}`, {requestId, timestamp, ...more});
  peer.emit('Network.webSocketCreated', {requestId: 's', url: 'wss://h/live', initiator: {type: 'script'}});
  // Pairs the timestamp 5 with the date 1005. Frames are shifted by the same 1000, so the one sent
  // at 7 has the time 1007.
  peer.emit('Network.webSocketWillSendHandshakeRequest', {
    requestId: 's',
    timestamp: 5,
    wallTime: 1005,
    request: {headers: {Upgrade: 'websocket'}},
  });
  peer.emit('Network.webSocketHandshakeResponseReceived', {
    requestId: 's',
    timestamp: 6,
    response: {status: 101, statusText: 'Switching Protocols', headers: {}, headersText: ''},
  });
  frame('Sent', 's', 7, {response: {opcode: 1, mask: false, payloadData: 'ping'}});
  // A frame without a response is kept as an empty text frame with opcode 1.
  frame('Received', 's', 8, {});
  frame('Error', 's', 9, {errorMessage: 'broken'});
  // This socket was never announced, but the event has a URL, so a request is made for it. The
  // next one has neither and is ignored, which leaves two requests.
  frame('Received', 'old', 9, {url: 'wss://h/old', response: {opcode: 2, mask: false, payloadData: 'AAE='}});
  frame('Received', 'unknown', 9, {response: {opcode: 1, mask: false, payloadData: 'x'}});
  peer.emit('Network.webSocketClosed', {requestId: 's', timestamp: 10});
  const [socket, old] = started;
  expect(socket.frames()).toEqual([
    {type: 'send', time: 1007, text: 'ping', opCode: 1, mask: false},
    {type: 'receive', time: 1008, text: '', opCode: 1, mask: false},
    {type: 'error', time: 1009, text: 'broken', opCode: -1, mask: false},
  ]);
  expect([socket.statusCode, socket.protocol, socket.finished, socket.duration]).toEqual([101, 'websocket', true, 5]);
  expect(socket.latency, 'the time of the handshake, not of the last frame').toBe(1);
  expect(old.frames()).toHaveLength(1);
  expect(started).toHaveLength(2);
});

test('a TCP socket tells its state', () => {
  const event = {identifier: 't', remoteAddr: '10.0.0.1', remotePort: 443, timestamp: 1};
  peer.emit('Network.directTCPSocketCreated', {...event, options: {noDelay: true}});
  const [socket] = started;
  expect([socket.url(), socket.statusText]).toEqual(['10.0.0.1:443', 'Opening']);
  // The port is 0 now, so it disappears from the URL.
  peer.emit('Network.directTCPSocketOpened', {
    ...event,
    remotePort: 0,
    localAddr: '10.0.0.2',
    localPort: 5,
    timestamp: 2,
  });
  expect([socket.url(), socket.remoteAddress(), socket.statusText]).toEqual(['10.0.0.1', '10.0.0.1', 'Open']);
  peer.emit('Network.directTCPSocketAborted', {identifier: 't', errorMessage: 'reset', timestamp: 3});
  expect([socket.failed, socket.finished, socket.directSocketInfo?.errorMessage]).toEqual([true, true, 'reset']);
});

test.each([
  ['webTransportCreated', {transportId: 't', url: 'https://h/t', timestamp: 100}],
  ['directTCPSocketCreated', {identifier: 't', remoteAddr: '10.0.0.1', remotePort: 443, options: {}, timestamp: 100}],
])('a connection that comes without a date is of today: %s', (event, data) => {
  peer.emit(`Network.${event}`, data);
  const [connection] = started;
  expect(connection.issueTime()).toBe(100);
  // The timestamp 100 has no date of its own and is paired with the current one.
  expect(Math.abs(connection.pseudoWallTime(100) - Date.now() / 1000)).toBeLessThan(60);
});

test('a navigation that goes on in another target takes its request along', () => {
  startRequest(peer, 'main');
  const {target} = createTarget({parentTarget: manager.target()});
  const other = target.model(NetworkManager) as NetworkManager;
  // The session id directs the event to the child target, whose manager doesn't know the request
  // yet and takes it over from the parent's.
  peer.emit(
    'Network.loadingFinished',
    {requestId: 'main', timestamp: 102, encodedDataLength: 5},
    `session-${target.id()}`,
  );
  expect([manager.requestForId('main'), other.requestForId('main')]).toEqual([null, started[0]]);
  expect([NetworkManager.forRequest(started[0]), started[0].finished]).toEqual([other, true]);
  // The manager in which the request began is still remembered after the move.
  expect(started[0].initiatorManager()).toBe(manager);
});

test('signed exchanges, bundles and early hints belong to the final request', () => {
  startRequest(peer, 'r');
  peer.emit('Network.responseReceivedEarlyHints', {requestId: 'r', headers: {link: '</x.js>'}});
  peer.emit('Network.subresourceWebBundleMetadataReceived', {requestId: 'r', urls: ['https://h/a']});
  // Nothing is shown before the request has ended, since a redirect could still follow and only
  // the last hop should get the information.
  expect([started[0].earlyHintsHeaders, started[0].webBundleInfo()]).toEqual([[], null]);
  finishRequest(peer, 'r');
  expect(values(started[0].earlyHintsHeaders)).toEqual(['link=</x.js>']);
  expect(started[0].webBundleInfo()).toEqual({resourceUrls: ['https://h/a']});
  peer.emit('Network.subresourceWebBundleInnerResponseError', {innerRequestId: 'r', errorMessage: 'bad'});
  expect(started[0].webBundleInnerRequestInfo()).toEqual({errorMessage: 'bad'});
});

test('refused cookies are remembered with their reasons, too large ones are reported', () => {
  startRequest(peer, 'r', {url: 'https://h/x'});
  const cookie = {name: 'big', value: 'v', domain: 'h', path: '/', expires: -1, size: 4, priority: 'Medium'};
  const blocked = {cookieLine: 'big=v', cookie, blockedReasons: ['NameValuePairExceedsMaxSize', 'SecureOnly']};
  // The second entry has no parsed cookie. It still causes a message, so there are two, but it
  // can't be a key in the map of reasons, which has one entry.
  peer.emit('Network.responseReceivedExtraInfo', {
    requestId: 'r',
    blockedCookies: [blocked, {...blocked, cookie: undefined}],
    headers: {},
    resourceIPAddressSpace: 'Public',
  });
  expect(log.filter(line => line.startsWith('MessageGenerated Set-Cookie header is ignored'))).toHaveLength(2);
  const reasons = manager.target().model(CookieModel)!.getCookieToBlockedReasonsMap();
  // The size limit concerns no attribute, hence null, while `SecureOnly` concerns `secure`.
  expect([...reasons.values()].map(list => list.map(({attribute}) => attribute))).toEqual([[null, 'secure']]);
});
