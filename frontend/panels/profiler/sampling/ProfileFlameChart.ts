/*
 * Draws a profile as a flame chart below a small overview, and lets the user search its entries by
 * function name. A data provider, completed by a subclass, turns the profile into entries once and
 * keeps them. The entry arrays share one index, which is also what selections, search results and
 * the EntryInvoked event carry. The overview draws from the same provider and is the chart's
 * delegate, so each of the two can move the other's window. The provider must be ready for use
 * when the chart widget is constructed, since its boundaries are read there.
 */
import {Generator} from '#core/common/color/ColorGenerator.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import {createPlainTextSearchRegex} from '#core/platform/StringUtilities.ts';
import type {ProfileNode} from '#models/cpu_profile/ProfileNode.ts';
import {setCanvasSize} from '#ui/legacy/components/perf_ui/canvasSize.ts';
import {FlameChart} from '#ui/legacy/components/perf_ui/FlameChart.ts';
import type {FlameChartTimelineData} from '#ui/legacy/components/perf_ui/FlameChartTimelineData.ts';
import {
  type FlameChartDataProvider,
  type FlameChartDelegate,
  RulerHeight,
} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import {DEFAULT_FONT_SIZE, getFontFamilyForCanvas} from '#ui/legacy/components/perf_ui/Font.ts';
import {OverviewGrid} from '#ui/legacy/components/perf_ui/OverviewGrid.ts';
import {beautifyFunctionName} from '#ui/legacy/dom/Labels.ts';
import type {SearchConfig, SearchProvider} from '#ui/legacy/views/SearchableView.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {OverviewCalculator} from '../OverviewCalculator.ts';
import type {MatchCounter} from './ProfileDataGrid.ts';

let colors: Generator | undefined;

/** Shared by all charts, so that a script has the same colour in each. */
function colorGenerator(): Generator {
  if (!colors) {
    colors = new Generator({min: 30, max: 330}, {min: 50, max: 80, count: 5}, {min: 80, max: 90, count: 3});
    // These names serve as IDs when entryColor falls back to the function name. Zero saturation
    // makes them neutral greys, with idle time lighter (94%) than the other two (80%).
    colors.setColorForID('(idle)', 'hsl(0, 0%, 94%)');
    colors.setColorForID('(program)', 'hsl(0, 0%, 80%)');
    colors.setColorForID('(garbage collector)', 'hsl(0, 0%, 80%)');
  }
  return colors;
}

/**
 * What a subclass computes in one go. The entry arrays in `data` and `nodes` must run in parallel,
 * since an index taken from one is used to read the other. `maxStackDepth` sets the vertical scale
 * of the overview.
 */
export interface FlameChartEntries {
  data: FlameChartTimelineData;
  /** By entry index. */
  nodes: ProfileNode[];
  maxStackDepth: number;
}

/** One bar for each node of a profile. */
export abstract class ProfileFlameChartDataProvider implements FlameChartDataProvider {
  readonly #font = `${DEFAULT_FONT_SIZE} ${getFontFamilyForCanvas()}`;
  /**
   * Null until something first asks for entries. Nothing clears it, so a provider serves one
   * profile and a new profile needs a new provider.
   */
  #cachedEntries: FlameChartEntries | null = null;

  /**
   * The profile spans the times from minimumBoundary to minimumBoundary plus totalTime, in the
   * milliseconds that formatValue prints.
   */
  abstract minimumBoundary(): number;
  abstract totalTime(): number;
  abstract preparePopoverElement(entry: number): Element | null;
  protected abstract calculateTimelineData(): FlameChartEntries;
  protected abstract entryHasDeoptReason(entry: number): boolean;

