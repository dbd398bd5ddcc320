/*
 * Draws a ring chart as a custom element whose whole shadow tree is rendered from two fields, the
 * data and the index of the selected part. Setting data or selecting something changes one of them
 * and renders again at once. Clicks select directly, while the arrow keys go through the focus
 * methods, which select first and then focus the legend row that the new rendering has marked.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {Directives, html, nothing, render, svg, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './pieChart.css?inline';

const UIStrings = {total: 'Total'} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/perf_ui/PieChart', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * A share of the outer radius, which is 1 in the coordinates of the paths.
 */
const INNER_RADIUS = 0.618;
/** An arc can't end where it began. */
const MAX_ANGLE = 2 * Math.PI * 0.9999;
/**
 * Stands in for a slice index. Being -1, it sits right before the first slice, so adding 1 leads
 * from the total to slice 0.
 */
const TOTAL = -1;

export interface Slice {
  value: number;
  color: string;
  title: string;
}

export interface PieChartData {
  chartName: string;
  size: number;
  /**
   * Without it, values are written with String.
   */
  formatter?: (value: number) => string;
  showLegend: boolean;
  /**
   * Taken as given and not compared with the sum of the slices; a sum below it leaves a gap in the
   * ring.
   */
  total: number;
  slices: Slice[];
}

/**
 * Each path runs along the outer arc clockwise, inwards, and back along the inner arc. A slice
 * that can't be drawn gives undefined and keeps its index.
 */
function slicePaths({slices, total}: PieChartData): Array<string | undefined> {
  // Twelve o'clock, as y grows downwards in SVG.
  let start = -Math.PI / 2;
  const point = (angle: number, radius: number): string => `${Math.cos(angle) * radius},${Math.sin(angle) * radius}`;
  return slices.map(({value}) => {
    // A value of 1 in a total of 4 gives a quarter turn, from the top to three o'clock.
    const share = (value / total) * 2 * Math.PI;
    // A total of 0 leads to NaN or Infinity here.
    if (!Number.isFinite(share)) {
      return undefined;
    }
    const angle = Math.min(share, MAX_ANGLE);
    const [from, to] = [start, start + angle];
    // SVG needs to be told when an arc is longer than half a turn: 3 of 4 gives 1, while 1 of 4
    // gives 0.
    const isLarge = Number(angle > Math.PI);
    // The next slice begins here, so the slices must be handled in order.
    start = to;
    return (
      `M${point(from, 1)} A1,1,0,${isLarge},1,${point(to, 1)} L${point(to, INNER_RADIUS)} ` +
      `A${INNER_RADIUS},${INNER_RADIUS},0,${isLarge},0,${point(from, INNER_RADIUS)} Z`
    );
  });
}

