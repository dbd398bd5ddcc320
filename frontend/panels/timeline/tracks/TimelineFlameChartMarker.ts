/*
 * Holds the time and style of one marker and paints it as a vertical line on the flame chart's
 * canvas. The chart asks for time, colour and title, and calls draw with a position it has worked
 * out and the current zoom. Style flags decide whether the line is painted and whether it has a
 * title.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {FlameChartMarker} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import type {TimelineMarkerStyle} from '../TimelineUIUtils.ts';

const UIStrings = {sAtS: '{PH1} at {PH2}'} as const;
const str_ = i18n.registerUIStrings('panels/timeline/tracks/TimelineFlameChartMarker', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Markers of low priority show from this zoom on. */
const MIN_PIXELS_PER_MILLISECOND = 4;

/** A dashed line across the chart. */
export class TimelineFlameChartMarker implements FlameChartMarker {
  readonly #startTime: Milli;
  /**
   * Used for the title only, whereas startTime is the value given to the chart.
   */
  readonly #startOffset: Milli;
  readonly #style: TimelineMarkerStyle;

  constructor(startTime: Milli, startOffset: Milli, style: TimelineMarkerStyle) {
    this.#startTime = startTime;
    this.#startOffset = startOffset;
    this.#style = style;
  }

  startTime(): Milli {
    return this.#startTime;
  }

  color(): string {
    return this.#style.color;
  }

  title(): string | null {
    const {lowPriority, title} = this.#style;
    return lowPriority ? null : i18nString(UIStrings.sAtS, {PH1: title, PH2: millisToString(this.#startOffset)});
  }

  draw(context: CanvasRenderingContext2D, x: number, _height: number, pixelsPerMillisecond: number): void {
    const {tall, lowPriority, color, lineWidth, dashStyle} = this.#style;
    if (!tall || (lowPriority && pixelsPerMillisecond < MIN_PIXELS_PER_MILLISECOND)) {
      return;
    }
    context.save();
    context.strokeStyle = color;
    context.lineWidth = lineWidth;
    context.setLineDash(dashStyle);
    // A stroke is centred on its path, so an odd width needs half a pixel of shift to fill whole
    // pixels: at x = 10, a width of 1 covers 10 to 11 instead of 9.5 to 10.5. A width of 2 covers
    // 9 to 11 without it.
    context.translate(lineWidth < 1 || lineWidth & 1 ? 0.5 : 0, 0.5);
    context.beginPath();
    context.moveTo(x, 0);
    // Uses the height of the canvas rather than the height passed in.
    context.lineTo(x, context.canvas.height);
    context.stroke();
    // Brings back the dash pattern and the translation, which would otherwise carry over to
    // whatever is drawn next.
    context.restore();
  }
}
