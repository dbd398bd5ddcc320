/*
 * Draws buttons and an address field from the data it is given, and reports what the user does as
 * events. It keeps no address, mode or history of its own: the owner reacts to an event and sets
 * `data` again, which redraws the controls and adjusts the focus. The events don't bubble, so they
 * have to be listened for on this element itself.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {html, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import '../icon_button/Icon.ts';
import styles from './linearMemoryNavigator.css?inline';

const UIStrings = {
  enterAddress: 'Enter address',
  goBackInAddressHistory: 'Go back in address history',
  goForwardInAddressHistory: 'Go forward in address history',
  previousPage: 'Previous page',
  nextPage: 'Next page',
  refresh: 'Refresh',
} as const;
const str_ = i18n.registerUIStrings('ui/components/linear_memory_inspector/LinearMemoryNavigator', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The address in the field was committed, is being typed, or was committed and leads nowhere. */
export type NavigatorMode = 'Submitted' | 'Edit' | 'InvalidSubmit';
export type Navigation = 'Backward' | 'Forward';

export interface LinearMemoryNavigatorData {
  /** The text of the field. */
  address: string;
  /**
   * Also decides about focus: `Submitted` takes it away from the field, `InvalidSubmit` selects
   * the text, and `Edit` leaves field and cursor alone.
   */
  mode: NavigatorMode;
  /**
   * Independent of `mode`: a half-typed address can be invalid while the mode is still `Edit`.
   */
  valid: boolean;
  /** The tooltip while the address is invalid. */
  error?: string;
  canGoBackInHistory: boolean;
  canGoForwardInHistory: boolean;
}

export class HistoryNavigationEvent extends Event {
  static readonly eventName = 'historynavigation';
  readonly data: Navigation;

  constructor(navigation: Navigation) {
    super(HistoryNavigationEvent.eventName);
    this.data = navigation;
  }
}

export class PageNavigationEvent extends Event {
  static readonly eventName = 'pagenavigation';
  readonly data: Navigation;

  constructor(navigation: Navigation) {
    super(PageNavigationEvent.eventName);
    this.data = navigation;
  }
}

export class AddressInputChangedEvent extends Event {
  static readonly eventName = 'addressinputchanged';
  /**
   * Reports just how the text was entered. Whether a submitted address is valid is the owner's
   * decision, which comes back as `InvalidSubmit` in the next `data`.
   */
  readonly data: {address: string; mode: 'Edit' | 'Submitted'};

  constructor(address: string, mode: 'Edit' | 'Submitted') {
    super(AddressInputChangedEvent.eventName);
    this.data = {address, mode};
  }
}

export class RefreshRequestedEvent extends Event {
  static readonly eventName = 'refreshrequested';

  constructor() {
    super(RefreshRequestedEvent.eventName);
  }
}

interface NavigatorButton {
  icon: string;
  title: string;
  /**
   * A factory, so that each click dispatches a new event object.
   */
  event: () => Event;
  enabled: boolean;
  jslogContext: string;
}

/** The controls to move through a memory: by address, by page, and through the history of addresses. */
export class LinearMemoryNavigator extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  /**
   * Runs for every update, including those that answer a keystroke, so what it does to the focus
   * must depend on the mode.
   */
  set data(data: LinearMemoryNavigatorData) {
    // The field must be rendered before it is looked up, since on the first update it doesn't
    // exist yet.
    this.#render(data);
    const input = this.#shadow.querySelector<HTMLInputElement>('.address-input');
    // Typing sends `Edit`, so the field keeps the focus between keystrokes. After a refused
    // submission the whole text is selected, and the next input replaces it.
    if (data.mode === 'Submitted') {
      input?.blur();
    } else if (data.mode === 'InvalidSubmit') {
      input?.select();
    }
  }

  #render({address, valid, error, canGoBackInHistory, canGoForwardInHistory}: LinearMemoryNavigatorData): void {
    render(
      html`<div class="navigator">
        <div class="navigator-item">
          ${this.#renderButton({
            icon: 'undo',
            title: i18nString(UIStrings.goBackInAddressHistory),
            event: () => new HistoryNavigationEvent('Backward'),
            enabled: canGoBackInHistory,
            jslogContext: 'linear-memory-inspector.history-back',
          })}
          ${this.#renderButton({
            icon: 'redo',
            title: i18nString(UIStrings.goForwardInAddressHistory),
            event: () => new HistoryNavigationEvent('Forward'),
            enabled: canGoForwardInHistory,
            jslogContext: 'linear-memory-inspector.history-forward',
          })}
        </div>
        <div class="navigator-item">
          ${this.#renderButton({
            icon: 'chevron-left',
            title: i18nString(UIStrings.previousPage),
            event: () => new PageNavigationEvent('Backward'),
            enabled: true,
            jslogContext: 'linear-memory-inspector.previous-page',
          })}
          ${this.#renderInput(address, valid, error)}
          ${this.#renderButton({
            icon: 'chevron-right',
            title: i18nString(UIStrings.nextPage),
            event: () => new PageNavigationEvent('Forward'),
            enabled: true,
            jslogContext: 'linear-memory-inspector.next-page',
          })}
        </div>
        ${this.#renderButton({
          icon: 'refresh',
          title: i18nString(UIStrings.refresh),
          event: () => new RefreshRequestedEvent(),
          enabled: true,
          jslogContext: 'linear-memory-inspector.refresh',
        })}
      </div>`,
      this.#shadow,
      {host: this},
    );
  }

  #renderInput(address: string, valid: boolean, error = ''): TemplateResult {
    // Reads the value from the field at the time of the event, because the `address` parameter is
    // the text of the last rendering and lags behind what was typed.
    const changed = (mode: 'Edit' | 'Submitted', event: Event) =>
      this.dispatchEvent(new AddressInputChangedEvent((event.currentTarget as HTMLInputElement).value, mode));
    // The text is bound to the `value` property: the attribute no longer affects the display once
    // the user has typed. The browser fires `input` for each edit and `change` when the text is
    // committed, so entering an address gives a series of `Edit` events and then one `Submitted`.
    return html`<input
      class="address-input ${valid ? '' : 'invalid'}"
      .value=${address}
      title=${valid ? i18nString(UIStrings.enterAddress) : error}
      aria-label=${i18nString(UIStrings.enterAddress)}
      aria-invalid=${!valid}
      spellcheck="false"
      jslog=${VisualLogging.textField('linear-memory-inspector.address').track({change: true})}
      @change=${(event: Event) => changed('Submitted', event)}
      @input=${(event: Event) => changed('Edit', event)}
    />`;
  }

  /**
   * The button contains just an icon, so the title also serves as its accessible name. The click
   * handler needs no check of `enabled`, since a disabled button gets no clicks from the user.
   */
  #renderButton({icon, title, event, enabled, jslogContext}: NavigatorButton): TemplateResult {
    return html`<button
      class="navigator-button"
      title=${title}
      aria-label=${title}
      ?disabled=${!enabled}
      jslog=${VisualLogging.action(jslogContext).track({click: true, keydown: 'Enter'})}
      @click=${() => this.dispatchEvent(event())}
    ><rorezuvu-icon name=${icon}></rorezuvu-icon></button>`;
  }
}

customElements.define('rorezuvu-linear-memory-inspector-navigator', LinearMemoryNavigator);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-linear-memory-inspector-navigator': LinearMemoryNavigator;
  }
}
