/*
 * Joins a button and a `Menu` into a drop-down whose choices are the slotted children. The trigger
 * event of the button sets the open state, the next render hands it to the menu and the button,
 * and the menu's close request sets it back. `SelectMenu` owns that state. A choice is announced
 * again under an event name of its own, with the same value.
 */
import {ENTER_KEY} from '#core/platform/KeyboardUtilities.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {DialogHorizontalAlignment, DialogVerticalPosition} from '../dialogs/placeDialog.ts';
import {addRenderedProperties} from '../dialogs/renderedProperties.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {isScheduledRender, scheduleRender} from '../helpers/ScheduledRender.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import type {MenuItemSelectedEvent} from './Menu.ts';
import './Menu.ts';
import styles from './selectMenu.css?inline';
import buttonStyles from './selectMenuButton.css?inline';

/** The user chose an item. */
export class SelectMenuItemSelectedEvent extends Event {
  static readonly eventName = 'selectmenuselected';
  readonly itemValue: unknown;

  /**
   * The `menuitemselected` event of the inner menu isn't stopped, so listeners further out can
   * hear both; this one has the select menu as its target.
   */
  constructor(itemValue: unknown) {
    super(SelectMenuItemSelectedEvent.eventName, {bubbles: true, composed: true});
    this.itemValue = itemValue;
  }
}

/**
 * Sent when the title is clicked while `sideButton` is set. The menu doesn't open then.
 */
export class SelectMenuSideButtonClickEvent extends Event {
  static readonly eventName = 'selectmenusidebuttonclick';
  constructor() {
    super(SelectMenuSideButtonClickEvent.eventName, {bubbles: true, composed: true});
  }
}

/** The user wants the menu of the button to open. */
export class SelectMenuButtonTriggerEvent extends Event {
  static readonly eventName = 'selectmenubuttontrigger';
  constructor() {
    super(SelectMenuButtonTriggerEvent.eventName, {bubbles: true, composed: true});
  }
}

/** A button that opens a menu of the items and groups that are its children. */
export class SelectMenu extends HTMLElement {
  /** A text, or a function that renders one; the function is called with each render. */
  declare buttonTitle: string | (() => unknown);
  declare position: DialogVerticalPosition;
  declare horizontalAlignment: DialogHorizontalAlignment;
  declare showArrow: boolean;
  /** Makes the title a button of its own, beside the arrow that opens the menu. */
  declare sideButton: boolean;
  declare showDivider: boolean;
  declare disabled: boolean;
  declare showSelectedItem: boolean;
  declare jslogContext: string;

  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * Changed only through `#setOpen`, which also schedules the render that carries it to the menu
   * and the button.
   */
  #isOpen = false;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    void scheduleRender(this, this.render);
  }

  /** Opens the menu, as a click of the user would. */
  override click(): void {
    // Missing before the first render, hence the error. The click is passed down to the native
    // button, whose handler sends the trigger event, so a disabled button opens nothing.
    const button = this.#shadow.querySelector('rorezuvu-select-menu-button');
    if (!button) {
      throw new Error('Arrow not found');
    }
    button.click();
  }

  /**
   * Also does the owner's part in closing: `Menu` ignores a value of `open` that it already has,
   * so without the change to false the next opening would be lost.
   */
  #setOpen(isOpen: boolean): void {
    this.#isOpen = isOpen;
    this.toggleAttribute('has-open-dialog', isOpen);
    void scheduleRender(this, this.render);
  }

  render(): void {
    if (!isScheduledRender(this)) {
      throw new Error('SelectMenu render was not scheduled');
    }
    // The menu is placed relative to this whole element, not just the arrow. Its close request is
    // stopped because it is composed: an outer element that listens for the request of its own
    // menu would otherwise react as well.
    render(
      html`<rorezuvu-menu
          .position=${this.position}
          .horizontalAlignment=${this.horizontalAlignment}
          .origin=${this}
          .showDivider=${this.showDivider}
          .showSelectedItem=${this.showSelectedItem}
          .open=${this.#isOpen}
          @menucloserequest=${(event: Event) => {
            event.stopImmediatePropagation();
            this.#setOpen(false);
          }}
          @menuitemselected=${({itemValue}: MenuItemSelectedEvent) =>
            this.dispatchEvent(new SelectMenuItemSelectedEvent(itemValue))}
          ><slot></slot></rorezuvu-menu
        >${this.#renderButtons()}`,
      this.#shadow,
    );
  }

  #renderButtons(): unknown {
    const {buttonTitle} = this;
    // Called anew at each render, so a title function can follow outside state, but a change of
    // that state alone doesn't cause a render.
    const title = typeof buttonTitle === 'function' ? buttonTitle() : buttonTitle;
    const open = (): void => this.#setOpen(true);
    // Without a side button, the title is the label of the trigger itself, and `showArrow` decides
    // whether an arrow stands beside it.
    if (!this.sideButton) {
      return html`<rorezuvu-select-menu-button
        .showArrow=${this.showArrow}
        .arrowDirection=${this.position}
        .disabled=${this.disabled}
        .open=${this.#isOpen}
        .jslogContext=${this.jslogContext}
        @selectmenubuttontrigger=${open}
        >${title}</rorezuvu-select-menu-button
      >`;
    }
    // The title has its own event here. The trigger has no label, so its arrow is shown whatever
    // `showArrow` says.
    return html`<button
        id="side-button"
        ?disabled=${this.disabled}
        @click=${() => this.dispatchEvent(new SelectMenuSideButtonClickEvent())}
      >
        ${title}
      </button>
      <rorezuvu-select-menu-button
        .singleArrow=${true}
        .showArrow=${true}
        .arrowDirection=${this.position}
        .disabled=${this.disabled}
        .open=${this.#isOpen}
        @selectmenubuttontrigger=${open}
      ></rorezuvu-select-menu-button>`;
  }
}

