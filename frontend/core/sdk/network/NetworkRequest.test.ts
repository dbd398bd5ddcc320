/*
 * Exercises NetworkRequest on its own, without a target, a manager or a backend. Each test puts
 * data in through the setters and the add methods, then reads what the request derives from it:
 * names, parameters, cookies, header texts and times. Several tests change an input after a
 * derived value has been read, which shows that cached values are dropped in time.
 */
import {expect, test, vi} from 'vitest';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {type ExtraResponseInfo, NetworkRequest} from './NetworkRequest.ts';

/**
 * These requests have no backend id, so a test has to supply the post data and the content that it
 * wants to read.
 */
const create = (url = 'https://host.example/') => NetworkRequest.createWithoutBackendRequest('1', url, url, null);

// The columns are the URL, the expected name and the expected path. A trailing slash stays with
// the last folder, so /a/b/ is named "b/". With neither a path nor a query, the host becomes the
// name and the path is empty.
test.each([
  ['https://h/a/b/', 'b/', 'h/a'],
  ['https://h/a/b.png?x=1#part', 'b.png?x=1', 'h/a'],
  ['https://h', 'h', ''],
  ['https://h/?q=1', '?q=1', 'h'],
  ['/relative/path', 'path', '/relative'],
  ['about:blank', 'about:blank', ''],
  ['blob:https://h/1234', 'blob:https://h/1234', ''],
  ['', '', ''],
])('%s is shown as %s in %s', (url, name, path) => {
  const request = create(url);
  expect([request.name(), request.path()]).toEqual([name, path]);
  // The name was cached by the check above, so this fails if setUrl keeps the old one.
  request.setUrl('https://other/file');
  expect(request.name()).toBe('file');
});

test('a query and URL-encoded form data give their parameters as they are written', async () => {
  // The fragment "#a=2" must not add a second "a". "b=%20x=y" is split at its first "=" only and
  // stays encoded, and "c" without "=" has an empty value.
  const request = create('https://h/?a=1&b=%20x=y&c#a=2');
  expect(request.queryParameters).toEqual([
    {name: 'a', value: '1'},
    {name: 'b', value: '%20x=y'},
    {name: 'c', value: ''},
  ]);
  expect(create('https://h/').queryParameters).toBeNull();
  // The charset after the semicolon must not keep the type from being recognized.
  request.setRequestHeaders([{name: 'content-type', value: 'application/x-www-form-urlencoded; charset=UTF-8'}]);
  request.setRequestFormData(true, 'user=%E6%9D%8E&pass=x');
  expect(await request.formParameters()).toEqual([
    {name: 'user', value: '%E6%9D%8E'},
    {name: 'pass', value: 'x'},
  ]);
});

test('multipart form data gives its texts and names its files', async () => {
  const request = create();
  // Three parts: a text whose line break belongs to its value, a file whose content is replaced by
  // "(binary)", and a part that isn't form data and is left out.
  const body = [
    '--XX',
    'Content-Disposition: form-data; name="text"',
    '',
    'two\r\nlines',
    '--XX',
    'Content-Disposition: form-data; name="file"; filename="a.png"',
    'Content-Type: image/png',
    '',
    '\u0001',
    '--XX',
    'Content-Disposition: attachment',
    '',
    'skipped',
    '--XX--',
    '',
  ].join('\r\n');
  request.setRequestFormData(true, body);
  // Without a content type the result is null. That result is cached, so the next check also shows
  // that new headers drop it.
  expect(await request.formParameters()).toBeNull();
  request.setRequestHeaders([{name: 'Content-Type', value: 'multipart/form-data; boundary=XX'}]);
  expect(await request.formParameters()).toEqual([
    {name: 'text', value: 'two\r\nlines'},
    {name: 'file', value: '(binary)'},
  ]);
  // Without a boundary the parts can't be told apart, so the same body gives null.
  request.setRequestHeaders([{name: 'Content-Type', value: 'multipart/form-data'}]);
  expect(await request.formParameters()).toBeNull();
});

test('times are unknown until both their ends are known', () => {
  const request = create();
  expect([request.startTime, request.duration, request.latency]).toEqual([-1, -1, -1]);
  request.setIssueTime(10, 1000);
  expect(request.startTime).toBe(10);
  request.endTime = 14;
  // The duration is 14 - 10 = 4. The issue time 10 belongs to the wall time 1000, so 12 is 1002.
  // The latency stays unknown, as no response time is set.
  expect([request.duration, request.latency, request.pseudoWallTime(12)]).toEqual([4, -1, 1002]);
  // The start moves to the request time 11. The headers end 500 ms later, at 11.5, and the latency
  // counts from the issue time: 11.5 - 10 = 1.5.
  request.timing = {requestTime: 11, receiveHeadersEnd: 500} as NetworkRequest['timing'];
  expect([request.startTime, request.latency]).toEqual([11, 1.5]);
});

