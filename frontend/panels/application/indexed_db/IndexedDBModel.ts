/*
 * Keeps the list of databases for each storage bucket of a target and passes reads and changes on
 * to the browser. `enable` files the known buckets and follows later ones; filing a bucket loads
 * its names, and `#setDatabases` turns the difference from the previous names into events. Storage
 * events trigger further loads or are passed on to listeners. Since buckets can go while a command
 * is pending, replies are checked against `#buckets` before they are used. Details of a database
 * aren't stored here but sent out with `DatabaseLoaded`.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {isSameBucket, StorageBucketsModel} from '#core/sdk/storage/StorageBucketsModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {deleteInPage} from './deleteInPage.ts';
import {databaseFromPayload, IDBDatabaseId, type IDBDatabaseInfo, type IDBDataEntry} from './IDBDatabaseInfo.ts';
import type {KeyRange} from './keys.ts';
import {isExactKey, keyRangeFromIDBKeyRange} from './keys.ts';

type Bucket = Protocol.Storage.StorageBucket;

export interface DatabaseEvent {
  model: IndexedDBModel;
  databaseId: IDBDatabaseId;
}

export interface EventTypes {
  DatabaseAdded: DatabaseEvent;
  DatabaseRemoved: DatabaseEvent;
  /** `entriesUpdated` is set when a refresh was asked for, so that open views reload. */
  DatabaseLoaded: {model: IndexedDBModel; database: IDBDatabaseInfo; entriesUpdated: boolean};
  DatabaseNamesRefreshed: undefined;
  IndexedDBContentUpdated: DatabaseEvent & {objectStoreName: string};
}

export interface DataRequest {
  objectStoreName: string;
  /** Without one, the store itself is read. */
  indexName?: string;
  keyRange: KeyRange | null;
  skipCount: number;
  pageSize: number;
}

/**
 * A bucket with its known databases. The object itself also serves as a token: a bucket that was
 * removed and added again gets a new one, so a names reply meant for the old one is ignored.
 */
interface FiledBucket {
  bucket: Bucket;
  databases: IDBDatabaseId[];
}

/** The databases of a target's buckets. Methods that change them return the browser's error, if any. */
export class IndexedDBModel extends SDKModel<EventTypes> {
  static readonly modelName = 'IndexedDBModel';

  /**
   * Field initializers run right after `super(target)`, so `target()` can already be used here.
   */
  readonly #agent = this.target().indexedDBAgent();
  readonly #bucketsModel = this.target().model(StorageBucketsModel);
  readonly #buckets = new Set<FiledBucket>();
  /**
   * A set, so that several updates of a bucket before the throttled task runs lead to one load.
   */
  readonly #staleBuckets = new Set<FiledBucket>();
  readonly #throttler = new Throttler(1000);
  #enabled = false;

  constructor(target: Target) {
    super(target);
    // Has storage events delivered to `indexedDBListUpdated` and `indexedDBContentUpdated`.
    target.registerStorageDispatcher(this);
  }

