/** A time axis: where a time stands, and how it is written. */
export interface Calculator {
  /** In pixels. */
  computePosition(time: number): number;
  formatValue(value: number, precision?: number): string;
  minimumBoundary(): number;
  maximumBoundary(): number;
  /** The time from which dividers are counted. */
  zeroTime(): number;
  boundarySpan(): number;
}
