import {axisMillisToString, preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import type {Calculator} from './TimelineGrid.ts';

/** As a trace has it: the time is in microseconds. */
export interface NavigationEvent {
  readonly ts: number;
}

/** The axis of an overview, in milliseconds. */
export class TimelineOverviewCalculator implements Calculator {
  /** Whether a long axis is labelled in seconds, minutes or hours. */
  usesLargerUnits = false;
  #minimum = 0;
  #maximum = 100;
  #displayWidth = 0;
  #navigationStarts?: readonly NavigationEvent[];

  computePosition(time: number): number {
    return ((time - this.#minimum) / this.boundarySpan()) * this.#displayWidth;
  }

  positionToTime(position: number): number {
    return this.#displayWidth ? (position / this.#displayWidth) * this.boundarySpan() + this.#minimum : 0;
  }

  setBounds(minimum: number, maximum: number): void {
    this.#minimum = minimum;
    this.#maximum = maximum;
  }

  /** In time order. Labels count from the last navigation before them. */
  setNavStartTimes(navigationStarts: readonly NavigationEvent[]): void {
    this.#navigationStarts = navigationStarts;
  }

  setDisplayWidth(width: number): void {
    this.#displayWidth = width;
  }

  reset(): void {
    this.setBounds(0, 100);
  }

  formatValue(time: number, precision?: number): string {
    const navigation = this.#navigationStarts?.findLast(({ts}) => ts / 1000 < time);
    const elapsed = time - (navigation ? navigation.ts / 1000 : this.#minimum);
    return this.usesLargerUnits
      ? axisMillisToString(elapsed, this.boundarySpan(), precision)
      : preciseMillisToString(elapsed, precision);
  }

  minimumBoundary(): number {
    return this.#minimum;
  }

  maximumBoundary(): number {
    return this.#maximum;
  }

  zeroTime(): number {
    return this.#minimum;
  }

  boundarySpan(): number {
    return this.#maximum - this.#minimum;
  }
}
