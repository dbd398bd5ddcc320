/*
 * Provides the class rows of two grids, a summary of one snapshot and a comparison of two. A row
 * carries its own figures in values, keyed by column id, and gets its objects page by page from a
 * provider. For a comparison, that provider joins two others into one list, with the added objects
 * first, and marks every item. The mark later tells which snapshot an object's row belongs to.
 */
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import {withThousandsSeparator} from '#core/platform/NumberUtilities.ts';
import {
  type AggregateSummary,
  type ComparatorConfig,
  comparatorConfig,
  type DiffForClass,
  type ItemsRange,
  type Node,
  type NodeFilter,
} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {InstanceDataGridNode} from './HeapObjectDataGridNode.ts';
import type {ItemProvider, SnapshotProxy} from './proxies.ts';
import type {SnapshotDataGrid} from './SnapshotDataGrid.ts';
import {SnapshotDataGridNode} from './SnapshotDataGridNode.ts';

/** A top row of the Summary or Comparison grid, which sort and filter these themselves. */
export abstract class ClassRow extends SnapshotDataGridNode {
  readonly classKey: string;
  readonly name: string;
  /** By column id. */
  abstract readonly values: Readonly<Record<string, number>>;
  protected readonly snapshot: SnapshotProxy;

  constructor(grid: SnapshotDataGrid, snapshot: SnapshotProxy, classKey: string, name: string) {
    super(grid, true);
    this.snapshot = snapshot;
    this.classKey = classKey;
    this.name = name;
  }
}

/** A class in the summary, with its instances below. */
export class ClassDataGridNode extends ClassRow {
  override readonly values: {distance: number; shallowSize: number; retainedSize: number};
  readonly #count: number;
  readonly #filter: NodeFilter;

  constructor(
    grid: SnapshotDataGrid,
    snapshot: SnapshotProxy,
    classKey: string,
    aggregate: AggregateSummary,
    filter: NodeFilter,
  ) {
    super(grid, snapshot, classKey, aggregate.name);
    // The keys have to be the column ids, because cells are looked up by them.
    this.values = {distance: aggregate.distance, shallowSize: aggregate.self, retainedSize: aggregate.maxRet};
    this.#count = aggregate.count;
    this.#filter = filter;
  }

  protected override createProvider(): ItemProvider {
    return this.snapshot.createNodesProviderForClass(this.classKey, this.#filter);
  }

  protected override createChildNode(node: Node): InstanceDataGridNode {
    return new InstanceDataGridNode(this.grid, this.snapshot, node, false);
  }

  /**
   * Translates the grid's column into fields of the objects below, whose names may differ:
   * shallowSize sorts by selfSize. The second field decides ties, so that equal objects keep a
   * fixed order across pages.
   */
  protected override comparator(): ComparatorConfig {
    const ascending = this.grid.isSortOrderAscending();
    const columnId = this.grid.sortColumnId();
    switch (columnId) {
      case 'object':
        return comparatorConfig('name', ascending, 'id', true);
      case 'distance':
        // Many objects share a distance, so the largest retained size comes first among them,
        // whichever way the column is sorted.
        return comparatorConfig('distance', ascending, 'retainedSize', false);
      case 'shallowSize':
        return comparatorConfig('selfSize', ascending, 'id', true);
      case 'retainedSize':
        return comparatorConfig('retainedSize', ascending, 'id', true);
      default:
        throw new Error(`Invalid sort column id ${columnId}`);
    }
  }

  override createCell(columnId: string): HTMLElement {
    if (columnId !== 'object') {
      return this.createMeasureCell(columnId, this.values);
    }
    const cell = this.createTD(columnId);
    cell.textContent = this.name;
    // The number of instances is only shown from 2 on, for example as ×3.
    if (this.#count > 1) {
      cell.createChild('span', 'objects-count').textContent = `\u00d7${this.#count}`;
    }
    return cell;
  }

  /** Fetches the page that begins with the object. Null when the class doesn't hold it under this filter. */
  async populateNodeBySnapshotObjectId(id: number): Promise<SnapshotDataGridNode | null> {
    const wasExpanded = this.expanded;
    // No rows are fetched yet, because the page to begin with depends on the position found next.
    await this.expandWithoutPopulate();
    // No answer at all is treated like a position that wasn't found.
    const position = (await this.inTurn(provider => provider.nodePosition(id))) ?? -1;
    if (position < 0) {
      this.expanded = wasExpanded;
      // The row counts as populated now, so it needs a page for when it is expanded.
      await this.populateChildren(0);
      return null;
    }
    await this.populateChildren(position);
    return this.childForPosition(position);
  }
}

/** The added objects of a class, followed by its deleted ones. They come from two workers. */
export class DiffInstancesProvider implements ItemProvider {
  readonly #added: ItemProvider;
  readonly #deleted: ItemProvider;
  readonly #addedCount: number;

