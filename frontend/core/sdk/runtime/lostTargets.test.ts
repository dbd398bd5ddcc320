/*
 * Follows the console messages of a page, a worker and a frame from another origin through the end
 * of their targets. Messages outlive a worker or frame that goes alone, but not the navigation of
 * the page they belong to.
 */
import {expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {ConsoleModel} from './ConsoleModel.ts';

test('the errors of a worker and a frame stay when these go, and leave with their page', async () => {
  createSettings();
  registerModels();
  const {page} = await attachToPage({
    'index.html': '',
    'worker.js': "console.error('worker'); onmessage = close",
    'frame.html': "<script>console.error('frame')</script>",
    'next.html': "<script>console.warn('next')</script>",
  });
  const texts = () => ConsoleModel.allMessagesUnordered().map(({messageText}) => messageText);
  const addFrame = `document.body.append(Object.assign(document.createElement('iframe'), {src: '${page.otherOrigin}/frame.html'}))`;
  // `void` keeps the worker itself out of the evaluation's result.
  await page.evaluate(`void (globalThis.worker = new Worker('worker.js'))`);
  await page.evaluate(`void ${addFrame}`);
  await vi.waitUntil(() => texts().length === 2);
  await page.evaluate(`worker.postMessage(null); document.querySelector('iframe').remove()`);
  // Only the page's own target is left, so both others have really gone before the messages are
  // checked.
  await vi.waitUntil(() => TargetManager.instance().targets().length === 1);
  expect(texts().sort()).toEqual(['frame', 'worker']);
  expect(ConsoleModel.allErrors()).toBe(2);

  // This one goes with the page.
  await page.evaluate(`void ${addFrame}`);
  await vi.waitUntil(() => texts().length === 3);
  // The timer lets the evaluation answer before its page goes away.
  await page.evaluate(`void setTimeout(() => location.assign('next.html'))`);
  await vi.waitUntil(() => texts().includes('next'));
  await vi.waitUntil(() => TargetManager.instance().targets().length === 1);
  expect(texts()).toEqual(['next']);
  // The counters follow the messages: three errors have gone, and the new page's warning counts.
  expect([ConsoleModel.allErrors(), ConsoleModel.allWarnings()]).toEqual([0, 1]);
});
