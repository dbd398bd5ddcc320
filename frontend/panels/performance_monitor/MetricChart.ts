/*
 * Draws one metric group as filled, outlined curves on a canvas that the caller shares among
 * several charts. Each draw first settles the scale from the samples in view, then builds one path
 * per metric, paints the paths, and puts the title and grid on top. The caller has to move the
 * canvas origin to the chart's top left corner beforehand. Between draws only the smoothed maximum
 * is kept, so the same instance must be used again for the scale to glide.
 */
import {getFontFamilyForCanvas} from '#ui/legacy/components/perf_ui/Font.ts';
import {formatNumber, type Metric, type MetricGroup} from './metricGroups.ts';
import {gridValues, roundedMax} from './scale.ts';

export interface Sample {
  /** In milliseconds of the page's clock. */
  timestamp: number;
  metrics: ReadonlyMap<string, number>;
}

/** What all charts of a frame have in common. */
export interface Frame {
  context: CanvasRenderingContext2D;
  /** In CSS pixels. */
  width: number;
  /** The time at the left edge. */
  start: number;
  pixelsPerMs: number;
  /** Oldest first. */
  samples: readonly Sample[];
  colors: {background: string; grid: string; faint: string; text: string};
}

export const CHART_HEIGHT = 90;
const BOTTOM_PADDING = 8;
const TOP_PADDING = 18;
const BASE = CHART_HEIGHT - BOTTOM_PADDING;
const HEADROOM = 1.05;
const SMOOTHING = 0.2;

/** Draws one group of metrics. Its scale follows the values smoothly. */
export class MetricChart {
  readonly group: MetricGroup;
  #currentMax: number | null = null;

  constructor(group: MetricGroup) {
    this.group = group;
  }

  /**
   * Without a fixed maximum, each call moves the kept one a fifth of the way to its target, so a
   * draw calls this just once. From 40 towards 80 it goes to 0.2 * 80 + 0.8 * 40 = 48. The first
   * call takes the target as it is.
   */
  #max({samples, start}: Frame): number {
    if (this.group.max) {
      return this.group.max;
    }
    let max = 0;
    for (let index = samples.length - 1; index >= 0; index--) {
      const {timestamp, metrics} = samples[index];
      max = Math.max(max, ...this.group.metrics.map(({name}) => metrics.get(name) ?? 0));
      // Checked after the sample is counted, because #path also draws to the first sample left of
      // the edge.
      if (timestamp < start) {
        break;
      }
    }
    const rounded = roundedMax(max);
    this.#currentMax = SMOOTHING * rounded + (1 - SMOOTHING) * (this.#currentMax ?? rounded);
    return this.#currentMax;
  }

  draw(frame: Frame): void {
    const {context, width, colors} = frame;
    const {title, metrics, stacked} = this.group;
    const scale = this.#max(frame) * HEADROOM;
    context.save();
    context.beginPath();
    context.rect(0, 0, width, CHART_HEIGHT);
    context.clip();
    // In a stacked group the first metric stands alone, and each later one is summed with those
    // after it. If the later three are 0.3, 0.2 and 0.1, their curves lie at 0.6, 0.3 and 0.1, so
    // painting in this order puts the lower areas over the higher ones.
    const paths = metrics.map((metric, index) => ({
      path: this.#path(frame, stacked && index > 0 ? metrics.slice(index) : [metric], scale),
      color: metric.color,
    }));
    for (const {path, color} of paths) {
      // Covers the areas painted before, so that the translucent tints don't mix.
      context.fillStyle = colors.background;
      context.fill(path);
      context.globalAlpha = 0.2;
      context.fillStyle = color;
      context.fill(path);
      context.globalAlpha = 1;
      context.strokeStyle = color;
      context.lineWidth = 0.5;
      context.stroke(path);
    }
    context.font = `10px ${getFontFamilyForCanvas()}`;
    context.fillStyle = colors.text;
    context.fillText(title, 8, 10);
    this.#drawGrid(frame, scale);
    context.restore();
  }

  #drawGrid({context, width, colors}: Frame, scale: number): void {
    context.lineWidth = 1;
    context.strokeStyle = colors.grid;
    for (const value of gridValues(scale)) {
      const y = yOf(value, scale);
      const text = formatNumber(value, this.group);
      context.fillText(text, 8, y + 3);
      context.beginPath();
      context.moveTo(0, y);
      context.lineTo(4, y);
      context.moveTo(context.measureText(text).width + 12, y);
      context.lineTo(width, y);
      context.stroke();
    }
    context.strokeStyle = colors.faint;
    context.beginPath();
    context.moveTo(0, BASE + 0.5);
    context.lineTo(width, BASE + 0.5);
    context.stroke();
  }

  /** From the right edge back to the first sample that lies beyond the left one. */
  #path({samples, start, pixelsPerMs, width}: Frame, metrics: readonly Metric[], scale: number): Path2D {
    const path = new Path2D();
    if (!samples.length) {
      return path;
    }
    const xOf = ({timestamp}: Sample): number => (timestamp - start) * pixelsPerMs;
    const zero = yOf(0, scale);
    path.moveTo(xOf(samples[0]), zero);
    path.lineTo(width + 5, zero);
    let [previousX, previousY] = [width + 5, zero];
    for (let index = samples.length - 1; index >= 0; index--) {
      const sample = samples[index];
      const x = xOf(sample);
      const sum = metrics.reduce((total, {name}) => total + (sample.metrics.get(name) ?? 0), 0);
      const y = yOf(this.group.stacked ? Math.min(Math.max(sum, 0), 1) : sum, scale);
      if (index === samples.length - 1) {
        path.lineTo(previousX, y);
        previousY = y;
      }
      // The loop runs from new to old. A step therefore holds the newer value back to the older
      // sample's time, while the curve leaves and enters each point horizontally.
      if (this.group.smooth) {
        const middle = (previousX + x) / 2;
        path.bezierCurveTo(middle, previousY, middle, y, x, y);
      } else {
        path.lineTo(x, previousY);
        path.lineTo(x, y);
      }
      [previousX, previousY] = [x, y];
      if (sample.timestamp < start) {
        break;
      }
    }
    path.lineTo(previousX, zero);
    return path;
  }
}

/**
 * Maps 0 to 82.5 and the full scale to 18.5. The half pixel centres a one-pixel line on a pixel
 * row. The scale must not be 0.
 */
function yOf(value: number, scale: number): number {
  return Math.round(BASE - ((BASE - TOP_PADDING) * value) / scale) + 0.5;
}
