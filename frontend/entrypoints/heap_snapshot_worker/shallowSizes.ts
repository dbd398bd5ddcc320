/*
 * Walks the edges from ordinary nodes into internal parts and notes for each part which node owns
 * it, then adds the part's size to that owner. Sizes are moved and not created, so their sum over
 * the snapshot stays the same.
 */
import type {HeapSnapshot} from './HeapSnapshot.ts';
import {release} from './release.ts';

/**
 * The two highest values are markers, so ordinals have to stay below them.
 */
const UNVISITED = 0xffffffff;
const SHARED = 0xfffffffe;
const MAX_SELF_SIZE = 0xffffffff;

/** Moves the size of internal parts, such as backing stores, to the object that alone owns them. */
export function calculateShallowSizes(snapshot: HeapSnapshot): void {
  // Without user roots the snapshot was taken to show the engine's internals as they are.
  if (!snapshot.userRoots().length) {
    return;
  }
  const {nodeCount, firstEdgeIndexes, edgeFieldsCount} = snapshot;
  if (nodeCount >= SHARED) {
    throw new Error('Too many nodes for calculateShallowSizes');
  }
  const owners = new Uint32Array(nodeCount);
  for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
    const type = snapshot.nodeType(ordinal);
    const isPart =
      type === snapshot.nodeHiddenType ||
      type === snapshot.nodeArrayType ||
      (type === snapshot.nodeNativeType && snapshot.rawName(ordinal) === 'system / ExternalStringData');
    owners[ordinal] = isPart ? UNVISITED : ordinal;
  }

  const stack: number[] = [];
  for (let start = nodeCount - 1; start >= 0; start--) {
    if (owners[start] !== start) {
      continue;
    }
    for (let ordinal: number | undefined = start; ordinal !== undefined; ordinal = stack.pop()) {
      // Read when the node is popped, so a part that has become shared meanwhile passes that on.
      const owner = owners[ordinal];
      for (
        let edge = firstEdgeIndexes[ordinal], end = firstEdgeIndexes[ordinal + 1];
        edge < end;
        edge += edgeFieldsCount
      ) {
        const target = snapshot.edgeTarget(edge);
        const known = owners[target];
        if (
          known !== target &&
          known !== owner &&
          known !== SHARED &&
          snapshot.edgeType(edge) !== snapshot.edgeWeakType
        ) {
          // A part reached from owners 5 and 9 becomes shared and stays so. It is stacked at most
          // twice, which ends the walk on cycles.
          owners[target] = known === UNVISITED ? owner : SHARED;
          stack.push(target);
        }
      }
    }
  }

  for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
    const owner = owners[ordinal];
    if (owner === ordinal || owner >= SHARED || owner === snapshot.rootNodeOrdinal || snapshot.isSynthetic(owner)) {
      continue;
    }
    const size = snapshot.selfSize(owner) + snapshot.selfSize(ordinal);
    // If the sum doesn't fit 32 bits, the part keeps its own size.
    if (size <= MAX_SELF_SIZE) {
      snapshot.setSelfSize(owner, size);
      snapshot.setSelfSize(ordinal, 0);
    }
  }
  release(owners);
}
