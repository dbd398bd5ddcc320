import {withResolvers} from '#core/platform/PromiseUtilities.ts';

/** Lets one holder in at a time, in the order of their requests. */
export class Mutex {
  #last: Promise<void> = Promise.resolve();

  /** Resolves to a function that lets the next holder in. Calling that function twice does no harm. */
  async acquire(): Promise<() => void> {
    const {promise, resolve} = withResolvers<void>();
    const previous = this.#last;
    this.#last = promise;
    await previous;
    return resolve;
  }

  /** Runs the action under the mutex and passes on its result or its failure. */
  async run<T>(action: () => Promise<T> | T): Promise<T> {
    const release = await this.acquire();
    try {
      return await action();
    } finally {
      release();
    }
  }
}
