/*
 * Turns values into pixels and labels along a line, using the numbers last given to
 * `updateBoundaries`, which has to run first: until then the span is 0 and `computePosition`
 * divides by it.
 */
import type {Calculator} from '#ui/legacy/components/perf_ui/TimelineGrid.ts';

type Formatter = (value: number, precision?: number) => string;

/** The linear axis of an overview strip. Its labels count from the minimum. */
export class OverviewCalculator implements Calculator {
  readonly #format: Formatter;
  #minimum = 0;
  #span = 0;
  #width = 0;

  constructor(format: Formatter) {
    this.#format = format;
  }

  updateBoundaries(minimum: number, span: number, width: number): void {
    this.#minimum = minimum;
    this.#span = span;
    this.#width = width;
  }

  computePosition(value: number): number {
    // With a minimum of 0, a span of 30,000 and a width of 600, the value 15,000 lands at 300.
    return ((value - this.#minimum) * this.#width) / this.#span;
  }

  formatValue(value: number, precision?: number): string {
    return this.#format(value - this.#minimum, precision);
  }

  minimumBoundary(): number {
    return this.#minimum;
  }

  maximumBoundary(): number {
    return this.#minimum + this.#span;
  }

  zeroTime(): number {
    return this.#minimum;
  }

  boundarySpan(): number {
    return this.#span;
  }
}
