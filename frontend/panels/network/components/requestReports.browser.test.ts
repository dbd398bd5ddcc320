/*
 * Renders three network components and checks the text in their shadow roots. Two of them get a
 * request that is created without a backend and filled through its setters. The coverage notice
 * needs no request and is driven by clicks.
 */
import {beforeEach, expect, test} from 'vitest';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {setUpPage} from '#testing/page.ts';
import {NetworkEventCoverageInfobar} from './NetworkEventCoverageInfobar.ts';
import {RequestTrustTokensView} from './RequestTrustTokensView.ts';
import {WebBundleInfoView} from './WebBundleInfoView.ts';

beforeEach(() => setUpPage());

const createRequest = () =>
  NetworkRequest.createWithoutBackendRequest('1', 'https://a.test/all.wbn' as never, '' as never, null);

test('the token report follows the result of its request', async () => {
  const request = createRequest();
  request.setTrustTokenParams({operation: 'Issuance', refreshPolicy: 'UseCached'});
  const view = new RequestTrustTokensView(request);
  const lines = () =>
    [...view.shadowRoot!.querySelectorAll('rorezuvu-report-value')].map(value =>
      value.textContent.replace(/\s+/g, ' ').trim(),
    );
  // The view isn't attached to the document, so the test calls `wasShown` itself.
  view.wasShown();
  await view.render();
  expect(lines()).toEqual(['Issuance']);
  request.setTrustTokenOperationDoneEvent({
    requestId: '1' as never,
    type: 'Issuance',
    status: 'AlreadyExists',
    issuedTokenCount: 0,
  });
  // Nothing is awaited after the event, so the view must have updated by the time the setter
  // returns.
  expect(lines()).toEqual(['Issuance', 'Success The operations result was served from cache.', '0']);
});

test('a web bundle lists its resources', async () => {
  const request = createRequest();
  request.setWebBundleInfo({resourceUrls: ['https://a.test/a.css' as never]});
  const view = document.body.appendChild(new WebBundleInfoView(request));
  view.style.height = '200px';
  await view.render();
  const grid = view.shadowRoot!.querySelector('rorezuvu-data-grid')!;
  // The cells are in the grid's own shadow root and may appear after `render` has resolved, hence
  // the polling.
  await expect
    .poll(() => grid.shadowRoot!.querySelector('td rorezuvu-icon')?.closest('td')?.textContent)
    .toContain('a.css');
  view.remove();
});

test('a dismissed coverage notice stays away', () => {
  const show = () => document.body.appendChild(new NetworkEventCoverageInfobar()).shadowRoot!;
  const notice = show();
  notice.querySelector('header')!.click();
  expect(notice.textContent).toContain('fetch()');
  notice.querySelector<HTMLElement>('rorezuvu-button')!.click();
  // The second notice is a new element, so its empty text shows that the dismissal outlives the
  // clicked one.
  expect([notice.textContent, show().textContent]).toEqual(['', '']);
});
