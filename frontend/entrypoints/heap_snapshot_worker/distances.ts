import {baseSystemDistance, baseUnreachableDistance} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import type {HeapSnapshot} from './HeapSnapshot.ts';
import {release} from './release.ts';

/** The distance of unreachable nodes. It sorts after every real distance. */
export const noDistance = baseUnreachableDistance;

export type EdgeFilter = (ordinal: number, edgeIndex: number) => boolean;

/** Walks breadth-first from nodes that have a distance to those that have none. Weak edges are never followed. */
export function bfs(
  snapshot: HeapSnapshot,
  start: readonly number[],
  distances: Int32Array,
  follows: EdgeFilter,
): void {
  const {firstEdgeIndexes, edgeFieldsCount, edgeWeakType} = snapshot;
  // A node is queued when it gets its distance, so at most once.
  const queue = new Uint32Array(snapshot.nodeCount);
  queue.set(start);
  for (let next = 0, queued = start.length; next < queued; next++) {
    const ordinal = queue[next];
    const distance = distances[ordinal] + 1;
    for (
      let edge = firstEdgeIndexes[ordinal], end = firstEdgeIndexes[ordinal + 1];
      edge < end;
      edge += edgeFieldsCount
    ) {
      const target = snapshot.edgeTarget(edge);
      if (distances[target] === noDistance && snapshot.edgeType(edge) !== edgeWeakType && follows(ordinal, edge)) {
        distances[target] = distance;
        queue[queued++] = target;
      }
    }
  }
  release(queue);
}

/** Skips edges that would lead to short but meaningless paths. */
function createDistanceFilter(snapshot: HeapSnapshot): EdgeFilter {
  const halfReachedEntries = new Set<string>();
  return (ordinal, edge) => {
    const type = snapshot.nodeType(ordinal);
    if (type === snapshot.nodeHiddenType && snapshot.rawName(ordinal).startsWith('system / NativeContext')) {
      if (snapshot.edgeName(edge) === 'sloppy_function_map') {
        return false;
      }
    } else if (type === snapshot.nodeArrayType && snapshot.rawName(ordinal) === '(map descriptors)') {
      // Descriptor arrays are shared between maps, so these slots may belong to another map than the one we came from.
      const index = Number.parseInt(snapshot.edgeName(edge), 10);
      return !(index >= 2 && index % 3 === 1);
    }
    // The value of a WeakMap entry lives only while both its key and its table do.
    const entry = snapshot.weakMapEntryOfEdge(edge);
    if (entry && !halfReachedEntries.delete(entry.duplicatedPart)) {
      halfReachedEntries.add(entry.duplicatedPart);
      return false;
    }
    return true;
  };
}

/** The distance of every node from the user roots, by ordinal. No path leads through an ignored node. */
export function calculateDistances(snapshot: HeapSnapshot, ignored?: ReadonlySet<number>): Int32Array {
  const distances = new Int32Array(snapshot.nodeCount).fill(noDistance);
  const isUseful = createDistanceFilter(snapshot);
  const follows: EdgeFilter = ignored
    ? (ordinal, edge) => !ignored.has(snapshot.edgeTarget(edge)) && isUseful(ordinal, edge)
    : isUseful;

  const userRoots = snapshot.userRoots();
  const start = userRoots.filter(root => !ignored?.has(root));
  for (const root of start) {
    distances[root] = 1;
  }
  bfs(snapshot, start, distances, follows);
  distances[snapshot.rootNodeOrdinal] = userRoots.length ? baseSystemDistance : 0;
  bfs(snapshot, [snapshot.rootNodeOrdinal], distances, follows);
  return distances;
}