  constructor(added: ItemProvider, deleted: ItemProvider, addedCount: number) {
    this.#added = added;
    this.#deleted = deleted;
    this.#addedCount = addedCount;
  }

  async serializeItemsRange(begin: number, end: number): Promise<ItemsRange> {
    const count = this.#addedCount;
    // Splits one range at the number of added objects. With 10 added, the range 5 to 15 asks for 5
    // to 10 of the added and 0 to 5 of the deleted ones. The range 12 to 20 becomes an empty 10 to
    // 10 and 2 to 10.
    const [added, deleted] = await Promise.all([
      this.#added.serializeItemsRange(Math.min(begin, count), Math.min(end, count)),
      this.#deleted.serializeItemsRange(Math.max(0, begin - count), Math.max(0, end - count)),
    ]);
    const items = [...added.items, ...deleted.items];
    for (const [index, item] of items.entries()) {
      item.isAddedNotRemoved = index < added.items.length;
    }
    // The end follows from the items received, so it is lower than the requested end when the list
    // runs out.
    return {startPosition: begin, endPosition: begin + items.length, totalLength: count + deleted.totalLength, items};
  }

  async sortAndRewind(comparator: ComparatorConfig): Promise<void> {
    // Each part is sorted by itself, so the added objects stay ahead of the deleted ones in any
    // order.
    await Promise.all([this.#added.sortAndRewind(comparator), this.#deleted.sortAndRewind(comparator)]);
  }

  async isEmpty(): Promise<boolean> {
    return false;
  }

  nodePosition(): never {
    throw new Error('Unreachable');
  }

  dispose(): void {
    this.#added.dispose();
    this.#deleted.dispose();
  }
}

/**
 * The sign of the delta plus 1 picks the prefix: -5 takes index 0, a minus sign, 0 takes the empty
 * prefix and 5 takes the plus. The formatter only gets the absolute value.
 */
function signed(delta: number, format: (value: number) => string): string {
  return ['\u2212', '', '+'][Math.sign(delta) + 1] + format(Math.abs(delta));
}

/** A class in a comparison. */
export class ClassDiffDataGridNode extends ClassRow {
  override readonly values: Readonly<Record<string, number>>;
  readonly #base: SnapshotProxy;
  readonly #deletedIndexes: Uint32Array;

  constructor(
    grid: SnapshotDataGrid,
    snapshot: SnapshotProxy,
    base: SnapshotProxy,
    classKey: string,
    diff: DiffForClass,
  ) {
    super(grid, snapshot, classKey, diff.name);
    // Takes the name and both index lists out, so that values holds just what the columns show.
    const {name: _name, addedIndexes: _added, deletedIndexes, ...values} = diff;
    this.values = values;
    this.#base = base;
    this.#deletedIndexes = deletedIndexes;
  }

  protected override createProvider(): ItemProvider {
    // Added objects exist only in the newer snapshot and deleted ones only in the base, so each
    // provider comes from its own. The count has to match the first provider's length, because
    // ranges are split there.
    return new DiffInstancesProvider(
      this.snapshot.createAddedNodesProvider(this.#base.uid, this.classKey),
      this.#base.createDeletedNodesProvider(this.#deletedIndexes),
      this.values['addedCount'],
    );
  }

  protected override createChildNode(node: Node): InstanceDataGridNode {
    return new InstanceDataGridNode(
      this.grid,
      node.isAddedNotRemoved ? this.snapshot : this.#base,
      node,
      !node.isAddedNotRemoved,
    );
  }

  protected override comparator(): ComparatorConfig {
    const ascending = this.grid.isSortOrderAscending();
    const columnId = this.grid.sortColumnId();
    switch (columnId) {
      case 'object':
        return comparatorConfig('name', ascending, 'id', true);
      // A single object has no count to sort by, so these columns list the objects by name,
      // ascending in either direction.
      case 'addedCount':
      case 'removedCount':
      case 'countDelta':
        return comparatorConfig('name', true, 'id', true);
      case 'addedSize':
      case 'removedSize':
      case 'sizeDelta':
        return comparatorConfig('selfSize', ascending, 'id', true);
      default:
        throw new Error(`Invalid sort column ${columnId}`);
    }
  }

  override createCell(columnId: string): HTMLElement {
    const cell = this.createTD(columnId);
    if (columnId === 'object') {
      cell.textContent = this.name;
    } else {
      const value = this.values[columnId];
      // Matches sizeDelta as well as addedSize and removedSize. Only the two delta columns get a
      // sign.
      const format = /size/i.test(columnId) ? bytesToString : withThousandsSeparator;
      cell.textContent = columnId.endsWith('Delta') ? signed(value, format) : format(value);
      cell.classList.add('numeric-column');
    }
    return cell;
  }
}
