/** In milliseconds. Reports may be late by minutes, for example after a pause of the connection. */
const CHANGE = 600_000;
/** The latest time that a date can have. With nonsense beyond it, the correction would never be right again. */
const MAX_DATE = 8.64e15;

/**
 * Notices when an app's clock is set to another time, as developers do to test dates. Otherwise new requests would be
 * listed among old ones, and those that were running would seem to take hours.
 */
export class AppClock {
  /** The difference between the workbench's clock and the app's, at the last message. */
  #difference?: number;
  #correction = 0;

  /** What to add to a message's timestamp to get a time that never jumps. Call it once per message, in order. */
  correctionFor(timestamp: unknown): number {
    if (typeof timestamp === 'number' && Math.abs(timestamp) <= MAX_DATE) {
      const difference = performance.now() - timestamp;
      const change = difference - (this.#difference ?? difference);
      if (Math.abs(change) > CHANGE) {
        this.#correction += change;
      }
      this.#difference = difference;
    }
    return this.#correction;
  }
}
