/*
 * Shows the chosen item on a button and opens a list of the model's items in a glass pane below
 * it. The list control keeps its own selected item, which here is merely the highlighted row; it
 * becomes the drop-down's selection when a key or a mouse release confirms it through
 * selectItem(), which also tells the delegate. The class is the list's delegate too and passes
 * questions about titles, rows and selectability on to its own. A flag that follows the opening
 * and closing with a delay tells the parts of one mouse gesture from a new one.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Size} from '#ui/legacy/dom/Geometry.ts';
import {ListControl, type ListDelegate, ListMode} from '#ui/legacy/lists/ListControl.ts';
import {type ListModel, Events as ListModelEvents} from '#ui/legacy/lists/ListModel.ts';
import {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import listStyles from './softDropDown.css?inline';
import buttonStyles from './softDropDownButton.css?inline';

const UIStrings = {noItemSelected: '(no item selected)'} as const;
const str_ = i18n.registerUIStrings('ui/legacy/SoftDropDown', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_VISIBLE_ROWS = 9;
/** A press and its release are one gesture for this long. */
const PRESS_DURATION = 200;

export interface SoftDropDownDelegate<T> {
  titleFor(item: T): string;
  createElementForItem(item: T): Element;
  isItemSelectable(item: T): boolean;
  /** Also called when the same item is selected again. */
  itemSelected(item: T | null): void;
  /**
   * Receives the elements that createElementForItem() made, or null where there is no row.
   */
  highlightedItemChanged(from: T | null, to: T | null, fromElement: Element | null, toElement: Element | null): void;
}

/** A button that shows the selected item of a model, and opens the list of all of them. Its delegate draws the rows. */
export class SoftDropDown<T> implements ListDelegate<T> {
  readonly element = document.createElement('button');
  readonly #titleElement: HTMLElement;
  readonly #delegate: SoftDropDownDelegate<T>;
  readonly #model: ListModel<T>;
  readonly #glassPane = new GlassPane();
  readonly #list: ListControl<T>;
  /**
   * The confirmed choice. It outlives the closing of the list, whereas the highlighted row is
   * forgotten then.
   */
  #selectedItem: T | null = null;
  #placeholderText: string = i18nString(UIStrings.noItemSelected);
  /**
   * In pixels. The rows, the answer of heightForItem() and the height of the pane are all worked
   * out from it and have to agree.
   */
  #rowHeight = 36;
  #width = 315;
  /** Distinguishes the press that opens or closes the list from the next one. */
  #listWasShowing200msAgo = false;

