/*
 * Draws strips of the minimap from a parsed trace. The base class picks the time window and maps
 * times to horizontal positions, and the subclasses paint long tasks, network requests and heap
 * size in draw. In the minimap, update clears the canvas and uses the current minimap bounds; for
 * a preview, renderWhole sets a size and uses the bounds of the whole trace. Drawing is in device
 * pixels, so sizes meant in CSS pixels are multiplied by devicePixelRatio.
 */
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {isSyntheticNetworkRequestHighPriority} from '#models/trace/helpers/Network.ts';
import type {Micro, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import {TimelineOverviewBase} from '#ui/legacy/components/perf_ui/TimelineOverviewBase.ts';

const UIStrings = {
  net: 'NET',
  heap: 'HEAP',
  sSDash: '{PH1} – {PH2}',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/minimap/TimelineEventOverview', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A strip of the minimap. It shows the window of the active breadcrumb. */
export abstract class TimelineEventOverview extends TimelineOverviewBase {
  protected readonly trace: ParsedTrace;

  constructor(trace: ParsedTrace, id: string, title: string | null) {
    super();
    this.trace = trace;
    this.element.id = `timeline-overview-${id}`;
    this.element.classList.add('overview-strip');
    if (title) {
      this.element.createChild('div', 'timeline-overview-strip-title').textContent = title;
    }
  }

  override update(): void {
    this.resetCanvas();
    // Until there is a bounds state, the whole trace is shown.
    this.draw(BoundsManager.instance().state()?.micro.minimapTraceBounds ?? this.trace.Meta.traceBounds);
  }

  /** For a preview: the whole trace at that size, in CSS pixels. */
  renderWhole(width: number, height: number): HTMLCanvasElement {
    this.setCanvasSize(width, height);
    this.draw(this.trace.Meta.traceBounds);
    return this.canvas;
  }

  /** Onto an empty canvas, in device pixels. */
  protected abstract draw(window: TraceWindowMicro): void;

  /**
   * In a window that starts at 1000 and has a range of 4000, the time 2000 lies at 1000 × 800 /
   * 4000 = 200 on a canvas 800 wide. Times outside the window give positions below 0 or beyond the
   * width, and limiting them is left to the caller.
   */
  protected xOf(time: Micro, {min, range}: TraceWindowMicro): number {
    return ((time - min) * this.width()) / range;
  }
}

/** Marks the times in which the page could not respond. */
export class TimelineEventOverviewResponsiveness extends TimelineEventOverview {
  constructor(trace: ParsedTrace) {
    super(trace, 'responsiveness', null);
  }

  protected draw(window: TraceWindowMicro): void {
    const {Warnings, Meta} = this.trace;
    const kinds = ['LONG_TASK', 'FORCED_REFLOW', 'IDLE_CALLBACK_OVER_TIME'] as const;
    const [fills, ends] = [new Path2D(), new Path2D()];
    // An event can be listed under several kinds of warning. The set keeps it from being added
    // twice.
    for (const {pid, ts, dur = 0} of new Set(kinds.flatMap(kind => Warnings.perWarning.get(kind) ?? []))) {
      if (Meta.topLevelRendererIds.has(pid)) {
        // Both edges are rounded before the width is taken, so events that touch in time also
        // touch on the canvas.
        const [start, end] = [ts, ts + dur].map(time => Math.round(this.xOf(time, window)));
        fills.rect(start, 0, end - start, this.height());
        ends.moveTo(end, 0);
        ends.lineTo(end, this.height());
      }
    }
    const context = this.context();
    context.fillStyle = 'hsl(0, 80%, 90%)';
    context.fill(fills);
    context.strokeStyle = 'red';
    // Two CSS pixels wide. The red line marks the end of a blocked stretch, not its start.
    context.lineWidth = 2 * devicePixelRatio;
    context.stroke(ends);
  }
}

/** Requests of high priority above, the others below. */
export class TimelineEventOverviewNetwork extends TimelineEventOverview {
  constructor(trace: ParsedTrace) {
    super(trace, 'network', i18nString(UIStrings.net));
  }

  protected draw(window: TraceWindowMicro): void {
    const context = this.context();
    const half = this.height() / 2;
    for (const request of this.trace.NetworkRequests.byTime) {
      const isHigh = isSyntheticNetworkRequestHighPriority(request);
      const start = Math.max(Math.floor(this.xOf(request.ts, window)), 0);
      // The extra pixel keeps very short requests visible: one from 10.2 to 10.4 is drawn from 10
      // to 12. A request far outside the window ends up with an end that is not above its start
      // and is skipped.
      const end = Math.min(Math.ceil(this.xOf(request.ts + request.dur, window) + 1), this.width());
      if (end > start) {
        context.fillStyle = isHigh ? 'hsl(214, 60%, 60%)' : 'hsl(214, 80%, 80%)';
        // One pixel is left free under each row. At a height of 8, the upper bars cover 0 to 3 and
        // the lower ones 4 to 7.
        context.fillRect(start, isHigh ? 0 : half, end - start, half - 1);
      }
    }
  }
}

/** The size of the script heap. */
export class TimelineEventOverviewMemory extends TimelineEventOverview {
  readonly #label = this.element.createChild('div', 'memory-graph-label');

  constructor(trace: ParsedTrace) {
    super(trace, 'memory', i18nString(UIStrings.heap));
  }

  protected draw(window: TraceWindowMicro): void {
    const {Meta, Memory} = this.trace;
    // The samples of all top-level renderers are put together into one curve. Those with a missing
    // or zero size are left out.
    const samples = [...Meta.topLevelRendererIds]
      .flatMap(pid => Memory.updateCountersByProcess.get(pid) ?? [])
      .map(({ts, args}) => ({ts, size: args.data?.jsHeapSizeUsed}))
      .filter(({size}) => size);
    // Taken over the whole trace rather than the window, so the label and the vertical scale stay
    // the same while zooming.
    const smallest = samples.reduce((least, {size}) => Math.min(least, size), Infinity);
    const largest = samples.reduce((most, {size}) => Math.max(most, size), 0);
    this.#label.textContent = samples.length
      ? i18nString(UIStrings.sSDash, {PH1: bytesToString(smallest), PH2: bytesToString(largest)})
      : '';
    if (!samples.length) {
      return;
    }

    const [width, height] = [this.width(), this.height()];
    const baseline = height - 3 * devicePixelRatio;
    // The largest heap ends one pixel below the top: at a height of 40 and a ratio of 1, the
    // baseline is 37 and the largest value 36, drawn at y 1. If all samples are equal, the divisor
    // is 1 instead of 0 and the curve lies flat on the baseline.
    const scale = (baseline - 1) / Math.max(largest - smallest, 1);
    const peaks = new Map<number, number>();
    for (const {ts, size} of samples) {
      const column = Math.round(this.xOf(ts, window));
      // Many samples can fall into one column. The highest is kept, so short peaks survive.
      peaks.set(column, Math.max(peaks.get(column) ?? 0, Math.round((size - smallest) * scale)));
    }
    // Needed because samples are collected process by process, so the columns are not in order of
    // time.
    const points = [...peaks].sort(([a], [b]) => a - b);
    const context = this.context();
    // Starts left of both the canvas and the first sample, at the first sample's height, so the
    // outline's left side stays out of sight.
    let [lastX, lastValue] = [Math.min(points[0][0], 0) - 1, points[0][1]];
    context.save();
    // Puts lines one pixel wide on pixel centres, which keeps them sharp.
    context.translate(0.5, 0.5);
    context.beginPath();
    context.moveTo(lastX, height + 1);
    context.lineTo(lastX, baseline - lastValue);
    for (const [x, value] of points) {
      // The heap keeps its size until the next sample.
      if (Math.abs(value - lastValue) > 2 && x - lastX > 1) {
        // Makes a step out of a clear change. From 10 at x 5 to 20 at x 9, the line runs level to
        // x 9 and then jumps; a change of up to 2, or one in the next column, is joined directly.
        context.lineTo(x, baseline - lastValue);
      }
      context.lineTo(x, baseline - value);
      [lastX, lastValue] = [x, value];
    }
    // Carries the last value beyond the right edge, so the area reaches the end of the strip even
    // if the samples stop earlier.
    context.lineTo(Math.max(lastX, width) + 1, baseline - lastValue);
    context.lineTo(Math.max(lastX, width) + 1, height + 1);
    context.fillStyle = 'hsla(220, 90%, 70%, 0.2)';
    // Filling closes the path by itself, while the stroke below leaves the bottom open.
    context.fill();
    context.strokeStyle = 'hsl(220, 90%, 70%)';
    context.lineWidth = 1;
    context.stroke();
    context.restore();
  }
}
