import type {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import {type NodeComparator, SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import type {ViewportDataGridNode} from '#ui/legacy/components/data_grid/ViewportDataGridNode.ts';
import type {NetworkNode} from './NetworkDataGridNode.ts';

/** Rows that the log's filters hide stay where they are, so that hiding 100,000 of them costs no more than a walk. */
export class NetworkDataGrid extends SortableDataGrid<NetworkNode> {
  /** The shown rows in order; null when they must be gathered anew. */
  #listed: ViewportDataGridNode[] | null = null;

  readonly #ownScroller = this.scrollContainer;

  /** Beside the waterfall, which has the scroll bar then, the columns reach to the edge. */
  override setScrollContainer(scrollContainer: HTMLElement): void {
    super.setScrollContainer(scrollContainer);
    this.setCornerShown(!this.element.classList.contains('data-grid-fits-viewport'));
    this.updateWidths();
  }

  protected override setCornerShown(isShown: boolean): void {
    super.setCornerShown(isShown && this.scrollContainer === this.#ownScroller);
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
      this.keepScrollingToBottom = end === nodes.length;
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
