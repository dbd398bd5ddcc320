/*
 * Checks in a real browser what the payload view displays, copies and offers in its context menus.
 * Each test calls show() to put a view for a made-up request on the page, then compares the
 * visible rows as plain strings, in which a bar separates the text parts. The current view is held
 * in one variable, so that the next show() or the cleanup can detach it.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {deepElements} from '#testing/appearance.ts';
import {rightClick} from '#testing/menus.ts';
import {setUpPage} from '#testing/page.ts';
import {RequestPayloadView} from './RequestPayloadView.ts';

let view: RequestPayloadView | undefined;

beforeEach(() => setUpPage());
afterEach(() => {
  view?.detach();
  // Undoes the spies on copyText, so that calls recorded in one test don't reach the next.
  vi.restoreAllMocks();
});

const FORM = 'application/x-www-form-urlencoded';

async function show(url: string, contentType?: string, postData?: string): Promise<void> {
  const request = NetworkRequest.createWithoutBackendRequest('1', url, '', null);
  if (contentType) {
    request.setRequestHeaders([{name: 'content-type', value: contentType}]);
  }
  // The flag depends on undefined and not on the length, so an empty string would still count as a
  // body.
  request.setRequestFormData(postData !== undefined, postData ?? null);
  view?.detach();
  view = new RequestPayloadView(request);
  view.markAsRoot();
  view.show(document.body);
  // The form data is read asynchronously; without waiting, the rows for the body might be missing.
  await view.refreshFormData();
}

const elements = (selector: string) =>
  [...deepElements(view!.element)].filter((element): element is HTMLElement => element.matches(selector));
/** The visible rows. */
const rows = () => elements('li').filter(row => row.checkVisibility());
/** Their texts, with lines between the parts. */
const texts = () =>
  rows().map(row =>
    [row, ...row.querySelectorAll('*')]
      .filter(element => element.checkVisibility())
      .flatMap(element => [...element.childNodes].filter(node => node instanceof Text))
      .map(({data}) => data.replaceAll('\u00a0', ' '))
      .join('|'),
  );
/**
 * Takes the last match, because the query and the body can both have a button with the same text.
 * The body comes second and is the one clicked.
 */
const click = (text: string) =>
  userEvent.click(
    elements('.payload-toggle, .request-payload-show-more-button').findLast(button => button.textContent === text)!,
  );

it('shows parameters as they were meant, as they were sent, and as one text', async () => {
  await show('https://a.test/?q=x+y%20z&=7&bad=%E0%A4%A&none', FORM, 'user=%E6%9D%8E');
  const [header, ...parameters] = [
    'Query String Parameters|View source|View URL-encoded',
    'q|x y z',
    '(empty)',
    'bad|(unable to decode value)',
    'none',
  ];
  expect(texts()).toEqual([header, ...parameters, 'Form Data|View source|View URL-encoded', 'user|李']);

  // One click on the body's button switches the query parameters too, as the rows below show.
  await click('View URL-encoded');
  expect(texts()).toEqual([
    'Query String Parameters|View source|View decoded',
    'q|x+y%20z',
    '(empty)',
    'bad|%E0%A4%A',
    'none',
    'Form Data|View source|View decoded',
    'user|%E6%9D%8E',
  ]);
  const copied = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockResolvedValue();
  // Row 0 is the header, so rows 1 and 3 are 'q' and 'bad'. Copying decodes %20 but keeps the plus
  // sign, and a value that can't be decoded is copied as it was sent.
  rightClick(rows()[1]).choose('Copy value');
  rightClick(rows()[3]).choose('Copy value');
  expect(copied.mock.calls).toEqual([['x+y z'], ['%E0%A4%A']]);

  const menu = rightClick(rows()[5]);
  expect(menu.labels).toEqual(['View source', 'View decoded']);
  menu.choose('View source');
  expect(texts().slice(5)).toEqual(['Form Data|View parsed', 'user=%E6%9D%8E']);
  expect(rightClick(rows()[5]).labels).toEqual(['View parsed']);
});

it('takes parameters as they stand beside another kind of body', async () => {
  await show('https://a.test/?a=%41', 'application/json', '{"list": [1, 2]}');
  // The JSON tree may appear after show() has returned, so the test waits for all five rows.
  await vi.waitFor(() => expect(texts()).toHaveLength(5));
  expect(texts()).toEqual([
    'Query String Parameters|View source|View decoded',
    'a|%41',
    'Request Payload|View source',
    '{list: [1, 2]}',
    'list|: |[1, 2]',
  ]);
  await click('View source');
  expect(texts().slice(2)).toEqual(['Request Payload|View parsed', '{"list": [1, 2]}']);
});

it('shows the start of a long text until more is asked for, and copies all of it', async () => {
  const text = 'word '.repeat(1000);
  await show('https://a.test/', 'text/plain', text);
  // The text has 5000 characters, of which 3000 are shown at first.
  expect(texts()[1]).toBe(`${text.slice(0, 3000)}|Show more`);
  const copied = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockResolvedValue();
  rightClick(rows()[1]).choose('Copy');
  expect(copied).toHaveBeenCalledWith(text.trim());
  await click('Show more');
  expect(texts()[1]).toBe(text.trim());
});

it('remembers for all requests which parts are open', async () => {
  await show('https://a.test/?a=1&b=2');
  await userEvent.click(elements('.payload-title')[0]);
  expect(texts()).toEqual(['Query String Parameters| (2)']);
  expect(rightClick(rows()[0]).labels).toEqual([]);
  // This creates a new view for another request, so the closed state can't come from the old view.
  await show('https://a.test/?c=1');
  expect(texts()).toEqual(['Query String Parameters| (1)']);
});
