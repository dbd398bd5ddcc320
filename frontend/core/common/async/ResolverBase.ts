import {type Deferred, withResolvers} from '#core/platform/PromiseUtilities.ts';

type Id = string | number;

/**
 * Finds objects by id, including objects that don't exist yet. Subclasses listen for new objects only while somebody
 * waits.
 */
export abstract class ResolverBase<I extends Id, T> {
  readonly #pending = new Map<I, Deferred<T>>();

  protected abstract getForId(id: I): T | null;
  /** Called for every new wait, so it must not register a second listener. */
  protected abstract startListening(): void;
  protected abstract stopListening(): void;

  async waitFor(id: I): Promise<T> {
    return this.getForId(id) ?? (await this.getOrCreatePromise(id));
  }

  /** The object if it is there; otherwise null now, and the callback gets it when it comes. */
  tryGet(id: I, callback: (object: T) => void): T | null {
    const object = this.getForId(id);
    if (object) {
      return object;
    }
    // This caller doesn't need to know that the object never came.
    this.getOrCreatePromise(id).then(callback, () => {});
    return null;
  }

  /** Fails all waits. */
  clear(): void {
    this.stopListening();
    for (const [id, {reject}] of this.#pending) {
      reject(new Error(`Object with ${id} never resolved.`));
    }
    this.#pending.clear();
  }

  getOrCreatePromise(id: I): Promise<T> {
    let entry = this.#pending.get(id);
    if (!entry) {
      entry = withResolvers();
      this.#pending.set(id, entry);
      this.startListening();
    }
    return entry.promise;
  }

  onResolve(id: I, object: T): void {
    const entry = this.#pending.get(id);
    this.#pending.delete(id);
    if (!this.#pending.size) {
      this.stopListening();
    }
    entry?.resolve(object);
  }
}
