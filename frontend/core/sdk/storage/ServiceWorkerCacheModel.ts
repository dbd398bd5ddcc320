/*
 * Keeps the list of caches in a target's storage buckets, and passes requests to read or delete
 * them on to the backend. Events of the bucket model start and stop the tracking of storage keys
 * and cause the cache names of a bucket to be loaded. Each answer is compared with the caches
 * already known, which yields the events for added and removed ones. When the browser reports a
 * changed list, the bucket is noted and its names are loaded again by a throttled task.
 */
import {type Scheduling, Throttler} from '#core/common/async/Throttler.ts';
import {Console} from '#core/common/events/Console.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {CacheStorageApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {StorageBucketsModel} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {ServiceWorkerCache} from './ServiceWorkerCache.ts';

const UIStrings = {
  errorDeletingEntry: '`ServiceWorkerCacheAgent` error deleting cache entry {PH1} in cache: {PH2}',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/storage/ServiceWorkerCacheModel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Bucket = Protocol.Storage.StorageBucket;

export interface CacheEvent {
  model: ServiceWorkerCacheModel;
  cache: ServiceWorkerCache;
}

export interface EventTypes {
  CacheAdded: CacheEvent;
  CacheRemoved: CacheEvent;
  CacheStorageContentUpdated: {storageBucket: Bucket; cacheName: string};
}

/** Called once. If the request fails, there are no entries, and the error is passed. */
export type EntriesCallback = (entries: Protocol.CacheStorage.DataEntry[], returnCount: number, error?: string) => void;

/** The caches in a target's storage buckets. Sends no commands until it is enabled. */
export class ServiceWorkerCacheModel extends SDKModel<EventTypes> {
  static readonly modelName = 'ServiceWorkerCacheModel';

  readonly cacheAgent: CacheStorageApi;
  readonly #buckets: StorageBucketsModel;
  readonly #caches = new Map<string, ServiceWorkerCache>();
  /**
   * Keys for which tracking was requested. Buckets can share a key, so the first one adds it and
   * the last one takes it out.
   */
  readonly #trackedStorageKeys = new Set<string>();
  /**
   * Buckets with a changed list that wait for the next throttled run. As they are stored by id,
   * several reports for one bucket lead to one request.
   */
  readonly #staleBuckets = new Map<string, Bucket>();
  readonly #throttler = new Throttler(2000);
  #scheduling: Scheduling = 'Default';
  #listeners: EventDescriptor[] = [];

  constructor(target: Target) {
    super(target);
    // Reports can arrive from here on, even before enable(). Those for a bucket that the bucket
    // model doesn't know are ignored.
    target.registerStorageDispatcher(this);
    this.cacheAgent = target.cacheStorageAgent();
    this.#buckets = target.model(StorageBucketsModel) as StorageBucketsModel;
  }

  enable(): void {
    // The listeners also serve as the mark that the model is enabled, so a second call does
    // nothing.
    if (this.#listeners.length) {
      return;
    }
    this.#listeners = [
      this.#buckets.addEventListener('BucketAdded', ({data}) => this.#addBucket(data.bucketInfo.bucket)),
      this.#buckets.addEventListener('BucketRemoved', ({data}) => this.#removeBucket(data.bucketInfo.bucket)),
    ];
    // Buckets that were reported before the listeners existed won't be announced again, so they
    // are added here.
    for (const {bucket} of this.#buckets.getBuckets()) {
      this.#addBucket(bucket);
    }
  }

  override dispose(): void {
    // Listeners of this model still get a CacheRemoved event for each cache.
    this.#removeCaches(() => true);
    removeEventListeners(this.#listeners);
  }

  caches(): ServiceWorkerCache[] {
    return [...this.#caches.values()];
  }

  /** Forgets the caches of a storage key and requests the current ones. */
  clearForStorageKey(storageKey: string): void {
    // Loading skips ids that are already known, so the caches have to go first if they are to be
    // created and announced anew.
    this.#removeCaches(cache => cache.storageKey === storageKey);
    for (const {bucket} of this.#buckets.getBucketsForStorageKey(storageKey)) {
      void this.#loadCacheNames(bucket);
    }
  }

  refreshCacheNames(): void {
    this.#removeCaches(() => true);
    for (const {bucket} of this.#buckets.getBuckets()) {
      void this.#loadCacheNames(bucket);
    }
  }

  /** Returns an error message if the browser refuses. */
  async deleteCache(cache: ServiceWorkerCache): Promise<string | undefined> {
    const error = (await this.cacheAgent.invoke_deleteCache({cacheId: cache.cacheId})).getError();
    if (error) {
      console.error(`ServiceWorkerCacheAgent error deleting cache ${cache}: ${error}`);
    } else {
      // The list is updated without waiting for the browser's report. If one follows, the cache is
      // already gone and isn't announced a second time.
      this.#removeCaches(other => other.equals(cache));
    }
    return error;
  }

  /** Returns whether the entry was deleted. A refusal is reported on the console. */
  async deleteCacheEntry(cache: ServiceWorkerCache, request: string): Promise<boolean> {
    const error = (await this.cacheAgent.invoke_deleteEntry({cacheId: cache.cacheId, request})).getError();
    if (error) {
      Console.instance().error(i18nString(UIStrings.errorDeletingEntry, {PH1: String(cache), PH2: error}));
    }
    return !error;
  }

  /**
   * Requests one page of entries. With a page size of 50, a skip count of 100 asks for the third
   * page.
   */
  loadCacheData(
    cache: ServiceWorkerCache,
    skipCount: number,
    pageSize: number,
    pathFilter: string,
    callback: EntriesCallback,
  ): void {
    void this.#requestEntries({cacheId: cache.cacheId, skipCount, pageSize, pathFilter}, callback);
  }

  /**
   * Sends neither a skip count nor a page size, so the request sets no limit.
   */
  loadAllCacheData(cache: ServiceWorkerCache, pathFilter: string, callback: EntriesCallback): void {
    void this.#requestEntries({cacheId: cache.cacheId, pathFilter}, callback);
  }

  setThrottlerSchedulesAsSoonAsPossibleForTest(): void {
    this.#scheduling = 'AsSoonAsPossible';
  }

  cacheStorageListUpdated({bucketId}: Protocol.Storage.CacheStorageListUpdatedEvent): void {
    const bucket = this.#buckets.getBucketById(bucketId)?.bucket;
    if (!bucket) {
      return;
    }
    this.#staleBuckets.set(bucketId, bucket);
    void this.#throttler.schedule(async () => {
      // Copied and cleared before the first wait. A report that arrives while names are being
      // loaded is therefore kept for the next run and not wiped out with the old ones.
      const stale = [...this.#staleBuckets.values()];
      this.#staleBuckets.clear();
      await Promise.all(stale.map(bucket => this.#loadCacheNames(bucket)));
    }, this.#scheduling);
  }

  /**
   * Passed on at once, without the throttler. The cache itself isn't looked up, so the event may
   * name one that isn't in the list yet.
   */
  cacheStorageContentUpdated({bucketId, cacheName}: Protocol.Storage.CacheStorageContentUpdatedEvent): void {
    const storageBucket = this.#buckets.getBucketById(bucketId)?.bucket;
    if (storageBucket) {
      this.dispatchEventToListeners('CacheStorageContentUpdated', {storageBucket, cacheName});
    }
  }

  async #requestEntries(
    request: Protocol.CacheStorage.RequestEntriesRequest,
    callback: EntriesCallback,
  ): Promise<void> {
    const reply = await this.cacheAgent.invoke_requestEntries(request);
    const error = reply.getError();
    if (error) {
      console.error(`ServiceWorkerCacheAgent error while requesting entries: ${error}`);
      callback([], 0, error);
    } else {
      callback(reply.cacheDataEntries, reply.returnCount);
    }
  }

  #addBucket(bucket: Bucket): void {
    const {storageKey} = bucket;
    if (!this.#trackedStorageKeys.has(storageKey)) {
      // Noted before any answer arrives, so a second bucket of the same key doesn't send the
      // command again.
      this.#trackedStorageKeys.add(storageKey);
      void this.target().storageAgent().invoke_trackCacheStorageForStorageKey({storageKey});
    }
    // Requested after tracking has started, so that no new cache is missed.
    void this.#loadCacheNames(bucket);
  }

  /**
   * The bucket model has already forgotten the bucket when this runs, so the lookup finds only
   * those that remain. With two buckets for a key, the first removal finds one left and keeps the
   * tracking; the second finds none and ends it.
   */
  #removeBucket(bucket: Bucket): void {
    this.#removeCaches(cache => cache.inBucket(bucket));
    const {storageKey} = bucket;
    // Other buckets of the key may have no caches yet, but may get some later.
    if (!this.#buckets.getBucketsForStorageKey(storageKey).size && this.#trackedStorageKeys.delete(storageKey)) {
      void this.target().storageAgent().invoke_untrackCacheStorageForStorageKey({storageKey});
    }
  }

  /**
   * Compares key and name, since a bucket in this form carries no id. One that was deleted and
   * created again under the same name counts as known.
   */
  #isKnown({storageKey, name}: Bucket): boolean {
    return this.#buckets.getBucketByName(storageKey, name) !== null;
  }

  async #loadCacheNames(storageBucket: Bucket): Promise<void> {
    if (!this.#isKnown(storageBucket)) {
      return;
    }
    const reply = await this.cacheAgent.invoke_requestCacheNames({storageBucket});
    // The bucket may have gone while the request was under way. Its caches were removed at that
    // time, and if they were added now, no later bucket event would remove them. After an error
    // the list stays as it was.
    if (reply.getError() || !this.#isKnown(storageBucket)) {
      return;
    }
    const present = new Set<string>();
    for (const payload of reply.caches) {
      // A payload without a bucket is assigned to the default bucket of its key, and skipped if
      // that one isn't known.
      const bucket = payload.storageBucket ?? this.#buckets.getDefaultBucketForStorageKey(payload.storageKey)?.bucket;
      if (!bucket) {
        continue;
      }
      // Known caches are noted as well, because those of this bucket that are missing here are
      // removed at the end.
      present.add(payload.cacheId);
      if (!this.#caches.has(payload.cacheId)) {
        const cache = new ServiceWorkerCache(this, bucket, payload.cacheName, payload.cacheId);
        this.#caches.set(cache.cacheId, cache);
        this.dispatchEventToListeners('CacheAdded', {model: this, cache});
      }
    }
    // Limited to the requested bucket, as the answer says nothing about others. If 1 and 2 were
    // known and the answer holds 2 and 3, then 3 has been added above and 1 is removed here.
    this.#removeCaches(cache => cache.inBucket(storageBucket) && !present.has(cache.cacheId));
  }

  #removeCaches(isGone: (cache: ServiceWorkerCache) => boolean): void {
    // caches() returns a copy, so deleting from the map doesn't disturb the loop. The cache is
    // deleted before its event, so listeners no longer find it in the list.
    for (const cache of this.caches().filter(isGone)) {
      this.#caches.delete(cache.cacheId);
      this.dispatchEventToListeners('CacheRemoved', {model: this, cache});
    }
  }
}
