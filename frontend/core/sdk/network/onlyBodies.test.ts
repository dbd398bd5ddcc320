/*
 * Checks that response bodies stay readable although the backend can deliver them only briefly or
 * only once. Most tests use a simulated Node backend, built by one helper that reports a request
 * and forgets it as soon as its body has been handed out; each test decides when the response
 * ends. The last two tests attach to real pages, where a stream is canceled or a body is very
 * long.
 */
import {brotliCompressSync, deflateRawSync, deflateSync, gzipSync} from 'node:zlib';
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {createNetworkManager} from '#testing/network.ts';
import {ProtocolFailure, type ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {NetworkManager} from './NetworkManager.ts';
import type {NetworkRequest} from './NetworkRequest.ts';

// Bodies that the backend has only for a moment.

beforeEach(() => createSettings());

/**
 * Null stands for content that could not be read, which keeps it distinct from an empty body, ''.
 */
const textOf = async (request: NetworkRequest) => ContentData.textOr(await request.requestContentData(), null);

/** Reports a request as Node 24 does, and like it hands out the body once, after which it knows nothing of the request. */
function requestOfNode(
  body: Uint8Array | string,
  headers: Record<string, string> = {},
): {request: NetworkRequest; peer: ProtocolPeer; end: () => void} {
  const {manager, peer} = createNetworkManager({type: Type.NODE});
  const requestId = 'node-network-event-1';
  const url = 'http://127.0.0.1:5610/tea';
  // Shared by the three answers below, so whichever of them hands out the body first makes the
  // others fail from then on.
  let isKnown = true;
  const ask = (answer: object, isLast = false) => {
    if (!isKnown) {
      throw new ProtocolFailure('Request not found', -32602);
    }
    // Asking for the sent data leaves the request known, but either way of getting the body ends
    // it. The sent data can therefore be had only before the body.
    isKnown = !isLast;
    return answer;
  };
  // The two ways to the body are not equal. The first decodes the bytes as UTF-8, which damages
  // packed data, while the stream carries them in base64 and keeps each byte.
  peer
    .on('Network.getRequestPostData', () => ask({postData: 'sent'}))
    .on('Network.getResponseBody', () => ask({body: Buffer.from(body).toString(), base64Encoded: false}, true))
    .on('Network.streamResourceContent', () => ask({bufferedData: Buffer.from(body).toString('base64')}, true));
  const frame = (functionName: string, url: string, lineNumber: number) => ({
    functionName,
    scriptId: '91',
    url,
    lineNumber,
    columnNumber: 2,
  });
  // The first three frames belong to Node and lie above the program's own function "order"; the
  // last is Node's too, but lies below it.
  const callFrames = [
    frame('broadcastToFrontend', 'node:inspector', 211),
    frame('Network.<computed>', 'debugger://inspector', 37),
    frame('fetch', 'node:internal/deps/undici/undici', 13249),
    frame('order', 'file:///shop/order.mjs', 4),
    frame('processTicksAndRejections', 'node:internal/process/task_queues', 103),
  ];
  // Only hasPostData is reported, not the data itself, so 'sent' can reach the request through
  // getRequestPostData alone.
  peer.emit('Network.requestWillBeSent', {
    requestId,
    request: {url, method: 'POST', headers: {'content-type': 'text/plain;charset=UTF-8'}, hasPostData: true},
    initiator: {type: 'script', stack: {callFrames}},
    timestamp: 0.2,
    wallTime: 1_798_000_000,
  });
  peer.emit('Network.responseReceived', {
    requestId,
    timestamp: 0.3,
    type: 'Fetch',
    response: {url, status: 200, statusText: 'OK', headers, mimeType: 'application/json', charset: ''},
  });
  // Left to the test, so that it can read the body or report more data while the response is still
  // arriving.
  const end = () => peer.emit('Network.loadingFinished', {requestId, timestamp: 0.4});
  return {request: manager.requestForId(requestId)!, peer, end};
}

test('what Node tells only once stays readable for everybody: the body, its size and what was sent', async () => {
  const {request, end} = requestOfNode('{"tea": "grün"}');
  end();
  // Neither the end nor an earlier event has reported a length, so the size can only come from the
  // body.
  expect(request.isSizeKnown).toBe(false);
  // An icon and a view may ask at the same time.
  expect(await Promise.all([textOf(request), textOf(request)])).toEqual(['{"tea": "grün"}', '{"tea": "grün"}']);
  // The backend has forgotten the request by now. That 'sent' is still available shows that it was
  // fetched before the body was taken.
  expect([await textOf(request), await request.requestFormData()]).toEqual(['{"tea": "grün"}', 'sent']);
  // The text has 15 characters, but "ü" takes two bytes in UTF-8, which makes 16.
  expect([request.isSizeKnown, request.transferSize, request.resourceSize]).toEqual([true, 16, 16]);
  expect(await request.searchInContent('GRÜN', false, false)).toHaveLength(1);
});

test('a response of Node that was opened while it arrived is whole afterwards', async () => {
  const {request, peer, end} = requestOfNode('first ');
  // Takes the 6 bytes that have arrived so far, and with them the backend's only answer. The other
  // 6 come as an event, and the two must be joined to 12.
  await request.requestStreamingContent();
  const requestId = request.requestId();
  const data = btoa('second');
  peer.emit('Network.dataReceived', {requestId, timestamp: 0.35, dataLength: 6, encodedDataLength: 6, data});
  end();
  expect([await textOf(request), request.transferSize, request.resourceSize]).toEqual(['first second', 12, 12]);
});

/**
 * The zstd sample below is stored ready-made and ignores its argument, so it has to be renewed
 * whenever this text changes.
 */
const TEXT = `{"tea": "${'grün '.repeat(50)}"}`;

// Deflate is listed with and without the zlib wrapper, as both occur under that name. With 'gzip,
// br' the codings are in the order of packing and must be undone from the right.
test.each<[encoding: string, pack: (text: string) => Uint8Array, readable: boolean]>([
  ['gzip', gzipSync, true],
  ['deflate', deflateSync, true],
  ['deflate', deflateRawSync, true],
  ['br', brotliCompressSync, true],
  // Made by Node 24, which can pack in this way.
  ['zstd', () => Buffer.from('KLUv/WA3AMUAAIh7InRlYSI6ICJncsO8biAifQEAI1FLHQ==', 'base64'), true],
  ['gzip, br', text => brotliCompressSync(gzipSync(text)), true],
  ['br', text => brotliCompressSync(text).subarray(0, 20), false],
  ['compress', () => Buffer.from([31, 157, 144, 65]), false],
])('a packed response of Node is shown unpacked, or said to be packed: %s', async (...row) => {
  const [encoding, pack, readable] = row;
  const packed = pack(TEXT);
  const {request, end} = requestOfNode(packed, {'content-encoding': encoding});
  // As long as it arrives, it can't be unpacked.
  const content = request.requestStreamingContent();
  end();
  // An empty pattern matches any object, so for readable rows only the check of the text below is
  // decisive. The others must name the encoding in their error.
  expect(await content).toMatchObject(readable ? {} : {error: expect.stringContaining(encoding)});
  expect(await textOf(request)).toBe(readable ? TEXT : null);
  expect(request.transferSize).toBe(packed.length);
});

// An empty answer alone proves nothing. It counts as an empty body only if the header announced a
// length of 0.
test('a body that Node has not reported is not taken for an empty one', async () => {
  const unreported = requestOfNode('');
  unreported.end();
  expect(await textOf(unreported.request)).toBeNull();
  const empty = requestOfNode('', {'content-length': '0'});
  empty.end();
  expect(await textOf(empty.request)).toBe('');
});

test('the body of an app that reports to the workbench can also be read on the page for Node', async () => {
  const {request, peer, end} = requestOfNode('');
  // These answers replace those of the helper: the stream is unknown to this backend, and the body
  // can be fetched repeatedly.
  peer
    .on('Network.streamResourceContent', () => {
      throw new ProtocolFailure('Method not found: Network.streamResourceContent', -32601);
    })
    .on('Network.getResponseBody', () => ({body: 'tea', base64Encoded: false}));
  end();
  expect(await textOf(request)).toBe('tea');
});

test("Node's own functions are not the initiator", () => {
  const {request} = requestOfNode('');
  // Dropping stops at the first frame of the program. Frames of Node below it stay, as
  // processTicksAndRejections shows.
  expect(request.initiator()?.stack?.callFrames.map(({functionName}) => functionName)).toEqual([
    'order',
    'processTicksAndRejections',
  ]);
});

test('a page may cancel a stream of components after its last part, and the body can still be read and searched', async () => {
  registerModels();
  const {page, target} = await attachToPage('slow', {path: '/mended'});
  await page.evaluate(`fetch('/parts').then(async ({body}) => {
    const reader = body.getReader();
    await reader.read();
    await reader.cancel();
  })`);
  const manager = target.model(NetworkManager)!;
  const request = await vi.waitUntil(() => manager.requestForURL(`${page.origin}/parts`));
  await vi.waitUntil(() => request.finished);
  // Canceled and readable must hold together: the page gave up the stream only after the part had
  // arrived.
  expect([request.canceled, await textOf(request)]).toEqual([true, '0:["Tea"]\n']);
  expect(await request.searchInContent('tea', false, false)).toHaveLength(1);
});

test('a page keeps long bodies, too, also if a letter in them takes more than a byte', async () => {
  registerModels();
  // "茶" takes three bytes in UTF-8, so the body has 12,000,003 bytes but 12,000,001 characters.
  const text = `茶${'a'.repeat(12_000_000)}`;
  const {page, target} = await attachToPage({'index.html': '', 'long.txt': text});
  await page.evaluate(`fetch('/long.txt').then(response => response.text())`);
  const request = await vi.waitUntil(() => target.model(NetworkManager)!.requestForURL(`${page.origin}/long.txt`));
  expect((await textOf(request))?.length).toBe(text.length);
});
