import {lowerBound, upperBound} from '#core/platform/ArrayUtilities.ts';
import type {Milli} from '#models/trace/types/Timing.ts';

const compare = (a: number, b: number): number => a - b;

/** A value that changes in steps. Only its changes are stored. */
export class Counter {
  readonly times: Milli[] = [];
  readonly values: number[] = [];
  limit: number | null = null;

  appendSample(time: Milli, value: number): void {
    if (this.values.at(-1) !== value) {
      this.times.push(time);
      this.values.push(value);
    }
  }

  /** The index of the last sample up to this time, or of the first sample if none is earlier. */
  indexAt(time: Milli): number {
    return Math.max(upperBound(this.times, time, compare) - 1, 0);
  }

  /** From the sample in effect at the start to the first one at or after the end. */
  visibleIndexes(start: Milli, end: Milli): [first: number, last: number] {
    return [this.indexAt(start), Math.min(lowerBound(this.times, end, compare), this.times.length - 1)];
  }

  /** The scale for these samples. It takes in the limit once they come near it. */
  bounds(first: number, last: number): {min: number; max: number} {
    let [min, max] = [Infinity, 0];
    for (let index = first; index <= last; index++) {
      min = Math.min(min, this.values[index]);
      max = Math.max(max, this.values[index]);
    }
    max ||= 1;
    const {limit} = this;
    return limit ? {min: Math.min(min, limit), max: max > limit / 2 ? Math.max(max, limit) : max} : {min, max};
  }
}
