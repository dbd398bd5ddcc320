/*
 * Draws an icon inside a button in a shadow root. The data setter only stores its value and the
 * drawing happens on connection, so data has to be set before the element is connected; data set
 * later shows when it is connected again.
 */
import {Directives, html, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import '../icon_button/Icon.ts';
import styles from './floatingButton.css?inline';

export interface FloatingButtonData {
  iconName: string;
  title?: string;
  disabled?: boolean;
}

/** A small button that floats over content. It draws its data whenever it is connected. */
export class FloatingButton extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data: FloatingButtonData;

  /**
   * The default makes the argument optional, because the HTML parser and createElement construct a
   * custom element without arguments.
   */
  constructor(data: FloatingButtonData = {iconName: ''}) {
    super();
    this.#data = data;
  }

  set data(data: FloatingButtonData) {
    this.#data = data;
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    const {iconName, title, disabled} = this.#data;
    render(
      html`<button class="floating-button" title=${Directives.ifDefined(title)} ?disabled=${disabled}>
        <rorezuvu-icon class="icon" name=${iconName}></rorezuvu-icon>
      </button>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-floating-button', FloatingButton);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-floating-button': FloatingButton;
  }
}
