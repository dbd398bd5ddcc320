/*
 * Runs the view against a real page that serves a style sheet but doesn't link to it at first. The
 * switch must be missing then, and must appear once the link is inserted, without a second call of
 * `update` by the test.
 */
import {expect, test} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {WindowControlsView} from './WindowControlsView.ts';

test('the window controls can be emulated as soon as the page has a style sheet', async () => {
  setUpPage();
  registerModels();
  const {target, page} = await attachToPage({'index.html': '<h1>Shop</h1>', 'shop.css': 'h1 { color: green }'});
  const view = new WindowControlsView();
  document.body.append(view);
  const hasSwitch = () => view.shadowRoot!.querySelector('input') !== null;
  await view.update(target, `${page.origin}/app.webmanifest`, {display_override: ['window-controls-overlay']});
  expect(hasSwitch()).toBe(false);
  await page.evaluate(`document.head.insertAdjacentHTML('beforeend', '<link rel="stylesheet" href="shop.css">')`);
  // Polls because the style sheet is reported and the view updated asynchronously, after
  // `evaluate` has returned.
  await expect.poll(hasSwitch).toBe(true);
  view.remove();
});
