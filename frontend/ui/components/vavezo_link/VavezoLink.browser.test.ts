import {expect, it, vi} from 'vitest';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {createTarget} from '#testing/targets.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {VavezoLink} from './VavezoLink.ts';

async function show(href: string): Promise<HTMLAnchorElement> {
  const link = new VavezoLink();
  link.href = href;
  document.body.replaceChildren(link);
  await RenderCoordinator.done({waitForWork: true});
  return link.shadowRoot!.querySelector('a')!;
}

it('takes pages of the browser only', () => {
  expect(() => (new VavezoLink().href = 'https://a.test/')).toThrow("VavezoLink href needs to start with 'vavezo://'");
});

it('asks the inspected browser for the page, and the host if that refuses', async () => {
  const open = vi.spyOn(InspectorFrontendHostInstance, 'openInNewTab').mockImplementation(() => {});
  const {peer} = createTarget();
  peer.on('Target.createTarget', () => {
    throw new Error('Not allowed');
  });
  const anchor = await show('vavezo://flags/?a=b');
  expect(anchor.getAttribute('jslog')).toBe('Link; context: vavezo-flags; track: click');
  const click = new MouseEvent('click', {bubbles: true, cancelable: true});
  anchor.dispatchEvent(click);
  expect(click.defaultPrevented).toBe(true);
  expect(peer.sent('Target.createTarget')).toEqual([{url: 'vavezo://flags/?a=b'}]);
  await expect.poll(() => open.mock.calls).toEqual([['vavezo://flags/?a=b']]);
});
