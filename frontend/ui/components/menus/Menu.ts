/*
 * Implements a pop-up menu as a dialog around a slot, along with the items and groups that go into
 * it. Clicks and keys are caught inside the menu's shadow tree, traced to an item through the
 * event's path and answered with a selection event and, unless the item prevents it, a request to
 * close. The menu hides its dialog itself, but `open` stays true until the owner resets it. The
 * dialog exists only after the first scheduled render, which therefore catches up on an earlier
 * opening.
 */
import {ENTER_KEY, ESCAPE_KEY} from '#core/platform/KeyboardUtilities.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {Dialog, DialogOrigin} from '../dialogs/Dialog.ts';
import '../dialogs/Dialog.ts';
import type {DialogHorizontalAlignment, DialogVerticalPosition} from '../dialogs/placeDialog.ts';
import {addRenderedProperties} from '../dialogs/renderedProperties.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {isScheduledRender, scheduleRender} from '../helpers/ScheduledRender.ts';
import styles from './menu.css?inline';
import groupStyles from './menuGroup.css?inline';
import itemStyles from './menuItem.css?inline';
import '../../../Images/Images.ts';

/** The user chose an item. */
export class MenuItemSelectedEvent extends Event {
  static readonly eventName = 'menuitemselected';
  readonly itemValue: unknown;

  constructor(itemValue: unknown) {
    // Bubbling and composed, so that the event also leaves the shadow trees in which the menu
    // stands.
    super(MenuItemSelectedEvent.eventName, {bubbles: true, composed: true});
    this.itemValue = itemValue;
  }
}

/** The menu has closed; its owner now sets `open` to false. */
export class MenuCloseRequest extends Event {
  static readonly eventName = 'menucloserequest';
  constructor() {
    super(MenuCloseRequest.eventName, {bubbles: true, composed: true});
  }
}

/** A pop-up list of the items and groups that are its children. */
export class Menu extends HTMLElement {
  /**
   * `declare` gives these properties just a type. A real instance field would hide an accessor of
   * the same name on the prototype. The defaults are listed below the class.
   */
  declare origin: DialogOrigin;
  declare position: DialogVerticalPosition;
  declare horizontalAlignment: DialogHorizontalAlignment;
  declare getConnectorCustomXPosition: (() => number) | null;
  /** Draws a line between items. */
  declare showDivider: boolean;
  /** Keeps a column free for the check marks of selected items. */
  declare showSelectedItem: boolean;

  readonly #shadow = this.attachShadow({mode: 'open'});
  #open = false;
  /**
   * Null until the first render; afterwards the same element for good, as lit keeps it across
   * renders.
   */
  #dialog: Dialog | null = null;
  /** The first arrow key after opening moves to the first or last item, wherever the focus is. */
  #hasNavigated = false;

  get open(): boolean {
    return this.#open;
  }

  set open(open: boolean) {
    // An unchanged value does nothing. An owner that leaves `open` true after a close request
    // therefore can't open the menu again by setting true.
    if (this.#open !== open) {
      this.#open = open;
      this.toggleAttribute('has-open-dialog', open);
      void this.#dialog?.setDialogVisible(open);
      void scheduleRender(this, this.render);
    }
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    void scheduleRender(this, this.render);
  }

