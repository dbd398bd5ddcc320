/*
 * Spreads DOM attachment through the node graph and computes a byte of flags for each node. Both
 * functions walk with an explicit stack and mark a node before pushing it, so cycles end and deep
 * graphs don't overflow the call stack. The flags recognise detached nodes by their name prefix,
 * so propagateDOMState has to run before calculateFlags for the nodes it renames to count.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {DOMLinkState, type HeapSnapshot} from './HeapSnapshot.ts';
import {DETACHED_PREFIX} from './objectNames.ts';
import {release} from './release.ts';

/**
 * Each value is a single bit, so flags combine: 5 is a page object that can be queried.
 */
export const NodeFlags = Object.freeze({canBeQueried: 1, detachedDOMTreeNode: 2, pageObject: 4});

/**
 * The file marks only some native nodes as attached or detached. This spreads their state to the native nodes that they
 * hold, and renames the detached ones. What both kinds reach counts as attached.
 */
export function propagateDOMState(snapshot: HeapSnapshot): void {
  if (snapshot.nodeDetachednessAndClassIndexOffset < 0) {
    return;
  }
  console.time('propagateDOMState');
  const visited = new Uint8Array(snapshot.nodeCount);
  const attached: number[] = [];
  const detached: number[] = [];
  const detachedNames = new Map<number, number>();

  // The first state that reaches a node wins. Nodes that aren't native are marked visited but not
  // stacked, so no state passes through them.
  const mark = (ordinal: number, state: number) => {
    if (visited[ordinal]) {
      return;
    }
    visited[ordinal] = 1;
    if (snapshot.nodeType(ordinal) !== snapshot.nodeNativeType) {
      return;
    }
    snapshot.setDetachedness(ordinal, state);
    if (state === DOMLinkState.Attached) {
      attached.push(ordinal);
    } else if (state === DOMLinkState.Detached) {
      const addName = () => snapshot.addString(DETACHED_PREFIX + snapshot.rawName(ordinal));
      // Nodes with the same name index share one new string, so a thousand equal names add one
      // entry.
      snapshot.setNodeNameIndex(ordinal, getWithDefault(detachedNames, snapshot.nodeNameIndex(ordinal), addName));
      detached.push(ordinal);
    }
  };
  const follows = (type: number) =>
    type !== snapshot.edgeHiddenType && type !== snapshot.edgeInvisibleType && type !== snapshot.edgeWeakType;
  const spread = (stack: number[], state: number) => {
    const visit = (child: number) => mark(child, state);
    while (stack.length) {
      snapshot.iterateFilteredChildren(stack.pop() as number, follows, visit);
    }
  };

  // Nodes with a state of their own are marked before the spreading starts, so a neighbour can't
  // override it.
  for (let ordinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
    const state = snapshot.detachedness(ordinal);
    if (state !== DOMLinkState.Unknown) {
      mark(ordinal, state);
    }
  }
  // Attached has to go first: a node that both kinds reach is then visited already when the
  // detached walk arrives.
  spread(attached, DOMLinkState.Attached);
  spread(detached, DOMLinkState.Detached);
  release(visited);
  console.timeEnd('propagateDOMState');
}

/** The `NodeFlags` of every node, by ordinal. */
export function calculateFlags(snapshot: HeapSnapshot): Uint8Array {
  const {nodeCount, firstEdgeIndexes, edgeFieldsCount, rootNodeOrdinal} = snapshot;
  const flags = new Uint8Array(nodeCount);
  for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
    if (
      snapshot.nodeType(ordinal) === snapshot.nodeNativeType &&
      snapshot.rawName(ordinal).startsWith(DETACHED_PREFIX)
    ) {
      flags[ordinal] = NodeFlags.detachedDOMTreeNode;
    }
  }

  // One entry per node is enough, since a node is stacked at most once per flag, and the first
  // walk leaves the stack empty for the second.
  const stack = new Uint32Array(nodeCount);
  const spread = (flag: number, startsAt: (rootEdge: number) => boolean, skippedTypes: number[]) => {
    const isSkipped = Uint8Array.from(snapshot.edgeTypes, (_, type) => Number(skippedTypes.includes(type)));
    let size = 0;
    const reach = (target: number) => {
      if (!(flags[target] & flag)) {
        flags[target] |= flag;
        stack[size++] = target;
      }
    };
    snapshot.impliedRoots().forEach(reach);
    for (
      let edge = firstEdgeIndexes[rootNodeOrdinal];
      edge < firstEdgeIndexes[rootNodeOrdinal + 1];
      edge += edgeFieldsCount
    ) {
      if (startsAt(edge)) {
        reach(snapshot.edgeTarget(edge));
      }
    }
    while (size) {
      const ordinal = stack[--size];
      for (
        let edge = firstEdgeIndexes[ordinal], end = firstEdgeIndexes[ordinal + 1];
        edge < end;
        edge += edgeFieldsCount
      ) {
        if (!isSkipped[snapshot.edgeType(edge)]) {
          reach(snapshot.edgeTarget(edge));
        }
      }
    }
  };

  // The listed types are skipped while walking on from a reached node; an edge in the loop over
  // the root's edges is judged by the callback alone.
  spread(NodeFlags.canBeQueried, edge => !snapshot.isSynthetic(snapshot.edgeTarget(edge)), [
    snapshot.edgeHiddenType,
    snapshot.edgeInvisibleType,
    snapshot.edgeInternalType,
    snapshot.edgeWeakType,
  ]);
  spread(
    NodeFlags.pageObject,
    edge =>
      snapshot.edgeType(edge) === snapshot.edgeShortcutType ||
      (snapshot.edgeType(edge) === snapshot.edgeElementType &&
        snapshot.isDocumentDOMTreesRoot(snapshot.edgeTarget(edge))),
    [snapshot.edgeWeakType],
  );
  release(stack);
  return flags;
}
