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
  expect(await metrics.nodeOf(ref)).toBe(node);
  // With a mirror, the browser would report the page's changes.
  expect(dom.existingDocument()).toBeNull();

  await page.evaluate('title.remove()');
  await dom.suspendModel();
  await dom.resumeModel();
  expect(await metrics.nodeOf(ref)).toBeNull();
});
