/*
 * Wraps an SDK node in the plain object that the components draw from. Names, types and ids are
 * read once, at conversion, while the functions still reach the SDK node when called.
 */
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';

/** The part of a node that the panel's web components use. */
export interface ElementsComponentsNode {
  parentNode: ElementsComponentsNode | null;
  id: number;
  nodeType: number;
  pseudoType?: string;
  shadowRootType: string | null;
  nodeName: string;
  nodeNameNicelyCased: string;
  legacyDomNode: DOMNode;
  highlightNode: DOMNode['highlight'];
  clearHighlight(): void;
  getAttribute(name: string): string | undefined;
}

export function legacyNodeToElementsComponentsNode(node: DOMNode): ElementsComponentsNode {
  // All ancestors are wrapped too, and each call makes new objects, so compare nodes by
  // legacyDomNode and not by wrapper.
  return {
    parentNode: node.parentNode && legacyNodeToElementsComponentsNode(node.parentNode),
    id: node.id,
    nodeType: node.nodeType(),
    pseudoType: node.pseudoType(),
    shadowRootType: node.shadowRootType(),
    nodeName: node.nodeName(),
    nodeNameNicelyCased: node.nodeNameInCorrectCase(),
    legacyDomNode: node,
    highlightNode: mode => node.highlight(mode),
    // Needs no "this", so the breadcrumbs can pass it directly as a listener.
    clearHighlight: () => OverlayModel.hideDOMNodeHighlight(),
    getAttribute: name => node.getAttribute(name),
  };
}
