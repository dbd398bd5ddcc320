/*
 * Draws the items of a model as rows in a scrolling element and keeps at most one of them
 * selected. A change of the model comes in through `#replacedItemsInRange`, which forgets the
 * removed rows, hands the range to `#invalidate` and then mends the selection. In the two viewport
 * modes only rows from about one view above to one view below the visible part are in the
 * document, and two spacers take up the height of the others; `#updateViewport` moves that window.
 * In the remaining mode rows are put in and taken out directly. Rows are cached by item and
 * outlive being scrolled away.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {lowerBound} from '#core/platform/ArrayUtilities.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {measurePreferredSize} from '#ui/legacy/dom/ElementHelpers.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type ItemsReplacedEvent, type ListModel, Events as ListModelEvents} from './ListModel.ts';

/** What the owner of a list knows about its items. */
export interface ListDelegate<T> {
  /**
   * Called when the item has no cached row. The row is kept while it is scrolled away and made
   * anew only after the cache has dropped it, as on replacing or refreshing.
   */
  createElementForItem(item: T): Element;
  /** In equal-height mode it is asked once, and 0 means that the first row is to be measured. */
  heightForItem(item: T): number;
  isItemSelectable(item: T): boolean;
  /**
   * Comes after the list has taken over the new selection, so asking the list here gives the new
   * item. After a refresh `from` is null although the item was selected before.
   */
  selectedItemChanged(
    from: T | null,
    to: T | null,
    fromElement: HTMLElement | null,
    toElement: HTMLElement | null,
  ): void;
  /** True when the delegate has told assistive technology of the selection itself. */
  updateSelectedItemARIA(fromElement: Element | null, toElement: Element | null): boolean;
}

export const ListMode = Object.freeze({
  /** Every item has its row in the document. */
  NonViewport: 'UI.ListMode.NonViewport',
  /** Only rows near the view exist; all are as high as the first. */
  EqualHeightItems: 'UI.ListMode.EqualHeightItems',
  /** Only rows near the view exist; the delegate knows each height. */
  VariousHeightItems: 'UI.ListMode.VariousHeightItems',
});
export type ListMode = (typeof ListMode)[keyof typeof ListMode];

/** A scrolling list over a model, with one selected item that keys and clicks move. */
export class ListControl<T> {
  readonly element: HTMLDivElement;
  /**
   * Empty blocks around the rows, as high as the rows left out above and below.
   */
  #topElement: HTMLElement;
  #bottomElement: HTMLElement;
  #model: ListModel<T>;
  readonly #delegate: ListDelegate<T>;
  readonly #mode: ListMode;

  // The rendered rows: from the first up to, not including, the last index.
  #firstIndex = 0;
  #lastIndex = 0;
  /**
   * Total height at the last layout; 0 means that nothing is laid out. Its difference from the new
   * total is how much a change has added.
   */
  #renderedHeight = 0;
  #topHeight = 0;
  #bottomHeight = 0;

  /**
   * Keyed by the item itself, so an item that stood twice in the model would share one row, which
   * can be in only one place.
   */
  readonly #itemToElement = new Map<T, Element>();
  #selectedIndex = -1;
  #selectedItem: T | null = null;
  #fixedHeight = 0;
  /** The top offset of each item, and behind them the total height. */
  #variableOffsets = new Int32Array(0);