  /** All items in the order in which they are seen, those of groups too. */
  #items(): MenuItem[] {
    // With `flatten`, a slot passed in as a child is replaced by the elements assigned to it.
    // `SelectMenu` needs this, as it hands its own slot through. Before the first render the list
    // is empty.
    const children = this.#shadow.querySelector('slot')?.assignedElements({flatten: true}) ?? [];
    // Any child that isn't itself an item is searched at every depth, in document order, so
    // wrappers other than groups work as well.
    return children.flatMap(child => (child instanceof MenuItem ? [child] : [...child.querySelectorAll(ITEM_NAME)]));
  }

  readonly #onShown = (): void => {
    this.setAttribute('has-open-dialog', '');
    // The key listener is on the container, so it must have the focus for keys to arrive before an
    // item is focused.
    this.#shadow.querySelector<HTMLElement>('#container')!.focus();
  };

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    // Applies to each key, used here or not, so that bubbling listeners further out don't act on
    // typing in the menu.
    event.stopImmediatePropagation();
    const {key} = event;
    if (key === ESCAPE_KEY) {
      event.preventDefault();
      this.#requestClose();
      return;
    }
    const path = event.composedPath();
    // The first entry is the innermost target. A field inside an item keeps its arrows, Enter and
    // space; Escape was handled before and closes the menu even from there.
    if (path[0] instanceof HTMLInputElement) {
      return;
    }
    const items = this.#items();
    const current = path.find(target => target instanceof MenuItem);
    let next: MenuItem | undefined;
    if (!this.#hasNavigated && key.startsWith('Arrow')) {
      // With items A, B and C, the first arrow up goes to C, down or right to A. Left stays on the
      // current item, if there is one, and doesn't count as navigation, so the next arrow is still
      // treated as the first.
      next = key === 'ArrowUp' ? items.at(-1) : key === 'ArrowLeft' ? current : items[0];
      this.#hasNavigated = key !== 'ArrowLeft';
    } else if (current) {
      const index = items.indexOf(current);
      switch (key) {
        case 'ArrowDown':
          // Behind the last item, as before the first, the index finds undefined: the focus stays
          // where it is and doesn't wrap around.
          next = items[index + 1];
          break;
        case 'ArrowUp':
          next = items[index - 1];
          break;
        case 'Home':
          next = items[0];
          break;
        case 'End':
          next = items.at(-1);
          break;
        case ENTER_KEY:
        case ' ':
          event.preventDefault();
          this.#choose(current);
          break;
      }
    }
    if (next) {
      event.preventDefault();
      next.focus();
    }
  };

  readonly #onClick = (event: MouseEvent): void => {
    // Stopped at the slot, so listeners on the menu or further out get the selection event but not
    // the click. Listeners on the item itself have already run.
    event.stopPropagation();
    const path = event.composedPath();
    const item = path.find(target => target instanceof MenuItem);
    // A click into a field within an item is meant for the field and chooses nothing.
    if (item && !path.some(target => target instanceof HTMLInputElement)) {
      this.#choose(item);
    }
  };

  #choose(item: MenuItem): void {
    // Such an item doesn't close the menu either. Only the empty string blocks the choice: 0,
    // false and null are passed on as values.
    if (item.disabled || item.value === '') {
      return;
    }
    // Sent before the request to close, so handlers of the selection run while `open` is still
    // true.
    this.dispatchEvent(new MenuItemSelectedEvent(item.value));
    if (!item.preventMenuCloseOnSelection) {
      this.#requestClose();
    }
  }

  readonly #requestClose = (event?: Event): void => {
    // There is an event only when the dialog asks. It ends here, and the owner hears the menu's
    // own request instead.
    event?.stopImmediatePropagation();
    this.dispatchEvent(new MenuCloseRequest());
    // Hides the dialog without waiting for the owner. `#open` is left alone, as it is the owner's
    // to change.
    void this.#dialog?.setDialogVisible(false);
    this.#hasNavigated = false;
  };

  render(): void {
    if (!isScheduledRender(this)) {
      throw new Error('Menu render was not scheduled');
    }
    // The items, which stand in the owner's tree, inherit these.
    this.style.setProperty('--menu-checkmark-width', this.showSelectedItem ? '26px' : '0px');
    this.style.setProperty('--menu-divider-width', this.showDivider ? '1px' : '0px');
    render(
      html`<rorezuvu-dialog
        .position=${this.position}
        .origin=${this.origin}
        .horizontalAlignment=${this.horizontalAlignment}
        .getConnectorCustomXPosition=${this.getConnectorCustomXPosition}
        .dialogShownCallback=${this.#onShown}
        @clickoutsidedialog=${this.#requestClose}
        @forceddialogclose=${this.#requestClose}
      >
        <div
          id="container"
          role="menu"
          tabindex="0"
          jslog=${VisualLogging.menu().track({resize: true, keydown: 'Escape'})}
          @keydown=${this.#onKeyDown}
        >
          <slot @click=${this.#onClick}></slot>
        </div>
      </rorezuvu-dialog>`,
      this.#shadow,
    );
    if (!this.#dialog) {
      this.#dialog = this.#shadow.querySelector('rorezuvu-dialog')!;
      // The setter of `open` had no dialog to show when it ran before this render.
      if (this.#open) {
        void this.#dialog.setDialogVisible(true);
      }
    }
  }
}

