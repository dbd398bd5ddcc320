/** In milliseconds. Reports may be late by minutes, for example after a pause of the connection. */
const CHANGE = 600_000;
/** In milliseconds. The threads of an app may report in another order than that of their times. */
const DISORDER = 250;
/** In milliseconds. A clock that is right again so soon was never wrong. */
const SOON = 60_000;
/** The latest time that a date can have. With nonsense beyond it, the correction would never be right again. */
const MAX_DATE = 8.64e15;

/**
 * Notices when an app's clock is set to another time, by developers who test dates or by the device itself. Otherwise new
 * requests would be listed among old ones, and those that were running would seem to take hours.
 */
export class AppClock {
  /** The difference between the workbench's clock and the app's, at the last message. */
  #difference?: number;
  /** The smallest difference and the latest time since the clock was last set. */
  #leastDifference = Number.POSITIVE_INFINITY;
  #latest = Number.NEGATIVE_INFINITY;
  #correction = 0;
  /** The part of the correction that is for small steps back, and when the last one was noticed. */
  #setBack = 0;
  #setBackAt = 0;
  /** Whether the app reports what happened a while ago between reports of the present. */
  #reportsThePast = false;

  /** What the app's clock showed at a time since the program's start. Both are in milliseconds. */
  at(time: number): number {
    return time - (this.#difference ?? Number.NaN);
  }

  /** Whether the clock seems to have been set back by some seconds. It may also be a report of the past. */
  seemsSetBack(timestamp: unknown): timestamp is number {
    return (
      typeof timestamp === 'number' &&
      !this.#reportsThePast &&
      this.#latest - timestamp > DISORDER &&
      Math.abs(performance.now() - timestamp - (this.#difference ?? 0)) <= CHANGE
    );
  }

  /** Tells the time of the message that came next, after `waited` milliseconds. No clock runs faster than that. */
  compareWithNext(timestamp: number, next: unknown, waited: number): void {
    const ahead = typeof next === 'number' ? next - timestamp - waited : 0;
    this.#reportsThePast ||= ahead > DISORDER && ahead <= CHANGE;
  }

  /** What to add to a message's timestamp to get a time that never jumps. Call it once per message, in order. */
  correctionFor(timestamp: unknown): number {
    if (typeof timestamp !== 'number' || Math.abs(timestamp) > MAX_DATE) {
      return this.#correction;
    }
    const now = performance.now();
    const difference = now - timestamp;
    const change = difference - (this.#difference ?? difference);
    const stepBack = this.#latest - timestamp;
    const stepForward = this.#leastDifference - difference;
    this.#difference = difference;
    if (Math.abs(change) > CHANGE) {
      this.#correction += change;
      this.#setBack = 0;
    } else if (stepBack > DISORDER && !this.#reportsThePast) {
      const step = Math.max(stepBack, change);
      this.#correction += step;
      this.#setBack += step;
      this.#setBackAt = now;
    } else if (stepForward > DISORDER && this.#setBack > 0) {
      const step = Math.min(stepForward, this.#setBack);
      this.#correction -= step;
      this.#setBack -= step;
      this.#reportsThePast ||= now - this.#setBackAt < SOON;
    } else {
      this.#latest = Math.max(this.#latest, timestamp);
      this.#leastDifference = Math.min(this.#leastDifference, difference);
      return this.#correction;
    }
    this.#latest = timestamp;
    this.#leastDifference = difference;
    return this.#correction;
  }
}
