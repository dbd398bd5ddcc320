/*
 * Draws a card for one metric: local and field values, a text that compares them, warnings,
 * advice, and a tooltip with rating buckets and phases. The owner assigns data, which replaces the
 * former data and schedules a redraw; template looks up the metric in METRICS for its thresholds,
 * format and texts. The tooltip works outside this flow: pointer, focus and key handlers change
 * its class and inline style directly in the rendered DOM, and the template binds neither, so a
 * redraw leaves them alone.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import {formatMicroSecondsAsSeconds, preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import type {FieldMetricData} from '#models/field_data_manager/FieldData.ts';
import {FieldDataManager} from '#models/field_data_manager/FieldDataManager.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {
  CLS_THRESHOLDS,
  determineCompareRating,
  INP_THRESHOLDS,
  LCP_THRESHOLDS,
  type MetricRating,
  rateMetric,
  renderMetricValue,
} from '#panels/timeline/components/Utils.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {html, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import {LiveElement} from './LiveElement.ts';
import {compareText, detailedCompareText} from './MetricCompareStrings.ts';

const UIStrings = {
  localValue: 'Local',
  field75thPercentile: 'Field 75th percentile',
  fieldP75: 'Field p75',
  good: 'Good',
  needsImprovement: 'Needs improvement',
  poor: 'Poor',
  phase: 'Phase',
  interactToMeasure: 'Interact with the page to measure INP.',
  viewCardDetails: 'View card details',
  considerTesting: 'Consider your local test conditions',
  recThrottlingLCP:
    'Real users may experience longer page loads due to slower network conditions. Increasing network throttling will simulate slower network conditions.',
  recThrottlingINP:
    'Real users may experience longer interactions due to slower CPU speeds. Increasing CPU throttling will simulate a slower device.',
  recViewportLCP: 'Screen size can influence what the LCP element is. Ensure you are testing common viewport sizes.',
  recViewportCLS: 'Screen size can influence what layout shifts happen. Ensure you are testing common viewport sizes.',
  recJourneyCLS:
    'How a user interacts with the page can influence layout shifts. Ensure you are testing common interactions like scrolling the page.',
  recJourneyINP:
    'How a user interacts with the page influences interaction delays. Ensure you are testing common interactions.',
  recDynamicContentLCP: 'The LCP element can vary between page loads if content is dynamic.',
  recDynamicContentCLS: 'Dynamic content can influence what layout shifts happen.',
  lcpHelpTooltip:
    'LCP reports the render time of the largest image, text block, or video visible in the viewport. Click here to learn more about LCP.',
  clsHelpTooltip: 'CLS measures the amount of unexpected shifted content. Click here to learn more about CLS.',
  inpHelpTooltip:
    'INP measures the overall responsiveness to all click, tap, and keyboard interactions. Click here to learn more about INP.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/live_metrics/MetricCard', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const wholeMillis = (value: Milli): string => preciseMillisToString(value);

/** The first advice is only for a local value that is better than the field's. */
const METRICS = {
  LCP: {
    title: 'Largest Contentful Paint (LCP)',
    thresholds: LCP_THRESHOLDS,
    // The formatter takes microseconds, so 2500 ms is passed as 2500000.
    format: (value: Milli) => formatMicroSecondsAsSeconds(value * 1000),
    help: UIStrings.lcpHelpTooltip,
    adviceIfBetter: [UIStrings.recThrottlingLCP],
    advice: [UIStrings.recViewportLCP, UIStrings.recDynamicContentLCP],
  },
  CLS: {
    title: 'Cumulative Layout Shift (CLS)',
    thresholds: CLS_THRESHOLDS,
    // Zero reads 0, whereas 0.004 is rounded and reads 0.00.
    format: (value: number) => (value ? value.toFixed(2) : '0'),
    help: UIStrings.clsHelpTooltip,
    adviceIfBetter: [],
    advice: [UIStrings.recViewportCLS, UIStrings.recJourneyCLS, UIStrings.recDynamicContentCLS],
  },
  INP: {
    title: 'Interaction to Next Paint (INP)',
    thresholds: INP_THRESHOLDS,
    format: wholeMillis,
    help: UIStrings.inpHelpTooltip,
    adviceIfBetter: [UIStrings.recThrottlingINP],
    advice: [UIStrings.recJourneyINP],
  },
};

/** In the order of the histogram. */
const RATINGS: MetricRating[] = ['good', 'needs-improvement', 'poor'];
const HOVER_DELAY: Milli = 500;

/**
 * An undefined value means there is none to show, which differs from 0: a CLS of 0 is rated and
 * compared like a larger one.
 */
