// The units say what a number means to the reader; the compiler takes them all for numbers.

export type Micro = number;
export const Micro = (value: number): Micro => value;

export type Milli = number;
export const Milli = (value: number): Milli => value;

export type Seconds = number;
export const Seconds = (value: number): Seconds => value;

/** `range` is always `max - min`. */
export interface TraceWindow<Unit extends number = Micro> {
  min: Unit;
  max: Unit;
  range: Unit;
}

export type TraceWindowMicro = TraceWindow<Micro>;
export type TraceWindowMilli = TraceWindow<Milli>;
