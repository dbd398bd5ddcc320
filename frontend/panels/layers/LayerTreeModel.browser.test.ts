/*
 * Exercises LayerTreeModel on a real page. The first test follows a rotated box from the reported
 * layers through its quad and picking to a replayed snapshot, and then reads layout metrics on the
 * same target; the second checks that disabling removes the highlight. Both create settings and
 * register the models before they attach to the page.
 */
import {expect, test, vi} from 'vitest';
import type {Layer} from '#core/sdk/layers/LayerTreeBase.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {PerformanceMetricsModel} from '#core/sdk/profiling/PerformanceMetricsModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {pickRectangle, verticesOnLayer} from '#panels/layer_viewer/rectangles.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {LayerTreeModel} from './LayerTreeModel.ts';

test('a turned layer lies where the page has it, is picked there, and can be replayed', async () => {
  createSettings();
  registerModels();
  // The turn is about the centre (140, 120), so the 80 by 40 box covers x 120 to 160 and y 80 to
  // 160 on the page.
  const style =
    'position: absolute; left: 100px; top: 100px; width: 80px; height: 40px; will-change: transform; rotate: 90deg';
  const {target, page} = await attachToPage({'index.html': `<div id="box" style="${style}; background: red">a</div>`});
  const model = LayerTreeModel.forTarget(target)!;
  model.enable();
  const layers: Layer[] = [];
  const isBox = (layer: Layer) => layer.width() === 80 && layer.drawsContent();
  await expect.poll(() => model.layerTree()?.forEachLayer(isBox)).toBe(true);
  model.layerTree()!.forEachLayer(layer => layer.drawsContent() && layers.push(layer));
  const box = layers.find(isBox)!;

  const {left, top, right, bottom} = (await page.evaluate('box.getBoundingClientRect().toJSON()')) as DOMRect;
  // A quad starts at the layer's own top left corner, which a clockwise quarter turn moves to the
  // top right.
  expect(box.quad().map(Math.round)).toEqual([right, top, right, bottom, left, bottom, left, top]);
  // The index serves as depth, so a later layer lies in front of an earlier one.
  const rectangles = layers.map((layer, z) => ({selection: {layer}, vertices: verticesOnLayer(layer, z)}));
  const picked = (x: number, y: number) => pickRectangle(rectangles, new DOMMatrix(), x, y)?.selection.layer;
  expect([picked(left + 1, top + 1) === box, picked(left - 1, top + 1) === box]).toEqual([true, false]);
  const {snapshot} = (await box.snapshots()[0])!;
  expect(await snapshot.replay()).toMatch(/^data:image/);

  PerformanceMetricsModel.ensureRegistered();
  const metrics = target.model(PerformanceMetricsModel)!;
  await metrics.enable();
  await page.evaluate('box.style.width = "10px", box.offsetWidth');
  // Reading offsetWidth has forced a layout, yet the first request gives 0: it serves as the
  // baseline for the second.
  expect((await metrics.requestMetrics()).metrics.get('LayoutCount')).toBe(0);
  await page.evaluate('box.style.width = "20px", box.offsetWidth');
  expect((await metrics.requestMetrics()).metrics.get('LayoutCount')).toBeGreaterThan(0);
});

test('the highlight that makes a page report its layers goes when nobody waits for them any more', async () => {
  createSettings();
  registerModels();
  const {target} = await attachToPage({'index.html': ''});
  const hide = vi.spyOn(target.model(OverlayModel)!, 'clearHighlight');
  const model = LayerTreeModel.forTarget(target)!;
  model.enable();
  await model.disable();
  // Once holds even if the page reports its layers before disable runs, because the model clears
  // its highlight a single time.
  expect(hide).toHaveBeenCalledOnce();
});
