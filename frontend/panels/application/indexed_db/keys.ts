import type * as Protocol from '#core/protocol_client/protocol.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {KeyPath} from './IDBDatabaseInfo.ts';

export interface KeyRange {
  lower?: unknown;
  upper?: unknown;
  lowerOpen?: boolean;
  upperOpen?: boolean;
}

/** Undefined for a value that the protocol can't express as a key. Arrays leave such elements out. */
export function keyFromIDBKey(key: unknown): Protocol.IndexedDB.Key | undefined {
  if (typeof key === 'number') {
    return {type: 'number', number: key};
  }
  if (typeof key === 'string') {
    return {type: 'string', string: key};
  }
  if (key instanceof Date) {
    return {type: 'date', date: key.getTime()};
  }
  return Array.isArray(key) ? {type: 'array', array: key.flatMap(item => keyFromIDBKey(item) ?? [])} : undefined;
}

/** Whether the protocol carries the key unchanged. It can't for binary keys and infinite numbers. */
export function isExactKey(key: unknown): boolean {
  return Array.isArray(key)
    ? key.every(isExactKey)
    : typeof key === 'string' || Number.isFinite(key instanceof Date ? key.getTime() : key);
}

/** The position of a reported key among others, or -1. The page compares those that are no plain values. */
export async function indexOfKey(key: RemoteObject, others: RemoteObject[]): Promise<number> {
  if (!key.objectId) {
    return others.findIndex(({objectId, value}) => !objectId && value === key.value);
  }
  function find(this: IDBValidKey, ...keys: IDBValidKey[]): number {
    return keys.findIndex(other => indexedDB.cmp(this, other) === 0);
  }
  return (await key.callFunctionJSON(find, others.map(RemoteObject.toCallArgument))) ?? -1;
}

export function keyRangeFromIDBKeyRange({lower, upper, lowerOpen, upperOpen}: KeyRange): Protocol.IndexedDB.KeyRange {
  return {
    lower: keyFromIDBKey(lower),
    upper: keyFromIDBKey(upper),
    lowerOpen: Boolean(lowerOpen),
    upperOpen: Boolean(upperOpen),
  };
}

export function idbKeyPathFromKeyPath({type, string, array}: Protocol.IndexedDB.KeyPath): KeyPath {
  return (type === 'string' ? string : type === 'array' ? array : null) ?? null;
}

export function keyPathStringFromIDBKeyPath(keyPath: KeyPath): string | null {
  if (Array.isArray(keyPath)) {
    return `[${keyPath.map(keyPathStringFromIDBKeyPath).join(', ')}]`;
  }
  return keyPath === null ? null : `"${keyPath}"`;
}
