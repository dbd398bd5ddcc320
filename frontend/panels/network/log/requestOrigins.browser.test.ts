/*
 * Checks in a browser what three detail views of a network request show: the initiator chain, the
 * cookies and the signed exchange. A test feeds made-up protocol events to a logged target, or
 * sets data on a request, then shows a view under the target's root and compares the visible
 * texts. The helpers share the variable shown, which is filled before each test, so they work only
 * while a test runs.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {deepElements} from '#testing/appearance.ts';
import {finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import {createLoggedTarget} from '#testing/networkLog.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {RequestCookiesView} from '../details/RequestCookiesView.ts';
import {RequestInitiatorView} from '../details/RequestInitiatorView.ts';
import {SignedExchangeInfoView} from '../details/SignedExchangeInfoView.ts';

let shown: Awaited<ReturnType<typeof createLoggedTarget>>;

// Each test gets its own target and log, which is why several tests can use the request id a
// without meeting each other's data.
beforeEach(async () => {
  shown = await createLoggedTarget();
});
afterEach(() => {
  vi.restoreAllMocks();
  shown.root.detach();
});

/**
 * The URL is built from the id, so a later request can name an earlier one as its initiator by
 * URL. Without an initiator URL the request counts as started by a script and is linked to no
 * other.
 */
function request(id: string, initiatorURL?: string): NetworkRequest {
  const url = `https://api.example/${id}`;
  shown.peer.emit('Network.requestWillBeSent', {
    requestId: id,
    loaderId: id,
    documentURL: url,
    request: {url, method: 'GET', headers: {}, hasPostData: false},
    timestamp: 100,
    wallTime: 100,
    initiator: initiatorURL ? {type: 'parser', url: initiatorURL} : {type: 'script'},
    type: 'Fetch',
  });
  // Read without waiting: the log must have taken in the event by the time emit returns.
  return shown.log.requestsForId(id)[0];
}

function show(view: Widget): void {
  // Without this, a test that shows several views in turn would also find the texts of the earlier
  // ones.
  shown.root.detachChildWidgets();
  view.show(shown.root.element);
}

/**
 * Elements that are in the tree but not rendered are left out, so the expectations speak of what a
 * user could see.
 */
const elements = (selector: string) =>
  [...deepElements(shown.root.element)].filter(
    (element): element is HTMLElement => element.matches(selector) && element.checkVisibility(),
  );
const texts = (selector: string) => elements(selector).map(({textContent}) => textContent);

// ---- The initiator

it('tells which requests led to one, and to which it led', () => {
  const top = request('top');
  const middle = request('middle', top.url());
  request('below', middle.url());
  request('lowest', 'https://api.example/below');
  // Shares its initiator with middle but is neither above nor below it, so it must be absent from
  // the chain of middle.
  const sibling = request('sibling', top.url());

  show(new RequestInitiatorView(middle));
  expect(texts('li')).toEqual([
    'Request initiator chain',
    ...['top', 'middle', 'below', 'lowest'].map(id => `https://api.example/${id}`),
  ]);
  expect(texts('.request-initiator-view-request')).toEqual([middle.url()]);
  show(new RequestInitiatorView(sibling));
  // The heading, top and sibling itself: 1 + 2 items.
  expect(texts('li')).toHaveLength(3);
  // Has no initiator URL and led to nothing, so there is no chain to draw.
  show(new RequestInitiatorView(request('alone')));
  expect(texts('.empty-state-header')).toEqual(['No initiator data']);
});

// ---- Cookies

const cookie = (name: string, value = 'x'): Protocol.Network.Cookie => ({
  name,
  value,
  domain: 'api.example',
  path: '/',
  expires: -1,
  size: 2,
  httpOnly: false,
  secure: false,
  session: true,
  priority: 'Medium',
  sourceScheme: 'Secure',
  sourcePort: 443,
});

/**
 * Retries until the names match, since the rows of the grid may appear some time after the view is
 * shown or changed.
 */
const expectCookies = (names: string[]) => vi.waitFor(() => expect(texts('td.name-column')).toEqual(names));

