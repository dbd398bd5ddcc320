/*
 * Keeps a shared storage object for each origin of a target and relays the browser's access
 * events. Enabling turns on tracking, then fills the map from the origins already known and keeps
 * it current through the origin manager's events. An access that changes the storage of an origin
 * not yet in the map adds it too. The objects hold no entries; each read or change is a new
 * request to the browser. The map is updated before a change to it is announced, so listeners can
 * read `storages()` at once.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {SecurityOriginManager} from '#core/sdk/storage/SecurityOriginManager.ts';
import type {Target} from '#core/sdk/target/Target.ts';

export type SharedStorageAccess = Protocol.Storage.SharedStorageAccessedEvent;

/** The shared storage of one origin. Methods that change it return the browser's error, if any. */
export class SharedStorageForOrigin extends ObjectWrapper<{SharedStorageChanged: SharedStorageAccess}> {
  readonly model: SharedStorageModel;
  readonly securityOrigin: string;

  constructor(model: SharedStorageModel, securityOrigin: string) {
    super();
    this.model = model;
    this.securityOrigin = securityOrigin;
  }

  get #agent() {
    return this.model.target().storageAgent();
  }

  async getMetadata(): Promise<Protocol.Storage.SharedStorageMetadata | null> {
    return (await this.#agent.invoke_getSharedStorageMetadata({ownerOrigin: this.securityOrigin})).metadata ?? null;
  }

  /**
   * Null means that the reply had no entries field; the empty array of an empty storage is passed
   * on as it is.
   */
  async getEntries(): Promise<Protocol.Storage.SharedStorageEntry[] | null> {
    return (await this.#agent.invoke_getSharedStorageEntries({ownerOrigin: this.securityOrigin})).entries ?? null;
  }

  async setEntry(key: string, value: string, ignoreIfPresent: boolean): Promise<string | undefined> {
    return (
      await this.#agent.invoke_setSharedStorageEntry({ownerOrigin: this.securityOrigin, key, value, ignoreIfPresent})
    ).getError();
  }

  async deleteEntry(key: string): Promise<string | undefined> {
    return (await this.#agent.invoke_deleteSharedStorageEntry({ownerOrigin: this.securityOrigin, key})).getError();
  }

  async clear(): Promise<string | undefined> {
    return (await this.#agent.invoke_clearSharedStorageEntries({ownerOrigin: this.securityOrigin})).getError();
  }

  async resetBudget(): Promise<string | undefined> {
    return (await this.#agent.invoke_resetSharedStorageBudget({ownerOrigin: this.securityOrigin})).getError();
  }
}

export interface EventTypes {
  SharedStorageAdded: SharedStorageForOrigin;
  SharedStorageRemoved: SharedStorageForOrigin;
  SharedStorageAccess: SharedStorageAccess;
}

/** A shared storage for each origin of a target. A browser without the feature gets none. */
export class SharedStorageModel extends SDKModel<EventTypes> {
  static readonly modelName = 'SharedStorageModel';

  readonly #storages = new Map<string, SharedStorageForOrigin>();
  /** Null while the model is disabled. */
  #listeners: EventDescriptor[] | null = null;

  constructor(target: Target) {
    super(target);
    // The model is its own dispatcher, which is why `sharedStorageAccessed` is a public method
    // under the protocol's event name.
    target.registerStorageDispatcher(this);
  }

  async enable(): Promise<void> {
    if (this.#listeners) {
      return;
    }
    // Stored before the first await, so a second call returns early. The array also identifies
    // this run for the check after the reply.
    const listeners: EventDescriptor[] = [];
    this.#listeners = listeners;
    const reply = await this.target().storageAgent().invoke_setSharedStorageTracking({enable: true});
    const origins = this.target().model(SecurityOriginManager);
    // `disable` may have run during the await, and `enable` again after it. The field then holds
    // null or another array, and this run must not add listeners that a later `disable` wouldn't
    // find. After an error the array stays empty and no origin is added.
    if (this.#listeners !== listeners || reply.getError() || !origins) {
      return;
    }
    listeners.push(
      origins.addEventListener('SecurityOriginAdded', ({data}) => this.#add(data)),
      origins.addEventListener('SecurityOriginRemoved', ({data}) => this.#remove(data)),
    );
    for (const origin of origins.securityOrigins()) {
      this.#add(origin);
    }
  }

  disable(): void {
    if (this.#listeners) {
      removeEventListeners(this.#listeners);
      this.#listeners = null;
      void this.target().storageAgent().invoke_setSharedStorageTracking({enable: false});
      // `#remove` deletes from the map during this loop. A Map iterator allows that and still
      // visits the remaining keys.
      for (const origin of this.#storages.keys()) {
        this.#remove(origin);
      }
    }
  }

  override dispose(): void {
    this.disable();
  }

  storages(): SharedStorageForOrigin[] {
    return [...this.#storages.values()];
  }

  storageForOrigin(origin: string): SharedStorageForOrigin | null {
    return this.#storages.get(origin) ?? null;
  }

  isChangeEvent({method}: SharedStorageAccess): boolean {
    // Other methods don't count as changes: 'append' gives true, 'get' gives false. They are still
    // passed on as accesses.
    return ['set', 'append', 'delete', 'clear'].includes(method);
  }

  sharedStorageAccessed(event: SharedStorageAccess): void {
    if (this.isChangeEvent(event)) {
      // Only a storage that is already known hears of the change. A new origin has no object yet,
      // so its first change shows up as `SharedStorageAdded` instead.
      this.storageForOrigin(event.ownerOrigin)?.dispatchEventToListeners('SharedStorageChanged', event);
      this.#add(event.ownerOrigin);
    }
    this.dispatchEventToListeners('SharedStorageAccess', event);
  }

  #add(origin: string): void {
    const url = ParsedURL.fromString(origin);
    // Skips text that doesn't parse as a URL, the three listed schemes and origins already in the
    // map. Repeated calls for one origin are therefore harmless and announce it once.
    if (url && !['data', 'about', 'javascript'].includes(url.scheme) && !this.#storages.has(origin)) {
      const storage = new SharedStorageForOrigin(this, origin);
      this.#storages.set(origin, storage);
      this.dispatchEventToListeners('SharedStorageAdded', storage);
    }
  }

  #remove(origin: string): void {
    const storage = this.#storages.get(origin);
    if (storage) {
      this.#storages.delete(origin);
      this.dispatchEventToListeners('SharedStorageRemoved', storage);
    }
  }
}
