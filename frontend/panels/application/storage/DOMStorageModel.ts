/*
 * Mirrors a target's local and session storages as objects, two for each storage key. The model
 * creates and drops them as the key manager reports keys, and passes the browser's storage events
 * to the object they concern. Entries aren't cached: reads and changes go to the browser through
 * the agent of the model's target. `enable` has to run before storages appear or events arrive.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {StorageKeyManager} from '#core/sdk/storage/StorageKeyManager.ts';

const UIStrings = {
  notStored: '“{PH1}” was not stored. The storage may be full.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/storage/DOMStorageModel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface DOMStorageEvents {
  DOMStorageItemsCleared: undefined;
  DOMStorageItemRemoved: {key: string};
  DOMStorageItemAdded: {key: string; value: string};
  DOMStorageItemUpdated: {key: string; oldValue: string; value: string};
}

/** The local or session storage of one storage key. Methods that change it return the browser's error, if any. */
export class DOMStorage extends ObjectWrapper<DOMStorageEvents> {
  readonly model: DOMStorageModel;
  readonly storageKey: string;
  readonly isLocalStorage: boolean;

  constructor(model: DOMStorageModel, storageKey: string, isLocalStorage: boolean) {
    super();
    this.model = model;
    this.storageKey = storageKey;
    this.isLocalStorage = isLocalStorage;
  }

  get id(): Protocol.DOMStorage.StorageId {
    return {storageKey: this.storageKey, isLocalStorage: this.isLocalStorage};
  }

  get #agent() {
    return this.model.target().domstorageAgent();
  }

  /** Pairs of key and value; null after a failure. */
  async getItems(): Promise<string[][] | null> {
    return (await this.#agent.invoke_getDOMStorageItems({storageId: this.id})).entries ?? null;
  }

  /**
   * Reads all entries to find one. Undefined means either that the key is absent or that the read
   * failed.
   */
  async #valueOf(key: string): Promise<string | undefined> {
    return (await this.getItems())?.find(([storedKey]) => storedKey === key)?.[1];
  }

  async setItem(key: string, value: string): Promise<string | undefined> {
    // Requested ahead of the write, to know the old value, but awaited only if the stored value
    // turns out to differ from the new one.
    const before = this.#valueOf(key);
    const error = (await this.#agent.invoke_setDOMStorageItem({storageId: this.id, key, value})).getError();
    if (error) {
      return error;
    }
    // A browser without room for the entry keeps what it has and reports no error. Any other value is one that the page
    // has written since.
    const stored = await this.#valueOf(key);
    // Say 'a' was stored and 'b' is written. Finding 'b' is a success. Finding 'a' again means
    // that the write had no effect, so the message is returned. Finding 'c' counts as a success,
    // too. For a new key without room, both reads give undefined, which also differs from the
    // value and leads to the message.
    return stored !== value && stored === (await before) ? i18nString(UIStrings.notStored, {PH1: key}) : undefined;
  }

  async removeItem(key: string): Promise<string | undefined> {
    return (await this.#agent.invoke_removeDOMStorageItem({storageId: this.id, key})).getError();
  }

  async clear(): Promise<string | undefined> {
    return (await this.#agent.invoke_clear({storageId: this.id})).getError();
  }
}

/**
 * Picks the two fields in a fixed order, so an id from the browser gives the same string as
 * `DOMStorage.id`, whatever the order of its properties. The flag keeps the two storages of a key
 * apart: key 'k' gives `{"storageKey":"k","isLocalStorage":true}` for the local one.
 */
const mapKey = ({storageKey, isLocalStorage}: Protocol.DOMStorage.StorageId) =>
  JSON.stringify({storageKey, isLocalStorage});

export class DOMStorageModel extends SDKModel<{DOMStorageAdded: DOMStorage; DOMStorageRemoved: DOMStorage}> {
  static readonly modelName = 'DOMStorageModel';

  readonly #storages = new Map<string, DOMStorage>();
  #enabled = false;

  enable(): void {
    if (this.#enabled) {
      return;
    }
    this.#enabled = true;
    // Looks the object up at the time of the event, since `clearForStorageKey` replaces the
    // objects. An event for an unknown id is dropped by the `?.` in the handlers.
    const storage = (id: Protocol.DOMStorage.StorageId) => this.#storages.get(mapKey(id));
    this.target().registerDOMStorageDispatcher({
      domStorageItemsCleared: ({storageId}) => storage(storageId)?.dispatchEventToListeners('DOMStorageItemsCleared'),
      domStorageItemRemoved: ({storageId, key}) =>
        storage(storageId)?.dispatchEventToListeners('DOMStorageItemRemoved', {key}),
      domStorageItemAdded: ({storageId, key, newValue}) =>
        storage(storageId)?.dispatchEventToListeners('DOMStorageItemAdded', {key, value: newValue}),
      domStorageItemUpdated: ({storageId, key, oldValue, newValue}) =>
        storage(storageId)?.dispatchEventToListeners('DOMStorageItemUpdated', {key, oldValue, value: newValue}),
    });
    const keys = this.target().model(StorageKeyManager);
    keys?.addEventListener('StorageKeyAdded', ({data}) => this.#addStorageKey(data));
    keys?.addEventListener('StorageKeyRemoved', ({data}) => this.#removeStorageKey(data));
    for (const key of keys?.storageKeys() ?? []) {
      this.#addStorageKey(key);
    }
    // Comes last, so that the dispatcher and the storages of known keys are in place before the
    // browser is asked to send events.
    void this.target().domstorageAgent().invoke_enable();
  }

  storages(): DOMStorage[] {
    return [...this.#storages.values()];
  }

  /**
   * Clears both storages of a key and announces them again, so that listeners reload them. Returns the first error, if
   * any.
   */
  async clearForStorageKey(storageKey: string): Promise<string | undefined> {
    // `map` sends both commands at once, before the storages are announced again. A listener that
    // reloads thus sends its request after them. A key without storages leads to no commands, no
    // events and undefined.
    const replies = this.#storagesOf(storageKey).map(storage => storage.clear());
    if (replies.length) {
      this.#removeStorageKey(storageKey);
      this.#addStorageKey(storageKey);
    }
    return (await Promise.all(replies)).find(Boolean);
  }

  #storagesOf(storageKey: string): DOMStorage[] {
    return this.storages().filter(storage => storage.storageKey === storageKey);
  }

  #addStorageKey(storageKey: string): void {
    for (const isLocal of [true, false]) {
      const storage = new DOMStorage(this, storageKey, isLocal);
      // Entered before the announcement, so a listener already finds the storage through
      // `storages()`.
      this.#storages.set(mapKey(storage.id), storage);
      this.dispatchEventToListeners('DOMStorageAdded', storage);
    }
  }

  #removeStorageKey(storageKey: string): void {
    // Loops over a filtered copy, so deleting from the map doesn't disturb it. Whoever keeps the
    // removed object gets no further browser events through it, because the map no longer leads
    // there.
    for (const storage of this.#storagesOf(storageKey)) {
      this.#storages.delete(mapKey(storage.id));
      this.dispatchEventToListeners('DOMStorageRemoved', storage);
    }
  }
}
