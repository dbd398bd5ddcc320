/*
 * Keeps the nodes the user ignores and derives the retainers' distances from them. Each change to
 * the set recalculates the distances without those nodes, then searches for weak map entries that
 * no longer hold their value. `retainerDistance` combines both results, and uses the snapshot's
 * own distances while nothing is ignored.
 */
import {Multimap} from '#core/platform/MapUtilities.ts';
import {baseUnreachableDistance} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {calculateDistances, noDistance} from './distances.ts';
import type {JSHeapSnapshot} from './JSHeapSnapshot.ts';

/** The distances of the retainers list, where the user can ignore nodes to see what else holds an object. */
export class RetainersView {
  readonly #snapshot: JSHeapSnapshot;
  /** Ordinals. */
  readonly #ignoredNodes = new Set<number>();
  /**
   * Edge indexes, not ordinals. Derived from the ignored nodes by `#update`.
   */
  readonly #ignoredEdges = new Set<number>();
  /** Null while nothing is ignored. */
  #distances: Int32Array | null = null;

  constructor(snapshot: JSHeapSnapshot) {
    this.#snapshot = snapshot;
  }

  setIgnored(ordinal: number, ignored: boolean): void {
    if (ignored) {
      this.#ignoredNodes.add(ordinal);
    } else {
      this.#ignoredNodes.delete(ordinal);
    }
    this.#update();
  }

  unignoreAll(): void {
    this.#ignoredNodes.clear();
    this.#update();
  }

  hasIgnoredNodes(): boolean {
    return this.#ignoredNodes.size > 0;
  }

  isNodeIgnored(ordinal: number): boolean {
    return this.#ignoredNodes.has(ordinal);
  }

  retainerDistance(edgeIndex: number, retainingOrdinal: number): number {
    if (this.#ignoredEdges.has(edgeIndex)) {
      return baseUnreachableDistance;
    }
    return (this.#distances ?? this.#snapshot.nodeDistances)[retainingOrdinal];
  }

  #update(): void {
    // These edges were found for the previous set of nodes, and some may count again now.
    this.#ignoredEdges.clear();
    this.#distances = this.hasIgnoredNodes() ? calculateDistances(this.#snapshot, this.#ignoredNodes) : null;
    if (this.#distances) {
      this.#ignoreBrokenWeakMapEntries(this.#distances);
    }
  }

  /** When the key or the table of an entry is unreachable, neither of them retains the value. */
  #ignoreBrokenWeakMapEntries(distances: Int32Array): void {
    const snapshot = this.#snapshot;
    const {firstEdgeIndexes, edgeFieldsCount} = snapshot;
    // Maps the ordinal of a value to the entries that have lost their key or table.
    const entriesByValue = new Multimap<number, string>();
    for (let ordinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
      if (distances[ordinal] !== noDistance) {
        continue;
      }
      for (let edge = firstEdgeIndexes[ordinal]; edge < firstEdgeIndexes[ordinal + 1]; edge += edgeFieldsCount) {
        const entry = snapshot.weakMapEntryOfEdge(edge);
        if (entry) {
          entriesByValue.set(snapshot.edgeTarget(edge), entry.duplicatedPart);
        }
      }
    }
    // The first pass saw only edges from unreachable nodes. If just the key is unreachable, the
    // table's edge to the value is found here through the shared `duplicatedPart`, and both get
    // the unreachable distance.
    const {firstRetainerIndex, retainingEdges} = snapshot.retention;
    for (const value of entriesByValue.keysArray()) {
      for (const edge of retainingEdges.subarray(firstRetainerIndex[value], firstRetainerIndex[value + 1])) {
        const entry = snapshot.weakMapEntryOfEdge(edge);
        if (entry && entriesByValue.hasValue(value, entry.duplicatedPart)) {
          this.#ignoredEdges.add(edge);
        }
      }
    }
  }
}
