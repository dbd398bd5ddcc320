import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {lowerBound} from '#core/platform/ArrayUtilities.ts';
import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {isScrolledToBottom} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {type ReleasableRow, RowsOutOfView} from '#ui/legacy/lists/RowsOutOfView.ts';
import {CurrentConsoleRow} from '../forward/CurrentConsoleRow.ts';
import {getMessageForElement} from '../rows/ConsoleViewMessage.ts';
import type {ReadableRow} from '../rows/RowReader.ts';
import {RowSelection} from './RowSelection.ts';

export interface ConsoleViewportRow extends ReleasableRow, ReadableRow {
  /** Draws the row if it has no element. */
  element(): HTMLElement;
  /** From now on the row keeps its element wherever the list is scrolled to. */
  keepElement(): void;
  /** The element was added to the page. */
  wasShown(): void;
  /** The element is about to be removed from the page. */
  willHide(): void;
  /** The full text, with a line for each row of a table. */
  toExportString(): string;
  focusLastChildOrSelf(): void;
  consoleMessage(): ConsoleMessage;
}

export interface ConsoleViewportSource {
  itemCount(): number;
  itemElement(index: number): ConsoleViewportRow | null;
  /** The estimated height in pixels of a row that is not in the page. */
  fastHeight(index: number): number;
  /** The smallest height of any row. */
  minimumRowHeight(): number;
}

interface ShownRow {
  row: ConsoleViewportRow;
  /** Its distance from the top of the viewport. */
  top: number;
}

/** With these keys the user moves through the list. All others may change something in a row. */
const KEYS_OF_LIST: ReadonlySet<string> = new Set(['ArrowUp', 'ArrowDown', 'Home', 'End', 'PageUp', 'PageDown', 'Tab']);

/** Larger than any list: Chromium can't lay out more than about 33 million pixels. */
const FAR_DOWN = 10_000_000;

/**
 * A virtual list. Only about two screens of rows are in the page, and two gaps take the place of the others. Scrolling,
 * selecting and copying work as if all rows were there.
 */
export class ConsoleViewport {
  readonly element = document.createElement('div');
  readonly topGapElement: HTMLElement;
  readonly bottomGapElement: HTMLElement;
  topGapElementActive = false;
  bottomGapElementActive = false;
  /** The rows in the page, in order. */
  renderedItems: ConsoleViewportRow[] = [];
  /** The first and last index of the rendered rows; -1 when there are none. */
  firstActiveIndex = -1;
  lastActiveIndex = -1;
  itemCount = 0;
  /**
   * Set during a flood of messages: a list that sticks to its end then draws little more than the visible rows. The
   * next refresh draws the rest.
   */
  rowsRushBy = false;

  readonly #contentElement: HTMLElement;
  readonly #provider: ConsoleViewportSource;
  readonly #selection: RowSelection;
  readonly #rowsOutOfView = new RowsOutOfView<ConsoleViewportRow>();
  /**
   * A row outside of the rendered ones in which the user types. It stays in the page, at its place in the list, since an
   * open editor can't be removed and put back.
   */
  #editedRow: ConsoleViewportRow | null = null;
  #followsAfterEdit = false;
  readonly #observer = new MutationObserver(() => this.refresh());
  /** The rendered rows belong to the previous list. */
  #isNewList = false;
  /** For each row, the height of the list up to its lower edge. The array may be longer than the list. */
  #cumulativeHeights = new Int32Array(1024);
  readonly #cachedProviderElements = new Map<number, ConsoleViewportRow | null>();
  #stickToBottom = false;
  /** The index of the row with the keyboard focus, or -1. */
  #virtualSelectedIndex = -1;
  #lastSelectedElement: HTMLElement | null = null;
  #muteCopyHandler = false;

