import {beforeEach, expect, test, vi} from 'vitest';
import {RuntimeModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {LiveMetrics} from './LiveMetrics.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

test('names the largest element, but asks for none that the page has removed, since the browser would keep it', async () => {
  const metrics = LiveMetrics.instance({forceNew: true});
  const {target, page} = await attachToPage({'index.html': '<h1 id="title">Title</h1>'});
  const node = await vi.waitUntil(() => metrics.status().lcp?.nodeRef?.node);
  expect(node.getAttribute('id')).toBe('title');

  await page.evaluate('title.remove()');
  const reporter = target
    .model(RuntimeModel)!
    .executionContexts()
    .find(({name}) => name.includes('Metrics'))!;
  const {result} = await target
    .runtimeAgent()
    .invoke_evaluate({expression: 'getNodeForIndex(0)', contextId: reporter.id});
  expect(result.type).toBe('undefined');
});
