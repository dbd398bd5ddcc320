/*
 * Shows a pie chart of how a heap snapshot's memory divides into kinds. The constructor puts up an
 * empty chart, and setStatistics later replaces its data with seven slices computed from the
 * totals it is given. Both go through one private method, so the name, size, legend and number
 * format stay the same.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineFormatter} from '#core/i18n/NumberFormatter.ts';
import type {Statistics} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {PieChart, type Slice} from '#ui/legacy/components/perf_ui/PieChart.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  heapMemoryUsage: 'Heap memory usage',
  code: 'Code',
  strings: 'Strings',
  jsArrays: 'JS arrays',
  typedArrays: 'Typed arrays',
  systemObjects: 'System objects',
  otherJSObjects: 'Other JS objects',
  otherNonJSObjects: 'Other non-JS objects',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/HeapStatisticsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const kilobytes = defineFormatter({style: 'unit', unit: 'kilobyte'});

/** How the memory of a snapshot divides into kinds. */
export class HeapStatisticsView extends VBox {
  readonly #chart = new PieChart();

  constructor() {
    super();
    this.element.classList.add('heap-snapshot-statistics-view');
    this.element.setAttribute(
      'jslog',
      `${VisualLogging.pane('profiler.heap-snapshot-statistics-view').track({resize: true})}`,
    );
    this.#chart.classList.add('heap-snapshot-stats-pie-chart');
    this.element.append(this.#chart);
    this.#setTotalAndRecords(0, []);
  }

  /**
   * Counts 1000 bytes to the kilobyte and rounds to whole ones, so 1499 bytes give 1, 1500 give 2
   * and anything below 500 gives 0. The chart gets this function detached from the class, so it
   * must not rely on `this`.
   */
  static valueFormatter(bytes: number): string {
    return kilobytes.format(Math.round(bytes / 1000));
  }

  setStatistics({total, v8heap, native}: Statistics): void {
    const {code, strings, jsArrays, system} = v8heap;
    const slice = (value: number, color: string, title: string) => ({
      value,
      color: `var(${color})`,
      title: i18nString(title),
    });
    // The two "other" slices are remainders, so the seven add up to v8heap.total plus
    // native.total. With a V8 total of 100 and 20, 30, 10 and 15 for code, strings, arrays and
    // system, 25 is left for other JS objects.
    this.#setTotalAndRecords(total, [
      slice(code, '--app-color-code', UIStrings.code),
      slice(strings, '--app-color-strings', UIStrings.strings),
      slice(jsArrays, '--app-color-js-arrays', UIStrings.jsArrays),
      slice(native.typedArrays, '--app-color-typed-arrays', UIStrings.typedArrays),
      slice(system, '--app-color-system', UIStrings.systemObjects),
      slice(
        v8heap.total - code - strings - jsArrays - system,
        '--app-color-other-js-objects',
        UIStrings.otherJSObjects,
      ),
      slice(native.total - native.typedArrays, '--app-color-other-non-js-objects', UIStrings.otherNonJSObjects),
    ]);
  }

  #setTotalAndRecords(total: number, slices: Slice[]): void {
    this.#chart.data = {
      chartName: i18nString(UIStrings.heapMemoryUsage),
      size: 150,
      formatter: HeapStatisticsView.valueFormatter,
      showLegend: true,
      total,
      slices,
    };
  }
}
