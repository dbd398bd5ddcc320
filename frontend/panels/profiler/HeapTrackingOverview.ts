/*
 * Draws allocation over time as bars on a canvas and turns the window laid over them into a range
 * of object ids. `setSamples` keeps the given object by reference, so whatever is added to it
 * later appears in the next draw. Starting, stopping, resizing, a theme change and new samples on
 * a stopped strip all lead to `update`, which sets the axis, then the grid, then the bars, and
 * while running asks for the next frame. Window changes take a separate path, through
 * `updateGrid`, to the `IdsRangeChanged` event.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {secondsToString} from '#core/i18n/TimeUtilities.ts';
import {lowerBound, upperBound} from '#core/platform/ArrayUtilities.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import {setCanvasSize} from '#ui/legacy/components/perf_ui/canvasSize.ts';
import {OverviewGrid} from '#ui/legacy/components/perf_ui/OverviewGrid.ts';
import {ThemeChangeEvent, ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {OverviewCalculator} from './OverviewCalculator.ts';

const UIStrings = {
  selectedSizeS: 'Selected size: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/HeapTrackingOverview', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const LABEL_BAR_HEIGHT = 20;
const GRID_LABEL_HEIGHT = 14;
const GRID_LABEL_PADDING = 4;
/**
 * In milliseconds. The first request starts a timer and later ones are absorbed until it fires, so
 * a steady stream of changes still gets through at this pace.
 */
const COALESCING_DELAY = 10;
const MAX_SCALE_CHANGE_PER_SECOND = 20;

/** The intervals of an allocation recording, as parallel lists. */
export class AllocationSamples {
  /** The bytes allocated in each interval that are still alive. */
  sizes: number[] = [];
  /** The bytes that each interval had when it was first measured. */
  max: number[] = [];
  /** The object id or sample ordinal that bounds each interval. */
  ids: number[] = [];
  /** In milliseconds. The first is the zero of the strip. */
  timestamps: number[] = [];
  /** The time that the strip's width stands for. */
  totalTime = 30_000;

  /** Makes room when the intervals have outgrown the strip. */
  growToFit(timestamp: number): void {
    // At 30,001 ms after the first timestamp the total becomes 60,000. One call doubles it once at
    // most. With no timestamps yet the difference is NaN and the total stays.
    if (timestamp - this.timestamps[0] > this.totalTime) {
      this.totalTime *= 2;
    }
  }
}

export interface IdsRange {
  minId: number;
  maxId: number;
  size: number;
}

export function selectedSizeLabel({size}: IdsRange): string {
  return i18nString(UIStrings.selectedSizeS, {PH1: bytesToString(size)});
}

/** What lies in a window whose edges are shares of the strip's width. */
export function rangeInWindow(samples: AllocationSamples, leftRatio: number, rightRatio: number): IdsRange {
  const {timestamps, totalTime, sizes, ids} = samples;
  // With timestamps 0, 100, 200 and 300, a total of 400 and ratios 0.25 and 0.5, `first` is 1 and
  // `end` is 3, as both edges are inclusive. The size is then that of intervals 1 and 2, `minId`
  // is `ids[0]` and `maxId` is `ids[3]`.
  const first = lowerBound(timestamps, timestamps[0] + totalTime * leftRatio);
  const end = upperBound(timestamps, timestamps[0] + totalTime * rightRatio);
  return {
    minId: ids[first - 1] ?? 0,
    maxId: ids[end] ?? Number.POSITIVE_INFINITY,
    size: sizes.slice(first, end).reduce((sum, size) => sum + size, 0),
  };
}

/** The greatest round size that is not above the top of the scale. */
export function gridlineStep(top: number): number {
  // For a top of 700,000 the power of 1024 is 1024 and the power of ten is 100; 5 × 102,400 =
  // 512,000 still fits and is the step. For 300,000 it doesn't fit, and the step stays at 102,400.
  let step = 1024 ** Math.floor(Math.log(top) / Math.log(1024));
  step *= 10 ** Math.floor(Math.log10(top / step));
  return 5 * step <= top ? 5 * step : step;
}

/** Follows a target gradually, so that the picture zooms instead of jumping. */
class SmoothingScale {
  #scale = 0;
  #lastUpdate = 0;

