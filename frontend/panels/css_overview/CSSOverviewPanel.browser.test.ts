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

test('a cancelled or failed capture leads back to the start', async () => {
  setUpPage();
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  registerModels();
  const {peer} = createTarget();
  const snapshot = withResolvers<object>();
  peer.on('DOMSnapshot.captureSnapshot', () => snapshot.promise);
  const panel = new CSSOverviewPanel();
  panel.markAsRoot();
  panel.element.style.height = '600px';
  panel.show(document.body);
  onTestFinished(() => panel.detach());

  const capture = page.getByRole('button', {name: 'Capture overview'});
  await capture.click();
  await page.getByRole('button', {name: 'Cancel'}).click();
  snapshot.resolve({documents: [], strings: []});
  await peer.settled();
  expect(page.getByText('Overview summary').query()).toBeNull();

  peer.on('DOMSnapshot.captureSnapshot', () => {
    throw new ProtocolFailure('The page is gone');
  });
  await capture.click();
  await page.getByText('The overview could not be captured: The page is gone').click();

  peer.on('DOMSnapshot.captureSnapshot', {documents: [], strings: []});
  await capture.click();
  await page.getByRole('heading', {name: 'Overview summary'}).click();
});
