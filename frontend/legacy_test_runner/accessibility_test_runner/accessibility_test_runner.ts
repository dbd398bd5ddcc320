/*
 * Describes how the inspected page's accessibility tree presents one element, as text that a
 * scenario can compare.
 */
import {AccessibilityModel} from '#core/sdk/ids.ts';
import {ElementsTestRunner} from '../elements_test_runner/elements_test_runner.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

export const AccessibilityTestRunner = {
  /** Role and name of the element for assistive technology, then its properties. */
  async describe(selector: string): Promise<string[]> {
    const node = await ElementsTestRunner.nodeFor(selector);
    const model = TestRunner.mainTarget.model(AccessibilityModel)!;
    // Fills the model; the lookup below finds only what was loaded. An element without a node
    // there yields the line 'undefined ""'.
    await model.requestPartialAXTree(node);
    const accessible = model.axNodeForDOMNode(node);
    return [
      `${accessible?.role()?.value} "${accessible?.name()?.value ?? ''}"`,
      ...(accessible?.properties() ?? []).map(({name, value}) => `${name}: ${value.value}`),
    ];
  },
};
