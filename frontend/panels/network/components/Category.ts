/*
 * Draws a collapsible section in a shadow root, around the children of the element. Assigning data
 * renders it with the open state from a stored setting, and the toggle event writes later changes
 * back to that setting. The raw checkbox changes nothing here: it sends an event, and the new
 * state comes in with the next data.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {checkboxStyles} from '#ui/components/input/inputStyles.ts';
import {Directives, html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './category.css?inline';

const UIStrings = {
  raw: 'Raw',
} as const;
const str_ = i18n.registerUIStrings('panels/network/components/Category', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface CategoryData {
  /** The key of the setting that stores whether the category is open. */
  name: string;
  title: string;
  headerCount?: number;
  /** Whether the raw headers are shown. If missing, there is no such choice. */
  checked?: boolean;
  /** Shown at the end of the summary line. */
  additionalContent?: TemplateResult;
  /** Opens the category now; it can be closed again. */
  forceOpen?: boolean;
  loggingContext: string;
}

/**
 * Does not bubble, so listeners must be on the category element itself. It carries no value.
 */
export class ToggleRawHeadersEvent extends Event {
  static readonly eventName = 'togglerawevent';
  constructor() {
    super(ToggleRawHeadersEvent.eventName);
  }
}

/** A section of the Headers tab with its content inside the element. All requests share its open state. */
export class Category extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #expandedSetting?: Setting<boolean>;

  set data({name, title, headerCount, checked, additionalContent, forceOpen, loggingContext}: CategoryData) {
    const setting = Settings.instance().createSetting(`request-info-${name}-category-expanded`, true);
    this.#expandedSetting = setting;
    const jslog = VisualLogging.sectionHeader(loggingContext).track({click: true});
    const rawJslog = VisualLogging.toggle('raw-headers').track({change: true});
    // Zero is still shown, as (0); a missing count leaves the brackets out.
    const count = headerCount === undefined ? nothing : html`<span class="count">&nbsp;(${headerCount})</span>`;
    // The live directive compares with the box's actual state, so rendering an unchanged value
    // still resets a box that the user has clicked.
    const raw =
      checked === undefined
        ? nothing
        : html`<label
            ><input
              type="checkbox"
              .checked=${Directives.live(checked)}
              jslog=${rawJslog}
              @change=${this.#toggleRaw}
            />${i18nString(UIStrings.raw)}</label
          >`;
    render(
      html`<details ?open=${setting.get()} @toggle=${this.#remember}>
        <summary jslog=${jslog} @keydown=${this.#keyDown}><span class="title">${title}</span>${count}${raw}${additionalContent ?? nothing}</summary>
        <slot></slot>
      </details>`,
      this.#shadow,
    );
    // Must follow render, which creates the details element. If this opens a closed section, the
    // toggle event stores true as well, so the section stays open for later requests.
    if (forceOpen) {
      this.#details.open = true;
    }
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, checkboxStyles, styles);
  }

  /**
   * Null until data has been set for the first time.
   */
  get #details(): HTMLDetailsElement {
    return this.#shadow.querySelector('details')!;
  }

  /**
   * An arrow function, so that `this` is the category and not the element that the listener is on.
   */
  readonly #remember = (): void => this.#expandedSetting?.set(this.#details.open);

  readonly #toggleRaw = (): void => void this.dispatchEvent(new ToggleRawHeadersEvent());

  /**
   * ArrowRight opens and ArrowLeft closes, but just with the focus on the summary itself; keys
   * pressed in the checkbox or the additional content are left alone.
   */
  readonly #keyDown = (event: KeyboardEvent): void => {
    if (event.target === event.currentTarget && (event.key === 'ArrowLeft' || event.key === 'ArrowRight')) {
      this.#details.open = event.key === 'ArrowRight';
      event.preventDefault();
      event.stopPropagation();
    }
  };
}

customElements.define('rorezuvu-request-headers-category', Category);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-request-headers-category': Category;
  }
}