// The position is also the arrow direction of the button. With `bottom`, arrow down opens the
// menu; with the menu's own default, `auto`, no arrow key would.
addRenderedProperties(SelectMenu, {
  buttonTitle: '',
  position: 'bottom',
  horizontalAlignment: 'auto',
  showArrow: false,
  sideButton: false,
  showDivider: false,
  disabled: false,
  showSelectedItem: true,
  jslogContext: '',
});

/** The arrow keys that point to where the menu will be. */
const KEY_OF_DIRECTION: Partial<Record<DialogVerticalPosition, string>> = {top: 'ArrowUp', bottom: 'ArrowDown'};

/** What opens a select menu. Its children are its label. */
export class SelectMenuButton extends HTMLElement {
  declare showArrow: boolean;
  /** Where the menu opens. */
  declare arrowDirection: DialogVerticalPosition;
  declare disabled: boolean;
  /** Shows nothing but the arrow. */
  declare singleArrow: boolean;
  declare jslogContext: string;

  /**
   * With `delegatesFocus`, focusing this element puts the focus on the native button inside.
   */
  readonly #shadow = this.attachShadow({mode: 'open', delegatesFocus: true});
  #isOpen = false;

  set open(open: boolean) {
    if (this.#isOpen !== open) {
      this.#isOpen = open;
      // Writes the attribute without a full render. The state is read when the write runs, so of
      // two quick changes the last one counts. Before the first render there is no button yet, and
      // the template then brings the current state.
      void RenderCoordinator.write(() => {
        this.#shadow.querySelector('button')?.setAttribute('aria-expanded', String(this.#isOpen));
      });
    }
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, buttonStyles);
    void scheduleRender(this, this.render);
  }

  override click(): void {
    // Does nothing before the first render, where `SelectMenu.click` throws.
    this.#shadow.querySelector('button')?.click();
  }

  readonly #trigger = (): void => {
    this.dispatchEvent(new SelectMenuButtonTriggerEvent());
  };

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    // For `bottom` the keys are Enter, space and arrow down. A direction that isn't in the table
    // adds undefined, which equals no key, so Enter and space remain.
    if ([ENTER_KEY, ' ', KEY_OF_DIRECTION[this.arrowDirection]].includes(event.key)) {
      // Keeps an arrow key from scrolling and Enter from also clicking the button, which would
      // trigger a second time.
      event.preventDefault();
      this.#trigger();
    }
  };

  render(): void {
    if (!isScheduledRender(this)) {
      throw new Error('SelectMenuItem render was not scheduled');
    }
    render(
      html`<button
        class=${this.singleArrow ? 'single-arrow' : ''}
        aria-haspopup="true"
        aria-expanded=${this.#isOpen}
        ?disabled=${this.disabled}
        jslog=${VisualLogging.dropDown(this.jslogContext)}
        @click=${this.#trigger}
        @keydown=${this.#onKeyDown}
      >
        <span id="button-label-wrapper">
          <span id="label"><slot></slot></span>
          ${this.showArrow ? html`<span id="arrow"></span>` : nothing}
        </span>
      </button>`,
      this.#shadow,
    );
  }
}

addRenderedProperties(SelectMenuButton, {
  showArrow: false,
  arrowDirection: 'bottom',
  disabled: false,
  singleArrow: false,
  jslogContext: '',
});

// Defined before the select menu, so that the triggers in its template are full elements as soon
// as they are created.
customElements.define('rorezuvu-select-menu-button', SelectMenuButton);
customElements.define('rorezuvu-select-menu', SelectMenu);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-select-menu': SelectMenu;
    'rorezuvu-select-menu-button': SelectMenuButton;
  }

  interface HTMLElementEventMap {
    selectmenuselected: SelectMenuItemSelectedEvent;
    selectmenusidebuttonclick: SelectMenuSideButtonClickEvent;
    selectmenubuttontrigger: SelectMenuButtonTriggerEvent;
  }
}
