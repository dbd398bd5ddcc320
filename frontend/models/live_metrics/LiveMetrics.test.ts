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

test('gets the largest element on demand only, anew for a new mirror, and never once the page has removed it', async () => {
  const metrics = LiveMetrics.instance({forceNew: true});
  const {target, page} = await attachToPage({'index.html': '<h1 id="title">Title</h1>'});
  const dom = target.model(DOMModel)!;
  const ref = await vi.waitUntil(() => metrics.status().lcp?.nodeRef);
  // With a mirror, the browser would report the page's changes, and with the element's node it would keep the element.
  expect(dom.existingDocument()).toBeNull();

  const node = await metrics.nodeOf(ref);
  expect(node?.getAttribute('id')).toBe('title');
  expect(await metrics.nodeOf(ref)).toBe(node);

  const replaceMirror = async (): Promise<void> => {
    await dom.suspendModel();
    await dom.resumeModel();
  };
  await replaceMirror();
  const newNode = await metrics.nodeOf(ref);
  expect(newNode).not.toBe(node);
  expect(newNode?.getAttribute('id')).toBe('title');

  await replaceMirror();
  await page.evaluate('title.remove()');
  expect(await metrics.nodeOf(ref)).toBeNull();
});
