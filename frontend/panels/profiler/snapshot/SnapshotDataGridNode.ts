import {Mutex} from '#core/common/async/Mutex.ts';
import {formatBytesToKb} from '#core/i18n/ByteUtilities.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {
  baseSystemDistance,
  type ComparatorConfig,
  type Edge,
  type ItemsRange,
  type Node,
} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {ShowMoreDataGridNode} from '#ui/legacy/components/data_grid/ShowMoreDataGridNode.ts';
import {ViewportDataGridNode} from '#ui/legacy/components/data_grid/ViewportDataGridNode.ts';
import {createValueCell} from '../valueCell.ts';
import {inBackground} from './HeapSnapshotWorkerProxy.ts';
import type {ItemProvider} from './proxies.ts';
import type {SnapshotDataGrid} from './SnapshotDataGrid.ts';

export type ObjectContent = RemoteObject | {description: string; link: string};

export function toPercentString(percent: number): string {
  return `${percent.toFixed(0)}\u00a0%`;
}

export function toUIDistance(distance: number): string {
  return distance >= 0 && distance < baseSystemDistance ? String(distance) : '\u2212';
}

/** A row of any grid of a heap snapshot. */
export class SnapshotRow extends ViewportDataGridNode {
  /** Unlike `dataGrid`, this is known while the row is not in the grid. */
  protected readonly grid: SnapshotDataGrid;

  constructor(grid: SnapshotDataGrid, hasChildren: boolean) {
    super(null, hasChildren);
    this.grid = grid;
  }

  override nodeSelfHeight(): number {
    return 20;
  }

  /** The cells that class and object rows share. Other columns show the row's data. */
  protected createMeasureCell(
    columnId: string,
    values: {distance: number; shallowSize: number; retainedSize: number},
  ): HTMLElement {
    if (columnId === 'shallowSize' || columnId === 'retainedSize') {
      const total = this.grid.snapshot?.totalSize;
      const percent = toPercentString(total ? (100 * values[columnId]) / total : 0);
      return createValueCell(this, columnId, formatBytesToKb(values[columnId]), percent);
    }
    const fallback = columnId === 'distance' ? toUIDistance(values.distance) : '';
    return createValueCell(this, columnId, String(this.data[columnId] ?? fallback));
  }

  /** Frees what the row and those below it hold in the worker. */
  dispose(): void {
    for (const child of this.children) {
      if (child instanceof SnapshotRow) {
        child.dispose();
      }
    }
  }
}

/** A row whose children are sorted in the worker and fetched in pages. Show-more rows stand for those not fetched. */
export abstract class SnapshotDataGridNode extends SnapshotRow {
  #provider: ItemProvider | null = null;
  /** Sorting and fetching take turns, so that no page of an old order lands among those of a new one. */
  readonly #turns = new Mutex();
  #populated: Promise<void> | null = null;
  #isDisposed = false;
  /** In the order of their positions. Null until the first page has told the length of the list. */
  #gaps: ShowMoreDataGridNode[] | null = null;
  readonly #rowsByHash = new Map<number, SnapshotDataGridNode>();

  protected abstract createProvider(): ItemProvider;
  /** For the grid's current sort column and order. */
  protected abstract comparator(): ComparatorConfig;
  protected abstract createChildNode(item: Node | Edge): SnapshotDataGridNode;

  protected provider(): ItemProvider {
    this.#provider ??= this.createProvider();
    return this.#provider;
  }

  protected get isDisposed(): boolean {
    return this.#isDisposed;
  }

  override dispose(): void {
    this.#isDisposed = true;
    this.#provider?.dispose();
    this.#provider = null;
    super.dispose();
  }

  /** Fetches on expansion only. The grid would also call `populate` for every row that the arrow keys pass. */
  override expand(): void {
    super.expand();
    if (this.expanded) {
      inBackground(this.ensurePopulated());
    }
  }

  /** Completes when the first page is there. */
  ensurePopulated(): Promise<void> {
    this.#populated ??= this.#sortProvider().then(() => this.populateChildren(0));
    return this.#populated;
  }

  /** Leaves it to the caller which positions are fetched. */
  protected expandWithoutPopulate(): Promise<void> {
    this.#populated ??= this.#sortProvider();
    this.expand();
    return this.#populated;
  }

