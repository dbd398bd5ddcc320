import {withResolvers} from '#core/platform/PromiseUtilities.ts';

export const Scheduling = Object.freeze({
  DEFAULT: 'Default',
  AS_SOON_AS_POSSIBLE: 'AsSoonAsPossible',
  DELAYED: 'Delayed',
} as const);
export type Scheduling = (typeof Scheduling)[keyof typeof Scheduling];

type Process = () => unknown;

/**
 * Runs work at most once in each interval, and always the latest work that was scheduled. After a pause it runs at
 * once. Only one process runs at a time.
 */
export class Throttler {
  readonly #timeout: number;
  #isRunning = false;
  #asSoonAsPossible = false;
  #process: Process | null = null;
  #lastCompletion = 0;
  #nextRun = withResolvers<void>();
  #timer: ReturnType<typeof setTimeout> | null = null;

  constructor(timeoutMs: number) {
    this.#timeout = timeoutMs;
  }

  /** The work that waits for its run. */
  get process(): Process | null {
    return this.#process;
  }

  /** Settles when the waiting work has run; null while none waits. */
  get processCompleted(): Promise<void> | null {
    return this.#process ? this.#nextRun.promise : null;
  }

  /** Settles after the run that included this work or its replacement, even if that run failed. */
  async schedule(process: Process, mode: Scheduling = 'Default'): Promise<void> {
    this.#process = process;
    const isBusy = this.#timer !== null || this.#isRunning;
    const isRested = performance.now() - this.#lastCompletion > this.#timeout;
    const atOnce = mode === 'AsSoonAsPossible' || (mode === 'Default' && !isBusy && isRested);
    const forceTimerUpdate = atOnce && !this.#asSoonAsPossible;
    this.#asSoonAsPossible ||= atOnce;
    this.#armTimer(forceTimerUpdate);
    await this.#nextRun.promise;
  }

  #armTimer(forceTimerUpdate: boolean): void {
    if (this.#isRunning || (this.#timer !== null && !forceTimerUpdate)) {
      return;
    }
    if (this.#timer !== null) {
      clearTimeout(this.#timer);
    }
    this.#timer = setTimeout(() => this.#onTimeout(), this.#asSoonAsPossible ? 0 : this.#timeout);
  }

  #onTimeout(): void {
    this.#timer = null;
    this.#asSoonAsPossible = false;
    this.#isRunning = true;
    const process = this.#process;
    const run = this.#nextRun;
    void Promise.resolve()
      .then(process)
      .catch(error => console.error(error))
      .then(() => {
        this.#lastCompletion = performance.now();
        this.#isRunning = false;
        if (this.#process) {
          this.#armTimer(false);
        }
        run.resolve();
      });
    this.#nextRun = withResolvers();
    this.#process = null;
  }
}
