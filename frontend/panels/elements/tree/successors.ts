import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {nodePath} from '#core/sdk/dom/nodeTexts.ts';

/** The new nodes in the places of those that the page has made anew. The tree notes them when it draws the change. */
const successors = new WeakMap<DOMNode, DOMNode>();

export function noteSuccessor(node: DOMNode, successor: DOMNode | undefined): void {
  if (successor) {
    successors.set(node, successor);
  } else {
    successors.delete(node);
  }
}

/** Tells whether two nodes look the same, apart from what is in them. */
export const startTag = (node: DOMNode): string =>
  JSON.stringify([node.nodeName(), node.attributes().map(({name, value}) => [name, value])]);

/** Whether the page has made the node in the place of the earlier one, also in several steps, or they are the same. */
export function isSuccessor(node: DOMNode, earlier: DOMNode): boolean {
  let each: DOMNode | undefined = earlier;
  while (each && each !== node) {
    each = successors.get(each);
  }
  return each === node;
}

/**
 * Where the document has the node now, or what the page has made anew in its place, also together with an ancestor; null
 * if the page has only removed it. A neighbour that has moved up is no successor. After a reload, the path alone decides.
 */
export function currentPath(node: DOMNode): string | null {
  let top = node;
  while (top.parentNode) {
    top = top.parentNode;
  }
  if (top.nodeType() === Node.DOCUMENT_NODE) {
    return node.path();
  }
  const successor = successors.get(top);
  const path = successor ? currentPath(successor) : null;
  return path && [path, nodePath(node, top)].filter(Boolean).join(',');
}
