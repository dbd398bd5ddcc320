/*
 * Checks the model against a simulated protocol peer: which commands it sends, and how it treats
 * late or refused replies. Every test starts from `createModel`, which files one bucket whose only
 * database is `pantry`.
 */
import {expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {StorageBucketsModel} from '#core/sdk/storage/StorageBucketsModel.ts';
import {StorageKeyManager} from '#core/sdk/storage/StorageKeyManager.ts';
import {registerApplicationModels} from '#panels/application/registerApplicationModels.ts';
import {ProtocolFailure} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {IDBDatabaseId} from './IDBDatabaseInfo.ts';
import {IndexedDBModel} from './IndexedDBModel.ts';
import '#testing/locale.ts';

const bucket = {storageKey: 'https://shop.test/'};
const databaseId = new IDBDatabaseId(bucket, 'pantry');

/**
 * The order matters. Models are registered before the target is created, and the reply with the
 * names is in place before the bucket is announced, because the announcement makes the model ask
 * for them. That reply is still pending on return.
 */
function createModel() {
  createSettings();
  registerModels();
  registerApplicationModels();
  const {target, peer} = createTarget();
  target.model(StorageKeyManager)?.updateStorageKeys(new Set([bucket.storageKey]));
  target.model(StorageBucketsModel)?.enable();
  const model = target.model(IndexedDBModel) as IndexedDBModel;
  model.enable();
  peer.on('IndexedDB.requestDatabaseNames', {databaseNames: ['pantry']});
  peer.emit('Storage.storageBucketCreatedOrUpdated', {bucketInfo: {id: '1', bucket}});
  return {model, peer};
}

// Each value is wrapped in an object, since `test.each` would spread the array case into separate
// arguments.
test.each([undefined, Infinity, new Uint8Array(1), [1, new Uint8Array(1)]].map(upper => ({upper})))(
  'a range up to $upper is never sent for deletion',
  async ({upper}) => {
    const {model, peer} = createModel();
    await expect(model.deleteEntries(databaseId, 'items', {lower: 1, upper})).rejects.toThrow('exact bounds');
    expect(peer.sent('IndexedDB.deleteObjectStoreEntries')).toEqual([]);
  },
);

test('names that arrive after their bucket has gone add no database', async () => {
  const {model, peer} = createModel();
  const added = vi.fn();
  model.addEventListener('DatabaseAdded', added);
  // Sent while the names are still on their way, so `settled` lets them arrive for a bucket that
  // is no longer filed.
  peer.emit('Storage.storageBucketDeleted', {bucketId: '1'});
  await peer.settled();
  expect(added).not.toHaveBeenCalled();
});

test('a browser that requires an index name for the store itself gets an empty one', async () => {
  const {model, peer} = createModel();
  // Refuses the first request, which has no index name, with the message that the model looks for
  // before it tries again.
  peer.on('IndexedDB.requestData', ({indexName}: {indexName?: string}) => {
    if (indexName !== '') {
      throw new ProtocolFailure('Invalid parameters', -32602);
    }
    // `hasMore` is true to show that the second reply is what gets returned.
    return {objectStoreDataEntries: [], hasMore: true};
  });
  expect(
    await model.requestData(databaseId, {objectStoreName: 'items', keyRange: null, skipCount: 0, pageSize: 50}),
  ).toEqual({entries: [], hasMore: true});
});
