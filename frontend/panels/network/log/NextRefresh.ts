/** This many changes can be processed within a few milliseconds. */
const MAX_HIDDEN_CHANGES = 1000;

/**
 * Combines many changes into one run in the next frame. A hidden page has no frames, and its timers may be delayed by
 * minutes. There it runs whenever enough changes have accumulated.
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
