/*
 * Shows an icon from the shadow tree in front of the easing's text, which lives in a light DOM
 * span and appears through the slot. Hiding the span leaves its text readable through bezierText.
 */
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './iconSwatch.css?inline';

/** An easing icon in front of the text of a timing function. */
export class BezierSwatch extends HTMLElement {
  readonly #icon = Icon.create('bezier-curve-filled', 'bezier-swatch-icon');
  readonly #text = document.createElement('span');

  constructor() {
    super();
    const shadow = this.attachShadow({mode: 'open'});
    adoptStyles(shadow, styles);
    this.#icon.setAttribute('jslog', `${VisualLogging.showStyleEditor('bezier')}`);
    shadow.append(this.#icon, document.createElement('slot'));
  }

  static create(): BezierSwatch {
    return new BezierSwatch();
  }

  bezierText(): string {
    return this.#text.textContent;
  }

  setBezierText(text: string): void {
    // Attached on first use: a custom element made by document.createElement must not gain
    // children in its constructor.
    if (!this.#text.parentElement) {
      this.append(this.#text);
    }
    this.#text.textContent = text;
  }

  hideText(hidden: boolean): void {
    this.#text.hidden = hidden;
  }

  iconElement(): Icon {
    return this.#icon;
  }
}

// Has to run before create(), since constructing an unregistered element throws.
customElements.define('rorezuvu-bezier-swatch', BezierSwatch);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-bezier-swatch': BezierSwatch;
  }
}
