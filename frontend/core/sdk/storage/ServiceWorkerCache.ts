/*
 * Describes one cache in a storage bucket and can ask the backend for a response stored in it. Its
 * data is fixed on construction, and the model serves only to reach the agent.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ServiceWorkerCacheModel} from './ServiceWorkerCacheModel.ts';
import {isSameBucket} from './StorageBucketsModel.ts';

export class ServiceWorkerCache {
  readonly #model: ServiceWorkerCacheModel;
  readonly storageBucket: Protocol.Storage.StorageBucket;
  readonly storageKey: string;
  readonly cacheName: string;
  readonly cacheId: string;

  constructor(
    model: ServiceWorkerCacheModel,
    storageBucket: Protocol.Storage.StorageBucket,
    cacheName: string,
    cacheId: string,
  ) {
    this.#model = model;
    this.storageBucket = storageBucket;
    this.storageKey = storageBucket.storageKey;
    this.cacheName = cacheName;
    this.cacheId = cacheId;
  }

  inBucket(storageBucket: Protocol.Storage.StorageBucket): boolean {
    return isSameBucket(this.storageBucket, storageBucket);
  }

  /**
   * Only the ids count, so two objects for the same cache are equal even if they were created
   * separately.
   */
  equals(cache: ServiceWorkerCache): boolean {
    return this.cacheId === cache.cacheId;
  }

  /**
   * The bucket's name isn't part of the text, so caches of the same name in two buckets of one key
   * read alike.
   */
  toString(): string {
    return this.storageKey + this.cacheName;
  }

  async requestCachedResponse(
    requestURL: string,
    requestHeaders: Protocol.CacheStorage.Header[],
  ): Promise<Protocol.CacheStorage.CachedResponse | null> {
    const reply = await this.#model.cacheAgent.invoke_requestCachedResponse({
      cacheId: this.cacheId,
      requestURL,
      requestHeaders,
    });
    // The error text is dropped; a caller sees only null.
    return reply.getError() ? null : reply.response;
  }
}
