/*
 * Switches the numbering of a node's children on and off through the owning overlay model. Showing
 * it turns off the window size label during resizing, and hiding it turns the label on again.
 */
import {SourceOrderHighlight} from '#core/common/color/ColorPalettes.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {OverlayModel} from './OverlayModel.ts';

type Owner = Pick<
  OverlayModel,
  'setSourceOrderActive' | 'setShowViewportSizeOnResize' | 'getOverlayAgent' | 'clearHighlight'
>;

/** Shows numbers on the children of a node, in source order. */
export class SourceOrderOverlay {
  readonly #owner: Owner;

  constructor(owner: Owner) {
    this.#owner = owner;
  }

  show(node: DOMNode): void {
    this.#owner.setSourceOrderActive(true);
    this.#owner.setShowViewportSizeOnResize(false);
    const sourceOrderConfig = {
      parentOutlineColor: SourceOrderHighlight.ParentOutline.toProtocolRGBA(),
      childOutlineColor: SourceOrderHighlight.ChildOutline.toProtocolRGBA(),
    };
    // Only the parent's id and two outline colours are sent; the backend finds the children
    // itself.
    void this.#owner.getOverlayAgent().invoke_highlightSourceOrder({sourceOrderConfig, nodeId: node.id});
  }

  hide(): void {
    this.#owner.setSourceOrderActive(false);
    this.#owner.setShowViewportSizeOnResize(true);
    void this.#owner.clearHighlight();
  }
}