  constructor(model: ListModel<T>, delegate: ListDelegate<T>, mode: ListMode = ListMode.EqualHeightItems) {
    this.element = document.createElement('div');
    this.element.style.overflowY = 'auto';
    this.#topElement = this.element.createChild('div') as HTMLElement;
    this.#bottomElement = this.element.createChild('div') as HTMLElement;
    this.#model = model;
    this.#model.addEventListener(ListModelEvents.ItemsReplaced, this.#replacedItemsInRange, this);
    this.#delegate = delegate;
    this.#mode = mode;

    this.element.tabIndex = -1;
    this.element.addEventListener('click', event => this.#onClick(event));
    this.element.addEventListener('keydown', event => this.#onKeyDown(event));
    ARIAUtils.markAsListBox(this.element);
    if (mode !== ListMode.NonViewport) {
      // The spacers keep the rows in place; the browser must not correct the position a second time.
      this.element.style.setProperty('overflow-anchor', 'none');
      this.element.addEventListener('scroll', () =>
        this.#updateViewport(this.element.scrollTop, this.element.clientHeight),
      );
    }
  }

  setModel(model: ListModel<T>): void {
    this.#itemToElement.clear();
    // The old length has to be read before the swap: `#invalidate` takes the range in old
    // positions, but reads the items from the new model.
    const {length} = this.#model;
    this.#model.removeEventListener(ListModelEvents.ItemsReplaced, this.#replacedItemsInRange, this);
    this.#model = model;
    this.#model.addEventListener(ListModelEvents.ItemsReplaced, this.#replacedItemsInRange, this);
    this.#invalidate(0, length, model.length);
  }

  #replacedItemsInRange({data}: EventTargetEvent<ItemsReplacedEvent<T>>): void {
    const {index: from, removed, inserted, keepSelectedIndex} = data;
    const to = from + removed.length;
    const oldSelectedItem = this.#selectedItem;
    // Looked up before the removed items leave the cache, or the delegate could not be given the
    // old row.
    const oldSelectedElement = this.#elementOf(oldSelectedItem);
    for (const item of removed) {
      this.#itemToElement.delete(item);
    }
    this.#invalidate(from, to, inserted);

    if (this.#selectedIndex >= to) {
      // The selected item lies behind the change and only moves: at 5, with two items before it
      // replaced by none, it is now at 3.
      this.#selectedIndex += inserted - (to - from);
      this.#selectedItem = this.#model.at(this.#selectedIndex);
    } else if (this.#selectedIndex >= from) {
      // Replacing items 2 and 3 by one new item starts the search at 3, the first item behind the
      // change; with `keepSelectedIndex` it starts at 2, the new item. When nothing selectable
      // follows, the search turns back, and -1 from both clears the selection.
      let index = this.#findFirstSelectable(keepSelectedIndex ? from : from + inserted, 1, false);
      if (index === -1) {
        index = this.#findFirstSelectable(keepSelectedIndex ? from : from - 1, -1, false);
      }
      this.#select(index, oldSelectedItem, oldSelectedElement);
    }
  }

  /** Builds the item's row anew. */
  refreshItem(item: T): void {
    const index = this.#model.indexOf(item);
    if (index === -1) {
      console.error('Item to refresh is not present');
      return;
    }
    this.refreshItemByIndex(index);
  }

  refreshItemByIndex(index: number): void {
    // The cached row must go first, or the new layout would put the old one back.
    this.#itemToElement.delete(this.#model.at(index));
    this.#invalidate(index, index + 1, 1);
    this.#selectAgain();
  }

  refreshAllItems(): void {
    this.#itemToElement.clear();
    this.#invalidate(0, this.#model.length, this.#model.length);
    this.#selectAgain();
  }

  #selectAgain(): void {
    if (this.#selectedIndex !== -1) {
      // The nulls keep the default arguments out, so no row is unmarked and the rebuilt one is
      // marked as selected.
      this.#select(this.#selectedIndex, null, null);
    }
  }

  invalidateRange(from: number, to: number): void {
    this.#invalidate(from, to, to - from);
  }

  /** To be called when the list's box has changed its size. */
  viewportResized(): void {
    if (this.#mode !== ListMode.NonViewport) {
      this.#redraw(this.element.clientHeight, this.#totalHeight());
    }
  }

  /** Has the height of the rows measured anew. */
  invalidateItemHeight(): void {
    if (this.#mode !== ListMode.EqualHeightItems) {
      console.error('Only supported in equal height items mode');
      return;
    }
    // The next offset that is needed measures again. The cached rows go as well, so a measurement
    // is made on a newly built one.
    this.#fixedHeight = 0;
    if (this.#model.length) {
      this.#itemToElement.clear();
      this.#invalidate(0, this.#model.length, this.#model.length);
    }
  }

  itemForNode(node: Node | null): T | null {
    let row = node;
    // Climbs to the direct child of the list, across shadow roots. A node outside ends at null,
    // and a spacer is not in the map, so both give null.
    while (row && row.parentNodeOrShadowHost() !== this.element) {
      row = row.parentNodeOrShadowHost();
    }
    for (const [item, element] of row ? this.#itemToElement : []) {
      if (element === row) {
        return item;
      }
    }
    return null;
  }

