import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {nodePath} from '#core/sdk/dom/nodeTexts.ts';

/**
 * The new nodes in the places of those that the page has made anew, or null if there is none. The tree notes them when it
 * draws the change.
 */
const successors = new WeakMap<DOMNode, DOMNode | null>();

export function noteSuccessor(node: DOMNode, successor: DOMNode | undefined): void {
  successors.set(node, successor ?? null);
}

/** Tells whether two nodes look the same, apart from what is in them. */
export const startTag = (node: DOMNode): string =>
  JSON.stringify([node.nodeName(), node.attributes().map(({name, value}) => [name, value])]);

/** Without attributes that have no value: frameworks mark scopes with them, and rename these marks at each change. */
const distinctTag = (node: DOMNode): string =>
  JSON.stringify([node.nodeName(), ...node.attributes().flatMap(({name, value}) => (value ? [name, value] : []))]);

/** Of what is in an element, the page always tells a text that is alone. */
const distinctLook = (node: DOMNode): string =>
  distinctTag(node) + (node.childNodeCount() === 1 && node.firstChild ? node.firstChild : node).nodeValue();

/**
 * Finds the new siblings that the page has made in the places of earlier ones. These look the same, or have changed among
 * as many others as before. If that leaves a doubt, a node has no successor: a neighbour must not be taken for it.
 */
export function findSuccessors(before: readonly DOMNode[], after: readonly DOMNode[]): Map<DOMNode, DOMNode> {
  const found = new Map<DOMNode, DOMNode>();
  // The page announces a node that it has only moved like a new one, but with the same backend id.
  const earlier = new Map(before.map(node => [node.backendNodeId(), node]));
  for (const node of after) {
    const moved = earlier.get(node.backendNodeId());
    if (moved) {
      found.set(moved, node);
    }
  }
  const earlierLooks = new Set(before.map(distinctLook));
  for (const kindOf of [distinctLook, distinctTag, (node: DOMNode) => node.nodeName()]) {
    const candidates = Map.groupBy(after, kindOf);
    for (const [kind, nodes] of Map.groupBy(before, kindOf)) {
      const alike = candidates.get(kind) ?? [];
      for (const [index, node] of alike.length === nodes.length ? nodes.entries() : []) {
        const isNew = !earlier.has(alike[index].backendNodeId());
        if (isNew && !found.has(node) && (kindOf === distinctLook || !earlierLooks.has(distinctLook(alike[index])))) {
          found.set(node, alike[index]);
        }
      }
    }
  }
  return found;
}

/** Whether the page has made the node in the place of the earlier one, also in several steps, or they are the same. */
export function isSuccessor(node: DOMNode, earlier: DOMNode): boolean {
  let each: DOMNode | null | undefined = earlier;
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
  while (top.parentNode && !successors.has(top)) {
    top = top.parentNode;
  }
  if (top.nodeType() === Node.DOCUMENT_NODE) {
    return node.path();
  }
  const successor = successors.get(top);
  const path = successor ? currentPath(successor) : null;
  return path && [path, nodePath(node, top)].filter(Boolean).join(',');
}