  constructor(model: ListModel<T>, delegate: SoftDropDownDelegate<T>, jslogContext?: string) {
    this.#delegate = delegate;
    this.#model = model;

    this.element.className = 'soft-dropdown';
    this.element.type = 'button';
    ThemeSupport.instance().appendStyle(this.element, buttonStyles);
    this.#titleElement = this.element.createChild('span', 'title');
    this.element.append(Icon.create('triangle-down'));
    ARIAUtils.setExpanded(this.element, false);
    if (jslogContext) {
      this.element.setAttribute(
        'jslog',
        `${VisualLogging.dropDown(jslogContext).track({click: true, keydown: 'ArrowUp|ArrowDown|Enter'})}`,
      );
    }

    this.#glassPane.setMarginBehavior('NoMargin');
    this.#glassPane.setAnchorBehavior('PreferBottom');
    this.#glassPane.setPointerEventsBehavior('BlockedByGlassPane');
    this.#glassPane.setOutsideClickCallback(event => this.#hide(event));
    this.#list = new ListControl(model, this, ListMode.EqualHeightItems);
    const {element: list} = this.#list;
    list.classList.add('item-list');
    ARIAUtils.markAsMenu(list);
    VisualLogging.setMappedParent(list, this.element);
    list.setAttribute(
      'jslog',
      `${VisualLogging.menu().parent('mapped').track({resize: true, keydown: 'ArrowUp|ArrowDown|PageUp|PageDown'})}`,
    );
    createShadowRootWithCoreStyles(this.#glassPane.contentElement, {cssFile: listStyles}).append(list);

    this.element.addEventListener('mousedown', event => {
      // Covers a press while the list is open as well as one right after an outside click has
      // closed it. Neither may open the list again.
      if (this.#listWasShowing200msAgo) {
        this.#hide(event);
      } else if (!this.element.disabled) {
        this.#show(event);
      }
    });
    this.element.addEventListener('keydown', event => this.#onButtonKeyDown(event));
    list.addEventListener('keydown', event => this.#onListKeyDown(event));
    list.addEventListener('focusout', event => {
      // #hide() hides the pane before it moves the focus, so a focusout that it causes itself
      // stops here instead of hiding a second time.
      if (this.#glassPane.isShowing()) {
        this.#hide(event);
      }
    });
    // The focus stays in the list.
    list.addEventListener('mousedown', event => event.consume(true));
    list.addEventListener('mouseup', event => this.#onListMouseUp(event));
    model.addEventListener(ListModelEvents.ItemsReplaced, () => this.#itemsReplaced());
    this.#updateTitle();
  }

  getSelectedItem(): T | null {
    return this.#selectedItem;
  }

  /**
   * Takes whatever it is given without asking isItemSelectable(); null clears the selection. The
   * title is updated before the delegate is told.
   */
  selectItem(item: T | null): void {
    this.#selectedItem = item;
    this.#updateTitle();
    this.#delegate.itemSelected(item);
  }

  /** What the button shows while nothing is selected. */
  setPlaceholderText(text: string): void {
    this.#placeholderText = text;
    this.#updateTitle();
  }

  setWidth(width: number): void {
    this.#width = width;
    this.#updateListSize();
  }

  /** To be called before the list opens for the first time. */
  setRowHeight(rowHeight: number): void {
    this.#rowHeight = rowHeight;
  }

  refreshItem(item: T): void {
    this.#list.refreshItem(item);
  }

  #updateTitle(): void {
    this.#titleElement.textContent =
      this.#selectedItem === null ? this.#placeholderText : this.#delegate.titleFor(this.#selectedItem);
  }

  #updateListSize(): void {
    // Three rows of 36 pixels make 108. Twenty are cut to nine, which makes 324, and the rest has
    // to be scrolled to.
    const height = this.#rowHeight * Math.min(this.#model.length, MAX_VISIBLE_ROWS);
    this.#glassPane.setMaxContentSize(new Size(this.#width, height));
    this.#list.viewportResized();
  }

  #show(event: Event): void {
    if (this.#glassPane.isShowing()) {
      return;
    }
    this.#glassPane.setContentAnchorBox(this.element.boxInWindow());
    this.#glassPane.show(this.element.ownerDocument);
    // Needs the pane to be showing, as an element outside the document can't be focused. From here
    // on keys go to the list's listeners, not the button's.
    this.#list.element.focus();
    ARIAUtils.setExpanded(this.element, true);
    this.#updateListSize();
    if (this.#selectedItem !== null) {
      // Highlights the current choice, so that Enter straight after opening confirms it again.
      this.#list.selectItem(this.#selectedItem);
    }
    event.consume(true);
    this.#rememberShowing(true);
  }

  #hide(event: Event): void {
    this.#rememberShowing(false);
    this.#glassPane.hide();
    // Drops the highlight only; #selectedItem stays as it is.
    this.#list.selectItem(null);
    ARIAUtils.setExpanded(this.element, false);
    this.element.focus();
    event.consume(true);
  }

  /**
   * The flag changes late in both directions. If a press opens the list at 0 ms, a release at 80
   * ms still finds false and selects nothing, while one at 300 ms finds true and selects. No timer
   * needs cancelling: the delays are equal, so after a quick opening and closing the one set last
   * also fires last.
   */
  #rememberShowing(isShowing: boolean): void {
    window.setTimeout(() => {
      this.#listWasShowing200msAgo = isShowing;
    }, PRESS_DURATION);
  }