  scrollItemIntoView(item: T, center?: boolean): void {
    const index = this.#model.indexOf(item);
    if (index === -1) {
      console.error('Attempt to scroll onto missing item');
      return;
    }
    this.#scrollIntoView(index, center);
  }

  selectedItem(): T | null {
    return this.#selectedItem;
  }

  selectedIndex(): number {
    return this.#selectedIndex;
  }

  selectItem(item: T | null, center?: boolean, dontScroll?: boolean): void {
    let index = -1;
    if (item !== null) {
      index = this.#model.indexOf(item);
      if (index === -1) {
        console.error('Attempt to select missing item');
        return;
      }
      if (!this.#delegate.isItemSelectable(item)) {
        console.error('Attempt to select non-selectable item');
        return;
      }
      // Scrolls even when the item is selected already, and before selecting, so that the row is
      // in the document when the delegate hears of it.
      if (!dontScroll) {
        this.#scrollIntoView(index, center);
      }
    }
    if (this.#selectedIndex !== index) {
      this.#select(index);
    }
  }

  selectPreviousItem(canWrap?: boolean, center?: boolean): boolean {
    // Without a selection, going back would start at the end, which counts as wrapping; going
    // forward from the start does not.
    if (this.#selectedIndex === -1 && !canWrap) {
      return false;
    }
    const start = this.#selectedIndex === -1 ? this.#model.length - 1 : this.#selectedIndex - 1;
    return this.#selectFound(this.#findFirstSelectable(start, -1, Boolean(canWrap)), center);
  }

  selectNextItem(canWrap?: boolean, center?: boolean): boolean {
    const start = this.#selectedIndex === -1 ? 0 : this.#selectedIndex + 1;
    return this.#selectFound(this.#findFirstSelectable(start, 1, Boolean(canWrap)), center);
  }

  selectItemPreviousPage(center?: boolean): boolean {
    const start = this.#selectedIndex === -1 ? this.#model.length - 1 : this.#selectedIndex;
    return this.#selectFound(this.#findPageSelectable(start, -1), center);
  }

  selectItemNextPage(center?: boolean): boolean {
    const start = this.#selectedIndex === -1 ? 0 : this.#selectedIndex;
    return this.#selectFound(this.#findPageSelectable(start, 1), center);
  }

