/*
 * Renders a report about one storage key: its origin, its top-level site, why it counts as
 * third-party or opaque and, if known, the bucket's properties. The setters store their input in
 * private fields and schedule a rendering, and `template` reads only those fields. Until a storage
 * key is set, nothing is rendered. Handing over a buckets model adds the bucket's name to the
 * title and a delete button below the bucket's rows.
 */
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {type BucketInfo, StorageBucketsModel} from '#core/sdk/storage/StorageBucketsModel.ts';
import {parseStorageKey, StorageKeyComponent} from '#core/sdk/storage/StorageKeyManager.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {succeeded} from '#panels/application/outcomes.ts';
import {ConfirmDialog} from '#ui/legacy/overlays/ConfirmDialog.ts';
import {nothing} from '#ui/lit/lit.ts';
import {TemplateElement} from './TemplateElement.ts';
import {button, divider, ellipsis, localTime, report, row, section, yesOrNo} from './templates.ts';

const UIStrings = {
  defaultBucket: 'Default bucket',
  loading: 'Loading…',
  siteIsOpaque: 'Yes, because the top-level site is opaque',
  thirdPartyAncestor: 'Yes, because the ancestry chain contains a third-party origin',
  keyIsOpaque: 'Yes, because the storage key is opaque',
  outsideOfSite: 'Yes, because the origin is outside of the top-level site',
  origin: 'Origin',
  topLevelSite: 'Top-level site',
  opaque: '(opaque)',
  isThirdParty: 'Is third-party',
  isOpaque: 'Is opaque',
  bucketName: 'Bucket name',
  isPersistent: 'Is persistent',
  durability: 'Durability',
  quota: 'Quota',
  noOwnQuota: 'None of its own',
  expiration: 'Expiration',
  none: 'None',
  deleteBucket: 'Delete bucket',
  bucketWillBeRemoved: 'The selected storage bucket and contained data will be removed.',
  confirmDeletion: 'Delete the "{PH1}" bucket?',
} as const;
const str_ = i18n.registerUIStrings('panels/application/components/StorageMetadataView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Tells which partition, and which bucket, the data of a storage page belongs to. */
export class StorageMetadataView extends TemplateElement {
  #storageKey: ReturnType<typeof parseStorageKey> | null = null;
  #bucketInfo: BucketInfo | null = null;
  #bucketsModel: StorageBucketsModel | null = null;

  setStorageKey(storageKey: string): void {
    // `#bucketInfo` is left as it is. The two bucket setters assign it first and then come here,
    // so key and bucket are both in place when the scheduled drawing runs.
    this.#storageKey = parseStorageKey(storageKey);
    void this.render();
  }

  setStorageBucket(bucketInfo: BucketInfo): void {
    this.#bucketInfo = bucketInfo;
    this.setStorageKey(bucketInfo.bucket.storageKey);
  }

  /** Shows the bucket if the target knows it, else its storage key. */
  setBucketOf(target: Target, {storageKey, name}: Protocol.Storage.StorageBucket): void {
    // A target without a buckets model and a bucket the model doesn't know both end in null, which
    // also clears the bucket of an earlier call.
    this.#bucketInfo = target.model(StorageBucketsModel)?.getBucketByName(storageKey, name) ?? null;
    this.setStorageKey(storageKey);
  }

  enableStorageBucketControls(model: StorageBucketsModel): void {
    this.#bucketsModel = model;
    void this.render();
  }

  getTitle(): string | undefined {
    // With a model, origin X and a bucket named `inbox` give "inbox - X", and a missing or unnamed
    // bucket gives "Default bucket - X". Without a model the title is the origin alone.
    const origin = this.#storageKey?.origin;
    return origin && this.#bucketsModel
      ? `${this.#bucketInfo?.bucket.name || i18nString(UIStrings.defaultBucket)} - ${origin}`
      : origin;
  }

  protected override template(): unknown {
    return this.#storageKey
      ? report(this.getTitle() ?? i18nString(UIStrings.loading), this.renderReportContent())
      : nothing;
  }

  protected renderReportContent(): unknown {
    if (!this.#storageKey) {
      return nothing;
    }
    const {origin, components} = this.#storageKey;
    const site = components.get(StorageKeyComponent.TOP_LEVEL_SITE);
    const isOpaque = components.get(StorageKeyComponent.NONCE_HIGH);
    const isSiteOpaque = components.get(StorageKeyComponent.TOP_LEVEL_SITE_OPAQUE_NONCE_HIGH);
    const siteIsOpaque = i18nString(UIStrings.siteIsOpaque);
    // The first reason that applies wins, so a key that has both a nonce and a differing site is
    // reported as opaque. If none applies, the value is falsy and the row is left out instead of
    // saying "No".
    const thirdPartyReason =
      (components.get(StorageKeyComponent.ANCESTOR_CHAIN_BIT) && i18nString(UIStrings.thirdPartyAncestor)) ||
      (isOpaque && i18nString(UIStrings.keyIsOpaque)) ||
      (isSiteOpaque && siteIsOpaque) ||
      (site && site !== origin && i18nString(UIStrings.outsideOfSite));
    return [
      row(i18nString(UIStrings.origin), ellipsis(origin)),
      site || isSiteOpaque ? row(i18nString(UIStrings.topLevelSite), site || i18nString(UIStrings.opaque)) : nothing,
      thirdPartyReason ? row(i18nString(UIStrings.isThirdParty), thirdPartyReason) : nothing,
      isOpaque || isSiteOpaque ? row(i18nString(UIStrings.isOpaque), isOpaque ? yesOrNo(true) : siteIsOpaque) : nothing,
      this.#bucketInfo ? this.#renderBucket(this.#bucketInfo) : nothing,
    ];
  }

  #renderBucket({bucket, persistent, durability, quota, expiration}: BucketInfo): unknown {
    // Quota and expiration are tested for truthiness, so a 0 appears as "None of its own" or
    // "None", not as zero bytes or the start of the epoch.
    return [
      row(i18nString(UIStrings.bucketName), bucket.name || 'default'),
      row(i18nString(UIStrings.isPersistent), yesOrNo(persistent)),
      row(i18nString(UIStrings.durability), durability),
      row(i18nString(UIStrings.quota), quota ? bytesToString(quota) : i18nString(UIStrings.noOwnQuota)),
      row(i18nString(UIStrings.expiration), expiration ? localTime(expiration) : i18nString(UIStrings.none)),
      this.#bucketsModel
        ? [
            divider,
            section(button(i18nString(UIStrings.deleteBucket), () => this.#deleteBucket(bucket), 'delete-bucket')),
          ]
        : nothing,
    ];
  }

  async #deleteBucket(bucket: Protocol.Storage.StorageBucket): Promise<void> {
    // The bucket comes in as an argument, not from `#bucketInfo`, so showing another bucket while
    // the dialog is open doesn't change which one is deleted.
    const isConfirmed = await ConfirmDialog.show(
      i18nString(UIStrings.bucketWillBeRemoved),
      i18nString(UIStrings.confirmDeletion, {PH1: bucket.name ?? ''}),
      this,
      {jslogContext: 'delete-bucket-confirmation'},
    );
    if (isConfirmed) {
      succeeded(await this.#bucketsModel?.deleteBucket(bucket));
    }
  }
}

// Must run before an instance is created, since the constructor of an unregistered element throws.
customElements.define('rorezuvu-storage-metadata-view', StorageMetadataView);
