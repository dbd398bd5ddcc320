/*
 * Runs LiveMetrics against real pages and checks what `status` and `nodeOf` give once the injected
 * reporter has sent its messages. Each test makes a new instance with `forceNew` and polls
 * `status()`, because the reports arrive at their own pace.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {LiveMetrics} from './LiveMetrics.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

test('names the largest element without loading it, asks anew for a new mirror, and never shows a removed one', async () => {
  const metrics = LiveMetrics.instance({forceNew: true});
  const {target, page} = await attachToPage({'index.html': '<h1 id="title">Title</h1>'});
  const dom = target.model(DOMModel)!;
  const ref = await vi.waitUntil(() => metrics.status().lcp?.nodeRef);
  const node = await metrics.nodeOf(ref);
  expect([node?.nodeNameInCorrectCase(), node?.getAttribute('id')]).toEqual(['h1', 'title']);
  // The same object shows that the answer was kept, as a second request would build another one.
  expect(await metrics.nodeOf(ref)).toBe(node);
  // With a mirror, the browser would report the page's changes.
  expect(dom.existingDocument()).toBeNull();

  await page.evaluate('title.remove()');
  // Replaces the mirror, which empties the cache; until then the kept answer would still name the
  // removed title.
  await dom.suspendModel();
  await dom.resumeModel();
  expect(await metrics.nodeOf(ref)).toBeNull();
});

test('of the shifts before the inspector opened, the worst cluster counts', async () => {
  const {page} = await attachToPage({'index.html': '<div id="space"></div><h1>Title</h1>'});
  // Shifts don't count soon after a user's gesture, as which the browser takes an `evaluate`.
  const expression = `new Promise(resolve => {
    const scores = [];
    new PerformanceObserver(list => {
      scores.push(...list.getEntries().map(({value}) => value));
      if (scores.length === 2) {
        resolve(scores);
      }
    }).observe({type: 'layout-shift'});
    const push = height => (space.style.height = height);
    setTimeout(push, 700, '400px');
    setTimeout(push, 1900, '410px');
  })`;
  const {result} = await page.send('Runtime.evaluate', {expression, awaitPromise: true, returnByValue: true});
  // Made only after both shifts, so the reporter must get them from the browser's buffer.
  const metrics = LiveMetrics.instance({forceNew: true});
  await vi.waitUntil(() => metrics.status().layoutShifts.length === 2);
  // The shifts are 1200 ms apart, and a gap of a second ends a cluster, so the larger first one
  // stands alone.
  expect(metrics.status().cls?.value).toBe(result.value[0]);
});
