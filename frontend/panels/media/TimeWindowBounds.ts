import {clamp} from '#core/platform/NumberUtilities.ts';

const MAX_RANGE = 30_000;
const MIN_RANGE = 1000;
/** For each step of the wheel. */
const ZOOM_FACTOR = 1.1;

/** A time axis that grows, and the window of it that is visible. Milliseconds. */
export class TimeWindowBounds {
  readonly min = 0;
  #max = MIN_RANGE;
  #low = 0;
  #high = MIN_RANGE;

  get max(): number {
    return this.#max;
  }

  get low(): number {
    return this.#low;
  }

  get high(): number {
    return this.#high;
  }

  get range(): number {
    return this.#high - this.#low;
  }

  /** Kept within the axis, and at least a second wide. */
  setWindow(low: number, high: number): void {
    const shortfall = Math.max(0, MIN_RANGE - (high - low));
    this.#low = clamp(low - shortfall / 2, this.min, this.#max - MIN_RANGE);
    this.#high = clamp(high + shortfall / 2, this.#low + MIN_RANGE, this.#max);
  }

  /** Zooms around a position between 0 (the left end) and 1 (the right end). */
  zoomOut(steps: number, position: number): void {
    this.#widen(this.range * (ZOOM_FACTOR ** steps - 1), position);
  }

  zoomIn(steps: number, position: number): void {
    if (this.range > MIN_RANGE) {
      this.#widen(this.range * (ZOOM_FACTOR ** -steps - 1), position);
    }
  }

  #widen(growth: number, position: number): void {
    this.setWindow(this.#low - growth * position, this.#high + growth * (1 - position));
  }

  /** A window at the end of the axis follows it, unless the user has made it a short one. */
  addMax(duration: number): void {
    const follows = this.#high === this.#max && (this.#low === this.min || this.range >= MAX_RANGE);
    this.#max += duration;
    if (follows) {
      this.#high = this.#max;
    }
  }

  /** Returns whether the axis had to grow. */
  pushMaxAtLeastTo(time: number): boolean {
    const grows = this.#max < time;
    if (grows) {
      this.addMax(time - this.#max);
    }
    return grows;
  }
}
