import {type BitVector, createBitVector} from '#core/platform/TypedArrayUtilities.ts';
import type {HeapSnapshot} from './HeapSnapshot.ts';
import {NodeFlags} from './nodeFlags.ts';

/** One bit for each edge ordinal. Only essential edges count for dominators and retained sizes. */
export function initEssentialEdges(
  snapshot: HeapSnapshot,
  flags: Uint8Array,
): {essentialEdges: BitVector; weakEdges: BitVector} {
  const {firstEdgeIndexes, edgeFieldsCount} = snapshot;
  const essentialEdges = createBitVector(snapshot.edgeCount);
  const weakEdges = createBitVector(snapshot.edgeCount);
  for (let ordinal = 0, edgeOrdinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
    for (
      let edge = firstEdgeIndexes[ordinal], end = firstEdgeIndexes[ordinal + 1];
      edge < end;
      edge += edgeFieldsCount
    ) {
      if (snapshot.edgeType(edge) === snapshot.edgeWeakType) {
        weakEdges.setBit(edgeOrdinal);
      } else if (isEssentialStrongEdge(snapshot, flags, ordinal, edge)) {
        essentialEdges.setBit(edgeOrdinal);
      }
      edgeOrdinal++;
    }
  }
  return {essentialEdges, weakEdges};
}

function isEssentialStrongEdge(snapshot: HeapSnapshot, flags: Uint8Array, ordinal: number, edge: number): boolean {
  // The value of a WeakMap entry is charged to its key, not to the table.
  const entry = snapshot.weakMapEntryOfEdge(edge);
  if (entry && Number(entry.tableId) === snapshot.nodeId(ordinal)) {
    return false;
  }
  const target = snapshot.edgeTarget(edge);
  if (target === ordinal) {
    return false;
  }
  if (ordinal === snapshot.rootNodeOrdinal) {
    return true;
  }
  // What the engine or the debugger holds of the app's objects must not hide who in the app retains them.
  const entersPage = flags[target] & ~flags[ordinal] & NodeFlags.pageObject;
  return !entersPage && snapshot.edgeType(edge) !== snapshot.edgeShortcutType;
}
