/*
 * Checks that HAR export and import fit each other, the format and the files of other tools. The
 * requests come from a real page, from events sent by a protocol peer, or are made by hand.
 * write() takes them through Writer to parsed JSON, read() takes such an object through HARRoot
 * and Importer back to requests, and many tests write these again to compare both files. Phases,
 * addresses and body sizes are checked directly on Entry.build, and the tests at the end give
 * read() entries made by entry() and file().
 */
import {beforeEach, describe, expect, test, vi} from 'vitest';
import type {Progress} from '#core/common/async/Progress.ts';
import {StringOutputStream} from '#core/common/collections/StringOutputStream.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {calculateRequestTimeRanges} from '#core/sdk/network/requestTimeRanges.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {PageLoad} from '#models/logs/PageLoad.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {faultsOf} from '#testing/harSchema.ts';
import {createNetworkManager, finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {Entry} from './Entry.ts';
import {type HARLog, HARRoot} from './HARFormat.ts';
import {Importer} from './Importer.ts';
import {chunkSize, Writer} from './Writer.ts';

// ---- Export and import together

vi.stubGlobal('navigator', {userAgent: 'Page AppleWebKit/537.36 (like any)'});

/**
 * Records the titles and ends in one list, so a test can compare which steps ran and in which
 * order. isCanceled is asked anew at each check, which lets a test cancel in the middle of a run.
 */
const progress = (isCanceled = () => false): Progress & {log: string[]} => {
  const log: string[] = [];
  return {
    log,
    isCanceled,
    setTitle: title => void log.push(title),
    done: () => void log.push('done'),
    setTotalWork() {},
    setWorked() {},
    incrementWorked() {},
  };
};

/**
 * The result has gone through the text of the file, so properties that are undefined are gone, as
 * for any reader of it. Writer sorts the given array in place, and a caller that keeps its array
 * finds it sorted by issue time afterwards.
 */
async function write(requests: NetworkRequest[], sanitize = false): Promise<{log: {entries: EntryFields[]}}> {
  const stream = new StringOutputStream();
  await Writer.write(stream, requests, {sanitize}, progress());
  return JSON.parse(stream.data());
}
// biome-ignore lint/suspicious/noExplicitAny: what any tool would find in the file
type EntryFields = Record<string, any>;

/**
 * The import gets a clone, so whatever it does with the object, the test can still compare the
 * file with a second export.
 */
const read = (file: object): NetworkRequest[] =>
  Importer.requestsFromHARLog((new HARRoot(structuredClone(file)) as {log: HARLog}).log);

/** The data that the Network panel shows for a request. */
async function pictureOf(request: NetworkRequest): Promise<object> {
  const content = await request.requestContentData();
  // Times are seconds near 1.7 billion here, where neighbouring doubles are about 0.24
  // microseconds apart. Rounding to milliseconds hides what the way through dates and durations
  // changes in the last digits.
  const round = (seconds: number) => Number(seconds.toFixed(3));
  return {
    line: `${request.requestMethod} ${request.url()} ${request.statusCode} ${request.statusText}`,
    type: request.resourceType().name(),
    failure: [request.failed, request.canceled, request.localizedFailDescription],
    requestHeaders: request.requestHeaders(),
    responseHeaders: request.responseHeaders,
    cookies: request.responseCookies.map(cookie => cookie.name()),
    payload: await request.requestFormData(),
    body: ContentData.isError(content) ? '' : content.isTextContent ? content.text : content.base64,
    frames: request.frames(),
    initiator: request.initiator()?.type,
    sizes: [request.resourceSize, request.transferSize],
    start: round(request.issueTime()),
    duration: round(request.duration),
    latency: round(request.latency),
  };
}

// Two equal files prove more than a comparison of single fields: whatever the import loses, or the
// second export writes differently, shows up as a difference.
test('the log of a real page is the same when it has been written, read and written again', async () => {
  createSettings();
  registerModels();
  // The log is a shared instance. It is dropped before the page is attached, so that requests of
  // an earlier test don't get into the file.
  NetworkLog.removeInstance();
  const {page} = await attachToPage('caches');
  const log = NetworkLog.instance();
  // The reload destroys the context in which this is evaluated, so the promise may reject. It is
  // neither awaited nor allowed to fail the test.
  void page.evaluate('location.reload()').catch(() => {});
  // Only the reloaded page has its script from the memory.
  await vi.waitUntil(() => log.requests().some(request => request.cachedInMemory()));
  await vi.waitUntil(() => log.requests().some(request => request.url().endsWith('next.html')));
  // Makes one request of each kind that the file has to carry: a form with text and binary bytes,
  // a query outside ASCII, another origin, a data URL, a fetch that fails and one that the page
  // aborts. The answers are read with text() so that these requests come to their end. The two
  // expected rejections are swallowed, since they would end the script early.
  await page.evaluate(`(async () => {
    document.cookie = 'session=1';
    document.cookie = 'lasting=1; max-age=1000';
    const form = new FormData();
    form.append('名称', '茶');
    form.append('picture', new Blob([new Uint8Array([0x89, 0x50, 0, 0xff])], {type: 'image/png'}), 'a.png');
    await fetch('upload?q=值', {method: 'POST', body: form}).then(response => response.text());
    await fetch('${page.otherOrigin}/next.html').then(response => response.text());
    await fetch('data:text/plain,tea').then(response => response.text());
    await fetch('http://localhost:1/').catch(() => {});
    const stop = new AbortController();
    const stopped = fetch('next.html?stopped', {signal: stop.signal});
    stop.abort();
    await stopped.catch(() => {});
  })()`);
  // The page's answer comes over another connection than the events, so it may be here before them.
  const isLogged = (end: string) => log.requests().some(request => request.finished && request.url().endsWith(end));
  // The requests are awaited by name first, because the check after this one is also true while
  // some of them have not arrived yet. %E5%80%BC is the 值 of the upload's query as it stands in
  // the URL.
  await vi.waitUntil(() => ['%E5%80%BC', `${page.otherOrigin}/next.html`, ',tea', ':1/', '?stopped'].every(isLogged));
  await vi.waitUntil(() => log.requests().every(({finished}) => finished));
  // A copy is handed over, because Writer sorts the array that it gets.
  const first = await write([...log.requests()]);
  expect(faultsOf(first)).toEqual([]);
  const upload = first.log.entries.find(({request}) => request.method === 'POST')!.request;
  // A cookie that ends with the session has no expiry date, which the file states as null. The one
  // with max-age gets a date computed from it.
  expect(upload.cookies.map(({name, expires}: EntryFields) => [name, expires])).toEqual([
    ['session', null],
    ['lasting', expect.stringMatching(/^20/)],
  ]);
  expect(upload.postData.params).toContainEqual({name: '名称', value: '茶'});
  const imported = read(first);
  // The fetch to port 1 has failed too, but not because the page stopped it. The import has to
  // keep these two kinds of failure apart.
  expect(imported.filter(({canceled}) => canceled).map(request => request.url())).toEqual([
    `${page.origin}/next.html?stopped`,
  ]);
  expect(await write(imported)).toEqual(first);
});

test('event streams keep their messages, and a response that a navigation cuts off its duration', async () => {
  createSettings();
  registerModels();
  NetworkLog.removeInstance();
  const {page} = await attachToPage('slow');
  const log = NetworkLog.instance();
  // The second stream is left open after one chunk, so it is still loading when the page navigates
  // away below.
  await page.evaluate(`(async () => {
    const source = new EventSource('/news');
    await new Promise(done => source.onmessage = done);
    const {body} = await fetch('/news');
    await body.getReader().read();
  })()`);
  const streams = () => log.requests().filter(request => request.url().endsWith('/news'));
  // Both streams need a message before the navigation, or the comparison of their messages would
  // pass with two empty lists.
  await vi.waitUntil(() => streams().length === 2 && streams().every(request => request.eventSourceMessages().length));
  const [source, fetched] = streams();
  void page.evaluate('location.href = "/mended"').catch(() => {});
  // The promise of the navigation is ignored, so the mark on the old request is what tells that
  // its page has gone.
  await vi.waitUntil(() => fetched.senderHasGone);
  const first = await write([source, fetched]);
  expect(faultsOf(first)).toEqual([]);
  const imported = read(first);
  for (const [index, request] of [source, fetched].entries()) {
    // The entries are sorted by issue time and the event source was requested first, so the
    // indexes of both lists agree.
    expect(imported[index].eventSourceMessages()).toEqual(request.eventSourceMessages());
    // Four digits allow a difference of less than 0.05 milliseconds, enough for the rounding in
    // the file.
    expect(imported[index].duration).toBeCloseTo(request.duration, 4);
  }
  // Two durations of 0 would satisfy the comparison above as well, so the value itself is checked
  // too.
  expect(fetched.duration).toBeGreaterThan(0);
  expect(await write(imported)).toEqual(first);
});

describe("an app's requests", () => {
  let peer: ProtocolPeer;
  let manager: NetworkManager;
  // In seconds since the epoch. The quarter and the offsets used below, such as 0.125, are exact
  // in binary, so the sums carry no rounding error.
  const start = 1_700_000_000.25;
  const requests = (...ids: string[]) => ids.map(id => manager.requestForId(id)!);

  // Each test gets a new manager with the same requests, because some tests change them: one sets
  // senderHasGone, another replaces the body or the form data.
  beforeEach(() => {
    createSettings();
    ({manager, peer} = createNetworkManager());
    const bodies: Record<string, object> = {
      json: {body: '{"名称":"茶"}', base64Encoded: false},
      emoji: {body: 'Tea 🍵', base64Encoded: false},
      image: {body: 'AAEC', base64Encoded: true},
    };
    // Bodies are looked up by request id when somebody asks for them. An id that is not in the
    // table is answered with undefined.
    peer.on('Network.getResponseBody', ({requestId}: {requestId: string}) => bodies[requestId]);

    // This request carries what the tests below look for: an escaped query, a parameter without a
    // value, a fragment, a form, and secrets in headers whose names differ in case.
    startRequest(peer, 'json', {
      url: 'https://api.test/a?q=%E8%8C%B6&empty#top',
      method: 'POST',
      headers: {'Content-Type': 'application/x-www-form-urlencoded', Authorization: 'Bearer secret', cookie: 'a=1'},
      hasPostData: true,
      postData: 'name=tea&size=2',
      timestamp: start,
    });
    receiveResponse(peer, 'json', {
      headers: {'Set-Cookie': 'sid=1; Max-Age=60; HttpOnly', 'x-id': '7'},
      timestamp: start + 0.125,
    });
    finishRequest(peer, 'json', 64, start + 0.25);
    // Both requests start at the same time. The sort of the export is stable, so the emoji stays
    // before the image when they are passed in this order.
    for (const [id, mimeType] of [
      ['emoji', 'text/plain'],
      ['image', 'image/png'],
    ]) {
      startRequest(peer, id, {timestamp: start + 1});
      receiveResponse(peer, id, {mimeType, timestamp: start + 2});
      finishRequest(peer, id, 3, start + 2);
    }
    // Neither of these two gets a response. They differ in the canceled flag and in the reason,
    // which is a text for the first and empty for the second.
    startRequest(peer, 'refused', {timestamp: start + 3});
    peer.emit('Network.loadingFailed', {requestId: 'refused', timestamp: start + 4, errorText: 'ECONNREFUSED'});
    startRequest(peer, 'killed', {timestamp: start + 3});
    peer.emit('Network.loadingFailed', {requestId: 'killed', timestamp: start + 4, errorText: '', canceled: true});

    const event = {requestId: 'socket', timestamp: start + 5};
    peer.emit('Network.webSocketCreated', {...event, url: 'wss://api.test/', initiator: {type: 'script'}});
    // The wall time equals the timestamp of the event, so for the socket both clocks show the same
    // value.
    const handshake = {wallTime: start + 5, request: {headers: {Upgrade: 'websocket'}}};
    peer.emit('Network.webSocketWillSendHandshakeRequest', {...event, ...handshake});
    // Opcode 1 marks a text frame and 2 a binary one, whose payload is given in base64: AAE=
    // stands for the bytes 0 and 1. Frames from the client are masked, those from the server are
    // not.
    peer.emit('Network.webSocketFrameSent', {...event, response: {opcode: 1, mask: true, payloadData: 'hi 🍵'}});
    peer.emit('Network.webSocketFrameReceived', {...event, response: {opcode: 2, mask: false, payloadData: 'AAE='}});
    peer.emit('Network.webSocketClosed', event);
  });

  test('look the same after export and import, and the file keeps to the format', async () => {
    // The socket is named first although it starts last. write() sorts this very array, so
    // afterwards it has the order of the file, and the pictures of both lists can be compared
    // index by index.
    const exported = requests('socket', 'json', 'emoji', 'image', 'refused', 'killed');
    const file = await write(exported);
    expect(faultsOf(file)).toEqual([]);
    const imported = read(file);
    // The ids of the protocol are not kept. Imported requests are numbered by their place in the
    // file.
    expect(imported.map(request => request.requestId())).toEqual([
      'har-0',
      'har-1',
      'har-2',
      'har-3',
      'har-4',
      'har-5',
    ]);
    const [expected, pictures] = [
      await Promise.all(exported.map(pictureOf)),
      await Promise.all(imported.map(pictureOf)),
    ];
    // The fragment of the address does not get into the file, so #top is taken out of the expected
    // line. Everything else in the picture must be equal.
    expect(pictures).toEqual(
      expected.map(picture => ({...picture, line: (picture as {line: string}).line.replace('#top', '')})),
    );
    expect(await write(imported)).toEqual(file);
  });

  test('leave their secrets behind when asked to', async () => {
    const [entry] = (await write(requests('json'), true)).log.entries;
    // Of three request headers one is left. Cookies have to disappear twice, from the headers and
    // from the lists parsed out of them, or the second place would still give them away.
    expect(entry.request.headers).toEqual([{name: 'Content-Type', value: 'application/x-www-form-urlencoded'}]);
    expect([entry.request.cookies, entry.response.cookies]).toEqual([[], []]);
    expect(entry.response.headers).toEqual([{name: 'x-id', value: '7'}]);
    const [whole] = (await write(requests('json'))).log.entries;
    // Max-Age counts from the start of the request: 1,700,000,000.25 is 22:13:20.250, and 60
    // seconds later it is 22:14:20.250. Counted from the response, it would end in .375.
    expect(whole.response.cookies).toMatchObject([{name: 'sid', expires: '2023-11-14T22:14:20.250Z', httpOnly: true}]);
    expect(whole.request.postData.params).toEqual([
      {name: 'name', value: 'tea'},
      {name: 'size', value: '2'},
    ]);
  });

  test('are written also while one has not ended', async () => {
    startRequest(peer, 'stream', {timestamp: start});
    const [stream, image] = requests('stream', 'image');
    // Set by hand to what a navigation leaves behind: a request that has neither an end nor a
    // sender.
    stream.senderHasGone = true;
    const file = await write([stream, image]);
    expect(faultsOf(file)).toEqual([]);
    expect(read(file).map(request => request.senderHasGone)).toEqual([true, false]);
    // Without an end the duration is written as 0 and the text is left out. The image ran from
    // start + 1 to start + 2, which makes 1000 milliseconds.
    expect(file.log.entries.map(entry => [entry.time, entry.response.content.text])).toEqual([
      [0, undefined],
      [1000, 'AAEC'],
    ]);
  });

  test('a cancelled export stops where it is', async () => {
    const [request] = requests('json');
    const stream = new StringOutputStream();
    // Cancelled from the beginning. The collecting still runs through, but harStringForRequests
    // then returns an empty text, so the step that writes is not started and its title is missing
    // from the list.
    const early = progress(() => true);
    await Writer.write(stream, [request], {sanitize: false}, early);
    expect([stream.data(), early.log]).toEqual(['', ['Collecting content…', 'done']]);

    // A body of three chunks makes sure that there is more to write when the first chunk is out.
    request.setContentDataProvider(async () => new ContentData('x'.repeat(3 * chunkSize), false));
    // Becomes true once the first chunk is in the stream. The loop asks before each chunk, so
    // exactly chunkSize characters are written, and the progress still ends once.
    const late = progress(() => stream.data().length > 0);
    await Writer.write(stream, [request], {sanitize: false}, late);
    expect([stream.data().length, late.log]).toEqual([chunkSize, ['Collecting content…', 'Writing file…', 'done']]);
  });

  test('no character is cut in two between chunks', async () => {
    const [request] = requests('json');
    const chunks: string[] = [];
    // Each emoji takes two code units and chunkSize is even, so in a long row of them all borders
    // fall either between pairs or into them. The space moves the row by one unit, so one of the
    // two runs has to meet the bad case, however long the text before it is.
    for (const offset of ['', ' ']) {
      request.setRequestFormData(true, offset + '🍵'.repeat(chunkSize));
      await Writer.write({write: async chunk => void chunks.push(chunk)}, [request], {sanitize: false}, progress());
    }
    // Guards the check below against a text that was not split. The form data alone has 200,000
    // units, so each run needs at least three chunks.
    expect(chunks.length).toBeGreaterThan(4);
    // A chunk that begins or ends with half a pair is not well-formed.
    expect(chunks.every(chunk => chunk.isWellFormed())).toBe(true);
  });
});

// ---- Times

const unknownTiming: Protocol.Network.ResourceTiming = {
  requestTime: 10,
  ...{proxyStart: -1, proxyEnd: -1, dnsStart: -1, dnsEnd: -1, connectStart: -1, connectEnd: -1},
  ...{sslStart: -1, sslEnd: -1, sendStart: -1, sendEnd: -1, pushStart: 0, pushEnd: 0},
  ...{workerStart: -1, workerReady: -1, workerFetchStart: -1, workerRespondWithSettled: -1},
  ...{receiveHeadersStart: -1, receiveHeadersEnd: -1},
};
const connecting = {
  ...{dnsStart: 0, dnsEnd: 10, connectStart: 10, connectEnd: 50, sslStart: 20, sslEnd: 50, sendStart: 50, sendEnd: 51},
};

// A row has the timing record, the times of response and end in seconds, and the expected phases
// in milliseconds; the request is issued at 10. With every phase, sending ends at 51 and the
// response comes at 100, so wait is 49, and connect includes ssl. In the queue, requestTime is 1
// second after the issue, and 2 milliseconds pass until sending: 1002. Without a response, the
// whole 200 count as blocked. A clock that goes back gives 0, not a negative phase.
test.each([
  ['every phase', connecting, 10.1, 10.2, {blocked: 0, dns: 10, connect: 40, ssl: 30, send: 1, wait: 49, receive: 100}],
  ['none', {}, 10.1, 10.2, {blocked: -1, dns: -1, connect: -1, ssl: -1, send: 0, wait: 100, receive: 100}],
  [
    'a queue',
    {requestTime: 11, sendStart: 2, sendEnd: 3},
    11.1,
    11.2,
    {blocked: 1002, _blocked_queueing: 1000, send: 1},
  ],
  ['a proxy', {proxyStart: 1, proxyEnd: 9, sendStart: 2, sendEnd: 3}, 10.1, 10.2, {blocked: 8, _blocked_proxy: 8}],
  ['no record', undefined, 10.1, 10.2, {blocked: -1, wait: 100, receive: 100}],
  ['no response', undefined, -1, 10.2, {blocked: 200, send: 0, wait: 0, receive: 0}],
  ['no end', undefined, -1, -1, {blocked: -1, send: 0, wait: 0, receive: 0}],
  ['a clock that went back', undefined, 9, 8, {wait: 0, receive: 0}],
  ['a clock that went back before it failed', undefined, -1, 8, {blocked: 0}],
])('phases of a request with %s', async (_, timing, responseTime, endTime, expected) => {
  const request = NetworkRequest.createWithoutBackendRequest('a', 'https://a.test/', '', null);
  request.setIssueTime(10, 1_700_000_000);
  // The rows without a record must stay undefined. The others replace a few fields of a record in
  // which -1 means that a phase did not happen.
  request.timing = timing && {...unknownTiming, ...timing};
  Object.assign(request, {responseReceivedTime: responseTime, endTime});
  const {timings} = await Entry.build(request, {sanitize: false});
  // Compares just the phases that a row names, to less than 0.005 milliseconds, and names the
  // phase if it fails.
  for (const [phase, duration] of Object.entries(expected)) {
    expect(timings[phase as keyof typeof timings], phase).toBeCloseTo(duration);
  }
});

// A size without a text says that there was a body which the file doesn't have, so reading it must
// give an error. An empty text is a statement of its own: the body is there and empty, whatever
// the size says.
test.each([
  [{size: 0}, false],
  [{size: 5}, true],
  [{size: 5, text: ''}, false],
])('the content %j of a file is missing: %s', async (content, isMissing) => {
  const request = NetworkRequest.createWithoutBackendRequest('a', 'https://a.test/', '', null);
  Object.assign(request, {statusCode: 200, endTime: 1, finished: true});
  request.setContentDataProvider(async () => new ContentData('', false));
  const file = await write([request]);
  // The export writes no text for an empty body, so the entry has one only if the row adds it.
  Object.assign(file.log.entries[0].response.content, content);
  expect(ContentData.isError(await read(file)[0].requestContentData())).toBe(isMissing);
});

test('a content of which only a part was reported is marked in the file', async () => {
  const request = NetworkRequest.createWithoutBackendRequest('a', 'https://a.test/', '', null);
  request.finished = true;
  // Writer turns this flag into _isCut and a comment for people, and still writes the text that it
  // has.
  request.isContentCut = true;
  request.setContentDataProvider(async () => new ContentData('The first', false));
  const file = await write([request]);
  expect(file.log.entries[0].response.content.comment).toBe('Only a part of the content was reported');
  const [imported] = read(file);
  expect(imported.isContentCut).toBe(true);
  // If the mark were lost on the way, the second file would present the part as the whole body.
  expect(await write([imported])).toEqual(file);
});

test('a status whose response has no time, as for the script of a worker, gets none from a file', async () => {
  const request = NetworkRequest.createWithoutBackendRequest('a', 'https://a.test/', '', null);
  request.setIssueTime(10, 1_700_000_000);
  // Gives the request a connection time but no time of a response, though it has a status.
  request.setConnectTimingFromExtraInfo({requestTime: 10.1});
  Object.assign(request, {statusCode: 200, endTime: 10.5, finished: true});
  request.setContentDataProvider(async () => new ContentData('', false));
  const file = await write([request]);
  const [imported] = read(file);
  // The import must leave the time unknown. One made up from the phases would then appear in the
  // second file and make it differ.
  expect([imported.responseReceivedTime, await write([imported])]).toEqual([-1, file]);
});

// The request has IPv6 addresses in brackets, the file has them without. A port of -1 is unknown
// and an empty address is none; both become undefined, which JSON leaves out.
test.each([
  ['93.184.216.34', 443, {serverIPAddress: '93.184.216.34', connection: '443'}],
  ['93.184.216.34', -1, {serverIPAddress: '93.184.216.34', connection: undefined}],
  ['[2001:db8::1]', 8080, {serverIPAddress: '2001:db8::1', connection: '8080'}],
  ['[2001:db8::1]', -1, {serverIPAddress: '2001:db8::1', connection: undefined}],
  ['', -1, {serverIPAddress: undefined, connection: undefined}],
])('the address %s, port %d', async (address, port, expected) => {
  const request = NetworkRequest.createWithoutBackendRequest('a', 'https://a.test/', '', null);
  request.setRemoteAddress(address, port);
  expect(await Entry.build(request, {sanitize: false})).toMatchObject(expected);
});

// A valid address stays as it is, including its escapes. Otherwise what a URL can't hold is
// escaped: 茶 becomes %E8%8C%B6, a lone percent sign %25, and brackets are escaped in path and
// query but not around an IPv6 host. Half a surrogate pair has no UTF-8 form, so it becomes the
// replacement character, %EF%BF%BD.
test.each([
  ['https://a.test/a%20b?c=/d:e', 'https://a.test/a%20b?c=/d:e'],
  ['https://a.test/茶 🍵?a[]=5%&b={"c"}', 'https://a.test/%E8%8C%B6%20%F0%9F%8D%B5?a%5B%5D=5%25&b=%7B%22c%22%7D'],
  ['http://[2001:db8::1]:81/[1]', 'http://[2001:db8::1]:81/%5B1%5D'],
  ['https://茶.test/\ud83c', 'https://%E8%8C%B6.test/%EF%BF%BD'],
])('the reported address %s is written as %s, and read as it was', async (reported, written) => {
  const request = NetworkRequest.createWithoutBackendRequest('a', reported, '', null);
  const file = await write([request]);
  expect([file.log.entries[0].request.url, faultsOf(file)]).toEqual([written, []]);
  // The written form can't be turned back, as the half pair is no longer in it. The file therefore
  // has to carry the reported address as well.
  expect(read(file)[0].url()).toBe(reported);
});

test('body sizes follow the header text, the cache and the status', async () => {
  // The change is applied last, so each case below alters one thing of the same cached-nowhere,
  // complete response.
  const sizesOf = async (change: (request: NetworkRequest) => void) => {
    const request = NetworkRequest.createWithoutBackendRequest('a', 'https://a.test/', '', null);
    Object.assign(request, {statusCode: 200, resourceSize: 500, responseHeadersText: 'HTTP/1.1 200 OK\r\n'});
    request.setTransferSize(117);
    change(request);
    const {bodySize, content} = (await Entry.build(request, {sanitize: false})).response;
    return [bodySize, content.compression];
  };
  // The header text has 17 characters, so 117 transferred bytes leave 100 for the body, and 500 -
  // 100 = 400 were saved by compression. From the disk cache nothing is transferred. With status
  // 206 or a failed request the two sizes don't describe the same whole body, so no compression is
  // given. Without the header text the body size is unknown, -1.
  expect(await sizesOf(() => {})).toEqual([100, 400]);
  expect(await sizesOf(request => request.setFromDiskCache())).toEqual([0, undefined]);
  expect(await sizesOf(request => (request.statusCode = 206))).toEqual([100, undefined]);
  expect(await sizesOf(request => (request.responseHeadersText = ''))).toEqual([-1, undefined]);
  expect(await sizesOf(request => (request.failed = true)), 'the end never came').toEqual([100, undefined]);
  // Browsers report preflight responses without their transferred size.
  expect(await sizesOf(request => request.setTransferSize(0))).toEqual([0, 500]);
});

// ---- Files of other tools

const entry = ({request, response, timings, ...more}: EntryFields = {}) => ({
  startedDateTime: '2026-01-01T00:00:01.000Z',
  time: 40,
  request: {method: 'GET', url: 'https://a.test/', httpVersion: 'HTTP/1.1', headersSize: -1, bodySize: -1, ...request},
  response: {
    ...{status: 200, statusText: 'OK', httpVersion: 'HTTP/2.0', redirectURL: '', headersSize: -1, bodySize: -1},
    content: {size: 0, mimeType: 'x-unknown'},
    ...response,
  },
  timings: {send: 0, wait: 30, receive: 10, ...timings},
  ...more,
});
/**
 * Entries may be anything, so that malformed files can be built too. The additions come last and
 * can replace the defaults, such as the creator.
 */
const file = (entries: unknown, more: object = {}) => ({log: {version: '1.2', creator: {}, entries, ...more}});

// An undefined headersSize replaces the -1 that entry() sets, and as a number it is NaN. A cookie
// date that can't be parsed is refused as well, unlike the empty one in the next test.
test.each([
  [null, 'First parameter is expected to be an object'],
  [{log: {version: '1.2', entries: 1}}, 'First parameter is expected to be an object'],
  [file({}), 'log.entries is expected to be an array'],
  [file([entry({request: {headersSize: undefined}})]), 'Casting to number results in NaN'],
  [file([entry({startedDateTime: 'soon'})]), 'Invalid date format'],
  [file([entry({response: {cookies: [{name: 'a', value: '', expires: 'never'}]}})]), 'Invalid date format'],
])('a malformed file is refused, case %#', (malformed, message) => {
  // The check happens while the root is constructed, so a malformed file fails as a whole before
  // there are any requests.
  expect(() => new HARRoot(malformed)).toThrow(message);
});

test('extensions that do not fit are ignored one by one', () => {
  // Each field has a known name and a value that doesn't fit: null for an object, an unknown word,
  // messages without their fields, a page that doesn't exist. One bad extension must not cost the
  // user the entry.
  const odd = {_initiator: null, _priority: 'Urgent', _fromCache: 'tape', _webSocketMessages: [{}, 1], pageref: 'none'};
  const cookies = [{name: 'a', value: 'b', expires: ''}];
  const [request] = read(file([entry({...odd, response: {cookies, _error: null, _serviceWorkerResponseSource: 'x'}})]));
  expect([request.initiator(), request.priority(), request.cached(), request.frames(), request.failed]).toEqual([
    null,
    null,
    false,
    [],
    false,
  ]);
  expect([request.serviceWorkerResponseSource(), PageLoad.forRequest(request)]).toEqual([undefined, null]);
  // A ping is no type of frame that can be shown, so it is dropped. The messages have no mask, and
  // the import derives it from the direction: true for what was sent.
  const messages = ['send', 'ping', 'error'].map(type => ({type, time: 1, opcode: 1, data: type}));
  const [socket] = read(file([entry({_resourceType: 'websocket', _webSocketMessages: messages})]));
  expect(socket.frames().map(({type, mask}) => [type, mask])).toEqual([
    ['send', true],
    ['error', false],
  ]);
});

test('a file can be read if a tool writes an empty content for a request without a response', async () => {
  // This content replaces the default one completely, so it has neither a size nor a type. The
  // import has to fill in 0 and an empty string instead of refusing the file.
  const response = {status: 0, statusText: '', httpVersion: '', content: {}, _error: 'server closed connection'};
  const [answered, lost] = read(file([entry(), entry({response, startedDateTime: '2026-01-01T00:00:02Z'})]));
  expect([answered.statusCode, lost.failed, lost.resourceSize, lost.mimeType]).toEqual([200, true, 0, '']);
});

test('the times of WebSocket messages are seconds, or milliseconds in files of some tools', () => {
  // The same moment in both units. The file doesn't name the unit, but the magnitude tells it:
  // read as seconds, the second number would lie some 57,000 years ahead.
  const messages = [1798742730.887, 1798742730887].map(time => ({type: 'send', time, opcode: 1, data: 'a'}));
  const [socket] = read(file([entry({_resourceType: 'websocket', _webSocketMessages: messages})]));
  expect(socket.frames().map(({time}) => time)).toEqual([1798742730.887, 1798742730.887]);
});

test.each([
  ['that was refused', 'net::ERR_UNSAFE_PORT', false],
  ['that the page has cancelled', 'net::ERR_ABORTED', true],
])('a request %s has no status, whichever name a tool gives to the reason', (_, reason, isCanceled) => {
  // The reason is found under either name. The status of -1 becomes 0, as for a request without a
  // response, and of the two reasons just ERR_ABORTED counts as a cancellation.
  for (const response of [{_failureText: reason}, {_error: reason}]) {
    const [request] = read(file([entry({response: {status: -1, ...response}, timings: {send: -1, wait: -1}})]));
    const {statusCode, failed, canceled, localizedFailDescription} = request;
    expect([statusCode, failed, canceled, localizedFailDescription]).toEqual([0, true, isCanceled, reason]);
  }
});

test('pages come back with their date, their times and their requests', async () => {
  // The page starts half a second before its first request, so its date can't be mistaken for that
  // of the document.
  const pages = [
    {
      startedDateTime: '2026-01-01T00:00:00.500Z',
      id: 'p',
      title: 'Shop',
      pageTimings: {onContentLoad: 700, onLoad: -1},
    },
  ];
  // Stands first in the file although it starts last, to show that the import sorts by time.
  const later = entry({pageref: 'p', startedDateTime: '2026-01-01T00:00:02Z', request: {url: 'https://a.test/b.png'}});
  const requests = read(file([later, entry({pageref: 'p'})], {pages}));
  // The first request of the page becomes its document and gives the later one its documentURL.
  // The type of the image has to come from the address, since the MIME type of the entries is
  // unknown.
  expect(requests.map(request => [request.url(), request.documentURL, request.resourceType().name()])).toEqual([
    ['https://a.test/', 'https://a.test/', 'document'],
    ['https://a.test/b.png', 'https://a.test/', 'image'],
  ]);
  const {log} = (await write(requests)) as {log: EntryFields};
  // Date and timings come back, the id and the title don't: Log numbers the pages itself and
  // writes the address as title. onContentLoad has been converted to seconds and back, hence the
  // tolerance.
  expect(log.pages).toEqual([
    {
      startedDateTime: pages[0].startedDateTime,
      id: expect.stringMatching(/^page_\d+$/),
      title: 'https://a.test/',
      pageTimings: {onContentLoad: expect.closeTo(700, 2), onLoad: -1},
    },
  ]);
  expect(log.entries.map(({pageref}: EntryFields) => pageref)).toEqual([log.pages[0].id, log.pages[0].id]);
  // The version is the part of the stubbed user agent between AppleWebKit/ and the next space.
  expect(log.creator).toEqual({name: 'DodUvizaduda', version: '537.36'});
  expect(faultsOf({log})).toEqual([]);
});

test('a page has its own date also when its document is no longer in the log, and later requests have another clock', async () => {
  const [document, later] = ['page', 'later'].map((name, index) => {
    const request = NetworkRequest.createWithoutBackendRequest(name, `https://a.test/${name}`, '', null);
    request.setIssueTime(10 + index, 1_700_000_000 + index);
    return request;
  });
  // The page load keeps the document as its main request, even though just the later request is
  // exported.
  new PageLoad(document).bindRequest(later);
  later.countFromEpoch(true); // As beside imported requests.
  const {log} = (await write([later])) as {log: EntryFields};
  // Log converts the start of the page with the clock of the main request. The clock of the
  // exported request counts from the epoch by now and doesn't fit a start of 10 seconds.
  expect(log.pages).toMatchObject([{startedDateTime: new Date(1_700_000_000_000).toJSON()}]);
});

// Plain HTTP/2.0 gets its short name h2. With a suffix the name stays long, but in lower case and
// without the .0.
test.each([
  ['HTTP/2.0', 'h2'],
  ['http/2.0+quic/46', 'http/2+quic/46'],
  ['HTTP/1.1', 'http/1.1'],
])('the protocol %s', (httpVersion, expected) => {
  expect(read(file([entry({response: {httpVersion}})]))[0].protocol).toBe(expected);
});

test('of the cancelled responses without a body, only those that may have had one lost it', async () => {
  const requests = read(file([200, 204].map(status => entry({response: {status, _error: 'net::ERR_ABORTED'}}))));
  const bodies = await Promise.all(requests.map(request => request.requestContentData()));
  // A 200 may have had a body, so its absence is an error, for which textOr gives null. A 204
  // can't have one, so its content is known to be empty.
  expect(bodies.map(body => ContentData.textOr(body, null))).toEqual([null, '']);
});

test('sizes and ports of the file fall back on what is known', () => {
  const [none, some] = read(
    file([
      entry({response: {_transferSize: 0}, connection: '', serverIPAddress: '10.0.0.1'}),
      entry({response: {headersSize: 20, bodySize: 80}, connection: '443', serverIPAddress: '10.0.0.1'}),
    ]),
  );
  // A _transferSize of 0 is a value and not a gap, so it is kept. The second entry has none, and
  // there the 20 bytes of headers and 80 of body add up to 100.
  expect([none.transferSize, none.remoteAddress()]).toEqual([0, '10.0.0.1:80']);
  expect([some.transferSize, some.resourceSize, some.remoteAddress()]).toEqual([100, 100, '10.0.0.1:443']);
});

test('a response whose size and content nobody has reported does not become an empty one in a file', async () => {
  const request = NetworkRequest.createWithoutBackendRequest('r', 'https://shop.test/tea', '', null);
  Object.assign(request, {statusCode: 200, finished: true});
  // Undefined means unknown, unlike 0. Writer writes the sizes only if isSizeKnown is true.
  request.setTransferSize(undefined);
  request.setContentDataProvider(async () => ({error: 'Not reported'}));
  const [imported] = read(await write([request]));
  // If the unknown size came back as 0, the response would pass for an empty one and its content
  // for a known empty text.
  expect(imported.isSizeKnown).toBe(false);
  expect(await imported.requestContentData()).toHaveProperty('error');
});

// In the first form & and + inside names and values are escaped, or they would be read as
// separators and spaces; the %20 already in the value is kept. In the second the values stand as
// they are, between lines with the boundary XX of the given type.
test.each([
  ['application/x-www-form-urlencoded', 'name=%E8%8C%B6&a%26b=1%2B1%20%20x'],
  [
    'multipart/form-data; boundary=XX',
    '--XX\r\nContent-Disposition: form-data; name="name"\r\n\r\n茶\r\n--XX\r\nContent-Disposition: form-data; name="a&b"\r\n\r\n1+1%20 x\r\n--XX--\r\n',
  ],
])('a form of which a file has only the parameters: %s', async (mimeType, text) => {
  const params = [
    {name: 'name', value: '茶'},
    {name: 'a&b', value: '1+1%20 x'},
  ];
  const headers = [{name: 'Content-Type', value: mimeType}];
  const [request] = read(file([entry({request: {headers, postData: {mimeType, params}}})]));
  expect(await request.requestFormData()).toBe(text);
  // Parsing the rebuilt text has to give the same number of parameters, so the & within a name
  // must not split it.
  expect(await request.formParameters()).toHaveLength(2);
});

test('phases of a file follow each other', () => {
  const timings = {blocked: 5, dns: 10, connect: 30, ssl: 20, send: 1, wait: 50, receive: 4};
  const [request, plain] = read(file([entry({timings}), entry({timings: {blocked: 5}})]));
  // The offsets add up: blocked until 5, dns until 15, connect until 45 with ssl as its last 20,
  // send until 46, wait until 96. The 4 of receive make it 100 milliseconds, the duration below,
  // although entry() says 40.
  expect(request.timing).toMatchObject({
    ...{dnsStart: 5, dnsEnd: 15, connectStart: 15, connectEnd: 45, sslStart: 25, sslEnd: 45},
    ...{sendStart: 45, sendEnd: 46, receiveHeadersStart: 46, receiveHeadersEnd: 96},
  });
  expect(request.duration).toBeCloseTo(0.1);
  // Phases that the file leaves out are -1 and take no time, so sending starts right after the 5
  // blocked milliseconds.
  expect(plain.timing).toMatchObject({connectEnd: -1, sslStart: -1, sslEnd: -1, sendStart: 5});
});

// As written by a test tool, for a secure and a plain page, by a proxy, also with a slow name lookup, and by a browser that
// has the handshake beside the connection, too.
test.each([
  [
    'https',
    'Playwright',
    {dns: 0.004, connect: 86.821, ssl: 86.613, wait: 84.984, receive: 2.185},
    260.607,
    [86.821, 86.613, 173.994],
  ],
  [
    'http',
    'Playwright',
    {dns: 0.078, connect: 0.238, ssl: 1.52, wait: 82.261, receive: 1.421},
    85.518,
    [0.238, 0, 83.998],
  ],
  ['https', 'mitmproxy', {connect: 1, ssl: 92, wait: 123, receive: 0}, 216, [93, 92, 216]],
  ['https', 'mitmproxy', {connect: 151, ssl: 95, wait: 118, receive: 1}, 365, [246, 95, 365]],
  ['https', 'mitmproxy', {connect: 0, ssl: 89, wait: 113, receive: 0}, 202, [89, 89, 202]],
  ['https', 'Firefox', {blocked: 0, dns: 1, connect: 30, ssl: 27, wait: 31, receive: 2}, 91, [57, 27, 91]],
])(
  'the TLS handshake is a part of the connection, however a tool counts it, case %#',
  (scheme, name, timings, time, expected) => {
    // Expected are connecting, ssl and total. The test tool has ssl within connect, so 0.004 +
    // 86.821 + 84.984 + 2.185 = 173.994, though its time adds ssl once more. The proxy has it
    // beside connect: 1 + 92 = 93, and with 123 of waiting 216. On the plain page ssl is ignored.
    const entries = [entry({request: {url: `${scheme}://a.test/`}, timings, time})];
    // The creator matters: with the test tool and the proxy alike, time is the sum of all phases,
    // so the numbers alone don't say whether ssl is a part of connect.
    const [request] = read(file(entries, {creator: {name}}));
    const ranges = calculateRequestTimeRanges(request, 0);
    // A phase that the request doesn't have counts as 0. Ranges are in seconds, the table is in
    // milliseconds.
    const lengthOf = (phase: string) => {
      const range = ranges.find(({name}) => name === phase);
      return range ? (range.end - range.start) * 1000 : 0;
    };
    for (const [index, phase] of ['connecting', 'ssl', 'total'].entries()) {
      expect(lengthOf(phase), phase).toBeCloseTo(expected[index], 2);
    }
    // A handshake counted twice or not at all could also move into the neighbouring phases, so the
    // ones before and after are checked too.
    expect(lengthOf('blocking')).toBeCloseTo(0, 2);
    expect(lengthOf('receiving')).toBeCloseTo(timings.receive, 2);
  },
);
