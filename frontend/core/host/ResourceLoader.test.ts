/*
 * Checks how `load` turns an address into text or into an error description. The helper wraps the
 * callback in a promise, so a case can await one object with the outcome. The http cases replace
 * the global `fetch`, while the data and file cases spy on the host to see whether a request
 * reaches it. The last table checks the error wording alone, without loading.
 */
import {gzipSync} from 'node:zlib';
import {afterEach, expect, test, vi} from 'vitest';
import {InspectorFrontendHostInstance} from './InspectorFrontendHost.ts';
import {type LoadErrorDescription, load, netErrorToMessage} from './ResourceLoader.ts';

interface Loaded {
  success: boolean;
  content: string;
  error: LoadErrorDescription;
}

const loaded = (url: string, allowRemoteFilePaths?: boolean) =>
  new Promise<Loaded>(resolve =>
    load(url, null, (success, _, content, error) => resolve({success, content, error}), allowRemoteFilePaths),
  );

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

// 0x1f is only the first half of the gzip signature 1f 8b. Followed by 0x41 the bytes must come
// through as plain text, while 1f 8b with a cut-off header must fail and yield no content.
test.each([
  ['a text', () => new Response('{"version":3}'), {success: true, content: '{"version":3}', message: ''}],
  ['a zipped text', () => new Response(gzipSync('Grüße')), {success: true, content: 'Grüße', message: ''}],
  ['two bytes', () => new Response(new Uint8Array([0x1f, 0x41])), {success: true, content: '\x1fA', message: ''}],
  [
    'an error page',
    () => new Response('<h1>Sorry</h1>', {status: 500}),
    {success: false, content: '', message: 'HTTP error: status code 500, net::ERR_HTTP_RESPONSE_CODE_FAILURE'},
  ],
  [
    'a broken archive',
    () => new Response(new Uint8Array([0x1f, 0x8b, 8, 0, 0])),
    {success: false, content: '', message: 'Unknown error'},
  ],
])('the page loads %s', async (_, respond, {success, content, message}) => {
  vi.stubGlobal('fetch', async () => respond());
  expect(await loaded('http://localhost/a.map')).toMatchObject({success, content, error: {message}});
});

test('data addresses are decoded in the page', async () => {
  const host = vi.spyOn(InspectorFrontendHostInstance, 'loadNetworkResource');
  expect(await loaded('data:text/plain;base64,w7w=')).toMatchObject({success: true, content: 'ü'});
  // Without a comma the address has no data part, so `fetch` rejects and the loader makes up the
  // 404 itself.
  expect(await loaded('data:nonsense')).toMatchObject({
    success: false,
    error: {statusCode: 404, message: 'Decoding Data URL failed'},
  });
  expect(host).not.toHaveBeenCalled();
});

test('files of other machines need permission', async () => {
  const host = vi
    .spyOn(InspectorFrontendHostInstance, 'loadNetworkResource')
    .mockImplementation((_url, _headers, _id, callback) => callback({statusCode: 200}));
  const refused = await loaded('file://server/share/a.map');
  expect(refused.error).toMatchObject({statusCode: 400, netError: -20, netErrorName: 'net::BLOCKED_BY_CLIENT'});
  expect(host).not.toHaveBeenCalled();
  // This address has an empty host and needs no permission. The next one names the host `server`
  // and passes only because of the flag.
  expect((await loaded('file:///a.map')).success).toBe(true);
  expect((await loaded('file://server/share/a.map', true)).success).toBe(true);
});

// -899 is the last code of its range and -900 lies past the last category. Zero means no error and
// gives null instead of a text.
test.each([
  [-105, 'Connection error: X'],
  [-200, 'Certificate error: X'],
  [-310, 'HTTP error: status code 404, X'],
  [-400, 'Cache error: X'],
  [-899, 'DNS resolver error: X'],
  [-900, 'Unknown error: X'],
  [5, 'System error: X'],
  [0, null],
])('the network error %d reads %s', (code, text) => {
  expect(netErrorToMessage(code, 404, 'X')).toBe(text);
});
