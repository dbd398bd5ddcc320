/*
 * Shows named storage buckets as sidebar entries under one category, with a bucket's databases and
 * caches below its entry and a metadata report as its content. Bucket models drive it: when a
 * model is added, the buckets it already has and its later events pass through the same handlers.
 * An entry is identified by its model together with its bucket, so a repeated announcement updates
 * the report instead of adding a second entry. A new entry is first appended to the category and
 * then initialized.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {
  type BucketEvent,
  type BucketInfo,
  isSameBucket,
  type StorageBucketsModel,
} from '#core/sdk/storage/StorageBucketsModel.ts';
import {parseStorageKey} from '#core/sdk/storage/StorageKeyManager.ts';
import type {SDKModelObserver} from '#core/sdk/target/TargetManager.ts';
import {CacheStorageListTreeElement} from '#panels/application/cache/CacheStorageListTreeElement.ts';
import {StorageMetadataView} from '#panels/application/components/StorageMetadataView.ts';
import {asWidget} from '#panels/application/components/TemplateElement.ts';
import {IndexedDBTreeElement} from '#panels/application/indexed_db/IndexedDBTreeElement.ts';
import {SidebarCategoryTreeElement} from '#panels/application/sidebar/SidebarCategoryTreeElement.ts';
import type {SidebarHost} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';

const UIStrings = {
  storageBuckets: 'Storage buckets',
  noStorageBucketsDetected: 'No storage buckets detected',
  description: 'On this page you can view and delete storage buckets, and their associated `Storage APIs`.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/storage/StorageBucketsTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A named bucket, with its own databases and caches. */
export class StorageBucketsTreeElement extends SidebarCategoryTreeElement {
  readonly model: StorageBucketsModel;
  readonly bucket: Protocol.Storage.StorageBucket;
  readonly #report = new StorageMetadataView();
  /**
   * Made in the constructor, but attached to the tree only by `initialize` and disposed of by
   * `remove`.
   */
  readonly #lists: Array<IndexedDBTreeElement | CacheStorageListTreeElement>;
  #view?: Widget;

  constructor(panel: SidebarHost, model: StorageBucketsModel, bucketInfo: BucketInfo) {
    const {bucket} = bucketInfo;
    super(panel, {
      name: `${bucket.name} - ${parseStorageKey(bucket.storageKey).origin}`,
      key: 'storage-bucket',
      icon: 'database',
    });
    this.model = model;
    this.bucket = bucket;
    this.#lists = [new IndexedDBTreeElement(panel, bucket), new CacheStorageListTreeElement(panel, bucket)];
    this.#report.enableStorageBucketControls(model);
    this.bucketInfo = bucketInfo;
  }

  override get itemURL(): string {
    return `storage-buckets-group://${this.bucket.name}/${this.bucket.storageKey}`;
  }

  /**
   * Replaces only what the report shows. `bucket`, the entry's name and `itemURL` stay as
   * constructed, so `#find` compares with the same bucket after a change.
   */
  set bucketInfo(bucketInfo: BucketInfo) {
    this.#report.setStorageBucket(bucketInfo);
  }

  initialize(): void {
    for (const list of this.#lists) {
      this.appendChild(list);
      list.initialize();
    }
  }

  /**
   * Ends the element for good: its lists are disposed of, and `#add` builds a new element if the
   * bucket comes back.
   */
  override remove(): void {
    super.remove();
    for (const list of this.#lists) {
      list.dispose();
    }
  }

  protected override showContent(): void {
    // The widget around the report is made on the first showing and then reused. The report itself
    // exists from the start, so bucket changes reach it even before it is shown.
    this.#view ??= asWidget(this.#report);
    this.showView(this.#view);
  }
}

/** The "Storage buckets" category. It enables the bucket models, on which databases and caches depend too. */
export class StorageBucketsTreeParentElement
  extends SidebarCategoryTreeElement
  implements SDKModelObserver<StorageBucketsModel>
{
  constructor(panel: SidebarHost) {
    super(panel, {
      name: i18nString(UIStrings.storageBuckets),
      key: 'storage-buckets',
      emptyHeadline: i18nString(UIStrings.noStorageBucketsDetected),
      description: i18nString(UIStrings.description),
      link: 'https://wicg.github.io/storage-buckets/explainer',
      icon: 'database',
    });
  }

  override get itemURL(): string {
    return 'storage-buckets-group://';
  }

  modelAdded(model: StorageBucketsModel): void {
    model.enable();
    // Buckets that the model already knows are wrapped as events, so they take the same path as
    // later ones.
    for (const bucketInfo of model.getBuckets()) {
      this.#add({data: {model, bucketInfo}});
    }
    model.addEventListener('BucketAdded', this.#add, this);
    model.addEventListener('BucketChanged', this.#add, this);
    model.addEventListener('BucketRemoved', this.#remove, this);
  }

  /**
   * Undoes `modelAdded`. Listeners are matched by function and `this`, so both must be the ones
   * that were passed when adding.
   */
  modelRemoved(model: StorageBucketsModel): void {
    for (const bucketInfo of model.getBuckets()) {
      this.#remove({data: {model, bucketInfo}});
    }
    model.removeEventListener('BucketAdded', this.#add, this);
    model.removeEventListener('BucketChanged', this.#add, this);
    model.removeEventListener('BucketRemoved', this.#remove, this);
  }

  /**
   * Compares the model too, because two models may report buckets that count as the same. The cast
   * holds as long as only `#add` appends children here.
   */
  #find({model, bucketInfo}: BucketEvent): StorageBucketsTreeElement | undefined {
    return (this.children() as StorageBucketsTreeElement[]).find(
      element => element.model === model && isSameBucket(element.bucket, bucketInfo.bucket),
    );
  }

  /**
   * Serves added and changed buckets alike. An unknown bucket without a name gets no entry, and
   * its later removal finds nothing and does nothing.
   */
  #add({data}: {data: BucketEvent}): void {
    const known = this.#find(data);
    if (known) {
      known.bucketInfo = data.bucketInfo;
    } else if (data.bucketInfo.bucket.name) {
      const element = new StorageBucketsTreeElement(this.resourcesPanel, data.model, data.bucketInfo);
      this.appendChild(element);
      element.initialize();
    }
  }

  #remove({data}: {data: BucketEvent}): void {
    this.#find(data)?.remove();
  }
}
