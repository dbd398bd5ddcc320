/*
 * Describes databases, their object stores and indexes, and the entries read from them. A database
 * is identified by its bucket and name together. Two ids made for the same database are different
 * objects, so they must be compared with `equals` or `inSet`, not with `===`.
 * `databaseFromPayload` turns a protocol payload into this form, with lists as maps by name and
 * key paths converted.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {isSameBucket} from '#core/sdk/storage/StorageBucketsModel.ts';
import {idbKeyPathFromKeyPath} from './keys.ts';

type Bucket = Protocol.Storage.StorageBucket;

export type KeyPath = string | string[] | null;

export class IDBDatabaseId {
  readonly storageBucket: Bucket;
  readonly name: string;

  constructor(storageBucket: Bucket, name: string) {
    this.storageBucket = storageBucket;
    this.name = name;
  }

  inBucket(bucket: Bucket): boolean {
    return isSameBucket(this.storageBucket, bucket);
  }

  equals(other: IDBDatabaseId): boolean {
    return this.name === other.name && this.inBucket(other.storageBucket);
  }

  /**
   * Compares by value, which `Set.has` or `includes` wouldn't do. An empty `ids` gives false.
   */
  inSet(ids: Iterable<IDBDatabaseId>): boolean {
    return [...ids].some(id => this.equals(id));
  }
}

export interface IDBIndexInfo {
  name: string;
  keyPath: KeyPath;
  unique: boolean;
  multiEntry: boolean;
}

export interface IDBObjectStoreInfo {
  name: string;
  keyPath: KeyPath;
  autoIncrement: boolean;
  indexes: Map<string, IDBIndexInfo>;
}

export interface IDBDatabaseInfo {
  databaseId: IDBDatabaseId;
  version: number;
  objectStores: Map<string, IDBObjectStoreInfo>;
}

export interface IDBDataEntry {
  key: RemoteObject;
  primaryKey: RemoteObject;
  value: RemoteObject;
}

export function databaseFromPayload(
  databaseId: IDBDatabaseId,
  {version, objectStores}: Protocol.IndexedDB.DatabaseWithObjectStores,
): IDBDatabaseInfo {
  // The map keeps the payload's order. If two items had the same name, the later one would replace
  // the earlier.
  const byName = <T extends {name: string}>(items: T[]) => new Map(items.map(item => [item.name, item]));
  const stores = objectStores.map(store => ({
    ...store,
    keyPath: idbKeyPathFromKeyPath(store.keyPath),
    indexes: byName(store.indexes.map(index => ({...index, keyPath: idbKeyPathFromKeyPath(index.keyPath)}))),
  }));
  return {databaseId, version, objectStores: byName(stores)};
}
