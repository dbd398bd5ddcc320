/*
 * Passes the browser's reports of interest group accesses on as `InterestGroupAccess` events and
 * lets its user switch that reporting on and off.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

export type InterestGroupAccess = Protocol.Storage.InterestGroupAccessedEvent;

export class InterestGroupStorageModel extends SDKModel<{InterestGroupAccess: InterestGroupAccess}> {
  static readonly modelName = 'InterestGroupStorageModel';

  #enabled = false;

  constructor(target: Target) {
    super(target);
    target.registerStorageDispatcher({
      interestGroupAccessed: event => this.dispatchEventToListeners('InterestGroupAccess', event),
    });
  }

  enable(): void {
    this.#setTracking(true);
  }

  disable(): void {
    this.#setTracking(false);
  }

  #setTracking(enable: boolean): void {
    // Repeated calls send nothing. The flag changes before the command goes out and no reply is
    // awaited.
    if (enable !== this.#enabled) {
      this.#enabled = enable;
      void this.target().storageAgent().invoke_setInterestGroupTracking({enable});
    }
  }
}
