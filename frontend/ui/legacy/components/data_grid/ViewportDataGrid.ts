/*
 * Keeps only the rows that meet the scrolled area in the table and replaces the others with
 * padding above and below. Changes of filters, rows, size or scroll position lead to
 * `scheduleUpdate`, which merges them into one later call of `update`. That call settles the
 * scroll position, lets `calculateVisibleNodes` cut a slice out of the filtered list, and has
 * `#placeRows` bring the table in line with it. The filtered list and the result for each row are
 * cached separately, so every change must drop whichever of the two it makes outdated. The
 * follower takes part in each step that reads or sets the scroll position.
 */
import type {ParsedFilter} from '#models/text_utils/FilterParser.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {RowsOutOfView} from '#ui/legacy/lists/RowsOutOfView.ts';
import {DataGridImpl, type Parameters} from './DataGrid.ts';
import type {DataGridData, DataGridNode} from './DataGridNode.ts';
import {EndFollower} from './EndFollower.ts';
import {ViewportDataGridNode} from './ViewportDataGridNode.ts';

/**
 * Used in pixels while no data row is rendered, or while the rendered one has no height because
 * the grid is hidden.
 */
const DEFAULT_ROW_HEIGHT = 20;

interface VisibleNodes {
  /**
   * The summed heights of the filtered rows before and after the slice. With `contentHeight` they
   * add up to the height of the whole list, except for an inline grid, where all three are 0.
   */
  topPadding: number;
  bottomPadding: number;
  /** The height of the visible nodes. */
  contentHeight: number;
  visibleNodes: ViewportDataGridNode[];
  /** The index of the first visible node in the filtered list. */
  offset: number;
}

type RowTest = (node: DataGridNode) => boolean;

/**
 * Gives each grid its own label for its scheduled writes.
 */
let nextId = 0;

/**
 * A grid for long lists. Only visible rows are in the page. It can filter rows, and follow its end while rows are
 * appended.
 */
export class ViewportDataGrid<Row extends ViewportDataGridNode = ViewportDataGridNode> extends DataGridImpl<Row> {
  /**
   * The rows placed by the last update. `#placeRows` compares the next slice with this list to
   * find the rows to detach.
   */
  visibleNodes: readonly ViewportDataGridNode[] = [];
  enableAutoScrollToBottom = false;
  filters: readonly ParsedFilter[] = [];
  readonly id = nextId++;

