/*
 * Draws rows into a shadow root, with a toggle button only when there is more than one row.
 * Setting the data renders at once, connected or not, while the style sheets are adopted on
 * connection. The expanded state lives in the element and not in the data, so new data leaves it
 * alone, and a click flips it and renders again from the data last set.
 */
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import linkStyles from '../helpers/link.css?inline';
import styles from './expandableList.css?inline';

export interface ExpandableListData {
  /** Rendered items. */
  rows: unknown[];
  title?: string;
}

/** Shows its first row, and all of them once it is expanded. */
export class ExpandableList extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data: ExpandableListData = {rows: []};
  #isExpanded = false;

  set data(data: ExpandableListData) {
    this.#data = data;
    this.#render();
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, linkStyles, styles);
  }

  #render(): void {
    const {rows, title} = this.#data;
    // With no rows it stops before lit is called, so the shadow root keeps whatever it held.
    if (rows.length === 0) {
      return;
    }
    // An arrow function, so that this is still the list when lit calls it as a listener.
    const toggle = (): void => {
      this.#isExpanded = !this.#isExpanded;
      this.#render();
    };
    const arrow = `arrow-icon ${this.#isExpanded ? 'expanded' : ''}`;
    render(
      html`<div class="list">
        <div>
          ${
            rows.length > 1
              ? html`<button
                  title=${Directives.ifDefined(title)}
                  aria-label=${Directives.ifDefined(title)}
                  aria-expanded=${this.#isExpanded}
                  @click=${toggle}
                >
                  <span class=${arrow} jslog=${VisualLogging.expand().track({click: true})}></span>
                </button>`
              : nothing
          }
        </div>
        <div class="rows">
          ${(this.#isExpanded ? rows : rows.slice(0, 1)).map(row => html`<div class="row">${row}</div>`)}
        </div>
      </div>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-expandable-list', ExpandableList);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-expandable-list': ExpandableList;
  }
}
