/*
 * Provides the list, placeholder and focus handling that a concrete breakpoint pane builds on.
 * Subclasses supply the rows, built with createRow, and alter the items inside change(), which
 * afterwards brings visibility, selection and tab order back in line. Selection changes made by
 * the list arrive in selectedItemChanged, which moves the tab stop from the old row to the new
 * one.
 */
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ListControl, type ListDelegate, ListMode} from '#ui/legacy/lists/ListControl.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import styles from './breakpointPanes.css?inline';

/** A list of breakpoints with a placeholder while it is empty. Only the selected row is in the tab order. */
export abstract class BreakpointListPane<T> extends VBox implements ListDelegate<T> {
  protected readonly items = new ListModel<T>();
  protected readonly list: ListControl<T> = new ListControl<T>(this.items, this, ListMode.NonViewport);
  protected readonly placeholder: HTMLElement;

  constructor(label: string) {
    super(true);
    this.registerRequiredCSS(styles);
    // Starts hidden to match the empty model; change() later toggles the list and the placeholder
    // in opposition.
    this.list.element.classList.add('breakpoint-list', 'hidden');
    ARIAUtils.markAsList(this.list.element);
    ARIAUtils.setLabel(this.list.element, label);
    this.contentElement.append(this.list.element);
    this.placeholder = this.contentElement.createChild('div', 'placeholder');
    this.placeholder.tabIndex = -1;
    this.setDefaultFocusedElement(this.placeholder);
  }

  abstract createElementForItem(item: T): HTMLElement;

  /** Changes the list. Keeps the focus in the pane and a row selected. */
  protected change(change: () => void): void {
    // Has to be read before the change, because removing the focused row from the document also
    // loses the focus.
    const hadFocus = this.hasFocus();
    const index = this.list.selectedIndex();
    change();
    const {length} = this.items;
    this.list.element.classList.toggle('hidden', !length);
    this.placeholder.classList.toggle('hidden', length > 0);
    // Selects the row that took the place of the lost one. With index 2 and two rows left, it is
    // row 1; with nothing selected before, -1 is raised to 0.
    if (length && this.list.selectedIndex() === -1) {
      this.list.selectItem(this.items.at(Math.max(0, Math.min(index, length - 1))));
    }
    // Needed even if the selection stayed, as a row rebuilt by createRow starts with tabindex -1.
    this.#offerFocus(length ? this.list.elementAtIndex(this.list.selectedIndex()) : null);
    if (hadFocus) {
      this.focus();
    }
  }

  /**
   * Accepts null and items that have left the list, so callers needn't check first.
   */
  protected refresh(item: T | null): void {
    if (item !== null && this.items.indexOf(item) !== -1) {
      this.change(() => this.list.refreshItem(item));
    }
  }

  #offerFocus(row: Element | null): void {
    const entry = row?.querySelector<HTMLElement>('.breakpoint-entry');
    entry?.setAttribute('tabindex', '0');
    this.setDefaultFocusedElement(entry ?? this.placeholder);
  }

  /** Creates a row and, in it, the element that takes the focus. */
  protected createRow(jslog: string): {row: HTMLElement; entry: HTMLElement} {
    const row = document.createElement('div');
    row.setAttribute('jslog', jslog);
    ARIAUtils.markAsListitem(row);
    const entry = row.createChild('div', 'breakpoint-entry');
    entry.tabIndex = -1;
    ARIAUtils.markAsCheckbox(entry);
    return {row, entry};
  }

  heightForItem(): number {
    return 0;
  }

  isItemSelectable(): boolean {
    return true;
  }

  updateSelectedItemARIA(): boolean {
    return true;
  }

  /**
   * Moves the focus only if the pane already had it, so that a selection made by code doesn't pull
   * the focus away from elsewhere.
   */
  selectedItemChanged(_from: unknown, _to: unknown, fromElement: Element | null, toElement: Element | null): void {
    fromElement?.querySelector('.breakpoint-entry')?.setAttribute('tabindex', '-1');
    const hadFocus = this.hasFocus();
    this.#offerFocus(toElement);
    if (hadFocus && toElement) {
      toElement.querySelector<HTMLElement>('.breakpoint-entry')?.focus();
    }
  }
}