  #entries(): FlameChartEntries {
    // Computed on demand and not in a constructor, where the fields of the subclass would not be
    // initialised yet. All the accessors below read this one result, so their indices agree.
    this.#cachedEntries ??= this.calculateTimelineData();
    return this.#cachedEntries;
  }

  get entryNodes(): readonly ProfileNode[] {
    return this.#entries().nodes;
  }

  timelineData(): FlameChartTimelineData {
    return this.#entries().data;
  }

  maxStackDepth(): number {
    return this.#entries().maxStackDepth;
  }

  formatValue(value: number, precision?: number): string {
    return preciseMillisToString(value, precision);
  }

  hasTrackConfigurationMode(): boolean {
    return false;
  }

  canJumpToEntry(entry: number): boolean {
    // Script ID '0' counts as having no script, so there is no source to jump to. entryColor reads
    // it the same way.
    return this.entryNodes[entry].scriptId !== '0';
  }

  entryTitle(entry: number): string {
    // performSearch matches against this title, so a search finds the beautified name and not the
    // raw one.
    return beautifyFunctionName(this.entryNodes[entry].functionName);
  }

  entryFont(entry: number): string {
    return this.entryHasDeoptReason(entry) ? `bold ${this.#font}` : this.#font;
  }

  entryColor(entry: number): string {
    const {url, scriptId, functionName} = this.entryNodes[entry];
    // Entries of one script share a colour, by its URL or else by its script ID. Only without both
    // does the function name decide: a node named '(idle)' with no URL and script ID '0' gets the
    // grey set for '(idle)'.
    return colorGenerator().colorForID(url || (scriptId === '0' ? functionName : scriptId));
  }

  /** The bars are light in every theme. */
  textColor(): string {
    return '#333';
  }

  decorateEntry(): boolean {
    return false;
  }

  forceDecoration(): boolean {
    return false;
  }
}

interface OverviewEvents {
  /**
   * Both are times and not ratios, as the chart's setWindowTimes expects.
   */
  WindowChanged: {windowTimeLeft: number; windowTimeRight: number};
}