  constructor(provider: ConsoleViewportSource) {
    this.#provider = provider;
    this.element.style.overflow = 'auto';
    this.element.style.position = 'relative';
    this.topGapElement = this.#createGap();
    this.#contentElement = this.element.createChild('div');
    this.#contentElement.tabIndex = -1;
    this.bottomGapElement = this.#createGap();
    this.#selection = new RowSelection(this, provider);

    // What stands above or below the list may take some of its height.
    new ResizeObserver(() => this.refresh()).observe(this.element);
    this.element.addEventListener('scroll', () => this.#onScroll());
    this.element.addEventListener('copy', event => this.#onCopy(event));
    this.element.addEventListener('dragstart', event => this.#onDragStart(event));
    this.#contentElement.addEventListener('focusin', event => this.#onFocusIn(event));
    this.#contentElement.addEventListener('focusout', event => this.#onFocusOut(event));
    this.#contentElement.addEventListener('keydown', event => this.#onKeyDown(event));
    // What the user opens, edits, selects or resizes in a row stays as it is.
    for (const type of ['mousedown', 'click', 'contextmenu', 'keydown'] as const) {
      this.#contentElement.addEventListener(type, event => this.#keepRowOf(event), {capture: true});
    }
  }

  #keepRowOf(event: Event): void {
    if (!(event instanceof KeyboardEvent && KEYS_OF_LIST.has(event.key))) {
      const target = event.target as Node;
      this.renderedItems.find(row => row.element().isSelfOrAncestor(target))?.keepElement();
    }
  }

  #createGap(): HTMLElement {
    const gap = this.element.createChild('div');
    gap.style.height = '0px';
    gap.style.color = 'transparent';
    ARIAUtils.setHidden(gap, true);
    return gap;
  }

  contentElement(): HTMLElement {
    return this.#contentElement;
  }

  visibleHeight(): number {
    return this.element.offsetHeight;
  }

  // ---- Staying at the end

  stickToBottom(): boolean {
    return this.#stickToBottom;
  }

  /** While this is on, the list follows new rows and growing rows at its end. */
  setStickToBottom(value: boolean): void {
    this.#stickToBottom = value;
    if (value) {
      this.#observe();
      return;
    }
    this.#observer.disconnect();
    if (this.rowsRushBy) {
      // The user is about to scroll up.
      this.rowsRushBy = false;
      this.refresh();
    }
  }

  #observe(): void {
    this.#observer.observe(this.#contentElement, {childList: true, subtree: true});
  }

