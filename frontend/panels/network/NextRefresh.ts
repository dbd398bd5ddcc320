/** So many changes take a few milliseconds to catch up on. */
const MAX_HIDDEN_CHANGES = 1000;

/**
 * Runs once for many changes, with the next frame. A hidden page has no frames, and its timers may be held back for
 * minutes: there it runs whenever enough has come together.
 */
export class NextRefresh {
  readonly #refresh: () => void;
  #frame = 0;
  #changes = 0;

  constructor(refresh: () => void) {
    this.#refresh = refresh;
  }

  get isScheduled(): boolean {
    return this.#frame !== 0;
  }

  schedule(): void {
    this.#frame ||= requestAnimationFrame(() => this.#run());
    if (++this.#changes % MAX_HIDDEN_CHANGES === 0 && document.hidden) {
      queueMicrotask(() => this.isScheduled && this.#run());
    }
  }

  cancel(): void {
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    this.#changes = 0;
  }

  #run(): void {
    this.cancel();
    this.#refresh();
  }
}
