/*
 * Runs the link against two kinds of target. One test clicks it on a page of a real browser and
 * looks for the page that this opens, and the other answers protocol calls through a fake peer
 * that refuses. Both get the rendered anchor from `show`, and since the click handler doesn't wait
 * for the opening, they poll for its outcome.
 */
import {expect, it, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {VavezoLink} from './VavezoLink.ts';

async function show(href: string): Promise<HTMLAnchorElement> {
  const link = new VavezoLink();
  link.href = href;
  document.body.replaceChildren(link);
  // The anchor exists only after the scheduled render, so querying the shadow root earlier would
  // find nothing.
  await RenderCoordinator.done({waitForWork: true});
  return link.shadowRoot!.querySelector('a')!;
}

it('takes pages of the browser only', () => {
  expect(() => (new VavezoLink().href = 'https://a.test/')).toThrow("VavezoLink href needs to start with 'vavezo://'");
});

it('opens a page that the inspected browser knows', async () => {
  createSettings();
  registerModels();
  const {page} = await attachToPage({'index.html': ''});
  // The filter leaves out the scheme, so a page counts under whatever scheme the browser lists it.
  const pages = async (): Promise<Protocol.Target.TargetInfo[]> =>
    (await page.send('Target.getTargets')).targetInfos.filter(({url}: Protocol.Target.TargetInfo) =>
      url.includes('://flags/'),
    );
  (await show('vavezo://flags/#a')).click();
  // For a scheme that it doesn't know, the browser shows an empty page without a title.
  await expect.poll(async () => (await pages())[0]?.title).toMatch(/^[^:]+$/);
  // The opened page is a target of its own and would outlive the test.
  await page.send('Target.closeTarget', {targetId: (await pages())[0].targetId});
});

it('where the browser refuses, the user gets the address', async () => {
  const {peer} = createTarget();
  peer.on('Browser.getVersion', {userAgent: 'Mozilla/5.0 (X11) AppleWebKit/537.36 (KHTML, like Gecko) Surfer/9.1'});
  peer.on('Target.createTarget', () => {
    throw new Error('Not allowed');
  });
  const error = vi.spyOn(Console.instance(), 'error').mockImplementation(() => {});
  const anchor = await show('vavezo://flags/?a=b');
  // The query `?a=b` is missing from the logging context but stays in the address shown to the
  // user.
  expect(anchor.getAttribute('jslog')).toBe('Link; context: vavezo-flags; track: click');
  // Without `cancelable`, `preventDefault` would have no effect and `defaultPrevented` would stay
  // false.
  const click = new MouseEvent('click', {bubbles: true, cancelable: true});
  anchor.dispatchEvent(click);
  expect(click.defaultPrevented).toBe(true);
  await expect
    .poll(() => error.mock.calls)
    .toEqual([['The browser opens this page only from its address bar: surfer://flags/?a=b']]);
});