  #onButtonKeyDown(event: KeyboardEvent): void {
    switch (event.key) {
      // If nothing is selected and the rows fit on one page, ArrowUp opens the list at the last
      // selectable item and ArrowDown at the first.
      case 'ArrowUp':
        this.#show(event);
        this.#list.selectItemNextPage();
        break;
      case 'ArrowDown':
        this.#show(event);
        this.#list.selectItemPreviousPage();
        break;
      case 'Enter':
      case ' ':
        this.#show(event);
        break;
      default:
        return;
    }
    event.consume(true);
  }

  /** Runs after the list's own listener, which takes the vertical arrows and the page keys. */
  #onListKeyDown(event: KeyboardEvent): void {
    switch (event.key) {
      case 'ArrowLeft':
        this.#list.selectPreviousItem(false);
        break;
      case 'ArrowRight':
        // The index is -1 while nothing is highlighted, and the key then does nothing.
        if (this.#list.selectedIndex() !== -1) {
          this.#list.selectNextItem(false);
        }
        break;
      case 'Home':
        this.#highlightFirst([...this.#model]);
        break;
      case 'End':
        // The spread makes a copy, so reverse() leaves the order of the model alone.
        this.#highlightFirst([...this.#model].reverse());
        break;
      case 'Escape':
        this.#hide(event);
        break;
      case 'Tab':
      case 'Enter':
      case ' ':
        // Confirms the highlighted row. Without one this is null, which clears the selection.
        this.selectItem(this.#list.selectedItem());
        this.#hide(event);
        break;
      default:
        // Named keys such as "Shift" or "F5" are longer than one character and are left to others;
        // a single character starts a search.
        if (event.key.length !== 1) {
          return;
        }
        this.#highlightByLetter(event.key.toUpperCase());
    }
    event.consume(true);
  }

  /**
   * Leaves the highlight where it is when none of the items can be selected.
   */
  #highlightFirst(items: readonly T[]): void {
    const item = items.find(candidate => this.#delegate.isItemSelectable(candidate));
    if (item !== undefined) {
      this.#list.selectItem(item);
    }
  }

  /** Goes round from the item after the highlighted one. */
  #highlightByLetter(letter: string): void {
    // With beta, bravo and gamma and bravo highlighted, next is 2 and the order becomes gamma,
    // beta, bravo, so B finds beta. Without a highlight, -1 gives 0 and the search starts at the
    // top. The highlighted item comes last, so it stays when it is the only match.
    const next = this.#list.selectedIndex() + 1;
    const items = [...this.#model.slice(next), ...this.#model.slice(0, next)];
    this.#highlightFirst(items.filter(item => this.#delegate.titleFor(item).toUpperCase().startsWith(letter)));
  }

  #onListMouseUp(event: MouseEvent): void {
    const target = event.target as Element;
    // Releasing the button after the press that opened the list selects nothing.
    const item = this.#listWasShowing200msAgo ? this.#list.itemForNode(target) : null;
    // Letting go on a row that can't be selected leaves the list open.
    if (item !== null && this.#delegate.isItemSelectable(item)) {
      this.selectItem(item);
      if (target.parentElement) {
        void VisualLogging.logClick(target.parentElement, event);
      }
      this.#hide(event);
    }
  }

  #itemsReplaced(): void {
    // A selected item that has left the model is replaced by the highlighted one. With no row
    // highlighted, as after #hide(), that means null, and the delegate is told in either case.
    if (this.#selectedItem !== null && this.#model.indexOf(this.#selectedItem) < 0) {
      this.selectItem(this.#list.selectedItem());
    } else {
      this.#updateTitle();
    }
    this.#updateListSize();
  }

  // What the list asks

  createElementForItem(item: T): Element {
    const row = document.createElement('div');
    row.className = 'item';
    // Both classes reflect the moment the row is built. Later moves of the highlight are made by
    // selectedItemChanged().
    row.classList.toggle('disabled', !this.#delegate.isItemSelectable(item));
    row.classList.toggle('highlighted', this.#list.selectedItem() === item);
    row.style.height = `${this.#rowHeight}px`;
    ARIAUtils.markAsMenuItem(row);
    row.append(this.#delegate.createElementForItem(item));
    row.addEventListener('mousemove', ({movementX, movementY}) => {
      // Rows that scroll under a resting mouse also cause "mousemove" events.
      if ((movementX || movementY) && this.#delegate.isItemSelectable(item)) {
        this.#list.selectItem(item, false, true);
      }
    });
    return row;
  }

  heightForItem(_item: T): number {
    return this.#rowHeight;
  }

  isItemSelectable(item: T): boolean {
    return this.#delegate.isItemSelectable(item);
  }

  /**
   * Moves the highlight between rows that already exist; an item without a row comes with a null
   * element. The delegate is handed the first child of each row, which is the element it created
   * itself.
   */
  selectedItemChanged(
    from: T | null,
    to: T | null,
    fromElement: HTMLElement | null,
    toElement: HTMLElement | null,
  ): void {
    fromElement?.classList.remove('highlighted');
    toElement?.classList.add('highlighted');
    this.#delegate.highlightedItemChanged(
      from,
      to,
      fromElement?.firstElementChild ?? null,
      toElement?.firstElementChild ?? null,
    );
  }

  updateSelectedItemARIA(): boolean {
    return false;
  }
}