addRenderedProperties(Menu, {
  origin: null,
  position: 'auto',
  horizontalAlignment: 'auto',
  getConnectorCustomXPosition: null,
  showDivider: false,
  showSelectedItem: true,
});

/**
 * `Menu` above uses this name only inside a method, which runs after the module has been
 * evaluated.
 */
const ITEM_NAME = 'rorezuvu-menu-item';

export class MenuItem extends HTMLElement {
  /** Passed on when the item is chosen. An item with an empty value can't be chosen. */
  declare value: unknown;
  declare selected: boolean;
  declare disabled: boolean;
  declare preventMenuCloseOnSelection: boolean;

  readonly #shadow = this.attachShadow({mode: 'open'});

  connectedCallback(): void {
    adoptStyles(this.#shadow, itemStyles);
    this.tabIndex = 0;
    this.role = 'menuitem';
    void scheduleRender(this, this.render);
  }

  render(): void {
    if (!isScheduledRender(this)) {
      throw new Error('MenuItem render was not scheduled');
    }
    // Null removes the attribute. A disabled item keeps its tab index and can still be reached
    // with the arrows; it just can't be chosen.
    this.ariaDisabled = this.disabled ? 'true' : null;
    // The conditions leave false in the list, which the filter drops: a selected, enabled item
    // gets `menu-item is-selected-item`.
    const classes = ['menu-item', this.selected && 'is-selected-item', this.disabled && 'is-disabled-item'];
    render(html`<span class=${classes.filter(Boolean).join(' ')}><slot></slot></span>`, this.#shadow);
  }
}

addRenderedProperties(MenuItem, {value: '', selected: false, disabled: false, preventMenuCloseOnSelection: false});

/** Items under a common name. */
export class MenuGroup extends HTMLElement {
  declare name: string | null;
  readonly #shadow = this.attachShadow({mode: 'open'});

  connectedCallback(): void {
    adoptStyles(this.#shadow, groupStyles);
    void scheduleRender(this, this.render);
  }

  render(): void {
    if (!isScheduledRender(this)) {
      throw new Error('MenuGroup render was not scheduled');
    }
    this.role = 'group';
    // Assistive technology reads the name from this label, so the visible text is hidden from it
    // and isn't read twice.
    this.ariaLabel = this.name;
    render(
      html`${this.name ? html`<span class="menu-group-label" aria-hidden="true">${this.name}</span>` : nothing}
        <slot></slot>`,
      this.#shadow,
    );
  }
}

addRenderedProperties(MenuGroup, {name: null});

// `instanceof MenuItem` holds only for upgraded elements. Items already in the page are upgraded
// here, before the menus around them.
customElements.define(ITEM_NAME, MenuItem);
customElements.define('rorezuvu-menu-group', MenuGroup);
customElements.define('rorezuvu-menu', Menu);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-menu': Menu;
    'rorezuvu-menu-item': MenuItem;
    'rorezuvu-menu-group': MenuGroup;
  }

  interface HTMLElementEventMap {
    menuitemselected: MenuItemSelectedEvent;
    menucloserequest: MenuCloseRequest;
  }
}
