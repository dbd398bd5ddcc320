import {beforeEach, expect, it, vi} from 'vitest';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {RequestResolver} from '#models/logs/RequestResolver.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {extractShortPath, RequestLinkIcon, type RequestLinkIconData} from './RequestLinkIcon.ts';

const url = 'https://api.shop.test/v2/cart?full=1';
const request = NetworkRequest.createWithoutBackendRequest('1', url, 'https://api.shop.test/', null);

beforeEach(() => document.body.replaceChildren());

/**
 * Setting the data only schedules a drawing, so the shadow root may be read only after the
 * coordinator has finished its queued work.
 */
async function show(data: RequestLinkIconData): Promise<RequestLinkIcon> {
  const icon = new RequestLinkIcon();
  icon.data = data;
  document.body.append(icon);
  await RenderCoordinator.done({waitForWork: true});
  return icon;
}

const buttonOf = ({shadowRoot}: RequestLinkIcon): HTMLButtonElement | null => shadowRoot!.querySelector('button');

it.each([
  ['https://a.test/b/c.js', 'c.js'],
  ['https://a.test/b/', 'b/'],
  ['', ''],
])('shortens "%s" to "%s"', (long, short) => {
  expect(extractShortPath(long)).toBe(short);
});

// The columns are the data, the visible text and the aria-label. The label is null both when there
// is no span and when a given text replaces the shortened URL.
it.each<[string, RequestLinkIconData, string, string | null]>([
  ['an icon alone', {request}, '', null],
  ['the shortened URL', {request, displayURL: true}, 'cart?full=1', 'Shortened URL'],
  ['the text it was given', {request, displayURL: true, urlToDisplay: 'Cart'}, 'Cart', null],
  ['a URL without a request', {affectedRequest: {url}, displayURL: true}, 'cart?full=1', 'Shortened URL'],
])('shows %s', async (_title, data, text, label) => {
  const icon = await show(data);
  const span = icon.shadowRoot!.querySelector('span');
  expect([icon.shadowRoot!.textContent!.trim(), span?.getAttribute('aria-label') ?? null]).toEqual([text, label]);
  // Without a span the fallback is the URL itself, so this checks the title only where a URL is
  // drawn.
  expect(span?.title ?? url).toBe(url);
  expect(buttonOf(icon) !== null).toBe(Boolean(data.request));
});

it('leads to the request, once it is known', async () => {
  const {promise, resolve} = Promise.withResolvers<NetworkRequest>();
  const revealOverride = vi.fn(async () => {});
  const requestResolver = {waitFor: () => promise} as unknown as RequestResolver;
  const icon = await show({affectedRequest: {requestId: '1'}, requestResolver, revealOverride});
  buttonOf(icon)!.click();
  // The button is there while the request is pending, but it has no link class and a click on it
  // reveals nothing.
  expect([buttonOf(icon)!.className, revealOverride.mock.calls]).toEqual(['', []]);
  resolve(request);
  await expect.poll(() => buttonOf(icon)!.className).toBe('link');
  buttonOf(icon)!.click();
  expect(revealOverride.mock.calls).toMatchObject([[{request, tab: 'headers-component'}]]);
});

it('does not take a late request for that of newer data', async () => {
  const {promise, resolve} = Promise.withResolvers<NetworkRequest>();
  const icon = await show({
    affectedRequest: {requestId: '1'},
    requestResolver: {waitFor: () => promise} as unknown as RequestResolver,
  });
  icon.data = {affectedRequest: {url}, displayURL: true};
  resolve(request);
  // The icon began to wait for this promise earlier than the test, so its continuation has run by
  // now and any drawing it asked for is queued for the next line to await.
  await promise;
  await RenderCoordinator.done();
  expect(buttonOf(icon)).toBeNull();
});

it('insists on a resolver for a request that is known by its id', () => {
  // The setter throws synchronously, so the element needs neither a page nor a drawing.
  expect(() => (new RequestLinkIcon().data = {affectedRequest: {requestId: '1'}})).toThrow('`RequestResolver`');
});

it('leaves clicks that are not for it alone', async () => {
  const revealOverride = vi.fn(async () => {});
  const heard = vi.fn();
  const additionalOnClickAction = vi.fn();
  document.body.addEventListener('click', heard);
  const highlightHeader = {section: 'Response', name: 'etag'} as const;
  const icon = await show({request, highlightHeader, revealOverride, additionalOnClickAction});
  const click = (button: number): boolean =>
    buttonOf(icon)!.dispatchEvent(new MouseEvent('click', {button, bubbles: true, composed: true, cancelable: true}));
  // A click of another button than the main one passes through to the body and reveals nothing.
  click(1);
  expect([heard.mock.calls.length, revealOverride.mock.calls.length]).toEqual([1, 0]);
  // The icon stops the event but does not cancel it, so dispatchEvent returns true while the count
  // of the body's listener stays at 1.
  expect(click(0)).toBe(true);
  expect([heard.mock.calls.length, additionalOnClickAction.mock.calls.length]).toEqual([1, 1]);
  expect(revealOverride.mock.calls).toMatchObject([[{header: {section: 'Response', header: {name: 'etag'}}}]]);
  // This data names no override, so the first one stays in force. The request has no preflight
  // request to lead to, hence the count of calls stays at one.
  icon.data = {request, linkToPreflight: true};
  await RenderCoordinator.done({waitForWork: true});
  click(0);
  expect(revealOverride).toHaveBeenCalledOnce();
});
