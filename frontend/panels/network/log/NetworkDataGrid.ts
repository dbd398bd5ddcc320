import type {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import {type NodeComparator, SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import type {ViewportDataGridNode} from '#ui/legacy/components/data_grid/ViewportDataGridNode.ts';
import type {NetworkNode} from './NetworkDataGridNode.ts';

/** How long a busy browser takes to finish scrolling to a position, in milliseconds. */
const SCROLL_DURATION = 1000;

/**
 * The grid of the request log. Filtered rows keep their place, so hiding 100,000 rows only takes one pass over them.
 */
export class NetworkDataGrid extends SortableDataGrid<NetworkNode> {
  /** The visible rows in order; null when they must be collected again. */
  #listed: ViewportDataGridNode[] | null = null;

  readonly #ownScroller = this.scrollContainer;

  /** A row was selected since the list was last scrolled to its end. */
  #isHeld = false;
  #lastTop = 0;
  #reachedEndAt = -Infinity;
  #movedUpAt = -Infinity;
  #scrolledAt = -Infinity;
  /** Recent scroll offsets of the list's end. Rows may be added while the user scrolls there. */
  #ends = [{time: 0, top: 0}];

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
    this.#isHeld = true;
    this.#scrolledAt = -Infinity;
    this.#reachedEndAt = -Infinity;
    this.#lastTop = this.scroller.scrollTop;
    this.stopScrollingToBottom();
  }

  /** Whether the key scrolls the list. */
  scrollByKey(key: string): boolean {
    const {scroller} = this;
    const page =
      scroller.clientHeight - this.headerHeightInScroller() - (this.filteredNodes()[0]?.nodeSelfHeight() ?? 0);
    switch (key) {
      case 'Home':
        this.willScroll(true);
        scroller.scrollTop = 0;
        return true;
      case 'PageUp':
        this.willScroll(true);
        scroller.scrollTop -= page;
        return true;
      case 'PageDown':
        scroller.scrollTop += page;
        return true;
      case 'End':
        this.#follow();
        this.scheduleUpdate();
        return true;
    }
    return false;
  }

  override revealViewportNode(node: ViewportDataGridNode): void {
    super.revealViewportNode(node);
    this.#lastTop = this.scroller.scrollTop;
  }

  override scheduleUpdate(isFromUser = false): void {
    super.scheduleUpdate(isFromUser && !this.#hasReachedEnd(this.scroller.scrollTop));
  }

  /** Whether the user has just scrolled to the end. From then on the list follows new rows. */
  #hasReachedEnd(scrollTop: number): boolean {
    const now = performance.now();
    const lastTop = this.#lastTop;
    this.#lastTop = scrollTop;
    if (scrollTop !== lastTop) {
      this.#scrolledAt = now;
    }
    // A smooth scroll still ends at the list's former end.
    const isDownwards = scrollTop > lastTop || now - this.#reachedEndAt < SCROLL_DURATION / 4;
    if (this.enableAutoScrollToBottom && isDownwards && scrollTop >= this.#recentEnd() - 1) {
      this.#reachedEndAt = scrollTop > lastTop ? now : this.#reachedEndAt;
      this.#follow();
      return true;
    }
    if (scrollTop < lastTop) {
      this.#movedUpAt = now;
      // With the newest rows first, the list follows them at the top.
      this.#isHeld &&= scrollTop > 0;
    }
    return false;
  }

  /** Call this before the user scrolls. Moving the list for new rows now would interrupt the scrolling. */
  willScroll(isUpwards: boolean): void {
    this.#scrolledAt = performance.now();
    if (isUpwards) {
      this.#movedUpAt = this.#scrolledAt;
      this.#reachedEndAt = -Infinity;
      this.stopScrollingToBottom();
    }
  }

  #follow(): void {
    this.#isHeld = false;
    this.#movedUpAt = -Infinity;
    this.keepScrollingToBottom = true;
  }

  #rememberEnd(top: number): void {
    if (top !== this.#ends.at(-1)!.top) {
      this.#recentEnd();
      this.#ends.push({time: performance.now(), top});
    }
  }

  #recentEnd(): number {
    const start = performance.now() - SCROLL_DURATION;
    while (this.#ends.length > 1 && this.#ends[1].time <= start) {
      this.#ends.shift();
    }
    return Math.min(...this.#ends.map(({top}) => top));
  }

  /**
   * Sorts new rows in. A selected row that is in view keeps its position on the screen, even if rows are inserted above
   * it.
   */
  sortInNewRows(sort: () => void): void {
    const row = this.selectedNode;
    const isScrolling = performance.now() - this.#scrolledAt < SCROLL_DURATION / 4;
    const staysInPlace = row !== null && this.#isHeld && !isScrolling && this.visibleNodes.includes(row);
    const index = staysInPlace ? this.filteredNodes().indexOf(row) : 0;
    sort();
    this.updateInstantly();
    const shift = staysInPlace ? this.filteredNodes().indexOf(row) - index : 0;
    if (shift) {
      this.scroller.scrollTop += shift * row!.nodeSelfHeight();
      this.#lastTop = this.scroller.scrollTop;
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

  override sortNodes(comparator: NodeComparator, reverseMode: boolean): void {
    super.sortNodes(comparator, reverseMode);
    this.listingChanged();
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
    if (this.enableAutoScrollToBottom) {
      const isHeld = this.#isHeld && this.selectedNode !== null;
      // At the beginning of a scroll upwards, the last row is still visible.
      const isMovingUp = performance.now() - this.#movedUpAt < SCROLL_DURATION / 4;
      // An update may see the new offset before the scroll event arrives.
      const hasReachedEnd = !this.keepScrollingToBottom && scrollTop > this.#lastTop && this.#hasReachedEnd(scrollTop);
      this.keepScrollingToBottom = hasReachedEnd || (end === nodes.length && !isHeld && !isMovingUp);
      this.#lastTop = scrollTop;
      this.#rememberEnd(Math.max(0, nodes.length * height - viewHeight));
    }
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
