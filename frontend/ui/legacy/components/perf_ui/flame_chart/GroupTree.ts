import type {FlameChartGroup} from '../FlameChartTypes.ts';

/** The order of the children is the order on the screen, so the tree carries the user's order of tracks. */
export interface GroupTreeNode {
  /** Into the list of groups; -1 for the root, which holds the levels above the first group. */
  index: number;
  nestingLevel: number;
  startLevel: number;
  /** Exclusive. */
  endLevel: number;
  children: GroupTreeNode[];
}

export function buildGroupTree(groups: readonly FlameChartGroup[], depth: number): GroupTreeNode {
  const endAfter = (index: number): number => groups[index + 1]?.startLevel ?? depth;
  const root: GroupTreeNode = {index: -1, nestingLevel: -1, startLevel: 0, endLevel: endAfter(-1), children: []};
  const stack = [root];
  for (const [index, {startLevel, style}] of groups.entries()) {
    while (stack.at(-1)!.nestingLevel >= style.nestingLevel) {
      stack.pop();
    }
    const node = {index, nestingLevel: style.nestingLevel, startLevel, endLevel: endAfter(index), children: []};
    stack.at(-1)!.children.push(node);
    stack.push(node);
  }
  return root;
}

/** The group nodes below the root, from top to bottom. */
export function nodesInOrder(root: GroupTreeNode): GroupTreeNode[] {
  return root.children.flatMap(child => [child, ...nodesInOrder(child)]);
}

/** Takes over the groups' new levels and keeps the order. Groups that don't fit the tree get a new one. */
export function updateGroupTree(groups: readonly FlameChartGroup[], root: GroupTreeNode, depth: number): GroupTreeNode {
  const nodes = nodesInOrder(root);
  if (
    nodes.length !== groups.length ||
    nodes.some(node => node.nestingLevel !== groups[node.index].style.nestingLevel)
  ) {
    if (nodes.length > groups.length) {
      console.warn(
        'The |groups| is changed. Please make sure the flamechart is reset after data change in the data provider',
      );
    }
    return buildGroupTree(groups, depth);
  }
  for (const node of [root, ...nodes]) {
    node.startLevel = groups[node.index]?.startLevel ?? 0;
    node.endLevel = groups[node.index + 1]?.startLevel ?? depth;
  }
  return root;
}
