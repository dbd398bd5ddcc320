/*
 * Mirrors the storage buckets that the browser reports for a target's storage keys. Keys that come
 * and go in the key manager switch the browser's tracking on and off. Its reports fill a map by
 * bucket id, and events tell listeners what was added, changed or removed. Lookups read only this
 * map, so they know no more than what has been reported so far.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {StorageKeyManager} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

export type BucketInfo = Protocol.Storage.StorageBucketInfo;

export interface BucketEvent {
  model: StorageBucketsModel;
  bucketInfo: BucketInfo;
}

export interface EventTypes {
  BucketAdded: BucketEvent;
  BucketRemoved: BucketEvent;
  BucketChanged: BucketEvent;
}

/**
 * Two buckets without a name are the same if their keys match, which is how the default bucket is
 * found.
 */
export function isSameBucket(a: Protocol.Storage.StorageBucket, b: Protocol.Storage.StorageBucket): boolean {
  return a.storageKey === b.storageKey && a.name === b.name;
}

/** The buckets for all storage keys of a target. Sends no commands until it is enabled. */
export class StorageBucketsModel extends SDKModel<EventTypes> {
  static readonly modelName = 'StorageBucketsModel';

  readonly #bucketsById = new Map<string, BucketInfo>();
  /**
   * Decides which reports are accepted: those for a key that isn't in here are dropped.
   */
  readonly #trackedStorageKeys = new Set<string>();
  #enabled = false;

  constructor(target: Target) {
    super(target);
    target.registerStorageDispatcher(this);
  }

  enable(): void {
    if (this.#enabled) {
      return;
    }
    this.#enabled = true;
    const keys = this.target().model(StorageKeyManager);
    keys?.addEventListener('StorageKeyAdded', ({data}) => this.#addStorageKey(data));
    keys?.addEventListener('StorageKeyRemoved', ({data}) => this.#removeStorageKey(data));
    // Keys that were known before the listeners existed are added here. None may come in twice,
    // since adding a tracked key throws.
    for (const key of keys?.storageKeys() ?? []) {
      this.#addStorageKey(key);
    }
  }

  /**
   * Returns a new set each time, so a caller can loop over it while buckets are being removed.
   */
  getBuckets(): Set<BucketInfo> {
    return new Set(this.#bucketsById.values());
  }

  getBucketsForStorageKey(storageKey: string): Set<BucketInfo> {
    return new Set([...this.#bucketsById.values()].filter(({bucket}) => bucket.storageKey === storageKey));
  }

  getDefaultBucketForStorageKey(storageKey: string): BucketInfo | null {
    return this.getBucketByName(storageKey);
  }

  getBucketById(bucketId: string): BucketInfo | null {
    return this.#bucketsById.get(bucketId) ?? null;
  }

  /** Without a name, returns the default bucket. */
  getBucketByName(storageKey: string, bucketName?: string): BucketInfo | null {
    // An empty name is treated like a missing one.
    const wanted = {storageKey, name: bucketName || undefined};
    return [...this.#bucketsById.values()].find(({bucket}) => isSameBucket(bucket, wanted)) ?? null;
  }

  /** Returns an error message if the browser refuses. The removal is announced when the browser reports it. */
  async deleteBucket(bucket: Protocol.Storage.StorageBucket): Promise<string | undefined> {
    return (await this.target().storageAgent().invoke_deleteStorageBucket({bucket})).getError();
  }

  storageBucketCreatedOrUpdated({bucketInfo}: Protocol.Storage.StorageBucketCreatedOrUpdatedEvent): void {
    // The report was sent before tracking of its key stopped. If the bucket were added, nothing would ever remove it.
    if (!this.#trackedStorageKeys.has(bucketInfo.bucket.storageKey)) {
      return;
    }
    const old = this.#bucketsById.get(bucketInfo.id);
    // Stored before the event goes out. The cache model looks the bucket up in its listener and
    // would load no names if it weren't found.
    this.#bucketsById.set(bucketInfo.id, bucketInfo);
    // Besides key and name, a difference in one of these fields counts as a change. A report that
    // repeats them all replaces the stored object without an event.
    const fields = ['expiration', 'quota', 'persistent', 'durability'] as const;
    if (!old) {
      this.dispatchEventToListeners('BucketAdded', {model: this, bucketInfo});
    } else if (!isSameBucket(old.bucket, bucketInfo.bucket) || fields.some(field => old[field] !== bucketInfo[field])) {
      this.dispatchEventToListeners('BucketChanged', {model: this, bucketInfo});
    }
  }

  storageBucketDeleted({bucketId}: Protocol.Storage.StorageBucketDeletedEvent): void {
    // The id may be unknown, for instance if the bucket already went together with its storage
    // key.
    const bucketInfo = this.#bucketsById.get(bucketId);
    if (bucketInfo) {
      this.#remove(bucketInfo);
    }
  }

  #remove(bucketInfo: BucketInfo): void {
    // Deleted before the event, because the cache model's listener checks whether the key has
    // other buckets left.
    this.#bucketsById.delete(bucketInfo.id);
    this.dispatchEventToListeners('BucketRemoved', {model: this, bucketInfo});
  }

  #addStorageKey(storageKey: string): void {
    if (this.#trackedStorageKeys.has(storageKey)) {
      throw new Error("Can't call addStorageKey for a storage key if it has already been added.");
    }
    this.#trackedStorageKeys.add(storageKey);
    void this.target().storageAgent().invoke_setStorageBucketTracking({storageKey, enable: true});
  }

  #removeStorageKey(storageKey: string): void {
    // The key goes first, so a late report can't bring back a bucket that is removed below.
    if (!this.#trackedStorageKeys.delete(storageKey)) {
      throw new Error("Can't call removeStorageKey for a storage key if it hasn't already been added.");
    }
    // The buckets are removed and announced here, without waiting for the browser to report them
    // as deleted.
    for (const bucketInfo of this.getBucketsForStorageKey(storageKey)) {
      this.#remove(bucketInfo);
    }
    void this.target().storageAgent().invoke_setStorageBucketTracking({storageKey, enable: false});
  }
}
