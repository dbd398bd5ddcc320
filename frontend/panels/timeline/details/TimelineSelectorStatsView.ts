/*
 * Adds up what selectors cost over a set of style recalculations and shows the sums in a data
 * grid. setAggregatedEvents takes the timings from the trace, sums them by selector and sheet,
 * asks the live page where the selectors stand, and stores the rows; performUpdate draws from
 * these rows, and the context menu copies them. Locations are cached for the life of the view,
 * which belongs to one trace.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CSSModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {SelectorTiming, UpdateLayoutTree} from '#models/trace/types/Events.ts';
import '#ui/components/linkifier/Linkifier.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import '#ui/legacy/components/data_grid/DataGridElement.ts';
import type {ContextMenuEventDetail} from '#ui/legacy/components/data_grid/DataGridElement.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {recordingIsFresh} from '../FreshRecording.ts';

const UIStrings = {
  selectorStats: 'Selector stats',
  elapsed: 'Elapsed (ms)',
  matchAttempts: 'Match attempts',
  matchCount: 'Match count',
  rejectPercentage: '% of slow-path non-matches',
  explanation:
    "The percentage of non-matching nodes (Match Attempts - Match Count) that couldn't be quickly ruled out by the bloom filter due to high selector complexity. Lower is better.",
  selector: 'Selector',
  styleSheet: 'Style Sheet',
  totals: '(Totals for all selectors)',
  lineNumber: 'Line {PH1}:{PH2}',
  unableToLink: 'Unable to link',
  unableToLinkVia: 'Unable to link via {PH1}',
  copyTable: 'Copy table',
  tableCopied: 'Table copied to clipboard',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/TimelineSelectorStatsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The field's name in the trace. Its values are microseconds and are divided by 1000 for display
 * and copying.
 */
const ELAPSED = 'elapsed (us)';
const NO_SHEET = 'n/a';
const SUMMED = [ELAPSED, 'fast_reject_count', 'match_attempts', 'match_count'] as const;
const COLUMNS = [
  {id: 'elapsed-us', title: UIStrings.elapsed, weight: 1, align: 'right'},
  {id: 'match_attempts', title: UIStrings.matchAttempts, weight: 1, align: 'right'},
  {id: 'match_count', title: UIStrings.matchCount, weight: 1, align: 'right'},
  {id: 'reject_percentage', title: UIStrings.rejectPercentage, weight: 1, align: 'right'},
  {id: 'selector', title: UIStrings.selector, weight: 3, align: 'left'},
  {id: 'style_sheet_id', title: UIStrings.styleSheet, weight: 1.5, align: 'left'},
];

type Timing = Omit<SelectorTiming, 'reject_percentage'>;
type Row = Timing & {ranges: readonly Protocol.CSS.SourceRange[]};

/**
 * The same selector in two sheets gives two keys, and so two rows.
 */
const keyOf = (timing: Timing): string => `${timing.selector}_${timing.style_sheet_id}`;
/**
 * Sheet ids have a meaning only in the page that was recorded, so a recording that isn't fresh
 * gets no model and therefore no links.
 */
const cssModel = (trace: ParsedTrace) =>
  recordingIsFresh(trace) ? TargetManager.instance().primaryPageTarget()?.model(CSSModel) : null;
/**
 * Undefined if there is no live page or if the page has no sheet with this id.
 */
const sheetURL = (trace: ParsedTrace, {style_sheet_id: id}: Timing) =>
  cssModel(trace)?.styleSheetHeaderForId(id)?.resourceURL();

function rejectPercentage(timing: Timing): number {
  const misses = timing.match_attempts - timing.match_count;
  return misses ? (100 * timing.fast_reject_count) / misses : 100;
}

/** One row for each selector of each sheet, the slowest first, after a row with the totals. */
function sumUp(timings: readonly Timing[]): Timing[] {
  const zeros = {[ELAPSED]: 0, fast_reject_count: 0, match_attempts: 0, match_count: 0};
  const totals = {...zeros, selector: i18nString(UIStrings.totals), style_sheet_id: NO_SHEET};
  const sums = new Map<string, Timing>();
  for (const timing of timings) {
    // The sum is a copy with its counters at zero, so the timings in the trace aren't changed.
    // Selector and sheet come from the first timing with this key.
    const sum = getWithDefault(sums, keyOf(timing), () => ({...timing, ...zeros}));
    for (const field of SUMMED) {
      sum[field] += timing[field];
      totals[field] += timing[field];
    }
  }
  // With 300 and 200 µs for one selector and 100 for another, the order is 600, 500, 100. The
  // totals can't be less than a single sum, and on a tie the stable sort leaves them first, where
  // they were put. Without timings there is no row at all, not even one with totals.
  return sums.size ? [totals, ...sums.values()].sort((a, b) => b[ELAPSED] - a[ELAPSED]) : [];
}

function renderLocations(trace: ParsedTrace, row: Row): unknown {
  const {style_sheet_id: id, ranges} = row;
  const url = sheetURL(trace, row);
  if (!url || !ranges.length) {
    // A sheet that can't be linked is named by its id. The row of totals has no sheet, and its
    // cell stays empty.
    return id === NO_SHEET ? nothing : i18nString(UIStrings.unableToLinkVia, {PH1: id});
  }
  return ranges.map(({startLine: lineNumber, startColumn: columnNumber}, index) => {
    const [PH1, PH2] = [lineNumber + 1, columnNumber + 1];
    const data = {
      url,
      lineNumber,
      columnNumber,
      linkText: i18nString(UIStrings.lineNumber, {PH1, PH2}),
      title: `${id} line ${PH1}:${PH2}`,
    };
    return html`${index ? ',' : ''}<rorezuvu-linkifier .data=${data}></rorezuvu-linkifier>`;
  });
}

