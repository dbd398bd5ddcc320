import type {Layer} from '#core/sdk/layers/LayerTreeBase.ts';
import {LayerTreeModel} from '#panels/layers/LayerTreeModel.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

/** A page only reports its layers when it paints. */
const PAINT_ANEW = `(async () => {
  const {style} = document.documentElement;
  const {opacity} = style;
  style.opacity = 0.99;
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  style.opacity = opacity;
})()`;

export const LayersTestRunner = {
  /** The sizes of the page's compositor layers; those that lie in another are indented. */
  async sizes(): Promise<string[]> {
    const model = LayerTreeModel.forTarget(TestRunner.mainTarget)!;
    const changed = TestRunner.waitForEvent('LayerTreeChanged', model);
    model.enable();
    await TestRunner.evaluateInPageAsync(PAINT_ANEW);
    await changed;
    const root = model.layerTree()?.root();
    await model.disable();
    const describe = (layer: Layer, indent: string): string[] => [
      `${indent}${layer.width()} × ${layer.height()}`,
      ...layer.children().flatMap(child => describe(child, `${indent}  `)),
    ];
    return root ? describe(root, '') : [];
  },
};
