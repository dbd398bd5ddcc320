/*
 * Keeps a sidebar category in step with the caches that the browser reports, with one child for
 * each cache. After initialize, models arrive through modelAdded, which takes over their present
 * caches and then listens for changes. Caches known at the start and those reported later pass
 * through the same two handlers, so the filter by bucket applies to both. Deleting or refreshing
 * only asks the model; the children change when its events come in. The owner has to call dispose
 * to end this.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ServiceWorkerCache} from '#core/sdk/storage/ServiceWorkerCache.ts';
import {type CacheEvent, ServiceWorkerCacheModel} from '#core/sdk/storage/ServiceWorkerCacheModel.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {succeeded} from '#panels/application/outcomes.ts';
import {SidebarCategoryTreeElement} from '#panels/application/sidebar/SidebarCategoryTreeElement.ts';
import type {SidebarHost} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import {ViewTreeElement} from '#panels/application/sidebar/ViewTreeElement.ts';

const UIStrings = {
  delete: 'Delete',
  cacheStorage: 'Cache storage',
  noCacheStorageDetected: 'No cache storage detected',
  description: 'On this page you can view and delete the responses that the site has cached.',
  refreshCaches: 'Refresh Caches',
} as const;
const str_ = i18n.registerUIStrings('panels/application/cache/CacheStorageListTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The sidebar item of one cache. Its title tells the bucket and the storage key only if asked to,
 * as they are needed where caches of several buckets are listed together. The filter drops a
 * missing bucket name: cache "v1" in bucket "drafts" with key K reads "v1 - drafts - K", and in an
 * unnamed bucket "v1 - K".
 */
export class CacheTreeElement extends ViewTreeElement {
  constructor(panel: SidebarHost, model: ServiceWorkerCacheModel, cache: ServiceWorkerCache, showPlace: boolean) {
    const place = showPlace ? [cache.storageBucket.name, cache.storageKey] : [];
    super(panel, {
      title: [cache.cacheName, ...place].filter(Boolean).join(' - '),
      icon: 'table',
      jslogContext: 'cache-storage-instance',
      itemURL: `cache://${cache.cacheId}`,
      panelName: 'service-worker-cache',
      // The dynamic import puts off loading the view's module until the view is asked for.
      loadView: async () => new (await import('./ServiceWorkerCacheView.ts')).ServiceWorkerCacheView(model, cache),
    });
    // The item is not removed here. It goes when the model reports CacheRemoved to the list.
    this.setMenuItem(i18nString(UIStrings.delete), 'delete', async () => succeeded(await model.deleteCache(cache)));
  }
}

/** The "Cache storage" category: all caches, or those of one bucket. */
export class CacheStorageListTreeElement
  extends SidebarCategoryTreeElement
  implements SDKModelObserver<ServiceWorkerCacheModel>
{
  readonly #bucket?: Protocol.Storage.StorageBucket;
  readonly #models = new Set<ServiceWorkerCacheModel>();
  /**
   * Keyed by the cache object itself, so the events for adding and removing a cache must carry the
   * same object.
   */
  readonly #elements = new Map<ServiceWorkerCache, CacheTreeElement>();

  constructor(panel: SidebarHost, bucket?: Protocol.Storage.StorageBucket) {
    super(panel, {
      name: i18nString(UIStrings.cacheStorage),
      key: 'cache-storage',
      emptyHeadline: i18nString(UIStrings.noCacheStorageDetected),
      description: i18nString(UIStrings.description),
      link: webDocumentation('API/CacheStorage'),
      icon: 'database',
    });
    this.#bucket = bucket;
    this.setMenuItem(i18nString(UIStrings.refreshCaches), 'refresh-caches', () => {
      for (const model of this.#models) {
        model.refreshCacheNames();
      }
    });
  }

  /** Follows the models until `dispose`. */
  initialize(): void {
    TargetManager.instance().observeModels(ServiceWorkerCacheModel, this, {scoped: true});
  }

  dispose(): void {
    TargetManager.instance().unobserveModels(ServiceWorkerCacheModel, this);
    // modelRemoved deletes from this set during the loop. A JavaScript Set allows that and still
    // visits the remaining models.
    for (const model of this.#models) {
      this.modelRemoved(model);
    }
  }

  modelAdded(model: ServiceWorkerCacheModel): void {
    this.#models.add(model);
    model.enable();
    // Nothing is awaited between this loop and the listeners below, so no later event can slip in
    // between and be missed or handled twice.
    for (const cache of model.caches()) {
      this.#add({data: {model, cache}});
    }
    model.addEventListener('CacheAdded', this.#add, this);
    model.addEventListener('CacheRemoved', this.#remove, this);
  }

  modelRemoved(model: ServiceWorkerCacheModel): void {
    this.#models.delete(model);
    for (const cache of model.caches()) {
      this.#remove({data: {model, cache}});
    }
    // Function and receiver must be the same pair as in modelAdded, or the listener would stay
    // registered.
    model.removeEventListener('CacheAdded', this.#add, this);
    model.removeEventListener('CacheRemoved', this.#remove, this);
  }

  #add({data: {model, cache}}: {data: CacheEvent}): void {
    // Without a bucket, the list takes every cache and has the items show their place.
    if (!this.#bucket || cache.inBucket(this.#bucket)) {
      const element = new CacheTreeElement(this.resourcesPanel, model, cache, !this.#bucket);
      this.#elements.set(cache, element);
      this.appendChild(element);
    }
  }

  #remove({data: {cache}}: {data: CacheEvent}): void {
    // A cache of another bucket has no element here, so its removal does nothing.
    this.#elements.get(cache)?.remove();
    this.#elements.delete(cache);
  }
}