test('headers are found in any case; cookies of several headers stay apart', () => {
  const request = create();
  // The date contains a comma, so splitting the joined headers at commas would break the first
  // cookie.
  request.responseHeaders = [
    {name: 'set-cookie', value: 'a=1; Expires=Wed, 21 Oct 2099 07:28:00 GMT'},
    {name: 'Set-Cookie', value: 'b=2'},
    {name: 'Accept', value: 'x'},
  ];
  expect(request.responseCookies.map(cookie => cookie.name())).toEqual(['a', 'b']);
  // Sorting ignores case, and the two equal names keep their order.
  expect(request.sortedResponseHeaders.map(({name}) => name)).toEqual(['Accept', 'set-cookie', 'Set-Cookie']);
  request.responseHeaders = [];
  expect([request.responseCookies, request.responseHeaderValue('accept')]).toEqual([[], undefined]);
});

test('cookies that are reported with the headers only count as sent', () => {
  const request = create();
  // The value "x==" contains the separator itself, so only the first "=" may split the pair.
  request.setRequestHeaders([{name: 'cookie', value: 'a=1; token=x=='}]);
  expect(request.includedRequestCookies().map(({cookie}) => [cookie.name(), cookie.value()])).toEqual([
    ['a', '1'],
    ['token', 'x=='],
  ]);
  request.setRequestHeaders([]);
  expect(request.hasRequestCookies()).toBe(false);
});

test('an address is shown with the port that is known', () => {
  const request = create();
  expect(request.remoteAddress()).toBe('');
  request.setRemoteAddress('10.0.0.1', 443);
  expect(request.remoteAddress()).toBe('10.0.0.1:443');
  // A port without an address isn't worth showing, so the result is empty.
  request.setRemoteAddress('', 80);
  expect(request.remoteAddress()).toBe('');
});

/**
 * The defaults describe a response without a raw header text. Values in `more` come last and
 * replace them.
 */
const responseInfo = (more: Partial<ExtraResponseInfo> = {}): ExtraResponseInfo => ({
  blockedResponseCookies: [],
  responseHeaders: [{name: 'x', value: 'sent'}],
  resourceIPAddressSpace: 'Local',
  ...more,
});

test('raw response headers bring a status text and the request as it was sent', () => {
  const request = create('https://h/p?q=1#f');
  request.requestMethod = 'POST';
  request.setRequestHeaders([{name: 'a', value: '1'}]);
  // With no raw header text, neither a status text nor a request text is made up.
  request.addExtraResponseInfo(responseInfo());
  expect([request.statusText, request.requestHeadersText()]).toEqual(['', undefined]);
  request.addExtraResponseInfo(
    responseInfo({responseHeadersText: 'HTTP/1.1 404 Not here\r\nx: sent\r\n', statusCode: 404}),
  );
  expect([request.statusCode, request.statusText, request.responseHttpVersion()]).toEqual([
    404,
    'Not here',
    'HTTP/1.1',
  ]);
  // The fragment "#f" is missing, as it isn't sent to a server.
  expect(request.requestHeadersText()).toBe('POST /p?q=1 HTTP/1.1\r\na: 1\r\n');
  expect([request.hasOverriddenHeaders(), request.remoteAddressSpace()]).toEqual([false, 'Local']);
  // Only the current headers change. The copy taken from the extra info still says "sent", and
  // this difference counts as an override.
  request.responseHeaders = [{name: 'x', value: 'changed'}];
  expect(request.overrideTypes).toEqual(['headers']);
});

test('only one of two equal Set-Cookie lines is removed if one was refused', () => {
  const request = create();
  // One header value holds three cookies, one per line. The refused line "a=1" matches two of them
  // but may take away only one.
  request.addExtraResponseInfo(
    responseInfo({
      responseHeaders: [{name: 'set-cookie', value: 'a=1\na=1\nb=2'}],
      blockedResponseCookies: [{cookieLine: 'a=1', cookie: null, blockedReasons: ['SyntaxError']}],
    }),
  );
  expect(request.nonBlockedResponseCookies().map(cookie => cookie.name())).toEqual(['a', 'b']);
});

test('a status code without a text has the usual one', () => {
  const request = create();
  expect(request.getInferredStatusText()).toBe('');
  request.statusCode = 404;
  expect(request.getInferredStatusText()).toBe('Not Found');
  request.statusText = 'Nope';
  expect(request.getInferredStatusText()).toBe('Nope');
});

test('a request from a file has its content and can be searched', async () => {
  const request = create();
  request.setContentDataProvider(async () => new ContentData('one\ntwo two', false, 'text/plain'));
  expect(await request.requestContent()).toEqual({content: 'one\ntwo two', isEncoded: false});
  // The search ignores case, and the two hits on the second line count separately.
  expect(await request.searchInContent('TWO', false, false)).toHaveLength(2);
  expect(await request.requestStreamingContent()).toHaveProperty('mimeType', 'text/plain');
});

test('the end is announced once, and nobody waits for a response after it', async () => {
  const request = create();
  const finished = vi.fn();
  request.addEventListener('FinishedLoading', finished);
  // The wait begins before the end, and no response is ever reported. Only the end of the request
  // can let the test go on.
  const response = request.waitForResponseReceived();
  request.finished = true;
  request.finished = true;
  await response;
  expect(finished).toHaveBeenCalledOnce();
});
