/*
 * Carries the app and device names from the protocol to the window's title. The constructor
 * subscribes to ReactNativeApplicationModel, and the metadata events of those models end in the
 * shared KeldraWindowTitleKeeper.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ReactNativeApplicationModel} from '#core/sdk/ids.ts';
import type {SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {KeldraWindowTitleKeeper} from './KeldraWindowTitleKeeper.ts';

/** Shows the app's own description in the window's title. */
export class KeldraAppInfoObserver implements SDKModelObserver<ReactNativeApplicationModel> {
  constructor(targetManager: TargetManager) {
    targetManager.observeModels(ReactNativeApplicationModel, this);
  }

  modelAdded(model: ReactNativeApplicationModel): void {
    model.ensureEnabled();
    model.addEventListener('MetadataUpdated', this.#metadataUpdated, this);
  }

  modelRemoved(model: ReactNativeApplicationModel): void {
    // The method and the receiver must be the same pair as in modelAdded(), or the listener would
    // not be found.
    model.removeEventListener('MetadataUpdated', this.#metadataUpdated, this);
  }

  #metadataUpdated({data}: EventTargetEvent<Protocol.ReactNativeApplication.MetadataUpdatedEvent>): void {
    // Both names are passed even when absent, so metadata without a device name clears the earlier
    // one.
    KeldraWindowTitleKeeper.instance.setAppInfo(data.appDisplayName, data.deviceName);
  }
}
