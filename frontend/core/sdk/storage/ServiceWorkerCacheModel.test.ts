/*
 * Tests the cache model together with the real models for storage keys and buckets, against a
 * simulated protocol peer. A shared helper sets up the target and reports the buckets; the tests
 * then emit further reports and check which caches are left and which commands were sent.
 */
import {expect, test, vi} from 'vitest';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability} from '#core/sdk/target/Target.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {ServiceWorkerCacheModel} from './ServiceWorkerCacheModel.ts';
import {StorageBucketsModel} from './StorageBucketsModel.ts';
import {StorageKeyManager} from './StorageKeyManager.ts';

const storageKey = 'https://a.test/';

/**
 * Each bucket has its name as its id. Only the one called "full" has a cache; for other names the
 * peer answers with an empty list.
 */
async function withBuckets(...names: string[]) {
  createSettings();
  SDKModel.register(StorageKeyManager, {capabilities: 0, autostart: false});
  SDKModel.register(StorageBucketsModel, {capabilities: Capability.STORAGE, autostart: false});
  SDKModel.register(ServiceWorkerCacheModel, {capabilities: Capability.STORAGE, autostart: false});
  const {target, peer} = createTarget();
  peer.on('CacheStorage.requestCacheNames', ({storageBucket}: {storageBucket: {name: string}}) => ({
    caches: storageBucket.name === 'full' ? [{cacheId: 'id', cacheName: 'pages', storageKey, storageBucket}] : [],
  }));
  const model = target.model(ServiceWorkerCacheModel) as ServiceWorkerCacheModel;
  // The key has to be known and the bucket model enabled before the buckets are reported, because
  // reports for untracked keys are dropped.
  target.model(StorageKeyManager)?.updateStorageKeys(new Set([storageKey]));
  target.model(StorageBucketsModel)?.enable();
  model.enable();
  for (const name of names) {
    peer.emit('Storage.storageBucketCreatedOrUpdated', {bucketInfo: {id: name, bucket: {storageKey, name}}});
  }
  // Lets the answers with the cache names arrive, so that a test starts with its caches in place.
  await peer.settled();
  return {model, peer};
}

test('a key is tracked until its last bucket goes', async () => {
  const {model, peer} = await withBuckets('full', 'empty');
  expect(model.caches().map(String)).toEqual([`${storageKey}pages`]);
  peer.emit('Storage.storageBucketDeleted', {bucketId: 'full'});
  expect(model.caches()).toEqual([]);
  // The bucket "empty" still belongs to the key. It has no caches, but it keeps the tracking
  // going.
  expect(peer.sent('Storage.untrackCacheStorageForStorageKey')).toEqual([]);
  peer.emit('Storage.storageBucketDeleted', {bucketId: 'empty'});
  expect(peer.sent('Storage.untrackCacheStorageForStorageKey')).toEqual([{storageKey}]);
});

test('names that arrive after their bucket has gone are dropped', async () => {
  const {model, peer} = await withBuckets('full');
  // Drops the cache at once and leaves a request open, whose answer arrives only after the bucket
  // has been deleted.
  model.refreshCacheNames();
  peer.emit('Storage.storageBucketDeleted', {bucketId: 'full'});
  await peer.settled();
  expect(model.caches()).toEqual([]);
});

test('a bucket that is reported after its key was removed is ignored', async () => {
  const {model, peer} = await withBuckets('full');
  model.target().model(StorageKeyManager)?.updateStorageKeys(new Set());
  // The report is the same as the first one, so only the missing key can keep the bucket out.
  peer.emit('Storage.storageBucketCreatedOrUpdated', {bucketInfo: {id: 'full', bucket: {storageKey, name: 'full'}}});
  await peer.settled();
  expect(model.caches()).toEqual([]);
});

test('a failed request for entries answers with its error', async () => {
  const {model, peer} = await withBuckets('full');
  // Keeps the expected error message out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  peer.on('CacheStorage.requestEntries', () => {
    throw new Error('Disk failure');
  });
  const callback = vi.fn();
  model.loadAllCacheData(model.caches()[0], '', callback);
  await peer.settled();
  expect(callback.mock.calls).toEqual([[[], 0, 'Disk failure']]);
});