  #selectFound(index: number, center?: boolean): boolean {
    if (index === -1) {
      return false;
    }
    this.#scrollIntoView(index, center);
    // Runs even if the index is the current one, as with PageDown on the last item: the delegate
    // is told again and the key counts as used.
    this.#select(index);
    return true;
  }

  #scrollIntoView(index: number, center?: boolean): void {
    if (this.#mode === ListMode.NonViewport) {
      const row = this.elementAtIndex(index);
      const box = row.getBoundingClientRect();
      const view = this.element.getBoundingClientRect();
      if (box.top < view.top || box.bottom > view.bottom || box.left < view.left) {
        row.scrollIntoView({block: center ? 'center' : 'nearest'});
      }
      return;
    }
    const top = this.#offsetAtIndex(index);
    const bottom = this.#offsetAtIndex(index + 1);
    const {scrollTop, clientHeight: height} = this.element;
    if (center) {
      // Row 50 of 10px rows in a 100px view gives (500 + 510) / 2 - 50 = 455.
      const middle = (top + bottom) / 2 - height / 2;
      this.#updateViewport(clamp(middle, 0, Math.max(0, this.#totalHeight() - height)), height);
    } else if (top < scrollTop) {
      // `#updateViewport` is called instead of setting the position alone, so the rows are there
      // on return and not only after the scroll event.
      this.#updateViewport(top, height);
    } else if (bottom > scrollTop + height) {
      this.#updateViewport(bottom - height, height);
    }
  }

  #onClick(event: Event): void {
    const item = this.itemForNode(event.target as Node | null);
    // `selectItem` logs an error for items that can't be selected, but a click on one is no
    // mistake and is ignored.
    if (item !== null && this.#delegate.isItemSelectable(item)) {
      this.selectItem(item);
    }
  }

  #onKeyDown(event: KeyboardEvent): void {
    // At most one of the moves succeeds. When none finds an item to select, the key keeps its
    // default action.
    const selected =
      (event.key === 'ArrowUp' && this.selectPreviousItem(true, false)) ||
      (event.key === 'ArrowDown' && this.selectNextItem(true, false)) ||
      (event.key === 'PageUp' && this.selectItemPreviousPage(false)) ||
      (event.key === 'PageDown' && this.selectItemNextPage(false));
    if (selected) {
      event.consume(true);
    }
  }

  #totalHeight(): number {
    return this.#offsetAtIndex(this.#model.length);
  }

  #indexAtOffset(offset: number): number {
    if (this.#mode === ListMode.NonViewport) {
      throw new Error('There should be no offset conversions in non-viewport mode');
    }
    const {length} = this.#model;
    if (!length || offset < 0) {
      return 0;
    }
    if (this.#mode === ListMode.VariousHeightItems) {
      // Binary search over the tops: with 0, 10, 30 an offset of 15 gives 2, the first row
      // starting at or after it. The end bound leaves out the total height and unused entries.
      return Math.min(
        length - 1,
        lowerBound(this.#variableOffsets, offset, (a, b) => a - b, 0, length),
      );
    }
    if (!this.#fixedHeight) {
      this.#measureHeight();
    }
    return Math.min(length - 1, Math.floor(offset / this.#fixedHeight));
  }

  /** The row of the item, made when there is none yet. */
  elementAtIndex(index: number): Element {
    const item = this.#model.at(index);
    let element = this.#itemToElement.get(item);
    if (!element) {
      element = this.#delegate.createElementForItem(item);
      if (!element.hasAttribute('jslog')) {
        element.setAttribute(
          'jslog',
          `${VisualLogging.item().track({click: true, keydown: 'ArrowUp|ArrowDown|PageUp|PageDown'})}`,
        );
      }
      this.#itemToElement.set(item, element);
      if (!ARIAUtils.hasRole(element)) {
        ARIAUtils.markAsOption(element);
      }
      this.#updateElementARIA(element, index);
    }
    return element;
  }

  #elementOf(item: T | null): HTMLElement | null {
    return item === null ? null : ((this.#itemToElement.get(item) as HTMLElement | undefined) ?? null);
  }

  #updateElementARIA(element: Element, index: number): void {
    ARIAUtils.setSetSize(element, this.#model.length);
    ARIAUtils.setPositionInSet(element, index + 1);
  }

  #offsetAtIndex(index: number): number {
    if (this.#mode === ListMode.NonViewport) {
      throw new Error('There should be no offset conversions in non-viewport mode');
    }
    if (!this.#model.length) {
      return 0;
    }
    if (this.#mode === ListMode.VariousHeightItems) {
      return this.#variableOffsets[index] ?? 0;
    }
    if (!this.#fixedHeight) {
      this.#measureHeight();
    }
    return index * this.#fixedHeight;
  }

  /**
   * The delegate's answer for the first item counts for all rows. If it is 0, the first row is
   * built and measured, and stays cached. The model must not be empty.
   */
  #measureHeight(): void {
    this.#fixedHeight =
      this.#delegate.heightForItem(this.#model.at(0)) ||
      measurePreferredSize(this.elementAtIndex(0) as HTMLElement, this.element).height;
  }

  /**
   * The defaults are evaluated before the fields change, so they describe the old selection. A
   * caller that has already dropped the old row from the cache passes it itself. An index of -1
   * clears the selection.
   */
  #select(index: number, oldItem = this.#selectedItem, oldElement = this.#elementOf(oldItem)): void {
    this.#selectedIndex = index;
    this.#selectedItem = index === -1 ? null : this.#model.at(index);
    const newItem = this.#selectedItem;
    const newElement = index === -1 ? null : (this.elementAtIndex(index) as HTMLElement);
    this.#delegate.selectedItemChanged(oldItem, newItem, oldElement, newElement);
    if (!this.#delegate.updateSelectedItemARIA(oldElement, newElement)) {
      if (oldElement) {
        ARIAUtils.setSelected(oldElement, false);
      }
      if (newElement) {
        ARIAUtils.setSelected(newElement, true);
      }
      ARIAUtils.setActiveDescendant(this.element, newElement);
    }
  }

  #findFirstSelectable(start: number, direction: 1 | -1, canWrap: boolean): number {
    const {length} = this.#model;
    let index = start;
    // The bound ends the search when nothing can be selected. With 250 items, wrapping turns -1
    // into 249 and 250 into 0.
    for (let probe = 0; length && probe <= length; probe++) {
      if (index < 0 || index >= length) {
        if (!canWrap) {
          return -1;
        }
        index = (index + length) % length;
      }
      if (this.#delegate.isItemSelectable(this.#model.at(index))) {
        return index;
      }
      index += direction;
    }
    return -1;
  }

  /** The first selectable item a page away, or else the farthest one before the end. */
  #findPageSelectable(start: number, direction: 1 | -1): number {
    if (this.#mode === ListMode.NonViewport) {
      return -1;
    }
    // The start itself counts when it is selectable, so at the end of the list the result is the
    // start and not -1.
    let last = -1;
    const startOffset = this.#offsetAtIndex(start);
    // One pixel less than the view, so that consecutive pages share a row.
    const page = this.element.clientHeight - 1;
    for (let index = start; index >= 0 && index < this.#model.length; index += direction) {
      if (this.#delegate.isItemSelectable(this.#model.at(index))) {
        if (Math.abs(this.#offsetAtIndex(index) - startOffset) >= page) {
          return index;
        }
        last = index;
      }
    }
    return last;
  }

  #reallocateVariableOffsets(length: number, copyTo: number): void {
    const old = this.#variableOffsets;
    // The array may be larger than needed, so the total height is at the model's length, not at
    // the array's end. When 101 entries are needed, 60 grow to max(101, 120) = 120, 150 stay, and
    // 300 shrink to 101.
    if (old.length >= length && old.length < 2 * length) {
      return;
    }
    this.#variableOffsets = new Int32Array(old.length < length ? Math.max(length, old.length * 2) : length);
    this.#variableOffsets.set(old.subarray(0, copyTo));
  }

  /** The items of the old positions from `from` up to `to` have been replaced by `inserted` new ones. */
  #invalidate(from: number, to: number, inserted: number): void {
    if (this.#mode === ListMode.NonViewport) {
      this.#invalidateNonViewport(from, to - from, inserted);
      return;
    }
    if (this.#mode === ListMode.VariousHeightItems) {
      this.#reallocateVariableOffsets(this.#model.length + 1, from + 1);
      // Offsets up to `from` are still right; those behind are sums over the heights, so 10, 20,
      // 30 give 0, 10, 30, 60.
      for (let i = from + 1; i <= this.#model.length; i++) {
        this.#variableOffsets[i] = this.#variableOffsets[i - 1]! + this.#delegate.heightForItem(this.#model.at(i - 1));
      }
    }

    const viewportHeight = this.element.clientHeight;
    const totalHeight = this.#totalHeight();
    // Adjusting a spacer is enough only when a layout exists and the rows fill the view both
    // before and after the change; otherwise everything is drawn again.
    if (!this.#renderedHeight || this.#renderedHeight < viewportHeight || totalHeight < viewportHeight) {
      this.#redraw(viewportHeight, totalHeight);
      return;
    }
    const difference = totalHeight - this.#renderedHeight;
    if (to <= this.#firstIndex) {
      // The change is above the rendered rows, so the visible rows must not move.
      const {scrollTop} = this.element;
      this.#topHeight += difference;
      this.#topElement.style.height = `${this.#topHeight}px`;
      // The position is set after the spacer has grown, because the browser limits it to the
      // height there is. Fifty rows of 10px inserted above add 500 to both.
      this.element.scrollTop = scrollTop + difference;
      this.#renderedHeight = totalHeight;
      const shift = inserted - (to - from);
      this.#firstIndex += shift;
      this.#lastIndex += shift;
      return;
    }
    if (from >= this.#lastIndex) {
      this.#bottomHeight += difference;
      this.#bottomElement.style.height = `${this.#bottomHeight}px`;
      this.#renderedHeight = totalHeight;
      return;
    }
    this.#redraw(viewportHeight, totalHeight);
    // Cached rows still carry the position and set size from when they were made.
    for (let index = this.#firstIndex; index < this.#lastIndex; index++) {
      this.#updateElementARIA(this.elementAtIndex(index), index);
    }
  }

  #invalidateNonViewport(start: number, remove: number, add: number): void {
    // The row before the changed ones, or the top spacer, which is the first child.
    const anchor = this.element.children[start] as Element;
    for (let i = 0; i < remove; i++) {
      anchor.nextElementSibling?.remove();
    }
    const rows: Element[] = [];
    for (let index = start; index < start + add; index++) {
      rows.push(this.elementAtIndex(index));
    }
    if (rows.length) {
      const fragment = document.createDocumentFragment();
      for (const row of rows) {
        fragment.appendChild(row);
      }
      anchor.after(fragment);
    }
  }

  #redraw(viewportHeight: number, totalHeight: number): void {
    // Read before clearing, which collapses the content. After shrinking to 300px in a 100px view,
    // a position of 500 becomes 200.
    const {scrollTop} = this.element;
    this.#clearViewport();
    this.#updateViewport(clamp(scrollTop, 0, Math.max(0, totalHeight - viewportHeight)), viewportHeight);
  }

  #clearViewport(): void {
    if (this.#mode === ListMode.NonViewport) {
      console.error('There should be no viewport updates in non-viewport mode');
      return;
    }
    this.#firstIndex = 0;
    this.#lastIndex = 0;
    this.#renderedHeight = 0;
    this.#topHeight = 0;
    this.#bottomHeight = 0;
    this.#topElement.style.height = '0';
    this.#bottomElement.style.height = '0';
    this.element.replaceChildren(this.#topElement, this.#bottomElement);
  }

  /**
   * Moves the rendered window to the given position. It relies on the rows of the current range
   * being in the document under their present indexes, so a change of the model has to pass
   * through `#invalidate` first.
   */
  #updateViewport(scrollTop: number, viewportHeight: number): void {
    if (this.#mode === ListMode.NonViewport) {
      console.error('There should be no viewport updates in non-viewport mode');
      return;
    }
    const totalHeight = this.#totalHeight();
    if (!totalHeight) {
      this.#firstIndex = 0;
      this.#lastIndex = 0;
      this.#topHeight = 0;
      this.#bottomHeight = 0;
      this.#renderedHeight = 0;
      this.#topElement.style.height = '0';
      this.#bottomElement.style.height = '0';
      return;
    }

    // At 1000 with a 200px view and rows of 20px, the window goes from 800 to 1400: first is 40,
    // last is 70 + 1 = 71.
    const first = this.#indexAtOffset(scrollTop - viewportHeight);
    const last = this.#indexAtOffset(scrollTop + viewportHeight * 2) + 1;
    for (; this.#firstIndex < Math.min(first, this.#lastIndex); this.#firstIndex++) {
      this.elementAtIndex(this.#firstIndex).remove();
    }
    for (; this.#lastIndex > Math.max(last, this.#firstIndex); this.#lastIndex--) {
      this.elementAtIndex(this.#lastIndex - 1).remove();
    }
    // After a jump from rows 0 to 20 to rows 490 to 520 the old rows are gone and both indexes are
    // 21; the last is raised to 490, so that the loops below don't fill the gap.
    this.#firstIndex = Math.min(this.#firstIndex, last);
    this.#lastIndex = Math.max(this.#lastIndex, first);
    // Backwards, as each row goes directly behind the top spacer.
    for (let index = this.#firstIndex - 1; index >= first; index--) {
      this.#topElement.after(this.elementAtIndex(index));
    }
    for (let index = this.#lastIndex; index < last; index++) {
      this.#bottomElement.before(this.elementAtIndex(index));
    }

    this.#firstIndex = first;
    this.#lastIndex = last;
    this.#topHeight = this.#offsetAtIndex(first);
    this.#topElement.style.height = `${this.#topHeight}px`;
    // Spacers and rows add up to the total height, so the scrollbar stays as it is while the
    // window moves.
    this.#bottomHeight = totalHeight - this.#offsetAtIndex(last);
    this.#bottomElement.style.height = `${this.#bottomHeight}px`;
    this.#renderedHeight = totalHeight;
    // Last, since the position can be reached only once the spacers have their heights.
    this.element.scrollTop = scrollTop;
  }
}
