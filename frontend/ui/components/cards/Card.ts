/*
 * Draws a heading row and a slotted body into a shadow root, with the attribute "heading" as the
 * only store of the title. The property setter just writes the attribute; the browser then calls
 * attributeChangedCallback, which renders again.
 */
import {html, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './card.css?inline';

/** A titled panel; each child is a section of it. The slots "heading-prefix" and "heading-suffix" frame the title. */
export class Card extends HTMLElement {
  static readonly observedAttributes = ['heading'];
  readonly #shadow = this.attachShadow({mode: 'open'});

  constructor() {
    super();
    adoptStyles(this.#shadow, styles);
    this.#render();
  }

  get heading(): string | null {
    return this.getAttribute('heading');
  }

  set heading(heading: string | null | undefined) {
    // An empty string removes the attribute just as null does, so the getter then gives null.
    if (heading) {
      this.setAttribute('heading', heading);
    } else {
      this.removeAttribute('heading');
    }
  }

  attributeChangedCallback(_name: string, before: string | null, heading: string | null): void {
    // The browser also calls this when the attribute is set to the value it already has.
    if (before !== heading) {
      this.#render();
    }
  }

  adoptedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  #render(): void {
    render(
      html`<div class="card">
        <div class="heading">
          <slot name="heading-prefix"></slot>
          <div role="heading" aria-level="2">${this.heading}</div>
          <slot name="heading-suffix"></slot>
        </div>
        <div class="content"><slot></slot></div>
      </div>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-card', Card);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-card': Card;
  }
}
