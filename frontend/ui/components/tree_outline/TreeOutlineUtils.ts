import type {ArrowKey} from '#core/platform/KeyboardUtilities.ts';
import {Directive, noChange} from '#ui/lit/lit.ts';

/** A node as its owner describes it. New children of a node need a new record. */
export interface TreeNode<T> {
  treeNodeData: T;
  /** Unique in the tree: what is expanded and selected goes by it. */
  id: string;
  /** Makes the node expandable; asked once. */
  children?: () => Promise<Array<TreeNode<T>>>;
  /** Draws the node in place of the tree's default renderer. */
  renderer?: (node: TreeNode<T>, state: {isExpanded: boolean}) => unknown;
  jslogContext?: string;
}

export type TreeNodeWithChildren<T> = TreeNode<T> & Required<Pick<TreeNode<T>, 'children'>>;

const loadedChildren = new WeakMap<object, unknown>();
const loadingChildren = new WeakMap<object, Promise<unknown>>();

export function isExpandableNode<T>(node: TreeNode<T>): node is TreeNodeWithChildren<T> {
  return node.children !== undefined;
}

/** What `getNodeChildren` has loaded before. */
export function getLoadedChildren<T>(node: TreeNode<T>): Array<TreeNode<T>> | undefined {
  return loadedChildren.get(node) as Array<TreeNode<T>> | undefined;
}

/** Loads the children once; after a failure the next call tries again. */
export async function getNodeChildren<T>(node: TreeNode<T>): Promise<Array<TreeNode<T>>> {
  if (!node.children) {
    throw new Error('Asked for children of node that does not have any children.');
  }
  const loaded = getLoadedChildren(node);
  if (loaded) {
    return loaded;
  }
  let loading = loadingChildren.get(node) as Promise<Array<TreeNode<T>>> | undefined;
  if (!loading) {
    loading = node.children();
    loadingChildren.set(node, loading);
  }
  try {
    const children = await loading;
    loadedChildren.set(node, children);
    return children;
  } finally {
    loadingChildren.delete(node);
  }
}

/** The nodes from a root down to the one with the id, loading children on the way. */
export async function getPathToTreeNode<T>(
  tree: ReadonlyArray<TreeNode<T>>,
  id: string,
): Promise<Array<TreeNode<T>> | null> {
  for (const node of tree) {
    if (node.id === id) {
      return [node];
    }
    const path = isExpandableNode(node) ? await getPathToTreeNode(await getNodeChildren(node), id) : null;
    if (path) {
      return [node, ...path];
    }
  }
  return null;
}

interface KeyboardNavigationOptions<T> {
  currentDOMNode: HTMLLIElement;
  currentTreeNode?: TreeNode<T>;
  direction: ArrowKey;
  setNodeExpandedState: (node: TreeNode<T>, expanded: boolean) => void;
}

const isExpanded = (item: Element): boolean => item.getAttribute('aria-expanded') === 'true';

function childItems(item: Element): HTMLLIElement[] {
  return isExpanded(item) ? [...item.querySelectorAll<HTMLLIElement>(':scope > [role="group"] > li')] : [];
}

function parentItem(item: Element): HTMLLIElement | null {
  return item.parentElement!.closest('li');
}

function lastItemInside(item: HTMLLIElement): HTMLLIElement {
  const last = childItems(item).at(-1);
  return last ? lastItemInside(last) : item;
}

function itemBelow(item: HTMLLIElement): HTMLLIElement | null {
  const [firstChild] = childItems(item);
  let next: Element | null = firstChild ?? null;
  for (let current: Element | null = item; current && !next; current = parentItem(current)) {
    next = current.nextElementSibling;
  }
  return next as HTMLLIElement | null;
}

/**
 * The item that the arrow key selects. It is the same item if the key expands or collapses it, and at the ends of the
 * tree.
 */
export function findNextNodeForTreeOutlineKeyboardNavigation<T>({
  currentDOMNode: item,
  currentTreeNode: node,
  direction,
  setNodeExpandedState,
}: KeyboardNavigationOptions<T>): HTMLLIElement {
  if (!node) {
    return item;
  }
  switch (direction) {
    case 'ArrowDown':
      return itemBelow(item) ?? item;
    case 'ArrowUp': {
      const previous = item.previousElementSibling as HTMLLIElement | null;
      return previous ? lastItemInside(previous) : (parentItem(item) ?? item);
    }
    case 'ArrowRight':
      if (!item.hasAttribute('aria-expanded')) {
        return item;
      }
      if (!isExpanded(item)) {
        setNodeExpandedState(node, true);
      }
      return childItems(item)[0] ?? item;
    case 'ArrowLeft':
      if (isExpanded(item)) {
        setNodeExpandedState(node, false);
        return item;
      }
      return parentItem(item) ?? item;
    default:
      return item;
  }
}

class TrackDOMNodeToTreeNode extends Directive.Directive {
  constructor(part: Directive.PartInfo) {
    super(part);
    if (part.type !== Directive.PartType.ATTRIBUTE) {
      throw new Error('TrackDOMNodeToTreeNode directive must be used as an attribute.');
    }
  }

  override update(part: Directive.ElementPart, [itemToNode, node]: [WeakMap<HTMLLIElement, object>, object]): unknown {
    if (!(part.element instanceof HTMLLIElement)) {
      throw new Error('trackTreeNodeToDOMNode must be used on <li> elements.');
    }
    itemToNode.set(part.element, node);
    return noChange;
  }

  render(_itemToNode: WeakMap<HTMLLIElement, object>, _node: object): unknown {
    return noChange;
  }
}

/** Remembers which node the rendered item shows: `<li track=${trackDOMNodeToTreeNode(map, node)}>`. */
export const trackDOMNodeToTreeNode = Directive.directive(TrackDOMNodeToTreeNode);
