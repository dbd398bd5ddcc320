import {withResolvers} from '#core/platform/PromiseUtilities.ts';

const IDLE_TIMEOUT_MS = 100;
const SLICE_MS = 8;

/** Runs jobs in order while the page is idle. A job that throws is logged, and the others still run. */
export class IdleCallbackManager {
  readonly #queue: Array<() => void>;
  readonly #done = withResolvers<void>();

  constructor(jobs: Array<() => void>) {
    this.#queue = jobs;
    this.#continueWhenIdle();
  }

  /** Settles when every job has run, or the rest was discarded. */
  awaitDone(): Promise<void> {
    return this.#done.promise;
  }

  /** Runs jobs right now, until `isEnough` or the end. */
  runNow(isEnough = (): boolean => false): void {
    while (this.#queue.length && !isEnough()) {
      try {
        this.#queue.shift()!();
      } catch (error) {
        console.error(error);
      }
    }
    if (!this.#queue.length) {
      this.#done.resolve();
    }
  }

  discard(): void {
    this.#queue.length = 0;
    this.#done.resolve();
  }

  #continueWhenIdle(): void {
    requestIdleCallback(
      () => {
        const end = performance.now() + SLICE_MS;
        this.runNow(() => performance.now() > end);
        if (this.#queue.length) {
          this.#continueWhenIdle();
        }
      },
      {timeout: IDLE_TIMEOUT_MS},
    );
  }
}
