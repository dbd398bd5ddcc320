import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {Aggregate, AggregateForDiff, Diff} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import type {NodePredicate} from './filters.ts';
import type {JSHeapSnapshot} from './JSHeapSnapshot.ts';
import {release} from './release.ts';

/**
 * Names a class the same way in every snapshot of a process. Constructors of one name at different places in the
 * source are different classes.
 */
export function classKey(snapshot: JSHeapSnapshot, ordinal: number): string {
  const location = snapshot.nodeType(ordinal) === snapshot.nodeObjectType ? snapshot.locations.get(ordinal) : null;
  return [location?.scriptId, location?.lineNumber, location?.columnNumber, snapshot.className(ordinal)].join(',');
}

/** The classes of the accepted nodes, by class key. Nodes without a size of their own are left out. */
export function buildAggregates(snapshot: JSHeapSnapshot, accepts: NodePredicate): Map<string, Aggregate> {
  const {nodeCount, nodeFieldCount, nodeDistances, locations} = snapshot;
  // Classes are numbered from 1, so that no text is built or looked up for each node.
  const classNumbers = new Uint32Array(nodeCount);
  const numberByKey = new Map<string, number>();
  const numberByLocationAndName = new Map<number, Map<number, number>>();
  const createMap = () => new Map<number, number>();
  const classes: Aggregate[] = [];

  const classNumberOf = (ordinal: number): number => {
    const location = snapshot.nodeType(ordinal) === snapshot.nodeObjectType ? locations.numberOf(ordinal) : 0;
    const numberByName = getWithDefault(numberByLocationAndName, location, createMap);
    return numberByName.get(snapshot.classIndex(ordinal)) ?? addClass(ordinal, numberByName);
  };
  const addClass = (ordinal: number, numberByName: Map<number, number>): number => {
    const name = snapshot.className(ordinal);
    const number = getWithDefault(numberByKey, classKey(snapshot, ordinal), () =>
      classes.push({count: 0, distance: nodeDistances[ordinal], self: 0, maxRet: 0, name, idxs: new Uint32Array()}),
    );
    numberByName.set(snapshot.classIndex(ordinal), number);
    return number;
  };

  let total = 0;
  for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
    const selfSize = snapshot.selfSize(ordinal);
    if (selfSize && accepts(ordinal)) {
      classNumbers[ordinal] = classNumberOf(ordinal);
      const aggregate = classes[classNumbers[ordinal] - 1];
      aggregate.count++;
      aggregate.self += selfSize;
      aggregate.distance = Math.min(aggregate.distance, nodeDistances[ordinal]);
      total++;
    }
  }

  // One array holds the node indexes of all classes, one class after the other.
  const indexes = new Uint32Array(total);
  const nextPosition = new Uint32Array(classes.length + 1);
  let start = 0;
  for (const [index, aggregate] of classes.entries()) {
    nextPosition[index + 1] = start;
    aggregate.idxs = indexes.subarray(start, start + aggregate.count);
    start += aggregate.count;
  }
  for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
    if (classNumbers[ordinal]) {
      indexes[nextPosition[classNumbers[ordinal]]++] = ordinal * nodeFieldCount;
    }
  }

  calculateClassesRetainedSize(snapshot, classes, classNumbers);
  release(classNumbers);
  return new Map([...numberByKey].map(([key, number]) => [key, classes[number - 1]]));
}

/** Sums the retained sizes of the nodes that no other node of their class dominates. */
function calculateClassesRetainedSize(snapshot: JSHeapSnapshot, classes: Aggregate[], classNumbers: Uint32Array): void {
  const {dominatorsTree, firstDominatedNodeIndex, dominatedNodes, retainedSizes} = snapshot.retention;
  const root = snapshot.rootNodeOrdinal;
  /** For each class, how many of its nodes lie on the path from the root to the current node. */
  const onPath = new Uint32Array(classes.length + 1);
  const nextChild = firstDominatedNodeIndex.slice();
  const enter = (ordinal: number) => {
    const number = classNumbers[ordinal];
    if (!onPath[number]++ && number) {
      classes[number - 1].maxRet += retainedSizes[ordinal];
    }
  };
  enter(root);
  for (let current: number = root; ; ) {
    if (nextChild[current] < firstDominatedNodeIndex[current + 1]) {
      current = (dominatedNodes[nextChild[current]++] / snapshot.nodeFieldCount) >>> 0;
      enter(current);
    } else if (current === root) {
      break;
    } else {
      onPath[classNumbers[current]]--;
      current = dominatorsTree[current];
    }
  }
  release(nextChild);
}

/** The objects of a class, ordered by id. */
export function listForDiff(snapshot: JSHeapSnapshot, {name, idxs}: Aggregate): AggregateForDiff {
  const {nodeFieldCount} = snapshot;
  const idOf = (nodeIndex: number) => snapshot.nodeId(nodeIndex / nodeFieldCount);
  const indexes = idxs.toSorted((a, b) => idOf(a) - idOf(b));
  return {
    name,
    indexes,
    ids: indexes.map(idOf),
    selfSizes: indexes.map(index => snapshot.selfSize(index / nodeFieldCount)),
  };
}

/** Null when the class has the same objects in both snapshots. */
export function calculateDiffForClass(base?: AggregateForDiff, current?: AggregateForDiff): Diff | null {
  const missingFrom = (own?: AggregateForDiff, other?: AggregateForDiff) => {
    const otherIds = other?.ids ?? [];
    const indexes: number[] = [];
    let size = 0;
    for (let i = 0, j = 0; own && i < own.ids.length; i++) {
      while (j < otherIds.length && otherIds[j] < own.ids[i]) {
        j++;
      }
      if (otherIds[j] !== own.ids[i]) {
        indexes.push(own.indexes[i]);
        size += own.selfSizes[i];
      }
    }
    return {indexes: Uint32Array.from(indexes), count: indexes.length, size};
  };
  const added = missingFrom(current, base);
  const removed = missingFrom(base, current);
  if (!added.count && !removed.count) {
    return null;
  }
  return {
    name: (current ?? base)?.name ?? '',
    addedCount: added.count,
    removedCount: removed.count,
    addedSize: added.size,
    removedSize: removed.size,
    deletedIndexes: removed.indexes,
    addedIndexes: added.indexes,
    countDelta: added.count - removed.count,
    sizeDelta: added.size - removed.size,
  };
}