export interface MetricCardData {
  metric: keyof typeof METRICS;
  localValue?: number;
  fieldValue?: number;
  /**
   * Buckets are read in the order of RATINGS, with density as a fraction of 1.
   */
  histogram?: FieldMetricData['histogram'];
  /** The tooltip stays within its sides. */
  tooltipContainer?: HTMLElement | null;
  warnings?: string[];
  phases?: Array<[label: string, local: Milli, field?: Milli]>;
}

/** One metric as measured here, beside what real users get. */
export class MetricCard extends LiveElement {
  /**
   * Lets a render that comes before the first data find an entry in METRICS.
   */
  #data: MetricCardData = {metric: 'LCP'};

  set data(data: MetricCardData) {
    this.#data = data;
    this.update();
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    // Takes the key listener off the body, where it would otherwise outlive the card's time in the
    // document.
    this.#hideTooltip();
  }

  #showTooltip(delay: Milli): void {
    const tooltip = this.shadow.getElementById('tooltip');
    // A tooltip already shown by focus is left alone when the pointer comes in too, so its delay
    // and position do not start over.
    if (!tooltip || tooltip.classList.contains('shown')) {
      return;
    }
    // Hovering does not move focus, so a key press may not pass through the card; the body still
    // receives it.
    document.body.addEventListener('keydown', this.#onKeyDown);
    const container = (this.#data.tooltipContainer ?? this).getBoundingClientRect();
    // Replacing the whole inline style also removes the margin of an earlier showing, so the
    // position measured below is the unshifted one.
    tooltip.style.cssText = `--container-width: ${Math.round(container.width)}px; animation-delay: ${delay}ms`;
    tooltip.classList.add('shown');
    const {left, width} = tooltip.getBoundingClientRect();
    // With a container from 0 to 800 and a tooltip 300 wide at 600, the limit is 500 and the
    // margin becomes -100px. For a tooltip wider than the container the limit would fall left of
    // the container, so the inner max aligns both left sides.
    const fitting = clamp(left, container.left, Math.max(container.left, container.right - width));
    tooltip.style.marginLeft = `${Math.round(fitting - left)}px`;
  }

  #hideTooltip(): void {
    document.body.removeEventListener('keydown', this.#onKeyDown);
    this.shadow.getElementById('tooltip')?.classList.remove('shown');
  }

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    if (event.key === 'Escape') {
      // Listeners beyond the body do not get the Escape that closes the tooltip; other keys pass.
      event.stopPropagation();
      this.#hideTooltip();
    }
  };

