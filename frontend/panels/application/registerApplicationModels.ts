/*
 * Registers the models of the Application panel with SDKModel, grouped by the capability each is
 * registered for, and all with autostart turned off.
 */
import {PreloadingModel} from '#core/sdk/preloading/PreloadingModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {ServiceWorkerCacheModel} from '#core/sdk/storage/ServiceWorkerCacheModel.ts';
import {StorageBucketsModel} from '#core/sdk/storage/StorageBucketsModel.ts';
import {Capability} from '#core/sdk/target/Target.ts';
import {BackgroundServiceModel} from '#panels/application/background/BackgroundServiceModel.ts';
import {IndexedDBModel} from '#panels/application/indexed_db/IndexedDBModel.ts';
import {InterestGroupStorageModel} from '#panels/application/interest_groups/InterestGroupStorageModel.ts';
import {SharedStorageModel} from '#panels/application/shared_storage/SharedStorageModel.ts';
import {DOMStorageModel} from '#panels/application/storage/DOMStorageModel.ts';
import {ExtensionStorageModel} from '#panels/application/storage/ExtensionStorageModel.ts';

/** The models that only this panel uses. They are registered when it loads, so that no page pays for them at its start. */
export function registerApplicationModels(): void {
  // These models share the same options, so one loop serves them. A model that needs another
  // capability belongs in a different group.
  for (const model of [
    StorageBucketsModel,
    ServiceWorkerCacheModel,
    IndexedDBModel,
    SharedStorageModel,
    InterestGroupStorageModel,
  ]) {
    SDKModel.register(model, {capabilities: Capability.STORAGE, autostart: false});
  }
  // The capability here is DOM, not STORAGE, even though one of the two models deals with storage.
  for (const model of [DOMStorageModel, PreloadingModel]) {
    SDKModel.register(model, {capabilities: Capability.DOM, autostart: false});
  }
  // The two flags are joined with a bitwise "or" into a single mask, so this model is registered
  // with both capabilities at once.
  SDKModel.register(BackgroundServiceModel, {capabilities: Capability.BROWSER | Capability.DOM, autostart: false});
  SDKModel.register(ExtensionStorageModel, {capabilities: Capability.JS, autostart: false});
}
