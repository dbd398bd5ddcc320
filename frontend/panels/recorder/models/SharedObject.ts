/*
 * Counts the users of an object and runs creating, counting and disposing under one mutex, so that
 * whoever asks during a disposal waits and gets a new object.
 */
import {Mutex} from '#core/common/async/Mutex.ts';

export type Release = () => Promise<void>;

/** An object that is created for its first user and disposed of when the last one releases it. */
export class SharedObject<T> {
  readonly #mutex = new Mutex();
  readonly #create: () => Promise<T>;
  readonly #dispose: (resource: T) => Promise<void>;
  #users = 0;
  #resource: T | undefined;

  constructor(create: () => Promise<T>, dispose: (resource: T) => Promise<void>) {
    this.#create = create;
    this.#dispose = dispose;
  }

  /** If the release function fails, it can be called again. */
  acquire(): Promise<[T, Release]> {
    return this.#mutex.run(async () => {
      if (!this.#users) {
        this.#resource = await this.#create();
      }
      // Comes after creation, so that a failed one leaves no user and the next call tries again.
      this.#users++;
      return [this.#resource as T, this.#makeRelease()];
    });
  }

  #makeRelease(): Release {
    let isReleased = false;
    return async () => {
      if (isReleased) {
        throw new Error('Attempted to release object multiple times.');
      }
      // Set before the wait, so that a second call in the meantime is refused.
      isReleased = true;
      try {
        await this.#mutex.run(() => this.#letGo());
      } catch (error) {
        isReleased = false;
        throw error;
      }
    };
  }

  async #letGo(): Promise<void> {
    if (this.#users === 1) {
      await this.#dispose(this.#resource as T);
      this.#resource = undefined;
    }
    // Not reached when disposing fails: the count stays at 1 and the object is kept for the next
    // try.
    this.#users--;
  }

  async run<R>(action: (resource: T) => Promise<R>): Promise<R> {
    const [resource, release] = await this.acquire();
    try {
      return await action(resource);
    } finally {
      await release();
    }
  }
}
