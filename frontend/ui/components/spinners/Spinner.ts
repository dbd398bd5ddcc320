/*
 * Draws fixed markup whenever the element is connected; it takes no data and keeps no state.
 */
import {html, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './spinner.css?inline';

/**
 * One template for the left, right and center parts. The radius of 44 in a box of 100 leaves 6
 * units on each side for the stroke.
 */
const graphic = html`<svg viewBox="0 0 100 100"><circle cx="50" cy="50" r="44"></circle></svg>`;

/** An animated sign that something is loading. */
export class Spinner extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    render(
      html`<div class="indeterminate-spinner">
        <div class="left">${graphic}</div>
        <div class="right">${graphic}</div>
        <div class="center">${graphic}</div>
      </div>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-spinner', Spinner);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-spinner': Spinner;
  }
}
