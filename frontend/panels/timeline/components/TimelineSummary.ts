/*
 * Draws a table of category times for a selected range inside a custom element. Assigning `data`
 * renders at once into the shadow root, whether or not the element is connected; connecting it
 * only adopts the styles.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {millisToString, preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {html, render} from '#ui/lit/lit.ts';
import styles from './eventDetails.css?inline';

const UIStrings = {
  rangeSS: 'Range: {PH1} – {PH2}',
  total: 'Total',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/TimelineSummary', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface CategorySummaryData {
  rangeStart: Milli;
  rangeEnd: Milli;
  total: Milli;
  categories: Array<{value: Milli; color: string; title: string}>;
}

/** The time that a range spent in each category, with a bar for each. */
export class CategorySummary extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  /**
   * The total is appended as one more row, so it shares the markup of the categories, with a
   * transparent swatch. Bar widths are shares of the total: 25 ms out of 200 ms gives "12.5%", and
   * the total's own row gives "100.0%". A total of zero skips the division, which would yield NaN
   * for 0 / 0, and uses 100 for each row.
   */
  set data({rangeStart, rangeEnd, total, categories}: CategorySummaryData) {
    const rows = [...categories, {value: total, color: 'transparent', title: i18nString(UIStrings.total)}].map(
      ({value, color, title}) => html`<div class="category-row">
        <span class="swatch" style="background-color: ${color}"></span>
        <span class="category-name">${title}</span>
        <span class="category-value">
          <span class="background-bar" style="width: ${(total ? (100 * value) / total : 100).toFixed(1)}%"></span>
          ${preciseMillisToString(value)}
        </span>
      </div>`,
    );
    const range = i18nString(UIStrings.rangeSS, {PH1: millisToString(rangeStart), PH2: millisToString(rangeEnd)});
    render(html`<div class="category-summary"><div class="title">${range}</div>${rows}</div>`, this.#shadow);
  }
}

customElements.define('rorezuvu-performance-timeline-summary', CategorySummary);
