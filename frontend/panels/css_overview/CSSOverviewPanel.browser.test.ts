/*
 * Drives the real CSS overview panel in a browser page against a fake protocol peer. Each test
 * calls showPanel, which holds the snapshot answer back, so the test decides what happens while a
 * capture is still running. The tests then look at what the user would see: the start button, the
 * failure text or the report heading.
 */
import {expect, onTestFinished, test} from 'vitest';
import {page} from 'vitest/browser';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ProtocolFailure} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {CSSOverviewPanel} from './CSSOverviewPanel.ts';

function showPanel() {
  setUpPage();
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  registerModels();
  const {peer, target} = createTarget();
  const snapshot = withResolvers<object>();
  // The answer stays pending until a test resolves the snapshot, which keeps the panel in its
  // processing state for as long as the test needs.
  peer.on('DOMSnapshot.captureSnapshot', () => snapshot.promise);
  const panel = new CSSOverviewPanel();
  panel.markAsRoot();
  panel.element.style.height = '600px';
  panel.show(document.body);
  onTestFinished(() => panel.detach());
  return {peer, target, snapshot, capture: page.getByRole('button', {name: 'Capture overview'})};
}

test('a cancelled or failed capture leads back to the start', async () => {
  const {peer, snapshot, capture} = showPanel();
  await capture.click();
  await page.getByRole('button', {name: 'Cancel'}).click();
  // The answer comes only after the cancel, so this checks that a late result does not open the
  // report.
  snapshot.resolve({documents: [], strings: []});
  // Without this wait the check below could pass simply because the answer had not been handled
  // yet.
  await peer.settled();
  expect(page.getByText('Overview summary').query()).toBeNull();

  peer.on('DOMSnapshot.captureSnapshot', () => {
    throw new ProtocolFailure('The page is gone');
  });
  await capture.click();
  // The click doubles as an assertion, because it waits for the text and fails if it does not
  // appear.
  await page.getByText('The overview could not be captured: The page is gone').click();

  peer.on('DOMSnapshot.captureSnapshot', {documents: [], strings: []});
  await capture.click();
  await page.getByRole('heading', {name: 'Overview summary'}).click();
});

test('a capture goes on when the page tells its address, and ends when it has another', async () => {
  const {peer, target, snapshot, capture} = showPanel();
  await capture.click();
  target.setInspectedURL('https://shop.test/');
  snapshot.resolve({documents: [], strings: []});
  await page.getByRole('heading', {name: 'Overview summary'}).click();

  // This promise never settles, so only the change of address below can bring the start button
  // back.
  peer.on('DOMSnapshot.captureSnapshot', () => new Promise(() => {}));
  target.setInspectedURL('https://shop.test/basket');
  await capture.click();
  target.setInspectedURL('https://shop.test/');
  await expect.element(capture).toBeVisible();
});