/** What each CSS selector cost in some style recalculations. Without the live page the rows have no links. */
export class TimelineSelectorStatsView extends VBox {
  readonly #trace: ParsedTrace;
  /**
   * Locations by `keyOf`. An answer without ranges isn't stored, so that selector is asked about
   * again the next time.
   */
  readonly #ranges = new Map<string, Row['ranges']>();
  /**
   * The events of the latest call. The array's identity also shows a call, after its wait, whether
   * it is still the latest.
   */
  #events: readonly UpdateLayoutTree[] = [];
  #rows: Row[] = [];

  constructor(trace: ParsedTrace) {
    super();
    this.#trace = trace;
    this.element.classList.add('timeline-selector-stats');
    this.element.setAttribute('jslog', `${VisualLogging.pane('selector-stats').track({resize: true})}`);
    // Draws the headings of the empty table before there are events.
    this.requestUpdate();
  }

  /** When calls overlap, the rows of the last one are shown. */
  async setAggregatedEvents(events: readonly UpdateLayoutTree[]): Promise<void> {
    // A moving window often holds the same recalculations, in a new array each time. Comparing the
    // elements avoids summing and asking the page again.
    if (events.length === this.#events.length && events.every((event, index) => event === this.#events[index])) {
      return;
    }
    // Set before the wait below, so that an earlier call that is still waiting finds another array
    // here and leaves the rows alone.
    this.#events = events;
    const {dataForUpdateLayoutEvent} = this.#trace.SelectorStats;
    const timings = sumUp(events.flatMap(event => dataForUpdateLayoutEvent.get(event)?.timings ?? []));
    // The locations are requested side by side, and Promise.all keeps the order of the sums.
    const rows = await Promise.all(timings.map(async timing => ({...timing, ranges: await this.#rangesOf(timing)})));
    if (events === this.#events) {
      this.#rows = rows;
      this.requestUpdate();
    }
  }

  async #rangesOf(timing: Timing): Promise<Row['ranges']> {
    // A request is made only for a sheet that the live page still knows and a selector that has no
    // stored ranges.
    if (!this.#ranges.has(keyOf(timing)) && sheetURL(this.#trace, timing)) {
      const request = {styleSheetId: timing.style_sheet_id, selectorText: timing.selector.trim()};
      const response = await cssModel(this.#trace)?.agent.invoke_getLocationForSelector(request);
      if (response?.ranges) {
        this.#ranges.set(keyOf(timing), response.ranges);
      }
    }
    // An empty list makes renderLocations fall back to the sheet's id.
    return this.#ranges.get(keyOf(timing)) ?? [];
  }

  #copyTable(): void {
    // The rows are copied in the order of #rows, whatever order the user has given the grid, and
    // the numbers aren't rounded.
    const lines = this.#rows.map(row => [
      row[ELAPSED] / 1000,
      row.match_attempts,
      row.match_count,
      rejectPercentage(row),
      row.selector,
      sheetURL(this.#trace, row) || i18nString(UIStrings.unableToLink),
    ]);
    // Tabs between cells and line breaks between rows let a spreadsheet split the text into its
    // columns.
    const table = [COLUMNS.map(({title}) => i18nString(title)), ...lines];
    void InspectorFrontendHostInstance.copyText(table.map(cells => cells.join('\t')).join('\n'));
    ARIAUtils.alert(i18nString(UIStrings.tableCopied));
  }

  override performUpdate(): void {
    // The item is added to the menu that comes with the event; without a menu nothing happens.
    const onContextMenu = ({detail}: CustomEvent<ContextMenuEventDetail>): void =>
      void detail?.menu
        ?.defaultSection()
        .appendItem(i18nString(UIStrings.copyTable), () => this.#copyTable(), {jslogContext: 'copy-table'});
    const headers = COLUMNS.map(
      ({id, title, weight, align}) => html`<th id=${id} weight=${weight} align=${align} sortable hideable>
        <span title=${id === 'reject_percentage' ? i18nString(UIStrings.explanation) : nothing}>${i18nString(title)}</span>
      </th>`,
    );
    // Where a cell shows a rounded or converted number, data-value holds the exact one: 1234 µs is
    // shown as 1.234.
    const rows = this.#rows.map(
      row => html`<tr>
        <td data-value=${row[ELAPSED]}>${(row[ELAPSED] / 1000).toFixed(3)}</td>
        <td>${row.match_attempts}</td>
        <td>${row.match_count}</td>
        <td data-value=${rejectPercentage(row)}>${rejectPercentage(row).toFixed(1)}</td>
        <td title=${row.selector}>${row.selector}</td>
        <td data-value=${row.style_sheet_id}>${renderLocations(this.#trace, row)}</td>
      </tr>`,
    );
    render(
      html`<rorezuvu-data-grid striped name=${i18nString(UIStrings.selectorStats)} @contextmenu=${onContextMenu}>
        <table><tr>${headers}</tr>${rows}</table>
      </rorezuvu-data-grid>`,
      this.element,
    );
  }
}
