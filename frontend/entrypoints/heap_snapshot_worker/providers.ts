/*
 * Serves nodes and edges as sorted windows of a long list. The indexes are collected once, and
 * sortAndRewind just records the comparator; the sorting happens in serializeItemsRange, in place
 * and for the window asked for. The base class tracks which ends of the list are already in final
 * order, while the subclasses say how two items compare by a field. Comparisons reuse two cursors
 * instead of making objects.
 */
import {sortRange} from '#core/platform/ArrayUtilities.ts';
import type {
  ComparatorConfig,
  Edge,
  ItemsRange,
  Node,
  SortField,
} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {type HeapSnapshotEdge, HeapSnapshotNode} from './cursors.ts';
import type {JSHeapSnapshot} from './JSHeapSnapshot.ts';

interface Cursor<Item> {
  moveTo(index: number): this;
  serialize(): Item;
}

function compareValues<T>(a: T, b: T): number {
  return a < b ? -1 : Number(a > b);
}

/**
 * The field is the name of a method of the node, so the two names that belong to edges have to be
 * handled before this is called.
 */
function compareNodes(a: HeapSnapshotNode, b: HeapSnapshotNode, field: SortField): number {
  if (field === '!edgeName' || field === '!edgeDistance') {
    throw new Error('Invalid field name');
  }
  return compareValues(a[field](), b[field]());
}

/** A long list that is read in windows. It sorts only as much as the windows need. */
export abstract class HeapSnapshotItemProvider<Item extends Node | Edge, ItemCursor extends Cursor<Item>> {
  /** Yields the indexes of the items; it can be walked more than once. */
  readonly #listItems: () => Iterable<number>;
  readonly #cursors: [ItemCursor, ItemCursor];
  #iterationOrder: number[] | null = null;
  #currentComparator: ComparatorConfig | null = null;
  /**
   * This many items at the start of the order, and likewise at its end, stand where a full sort
   * would put them.
   */
  #sortedPrefixLength = 0;
  #sortedSuffixLength = 0;

  constructor(listItems: () => Iterable<number>, createCursor: () => ItemCursor) {
    this.#listItems = listItems;
    this.#cursors = [createCursor(), createCursor()];
  }

  protected abstract compareField(a: ItemCursor, b: ItemCursor, field: SortField, ascending: boolean): number;

  protected iterationOrder(): number[] {
    this.#iterationOrder ??= Array.from(this.#listItems());
    return this.#iterationOrder;
  }

  /** A total order: items with equal keys stand in the order of their indexes. */
  protected compare(indexA: number, indexB: number): number {
    const config = this.#currentComparator;
    if (!config || indexA === indexB) {
      return indexA - indexB;
    }
    const a = this.#cursors[0].moveTo(indexA);
    const b = this.#cursors[1].moveTo(indexB);
    return (
      this.compareField(a, b, config.fieldName1, config.ascending1) ||
      this.compareField(a, b, config.fieldName2, config.ascending2) ||
      indexA - indexB
    );
  }

