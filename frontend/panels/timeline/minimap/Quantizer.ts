/** Cuts a run of intervals, each of which belongs to a group, into quanta of equal length. */
export class Quantizer {
  readonly #quantum: number;
  readonly #emit: (timeByGroup: readonly number[]) => void;
  #lastTime: number;
  #remainder: number;
  #counters: number[] = [];

  constructor(startTime: number, quantum: number, emit: (timeByGroup: readonly number[]) => void) {
    this.#lastTime = startTime;
    this.#quantum = quantum;
    this.#remainder = quantum;
    this.#emit = emit;
  }

  /** The time since the last call belongs to the group. A time that has passed already adds nothing. */
  appendInterval(time: number, group: number): void {
    let interval = Math.max(time - this.#lastTime, 0);
    this.#lastTime += interval;
    while (interval > this.#remainder) {
      this.#counters[group] = (this.#counters[group] ?? 0) + this.#remainder;
      this.#emit(this.#counters);
      interval -= this.#remainder;
      this.#counters = [];
      this.#remainder = this.#quantum;
    }
    this.#counters[group] = (this.#counters[group] ?? 0) + interval;
    this.#remainder -= interval;
  }
}
