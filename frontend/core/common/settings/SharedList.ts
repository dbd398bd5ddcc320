import {Mutex} from '#core/common/async/Mutex.ts';
import type {Setting} from './Settings.ts';

/** A list setting that other windows write too. Each edit is applied to what is stored by then, so none gets lost. */
export class SharedList<T> {
  readonly setting: Setting<T[]>;
  readonly #mutex = new Mutex();
  /** The last write failed because the storage was full, so the newest entries are only in memory. */
  #isAheadOfStorage = false;

  constructor(setting: Setting<T[]>) {
    this.setting = setting;
  }

  /** The entries as this window knows them. */
  get(): T[] {
    return this.setting.get();
  }

  /** The entries after all edits that have been requested so far. */
  latest(): Promise<T[]> {
    return this.#mutex.run(async () => this.get());
  }

  change<Result>(edit: (entries: T[]) => Result): Promise<Result> {
    return this.#mutex.run(async () => {
      const {setting} = this;
      const entries = [...(this.#isAheadOfStorage ? setting.get() : await setting.forceGet())];
      const result = edit(entries);
      setting.set(entries);
      this.#isAheadOfStorage = setting.storage.get(setting.name) !== JSON.stringify(entries);
      return result;
    });
  }
}
