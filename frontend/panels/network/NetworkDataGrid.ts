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
        this.leaveEnd();
        scroller.scrollTop = 0;
        return true;
      case 'PageUp':
        this.leaveEnd();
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
    let keepsPosition = isFromUser;
    if (isFromUser && this.enableAutoScrollToBottom) {
      const {scrollTop} = this.scroller;
      const now = performance.now();
      // The rest of a smooth scroll still goes to where the end was.
      const isDownwards = scrollTop > this.#lastTop || now - this.#reachedEndAt < SCROLL_DURATION / 4;
      if (isDownwards && scrollTop >= this.#recentEnd() - 1) {
        this.#reachedEndAt = scrollTop > this.#lastTop ? now : this.#reachedEndAt;
        this.#follow();
        keepsPosition = false;
      } else if (scrollTop < this.#lastTop) {
        this.#movedUpAt = now;
      }
      this.#lastTop = scrollTop;
    }
    super.scheduleUpdate(keepsPosition);
  }

  /** Before one scrolls up. Were the list moved to its end once more, a browser would forget where it scrolls. */
  leaveEnd(): void {
    this.#movedUpAt = performance.now();
    this.#reachedEndAt = -Infinity;
    this.stopScrollingToBottom();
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
    const isInView = row !== null && this.visibleNodes.includes(row);
    const index = isInView ? this.filteredNodes().indexOf(row) : 0;
    sort();
    this.updateInstantly();
    const shift = isInView ? this.filteredNodes().indexOf(row) - index : 0;
    if (shift) {
      this.scroller.scrollTop += shift * row!.nodeSelfHeight();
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
      this.keepScrollingToBottom = end === nodes.length && !isHeld && !isMovingUp;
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
