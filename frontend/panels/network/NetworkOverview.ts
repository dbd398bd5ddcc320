/*
 * Draws the bars of all requests on a canvas, along with lines for page events and a film strip
 * frame. Changed requests gather in `#unsettled`, and one scheduled drawing handles them together:
 * `#extendAxis` fixes the scale, then `#placeBars` measures the requests and places their bars.
 * Bars of finished requests stay in `#settledBars` and aren't computed again until the scale, the
 * size or their times change, while those of running ones are placed anew at every drawing.
 * `#extendAxis` must come first, since `#placeBars` reads the boundary that it stores.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {
  calculateRequestTimeRanges,
  type RequestTimeRange,
  type RequestTimeRangeNames,
} from '#core/sdk/network/requestTimeRanges.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {PageLoad} from '#models/logs/PageLoad.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {TimelineOverviewBase} from '#ui/legacy/components/perf_ui/TimelineOverviewBase.ts';
import type {TimelineOverviewCalculator} from '#ui/legacy/components/perf_ui/TimelineOverviewCalculator.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {isPageEvent} from './isPageEvent.ts';
import {NetworkLogView} from './log/NetworkLogView.ts';
import {BarRows} from './time/BarRows.ts';
import {NetworkTimeBoundary} from './time/NetworkTimeCalculator.ts';
import {colorOfTimeRange} from './time/timeRangeColors.ts';

// In pixels.
const BAND_HEIGHT = 3;
/**
 * Row r begins at y = 3r + 5, so row 0 at 5 and row 1 at 8.
 */
const PADDING_TOP = 5;
const MIN_BAR_WIDTH = 10;
const BORDER_WIDTH = 1;
/** Bars that begin this close together look like one. */
const MERGED_DISTANCE = 2;

/**
 * The span starts at 1 ms and is multiplied until it suffices: 100 ms of requests give an axis of
 * about 108 ms, and the next step is about 136 ms.
 */
const SPAN_GROWTH = 1.25;

/** In drawing order: later phases cover earlier ones. */
const DRAWN_NAMES: readonly RequestTimeRangeNames[] = [
  'total',
  'blocking',
  'connecting',
  'serviceworker',
  'serviceworker-preparation',
  'serviceworker-respondwith',
  'push',
  'proxy',
  'dns',
  'ssl',
  'sending',
  'waiting',
  'receiving',
];

/** A request with its cached drawing data. */
interface Entry {
  readonly request: NetworkRequest;
  /**
   * Counted from 0 in order of arrival. It picks the row as long as no connection is known.
   */
  readonly index: number;
  /** The number of its connection, if it has one. */
  band?: number;
  /** In seconds. */
  ranges: readonly RequestTimeRange[];
  /** Whether its bars are part of `#settledBars`. */
  isSettled: boolean;
}

/**
 * All requests on one time axis in milliseconds, with a thin band for each connection or, if connections are unknown,
 * for each request. The axis grows in steps, so that it doesn't move with every request.
 */
export class NetworkOverview extends TimelineOverviewBase {
  /** In order of arrival. */
  readonly #requests = new Map<NetworkRequest, Entry>();
  /** Requests that have changed since the last drawing or are still running. */
  readonly #unsettled = new Set<Entry>();
  /** The bars of finished requests, kept while scale and size stay the same. */
  #settledBars = new BarRows<RequestTimeRangeNames>(0, 0);
  /**
   * The scale and layout for which `#settledBars` was built. Clearing it makes the next
   * `#placeBars` build all bars again.
   */
  #settledFor = '';
  /**
   * Numbers the connections from 0 in the order in which they are first seen.
   */
  readonly #bands = new Map<string, number>();
  /**
   * How many rows the connections share, without the first row. At least 1, because `#rowOf`
   * divides by it.
   */
  #numBands = 1;
  #span = 1;
  /**
   * The axis as this class last set it; null after a reset, so that the next drawing sets it
   * afresh.
   */
  #lastBoundary: NetworkTimeBoundary | null = null;
  #highlightedRequest: NetworkRequest | null = null;
  /**
   * In milliseconds on the time axis of the log, like the list below.
   */
  #loadEvents: number[] = [];
  #domContentLoadedEvents: number[] = [];
  #selectedFilmStripTime = -1;
  #isScheduled = false;

