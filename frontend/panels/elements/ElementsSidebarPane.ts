import type {CSSModel} from '#core/sdk/css/CSSModel.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {isSuccessor, startTag} from '#panels/elements/tree/successors.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import type {ComputedStyleModel, CSSModelChange} from './ComputedStyleModel.ts';

/** A sidebar that describes the selected node. It redraws at most every 100 ms, and not while it is hidden. */
export class ElementsSidebarPane extends ThrottledWidget {
  readonly #model: ComputedStyleModel;
  #shownNode: DOMNode | null = null;

  constructor(model: ComputedStyleModel) {
    super(true);
    this.element.classList.add('flex-none');
    this.#model = model;
    model.addEventListener('CSSModelChanged', event => this.onCSSModelChanged(event));
    model.addEventListener('ComputedStyleChanged', () => this.onComputedStyleChanged());
  }

  node(): DOMNode | null {
    return this.#model.node();
  }

  /**
   * To be asked right before drawing. If the page is just making the element anew, what is shown stays until the tree has
   * selected the new one, in a moment.
   */
  protected staysShown(): boolean {
    const node = this.node();
    const shown = this.#shownNode;
    if (node?.isRegistered() === false && shown && isSuccessor(node, shown) && startTag(node) === startTag(shown)) {
      return true;
    }
    this.#shownNode = node;
    return false;
  }

  cssModel(): CSSModel | null {
    return this.#model.cssModel();
  }

  computedStyleModel(): ComputedStyleModel {
    return this.#model;
  }

  onCSSModelChanged(_event: {data: CSSModelChange}): void {}

  onComputedStyleChanged(): void {}
}