it('lists the cookies that were sent, and on demand those that were held back', async () => {
  const held = request('a');
  show(new RequestCookiesView(held));
  expect(texts('.empty-state-header')).toEqual(['This request has no cookies.']);
  // Arrives while the view is already open, so this also checks that the view updates itself. The
  // only cookie is a blocked one, hence the message that none were sent.
  shown.peer.emit('Network.requestWillBeSentExtraInfo', {
    requestId: 'a',
    associatedCookies: [{cookie: cookie('secret'), blockedReasons: ['SecureOnly'], exemptionReason: 'None'}],
    headers: {},
    connectTiming: {requestTime: 100},
    siteHasCookieInOtherPartition: true,
  });
  expect(texts('.empty-state-header')).toEqual([]);
  expect(texts('.cookies-panel-item')).toEqual([
    'No request cookies were sent.',
    'This site has cookies in another partition, that were not sent with this request. Learn more',
  ]);
  // Ticking the box brings the blocked cookie into the grid, and the message gives way to it.
  await userEvent.click(elements('dt-checkbox')[0]);
  await expectCookies(['secret']);
  expect(texts('.cookies-panel-item')).not.toContain('No request cookies were sent.');
});

it('lists the cookies of the response, and apart from them the lines that were none', async () => {
  // 4 + 5000 = 5004 characters, reported below as over the size limit.
  const tooLong = `big=${'x'.repeat(5000)}`;
  const answered = request('a');
  // Three lines come in: a is accepted, b is blocked but still parsed to a cookie, and the long
  // one has no cookie object. The first two belong in the grid, the last among the malformed
  // lines.
  shown.peer.emit('Network.responseReceivedExtraInfo', {
    requestId: 'a',
    blockedCookies: [
      {cookieLine: 'b=2; Secure', cookie: cookie('b'), blockedReasons: ['SecureOnly']},
      {cookieLine: tooLong, blockedReasons: ['NameValuePairExceedsMaxSize']},
    ],
    headers: {'set-cookie': `a=1\nb=2; Secure\n${tooLong}`},
    resourceIPAddressSpace: 'Public',
    statusCode: 200,
  });
  receiveResponse(shown.peer, 'a', {});
  finishRequest(shown.peer, 'a');
  show(new RequestCookiesView(answered));
  await expectCookies(['a', 'b']);
  expect(texts('.request-cookies-title')).toEqual(['Response Cookies', 'Malformed Response Cookies']);
  const [line] = elements('.cookie-line');
  expect([line.textContent, line.title]).toEqual([tooLong, expect.stringContaining('too large')]);
});

// ---- Signed exchanges

it('tells which field of a signed exchange is wrong', () => {
  startRequest(shown.peer, 'a');
  const signed = shown.log.requestsForId('a')[0];
  const signature = {
    label: 'first',
    signature: '00ff',
    integrity: 'digest',
    validityUrl: 'https://a.test/valid',
    date: 0,
    expires: 86_400,
  };
  // Both signatures have the same dates, but the error names index 1, so just the two date fields
  // of the second may be marked. The expiry of 86,400 seconds is one day after the start of 1970.
  signed.setSignedExchangeInfo({
    outerResponse: {} as Protocol.Network.Response,
    hasExtraInfo: false,
    header: {
      requestUrl: 'https://a.test/',
      responseCode: 200,
      responseHeaders: {'x-a': '1'},
      headerIntegrity: 'hash',
      signatures: [signature, {...signature, label: 'second'}],
    },
    errors: [{message: 'Expired', signatureIndex: 1, errorField: 'signatureTimestamps'}],
  });
  show(new SignedExchangeInfoView(signed));
  expect(texts('.error-log')).toEqual(['Expired']);
  expect(texts('.error-field')).toEqual([
    'Date: Thu, 01 Jan 1970 00:00:00 GMT',
    'Expires: Fri, 02 Jan 1970 00:00:00 GMT',
  ]);
  // One entry for each signature: the hex text is split into pairs, each followed by a space.
  expect(texts('.hex-data')).toEqual(['00 ff ', '00 ff ']);
  expect(texts('li').slice(2, 8)).toEqual([
    'Signed HTTP exchangeLearn\u00a0more',
    'Request URL: https://a.test/',
    'Response code: 200',
    'Header integrity hash: hash',
    'Response headers: ',
    'x-a: 1',
  ]);
});