  readonly #onLeave = (event: MouseEvent | FocusEvent): void => {
    const values = event.currentTarget as HTMLElement;
    // On focusout the new focus is in relatedTarget; null, when focus goes nowhere, hides the
    // tooltip. On mouseleave the focused element counts, so the tooltip stays while focus is
    // inside although the pointer has left.
    if (
      !values.contains(event.type === 'focusout' ? (event.relatedTarget as Node | null) : this.shadow.activeElement)
    ) {
      this.#hideTooltip();
    }
  };

  #value(source: 'local' | 'field', dim = false): HTMLElement {
    const {metric} = this.#data;
    const {thresholds, format} = METRICS[metric];
    return renderMetricValue(
      `timeline.landing.${source}-${metric.toLowerCase()}`,
      this.#data[`${source}Value`],
      thresholds,
      format,
      {dim},
    );
  }

  /**
   * A missing histogram or bucket counts as 0. Shares are rounded one by one and need not add up
   * to 100: 0.336, 0.336 and 0.328 give 34, 34 and 33.
   */
  #percentOf(rating: MetricRating): number {
    return Math.round((this.#data.histogram?.[RATINGS.indexOf(rating)]?.density ?? 0) * 100);
  }

  /**
   * The dash sets missing field data apart from a share of 0%.
   */
  #shareOf(rating: MetricRating): string {
    return this.#data.histogram ? `${this.#percentOf(rating)}%` : '-';
  }

  #renderBuckets(withField: boolean): TemplateResult {
    const {thresholds, format} = METRICS[this.#data.metric];
    // Two thresholds bound three buckets, and the first belongs to the good one. In the CLS
    // format, 0.1 and 0.25 would read (≤0.10), (0.10-0.25) and (>0.25).
    const [good, poor] = thresholds.map(value => format(value));
    const labels = [
      [i18nString(UIStrings.good), `(≤${good})`],
      [i18nString(UIStrings.needsImprovement), `(${good}-${poor})`],
      [i18nString(UIStrings.poor), `(>${poor})`],
    ];
    const bar = (rating: MetricRating) =>
      html`<span class="histogram-bar ${rating}" style="width: ${this.#percentOf(rating)}%"></span><span>${this.#shareOf(rating)}</span>`;
    return html`<div class="buckets ${withField ? 'histogram' : ''}">
      ${RATINGS.map((rating, index) => html`<span>${labels[index][0]} <span class="subtle">${labels[index][1]}</span></span>${withField ? bar(rating) : nothing}`)}
    </div>`;
  }

  #renderPhases(): unknown {
    const {phases, localValue} = this.#data;
    // A local value of 0 leaves out the table too.
    if (!phases || !localValue) {
      return nothing;
    }
    // One phase without a field value drops the whole column, so the default of 0 below does not
    // show. The phases from interactionPhases carry no field values, so the INP card has local
    // times alone.
    const withField = phases.every(([, , field]) => field !== undefined);
    return html`<hr><table class="phase-table">
      <tr><th>${i18nString(UIStrings.phase)}</th><th>${i18nString(UIStrings.localValue)}</th>${withField ? html`<th title=${i18nString(UIStrings.field75thPercentile)}>${i18nString(UIStrings.fieldP75)}</th>` : nothing}</tr>
      ${phases.map(([label, local, field = 0]) => html`<tr><td>${label}</td><td>${wholeMillis(local)}</td>${withField ? html`<td>${wholeMillis(field)}</td>` : nothing}</tr>`)}
    </table>`;
  }

  protected template(): unknown {
    const {metric, localValue, fieldValue, warnings = []} = this.#data;
    const {title, thresholds, help, advice, adviceIfBetter} = METRICS[metric];
    const withField = FieldDataManager.instance().isEnabled();
    // Missing values stay unrated, and below an undefined local also decides that the waiting text
    // is shown.
    const [local, field] = [localValue, fieldValue].map(value =>
      value === undefined ? undefined : rateMetric(value, thresholds),
    );
    const compared =
      localValue === undefined || fieldValue === undefined
        ? undefined
        : determineCompareRating(metric, localValue, fieldValue);
    const waiting = metric === 'INP' ? i18nString(UIStrings.interactToMeasure) : nothing;
    // A function, since #value returns an element and an element can be in one place only: the
    // tooltip and the text below the values need their own. PH4 is the share of real users with
    // the rating of the local value, such as 62% for a good one with a density of 0.62.
    const values = () => ({
      PH1: metric,
      PH2: this.#value('local', true),
      PH3: this.#value('field', true),
      PH4: local && this.#shareOf(local),
    });
    // A comparison that is neither better nor worse, or a value missing on either side, gives no
    // tips.
    const tips: string[] = compared === 'better' ? [...adviceIfBetter, ...advice] : compared === 'worse' ? advice : [];
    // The tooltip is inside metric-values, so moving the pointer or the focus into it does not
    // count as leaving.
    return html`<div class="card metric-card">
      <h3 class="card-title">${title}
        <rorezuvu-button class="help" .data=${{variant: 'icon', size: 'SMALL', iconName: 'help', title: i18nString(help)}}
          @click=${() => openInNewTab(documentationAddress(`performance/${metric.toLowerCase()}`))}></rorezuvu-button>
      </h3>
      <div class="metric-values" tabindex="0" aria-describedby="tooltip"
        @mouseenter=${() => this.#showTooltip(HOVER_DELAY)} @focusin=${() => this.#showTooltip(0)}
        @mouseleave=${this.#onLeave} @focusout=${this.#onLeave}>
        <div><div id="local-value">${this.#value('local')}</div>${withField ? i18nString(UIStrings.localValue) : nothing}</div>
        ${withField ? html`<div><div id="field-value">${this.#value('field')}</div>${i18nString(UIStrings.field75thPercentile)}</div>` : nothing}
        <div id="tooltip" role="tooltip" aria-label=${i18nString(UIStrings.viewCardDetails)}>
          ${local ? detailedCompareText(local, field, values()) : waiting}
          <hr>${this.#renderBuckets(withField)}${this.#renderPhases()}
        </div>
      </div>
      ${withField ? html`<hr>` : nothing}
      <div>${local ? compareText(local, compared, values()) : waiting}</div>
      ${warnings.map(warningRow)}
      ${tips.length ? html`<details><summary>${i18nString(UIStrings.considerTesting)}</summary><ul>${tips.map(tip => html`<li>${i18nString(tip)}</li>`)}</ul></details>` : nothing}
      <slot name="extra-info"></slot>
    </div>`;
  }
}

/**
 * Also passed straight to map, so a second parameter here would receive the index.
 */
export function warningRow(text: string): TemplateResult {
  return html`<div class="warning" role="alert"><rorezuvu-icon name="warning-filled"></rorezuvu-icon>${text}</div>`;
}

customElements.define('rorezuvu-metric-card', MetricCard);
