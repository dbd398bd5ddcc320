import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {ElementsTreeElement} from './ElementsTreeElement.ts';
import type {ElementsTreeOutline} from './ElementsTreeOutline.ts';
import {visibleChildren} from './shownNodes.ts';
import {findSuccessors, noteSuccessor} from './successors.ts';

/** A row whose node is gone, and the node that the page has made in its place. */
export type Renewed = [earlier: ElementsTreeElement, successor: DOMNode | undefined];

export const isNodeRow = (row: TreeElement): row is ElementsTreeElement =>
  row instanceof ElementsTreeElement && !row.isClosingTag();

/** The renewed rows among the children of a row whose node has these children now. */
export function renewedChildren(parent: TreeElement, nodes: readonly DOMNode[]): Renewed[] {
  const rows = parent.children().filter(isNodeRow);
  const shown = parent instanceof ElementsTreeElement ? nodes.slice(0, parent.expandedChildrenLimit) : nodes;
  const kept = new Set(nodes);
  const gone = rows.filter(row => !kept.has(row.node()));
  const before = rows.map(row => row.node());
  const successors = gone.length ? findSuccessors(before, shown) : null;
  return gone.map(row => [row, successors?.get(row.node())]);
}

const isLoaded = (node: DOMNode): boolean => Boolean(node.children()) || !node.childNodeCount();

/** The row itself and all renewed rows below, as far as the new nodes are loaded. */
function* renewedRows([row, successor]: Renewed): Generator<Renewed> {
  yield [row, successor];
  if (row.expanded && successor && isLoaded(successor)) {
    for (const child of renewedChildren(row, visibleChildren(successor))) {
      yield* renewedRows(child);
    }
  }
}

/** How many levels are open, beginning with the row itself. */
function openLevels(row: TreeElement): number {
  return row.expanded ? 1 + row.children().reduce((levels, child) => Math.max(levels, openLevels(child)), 0) : 0;
}

/**
 * Loads what it takes to open the new rows like the earlier ones, by asking for the new nodes or, if the page makes them
 * anew all the time, for what is in their parent. Returns false if nothing was missing.
 */
export async function loadRenewed(parent: TreeElement, parentNode: DOMNode, isRetry: boolean): Promise<boolean> {
  const missing = renewedChildren(parent, visibleChildren(parentNode))
    .flatMap(child => [...renewedRows(child)])
    .flatMap(([row, node]) => (row.expanded && node && !isLoaded(node) ? [{node, levels: openLevels(row)}] : []));
  const requests = missing.map(({node, levels}) => node.getSubtree(levels, true));
  if (isRetry && missing.length) {
    requests.push(parentNode.getSubtree(openLevels(parent), true));
  }
  await Promise.all(requests);
  return missing.length > 0;
}

/** Opens the new rows like the earlier ones. Returns the one in the place of the selected row, or nearest above it. */
export function openLike(
  outline: ElementsTreeOutline,
  selected: TreeElement,
  renewed: Renewed,
): TreeElement | undefined {
  const isClosingTag = selected instanceof ElementsTreeElement && selected.isClosingTag();
  let selectedSuccessor: TreeElement | undefined;
  for (const [earlier, successor] of renewedRows(renewed)) {
    noteSuccessor(earlier.node(), successor);
    const row = successor && outline.treeElementByNode.get(successor);
    if (row && earlier.expanded && isLoaded(successor)) {
      row.expandedChildrenLimit = earlier.expandedChildrenLimit;
      row.expand();
    }
    if (row && selected.hasAncestorOrSelf(earlier)) {
      selectedSuccessor = (isClosingTag && selected.parent === earlier && row.lastChild()) || row;
    }
  }
  return selectedSuccessor;
}
