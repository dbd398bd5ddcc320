import type {ListDelegate} from '#ui/legacy/ListControl.ts';
import type {Widget} from '#ui/legacy/Widget.ts';

/**
 * For a pane's list in which the arrow keys move the focus from row to row, while the row that counts as selected is
 * the pane's own affair.
 */
export class RowListDelegate<T> implements ListDelegate<T> {
  readonly #pane: Widget;
  readonly createElementForItem: (item: T) => Element;

  constructor(pane: Widget, createRow: (item: T) => Element) {
    this.#pane = pane;
    this.createElementForItem = createRow;
  }

  heightForItem(): number {
    return 0;
  }

  isItemSelectable(): boolean {
    return true;
  }

  selectedItemChanged(_from: T | null, _to: T | null, fromRow: HTMLElement | null, toRow: HTMLElement | null): void {
    if (fromRow) {
      fromRow.tabIndex = -1;
    }
    if (toRow) {
      toRow.tabIndex = 0;
      this.#pane.setDefaultFocusedElement(toRow);
      if (this.#pane.hasFocus()) {
        toRow.focus();
      }
    }
  }

  updateSelectedItemARIA(): boolean {
    return true;
  }

  /** Rows that are built anew lose the focus; this gives it back. */
  keepingFocus(redraw: () => void): void {
    const hadFocus = this.#pane.hasFocus();
    redraw();
    if (hadFocus && !this.#pane.hasFocus()) {
      this.#pane.focus();
    }
  }
}
