/*
 * Lists heap objects grouped by class, either for one snapshot or as the difference between two.
 * Per-class records come from the snapshot proxy, are wrapped into rows and pass through
 * setClassRows, which sorts them and puts them at the top level. The summary grid compares the
 * filter it wants with the one it shows and fetches until they agree, with one shared promise for
 * callers that arrive meanwhile. The comparison grid fetches when its base is set, so its own
 * snapshot has to be set before that.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {DEFAULT_COMPARATOR} from '#core/platform/ArrayUtilities.ts';
import {type NodeFilter, nodeFiltersEqual} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {type ColumnDescriptor, Order} from '#ui/legacy/components/data_grid/DataGrid.ts';
import type {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import type {ToolbarInput} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {ClassDataGridNode, ClassDiffDataGridNode, type ClassRow} from './ClassDataGridNode.ts';
import {inBackground} from './HeapSnapshotWorkerProxy.ts';
import type {SnapshotProxy} from './proxies.ts';
import {type GridOwner, numericColumn, objectColumns, SnapshotDataGrid} from './SnapshotDataGrid.ts';
import type {SnapshotRow} from './SnapshotDataGridNode.ts';

const UIStrings = {
  constructorString: 'Constructor',
  heapSnapshotConstructors: 'Objects by constructor',
  heapSnapshotDiff: 'Comparison of two snapshots',
  New: '# New',
  Deleted: '# Deleted',
  Delta: '# Delta',
  allocSize: 'Alloc. size',
  freedSize: 'Freed size',
  sizeDelta: 'Size delta',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/ClassSummaryDataGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A grid whose top rows are classes. They are sorted and filtered here, their instances in the worker. */
abstract class ClassDataGrid<Row extends ClassRow> extends SnapshotDataGrid {
  /**
   * The array that was last given to setClassRows, sorted in place. Sorting again and looking up a
   * class both start from it.
   */
  protected classRows: Row[] = [];
  readonly #nameFilter: ToolbarInput;

  constructor(owner: GridOwner, nameFilter: ToolbarInput, displayName: string, columns: ColumnDescriptor[]) {
    super(owner, displayName, columns);
    this.#nameFilter = nameFilter;
    nameFilter.addEventListener('TextChanged', () => this.#applyNameFilter());
  }

  protected resetNameFilter(): void {
    if (this.#nameFilter.value()) {
      this.#nameFilter.setValue('', true);
    }
  }

  #applyNameFilter(): void {
    const text = this.#nameFilter.value().toLowerCase();
    // No text gives an empty list, not a filter with empty text. Otherwise there is exactly one
    // filter, which is why testNodeWithFilters reads just filters[0]. Both sides are lower-cased,
    // so case doesn't matter.
    this.setFilters(text ? [{text, negative: false}] : []);
    // A row that the new filter hides must not stay selected.
    if (this.selectedNode && !this.passesFilters(this.selectedNode)) {
      this.selectedNode.deselect();
    }
  }

  /** A row is hidden together with its class. */
  override testNodeWithFilters(node: DataGridNode): boolean {
    // Climbs until the parent is the root. An edge below an instance below a class thus ends at
    // the class row, and the cast to Row relies on the root's children being class rows.
    let top = node;
    while (top.parent && !top.parent.isRoot) {
      top = top.parent;
    }
    return (top as Row).name.toLowerCase().includes(this.filters[0].text ?? '');
  }

  protected setClassRows(rows: Row[]): void {
    const columnId = this.sortColumnId() ?? 'object';
    const direction = this.isSortOrderAscending() ? 1 : -1;
    const byName = (a: Row, b: Row) => DEFAULT_COMPARATOR(a.name, b.name);
    // Largest first. A missing size counts as 0, so two rows without one stay tied and keep the
    // order they had.
    const byRetainedSize = (a: Row, b: Row) => (b.values['retainedSize'] ?? 0) - (a.values['retainedSize'] ?? 0);
    const first = columnId === 'object' ? byName : (a: Row, b: Row) => a.values[columnId] - b.values[columnId];
    // A name can't break a tie between equal names, so the object column falls back on retained
    // size, and so does distance.
    const second = columnId === 'object' || columnId === 'distance' ? byRetainedSize : byName;
    // The direction applies to the first key alone. With distance descending, two rows at distance
    // 3 that retain 100 and 400 bytes compare as 0, and the second key puts the one with 400
    // first, just as it would ascending.
    this.classRows = rows.sort((a, b) => first(a, b) * direction || second(a, b));
    this.setTopLevelNodes(rows);
  }

  protected override async sortingChanged(): Promise<void> {
    this.setClassRows(this.classRows);
    await Promise.all(this.classRows.map(row => row.sort()));
  }
}

export class ClassSummaryDataGrid extends ClassDataGrid<ClassDataGridNode> {
  /** Null asks for an empty grid. */
  #wantedFilter: NodeFilter | null = {};
  /**
   * The filter that the present rows were fetched with, or null before the first answer and after
   * clear().
   */
  #shownFilter: NodeFilter | null = null;
  /**
   * The fetch loop under way, or null when idle.
   */
  #update: Promise<void> | null = null;
  /**
   * Counts the reveals, so that each can tell after its awaits whether a later one has begun.
   */
  #lastReveal = 0;