/** The silhouette of the whole chart. Its window and that of the chart follow each other. */
class ProfileFlameChartOverviewPane
  extends eventMixin<OverviewEvents, typeof VBox>(VBox)
  implements FlameChartDelegate
{
  readonly #provider: ProfileFlameChartDataProvider;
  readonly #calculator: OverviewCalculator;
  readonly #grid: OverviewGrid;
  /**
   * Must stay above the canvas, whose initialiser uses this container.
   */
  readonly #container = this.element.createChild('div', 'cpu-profile-flame-chart-overview-container');
  readonly #canvas = this.#container.createChild('canvas', 'cpu-profile-flame-chart-overview-canvas');

  constructor(provider: ProfileFlameChartDataProvider) {
    super();
    this.#provider = provider;
    this.#calculator = new OverviewCalculator((value, precision) => provider.formatValue(value, precision));
    // The width is 0 because nothing is laid out yet. performUpdate sets the boundaries again with
    // the real width.
    this.#calculator.updateBoundaries(provider.minimumBoundary(), provider.totalTime(), 0);
    this.#grid = new OverviewGrid('cpu-profile-flame-chart', this.#calculator);
    this.element.classList.add('cpu-profile-flame-chart-overview-pane');
    this.#grid.element.classList.add('fill');
    this.#container.append(this.#grid.element);
    this.#grid.addEventListener('WindowChangedWithPosition', ({data}) => {
      this.dispatchEventToListeners('WindowChanged', {
        windowTimeLeft: data.rawStartValue,
        windowTimeRight: data.rawEndValue,
      });
    });
  }

  windowChanged(start: number, end: number): void {
    // The window arrives as times, while the grid takes fractions of the whole profile. With a
    // boundary of 100 and a total of 50, the window 110 to 125 becomes 0.2 to 0.5.
    const ratioOf = (time: number) => (time - this.#provider.minimumBoundary()) / this.#provider.totalTime();
    this.#grid.setWindowRatio(ratioOf(start), ratioOf(end));
  }

  /**
   * The delegate interface asks for this method and the next. The silhouette shows neither a range
   * selection nor groups, so both do nothing.
   */
  updateRangeSelection(): void {}

  updateSelectedGroup(): void {}

  override wasShown(): void {
    super.wasShown();
    this.requestUpdate();
  }

  override onResize(): void {
    this.requestUpdate();
  }

  override performUpdate(): void {
    const {clientWidth, clientHeight} = this.#container;
    // Without a width there are no columns to fill, and a total time of 0 would make the
    // horizontal scale a division by zero.
    if (clientWidth && this.#provider.totalTime()) {
      // Comes before the drawing, which takes its width and height from the canvas and not from
      // the container.
      setCanvasSize(this.#canvas, clientWidth, clientHeight - RulerHeight);
      this.#calculator.updateBoundaries(this.#provider.minimumBoundary(), this.#provider.totalTime(), clientWidth);
      this.#grid.updateDividers(this.#calculator);
      this.#drawSilhouette();
    }
  }

  /**
   * Gives each pixel column the depth of the deepest entry that touches it, or 0 where there is
   * none. At width 100 and total time 50 the scale is 2, so an entry at level 2 that starts 10
   * after the boundary and lasts 5 raises columns 20 to 30 to at least 3.
   */
  #depthByColumn(width: number): Uint16Array {
    const {entryLevels, entryStartTimes, entryTotalTimes} = this.#provider.timelineData();
    const scale = width / this.#provider.totalTime();
    const depths = new Uint16Array(width);
    for (let entry = 0; entry < entryLevels.length; entry++) {
      const start = entryStartTimes[entry] - this.#provider.minimumBoundary();
      // The last column is included, so an entry narrower than a column still marks one. The clamp
      // serves entries that reach the end of the profile: at width 100 they end on column 100, one
      // past the array.
      const last = Math.min(width - 1, Math.floor((start + entryTotalTimes[entry]) * scale));
      for (let column = Math.floor(start * scale); column <= last; column++) {
        // Levels count from 0 and depths from 1, which keeps level 0 apart from an empty column.
        // The maximum makes the order of the entries irrelevant.
        depths[column] = Math.max(depths[column], entryLevels[entry] + 1);
      }
    }
    return depths;
  }

  #drawSilhouette(): void {
    const {width, height} = this.#canvas;
    const depths = this.#depthByColumn(width);
    // The factor 1.1 leaves headroom above the deepest stack. With height 110 and maximum depth 10
    // each level is 10 pixels high, and at a devicePixelRatio of 1 the deepest column has its top
    // at 9.
    const yScale = height / (1.1 * this.#provider.maxStackDepth());
    const topOf = (column: number) => Math.round(height - depths[column] * yScale - devicePixelRatio);
    const context = this.#canvas.getContext('2d') as CanvasRenderingContext2D;
    // Puts the one-pixel outline on pixel centres, so that it does not blur across two pixels.
    context.translate(0.5, 0.5);
    context.strokeStyle = 'rgba(20,0,0,0.4)';
    context.fillStyle = 'rgba(214,225,254,0.8)';
    context.beginPath();
    // The path starts and ends outside the canvas, which keeps the vertical sides of the outline
    // out of sight.
    context.moveTo(-1, height + 1);
    context.lineTo(-1, topOf(0));
    for (let column = 0; column < width; column++) {
      context.lineTo(column, topOf(column));
    }
    context.lineTo(width + 1, topOf(width - 1));
    context.lineTo(width + 1, height + 1);
    context.fill();
    context.stroke();
  }
}

/** The flame chart of a profile, below its overview. */
export class ProfileFlameChart extends eventMixin<{EntryInvoked: number}, typeof VBox>(VBox) implements SearchProvider {
  readonly dataProvider: ProfileFlameChartDataProvider;
  readonly #searchableView: MatchCounter;
  readonly #chart: FlameChart;
  /**
   * Entry indices in ascending order. The field below is a position in this array, not an entry
   * index, and is -1 when there is no current result.
   */
  #searchResults: number[] = [];
  #searchResultIndex = -1;

