/*
 * Records a real layout shift in a browser page and follows it back to the live nodes, covering
 * rectangles, scaling and caching in one run.
 */
import {expect, test, vi} from 'vitest';
import {DOMModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {recordTrace} from '#testing/recordTrace.ts';
import {createSettings} from '#testing/settings.ts';
import {parseTrace} from '#testing/traces.ts';
import * as FetchNodes from './FetchNodes.ts';

test('a layout shift of a real page leads to the nodes that moved, with their rectangles', async () => {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage('busy');
  await page.evaluate('seen(entry => entry.element === hero)');
  // Filled by the page while it is being recorded: the top of the hero before the shift and after
  // it.
  let tops: number[] = [];
  const trace = await parseTrace(await recordTrace(target, async () => (tops = await page.evaluate('shiftContent()'))));
  const [shift] = trace.LayoutShifts.clusters[0].events;
  const sources = await FetchNodes.sourcesForLayoutShift(trace, shift);
  const hero = sources.find(({node}) => node.getAttribute('id') === 'hero')!;
  expect([hero.previousRect.top, hero.currentRect.top]).toEqual(tops);

  await page.evaluate('devicePixelRatio = 2');
  const scaled = await FetchNodes.normalizedImpactedNodesForLayoutShift(trace, shift);
  // A rectangle is x, y, width and height, so index 2 is the width.
  const widthOfHero = (nodes = scaled) => nodes.find(({node_id}) => node_id === hero.node.backendNodeId())?.new_rect[2];
  // 500 device pixels at a ratio of 2 make 250 CSS pixels, and the recorded event keeps its 500.
  expect([widthOfHero(), widthOfHero(shift.args.data.impacted_nodes)]).toEqual([250, 500]);

  const push = vi.spyOn(target.model(DOMModel)!, 'pushNodesByBackendIdsToFrontend');
  expect([...(await FetchNodes.extractRelatedDOMNodesFromEvent(trace, shift))!.values()]).toContain(hero.node);
  // The hero is cached from the calls above, and the first miss is cached as null, which leaves a
  // single request to the page.
  for (let attempt = 0; attempt < 2; attempt++) {
    expect(await FetchNodes.domNodeForBackendNodeID(trace, 999_999 as never)).toBeNull();
  }
  expect(push).toHaveBeenCalledOnce();
});
