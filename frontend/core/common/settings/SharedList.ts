import {Mutex} from '#core/common/async/Mutex.ts';
import type {Setting} from './Settings.ts';

/** A list setting that other windows write too. Each edit is applied to what is stored by then, so none gets lost. */
export class SharedList<T> {
  readonly setting: Setting<T[]>;
  readonly #mutex = new Mutex();

  constructor(setting: Setting<T[]>) {
    this.setting = setting;
  }

  /** The entries as this window knows them. */
  get(): T[] {
    return this.setting.get();
  }

  /** The entries after all edits that have been requested so far, also in other windows. */
  latest(): Promise<T[]> {
    return this.#mutex.run(() => this.#read());
  }

  async #read(): Promise<T[]> {
    return this.setting.isAheadOfStorage ? this.get() : this.setting.forceGet();
  }

  change<Result>(edit: (entries: T[]) => Result): Promise<Result> {
    return this.#mutex.run(async () => {
      const entries = [...(await this.#read())];
      const result = edit(entries);
      this.setting.set(entries);
      return result;
    });
  }
}