  constructor(searchableView: MatchCounter, provider: ProfileFlameChartDataProvider) {
    super();
    this.element.id = 'cpu-flame-chart';
    this.#searchableView = searchableView;
    this.dataProvider = provider;

    const overview = new ProfileFlameChartOverviewPane(provider);
    overview.show(this.element);
    // Passing the overview as delegate is the way from chart to overview. The WindowChanged
    // listener below is the way back.
    const chart = new FlameChart(provider, overview);
    this.#chart = chart;
    chart.setBarHeight(15);
    chart.setTextBaseline(4);
    chart.setTextPadding(2);
    // A profile without duration gets a window of length 1 and not 0: with a boundary of 100 it
    // runs from 100 to 101.
    chart.setWindowTimes(provider.minimumBoundary(), provider.minimumBoundary() + (provider.totalTime() || 1));
    chart.show(this.element);
    this.setDefaultFocusedChild(chart);

    overview.addEventListener('WindowChanged', ({data}) =>
      chart.setWindowTimes(data.windowTimeLeft, data.windowTimeRight, true),
    );
    chart.addEventListener('EntrySelected', ({data: entry}) => chart.setSelectedEntry(entry));
    chart.addEventListener('CanvasFocused', () => {
      // A negative index means that nothing is selected. An existing selection survives the focus.
      if (chart.getSelectedEntryIndex() < 0) {
        chart.setSelectedEntry(0);
      }
    });
    chart.addEventListener('EntryInvoked', ({data: entry}) => {
      chart.setSelectedEntry(entry);
      this.dispatchEventToListeners('EntryInvoked', entry);
    });
  }

  supportsCaseSensitiveSearch(): boolean {
    return true;
  }

  supportsRegexSearch(): boolean {
    return false;
  }

  /** The selection stays on its entry while that still matches. */
  performSearch({query, caseSensitive}: SearchConfig, _shouldJump: boolean, jumpBackwards?: boolean): void {
    const pattern = createPlainTextSearchRegex(query, caseSensitive ? '' : 'i');
    // Read before the results are replaced, because the index refers to the old array. Without an
    // earlier result this is undefined, which indexOf below does not find.
    const selected = this.#searchResults[this.#searchResultIndex];
    this.#searchResults = [...this.dataProvider.entryNodes.keys()].filter(entry =>
      pattern.test(this.dataProvider.entryTitle(entry)),
    );
    this.#searchableView.updateSearchMatchesCount(this.#searchResults.length);
    const kept = this.#searchResults.indexOf(selected);
    // When the earlier entry no longer matches, a forward search starts at the first result. A
    // backward one passes -1 on, which wraps to the last: position 4 of 5 results.
    this.#selectResult(kept < 0 && !jumpBackwards ? 0 : kept);
  }

  onSearchCanceled(): void {
    this.#searchResults = [];
    this.#searchResultIndex = -1;
    this.#chart.setSelectedEntry(-1);
  }

  jumpToNextSearchResult(): void {
    this.#selectResult(this.#searchResultIndex + 1);
  }

  jumpToPreviousSearchResult(): void {
    this.#selectResult(this.#searchResultIndex - 1);
  }

  /** The index wraps around at both ends. */
  #selectResult(index: number): void {
    const count = this.#searchResults.length;
    // Adding the count keeps the remainder from going negative: with 3 results, -1 becomes 2 and 3
    // becomes 0. With no results the position is -1, and the lookup below falls back to no
    // selection.
    this.#searchResultIndex = count ? (index + count) % count : -1;
    this.#chart.setSelectedEntry(this.#searchResults[this.#searchResultIndex] ?? -1);
    this.#searchableView.updateCurrentMatchIndex(this.#searchResultIndex);
  }
}
