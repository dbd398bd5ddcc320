import type {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import {type NodeComparator, SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import type {ViewportDataGridNode} from '#ui/legacy/components/data_grid/ViewportDataGridNode.ts';
import type {NetworkNode} from './NetworkDataGridNode.ts';

/** How long a busy browser takes to scroll to where it was sent, in milliseconds. */
const SCROLL_DURATION = 1000;

/** Rows that the log's filters hide stay where they are, so that hiding 100,000 of them costs no more than a walk. */
export class NetworkDataGrid extends SortableDataGrid<NetworkNode> {
  /** The shown rows in order; null when they must be gathered anew. */
  #listed: ViewportDataGridNode[] | null = null;

  readonly #ownScroller = this.scrollContainer;

  /** A row was chosen since one scrolled to the end. */
  #isHeld = false;
  #lastTop = 0;
  #reachedEndAt = -Infinity;
  #movedUpAt = -Infinity;
  #scrolledAt = -Infinity;
  /** The scroll positions of the end for the last moment: rows may come while one scrolls there. */
  #ends = [{time: 0, top: 0}];

  /** Beside the waterfall, which has the scroll bar then, the columns reach to the edge. */
  override setScrollContainer(scrollContainer: HTMLElement): void {
    super.setScrollContainer(scrollContainer);
    this.setCornerShown(!this.element.classList.contains('data-grid-fits-viewport'));
    this.updateWidths();
  }

  protected override setCornerShown(isShown: boolean): void {
    super.setCornerShown(isShown && this.scrollContainer === this.#ownScroller);
  }

  /** The chosen row stays in view, however many rows come, until one scrolls to the end. */
  holdPosition(): void {
    this.#isHeld = true;
    this.#scrolledAt = -Infinity;
    this.#reachedEndAt = -Infinity;
    this.#lastTop = this.scroller.scrollTop;
    this.stopScrollingToBottom();
  }

  /** Whether the key is one of those that scroll whatever one reads. */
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

  /** Whether the list has just been scrolled to its end, which it follows from then on. */
  #hasReachedEnd(scrollTop: number): boolean {
    const now = performance.now();
    const lastTop = this.#lastTop;
    this.#lastTop = scrollTop;
    if (scrollTop !== lastTop) {
      this.#scrolledAt = now;
    }
    // The rest of a smooth scroll still goes to where the end was.
    const isDownwards = scrollTop > lastTop || now - this.#reachedEndAt < SCROLL_DURATION / 4;
    if (this.enableAutoScrollToBottom && isDownwards && scrollTop >= this.#recentEnd() - 1) {
      this.#reachedEndAt = scrollTop > lastTop ? now : this.#reachedEndAt;
      this.#follow();
      return true;
    }
    if (scrollTop < lastTop) {
      this.#movedUpAt = now;
      // Where new rows come in at the top, that is where one follows them.
      this.#isHeld &&= scrollTop > 0;
    }
    return false;
  }

  /** Before one scrolls. Were the list moved for its rows' sake now, a browser would forget where it scrolls. */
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

  /** Sorts new rows in. A chosen row that is in view stays where it is, also when they come in above it. */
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

  /** Rows have moved, or are hidden or shown that weren't before. */
  listingChanged(): void {
    this.#listed = null;
    this.scheduleUpdateStructure();
  }

  /** A new top row, at the end. However many there are, the others aren't looked at. */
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

  // All rows are equally high, so nothing has to be summed up.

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
      // The last row is still in view when one begins to scroll up.
      const isMovingUp = performance.now() - this.#movedUpAt < SCROLL_DURATION / 4;
      // An update may see where one has scrolled before the browser tells.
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

  /** Whether a row that came or changed stands right beside its neighbours. */
  isInOrder(node: NetworkNode): boolean {
    const {previousSibling, nextSibling} = node;
    return !(
      (previousSibling && this.sortingFunction(previousSibling, node) > 0) ||
      (nextSibling && this.sortingFunction(node, nextSibling) > 0)
    );
  }
}
