import {Console} from '#core/common/events/Console.ts';

/** Keeps a storage's entries when the page closes. */
export interface SettingsBackingStore {
  register(key: string): void;
  set(key: string, text: string): void;
  get(key: string): Promise<string | undefined>;
  /** Like `get`, but undefined too if the store can't answer at once. */
  getAtOnce?(key: string): string | undefined;
  remove(key: string): void;
  clear(): void;
}

/** Stores nothing: all entries are in the storage's own dictionary. */
export const NOOP_STORAGE: Readonly<SettingsBackingStore> = Object.freeze({
  register: () => {},
  set: () => {},
  get: () => Promise.resolve(undefined),
  remove: () => {},
  clear: () => {},
});

const LARGEST_SETTINGS_SHOWN = 10;

/** Settings' texts by name. The dictionary may be the page's local storage itself, or be shared by two storages. */
export class SettingsStorage {
  readonly object: Record<string, string>;
  readonly backingStore: SettingsBackingStore;
  readonly storagePrefix: string;

  constructor(
    object: Record<string, string> | Storage,
    backingStore: SettingsBackingStore = NOOP_STORAGE,
    storagePrefix = '',
  ) {
    this.object = object as Record<string, string>;
    this.backingStore = backingStore;
    this.storagePrefix = storagePrefix;
  }

  register(name: string): void {
    this.backingStore.register(this.storagePrefix + name);
  }

  set(name: string, text: string): void {
    const key = this.storagePrefix + name;
    this.object[key] = text;
    this.backingStore.set(key, text);
  }

  has(name: string): boolean {
    return Object.hasOwn(this.object, this.storagePrefix + name);
  }

  get(name: string): string | undefined {
    return this.has(name) ? this.object[this.storagePrefix + name] : undefined;
  }

  /**
   * Reads an entry again, because another window may have written it. It is never written back: the other window may have
   * stored a newer one by then.
   */
  async forceGet(name: string): Promise<string | undefined> {
    if (this.backingStore.get === NOOP_STORAGE.get) {
      return this.get(name);
    }
    const key = this.storagePrefix + name;
    const text = await this.backingStore.get(key);
    if (!text) {
      delete this.object[key];
      return undefined;
    }
    if (text !== this.get(name)) {
      this.object[key] = text;
    }
    return text;
  }

  /** Like `forceGet`, if the backing store answers at once. Otherwise the entry as this window knows it. */
  latest(name: string): string | undefined {
    return this.backingStore.getAtOnce?.(this.storagePrefix + name) ?? this.get(name);
  }

  remove(name: string): void {
    const key = this.storagePrefix + name;
    delete this.object[key];
    this.backingStore.remove(key);
  }

  removeAll(): void {
    // The dictionary may be the page's local storage, so it is emptied rather than replaced.
    for (const key of this.keys()) {
      delete this.object[key];
    }
    this.backingStore.clear();
  }

  /** The keys as stored, with the prefix. */
  keys(): string[] {
    return Object.keys(this.object);
  }

  /** Lists the largest settings on the message console. */
  dumpSizes(): void {
    Console.instance().log('Ten largest settings: ');
    const sizes = this.keys().map(key => ({key, size: this.object[key].length}));
    sizes.sort((a, b) => b.size - a.size);
    for (const {key, size} of sizes.slice(0, LARGEST_SETTINGS_SHOWN)) {
      Console.instance().log(`Setting: '${key}', size: ${size}`);
    }
  }
}
