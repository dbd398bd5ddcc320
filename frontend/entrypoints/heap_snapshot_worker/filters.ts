/*
 * Turns a filter request into a test on node ordinals and searches names with it. `createFilter`
 * only picks the kind of filter and its key; the costly work waits in `createPredicate`, so a
 * caller with a cached result for the key can skip it. Named filters either walk the graph with
 * some edges cut and compare the outcome with the snapshot's own distances, or group strings by
 * text. `search` runs the chosen predicate over the nodes and returns ids, not ordinals.
 */
import {createPlainTextSearchRegex} from '#core/platform/StringUtilities.ts';
import {createBitVector} from '#core/platform/TypedArrayUtilities.ts';
import type {NodeFilter, SearchConfig} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {bfs, type EdgeFilter, noDistance} from './distances.ts';
import {DOMLinkState} from './HeapSnapshot.ts';
import type {JSHeapSnapshot} from './JSHeapSnapshot.ts';
import {displayName, hasDerivedName, isFlatConsString} from './objectNames.ts';

export type NodePredicate = (ordinal: number) => boolean;

export interface Filter {
  /** Equal for filters that accept the same nodes. */
  key: string;
  /** May walk the whole graph, so it is only called when no cached result has the key. */
  createPredicate(): NodePredicate;
}

/** The engine names the edges to what the console holds. Which word it uses for the inspector is up to it. */
const CONSOLE_EDGE_NAME = / \/ \S+ console$/;

/**
 * The first criterion that is present wins: allocation node, then id range, then name. With none
 * of them, everything is accepted.
 */
export function createFilter(snapshot: JSHeapSnapshot, nodeFilter: NodeFilter): Filter {
  const {allocationNodeId, minNodeId, maxNodeId, filterName} = nodeFilter;
  if (typeof allocationNodeId === 'number') {
    if (!snapshot.allocationProfile) {
      throw new Error('Unable to create filter');
    }
    const traceIds = new Set(snapshot.allocationProfile.traceIds(allocationNodeId));
    return {
      key: `AllocationNodeId: ${allocationNodeId}`,
      createPredicate: () => ordinal => traceIds.has(snapshot.traceNodeId(ordinal)),
    };
  }
  if (typeof minNodeId === 'number' && typeof maxNodeId === 'number') {
    return {
      key: `NodeIdRange: ${minNodeId}..${maxNodeId}`,
      // The lower bound is excluded and the upper one included: 10..20 accepts ids 11 to 20.
      // Ranges that share a bound therefore never share a node.
      createPredicate: () => ordinal => snapshot.nodeId(ordinal) > minNodeId && snapshot.nodeId(ordinal) <= maxNodeId,
    };
  }
  if (filterName !== undefined) {
    // An unknown name gets a key here and throws only when the predicate is created.
    return {key: `NamedFilter: ${filterName}`, createPredicate: () => createNamedFilter(snapshot, filterName)};
  }
  return {key: 'allObjects', createPredicate: () => () => true};
}

function createNamedFilter(snapshot: JSHeapSnapshot, name: string): NodePredicate {
  switch (name) {
    case 'objectsRetainedByDetachedDomNodes':
      return lostWithout(
        snapshot,
        (_, edge) => snapshot.detachedness(snapshot.edgeTarget(edge)) === DOMLinkState.Detached,
      );
    case 'objectsRetainedByConsole':
      return lostWithout(
        snapshot,
        (ordinal, edge) => snapshot.isSynthetic(ordinal) && CONSOLE_EDGE_NAME.test(snapshot.edgeName(edge)),
      );
    case 'duplicatedStrings':
      return duplicatedStrings(snapshot);
    default:
      throw new Error('Invalid filter name');
  }
}

/** Accepts what is reachable now, but would not be without the edges that `isCut` names. */
function lostWithout(snapshot: JSHeapSnapshot, isCut: EdgeFilter): NodePredicate {
  const distances = new Int32Array(snapshot.nodeCount).fill(noDistance);
  // Implied roots are held without an edge, so the walk must start from them too. Otherwise they
  // would seem lost.
  const start = [snapshot.rootNodeOrdinal, ...snapshot.impliedRoots()];
  for (const ordinal of start) {
    // Only reachability matters here. Any value but `noDistance` marks a start node as visited.
    distances[ordinal] = 0;
  }
  bfs(snapshot, start, distances, (ordinal, edge) => !isCut(ordinal, edge));
  // The second condition leaves out nodes that had no distance even with all edges in place. If
  // the only path is root to A to B and the edge to A is cut, both are accepted; with another
  // uncut strong edge from the root to B, only A is.
  return ordinal => distances[ordinal] === noDistance && snapshot.nodeDistances[ordinal] !== noDistance;
}

function duplicatedStrings(snapshot: JSHeapSnapshot): NodePredicate {
  const duplicates = createBitVector(snapshot.nodeCount);
  const firstByText = new Map<string, number>();
  for (let ordinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
    const type = snapshot.nodeType(ordinal);
    // A flattened concatenation has the text of its own half, without holding a copy.
    if (
      (type !== snapshot.nodeStringType && type !== snapshot.nodeConsStringType) ||
      isFlatConsString(snapshot, ordinal)
    ) {
      continue;
    }
    const text = displayName(snapshot, ordinal);
    const first = firstByText.get(text);
    if (first === undefined) {
      firstByText.set(text, ordinal);
    } else {
      // The first holder is marked once a second turns up. For equal texts at ordinals 4, 9 and
      // 12, ordinal 9 marks 4 and 9, and 12 marks 4 again and itself.
      duplicates.setBit(first);
      duplicates.setBit(ordinal);
    }
  }
  return ordinal => duplicates.getBit(ordinal);
}

/** The ids of the objects whose names match, in node order. */
export function search(snapshot: JSHeapSnapshot, config: SearchConfig, nodeFilter: NodeFilter): number[] {
  const {query, isRegex, caseSensitive} = config;
  const pattern = isRegex ? new RegExp(query) : createPlainTextSearchRegex(query, caseSensitive ? '' : 'i');
  // Nodes share strings, so each string is tested once and looked up by name index below.
  const matchingStrings = Uint8Array.from(snapshot.strings, text => Number(pattern.test(text)));
  const accepts = createFilter(snapshot, nodeFilter).createPredicate();
  const ids: number[] = [];
  for (let ordinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
    if (!snapshot.selfSize(ordinal) || !accepts(ordinal)) {
      continue;
    }
    // A derived name is not the string at the node's name index, so it must be built and tested by
    // itself.
    const matches = hasDerivedName(snapshot, ordinal)
      ? pattern.test(displayName(snapshot, ordinal))
      : matchingStrings[snapshot.nodeNameIndex(ordinal)];
    if (matches) {
      ids.push(snapshot.nodeId(ordinal));
    }
  }
  return ids;
}
