/*
 * Shows the functions that allocated, with counts and sizes, and their callers below them. The
 * snapshot delivers the top functions once, and sorting makes new rows from that list. Callers are
 * fetched when a row is first expanded. One answer can hold a whole chain of single callers, which
 * is put in and opened in one go down to the point where the callers branch.
 */
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DEFAULT_COMPARATOR} from '#core/platform/ArrayUtilities.ts';
import {withThousandsSeparator} from '#core/platform/NumberUtilities.ts';
import type {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import type {AllocationStackFrame, SerializedAllocationNode} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {Order} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {beautifyFunctionName} from '#ui/legacy/dom/Labels.ts';
import {createValueCell} from '../valueCell.ts';
import {inBackground} from './HeapSnapshotWorkerProxy.ts';
import type {SnapshotProxy} from './proxies.ts';
import {type GridOwner, numericColumn, SnapshotDataGrid} from './SnapshotDataGrid.ts';
import {SnapshotRow} from './SnapshotDataGridNode.ts';

const UIStrings = {
  allocation: 'Allocation',
  liveCount: 'Live count',
  count: 'Count',
  liveSize: 'Live size',
  size: 'Size',
  function: 'Function',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/AllocationTraceDataGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type NumberField = 'liveCount' | 'count' | 'liveSize' | 'size';

/** Null for a function without a script. */
export function linkifyAllocationFrame(
  linkifier: Linkifier,
  model: HeapProfilerModel | null,
  {scriptId, scriptName, line, column}: Omit<AllocationStackFrame, 'functionName'>,
): HTMLElement | null {
  // They count from 1, and are 0 where the engine doesn't know them.
  const options = {columnNumber: Math.max(0, column - 1), inlineFrameIndex: 0, className: 'profile-node-file'};
  return scriptId
    ? linkifier.maybeLinkifyScriptLocation(
        model?.target() ?? null,
        String(scriptId),
        scriptName,
        Math.max(0, line - 1),
        options,
      )
    : null;
}

/** An allocating function, with its callers below. */
export class AllocationTraceDataGridNode extends SnapshotRow {
  declare protected readonly grid: AllocationTraceDataGrid;
  readonly allocationNode: SerializedAllocationNode;
  /**
   * True once the callers have been asked for, or when they came along with the answer to a row
   * further up.
   */
  #isPopulated = false;
  #link: HTMLElement | null = null;

  constructor(grid: AllocationTraceDataGrid, node: SerializedAllocationNode) {
    super(grid, node.hasChildren);
    this.allocationNode = node;
  }

  /** Callers are expanded further as long as there is only one. */
  override expand(): void {
    super.expand();
    // The first expansion only starts the fetch, which calls expand() again when the rows are
    // there. That second call takes the other branch and goes on to a single child.
    if (this.expanded && !this.#isPopulated) {
      inBackground(this.#fetchCallers());
    } else if (this.children.length === 1) {
      this.children[0].expand();
    }
  }

  async #fetchCallers(): Promise<void> {
    // Set before the await, so that expanding again in the meantime doesn't fetch and append the
    // callers twice.
    this.#isPopulated = true;
    const callers = await this.grid.snapshot?.allocationNodeCallers(this.allocationNode.id);
    let parent: AllocationTraceDataGridNode = this;
    // Each caller becomes the parent of the next. With single callers X and Y and branching
    // callers P and Q, X goes below this row, Y below X, and both P and Q below Y.
    for (const node of callers?.nodesWithSingleCaller ?? []) {
      const row = new AllocationTraceDataGridNode(this.grid, node);
      // Its callers are the rows that follow in this same answer, so it must not fetch them
      // itself.
      row.#isPopulated = true;
      parent.appendChild(row);
      parent = row;
    }
    for (const row of this.grid.createRows(callers?.branchingCallers ?? [])) {
      parent.appendChild(row);
    }
    // A row that was collapsed during the fetch stays collapsed.
    if (this.expanded) {
      this.expand();
    }
  }

  override createCell(columnId: string): HTMLElement {
    const node = this.allocationNode;
    if (columnId !== 'name') {
      // Matches size and liveSize, which are bytes. The two counts get thousands separators.
      const format = /size/i.test(columnId) ? bytesToString : withThousandsSeparator;
      return createValueCell(this, columnId, format(node[columnId as NumberField]));
    }
    const cell = this.createTD(columnId);
    // Kept for the next time that the cell is made. Appending the same element moves it from the
    // old cell to the new one.
    this.#link ??= linkifyAllocationFrame(this.grid.linkifier, this.grid.heapProfilerModel, node);
    cell.append(this.#link ?? '', beautifyFunctionName(node.name));
    return cell;
  }
}

/** The functions that allocated during a timeline. */
export class AllocationTraceDataGrid extends SnapshotDataGrid {
  readonly linkifier = new Linkifier();
  #topNodes: SerializedAllocationNode[] = [];

  constructor(owner: GridOwner) {
    super(owner, i18nString(UIStrings.allocation), [
      numericColumn('liveCount', i18nString(UIStrings.liveCount), 75),
      numericColumn('count', i18nString(UIStrings.count), 65),
      numericColumn('liveSize', i18nString(UIStrings.liveSize), 75),
      numericColumn('size', i18nString(UIStrings.size), 75, Order.Descending),
      {id: 'name', title: i18nString(UIStrings.function), disclosure: true, sortable: true},
    ]);
  }

  override async setDataSource(snapshot: SnapshotProxy): Promise<void> {
    this.snapshot = snapshot;
    this.#topNodes = await snapshot.allocationTracesTops();
    await this.sortingChanged();
  }

  /** In the grid's order. */
  createRows(nodes: readonly SerializedAllocationNode[]): AllocationTraceDataGridNode[] {
    const field = this.sortColumnId() as NumberField | 'name';
    const direction = this.isSortOrderAscending() ? 1 : -1;
    // Sorts a copy, so #topNodes keeps its order. When descending, 3 against 8 compares as -1,
    // times -1 gives 1, and 8 comes first.
    return nodes
      .toSorted((a, b) => DEFAULT_COMPARATOR(a[field], b[field]) * direction)
      .map(node => new AllocationTraceDataGridNode(this, node));
  }

  protected override async sortingChanged(): Promise<void> {
    // The rows are all made anew, so the links of the old ones are given up first. Expanded
    // callers have to be opened again.
    this.linkifier.reset();
    this.setTopLevelNodes(this.createRows(this.#topNodes));
  }

  dispose(): void {
    this.linkifier.dispose();
  }
}