  constructor(owner: GridOwner, nameFilter: ToolbarInput) {
    super(
      owner,
      nameFilter,
      i18nString(UIStrings.heapSnapshotConstructors),
      objectColumns(i18nString(UIStrings.constructorString), 'retainedSize'),
    );
  }

  nodeFilter(): NodeFilter {
    return this.#wantedFilter ?? {};
  }

  override async setDataSource(snapshot: SnapshotProxy): Promise<void> {
    this.snapshot = snapshot;
    await this.#populate();
  }

  /** A filter that is chosen before the snapshot has arrived applies when it does. */
  setNodeFilter(filter: NodeFilter): void {
    this.#wantedFilter = filter;
    inBackground(this.#populate());
  }

  clear(): void {
    // With no wanted filter, #populate counts the grid as current. An answer that is still on its
    // way is then dropped, and its loop ends.
    this.#wantedFilter = this.#shownFilter = null;
    this.setClassRows([]);
  }

  /** One request is under way at a time. Of the filters that were chosen meanwhile, only the last is asked for. */
  #populate(): Promise<void> {
    const isCurrent = () =>
      !this.#wantedFilter || (this.#shownFilter && nodeFiltersEqual(this.#wantedFilter, this.#shownFilter));
    const catchUp = async (snapshot: SnapshotProxy) => {
      try {
        do {
          // Taken before the await, because the wanted filter can change during it. #shownFilter
          // must name the filter that the rows really belong to.
          const filter = this.nodeFilter();
          const aggregates = Object.entries(await snapshot.aggregatesWithFilter(filter));
          // Rows for an outdated filter are still shown until the next answer replaces them. They
          // are left out if clear() has come in between and nothing new was chosen.
          if (this.#wantedFilter) {
            this.#shownFilter = filter;
            this.setClassRows(
              aggregates.map(([key, aggregate]) => new ClassDataGridNode(this, snapshot, key, aggregate, filter)),
            );
          }
        } while (!isCurrent());
      } finally {
        // Runs after a failure too, so that a later call can try again. There is no await between
        // the last isCurrent check and this line, so no filter can be chosen unnoticed in the gap.
        this.#update = null;
      }
    };
    if (this.snapshot && !isCurrent()) {
      this.#update ??= catchUp(this.snapshot);
    }
    return this.#update ?? Promise.resolve();
  }

  /** A reveal that a later one has replaced gives its row without scrolling to it. */
  override async revealObjectByHeapSnapshotId(id: number): Promise<SnapshotRow | null> {
    const reveal = ++this.#lastReveal;
    const classKey = await this.snapshot?.nodeClassKey(id);
    // The rows may still belong to an earlier filter. The class is looked up after the wanted one
    // has been applied, and null is returned if it has no row there.
    await this.#populate();
    const classRow = this.classRows.find(row => row.classKey === classKey);
    if (!classRow) {
      return null;
    }
    // The text in the name filter could hide the very row that is to be revealed.
    this.resetNameFilter();
    const row = await classRow.populateNodeBySnapshotObjectId(id);
    if (row && reveal === this.#lastReveal) {
      this.ensureRowAttached(row);
    }
    return row;
  }
}

export class ComparisonDataGrid extends ClassDataGrid<ClassDiffDataGridNode> {
  /**
   * The base that was last asked for, by which a late answer is recognized as outdated.
   */
  #baseSnapshot: SnapshotProxy | null = null;

  constructor(owner: GridOwner, nameFilter: ToolbarInput) {
    super(owner, nameFilter, i18nString(UIStrings.heapSnapshotDiff), [
      {id: 'object', title: i18nString(UIStrings.constructorString), disclosure: true, sortable: true},
      numericColumn('addedCount', i18nString(UIStrings.New), 75),
      numericColumn('removedCount', i18nString(UIStrings.Deleted), 75),
      numericColumn('countDelta', i18nString(UIStrings.Delta), 65),
      numericColumn('addedSize', i18nString(UIStrings.allocSize), 75, Order.Descending),
      numericColumn('removedSize', i18nString(UIStrings.freedSize), 75),
      numericColumn('sizeDelta', i18nString(UIStrings.sizeDelta), 75),
    ]);
  }

  override defaultPopulateCount(): number {
    return 50;
  }

  override async setDataSource(snapshot: SnapshotProxy): Promise<void> {
    // Loads nothing by itself. The rows come from setBaseDataSource, which needs this snapshot.
    this.snapshot = snapshot;
  }

  /** The grid is empty without a base, and with the snapshot itself as its base. */
  async setBaseDataSource(base: SnapshotProxy | null): Promise<void> {
    const {snapshot} = this;
    if (base === this.#baseSnapshot) {
      return;
    }
    this.#baseSnapshot = base;
    // The rows of the former base go at once, not when the new comparison is ready.
    this.setClassRows([]);
    if (base && snapshot && base !== snapshot) {
      const diffs = Object.entries(await snapshot.compareWith(base));
      // If base A is followed by base B before A's answer arrives, the field holds B by then and
      // A's rows are discarded.
      if (this.#baseSnapshot === base) {
        this.setClassRows(diffs.map(([key, diff]) => new ClassDiffDataGridNode(this, snapshot, base, key, diff)));
      }
    }
  }
}
