/*
 * Draws one line from a single data object, which the setter renders at once without keeping a
 * copy. A change of one field, such as a declaration that becomes inactive, therefore needs the
 * whole object again.
 */
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {html, render} from '#ui/lit/lit.ts';
import '#ui/components/icon_button/Icon.ts';
import styles from './computedStyleRow.css?inline';

export interface ComputedStyleTraceData {
  selector: string;
  active: boolean;
  /**
   * Called for clicks anywhere in the value, on the icon as well as on the slotted content.
   */
  onNavigateToSource(event: Event): void;
  /**
   * A finished DOM node, which lit inserts as it is. A node has one place in the document, so each
   * trace needs its own.
   */
  ruleOriginNode?: Node;
}

/** One declaration of a computed property: its value (the slot "trace-value"), selector and origin. */
export class ComputedStyleTrace extends HTMLElement {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});

  set data({selector, active, onNavigateToSource, ruleOriginNode}: ComputedStyleTraceData) {
    render(
      html`<div class="computed-style-trace ${active ? 'active' : 'inactive'}">
        <span class="trace-value" @click=${onNavigateToSource}><rorezuvu-icon class="goto" name="arrow-right-circle"
          ></rorezuvu-icon><slot name="trace-value"></slot></span>
        <span class="trace-selector">${selector}</span>
        <span class="trace-link">${ruleOriginNode}</span>
      </div>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-computed-style-trace', ComputedStyleTrace);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-computed-style-trace': ComputedStyleTrace;
  }
}
