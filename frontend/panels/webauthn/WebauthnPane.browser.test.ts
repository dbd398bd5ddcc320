import {expect, onTestFinished, test} from 'vitest';
import {page} from 'vitest/browser';
import {Settings} from '#core/common/settings/Settings.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ProtocolFailure, type ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import type {SavedAuthenticator} from './authenticatorOptions.ts';
import {WebauthnPaneImpl} from './WebauthnPane.ts';

const saved = (): SavedAuthenticator[] => Settings.instance().createSetting('webauthn-authenticators', []).get();
const sections = () => page.getByRole('heading', {name: /^Authenticator/}).elements().length;

async function showPane(): Promise<ProtocolPeer> {
  setUpPage();
  registerModels();
  const {peer} = createTarget();
  let lastId = 0;
  peer.on('WebAuthn.addVirtualAuthenticator', () => ({authenticatorId: `id-${++lastId}`}));
  const pane = new WebauthnPaneImpl();
  pane.markAsRoot();
  pane.show(document.body);
  onTestFinished(() => pane.detach());
  await page.getByText('Enable virtual authenticator environment').click();
  return peer;
}

const add = () => page.getByRole('button', {name: 'Add authenticator'}).click();

test('at most one authenticator is active', async () => {
  const peer = await showPane();
  await add();
  await add();
  await expect.poll(() => saved().map(({active}) => active)).toEqual([false, true]);
  await page.getByRole('button', {name: 'Remove'}).last().click();
  await expect.poll(() => saved()).toMatchObject([{authenticatorId: 'id-1', active: true}]);
  expect(peer.sent('WebAuthn.setAutomaticPresenceSimulation')).toEqual([
    {authenticatorId: 'id-1', enabled: false},
    {authenticatorId: 'id-1', enabled: true},
  ]);

  // They are made anew each time.
  const toggle = page.getByText('Enable virtual authenticator environment');
  await toggle.click();
  await page.getByText('No authenticator set up').click();
  await toggle.click();
  await expect.poll(() => saved()).toMatchObject([{authenticatorId: 'id-3', active: true, transport: 'usb'}]);
});

test('when one is removed while it is still being added, the one before is active again', async () => {
  const peer = await showPane();
  await add();
  await expect.poll(() => saved().length).toBe(1);
  const answer = Promise.withResolvers<object>();
  peer.on('WebAuthn.setAutomaticPresenceSimulation', () => answer.promise);
  await add();
  await expect.poll(sections).toBe(2);
  await page.getByRole('button', {name: 'Remove'}).last().click();
  answer.resolve({});
  await expect.poll(() => saved()).toMatchObject([{authenticatorId: 'id-1', active: true}]);
});

test('a new authenticator is scrolled to below the toolbar', async () => {
  await showPane();
  const root = page.getByText('New authenticator').element().getRootNode() as ShadowRoot;
  const pane = root.host as HTMLElement;
  pane.style.cssText = 'flex: none; height: 250px';
  await add();
  await expect.poll(sections).toBe(1);
  await add();
  const toolbarEnd = () => root.querySelector('.webauthn-toolbar-container')!.getBoundingClientRect().bottom;
  const top = () =>
    page
      .getByRole('heading', {name: /^Authenticator/})
      .elements()
      .at(-1)!
      .getBoundingClientRect().top;
  await expect.poll(sections).toBe(2);
  await expect.poll(() => top() - toolbarEnd()).toBeLessThan(30);
  // The scrolling is animated.
  for (let last = Infinity; last !== top(); await new Promise(resolve => setTimeout(resolve, 100))) {
    last = top();
  }
  expect(top()).toBeGreaterThanOrEqual(toolbarEnd());
});

test('a refused authenticator is reported, leaves no section, and what was stored stays', async () => {
  const peer = await showPane();
  await add();
  await expect.poll(() => saved().length).toBe(1);
  peer.on('WebAuthn.addVirtualAuthenticator', () => {
    throw new ProtocolFailure('no');
  });
  const pane = (page.getByText('New authenticator').element().getRootNode() as ShadowRoot).host as HTMLElement;
  pane.style.cssText = 'flex: none; height: 250px';
  await add();
  const message = page.getByText('The browser did not create the authenticator.');
  await expect.element(message).toBeInTheDocument();
  // It is the last line of a pane that scrolls.
  expect(message.element().getBoundingClientRect().bottom).toBeLessThanOrEqual(pane.getBoundingClientRect().bottom);
  expect([saved().length, sections()]).toEqual([1, 1]);
});