  #onScroll(): void {
    // A list that sticks to its end already shows these rows.
    if (!this.#stickToBottom || !isScrolledToBottom(this.element)) {
      this.refresh();
    }
  }

  // ---- Heights

  /** Call this whenever the rows of the source have changed. Rows before `firstChangedIndex` are the same as before. */
  invalidate(firstChangedIndex = 0): void {
    this.#isNewList ||= firstChangedIndex < this.itemCount;
    const shownRows = this.#rowsInView();
    this.#cachedProviderElements.clear();
    this.itemCount = this.#provider.itemCount();
    if (this.#virtualSelectedIndex > this.itemCount - 1) {
      this.#virtualSelectedIndex = this.itemCount - 1;
    }
    this.#rebuildCumulativeHeights(firstChangedIndex);
    this.#update(shownRows);
  }

  #providerElement(index: number): ConsoleViewportRow | null {
    let row = this.#cachedProviderElements.get(index);
    if (row === undefined) {
      row = this.#provider.itemElement(index);
      this.#cachedProviderElements.set(index, row);
    }
    return row;
  }

  #rebuildCumulativeHeights(firstIndex: number): void {
    if (this.itemCount > this.#cumulativeHeights.length) {
      const larger = new Int32Array(this.itemCount * 2);
      larger.set(this.#cumulativeHeights);
      this.#cumulativeHeights = larger;
    }
    const rendered = new Set(this.renderedItems);
    let height = this.#offsetOf(firstIndex);
    for (let index = firstIndex; index < this.itemCount; index++) {
      const row = this.#provider.itemElement(index);
      const measured = row && rendered.has(row) ? row.element().offsetHeight : 0;
      height += measured || this.#provider.fastHeight(index);
      this.#cumulativeHeights[index] = height;
    }
  }

  /** Measures the rendered rows: some may have grown, and new ones had only estimates. */
  #measureRenderedRows(): void {
    const heights = this.#cumulativeHeights;
    const end = Math.min(this.firstActiveIndex + this.renderedItems.length, this.itemCount);
    if (this.firstActiveIndex < 0 || end <= 0) {
      return;
    }
    const formerHeight = heights[end - 1];
    let height = this.#offsetOf(this.firstActiveIndex);
    for (let index = this.firstActiveIndex; index < end; index++) {
      height += this.renderedItems[index - this.firstActiveIndex].element().offsetHeight;
      heights[index] = height;
    }
    for (let index = end; index < this.itemCount && height !== formerHeight; index++) {
      heights[index] += height - formerHeight;
    }
  }

  #indexAt(position: number): number {
    return lowerBound(this.#cumulativeHeights.subarray(0, this.itemCount), position);
  }

  /** The distance of the row from the top of the list. */
  #offsetOf(index: number): number {
    return index > 0 ? this.#cumulativeHeights[index - 1] : 0;
  }

  // ---- Rendering

  /** Renders the rows around the viewport and removes all others. */
  refresh(): void {
    this.#update(this.#rowsInView());
  }

  #update(shownRows: readonly ShownRow[]): void {
    this.#observer.disconnect();
    if (this.#stickToBottom && this.#findEditedRow(this.renderedItems)) {
      this.#stickToBottom = false;
      this.#followsAfterEdit = true;
    }
    if (!this.itemCount) {
      this.#removeAllRows();
      this.#isNewList = false;
    } else if (this.visibleHeight()) {
      this.#renderWindow(shownRows);
      this.#isNewList = false;
    }
    if (this.#stickToBottom) {
      this.#observe();
    }
  }

  #renderWindow(shownRows: readonly ShownRow[]): void {
    const selection = this.element.getComponentSelection();
    this.#selection.update(selection);
    if (!this.#isNewList) {
      this.#measureRenderedRows();
    }
    const rowsInWindow = Math.ceil((this.visibleHeight() * 2) / this.#provider.minimumRowHeight());
    const last = this.itemCount - 1;
    if (this.#stickToBottom) {
      const count = this.rowsRushBy ? Math.min(this.#estimateRowsInView(), rowsInWindow) : rowsInWindow;
      this.firstActiveIndex = Math.max(this.itemCount - count, 0);
      this.lastActiveIndex = last;
    } else {
      const top = (this.#isNewList ? this.#findScrollTop(shownRows) : null) ?? this.element.scrollTop;
      this.firstActiveIndex = Math.min(this.#indexAt(top + 1 - this.visibleHeight() / 2), last);
      this.lastActiveIndex = Math.min(this.firstActiveIndex + rowsInWindow - 1, last);
    }
    const topGapHeight = this.#offsetOf(this.firstActiveIndex);
    const bottomGapHeight = this.#cumulativeHeights[last] - this.#cumulativeHeights[this.lastActiveIndex];
    this.#partialViewportUpdate(() => {
      this.#setGaps(topGapHeight, bottomGapHeight);
      // Otherwise removing rows would change the scroll position.
      this.#contentElement.style.height = `${FAR_DOWN}px`;
    });
    this.#contentElement.style.removeProperty('height');
    this.#selection.restore(selection);
    if (this.#stickToBottom) {
      this.element.scrollTop = FAR_DOWN;
      const isFilled = this.#contentElement.offsetHeight >= this.visibleHeight();
      if (!isFilled && this.firstActiveIndex > 0 && this.renderedItems.length < rowsInWindow) {
        // These rows are lower than the previous ones, so the next estimate is higher.
        this.#renderWindow(shownRows);
      }
    } else {
      this.#keepInPlace(shownRows);
    }
  }

  /** The number of rows that fill the viewport, if they are as high as the previous ones on average. */
  #estimateRowsInView(): number {
    const averageHeight = this.#contentElement.offsetHeight / this.renderedItems.length;
    return Math.ceil(this.visibleHeight() / (averageHeight || this.#provider.minimumRowHeight())) + 1;
  }

  /** The visible rows, with the edited one first; none while the list sticks to its end. */
  #rowsInView(): ShownRow[] {
    if (this.#stickToBottom || !this.renderedItems.length) {
      return [];
    }
    const {top, bottom} = this.element.getBoundingClientRect();
    return [this.#editedRow ?? [], this.renderedItems]
      .flat()
      .map(row => ({row, box: row.element().getBoundingClientRect()}))
      .filter(({box}) => box.bottom > top && box.top < bottom)
      .map(({row, box}) => ({row, top: box.top - top}));
  }

  /** The scroll offset that keeps a row of the old list in its place; null if none of them is left. */
  #findScrollTop(shownRows: readonly ShownRow[]): number | null {
    const tops = new Map(shownRows.map(({row, top}) => [row, top]));
    for (let index = 0; index < this.itemCount && tops.size; index++) {
      const top = tops.get(this.#provider.itemElement(index)!);
      if (top !== undefined) {
        return this.#offsetOf(index) - top;
      }
    }
    return null;
  }

  /** Corrects the scroll offset, since the rows above had estimated heights and may have become more. */
  #keepInPlace(shownRows: readonly ShownRow[]): void {
    const shown = shownRows.find(({row}) => row.element().isConnected);
    if (shown) {
      const {top} = this.element.getBoundingClientRect();
      const moved = shown.row.element().getBoundingClientRect().top - top - shown.top;
      if (Math.abs(moved) >= 1) {
        this.element.scrollTop += moved;
      }
    }
  }

  #removeAllRows(): void {
    for (const row of this.renderedItems) {
      row.willHide();
      this.#rowsOutOfView.left(row);
    }
    this.renderedItems = [];
    this.#editedRow = null;
    this.#contentElement.removeChildren();
    this.#setGaps(0, 0);
    this.firstActiveIndex = -1;
    this.lastActiveIndex = -1;
    this.#updateFocusedItem();
  }

  #setGaps(top: number, bottom: number): void {
    this.topGapElement.style.height = `${top}px`;
    this.bottomGapElement.style.height = `${bottom}px`;
    this.topGapElementActive = top > 0;
    this.bottomGapElementActive = bottom > 0;
  }

  #partialViewportUpdate(prepare: () => void): void {
    const rows: ConsoleViewportRow[] = [];
    for (let i = this.firstActiveIndex; i <= this.lastActiveIndex; i++) {
      const row = this.#providerElement(i);
      if (!row) {
        throw new Error('The source has no row at this index');
      }
      rows.push(row);
    }
    const staying = new Set(rows);
    const leaving = this.renderedItems.filter(row => !staying.has(row));
    const children = this.#withEditedRow(rows, leaving);
    for (const row of leaving) {
      row.willHide();
    }
    prepare();
    let hadFocus = false;
    for (const row of leaving) {
      const element = row.element();
      if (element.hasFocus()) {
        hadFocus = true;
        row.keepElement();
      } else if (this.#selection.endsIn(element)) {
        row.keepElement();
      }
      element.remove();
      this.#rowsOutOfView.left(row);
    }

    const added: ConsoleViewportRow[] = [];
    let next = this.#contentElement.firstChild;
    for (const row of children) {
      this.#rowsOutOfView.returned(row);
      const element = row.element();
      if (element === next) {
        next = next.nextSibling;
        continue;
      }
      if (!element.parentElement) {
        added.push(row);
      }
      this.#contentElement.insertBefore(element, next);
    }
    for (const row of added) {
      row.wasShown();
    }
    this.renderedItems = rows;

    if (hadFocus) {
      this.#contentElement.focus();
    }
    this.#updateFocusedItem();
  }

  /** The rows to be in the page: the new ones, and before or after them the one that is being edited. */
  #withEditedRow(rows: readonly ConsoleViewportRow[], leaving: ConsoleViewportRow[]): readonly ConsoleViewportRow[] {
    const former = this.#editedRow;
    if (former) {
      placeAt(former, null);
      if (!rows.includes(former)) {
        leaving.push(former);
      }
    }
    this.#editedRow = this.#findEditedRow(leaving);
    const index = this.#editedRow ? this.indexOf(this.#editedRow) : -1;
    if (!this.#editedRow || index === -1) {
      this.#editedRow = null;
      return rows;
    }
    leaving.splice(leaving.indexOf(this.#editedRow), 1);
    placeAt(this.#editedRow, this.#offsetOf(index));
    return index < this.firstActiveIndex ? [this.#editedRow, ...rows] : [...rows, this.#editedRow];
  }

  #findEditedRow(rows: readonly ConsoleViewportRow[]): ConsoleViewportRow | null {
    const isEdited = isEditing() && this.#contentElement.hasFocus();
    return (isEdited && rows.find(row => row.element().hasFocus())) || null;
  }

  /** -1 if the row is not in the list. */
  indexOf(row: ConsoleViewportRow): number {
    for (let index = 0; index < this.itemCount; index++) {
      if (this.#provider.itemElement(index) === row) {
        return index;
      }
    }
    return -1;
  }

  renderedElementAt(index: number): HTMLElement | null {
    if (index === -1 || index < this.firstActiveIndex || index > this.lastActiveIndex) {
      return null;
    }
    return this.renderedItems[index - this.firstActiveIndex]?.element() ?? null;
  }

  // ---- Scrolling

  /** The first row that is at least partly visible; -1 without rows. */
  firstVisibleIndex(): number {
    if (!this.itemCount) {
      return -1;
    }
    this.#measureRenderedRows();
    return this.#indexAt(this.element.scrollTop + 1);
  }

  lastVisibleIndex(): number {
    if (!this.itemCount) {
      return -1;
    }
    this.#measureRenderedRows();
    return Math.min(this.#indexAt(this.element.scrollTop + this.element.clientHeight), this.itemCount - 1);
  }

  /** Scrolls a row that is not fully visible to the nearest edge, or with `makeLast` to the lower one. */
  scrollItemIntoView(index: number, makeLast = false): void {
    const first = this.firstVisibleIndex();
    const last = this.lastVisibleIndex();
    const visibleBottom = this.element.scrollTop + this.visibleHeight();
    if ((index > first && index < last) || (index === last && this.#cumulativeHeights[index] <= visibleBottom)) {
      return;
    }
    if (makeLast) {
      this.forceScrollItemToBeLast(index);
    } else if (index <= first) {
      this.forceScrollItemToBeFirst(index);
    } else if (index >= last) {
      this.forceScrollItemToBeLast(index);
    }
  }

  forceScrollItemToBeFirst(index: number): void {
    this.#forceScroll(index, 'start', () => this.#offsetOf(index));
  }

  forceScrollItemToBeLast(index: number): void {
    this.#forceScroll(index, 'end', () => this.#cumulativeHeights[index] - this.visibleHeight());
  }

  #forceScroll(index: number, block: 'start' | 'end', scrollTop: () => number): void {
    this.setStickToBottom(false);
    this.#measureRenderedRows();
    this.element.scrollTop = scrollTop();
    if (isScrolledToBottom(this.element)) {
      this.setStickToBottom(true);
    }
    this.refresh();
    // Rows that were just rendered had estimated heights, so the offset may be wrong.
    this.renderedElementAt(index)?.scrollIntoView({block});
  }

  // ---- Selected text

  /** Selects the text of all rows. What the browser itself selects ends before the rows. */
  selectAll(): void {
    const [start, end] = [this.topGapElement, this.bottomGapElement].map(({firstChild}) => firstChild as Text);
    this.element.getComponentSelection()?.setBaseAndExtent(start, 0, end, end.length);
  }

  selectedText(): string | null {
    this.#selection.update(this.element.getComponentSelection());
    return this.#selection.text();
  }

  /** Copies the selection with its styles. */
  copyWithStyles(): void {
    const gaps = [this.topGapElement, this.bottomGapElement];
    this.#muteCopyHandler = true;
    // The selection may begin and end in the invisible text of the gaps, which isn't to be copied.
    for (const {style} of gaps) {
      style.userSelect = 'none';
    }
    this.element.ownerDocument.execCommand('copy');
    for (const {style} of gaps) {
      style.userSelect = '';
    }
    this.#muteCopyHandler = false;
  }

  #onCopy(event: ClipboardEvent): void {
    if (this.#muteCopyHandler) {
      return;
    }
    this.#selection.update(this.element.getComponentSelection());
    if (!this.#selection.range) {
      return;
    }
    event.preventDefault();
    const [first, last] = this.#selection.range;
    if (first < this.firstActiveIndex || last > this.lastActiveIndex) {
      void this.#selection.completeText().then(text => InspectorFrontendHostInstance.copyText(text));
    } else if (
      this.renderedItems
        .slice(first - this.firstActiveIndex, last - this.firstActiveIndex + 1)
        .some(row => row.consoleMessage().type === 'table')
    ) {
      this.copyWithStyles();
    } else {
      event.clipboardData?.setData('text/plain', this.selectedText() ?? '');
    }
  }

  #onDragStart(event: DragEvent): void {
    const text = this.selectedText();
    if (text && event.dataTransfer) {
      event.dataTransfer.clearData();
      event.dataTransfer.setData('text/plain', text);
      event.dataTransfer.effectAllowed = 'copy';
    }
  }

  // ---- Keyboard focus

  hasVirtualSelection(): boolean {
    return this.#virtualSelectedIndex !== -1;
  }

  #onFocusIn(event: FocusEvent): void {
    const target = event.target as Node;
    const renderedIndex = this.renderedItems.findIndex(row => row.element().isSelfOrAncestor(target));
    if (renderedIndex !== -1) {
      this.#virtualSelectedIndex = this.firstActiveIndex + renderedIndex;
    }
    let focusLastChild = false;
    if (
      this.#virtualSelectedIndex === -1 &&
      this.#isOutsideViewport(event.relatedTarget) &&
      target === this.#contentElement &&
      this.itemCount
    ) {
      focusLastChild = true;
      this.#virtualSelectedIndex = this.itemCount - 1;
      // The row may not be in the page yet.
      this.refresh();
      this.scrollItemIntoView(this.#virtualSelectedIndex);
    }
    this.#updateFocusedItem(focusLastChild);
  }

  #onFocusOut(event: FocusEvent): void {
    if (this.#followsAfterEdit) {
      this.#followsAfterEdit = false;
      this.setStickToBottom(isScrolledToBottom(this.element));
    }
    if (this.#isOutsideViewport(event.relatedTarget)) {
      this.#virtualSelectedIndex = -1;
    }
    this.#updateFocusedItem();
  }

  #isOutsideViewport(element: EventTarget | null): boolean {
    return element instanceof Node && !this.#contentElement.isSelfOrAncestor(element);
  }

  #onKeyDown(event: KeyboardEvent): void {
    if (isEditing() || !this.itemCount || event.shiftKey) {
      return;
    }
    const index = this.#virtualSelectedIndex;
    const last = this.itemCount - 1;
    let focusLastChild = false;
    if (event.key === 'ArrowUp' && index > 0) {
      focusLastChild = true;
      this.#virtualSelectedIndex--;
    } else if (event.key === 'ArrowDown' && index < last) {
      this.#virtualSelectedIndex++;
    } else if (event.key === 'Home') {
      this.#virtualSelectedIndex = 0;
    } else if (event.key === 'End') {
      this.#virtualSelectedIndex = last;
    } else {
      return;
    }
    event.consume(true);
    this.scrollItemIntoView(this.#virtualSelectedIndex);
    this.#updateFocusedItem(focusLastChild);
  }

  #updateFocusedItem(focusLastChild = false): void {
    const selected = this.renderedElementAt(this.#virtualSelectedIndex);
    const changed = this.#lastSelectedElement !== selected;
    const contentHasFocus = this.#contentElement.matches(':focus');
    if (changed) {
      this.#lastSelectedElement?.classList.remove('console-selected');
    }
    if (selected && (focusLastChild || changed || contentHasFocus) && this.element.hasFocus()) {
      selected.classList.add('console-selected');
      Context.instance().setFlavor(CurrentConsoleRow, getMessageForElement(selected));
      if (focusLastChild) {
        this.setStickToBottom(false);
        this.renderedItems[this.#virtualSelectedIndex - this.firstActiveIndex].focusLastChildOrSelf();
      } else if (!selected.hasFocus()) {
        selected.focus({preventScroll: true});
      }
    }
    this.#contentElement.tabIndex = this.itemCount && !contentHasFocus ? 0 : -1;
    this.#lastSelectedElement = selected;
  }
}

/** Takes the row out of the flow and puts it at this distance from the top of the list, or back with null. */
function placeAt(row: ConsoleViewportRow, top: number | null): void {
  Object.assign(row.element().style, {
    position: top === null ? '' : 'absolute',
    top: top === null ? '' : `${top}px`,
    width: top === null ? '' : '100%',
  });
}