  nextScale(target: number): number {
    // The first target other than 0 is taken as it is, since there is nothing to move from. A
    // later target of 0 keeps the last scale.
    if (!this.#scale) {
      this.#scale = target;
    } else if (target) {
      const now = Date.now();
      // The allowed change depends on the time passed, not on the frame rate. After 100 ms the
      // factor is 20 ** 0.1, about 1.35, so a scale of 1 with a target of 3 moves to 1.35.
      const factor = MAX_SCALE_CHANGE_PER_SECOND ** ((now - this.#lastUpdate) / 1000);
      this.#lastUpdate = now;
      this.#scale *= clamp(target / this.#scale, 1 / factor, factor);
    }
    return this.#scale;
  }
}

/** Shows when memory was allocated and how much of it is still alive. Its window selects a range of objects. */
export class HeapTrackingOverview extends eventMixin<{IdsRangeChanged: IdsRange}, typeof VBox>(VBox) {
  readonly #calculator = new OverviewCalculator((ms, precision) => secondsToString(ms / 1000, Boolean(precision)));
  readonly #grid = new OverviewGrid('heap-recording', this.#calculator);
  readonly #container = this.element.createChild('div', 'heap-overview-container');
  readonly #canvas = this.#container.createChild('canvas', 'heap-recording-overview-canvas');
  readonly #xScale = new SmoothingScale();
  readonly #yScale = new SmoothingScale();
  #samples = new AllocationSamples();
  #isRunning = false;
  #frame = 0;
  #updateTimer = 0;
  #rangeTimer = 0;

  constructor() {
    super();
    this.element.id = 'heap-recording-view';
    this.element.classList.add('heap-tracking-overview');
    this.element.setAttribute('jslog', `${VisualLogging.section('heap-tracking-overview')}`);
    this.#grid.element.classList.add('fill');
    this.#container.append(this.#grid.element);
    // Set before the listener is attached, so that the initial window is not reported as a change.
    this.#grid.setWindowRatio(0, 1);
    this.#grid.addEventListener('WindowChanged', () => {
      this.#rangeTimer ||= window.setTimeout(() => this.updateGrid(), COALESCING_DELAY);
    });
  }

  override wasShown(): void {
    super.wasShown();
    ThemeSupport.instance().addEventListener(ThemeChangeEvent.eventName, this.update);
    // `update` does nothing while hidden and lets the frame loop of a running strip end, so
    // showing has to schedule a draw again.
    this.onResize();
  }

  override willHide(): void {
    ThemeSupport.instance().removeEventListener(ThemeChangeEvent.eventName, this.update);
    super.willHide();
  }

  override onResize(): void {
    this.#updateTimer ||= window.setTimeout(this.update, COALESCING_DELAY);
  }

  /** Redraws at every frame in which the strip is shown, until `stop`. */
  start(): void {
    this.#isRunning = true;
    this.update();
  }

  stop(): void {
    this.#isRunning = false;
    this.update();
  }

  setSamples(samples: AllocationSamples): void {
    this.#samples = samples;
    if (!this.#isRunning) {
      this.update();
    }
  }

