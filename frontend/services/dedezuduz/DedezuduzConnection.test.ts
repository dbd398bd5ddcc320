/*
 * Runs the automation connection against a real browser, once attached to a page and once to the
 * tab around it. It follows the whole life of a connection: finding the main page, reaching a
 * frame of another origin, attaching to a popup, and disconnecting while a command is open. The
 * inspector's own target stays attached throughout and must still answer at the end.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ChildTargetManager} from '#core/sdk/target/ChildTargetManager.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {attach, openSite} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {DedezuduzConnectionHelper} from './DedezuduzConnection.ts';
import type {Page} from './Page.ts';

/**
 * The frame comes from another origin so that it gets a session of its own and shows up in
 * remoteFrames. The popup opens on a click only.
 */
const site = {
  'index.html': `<title>Shop</title>
    <iframe src="{{otherOrigin}}/frame.html"></iframe>
    <script>onclick = () => open('popup.html')</script>`,
  'frame.html': '<title>Basket</title><p>Empty</p>',
  'popup.html': '<title>Help</title>',
};

beforeEach(() => {
  createSettings();
  registerModels();
  ChildTargetManager.install();
});

/**
 * Opens a second connection beside the target's own, so that disconnecting it can be told apart
 * from losing the target.
 */
async function connect(target: Target) {
  const children = target.model(ChildTargetManager) as ChildTargetManager;
  const {connection} = await children.createParallelConnection(() => {});
  return DedezuduzConnectionHelper.connectDedezuduzToConnectionViaTab({
    connection,
    rootTargetId: await children.getParentTargetId(),
    isPageTargetCallback: ({type}) => type === 'page',
  });
}

const titleOf = async ({session}: Pick<Page, 'session'>) =>
  (await session.send('Runtime.evaluate', {expression: 'document.title'})).result.value;

test.each([
  ['page', Type.FRAME],
  ['tab', Type.TAB],
])('drives a page over its %s, with its remote frames and popups', async (kind, type) => {
  const real = await openSite(site);
  const {host} = new URL(real.address);
  const listed = await (await fetch(`http://${host}/json/list${kind === 'tab' ? '?for_tab' : ''}`)).json();
  const {webSocketDebuggerUrl} = listed.find(({url}: {url: string}) => url === `${real.origin}/`);
  const target = attach(webSocketDebuggerUrl, type);

  const {page, browser} = await connect(target);
  expect([page.url(), await titleOf(page)]).toEqual([`${real.origin}/`, 'Shop']);
  // Frames attach after the main page was found, so their number may still be 0 here.
  await vi.waitUntil(() => page.remoteFrames.size);
  // sessions() puts the page's own session first, which makes index 1 the frame.
  expect(await titleOf({session: page.sessions()[1]})).toBe('Basket');

  await real.evaluate('void onclick()');
  const popup = await vi.waitUntil(() => browser.targets().find(({url}) => url.endsWith('popup.html')));
  expect(popup.openerId).toBe(page.targetId);
  // Discovery alone makes the popup known as a target; pageOf() attaches to it if that hasn't
  // happened yet.
  const popupPage = await browser.pageOf(popup.targetId);
  expect(popupPage && (await titleOf(popupPage))).toBe('Help');

  // This promise never settles in the page, so only the disconnection can end the command.
  const pending = page.session.send('Runtime.evaluate', {expression: 'new Promise(() => {})', awaitPromise: true});
  browser.disconnect();
  await expect(pending).rejects.toThrow('The connection is closed');
  // A command sent after the end is refused too, without reaching the wire.
  await expect(titleOf(page)).rejects.toThrow('The connection is closed');
  expect((await target.targetAgent().invoke_getTargetInfo({})).getError()).toBeUndefined();
});
