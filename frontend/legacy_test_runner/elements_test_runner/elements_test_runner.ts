/*
 * Finds elements of the inspected page by selector, selects them in the panel and lists their
 * styles. The other methods go through the lookup, so a selector without a match fails there with
 * a clear error instead of later on a missing node.
 */
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {ElementsPanel} from '#panels/elements/ElementsPanel.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

export const ElementsTestRunner = {
  async nodeFor(selector: string): Promise<DOMNode> {
    const model = TestRunner.domModel!;
    const document = await model.requestDocument();
    // The query runs inside the document and gives an id, which the model turns into its node.
    // Without a document it is skipped.
    const node = model.nodeForId(document && (await model.querySelector(document.id, selector)));
    if (!node) {
      throw new Error(`The page has no element ${selector}`);
    }
    return node;
  },

  /** Selects the element in the Elements panel, which comes to the front. */
  async select(selector: string): Promise<DOMNode> {
    const node = await ElementsTestRunner.nodeFor(selector);
    await ViewManager.instance().showView('elements');
    // The panel's widget is created asynchronously, so it is awaited before anything is selected
    // in it.
    const panel = (await ViewManager.instance().view('elements').widget()) as ElementsPanel;
    await panel.revealAndSelectNode(node, false);
    return node;
  },

  /** The element's active declarations, those that it inherits included, the strongest first. */
  async declarations(selector: string): Promise<string[]> {
    const node = await ElementsTestRunner.nodeFor(selector);
    const matched = await TestRunner.cssModel!.getMatchedStyles(node.id);
    // If no styles come back, the list is empty rather than an error.
    const styles = matched?.nodeStyles() ?? [];
    return styles.flatMap(style => style.leadingProperties().map(({name, value}) => `${name}: ${value}`));
  },
};
