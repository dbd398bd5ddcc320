import type {ListDelegate} from '#ui/legacy/lists/ListControl.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';

/**
 * For a pane's list in which the arrow keys move the focus, while the pane itself decides which row counts as selected.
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

  /** Restores the focus when `redraw` replaces the focused row. */
  keepingFocus(redraw: () => void): void {
    const hadFocus = this.#pane.hasFocus();
    redraw();
    if (hadFocus && !this.#pane.hasFocus()) {
      this.#pane.focus();
    }
  }
}
