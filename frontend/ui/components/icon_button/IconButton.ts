/*
 * Draws a button of icons with texts from one data object. The setter stores a copy with defaults
 * filled in and renders at once, and the getter gives out a copy too, so changing a group
 * afterwards has no effect until the data is set again. Clicks go through one listener that looks
 * up the handler in the stored data.
 */
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import './Icon.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './iconButton.css?inline';

export interface IconWithTextData {
  iconName: string;
  iconColor?: string;
  iconWidth?: string;
  iconHeight?: string;
  /** A group without a text is not shown; an empty text counts as one. */
  text?: string;
}

export interface IconButtonData {
  groups: IconWithTextData[];
  clickHandler?: () => void;
  leadingText?: string;
  trailingText?: string;
  accessibleName?: string;
  /** Shows the first group's icon alone. */
  compact?: boolean;
}

/** A compact counter made of icons with texts, such as the error and warning counters of the main toolbar. */
export class IconButton extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data: IconButtonData = {groups: [], leadingText: '', trailingText: '', compact: false};

  constructor() {
    super();
    adoptStyles(this.#shadow, styles);
  }

  get data(): IconButtonData {
    return {...this.#data, groups: this.#data.groups.map(group => ({...group}))};
  }

  set data(data: IconButtonData) {
    // Replaces every field: one that is left out falls back to its default and does not keep its
    // earlier value.
    this.#data = {
      groups: data.groups.map(group => ({...group})),
      clickHandler: data.clickHandler,
      leadingText: data.leadingText ?? '',
      trailingText: data.trailingText ?? '',
      accessibleName: data.accessibleName,
      compact: Boolean(data.compact),
    };
    this.#render();
  }

  adoptedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  /**
   * A field and not a method, so that lit gets the same listener on each render and this stays the
   * element. Without a handler the click keeps its default action; with one, the handler is called
   * without the event.
   */
  readonly #click = (event: Event): void => {
    if (this.#data.clickHandler) {
      event.preventDefault();
      this.#data.clickHandler();
    }
  };

  #render(): void {
    const {groups, clickHandler, leadingText, trailingText, accessibleName, compact} = this.#data;
    const withText = groups.filter(group => group.text !== undefined);
    // Takes the first group that has a text, which need not be the first of the data: with the
    // texts undefined, '' and '3' it is the second.
    const shown = compact ? withText.slice(0, 1) : withText;
    // In compact mode the leading and trailing texts are left out, but the shown group's text is
    // still put into the DOM.
    const title = (text?: string): unknown => html`<span class="icon-button-title">${text}</span>`;
    const classes = {'icon-button': true, 'with-click-handler': Boolean(clickHandler), compact: Boolean(compact)};
    // The trailing text follows the button as a sibling, so a click on it does not reach the
    // listener. Line breaks stand inside the tags, which keeps white space from getting between
    // the parts.
    render(
      html`<button
          class=${Directives.classMap(classes)}
          aria-label=${Directives.ifDefined(accessibleName)}
          tabindex=${clickHandler ? 0 : -1}
          @click=${this.#click}
        >${!compact && leadingText ? title(leadingText) : nothing}${shown.map(
          group =>
            html`<rorezuvu-icon
                class="status-icon"
                .data=${{
                  iconName: group.iconName,
                  color: group.iconColor,
                  width: group.iconWidth || '1.5ex',
                  height: group.iconHeight || '1.5ex',
                }}
              ></rorezuvu-icon>${compact ? html`<span>\u200B</span>` : nothing}${title(group.text)}`,
        )}</button>${!compact && trailingText ? title(trailingText) : nothing}`,
      this.#shadow,
    );
  }
}

customElements.define('icon-button', IconButton);

declare global {
  interface HTMLElementTagNameMap {
    'icon-button': IconButton;
  }
}
