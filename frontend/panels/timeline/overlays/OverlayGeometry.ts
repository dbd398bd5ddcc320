/*
 * Converts trace times and entries into positions over the two stacked charts, and lays elements
 * there. Everything is computed from the visible window and the chart dimensions, two public
 * fields that must be up to date before any position is asked for. Horizontal positions follow
 * from time alone, while vertical ones need the entry's level, its chart's scroll offset and, for
 * the main chart, the height of the network chart above it. The placing methods combine these and
 * cut the result at the chart edges.
 */
import {boundsIncludeTimeRange, traceWindowFromMicroSeconds} from '#models/trace/helpers/Timing.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {Micro, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import type {FlameChart} from '#ui/legacy/components/perf_ui/FlameChart.ts';
import type {ChartDimensions, FlameChartDataProvider} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import {type ChartName, chartForEntry, timingsForOverlayEntry} from './OverlayRecords.ts';

/** The height of the strip between the charts. It is shown only while the network chart is expanded. */
export const NETWORK_RESIZER_HEIGHT = 8;
/**
 * Keeps very short entries from shrinking to nothing.
 */
const MIN_WIDTH = 2;
/** A network entry counts as visible until it lies this far above its chart. */
const NETWORK_TOP_MARGIN = 14;

export type OverlayChart = Pick<
  FlameChart,
  | 'levelIsVisible'
  | 'levelToOffset'
  | 'levelHeight'
  | 'getCustomDrawnPositionForEntryIndex'
  | 'canvasBoundingClientRect'
  | 'updateMouseOffset'
  | 'updatePopoverContents'
  | 'hideHighlight'
>;

export interface OverlayProvider extends Pick<FlameChartDataProvider, 'timelineData' | 'groupForEvent'> {
  indexForEvent(event: Event): number | null;
}

/**
 * The property names matter: #find builds them from the chart's name plus "Chart" or "Provider".
 */
export interface OverlayCharts {
  mainChart: OverlayChart;
  mainProvider: OverlayProvider;
  networkChart: OverlayChart;
  networkProvider: OverlayProvider;
}

export interface PlacedEntry {
  x: number;
  y: number;
  width: number;
  /** Only the part that is not cut off at the chart's edge. */
  height: number;
}

/**
 * Turns times and entries into CSS pixels of the container that covers both charts, as they were last drawn. What
 * can't be answered is null.
 */
export class OverlayGeometry {
  /**
   * While this is null, horizontal positions are null and nothing overlaps the window.
   */
  visibleWindow: TraceWindowMicro | null = null;
  dimensions: Partial<Record<ChartName, ChartDimensions>> = {};
  readonly #charts: OverlayCharts;

  constructor(charts: OverlayCharts) {
    this.#charts = charts;
  }

  /** Where the main chart begins. */
  networkChartOffsetHeight(): number {
    const {network} = this.dimensions;
    if (!network?.heightPixels) {
      return 0;
    }
    // A network chart 200 px high puts the main chart at 208, or at 200 when all its groups are
    // collapsed and the resizer is hidden.
    return network.heightPixels + (network.allGroupsCollapsed ? 0 : NETWORK_RESIZER_HEIGHT);
  }

  xPixelForTime(chart: ChartName, time: Micro): number | null {
    const width = this.dimensions[chart]?.widthPixels;
    const window = this.visibleWindow;
    // Not limited to the chart: with a window from 1000 to 5000 and a width of 800, time 2000
    // gives 200 and time 500 gives -100. Callers clip where they need to.
    return window && width ? Math.floor(((time - window.min) / window.range) * width) : null;
  }

  xPixelForEventStartOnChart(entry: Event): number | null {
    return this.xPixelForTime(chartForEntry(entry), timingsForOverlayEntry(entry).startTime);
  }

  xPixelForEventEndOnChart(entry: Event): number | null {
    return this.xPixelForTime(chartForEntry(entry), timingsForOverlayEntry(entry).endTime);
  }

