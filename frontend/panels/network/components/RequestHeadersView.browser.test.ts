/*
 * Runs the Headers tab in a browser page, with requests that are either built directly or fed
 * through a network manager and its `peer`. The tests pass a request to `show`, which mounts the
 * view and waits for its first rendering, and then read rows, categories and styles from the DOM.
 * Later changes can reach the view through the request's events, and `RenderCoordinator.done`
 * waits until they are drawn. `afterEach` takes the view off the page and ends the dark theme,
 * which would otherwise leak into the next test.
 */
import {afterEach, expect, it} from 'vitest';
import {userEvent} from 'vitest/browser';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {type NameValue, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {findFaults, findUnreachable} from '#testing/appearance.ts';
import {createNetworkManager, receiveResponse, startRequest} from '#testing/network.ts';
import {setDarkTheme, setUpPage} from '#testing/page.ts';
import {legacyWrapper} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {RequestHeadersView} from './RequestHeadersView.ts';

let root: VBox | undefined;

afterEach(() => {
  root?.detach();
  setDarkTheme(false);
});

/**
 * Mounts the view in a root widget that fills the page, so that scrolling and layout can be
 * measured. `setUpPage` runs here with the settings of the test, even if the test has already
 * called it.
 */
async function show(request: NetworkRequest, settings: Record<string, unknown> = {}): Promise<RequestHeadersView> {
  setUpPage(settings);
  const view = new RequestHeadersView(request);
  root = new VBox();
  root.element.style.cssText = 'position: absolute; inset: 0';
  root.markAsRoot();
  root.show(document.body);
  legacyWrapper(VBox, view).show(root.element);
  await view.render();
  return view;
}

const createRequest = (): NetworkRequest =>
  NetworkRequest.createWithoutBackendRequest('1', 'https://shop.example/cart', '', null);

/**
 * Splits at the first ': ' of a line, so 'Content-Type: text/plain' gives 'Content-Type' and
 * 'text/plain'. The order and repeated names are kept. A line without ': ' throws.
 */
const headers = (text: string): NameValue[] =>
  text.split('\n').map(line => {
    const [, name, value] = line.match(/(.+?): (.*)/)!;
    return {name, value};
  });

const category = (view: RequestHeadersView, section: string) => view.shadowRoot!.getElementById(section)!;
/**
 * The `details` element is in the shadow root of the category, while the rows that `rows` reads
 * are ordinary descendants of it.
 */
const details = (view: RequestHeadersView, section: string) =>
  category(view, section).shadowRoot!.querySelector('details')!;
const rows = (view: RequestHeadersView, section: string, selector = '.row') =>
  [...category(view, section).querySelectorAll(selector)].map(({textContent}) => textContent);

it('fills while the request is under way', async () => {
  setUpPage();
  const {manager, peer} = createNetworkManager();
  const headers = {'X-Device': 'Pixel 9', Accept: '*/*'};
  startRequest(peer, 'cart', {method: 'POST', headers, redirectHasExtraInfo: false});
  const request = (manager as NetworkManager).requestForId('cart')!;
  const view = await show(request);
  // Without a response the status code is 0, so the method and the status are left out.
  expect(rows(view, 'General')).toEqual(['Request URL: https://api.example/cart']);
  expect(rows(view, 'Response')).toEqual([]);
  expect(rows(view, 'Request')).toEqual(['accept: */*', 'x-device: Pixel 9']);
  expect(category(view, 'Request').querySelector('.provisional')?.textContent).toContain('Provisional headers are');

  // The empty status text makes the view fall back on the inferred 'Created', and the two cookies
  // joined by a line break become two rows.
  receiveResponse(peer, 'cart', {status: 201, statusText: '', headers: {'Set-Cookie': 'a=1\nb=2', Etag: '7'}});
  await RenderCoordinator.done();
  expect(rows(view, 'General').slice(1)).toEqual(['Request Method: POST', 'Status Code: 201 Created']);
  expect(rows(view, 'Response')).toEqual(['etag: 7', 'set-cookie: a=1', 'set-cookie: b=2']);
});

it('takes the headers that an app reports for those that it sent', async () => {
  setUpPage();
  const {manager, peer} = createNetworkManager();
  // Unlike the test above, this one leaves `redirectHasExtraInfo` out, and the reported headers
  // then count as sent, with no notice.
  startRequest(peer, 'cart', {headers: {Accept: '*/*'}});
  const view = await show((manager as NetworkManager).requestForId('cart')!);
  expect(rows(view, 'Request')).toEqual(['accept: */*']);
  expect(category(view, 'Request').querySelector('.provisional')).toBe(null);
});

// 304 is the exception among the codes from 300 to 399, which are otherwise yellow.
it.each([
  [101, 'green'],
  [304, 'green'],
  [301, 'yellow'],
  [404, 'red'],
])('the status %i is %s', async (statusCode, color) => {
  const request = createRequest();
  request.statusCode = statusCode;
  request.setFromDiskCache();
  const view = await show(request);
  const status = view.shadowRoot!.querySelector('.status')!;
  expect(status.classList).toContain(color);
  expect(status.textContent).toMatch(/^\d+ [\w ]+ \(from disk cache\)$/);
});

it('headers are copied together, and three clicks select a value', async () => {
  const request = createRequest();
  request.responseHeaders = headers('Content-Type: text/plain; charset=utf-8\nX-Request-Id: 8f1c');
  const view = await show(request);
  const [first, second] = category(view, 'Response').querySelectorAll('.row');
  const selection = getSelection()!;
  selection.setBaseAndExtent(first.firstChild!, 0, second, second.childNodes.length);
  // The selection can span both rows because no shadow root lies between them. Its text follows
  // the styles, hence 'Content-Type', whereas `textContent` in `rows` gives names in lower case.
  expect(selection.toString().trimEnd()).toBe('Content-Type: text/plain; charset=utf-8\nX-Request-Id: 8f1c');
  await userEvent.tripleClick(first.querySelector('.value')!);
  expect(selection.toString().trimEnd()).toBe('text/plain; charset=utf-8');
});

it('headers can be read as they were sent; a long text is cut until asked for', async () => {
  const request = createRequest();
  const view = await show(request);
  const checkbox = () => category(view, 'Response').shadowRoot!.querySelector('input');
  expect(checkbox()).toBeNull();
  // The start up to 'x-long: ' has 25 characters, so the text is exactly 3000 long and is still
  // shown whole. The line breaks added below are trimmed away and don't count.
  const text = `HTTP/1.1 200 OK\r\nx-long: ${'x'.repeat(2975)}`;
  request.responseHeadersText = `${text}\r\n\r\n`;
  request.responseHeaders = headers('x-long: x');
  await RenderCoordinator.done();
  await userEvent.click(checkbox()!);
  await RenderCoordinator.done();
  expect(details(view, 'Response').open, 'the choice does not fold the category').toBe(true);
  expect([text.length, ...rows(view, 'Response', '.raw-text')]).toEqual([3000, text]);

  // With 3001 characters the last one is cut, which leaves exactly `text` and brings up the
  // button.
  request.responseHeadersText = `${text}y`;
  await view.render();
  expect(rows(view, 'Response', '.raw-text')).toEqual([text]);
  await userEvent.click(category(view, 'Response').querySelector('rorezuvu-button')!);
  await RenderCoordinator.done();
  expect(rows(view, 'Response', '.raw-text')).toEqual([`${text}y`]);
  expect(category(view, 'Response').querySelector('rorezuvu-button')).toBeNull();
});

it('a revealed header is in view and marked, and its category can be closed again', async () => {
  const request = createRequest();
  // 500 headers with values of 300 characters put X-400 far outside the visible part.
  request.responseHeaders = Array.from({length: 500}, (_, index) => ({name: `X-${index}`, value: 'long '.repeat(60)}));
  const view = await show(request, {'request-info-response-headers-category-expanded': false});
  expect(details(view, 'Response').open).toBe(false);
  view.revealHeader('Response', 'X-400');
  await RenderCoordinator.done();
  const highlight = category(view, 'Response').querySelector('.highlight')!;
  expect(highlight.textContent).toContain('x-400: ');
  await expect.poll(() => isInView(highlight, view)).toBe(true);

  const summary = category(view, 'Response').shadowRoot!.querySelector('summary')!;
  summary.focus();
  // Closes the category from the keyboard. The rendering caused by the new address must not open
  // it again, while another reveal must.
  await userEvent.keyboard('{ArrowLeft}');
  request.setRemoteAddress('127.0.0.1', 80);
  await RenderCoordinator.done();
  expect(details(view, 'Response').open).toBe(false);
  view.revealHeader('Response', 'X-400');
  await RenderCoordinator.done();
  expect(details(view, 'Response').open).toBe(true);

  view.revealHeader('General', 'remote address');
  await RenderCoordinator.done();
  expect(rows(view, 'General', '.highlight')).toEqual(['Remote Address: 127.0.0.1:80']);
});

function isInView(element: Element, container: Element): boolean {
  // The contents of a closed category have no height, hence the first check. The box must then lie
  // wholly between the top and the bottom of the container.
  const box = element.getBoundingClientRect();
  const frame = container.getBoundingClientRect();
  return box.height > 0 && box.top >= frame.top && box.bottom <= frame.bottom;
}

// A case has the reason for blocking, an extra header, the expected rows and the number of code
// examples. If the required header is there with an unsuitable value, its row is kept; if it is
// missing, a 'not-set' row appears at its alphabetical place, as between 'b' and 'd'. 'inspector'
// brings no explanation.
it.each<[Protocol.Network.BlockedReason, string, string[], number]>([
  ['corp-not-same-origin', 'Cross-Origin-Resource-Policy: x', ['a: 1', 'cross-origin-resource-policy: x', 'd: 2'], 2],
  ['corp-not-same-site', 'B: 3', ['a: 1', 'b: 3', 'not-set cross-origin-resource-policy: ', 'd: 2'], 1],
  [
    'coep-frame-resource-needs-coep-header',
    'Z: 3',
    ['a: 1', 'not-set cross-origin-embedder-policy: ', 'd: 2', 'z: 3'],
    1,
  ],
  ['inspector', 'B: 3', ['a: 1', 'b: 3', 'd: 2'], 0],
])(
  'a response blocked for "%s" that has "%s" tells what it should have',
  async (reason, header, expected, examples) => {
    const request = createRequest();
    request.setBlockedReason(reason);
    request.responseHeaders = headers(`D: 2\nA: 1\n${header}`);
    const view = await show(request);
    expect(rows(view, 'Response')).toEqual(expected);
    expect(rows(view, 'Response', '.call-to-action code')).toHaveLength(examples);
  },
);

it('shows which cookies were refused, and which headers are not those of the server', async () => {
  const request = createRequest();
  // The headers as the server sent them, with which those assigned below are compared. The two
  // 'Vary' headers count as equal to 'vary: a, b', and the tab in the cookie line doesn't keep the
  // warning from its row.
  request.addExtraResponseInfo({
    blockedResponseCookies: [{cookieLine: 'a=1;\tSecure', cookie: null, blockedReasons: ['SecureOnly', 'SyntaxError']}],
    responseHeaders: headers('Set-Cookie: a=1; Secure\nSet-Cookie: b=2\nVary: a\nVary: b\nEtag: 7'),
    resourceIPAddressSpace: 'Public',
  });
  request.responseHeaders = headers('set-cookie: a=1; Secure\nset-cookie: b=3\nvary: a, b\netag: 8\nx-new: 1');
  const view = await show(request);
  expect(rows(view, 'Response', '.overridden')).toEqual(['etag: 8', 'set-cookie: b=3', 'x-new: 1']);
  const warnings = category(view, 'Response').querySelectorAll<HTMLElement>('.warning');
  expect([...warnings].map(({title}) => title.split('\n').length)).toEqual([2]);
});

it.each([
  [false, 900],
  [true, 300],
])('dark: %s, %i px wide: everything can be read and reached', async (dark, width) => {
  const request = createRequest();
  request.statusCode = 200;
  request.setFromMemoryCache();
  request.setBlockedReason('corp-not-same-site');
  request.responseHeadersText = 'HTTP/1.1 200 OK';
  request.responseHeaders = headers(
    'cross-origin-resource-policy: same-origin\naccess-control-allow-credentials: true',
  );
  // A value of 500 characters without a space has to fit into a width of 300 px as well.
  request.setRequestHeaders(headers(`authorization: ${'x'.repeat(500)}`));
  setDarkTheme(dark);
  const view = await show(request);
  root!.element.style.width = `${width}px`;
  // Newly visible content is laid out in the next frame.
  await new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  expect(findFaults(view)).toEqual([]);
  expect(findUnreachable(view)).toEqual([]);
});
