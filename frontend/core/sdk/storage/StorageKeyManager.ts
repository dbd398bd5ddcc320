import {SDKModel} from '#core/sdk/SDKModel.ts';

/** @public */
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

/** The keys under which a target's frames store their data, as the resource tree reports them. */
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

/** The one-character tags of what a storage key holds beside its origin. */
export const StorageKeyComponent = Object.freeze({
  TOP_LEVEL_SITE: '0',
  /** There only for opaque keys. */
  NONCE_HIGH: '1',
  /** There when a cross-site frame lies above. */
  ANCESTOR_CHAIN_BIT: '3',
  /** There only when the top-level site is opaque. */
  TOP_LEVEL_SITE_OPAQUE_NONCE_HIGH: '4',
});

/** Takes a key such as "https://a.example/^0https://b.example" apart. */
export function parseStorageKey(storageKey: string): {origin: string; components: Map<string, string>} {
  const [origin, ...components] = storageKey.split('^');
  return {
    origin: origin.replace(/\/$/, ''),
    components: new Map(components.map(component => [component.charAt(0), component.slice(1)])),
  };
}