  #find(
    entry: Event,
  ): {name: ChartName; chart: OverlayChart; provider: OverlayProvider; index: number; level: number} | null {
    const name = chartForEntry(entry);
    const provider = this.#charts[`${name}Provider`];
    const index = provider.indexForEvent(entry);
    // Compared with null because index 0 is a valid entry. Level 0 is valid too, hence the check
    // for undefined below.
    const level = index === null ? undefined : provider.timelineData()?.entryLevels[index];
    return index === null || level === undefined
      ? null
      : {name, chart: this.#charts[`${name}Chart`], provider, index, level};
  }

  yPixelForEventOnChart(entry: Event): number | null {
    const row = this.#find(entry);
    if (!row?.chart.levelIsVisible(row.level)) {
      return null;
    }
    // Level offsets ignore scrolling. An offset of 120 scrolled by 50 gives 70, and in the main
    // chart below an expanded 200 px network chart 278.
    const y = row.chart.levelToOffset(row.level) - (this.dimensions[row.name]?.scrollOffsetPixels ?? 0);
    return row.name === 'main' ? y + this.networkChartOffsetHeight() : y;
  }

  /**
   * Needs no visible level, unlike the y position, so a height alone does not mean that the entry
   * can be seen.
   */
  pixelHeightForEventOnChart(entry: Event): number | null {
    const row = this.#find(entry);
    return row ? row.chart.levelHeight(row.level) : null;
  }

  isInCollapsedTrack(entry: Event): boolean {
    const row = this.#find(entry);
    const group = row?.provider.groupForEvent?.(row.index);
    // Both conditions count, since a collapsed group may still show some of its levels.
    return Boolean(row && group && !group.expanded && !row.chart.levelIsVisible(row.level));
  }

  overlapsWindow(timeRange: TraceWindowMicro): boolean {
    return this.visibleWindow !== null && boundsIncludeTimeRange({bounds: this.visibleWindow, timeRange});
  }

  isHorizontallyVisible(entry: Event): boolean {
    const {startTime, endTime} = timingsForOverlayEntry(entry);
    return this.overlapsWindow(traceWindowFromMicroSeconds(startTime, endTime));
  }

  isVerticallyVisible(entry: Event): boolean {
    const y = this.yPixelForEventOnChart(entry);
    const height = this.pixelHeightForEventOnChart(entry);
    const name = chartForEntry(entry);
    const chartHeight = this.dimensions[name]?.heightPixels;
    // A y of 0 is a valid position, so only null rules it out, whereas a height of 0 does mean not
    // visible.
    if (y === null || !height || !chartHeight) {
      return false;
    }
    if (name === 'network') {
      return y > -NETWORK_TOP_MARGIN && y <= chartHeight;
    }
    // Back to the chart's own coordinates, to compare with its height. Rows that just touch an
    // edge still count as visible.
    const yInChart = y - this.networkChartOffsetHeight();
    return yInChart + height >= 0 && yInChart <= chartHeight;
  }

  entryIsVisibleOnChart(entry: Event): boolean {
    return this.isHorizontallyVisible(entry) && this.isVerticallyVisible(entry);
  }

  /** Lays the element over the part of the entry that is on its chart. */
  placeOnEntry(element: HTMLElement, entry: Event): PlacedEntry | null {
    const row = this.#find(entry);
    const startX = this.xPixelForEventStartOnChart(entry);
    const endX = this.xPixelForEventEndOnChart(entry);
    const vertical = this.placeOnRow(element, entry);
    if (!row || startX === null || endX === null || !vertical) {
      return null;
    }
    // A position the chart reports for a custom-drawn entry wins over the one derived from its
    // times.
    const box = row.chart.getCustomDrawnPositionForEntryIndex(row.index) ?? {x: startX, width: endX - startX};
    // Present for certain, as startX would be null without this chart's dimensions.
    const chartWidth = this.dimensions[row.name]!.widthPixels;
    element.classList.toggle('cut-off-right', box.x + box.width > chartWidth);
    const x = Math.max(box.x, 0);
    // A box at -30 with width 100 becomes x 0 and width 70. An entry wholly outside keeps the
    // minimum width, so visibility has to be checked separately.
    const width = Math.max(Math.min(box.x + box.width, chartWidth) - x, MIN_WIDTH);
    element.style.left = `${x}px`;
    element.style.width = `${width}px`;
    return {x, width, ...vertical};
  }

  /** Gives the element the top and the height of the entry's row, cut where the two charts meet. */
  placeOnRow(element: HTMLElement, entry: Event): {y: number; height: number} | null {
    const top = this.yPixelForEventOnChart(entry);
    if (top === null) {
      return null;
    }
    const bottom = top + (this.pixelHeightForEventOnChart(entry) ?? 0);
    const isMain = chartForEntry(entry) === 'main';
    // Main rows are cut at the top and network rows at the bottom. With the main chart at 208, a
    // row from 190 to 210 is placed at 208 with height 2.
    const y = isMain ? Math.max(top, this.networkChartOffsetHeight()) : top;
    const visibleBottom = isMain ? bottom : Math.min(bottom, this.dimensions.network?.heightPixels ?? 0);
    // A row entirely behind the cut would come out negative.
    const height = Math.max(visibleBottom - y, 0);
    element.classList.toggle('cut-off-top', y > top);
    element.classList.toggle('cut-off-bottom', visibleBottom < bottom);
    element.style.top = `${y}px`;
    element.style.height = `${height}px`;
    return {y, height};
  }

  /**
   * Leaves the element as it was when a position is unknown, and does not clip at the chart's
   * edges. A span from 100 to 103 px with a minWidth of 10 gets 10.
   */
  placeOnSpan(element: HTMLElement, chart: ChartName, min: Micro, max: Micro, minWidth = 0): void {
    const left = this.xPixelForTime(chart, min);
    const right = this.xPixelForTime(chart, max);
    if (left !== null && right !== null) {
      element.style.left = `${left}px`;
      element.style.width = `${Math.max(right - left, minWidth)}px`;
    }
  }
}
