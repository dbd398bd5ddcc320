/*
 * Turns accessibility nodes into the lazily loaded nodes of a tree outline and finds the way from
 * a DOM node up to the outermost frame. Frames may live in different targets, so each step asks
 * the accessibility model of the target concerned. The tree of an embedded frame is hung below its
 * iframe node.
 */
import {AccessibilityModel} from '#core/sdk/accessibility/AccessibilityModel.ts';
import type {AccessibilityNode} from '#core/sdk/accessibility/AccessibilityNode.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import type {TreeNode} from '#ui/components/tree_outline/TreeOutlineUtils.ts';

export type AXTreeNode = TreeNode<AccessibilityNode>;

/** The page's ids are unique within a frame only. */
export function getNodeId(node: AccessibilityNode): string {
  // Node 7 of frame F becomes "F#7", which differs from node 7 of another frame.
  return `${node.getFrameId()}#${node.id()}`;
}

export async function rootAXNodeOfFrame(frameId: string): Promise<AccessibilityNode | undefined> {
  // Gives undefined if the frame is unknown or its target has no accessibility model.
  const target = FrameManager.instance().getFrame(frameId)?.resourceTreeModel().target();
  return await target?.model(AccessibilityModel)?.requestRootNode(frameId);
}

/** The node's counterpart and its ancestors, through all frames up to the outermost. */
export async function loadAXNodeAndAncestors(node: DOMNode): Promise<AccessibilityNode[]> {
  const load = (each: DOMNode) => each.domModel().target().model(AccessibilityModel)?.requestAndLoadSubTreeToNode(each);
  const nodes = await load(node);
  if (!nodes) {
    throw new Error('Could not retrieve accessibility node for inspected DOM node');
  }
  // Climbs from each document to the element that embeds it and loads that element's path in its
  // own target. Only a failure for the node itself throws; an owner that yields nothing adds
  // nothing.
  for (let owner = node.ownerDocument?.parentNode; owner; owner = owner.ownerDocument?.parentNode) {
    nodes.push(...((await load(owner)) ?? []));
  }
  return nodes;
}

async function childrenOf(node: AccessibilityNode): Promise<AccessibilityNode[]> {
  // An iframe's content belongs to another frame, so its single child is that frame's root, or
  // there is none if the root cannot be had.
  if (node.role()?.value !== 'Iframe') {
    return await node.accessibilityModel().requestAXChildren(node.id(), node.getFrameId() ?? undefined);
  }
  const element = await node.deferredDOMNode()?.resolvePromise();
  if (!element) {
    throw new Error('Could not find corresponding DOMNode');
  }
  const frameId = element.frameOwnerFrameId();
  if (!frameId) {
    throw new Error('No owner frameId on iframe node');
  }
  const root = await rootAXNodeOfFrame(frameId);
  return root ? [root] : [];
}

export function toAXTreeNodes(node: AccessibilityNode): AXTreeNode[] {
  const leaf = {treeNodeData: node, id: getNodeId(node)};
  // An iframe that reports 0 children still gets a loader, because its document is not among them.
  const isLeaf = !node.numChildren() && node.role()?.value !== 'Iframe';
  // Children are requested only when the outline calls the function. The result is an array so
  // that `flatMap` can take this function directly.
  return [isLeaf ? leaf : {...leaf, children: async () => (await childrenOf(node)).flatMap(toAXTreeNodes)}];
}
