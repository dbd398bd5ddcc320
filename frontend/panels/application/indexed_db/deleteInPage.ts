import {asInspectorScript} from '#core/sdk/debugger/inspectorScripts.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {IDBDatabaseId} from './IDBDatabaseInfo.ts';

/** Runs in the page, so it may use nothing from outside of itself. */
async function deleteByKey(
  bucketName: string | null,
  databaseName: string,
  storeName: string,
  key: IDBValidKey,
): Promise<void> {
  const factory: IDBFactory = bucketName
    ? (await Reflect.get(navigator, 'storageBuckets').open(bucketName)).indexedDB
    : indexedDB;
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    const request = factory.open(databaseName);
    // The database is gone and must not be created again.
    request.onupgradeneeded = () => request.transaction?.abort();
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
  try {
    await new Promise((resolve, reject) => {
      const transaction = database.transaction(storeName, 'readwrite');
      transaction.objectStore(storeName).delete(key);
      transaction.oncomplete = resolve;
      transaction.onabort = () => reject(transaction.error);
    });
  } finally {
    database.close();
  }
}

async function contextOfStorageKey(target: Target, storageKey: string): Promise<ExecutionContext | undefined> {
  for (const frame of target.model(ResourceTreeModel)?.frames() ?? []) {
    if ((await frame.getStorageKey(false)) === storageKey) {
      return target
        .model(RuntimeModel)
        ?.executionContexts()
        .find(({frameId, isDefault}) => isDefault && frameId === frame.id);
    }
  }
  return undefined;
}

/**
 * Deletes one entry by running code in the page, with the key object that the page reported. Needed for keys that the
 * protocol's ranges can't express or that we only know by reference. Returns the error, if any.
 */
export async function deleteInPage(
  target: Target,
  {storageBucket, name}: IDBDatabaseId,
  storeName: string,
  key: RemoteObject,
): Promise<string | undefined> {
  const {objectId} = key;
  const reply = await target.runtimeAgent().invoke_callFunctionOn({
    ...(objectId
      ? {objectId}
      : {executionContextId: (await contextOfStorageKey(target, storageBucket.storageKey))?.id}),
    functionDeclaration: asInspectorScript(deleteByKey.toString()),
    arguments: [
      {value: storageBucket.name ?? null},
      {value: name},
      {value: storeName},
      RemoteObject.toCallArgument(key),
    ],
    awaitPromise: true,
    silent: true,
  });
  return reply.getError() ?? reply.exceptionDetails?.exception?.description ?? reply.exceptionDetails?.text;
}
