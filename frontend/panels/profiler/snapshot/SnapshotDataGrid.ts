import * as i18n from '#core/i18n/i18n.ts';
import type {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {type ColumnDescriptor, Order} from '#ui/legacy/components/data_grid/DataGrid.ts';
import type {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import {ViewportDataGrid} from '#ui/legacy/components/data_grid/ViewportDataGrid.ts';
import type {DataDisplayDelegate} from '../ProfileHeader.ts';
import {HeapObjectDataGridNode} from './HeapObjectDataGridNode.ts';
import {inBackground} from './HeapSnapshotWorkerProxy.ts';
import type {SnapshotProxy} from './proxies.ts';
import {SnapshotRow} from './SnapshotDataGridNode.ts';

const UIStrings = {
  distance: 'Distance',
  shallowSize: 'Shallow size',
  retainedSize: 'Retained size',
  distanceFromWindowObject: 'The fewest references that lead here from the global object',
  sizeOfTheObjectItselfInBytes: 'The size of the object itself',
  sizeOfTheObjectPlusTheGraphIt: 'What would be freed together with the object',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/SnapshotDataGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** What the grids and their rows need of the view. */
export interface GridOwner {
  /** See `HeapSnapshotHeader`. It can go while the view is shown. */
  readonly heapProfilerModel: HeapProfilerModel | null;
  dataDisplayDelegate: DataDisplayDelegate;
}

export function numericColumn(id: string, title: string, width: number, sort?: Order): ColumnDescriptor {
  return {id, title, width: `${width}px`, fixedWidth: true, sortable: true, sort};
}

/** The columns of a grid of objects or classes, at first sorted by the given one. */
export function objectColumns(firstTitle: string, sortedBy: 'distance' | 'retainedSize'): ColumnDescriptor[] {
  const byDistance = sortedBy === 'distance';
  return [
    {id: 'object', title: firstTitle, disclosure: true, sortable: true},
    numericColumn('distance', i18nString(UIStrings.distance), 70, byDistance ? Order.Ascending : undefined),
    numericColumn('shallowSize', i18nString(UIStrings.shallowSize), 110),
    numericColumn('retainedSize', i18nString(UIStrings.retainedSize), 110, byDistance ? undefined : Order.Descending),
  ];
}

const TOOLTIPS = {
  distance: UIStrings.distanceFromWindowObject,
  shallowSize: UIStrings.sizeOfTheObjectItselfInBytes,
  retainedSize: UIStrings.sizeOfTheObjectPlusTheGraphIt,
};

/** The base of a snapshot's grids. Only the rows in view are in the page, however long a list is. */
export abstract class SnapshotDataGrid extends ViewportDataGrid<SnapshotRow> {
  readonly dataDisplayDelegate: DataDisplayDelegate;
  readonly #owner: GridOwner;
  snapshot: SnapshotProxy | null = null;

  constructor(owner: GridOwner, displayName: string, columns: ColumnDescriptor[]) {
    super({displayName, columns});
    this.#owner = owner;
    this.dataDisplayDelegate = owner.dataDisplayDelegate;
    for (const [columnId, tooltip] of Object.entries(TOOLTIPS)) {
      if (this.columns[columnId]) {
        this.headerTableHeader(columnId).title = i18nString(tooltip);
      }
    }
    this.asWidget().setMinimumSize(50, 25);
    this.addEventListener('SortingChanged', () => inBackground(this.sortingChanged()));
    this.setRowContextMenuCallback((menu, row) => {
      if (row instanceof HeapObjectDataGridNode) {
        row.populateContextMenu(menu);
      }
    });
  }

  get heapProfilerModel(): HeapProfilerModel | null {
    return this.#owner.heapProfilerModel;
  }

  /** Completes when the first rows are there. */
  abstract setDataSource(snapshot: SnapshotProxy): Promise<void>;
  protected abstract sortingChanged(): Promise<void>;

  /** How many children a row fetches at a time. */
  defaultPopulateCount(): number {
    return 100;
  }

  /** Expands the grid up to the object. Null when the grid doesn't list it, or can't look for it. */
  async revealObjectByHeapSnapshotId(_id: number): Promise<SnapshotRow | null> {
    return null;
  }

  override wasShown(): void {
    super.wasShown();
    this.scheduleUpdate();
  }

  /** The selection neither moves to a neighbour nor is announced while rows are taken out and put back. */
  keepingSelection(change: () => void): void {
    const selected = this.selectedNode;
    selected?.deselect(true);
    change();
    let top: DataGridNode | null = selected;
    while (top?.parent) {
      top = top.parent;
    }
    if (top === this.rootNode()) {
      selected?.select(true);
    } else if (selected) {
      this.dispatchEventToListeners('DeselectedNode');
    }
  }

  /** Replaces the top rows. Those that are not among the new ones are disposed. */
  protected setTopLevelNodes(rows: readonly SnapshotRow[]): void {
    const root = this.rootNode();
    const oldRows = root.children;
    this.keepingSelection(() => {
      root.removeChildren();
      for (const row of rows) {
        root.appendChild(row);
      }
    });
    for (const row of oldRows) {
      if (!row.parent && row instanceof SnapshotRow) {
        row.dispose();
      }
    }
  }
}
