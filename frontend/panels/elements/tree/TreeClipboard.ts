/*
 * Turns the clipboard events of the outline into operations on the selected node and remembers one
 * held node between copy or cut and paste. Copying also sends the node's markup to the system
 * clipboard, but pasting works from the held node itself, by moving or copying it within its DOM
 * model. The row menu calls the same public methods, so they check their own preconditions.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import type {ElementsTreeOutline} from './ElementsTreeOutline.ts';
import {isEditableNode} from './shownNodes.ts';

/** Cut, copy and paste of nodes. A node that was cut stays in the page until it is pasted. */
export class TreeClipboard {
  readonly #outline: ElementsTreeOutline;
  #held: {node: DOMNode; isCut: boolean} | null = null;

  constructor(outline: ElementsTreeOutline) {
    this.#outline = outline;
    const on = (type: string, run: (node: DOMNode) => void): void =>
      outline.contentElement.addEventListener(`clipboard-${type}`, event => {
        const node = outline.selectedDOMNode();
        // While text is being edited or selected, the event is left alone so that ordinary text
        // copying works.
        if (node && !isEditing() && !outline.contentElement.hasSelection()) {
          event.consume(true);
          run(node);
        }
      });
    // Does nothing itself, but registering it makes the event count as handled.
    on('beforecopy', () => {});
    on('copy', node => this.performCopyOrCut(false, node));
    if (outline.isEditable) {
      on('cut', node => this.performCopyOrCut(true, node));
      on('paste', node => this.pasteNode(node));
    }
  }

  performCopyOrCut(isCut: boolean, node: DOMNode): void {
    if (isCut && !isEditableNode(node)) {
      return;
    }
    void node
      .getOuterHTML()
      .then(markup => (markup === null ? undefined : InspectorFrontendHostInstance.copyText(markup)));
    // The node is held at once, without waiting for its markup.
    this.#hold({node, isCut});
  }

  canPaste(target: DOMNode): boolean {
    const held = this.#held;
    // The held node may have left the page since, or belong to another target's model.
    if (!held?.node.isRegistered() || held.node.domModel() !== target.domModel()) {
      return false;
    }
    // A cut node can't move into itself or its own descendants, whereas a copy of it can go there.
    const intoItself = held.isCut && (held.node === target || held.node.isAncestor(target));
    return !intoItself && target.nodeType() === Node.ELEMENT_NODE && isEditableNode(target);
  }

  /** The node becomes the target's last child. */
  pasteNode(target: DOMNode): void {
    if (!this.#held || !this.canPaste(target)) {
      return;
    }
    const {node, isCut} = this.#held;
    void node[isCut ? 'moveTo' : 'copyTo'](target, null, (error, pasted) =>
      this.#outline.selectNodeAfterEdit(false, error, pasted),
    );
    // A moved node is let go, so a second paste does nothing; a copied one can be pasted again.
    if (isCut) {
      this.#hold(null);
    }
  }

  #hold(held: {node: DOMNode; isCut: boolean} | null): void {
    const itemOf = (node?: DOMNode) => node && this.#outline.treeElementByNode.get(node)?.listItemElement;
    // Unmarks the earlier node's row before the new one is held, so that at most one node is
    // marked as cut.
    itemOf(this.#held?.node)?.classList.remove('in-clipboard');
    this.#held = held;
    itemOf(held?.node)?.classList.toggle('in-clipboard', held?.isCut);
  }
}