  /** Reports the range under the window. */
  updateGrid(): void {
    clearTimeout(this.#rangeTimer);
    this.#rangeTimer = 0;
    if (this.#samples.ids.length) {
      const range = rangeInWindow(this.#samples, this.#grid.windowLeftRatio(), this.#grid.windowRightRatio());
      this.dispatchEventToListeners('IdsRangeChanged', range);
    }
  }

  /**
   * An arrow function in a field, so that timers, frames and the theme listener share one bound
   * reference; `removeEventListener` needs the very function that was added.
   */
  readonly update = (): void => {
    clearTimeout(this.#updateTimer);
    this.#updateTimer = 0;
    // Several callers can get here between two frames. If the pending frame were not cancelled,
    // each of them would start a loop of its own.
    cancelAnimationFrame(this.#frame);
    const {clientWidth, clientHeight} = this.#container;
    if (!this.isShowing() || !clientWidth) {
      return;
    }
    this.#calculator.updateBoundaries(0, this.#samples.totalTime, clientWidth);
    this.#grid.updateDividers(this.#calculator);
    this.#draw(clientWidth, clientHeight - LABEL_BAR_HEIGHT);
    if (this.#isRunning) {
      this.#frame = requestAnimationFrame(this.update);
    }
  };

  /** By pixel column. The first interval holds all that existed before the recording, and is left out. */
  #columnSums(values: number[], xScale: number): Map<number, number> {
    const {timestamps} = this.#samples;
    const sums = new Map<number, number>();
    for (let index = 1; index < timestamps.length; index++) {
      if (values[index]) {
        // At 0.02 pixels per millisecond, intervals at 1000 and 1040 ms both fall into column 20,
        // and their bytes add up to one bar.
        const column = Math.floor((timestamps[index] - timestamps[0]) * xScale);
        sums.set(column, (sums.get(column) ?? 0) + values[index]);
      }
    }
    return sums;
  }

  #draw(width: number, height: number): void {
    const {sizes, max, timestamps, totalTime} = this.#samples;
    // A stopped strip has no further frames in which to reach its scale.
    const follow = (scale: SmoothingScale, target: number) => {
      const smoothed = scale.nextScale(target);
      return this.#isRunning ? smoothed : target || smoothed;
    };
    const xScale = follow(this.#xScale, width / totalTime);
    const liveSums = this.#columnSums(sizes, xScale);
    const largest = Math.max(0, ...liveSums.values());
    // The tallest live bar takes 1/1.1 of the height, about 91%. With nothing alive the target is
    // 0, which avoids a division by zero.
    const yScale = follow(this.#yScale, largest && height / (1.1 * largest));

    setCanvasSize(this.#canvas, width, height);
    const context = this.#canvas.getContext('2d') as CanvasRenderingContext2D;
    context.scale(devicePixelRatio, devicePixelRatio);
    const color = (token: string) => ThemeSupport.instance().getComputedValue(token);
    const stroke = (
      token: string,
      lineWidth: number,
      lines: Array<[x1: number, y1: number, x2: number, y2: number]>,
    ) => {
      context.beginPath();
      for (const [x1, y1, x2, y2] of lines) {
        context.moveTo(x1, y1);
        context.lineTo(x2, y2);
      }
      context.lineWidth = lineWidth;
      context.strokeStyle = color(token);
      context.stroke();
    };
    const drawBars = (token: string, sums: Map<number, number>) =>
      stroke(
        token,
        2,
        [...sums].map(([x, sum]) => [x, height - 1, x, Math.round(height - sum * yScale - 1)]),
      );

    if (this.#isRunning && timestamps.length) {
      const now = (Date.now() - timestamps[0]) * xScale;
      stroke('--sys-color-neutral-outline', 2, [[now, height - 1, now, 0]]);
    }
    // Without any live bytes so far there is no scale, and the step below would be computed from a
    // division by 0.
    if (!yScale) {
      return;
    }
    // Measured 14 pixels below the top, so that the label has room above its line.
    const step = gridlineStep((height - GRID_LABEL_HEIGHT) / yScale);
    const gridY = Math.round(height - step * yScale - 0.5) + 0.5;
    stroke('--sys-color-on-surface-subtle', 1, [[0, gridY, width, gridY]]);
    // Both sets share columns and scale, and the live bars are painted over these, so what stays
    // visible above them has been freed since. These bars can run past the top of the canvas, as
    // the scale fits only the live ones.
    drawBars('--sys-color-neutral-outline', this.#columnSums(max, xScale));
    drawBars('--sys-color-primary-bright', liveSums);

    const label = bytesToString(step);
    const labelBottom = gridY - 0.5;
    context.font = `10px ${getComputedStyle(this.element).fontFamily}`;
    context.textBaseline = 'bottom';
    context.fillStyle = color('--color-background-opacity-80');
    context.fillRect(
      0,
      labelBottom - GRID_LABEL_HEIGHT,
      context.measureText(label).width + 2 * GRID_LABEL_PADDING,
      GRID_LABEL_HEIGHT,
    );
    context.fillStyle = color('--sys-color-on-surface-subtle');
    context.fillText(label, GRID_LABEL_PADDING, labelBottom);
  }
}
