/*
 * Draws one row with a property name and a value, both slotted in by the owner, and puts an arrow
 * before the value if the row is traceable. Each setter stores its flag and renders again, so the
 * two can be set in any order, before or after the element is connected.
 */
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/icon_button/Icon.ts';
import styles from './computedStyleRow.css?inline';

/** A row of the Computed pane, around the slots "name" and "value". Its arrow dispatches "onnavigatetosource". */
export class ComputedStyleProperty extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #inherited = false;
  #traceable = false;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    this.#render();
  }

  set inherited(inherited: boolean) {
    this.#inherited = inherited;
    this.#render();
  }

  set traceable(traceable: boolean) {
    this.#traceable = traceable;
    this.#render();
  }

  #navigate(event: Event): void {
    // Keeps the click from also reaching listeners on ancestors of the row. The event sent instead
    // does not bubble, so its listener has to sit on this element itself.
    event.stopPropagation();
    this.dispatchEvent(new Event('onnavigatetosource'));
  }

  #render(): void {
    const arrow = this.#traceable
      ? html`<rorezuvu-icon class="goto" name="arrow-right-circle" @click=${this.#navigate}
          jslog=${VisualLogging.action('elements.jump-to-style').track({click: true})}></rorezuvu-icon>`
      : nothing;
    // The host option makes lit call #navigate with this element as "this", as the method is
    // passed unbound.
    render(
      html`<div class="computed-style-property ${this.#inherited ? 'inherited' : ''}"><div class="property-name"><slot
        name="name"></slot></div><span class="spoken-only">: </span><div class="property-value">${arrow}<slot
        name="value"></slot></div><span class="spoken-only">;</span></div>`,
      this.#shadow,
      {host: this},
    );
  }
}

customElements.define('rorezuvu-computed-style-property', ComputedStyleProperty);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-computed-style-property': ComputedStyleProperty;
  }
}