  constructor() {
    super();
    this.element.classList.add('network-overview');
    const targets = TargetManager.instance();
    targets.addModelListener(ResourceTreeModel, 'Load', this.#onLoad, this, {scoped: true});
    targets.addModelListener(ResourceTreeModel, 'DOMContentLoaded', this.#onDOMContentLoaded, this, {scoped: true});
    // Has to come before the loop, because it empties the lists that the loop fills.
    this.reset();
    // The panel may be opened after pages have loaded.
    for (const pageLoad of new Set(NetworkLog.instance().requests().map(PageLoad.forRequest))) {
      // Requests of the same page load count once through the set. Missing times become -1 and are
      // skipped; the others are turned from seconds into milliseconds.
      const {loadTime = -1, contentLoadTime = -1} = pageLoad ?? {};
      if (loadTime >= 0) {
        this.#loadEvents.push(loadTime * 1000);
      }
      if (contentLoadTime >= 0) {
        this.#domContentLoadedEvents.push(contentLoadTime * 1000);
      }
    }
  }

  override dispose(): void {
    const targets = TargetManager.instance();
    targets.removeModelListener(ResourceTreeModel, 'Load', this.#onLoad, this);
    targets.removeModelListener(ResourceTreeModel, 'DOMContentLoaded', this.#onDOMContentLoaded, this);
    super.dispose();
  }

  #onLoad(event: EventTargetEvent<{loadTime: number}>): void {
    const {loadTime} = event.data;
    if (loadTime && isPageEvent(event) && NetworkLog.instance().isRecording()) {
      this.#loadEvents.push(timeInLog(event, loadTime));
    }
    this.scheduleUpdate();
  }

  #onDOMContentLoaded(event: EventTargetEvent<number>): void {
    if (event.data && isPageEvent(event) && NetworkLog.instance().isRecording()) {
      this.#domContentLoadedEvents.push(timeInLog(event, event.data));
    }
    this.scheduleUpdate();
  }

  /** Adds the request or updates its bars. */
  updateRequest(request: NetworkRequest): void {
    const index = this.#requests.size;
    const entry = getWithDefault(this.#requests, request, () => ({request, index, ranges: [], isSettled: false}));
    // A known request keeps its entry and thus its index. Adding it here only has it measured
    // again at the next drawing.
    this.#unsettled.add(entry);
    this.scheduleUpdate();
  }

  setHighlightedRequest(request: NetworkRequest | null): void {
    this.#highlightedRequest = request;
    this.scheduleUpdate();
  }

  /** Marks the time of a film strip frame, in milliseconds. */
  selectFilmStripFrame(time: number): void {
    this.#selectedFilmStripTime = time;
    this.scheduleUpdate();
  }

  clearFilmStripFrame(): void {
    this.selectFilmStripFrame(-1);
  }

  override reset(): void {
    this.#span = 1;
    this.#lastBoundary = null;
    this.#bands.clear();
    this.#requests.clear();
    this.#unsettled.clear();
    // The old bars stay in memory until the next `#placeBars` replaces them.
    this.#settledFor = '';
    this.#loadEvents = [];
    this.#domContentLoadedEvents = [];
    this.resetCanvas();
  }

  override wasShown(): void {
    this.onResize();
  }

  override onResize(): void {
    const {offsetWidth, offsetHeight} = this.element;
    this.calculator()?.setDisplayWidth(offsetWidth);
    this.resetCanvas();
    // One row is taken off for requests without a connection. A height of 60 gives (60 - 5 - 1) /
    // 3 - 1 = 17, and the 18 rows end at y = 59.
    this.#numBands = Math.max(1, Math.floor((offsetHeight - PADDING_TOP - 1) / BAND_HEIGHT - 1));
    this.scheduleUpdate();
  }

  /**
   * Many changes before the next frame lead to a single drawing. While hidden nothing is
   * scheduled; `wasShown` makes up for it through `onResize`.
   */
  scheduleUpdate(): void {
    if (this.#isScheduled || !this.isShowing()) {
      return;
    }
    this.#isScheduled = true;
    void RenderCoordinator.write('NetworkOverview.render', () => {
      // Cleared before drawing, so that a change during the drawing can schedule another one.
      this.#isScheduled = false;
      // The overview may have been hidden since the drawing was scheduled.
      if (this.isShowing()) {
        this.update();
      }
    });
  }

  /**
   * Computes the bars without drawing, so that the first frame after a long time in the background has little to do.
   */
  catchUpWhileHidden(): void {
    const calculator = this.calculator();
    // When the overview is visible, its ordinary drawings do this work.
    if (calculator && (document.hidden || !this.isShowing())) {
      this.#extendAxis(calculator);
      this.#placeBars(window.devicePixelRatio);
    }
  }

  // Drawing

  override update(): void {
    const calculator = this.calculator();
    if (!calculator) {
      return;
    }
    this.#extendAxis(calculator);
    const context = this.context();
    const ratio = window.devicePixelRatio;
    context.clearRect(0, 0, this.width(), this.height());
    this.#drawBars(context, ratio);
    context.save();
    // The bars above are placed in device pixels. Everything from here on is drawn in CSS pixels.
    context.scale(ratio, ratio);
    // A request that the overview doesn't hold, for example after a reset, has no entry and isn't
    // highlighted.
    const highlighted = this.#highlightedRequest && this.#requests.get(this.#highlightedRequest);
    if (highlighted) {
      this.#drawHighlight(context, highlighted);
    }
    const theme = ThemeSupport.instance();
    const events: Array<[times: number[], color: string]> = [
      [this.#domContentLoadedEvents, NetworkLogView.getDCLEventColor()],
      [this.#loadEvents, NetworkLogView.getLoadEventColor()],
    ];
    for (const [times, color] of events) {
      // The half pixel makes a line of width 1 fill one column of pixels instead of half covering
      // two. The film strip line is 2 wide and needs no such shift.
      const positions = times.map(time => Math.round(calculator.computePosition(time)) + 0.5);
      this.#drawLines(context, positions, theme.getComputedValue(color), 1);
    }
    if (this.#selectedFilmStripTime !== -1) {
      const position = Math.round(calculator.computePosition(this.#selectedFilmStripTime));
      this.#drawLines(context, [position], theme.getComputedValue('--network-frame-divider-color'), 2);
    }
    context.restore();
  }

  #extendAxis(calculator: TimelineOverviewCalculator): void {
    const minimum = calculator.minimumBoundary();
    // The bounds are still the ones set below, so no request has gone beyond them since.
    if (this.#lastBoundary?.equals(new NetworkTimeBoundary(minimum, calculator.maximumBoundary()))) {
      return;
    }
    // Growing from the present span means that smaller bounds never shrink the axis; only `reset`
    // does.
    while (this.#span < calculator.boundarySpan()) {
      this.#span *= SPAN_GROWTH;
    }
    if (minimum !== this.#lastBoundary?.minimum) {
      // Server pushes are cut off at this time.
      for (const entry of this.#requests.values()) {
        this.#unsettled.add(entry);
      }
    }
    this.#lastBoundary = new NetworkTimeBoundary(minimum, minimum + this.#span);
    calculator.setBounds(this.#lastBoundary.minimum, this.#lastBoundary.maximum);
  }

  #measure(entry: Entry): void {
    const {request} = entry;
    const ranges = calculateRequestTimeRanges(request, this.calculator()!.minimumBoundary() / 1000);
    const {connectionId} = request;
    if (connectionId && connectionId !== '0') {
      // The number is the size of the map before the connection is added: 0, 1, 2 and so on.
      entry.band = getWithDefault(this.#bands, connectionId, () => this.#bands.size);
    }
    // Bars can't be taken out of `#settledBars` one by one, so a finished request whose times have
    // changed has all of them built again. With equal times its bars are kept.
    if (entry.isSettled && !areEqual(ranges, entry.ranges)) {
      this.#settledFor = '';
    }
    entry.ranges = ranges;
  }

  /** The first row is for requests without a connection. Connections share the other rows. */
  #rowOf({index, band}: Entry): number {
    // Once any connection is known, a request without one moves from a row of its own to the first
    // row.
    if (band === undefined && this.#bands.size) {
      return 0;
    }
    // With 17 shared rows, band 16 is in row 17 and band 17 is back in row 1.
    return ((band ?? index) % this.#numBands) + 1;
  }

  /**
   * In the shared first row only the first range of a request is drawn, the total.
   */
  #rangesOf({band, ranges}: Entry): readonly RequestTimeRange[] {
    return band === undefined && this.#bands.size ? ranges.slice(0, 1) : ranges;
  }

  /** In pixels. Running phases extend to the end of the axis. */
  #extentOf({start, end}: RequestTimeRange): [start: number, end: number] {
    const calculator = this.calculator()!;
    const endTime = end === Number.MAX_VALUE ? calculator.maximumBoundary() : end * 1000;
    return [calculator.computePosition(start * 1000), calculator.computePosition(endTime)];
  }

  /** In device pixels. Returns the bars of running requests and adds all others to `#settledBars`. */
  #placeBars(ratio: number): BarRows<RequestTimeRangeNames> {
    // All measuring comes before the comparison below, since it can clear `#settledFor` or add the
    // first connection, which changes the rows.
    for (const entry of this.#unsettled) {
      this.#measure(entry);
    }
    const {minimum, maximum} = this.#lastBoundary!;
    const rowCount = this.#numBands + 1;
    const settledFor = [minimum, maximum, this.width(), rowCount, ratio, this.#bands.size > 0].join(' ');
    if (settledFor !== this.#settledFor) {
      this.#settledFor = settledFor;
      this.#settledBars = new BarRows(this.width(), rowCount);
      // Only positions have changed, so the ranges measured earlier are used again.
      for (const entry of this.#requests.values()) {
        entry.isSettled = false;
        this.#unsettled.add(entry);
      }
    }

    const openBars = new BarRows<RequestTimeRangeNames>(this.width(), rowCount);
    for (const entry of this.#unsettled) {
      const isFinished = entry.request.finished;
      const row = this.#rowOf(entry);
      // A settled entry gets here when it was updated without a change in its times. Its bars are
      // already there and mustn't be added twice.
      for (const range of entry.isSettled ? [] : this.#rangesOf(entry)) {
        const [start, end] = this.#extentOf(range);
        const bars = isFinished ? this.#settledBars : openBars;
        // The added pixel keeps a very short range from vanishing. At a ratio of 2, a range from
        // 100.2 to 140.4 becomes 200 to 283.
        bars.add(range.name, row, Math.round(start * ratio), Math.round((end + 1) * ratio));
      }
      if (isFinished) {
        entry.isSettled = true;
        // A set may lose entries while it is iterated. Running requests stay in it, because their
        // bars still grow.
        this.#unsettled.delete(entry);
      }
    }
    return openBars;
  }

  #drawBars(context: CanvasRenderingContext2D, ratio: number): void {
    const openBars = this.#placeBars(ratio);
    const theme = ThemeSupport.instance();
    const height = BAND_HEIGHT * ratio;
    context.lineWidth = BORDER_WIDTH * ratio;
    context.strokeStyle = theme.getComputedValue('--color-background-opacity-80');
    // Drawn phase by phase over all requests, not request by request, so the colour is set once
    // for each phase.
    for (const name of DRAWN_NAMES) {
      context.fillStyle = theme.getComputedValue(colorOfTimeRange(name));
      this.#settledBars.forEach(name, openBars, MERGED_DISTANCE * ratio, (row, start, end) => {
        const y = (row * BAND_HEIGHT + PADDING_TOP) * ratio;
        // At a ratio of 2, a bar of 4 device pixels is widened to 20 and may cover what begins
        // right after it.
        const width = Math.max(MIN_BAR_WIDTH * ratio, end - start);
        context.fillRect(start, y, width, height);
        context.strokeRect(start, y, width, height);
      });
    }
  }

  #drawHighlight(context: CanvasRenderingContext2D, entry: Entry): void {
    const theme = ThemeSupport.instance();
    const y = this.#rowOf(entry) * BAND_HEIGHT + PADDING_TOP;
    const [total, ...phases] = this.#rangesOf(entry);
    const [start, end] = this.#extentOf(total);
    context.fillStyle = theme.getComputedValue('--sys-color-tonal-container');
    // For row 1, y is 8: the background reaches from 3.5 to 13.5, and the thicker bars from 5.5 to
    // 10.5. Sideways it stands out by 2 pixels at both ends of the bar.
    context.fillRect(start - 2, y - 4.5, end - start + 5, 10);
    // The total comes first, or it would cover the phases.
    for (const range of [total, ...phases]) {
      const [rangeStart, rangeEnd] = this.#extentOf(range);
      context.fillStyle = theme.getComputedValue(colorOfTimeRange(range.name));
      context.fillRect(rangeStart, y - 2.5, rangeEnd - rangeStart + 1, 5);
    }
  }

  /** Draws vertical lines over the whole height. */
  #drawLines(context: CanvasRenderingContext2D, positions: readonly number[], color: string, width: number): void {
    // All lines form one path and are stroked once; without positions nothing is drawn.
    context.beginPath();
    for (const position of positions) {
      context.moveTo(position, 0);
      context.lineTo(position, this.element.offsetHeight);
    }
    context.lineWidth = width;
    context.strokeStyle = color;
    context.stroke();
  }
}

/**
 * Compares the ranges in order. The check of the lengths comes first, so each index exists in both
 * lists.
 */
function areEqual(ranges: readonly RequestTimeRange[], others: readonly RequestTimeRange[]): boolean {
  return (
    ranges.length === others.length &&
    ranges.every(({name, start, end}, index) => {
      const other = others[index];
      return name === other.name && start === other.start && end === other.end;
    })
  );
}

/** In milliseconds. */
function timeInLog({source}: {source?: unknown}, time: number): number {
  // The event comes from the model of the page's target, which tells the log which page the time
  // belongs to.
  return NetworkLog.instance().timeOfPage((source as ResourceTreeModel).target(), time) * 1000;
}