  #rowTest: RowTest | null = null;
  #isStriped = false;
  #firstVisibleIsStriped = false;
  #isUpdateScheduled = false;
  protected readonly follower = new EndFollower();
  /**
   * The filtered list together with the flat list it was made from, which serves as the key of
   * this cache.
   */
  #filtered: {readonly flatNodes: ViewportDataGridNode[]; readonly nodes: ViewportDataGridNode[]} | null = null;
  /** The cached result of the filters for each row. */
  #passing = new WeakMap<DataGridNode, boolean>();
  readonly #rowsOutOfView = new RowsOutOfView<ViewportDataGridNode>();
  /**
   * Null means that the next call of `measuredRowHeight` has to measure.
   */
  #rowHeight: number | null = null;
  readonly #onScroll = (): void => {
    if (this.follower.scrolled(this.scroller.scrollTop)) {
      this.scheduleUpdate();
    }
  };

  constructor(parameters: Parameters<Row>) {
    super(parameters);
    // `filteredNodes` calls `flatChildren` on the root, so the root must be of this class too.
    this.setRootNode(new ViewportDataGridNode());
    // Scroll events of elements don't bubble. Whoever removes this listener must pass the same
    // capture flag.
    this.scroller.addEventListener('scroll', this.#onScroll, true);
  }

  override rootNode(): ViewportDataGridNode {
    return super.rootNode() as ViewportDataGridNode;
  }

  protected override createCreationNode(data: DataGridData, hasChildren: boolean): DataGridNode {
    const node = new ViewportDataGridNode(data, hasChildren);
    node.isCreationNode = true;
    return node;
  }

  // What is shown

  override setStriped(isStriped: boolean): void {
    this.#isStriped = isStriped;
    const [first] = this.visibleNodes;
    // Without a first row, the grid counts as starting with an odd one. So does a first row that
    // has just been filtered out, since its index is -1 and -1 % 2 is not 0.
    this.#updateStripesClass(!first || this.filteredNodes().indexOf(first) % 2 !== 0);
  }

  #updateStripesClass(firstIsOdd: boolean): void {
    this.element.classList.toggle('striped-data-grid', this.#isStriped && !firstIsOdd);
    this.element.classList.toggle('striped-data-grid-starts-with-odd', this.#isStriped && firstIsOdd);
  }

  /** Rows must pass all filters. */
  setFilters(filters: readonly ParsedFilter[]): void {
    // Lists are compared by identity, so a list that was changed in place has no effect. Callers
    // must pass a new one.
    if (this.filters !== filters) {
      this.filters = filters;
      this.#forgetFiltering();
      this.scheduleUpdate();
    }
  }

  /** Rows must also pass this test. Its results are cached until there is another test or the row changes. */
  setRowTest(test: RowTest | null): void {
    if (this.#rowTest !== test) {
      this.#rowTest = test;
      this.#forgetFiltering();
      this.scheduleUpdate();
    }
  }

  #isFiltering(): boolean {
    return this.filters.length > 0 || this.#rowTest !== null;
  }

  #forgetFiltering(): void {
    // Both caches must go together: a new list built from old results for each row would still be
    // the old selection.
    this.#passing = new WeakMap();
    this.#filtered = null;
  }

  override refreshHeader(): void {
    super.refreshHeader();
    // Fields of this class are set only after the base constructor returns, so `filters` would
    // still be undefined if that constructor called this method.
    if (this.filters?.length) {
      // The filters depend on the visible columns.
      this.#forgetFiltering();
    }
  }

  filteredNodes(): ViewportDataGridNode[] {
    const flatNodes = this.rootNode().flatChildren();
    if (!this.#isFiltering()) {
      // This is the cached list of the root itself, not a copy, so callers must not change it.
      return flatNodes;
    }
    // `flatChildren` returns the same array until the tree changes, so comparing identities is
    // enough to notice inserted, removed, expanded or collapsed rows.
    if (this.#filtered?.flatNodes !== flatNodes) {
      this.#filtered = {flatNodes, nodes: flatNodes.filter(node => this.passesFilters(node))};
    }
    return this.#filtered.nodes;
  }

  /** The row's cells, and so the result of the filters, may have changed. */
  rowChanged(node: ViewportDataGridNode): void {
    // A changed cell leaves the flat list as it is, so the check in `filteredNodes` would not
    // notice it. Only this row is tested again, as the others keep their cached results.
    this.#filtered = null;
    this.#passing.delete(node);
    this.scheduleUpdate();
  }

  override passesFilters(node: DataGridNode): boolean {
    if (!this.#isFiltering()) {
      return true;
    }
    // Undefined means not tested yet, while false is a valid cached result.
    let passes = this.#passing.get(node);
    if (passes === undefined) {
      // The row test runs first, so the cell texts aren't put together for rows that it rejects.
      passes = (this.#rowTest?.(node) ?? true) && this.testNodeWithFilters(node);
      this.#passing.set(node, passes);
    }
    return passes;
  }

  testNodeWithFilters(node: DataGridNode): boolean {
    return this.filters.every(filter => this.testNodeWithFilter(node, filter));
  }

  testNodeWithFilter(node: DataGridNode, {key, text, regex, negative}: ParsedFilter): boolean {
    // A key such as `name,type` limits the search to these two columns. Without a key, all visible
    // columns are searched.
    const columnIds = new Set(key ? key.split(',') : this.visibleColumnsArray.map(({id}) => id));
    const values = this.getStringifiedCellValues(node.data, columnIds);
    // `search` starts at the beginning whatever the `lastIndex` of the expression, so a global one
    // gives the same result for each row. A filter without text matches nothing, and thus lets all
    // rows pass if it is negative.
    const matches = regex ? values.search(regex) >= 0 : Boolean(text) && values.includes(text!.toLowerCase());
    return matches !== Boolean(negative);
  }

  getStringifiedCellValues(data: DataGridData, columnIds: ReadonlySet<string>): string {
    // For the data `{name: 'Ab', size: 3}` and both columns the result is `["ab","3"]`. The quotes
    // and commas between the values keep a plain word from matching across two cells.
    const values = Object.entries(data).filter(([id]) => columnIds.has(id));
    return JSON.stringify(
      values.map(([, value]) => (value instanceof Node ? (value.textContent ?? '') : String(value))),
    ).toLowerCase();
  }

  override getNumberOfRows(): number {
    return this.filteredNodes().length;
  }

  contentHeight(): number {
    return sumOfHeights(this.filteredNodes());
  }

  /** The height of a rendered row, used for all rows without a height of their own. It is measured once per task. */
  measuredRowHeight(): number {
    // `nodeSelfHeight` of each row ends up here, and reading `offsetHeight` can force a layout.
    // Without the cached value, summing up a long list would repeat that read for every row.
    if (this.#rowHeight === null) {
      // Without data rows, the next sibling is some other row, whose height must not be used. The
      // class tells them apart.
      const row = this.topFillerRowElement().nextElementSibling as HTMLElement;
      const isData = row.classList.contains('data-grid-data-grid-node');
      this.#rowHeight = (isData && row.offsetHeight) || DEFAULT_ROW_HEIGHT;
      queueMicrotask(() => {
        this.#rowHeight = null;
      });
    }
    return this.#rowHeight;
  }

  // Scrolling

  /** Makes the grid follow new rows while it is scrolled to its end. */
  setEnableAutoScrollToBottom(isEnabled: boolean): void {
    this.enableAutoScrollToBottom = isEnabled;
    this.follower.follow();
  }

  get keepScrollingToBottom(): boolean {
    // Both are needed: the option alone doesn't move a grid whose follower has stopped.
    return this.enableAutoScrollToBottom && this.follower.isFollowing;
  }

  stopScrollingToBottom(): void {
    this.follower.stop();
  }

  /** Sets another element that scrolls the rows. */
  setScrollContainer(scrollContainer: HTMLElement): void {
    this.scroller.removeEventListener('scroll', this.#onScroll, true);
    this.scroller = scrollContainer;
    this.scroller.addEventListener('scroll', this.#onScroll, true);
  }

  override onResize(): void {
    if (this.keepScrollingToBottom) {
      // The update comes only later, so the position is corrected at once.
      this.scroller.scrollTop = this.scroller.scrollHeight - this.scroller.clientHeight;
    }
    this.scheduleUpdate();
    super.onResize();
  }

  revealViewportNode(node: ViewportDataGridNode): void {
    const nodes = this.filteredNodes();
    const index = nodes.indexOf(node);
    // A row that is filtered out or inside a collapsed one has no position to scroll to.
    if (index < 0) {
      return;
    }
    // With rows of 20 pixels, the row at index 10 spans 200 to 220. In a view of 100 pixels
    // scrolled to 0 its bottom is hidden, so the position becomes 220 - 100 = 120.
    const top = sumOfHeights(nodes, index);
    const bottom = top + node.nodeSelfHeight();
    const viewHeight = this.scroller.offsetHeight - this.headerHeightInScroller();
    const {scrollTop} = this.scroller;
    if (scrollTop > top) {
      this.scroller.scrollTop = top;
      // Scrolling up leaves the end, and the next update would jump back there if the grid still
      // followed it.
      this.stopScrollingToBottom();
    } else if (scrollTop + viewHeight < bottom) {
      this.scroller.scrollTop = bottom - viewHeight;
    }
    // The position is read back because the browser may have limited the assigned value.
    this.follower.moved(this.scroller.scrollTop);
    this.scheduleUpdate();
  }

  override ensureRowAttached(node: ViewportDataGridNode): void {
    if (!node.attached()) {
      // `reveal` only schedules an update after scrolling, so a second instant one is needed to
      // have the row in the table on return. A row that doesn't pass the filters stays detached
      // even then.
      this.updateInstantly();
    }
    node.reveal();
    if (!node.attached()) {
      this.updateInstantly();
    }
  }

  // Updates

  scheduleUpdate(): void {
    if (!this.#isUpdateScheduled) {
      this.#isUpdateScheduled = true;
      const updated = RenderCoordinator.write(`ViewportDataGrid.render ${this.id}`, () => {
        // Cleared before the update, so that changes made while it runs can schedule another one.
        this.#isUpdateScheduled = false;
        this.update();
      });
      updated.catch(error => {
        // Also covers a write that fails before the callback has run. Otherwise the flag would
        // block all later updates.
        this.#isUpdateScheduled = false;
        throw error;
      });
    }
  }

  scheduleUpdateStructure(): void {
    this.scheduleUpdate();
  }

  updateInstantly(): void {
    // An update that is already scheduled is not cancelled and still runs later.
    this.update();
  }

  override renderInline(): void {
    super.renderInline();
    this.update();
  }

  calculateVisibleNodes(viewHeight: number, scrollTop: number): VisibleNodes {
    const nodes = this.filteredNodes();
    if (this.inline) {
      return {topPadding: 0, bottomPadding: 0, contentHeight: 0, visibleNodes: nodes, offset: 0};
    }
    let offset = 0;
    let topPadding = 0;
    // Skips rows that end before the scroll position. Ten rows of 20 pixels, a position of 40 and
    // a view of 50 give offset 1, since that row ends exactly at 40. Rows are then added until 90
    // is reached, so rows 1 to 4 are visible, with 20 pixels of padding above and 100 below.
    for (; offset < nodes.length; ++offset) {
      const height = nodes[offset].nodeSelfHeight();
      if (topPadding + height >= scrollTop) {
        break;
      }
      topPadding += height;
    }
    let end = offset;
    let bottom = topPadding;
    for (; end < nodes.length && bottom < scrollTop + viewHeight; ++end) {
      bottom += nodes[end].nodeSelfHeight();
    }
    return {
      topPadding,
      bottomPadding: sumOfHeights(nodes, nodes.length, end),
      contentHeight: bottom - topPadding,
      visibleNodes: nodes.slice(offset, end),
      offset,
    };
  }

  update(): void {
    const viewHeight = this.scroller.clientHeight - this.headerHeightInScroller();
    const {scrollTop} = this.scroller;
    // The largest useful scroll position, or 0 if all rows fit.
    const end = Math.max(0, this.contentHeight() - viewHeight);
    // A hidden grid has no height, and its scroll position says nothing about what the user did.
    // The follower isn't told about it.
    const isShown = viewHeight > 0;
    if (isShown) {
      this.follower.scrolled(scrollTop); // The event may still be on its way.
    }
    const newScrollTop = this.keepScrollingToBottom ? end : Math.min(scrollTop, end);

    const {topPadding, bottomPadding, contentHeight, visibleNodes, offset} = this.calculateVisibleNodes(
      viewHeight,
      newScrollTop,
    );
    // Rows and padding come before the scroll position, because the browser limits that position
    // to the current height of the content. Set earlier, it could stop short of newly added rows.
    this.#placeRows(visibleNodes, offset);
    this.setVerticalPadding(topPadding, bottomPadding);
    if (isShown) {
      this.follower.drawn(newScrollTop, end);
    }
    if (newScrollTop !== scrollTop) {
      this.scroller.scrollTop = newScrollTop;
    }

    const fitsViewport = contentHeight <= viewHeight && topPadding === 0 && bottomPadding === 0;
    // Widths are updated only when this state changes, not on every scroll.
    if (fitsViewport !== this.element.classList.contains('data-grid-fits-viewport')) {
      this.element.classList.toggle('data-grid-fits-viewport', fitsViewport);
      this.setCornerShown(!fitsViewport && !this.inline);
      this.updateWidths();
    }
    this.visibleNodes = visibleNodes;
    this.dispatchEventToListeners('ViewportCalculated');
  }

  #placeRows(nodes: readonly ViewportDataGridNode[], offset: number): void {
    const staying = new Set(nodes);
    let hadFocus = false;
    for (const node of this.visibleNodes) {
      if (!staying.has(node)) {
        // Must be read before the row is detached, because a removed element loses the focus.
        hadFocus ||= Boolean(node.existingElement()?.hasFocus());
        node.detach();
        this.#rowsOutOfView.left(node);
      }
    }
    let phase = offset;
    if (nodes.length) {
      const firstIsOdd = offset % 2 !== 0;
      this.#updateStripesClass(firstIsOdd);
      // New rows must not change the stripes of existing ones.
      if (this.keepScrollingToBottom && firstIsOdd !== this.#firstVisibleIsStriped) {
        ++phase;
      }
    }
    this.#firstVisibleIsStriped = phase % 2 !== 0;
    let previous = this.topFillerRowElement();
    for (const [index, node] of nodes.entries()) {
      this.#rowsOutOfView.returned(node);
      const element = node.element();
      node.setStriped((phase + index) % 2 === 0);
      // Only elements that are not yet in place are moved, so rows that stay visible are left
      // untouched in the page.
      if (previous.nextSibling !== element) {
        previous.after(element);
      }
      node.revealed = true;
      previous = element;
    }
    if (hadFocus && !this.editing) {
      // A cell that was clicked has the focus. The keys still belong to the grid.
      this.element.focus({preventScroll: true});
    }
  }
}

/**
 * Covers `start` up to but not including `end`, and gives 0 for an empty range.
 */
function sumOfHeights(nodes: readonly ViewportDataGridNode[], end = nodes.length, start = 0): number {
  let sum = 0;
  for (let index = start; index < end; ++index) {
    sum += nodes[index].nodeSelfHeight();
  }
  return sum;
}
