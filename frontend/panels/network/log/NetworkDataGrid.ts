import type {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import {SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import type {ViewportDataGridNode} from '#ui/legacy/components/data_grid/ViewportDataGridNode.ts';
import type {NetworkNode} from './NetworkDataGridNode.ts';
import type {RowComparator} from './requestComparators.ts';

/**
 * The grid of the request log. Filtered rows keep their place, so hiding 100,000 rows only takes one pass over them.
 */
export class NetworkDataGrid extends SortableDataGrid<NetworkNode> {
  /** The visible rows in order; null when they must be collected again. */
  #listed: ViewportDataGridNode[] | null = null;

  #sortRows: (rows: NetworkNode[]) => void = () => {};

  readonly #ownScroller = this.scrollContainer;

  /** The waterfall has the scroll bar, so the columns extend to the edge. */
  override setScrollContainer(scrollContainer: HTMLElement): void {
    super.setScrollContainer(scrollContainer);
    this.setCornerShown(!this.element.classList.contains('data-grid-fits-viewport'));
    this.updateWidths();
  }

  protected override setCornerShown(isShown: boolean): void {
    super.setCornerShown(isShown && this.scrollContainer === this.#ownScroller);
  }

  /** Keeps the selected row in view while rows are added, until the user scrolls to the end. */
  holdPosition(): void {
    this.follower.hold();
  }

  /**
   * Call this after the user has sorted the rows. The log follows new rows at its end only in the order of time; any
   * other order shows its first rows.
   */
  showSorted(isByTime: boolean): void {
    this.setEnableAutoScrollToBottom(isByTime);
    if (!isByTime) {
      this.scroller.scrollTop = 0;
      this.follower.moved(0);
    }
  }

  /** Whether the key scrolls the list. */
  scrollByKey(key: string): boolean {
    const {scroller} = this;
    const page =
      scroller.clientHeight - this.headerHeightInScroller() - (this.filteredNodes()[0]?.nodeSelfHeight() ?? 0);
    switch (key) {
      case 'Home':
        this.follower.willScroll(true);
        scroller.scrollTop = 0;
        return true;
      case 'PageUp':
        this.follower.willScroll(true);
        scroller.scrollTop -= page;
        return true;
      case 'PageDown':
        scroller.scrollTop += page;
        return true;
      case 'End':
        this.follower.follow();
        this.scheduleUpdate();
        return true;
    }
    return false;
  }

  /** Call this before the user scrolls. */
  willScroll(isUpwards: boolean): void {
    this.follower.willScroll(isUpwards);
  }

  override update(): void {
    if (!this.selectedNode) {
      this.follower.release();
    }
    super.update();
  }

  /**
   * Sorts new rows in. A selected row that is in view keeps its position on the screen, even if rows are inserted above
   * it.
   */
  sortInNewRows(sort: () => void): void {
    const row = this.selectedNode;
    const {isHeld, isScrolling} = this.follower;
    const staysInPlace = row !== null && isHeld && !isScrolling && this.visibleNodes.includes(row);
    const index = staysInPlace ? this.filteredNodes().indexOf(row) : 0;
    sort();
    this.updateInstantly();
    const shift = staysInPlace ? this.filteredNodes().indexOf(row) - index : 0;
    if (shift) {
      this.scroller.scrollTop += shift * row!.nodeSelfHeight();
      this.follower.moved(this.scroller.scrollTop);
      this.updateInstantly();
    }
  }

  override passesFilters(node: DataGridNode): boolean {
    return !(node as NetworkNode).isFilteredOut;
  }

  override filteredNodes(): ViewportDataGridNode[] {
    this.#listed ??= this.rootNode()
      .flatChildren()
      .filter(node => this.passesFilters(node));
    return this.#listed;
  }

  /** Call this when rows were moved, hidden or shown. */
  listingChanged(): void {
    this.#listed = null;
    this.scheduleUpdateStructure();
  }

  /** Appends a top-level row without visiting the others. */
  appendRow(node: NetworkNode): void {
    this.rootNode().appendChild(node);
    if (this.passesFilters(node)) {
      this.#listed?.push(node);
    }
  }

  sortRequests(comparator: RowComparator, reverseMode: boolean): void {
    const {entryOf, compareEntries} = comparator;
    this.#sortRows = rows => {
      const entries = rows.map(entryOf).sort(reverseMode ? (a, b) => compareEntries(b, a) : compareEntries);
      for (const [index, {node}] of entries.entries()) {
        rows[index] = node;
      }
    };
    this.sortNodes((a, b) => comparator(a as NetworkNode, b as NetworkNode), reverseMode);
    this.listingChanged();
  }

  override sortRows(rows: NetworkNode[]): void {
    this.#sortRows(rows);
  }

  // All rows have the same height, so positions need no summing up.

  override contentHeight(): number {
    const nodes = this.filteredNodes();
    return nodes.length && nodes.length * nodes[0].nodeSelfHeight();
  }

  override calculateVisibleNodes(viewHeight: number, scrollTop: number) {
    const nodes = this.filteredNodes();
    const height = nodes[0]?.nodeSelfHeight() ?? 1;
    const offset = Math.min(nodes.length, Math.max(0, Math.ceil(scrollTop / height) - 1));
    const end = Math.min(nodes.length, Math.max(offset, Math.ceil((scrollTop + viewHeight) / height)));
    return {
      topPadding: offset * height,
      bottomPadding: (nodes.length - end) * height,
      contentHeight: (end - offset) * height,
      visibleNodes: nodes.slice(offset, end),
      offset,
    };
  }

  /** Whether a new or changed row, and the group that it belongs to, are in the right order with their neighbours. */
  isInOrder(node: NetworkNode): boolean {
    const {parent, previousSibling, nextSibling} = node;
    return !(
      (previousSibling && this.sortingFunction(previousSibling, node) > 0) ||
      (nextSibling && this.sortingFunction(node, nextSibling) > 0) ||
      (parent && !parent.isRoot && !this.isInOrder(parent))
    );
  }
}
