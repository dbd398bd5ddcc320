import {StepError} from '../models/replayErrors.ts';

const RETRY_DELAY = 30;

/** What to tell the user when the time is up. */
export type Reason = () => string | StepError;

function errorOf(reason: Reason): StepError {
  const result = reason();
  return typeof result === 'string' ? new StepError(result) : result;
}

/** The time that a step may take. Everything it waits for also ends when the replay is aborted. */
export class TimeLimit {
  readonly milliseconds: number;
  readonly #signal: AbortSignal;
  readonly #start = performance.now();

  constructor(milliseconds: number, signal = new AbortController().signal) {
    this.milliseconds = milliseconds;
    this.#signal = signal;
  }

  elapsed(): number {
    return performance.now() - this.#start;
  }

  remaining(): number {
    return Math.max(0, this.milliseconds - this.elapsed());
  }

  /** Rejects with the reason when the promise takes too long. */
  race<T>(promise: Promise<T>, reason: Reason): Promise<T> {
    this.#signal.throwIfAborted();
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => settle(() => reject(errorOf(reason))), this.remaining());
      const onAbort = () => settle(() => reject(this.#signal.reason));
      const settle = (action: () => void) => {
        clearTimeout(timer);
        this.#signal.removeEventListener('abort', onAbort);
        action();
      };
      this.#signal.addEventListener('abort', onAbort);
      promise.then(
        value => settle(() => resolve(value)),
        error => settle(() => reject(error)),
      );
    });
  }

  /**
   * Repeats the attempt until it returns something. Pages load, navigate and redraw while a step runs, so a command
   * that failed may work a moment later.
   */
  async persist<T>(attempt: () => Promise<T | null | undefined>, reason: Reason): Promise<T> {
    for (;;) {
      try {
        const result = await this.race(attempt(), reason);
        if (result !== null && result !== undefined) {
          return result;
        }
      } catch (error) {
        if (error instanceof StepError || this.#signal.aborted) {
          throw error;
        }
      }
      await this.race(new Promise(resolve => setTimeout(resolve, RETRY_DELAY)), reason);
    }
  }
}
