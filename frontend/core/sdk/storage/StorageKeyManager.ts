import {SDKModel} from '#core/sdk/SDKModel.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  STORAGE_KEY_ADDED: 'StorageKeyAdded',
  STORAGE_KEY_REMOVED: 'StorageKeyRemoved',
  MAIN_STORAGE_KEY_CHANGED: 'MainStorageKeyChanged',
});

export interface EventTypes {
  StorageKeyAdded: string;
  StorageKeyRemoved: string;
  MainStorageKeyChanged: {mainStorageKey: string};
}

/** The storage keys of a target's frames. The resource tree keeps them up to date. */
export class StorageKeyManager extends SDKModel<EventTypes> {
  static readonly modelName = 'StorageKeyManager';

  #mainStorageKey = '';
  #storageKeys: ReadonlySet<string> = new Set();

  updateStorageKeys(storageKeys: ReadonlySet<string>): void {
    const old = this.#storageKeys;
    this.#storageKeys = storageKeys;
    for (const key of [...old].filter(value => !storageKeys.has(value))) {
      this.dispatchEventToListeners('StorageKeyRemoved', key);
    }
    for (const key of [...storageKeys].filter(value => !old.has(value))) {
      this.dispatchEventToListeners('StorageKeyAdded', key);
    }
  }

  storageKeys(): string[] {
    return [...this.#storageKeys];
  }

  mainStorageKey(): string {
    return this.#mainStorageKey;
  }

  setMainStorageKey(mainStorageKey: string): void {
    this.#mainStorageKey = mainStorageKey;
    this.dispatchEventToListeners('MainStorageKeyChanged', {mainStorageKey});
  }
}

/** The one-character tags of the optional parts of a storage key. */
export const StorageKeyComponent = Object.freeze({
  TOP_LEVEL_SITE: '0',
  /** Present only in opaque keys. */
  NONCE_HIGH: '1',
  /** Present if one of the parent frames is cross-site. */
  ANCESTOR_CHAIN_BIT: '3',
  /** Present only if the top-level site is opaque. */
  TOP_LEVEL_SITE_OPAQUE_NONCE_HIGH: '4',
});

/** Parses a key such as "https://a.example/^0https://b.example". */
export function parseStorageKey(storageKey: string): {origin: string; components: Map<string, string>} {
  const [origin, ...components] = storageKey.split('^');
  return {
    origin: origin.replace(/\/$/, ''),
    components: new Map(components.map(component => [component.charAt(0), component.slice(1)])),
  };
}