  isEmpty(): boolean {
    return Boolean(this.#listItems()[Symbol.iterator]().next().done);
  }

  sortAndRewind(comparator: ComparatorConfig): void {
    this.#currentComparator = comparator;
    this.#sortedPrefixLength = 0;
    this.#sortedSuffixLength = 0;
  }

  serializeItemsRange(requestedBegin: number, requestedEnd: number): ItemsRange<Item> {
    if (requestedBegin > requestedEnd) {
      throw new Error(`Start position > end position: ${requestedBegin} > ${requestedEnd}`);
    }
    const order = this.iterationOrder();
    // A window past the end is clamped: with 10 items, 8 to 20 becomes 8 to 10, and 15 to 20
    // becomes the empty 10 to 10.
    const end = Math.min(requestedEnd, order.length);
    const begin = Math.min(requestedBegin, end);
    const suffixStart = order.length - this.#sortedSuffixLength;
    if (this.#currentComparator && this.#sortedPrefixLength < end && begin < suffixStart) {
      sortRange(order, (a, b) => this.compare(a, b), this.#sortedPrefixLength, suffixStart - 1, begin, end - 1);
      // The prefix grows only if the window touches it. In a list of 1000, a window from 0 to 100
      // makes it 100, and 100 to 200 makes it 200; then 500 to 600 leaves it at 200, as the items
      // between aren't in order yet.
      if (begin <= this.#sortedPrefixLength) {
        this.#sortedPrefixLength = end;
      }
      if (end >= suffixStart) {
        this.#sortedSuffixLength = order.length - begin;
      }
    }
    const items = order.slice(begin, end).map(index => this.#cursors[0].moveTo(index).serialize());
    return {startPosition: begin, endPosition: end, totalLength: order.length, items};
  }
}

export class HeapSnapshotNodesProvider extends HeapSnapshotItemProvider<Node, HeapSnapshotNode> {
  readonly #snapshot: JSHeapSnapshot;

  /**
   * The iterable has to restart for each walk: from a one-shot generator, isEmpty would take the
   * first item and the order would lack it.
   */
  constructor(snapshot: JSHeapSnapshot, nodeIndexes: Iterable<number>) {
    super(
      () => nodeIndexes,
      () => new HeapSnapshotNode(snapshot),
    );
    this.#snapshot = snapshot;
  }

  protected override compareField(
    a: HeapSnapshotNode,
    b: HeapSnapshotNode,
    field: SortField,
    ascending: boolean,
  ): number {
    return compareNodes(a, b, field) * (ascending ? 1 : -1);
  }

  /** The position of the object in the current order, or -1. Nothing is sorted for it. */
  nodePosition(objectId: number): number {
    const order = this.iterationOrder();
    const node = new HeapSnapshotNode(this.#snapshot);
    const wanted = order.find(index => node.moveTo(index).id() === objectId);
    if (wanted === undefined) {
      return -1;
    }
    // Counting the items that come before the wanted one gives its place in a full sort, because
    // no two different indexes compare as equal.
    return order.reduce((position, index) => position + Number(this.compare(index, wanted) < 0), 0);
  }
}

/** The edges or the retainers of a node. */
export class HeapSnapshotEdgesProvider extends HeapSnapshotItemProvider<Edge, HeapSnapshotEdge> {
  /** The items are the indexes from `begin` up to `end`, in steps, that pass the filter, and the `further` ones. */
  constructor(
    {begin, end, step, further = []}: {begin: number; end: number; step: number; further?: readonly number[]},
    createCursor: () => HeapSnapshotEdge,
    filter: (edge: HeapSnapshotEdge) => boolean,
  ) {
    // Each walk gets its own generator and cursor, so it can restart and doesn't move the cursors
    // that compare uses. The further indexes aren't filtered.
    super(function* () {
      const edge = createCursor();
      for (let index = begin; index < end; index += step) {
        if (filter(edge.moveTo(index))) {
          yield index;
        }
      }
      yield* further;
    }, createCursor);
  }

  protected override compareField(
    a: HeapSnapshotEdge,
    b: HeapSnapshotEdge,
    field: SortField,
    ascending: boolean,
  ): number {
    const direction = ascending ? 1 : -1;
    if (field === '!edgeDistance') {
      return compareValues(a.getValueForSorting(field), b.getValueForSorting(field)) * direction;
    }
    if (field !== '!edgeName') {
      return compareNodes(a.node(), b.node(), field) * direction;
    }
    const nameA = a.name();
    const nameB = b.name();
    // The prototype comes last in both directions.
    if (nameA === '__proto__' || nameB === '__proto__') {
      return Number(nameA === '__proto__') - Number(nameB === '__proto__');
    }
    // Ascending, names that are strings come before the others: if just a has one, 0 - 1 gives -1.
    // Within a kind the names themselves decide.
    return (Number(b.hasStringName()) - Number(a.hasStringName()) || compareValues(nameA, nameB)) * direction;
  }
}