  /**
   * A second call does nothing; it would otherwise add the listeners twice. Buckets that exist
   * already are filed by the loop, later ones by the listener.
   */
  enable(): void {
    if (this.#enabled) {
      return;
    }
    this.#enabled = true;
    void this.#agent.invoke_enable();
    this.#bucketsModel?.addEventListener('BucketAdded', ({data}) => this.#addBucket(data.bucketInfo.bucket));
    this.#bucketsModel?.addEventListener('BucketRemoved', ({data}) =>
      this.#removeBucket(this.#filed(data.bucketInfo.bucket)),
    );
    for (const {bucket} of this.#bucketsModel?.getBuckets() ?? []) {
      this.#addBucket(bucket);
    }
  }

  databases(): IDBDatabaseId[] {
    return [...this.#buckets].flatMap(({databases}) => databases);
  }

  /** Forgets the databases of a key and asks which are left. */
  clearForStorageKey(storageKey: string): void {
    // Collected first, because removing changes `#buckets`. All are removed before any is added
    // again, so with two buckets of one key, tracking stops once and starts once.
    const filed = this.#filedForKey(storageKey);
    for (const each of filed) {
      this.#removeBucket(each);
    }
    for (const {bucket} of filed) {
      this.#addBucket(bucket);
    }
  }

  async refreshDatabaseNames(): Promise<void> {
    // Works on a copy, as buckets may come and go during the waits. One that has gone by its turn
    // is skipped by `#loadDatabaseNames`.
    for (const filed of [...this.#buckets]) {
      await this.#loadDatabaseNames(filed);
    }
    this.dispatchEventToListeners('DatabaseNamesRefreshed');
  }

  refreshDatabase(databaseId: IDBDatabaseId): void {
    void this.#loadDatabase(databaseId, true);
  }

  async deleteDatabase(databaseId: IDBDatabaseId): Promise<string | undefined> {
    const reply = await this.#agent.invoke_deleteDatabase(addressOf(databaseId));
    // Done after a failure too. Listeners have heard of the removal by the time the promise
    // resolves.
    await this.#loadDatabaseNames(this.#filed(databaseId.storageBucket));
    return reply.getError();
  }

  async clearObjectStore(databaseId: IDBDatabaseId, objectStoreName: string): Promise<string | undefined> {
    return (await this.#agent.invoke_clearObjectStore({...addressOf(databaseId), objectStoreName})).getError();
  }

  /** Throws for a range without two exact bounds: the browser would take it as open and delete far more. */
  async deleteEntries(
    databaseId: IDBDatabaseId,
    objectStoreName: string,
    range: KeyRange,
  ): Promise<string | undefined> {
    // Checked before anything is sent. As the method is async, callers get a rejected promise.
    if (!isExactKey(range.lower) || !isExactKey(range.upper)) {
      throw new Error('A range to delete needs two exact bounds');
    }
    const keyRange = keyRangeFromIDBKeyRange(range);
    return (
      await this.#agent.invoke_deleteObjectStoreEntries({...addressOf(databaseId), objectStoreName, keyRange})
    ).getError();
  }

  /** Deletes the one entry with this primary key, whatever its type. */
  deleteEntry(databaseId: IDBDatabaseId, objectStoreName: string, key: RemoteObject): Promise<string | undefined> {
    // An exact key such as 5 becomes a range from 5 to 5. Other keys can't be sent as bounds, so
    // `deleteInPage` gets the remote object itself.
    return isExactKey(key.value)
      ? this.deleteEntries(databaseId, objectStoreName, {lower: key.value, upper: key.value})
      : deleteInPage(this.target(), databaseId, objectStoreName, key);
  }

  /** One page of entries; null after a failure or when the bucket has gone. */
  async requestData(
    databaseId: IDBDatabaseId,
    {keyRange, ...rest}: DataRequest,
  ): Promise<{entries: IDBDataEntry[]; hasMore: boolean} | null> {
    const request = {
      ...addressOf(databaseId),
      ...rest,
      keyRange: keyRange ? keyRangeFromIDBKeyRange(keyRange) : undefined,
    };
    let reply = await this.#agent.invoke_requestData(request);
    // Older browsers require an empty index name for the store itself; newer ones look for an index of that name.
    if (request.indexName === undefined && reply.getError()?.includes('Invalid parameters')) {
      reply = await this.#agent.invoke_requestData({...request, indexName: ''});
    }
    const runtimeModel = this.target().model(RuntimeModel);
    // The bucket is looked up after the reply, as it may have gone meanwhile. The error check
    // comes last, so failures for such a bucket aren't logged.
    if (!runtimeModel || !this.#filed(databaseId.storageBucket) || hasFailed(reply)) {
      return null;
    }
    const entries = reply.objectStoreDataEntries.map(({key, primaryKey, value}) => ({
      key: runtimeModel.createRemoteObject(key),
      primaryKey: runtimeModel.createRemoteObject(primaryKey),
      value: runtimeModel.createRemoteObject(value),
    }));
    return {entries, hasMore: reply.hasMore};
  }

  async getMetadata(
    databaseId: IDBDatabaseId,
    objectStoreName: string,
  ): Promise<{entriesCount: number; keyGeneratorValue: number} | null> {
    const reply = await this.#agent.invoke_getMetadata({...addressOf(databaseId), objectStoreName});
    return hasFailed(reply) ? null : reply;
  }

  indexedDBListUpdated({bucketId}: Protocol.Storage.IndexedDBListUpdatedEvent): void {
    // An id that is unknown, or whose bucket isn't filed, is ignored.
    const filed = this.#filed(this.#bucketsModel?.getBucketById(bucketId)?.bucket);
    if (!filed) {
      return;
    }
    this.#staleBuckets.add(filed);
    void this.#throttler.schedule(async () => {
      for (const stale of this.#staleBuckets) {
        // Names come first, then the details of every database, as stores may have changed under
        // an unchanged name. The loads aren't awaited, so the set is cleared before any reply
        // arrives, and buckets that go stale from then on wait for the next run.
        void this.#loadDatabaseNames(stale).then(ids => Promise.all(ids.map(id => this.#loadDatabase(id, false))));
      }
      this.#staleBuckets.clear();
    });
  }

  indexedDBContentUpdated({
    bucketId,
    databaseName,
    objectStoreName,
  }: Protocol.Storage.IndexedDBContentUpdatedEvent): void {
    const bucket = this.#bucketsModel?.getBucketById(bucketId)?.bucket;
    if (bucket) {
      this.dispatchEventToListeners('IndexedDBContentUpdated', {
        model: this,
        databaseId: new IDBDatabaseId(bucket, databaseName),
        objectStoreName,
      });
    }
  }

  /**
   * Compares by content, since the same bucket can arrive as different objects.
   */
  #filed(bucket: Bucket | undefined): FiledBucket | undefined {
    return bucket && [...this.#buckets].find(filed => isSameBucket(filed.bucket, bucket));
  }

  #filedForKey(storageKey: string): FiledBucket[] {
    return [...this.#buckets].filter(({bucket}) => bucket.storageKey === storageKey);
  }

  #addBucket(bucket: Bucket): void {
    const {storageKey} = bucket;
    // Tracking is per storage key, which several buckets can share, so it starts with the first of
    // them. The check has to precede the filing below, or the new bucket would count as already
    // present.
    if (!this.#filedForKey(storageKey).length) {
      void this.target().storageAgent().invoke_trackIndexedDBForStorageKey({storageKey});
    }
    // A bucket that is filed already keeps its databases, so loading the names again announces
    // nothing but differences.
    const filed = this.#filed(bucket) ?? {bucket, databases: []};
    this.#buckets.add(filed);
    void this.#loadDatabaseNames(filed);
  }

  #removeBucket(filed: FiledBucket | undefined): void {
    if (!filed) {
      return;
    }
    // Removed first, so that pending loads drop their replies and the check below sees whether
    // another bucket still needs the key tracked.
    this.#buckets.delete(filed);
    // An empty list announces all its databases as removed.
    this.#setDatabases(filed, []);
    const {storageKey} = filed.bucket;
    if (!this.#filedForKey(storageKey).length) {
      void this.target().storageAgent().invoke_untrackIndexedDBForStorageKey({storageKey});
    }
  }

  /**
   * Returns the ids now filed, or an empty list if the bucket isn't filed or the request failed.
   * After a failure the known databases stay as they are.
   */
  async #loadDatabaseNames(filed: FiledBucket | undefined): Promise<IDBDatabaseId[]> {
    if (!filed || !this.#buckets.has(filed)) {
      return [];
    }
    const {databaseNames} = await this.#agent.invoke_requestDatabaseNames({storageBucket: filed.bucket});
    if (!databaseNames || !this.#buckets.has(filed)) {
      return [];
    }
    this.#setDatabases(
      filed,
      databaseNames.map(name => new IDBDatabaseId(filed.bucket, name)),
    );
    return filed.databases;
  }

  #setDatabases(filed: FiledBucket, databases: IDBDatabaseId[]): void {
    const old = filed.databases;
    // Replaced before the events go out, so listeners that call `databases` see the new list.
    // Going from a and b to b and c reports a as removed and c as added, and nothing for b.
    filed.databases = databases;
    for (const databaseId of old.filter(id => !id.inSet(databases))) {
      this.dispatchEventToListeners('DatabaseRemoved', {model: this, databaseId});
    }
    for (const databaseId of databases.filter(id => !id.inSet(old))) {
      this.dispatchEventToListeners('DatabaseAdded', {model: this, databaseId});
    }
  }

  async #loadDatabase(databaseId: IDBDatabaseId, entriesUpdated: boolean): Promise<void> {
    const {databaseWithObjectStores: payload} = await this.#agent.invoke_requestDatabase(addressOf(databaseId));
    // There is no payload after a failure, for example when the database was deleted in the
    // meantime. No event is sent then, nor when the bucket has gone.
    if (payload && this.#filed(databaseId.storageBucket)) {
      this.dispatchEventToListeners('DatabaseLoaded', {
        model: this,
        database: databaseFromPayload(databaseId, payload),
        entriesUpdated,
      });
    }
  }
}

/**
 * The fields by which the protocol's commands address a database, to be spread into their
 * parameters.
 */
function addressOf({storageBucket, name}: IDBDatabaseId) {
  return {storageBucket, databaseName: name};
}

/**
 * Also logs the error, so callers can simply return null.
 */
function hasFailed(reply: Protocol.ProtocolResponseWithError): boolean {
  if (reply.getError()) {
    console.error(`IndexedDBAgent error: ${reply.getError()}`);
  }
  return Boolean(reply.getError());
}