/** A ring of a few named values with their total in the middle, and a legend. */
export class PieChart extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data: PieChartData = {chartName: '', size: 0, showLegend: false, total: 0, slices: []};
  #selected = TOTAL;

  connectedCallback(): void {
    // Adds the styles only; the content appears when data is set.
    adoptStyles(this.#shadow, styles);
  }

  /**
   * Keeps the selected index. If the new data has fewer slices, nothing may be marked, and the
   * next arrow key leads back to an existing entry.
   */
  set data(data: PieChartData) {
    this.#data = data;
    this.#render();
  }

  selectSlice(index: number): void {
    this.#selected = index;
    this.#render();
  }

  selectTotal(): void {
    this.selectSlice(TOTAL);
  }

  selectAndFocusSlice(index: number): void {
    this.selectSlice(index);
    // Works because render has already updated the tree, so the class is on the newly selected
    // row.
    this.#shadow.querySelector<HTMLElement>('.pie-chart-legend-row.selected')?.focus();
  }

  selectAndFocusTotal(): void {
    this.selectAndFocusSlice(TOTAL);
  }

  focusNextElement(): void {
    // After the last slice comes the total, and after that slice 0.
    this.selectAndFocusSlice(this.#selected + 1 < this.#data.slices.length ? this.#selected + 1 : TOTAL);
  }

  focusPreviousElement(): void {
    const count = this.#data.slices.length;
    // With three slices, the total leads to 2 and slice 0 leads to -1, the total. The minimum
    // brings an index left over from longer data back into range.
    this.selectAndFocusSlice((this.#selected === TOTAL ? count : Math.min(this.#selected, count)) - 1);
  }

  #onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'ArrowDown') {
      this.focusNextElement();
    } else if (event.key === 'ArrowUp') {
      this.focusPreviousElement();
    } else {
      // Other keys keep their usual effect and reach other listeners.
      return;
    }
    event.stopImmediatePropagation();
    event.preventDefault();
  }

  #format(value: number): string {
    return this.#data.formatter?.(value) ?? String(value);
  }

  /**
   * Without a colour, as for the total, the row gets an empty swatch.
   */
  #renderLegendRow(index: number, value: number, title: string, color?: string): TemplateResult {
    // The selected row alone can be reached with Tab; the arrow keys lead to the others.
    const isSelected = index === this.#selected;
    const logged = index === TOTAL ? VisualLogging.pieChartTotal('select-total') : VisualLogging.pieChartSlice();
    return html`<div
      class="pie-chart-legend-row ${isSelected ? 'selected' : ''}"
      tabindex=${isSelected ? 0 : -1}
      jslog=${logged.track({click: true})}
      @click=${() => this.selectSlice(index)}>
      <div class="pie-chart-size">${this.#format(value)}</div>
      <div class="pie-chart-swatch ${color ? '' : 'pie-chart-empty-swatch'}" style=${Directives.styleMap({backgroundColor: color})}></div>
      <div class="pie-chart-name">${title}</div>
    </div>`;
  }

  #render(): void {
    const {chartName, size, showLegend, total, slices} = this.#data;
    // Computed for all slices together, since each starts where the one before ended.
    const paths = slicePaths(this.#data);
    const renderSlice = ({color, title}: Slice, index: number): TemplateResult => {
      // The id goes to the selected slice, which the use element at the end draws once more, so
      // that its neighbours don't cover its outline. The slice takes part in the tab order only
      // when there is no legend to do so.
      const isSelected = index === this.#selected;
      return svg`<path
        class="slice ${isSelected ? 'selected' : ''}"
        id=${isSelected ? 'selectedSlice' : nothing}
        tabindex=${isSelected && !showLegend ? 0 : -1}
        fill=${color}
        d=${paths[index] ?? nothing}
        aria-label=${title}
        jslog=${VisualLogging.pieChartSlice().track({click: true})}
        @click=${() => this.selectSlice(index)}></path>`;
    };
    const isTotalSelected = this.#selected === TOTAL;
    // The transform of the group turns the unit circle into one of the given size, so a stroke of
    // 1 / size comes out about half a pixel wide. The fallback to 1 avoids a division by 0 before
    // a size is known.
    render(
      html`<div
        class="root"
        role="group"
        aria-label=${chartName}
        jslog=${VisualLogging.pieChart().track({keydown: 'ArrowUp|ArrowDown'})}
        @keydown=${(event: KeyboardEvent) => this.#onKeyDown(event)}>
        <div class="chart-root" style="width: ${size}px; height: ${size}px">
          <svg>
            <g transform="scale(${size / 2}) translate(1, 1) scale(0.99, 0.99)">
              <circle r="1" stroke-width=${1 / (size || 1)}></circle>
              <circle r=${INNER_RADIUS} stroke-width=${1 / (size || 1)}></circle>
              ${slices.map(renderSlice)}
              <use href="#selectedSlice"></use>
            </g>
          </svg>
          <div class="pie-chart-foreground">
            <div
              class="pie-chart-total ${isTotalSelected ? 'selected' : ''}"
              tabindex=${isTotalSelected && !showLegend ? 0 : -1}
              jslog=${VisualLogging.pieChartTotal('select-total').track({click: true})}
              @click=${() => this.selectTotal()}>${total ? this.#format(total) : nothing}</div>
          </div>
        </div>
        ${
          showLegend
            ? html`<div class="pie-chart-legend" jslog=${VisualLogging.section('legend')}>
                ${slices.map(({value, title, color}, index) => this.#renderLegendRow(index, value, title, color))}
                ${this.#renderLegendRow(TOTAL, total, i18nString(UIStrings.total))}
              </div>`
            : nothing
        }
      </div>`,
      this.#shadow,
      {host: this},
    );
  }
}

customElements.define('rorezuvu-perf-piechart', PieChart);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-perf-piechart': PieChart;
  }
}