  #sortProvider(): Promise<void> {
    return this.inTurn(provider => provider.sortAndRewind(this.comparator()));
  }

  /** Does nothing once the row is disposed. */
  protected inTurn<T>(work: (provider: ItemProvider) => Promise<T>): Promise<T | undefined> {
    return this.#turns.run(() => (this.#isDisposed ? undefined : work(this.provider())));
  }

  /** Fetches the positions from one up to the other, by default one page. */
  populateChildren(from: number, to = from + this.grid.defaultPopulateCount()): Promise<void> {
    return this.inTurn(provider => this.#fetch(provider, from, to, page => this.#merge(page)));
  }

  async #fetch(provider: ItemProvider, from: number, to: number, take: (page: ItemsRange) => void): Promise<void> {
    for (let next = from, end = to; next < end && !this.#isDisposed; ) {
      const pageEnd = Math.min(next + this.grid.defaultPopulateCount(), end);
      const page = await provider.serializeItemsRange(next, pageEnd);
      if (!this.#isDisposed) {
        take(page);
      }
      next = pageEnd;
      end = Math.min(end, page.totalLength);
    }
  }

  /** Where among the children a position lies, or the gap that holds it. */
  #childIndexOf(position: number): number {
    let index = position;
    for (const {startPosition, endPosition} of this.#gaps ?? []) {
      if (startPosition < position) {
        index -= Math.min(endPosition - 1, position) - startPosition;
      }
    }
    return index;
  }

  /** Null for a position that was not fetched. */
  childForPosition(position: number): SnapshotDataGridNode | null {
    const child = this.children[this.#childIndexOf(position)];
    return child instanceof SnapshotDataGridNode ? child : null;
  }

  #createGap(start: number, end: number): ShowMoreDataGridNode {
    return new ShowMoreDataGridNode(
      (from, to) => inBackground(this.populateChildren(from, to)),
      start,
      end,
      this.grid.defaultPopulateCount(),
    );
  }

  /** Fills what the page covers of the gaps. Positions that are there already are skipped. */
  #merge({startPosition, endPosition, totalLength, items}: ItemsRange): void {
    if (!this.#gaps) {
      this.#gaps = totalLength ? [this.#createGap(0, totalLength)] : [];
      if (totalLength) {
        this.appendChild(this.#gaps[0]);
      }
    }
    for (const gap of [...this.#gaps]) {
      const from = Math.max(gap.startPosition, startPosition);
      const to = Math.min(gap.endPosition, endPosition);
      if (from >= to) {
        continue;
      }
      // New rows go in before the gap, which keeps what is left behind them.
      let index = this.#childIndexOf(gap.startPosition);
      if (from > gap.startPosition) {
        const before = this.#createGap(gap.startPosition, from);
        this.insertChild(before, index++);
        this.#gaps.splice(this.#gaps.indexOf(gap), 0, before);
      }
      for (const item of items.slice(from - startPosition, to - startPosition)) {
        this.insertChild(this.#rowFor(item), index++);
      }
      if (to < gap.endPosition) {
        gap.setStartPosition(to);
      } else {
        this.removeChild(gap);
        this.#gaps.splice(this.#gaps.indexOf(gap), 1);
      }
    }
  }

  /** The same row as before a re-sort, with its expansion and its children. */
  #rowFor(item: Node | Edge): SnapshotDataGridNode {
    const hash = 'edgeIndex' in item ? item.edgeIndex : item.id;
    const row = this.#rowsByHash.get(hash) ?? this.createChildNode(item);
    this.#rowsByHash.set(hash, row);
    return row;
  }

  /** Fetches as many children as before in the grid's new order, and the same below them. */
  async sort(): Promise<void> {
    if (!this.#populated) {
      return;
    }
    await this.inTurn(async provider => {
      await provider.sortAndRewind(this.comparator());
      const pages: ItemsRange[] = [];
      await this.#fetch(provider, 0, this.#rowsByHash.size || this.grid.defaultPopulateCount(), page =>
        pages.push(page),
      );
      this.grid.keepingSelection(() => {
        this.removeChildren();
        this.#gaps = null;
        for (const page of pages) {
          this.#merge(page);
        }
      });
      for (const [hash, row] of this.#rowsByHash) {
        if (row.parent !== this) {
          row.dispose();
          this.#rowsByHash.delete(hash);
        }
      }
    });
    await Promise.all([...this.#rowsByHash.values()].map(row => row.sort()));
  }
}
