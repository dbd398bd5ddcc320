/*
 * Connects the React Native domain of the protocol with listeners in the frontend. The constructor
 * starts a metric, registers the dispatcher and enables the domain, in this order. Afterwards the
 * backend calls the dispatcher methods, which turn its messages into events; metadata is also kept
 * for listeners that come too late for the event.
 */
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import type {
  ReactNativeApplicationApi,
  ReactNativeApplicationDispatcher,
} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  MetadataUpdated: 'MetadataUpdated',
  SystemStateChanged: 'SystemStateChanged',
  TraceRequested: 'TraceRequested',
});

export interface EventTypes {
  MetadataUpdated: Protocol.ReactNativeApplication.MetadataUpdatedEvent;
  SystemStateChanged: Protocol.ReactNativeApplication.SystemStateChangedEvent;
  TraceRequested: undefined;
}

/** Information that a mobile app reports about itself and its host. */
export class ReactNativeApplicationModel extends SDKModel<EventTypes> implements ReactNativeApplicationDispatcher {
  static readonly modelName = 'ReactNativeApplicationModel';

  readonly #agent: ReactNativeApplicationApi;
  #enabled = false;
  /** The latest metadata, for listeners that are added later. */
  metadataCached: Protocol.ReactNativeApplication.MetadataUpdatedEvent | null = null;

  constructor(target: Target) {
    super(target);
    // Must precede `ensureEnabled()`, whose reply reports the matching end of this measurement.
    rnPerfMetrics.keldraSetClientMetadataStarted();
    this.#agent = target.reactNativeApplicationAgent();
    target.registerReactNativeApplicationDispatcher(this);
    this.ensureEnabled();
  }

  ensureEnabled(): void {
    if (this.#enabled) {
      return;
    }
    // Set before the reply arrives, so a second call in the meantime sends nothing. It stays set
    // if enabling fails, so there is no second attempt.
    this.#enabled = true;
    this.#agent
      .invoke_enable()
      .then(response => {
        // A protocol error comes as part of a fulfilled reply, so it is read here; `catch` below
        // handles rejections.
        const error = response.getError();
        rnPerfMetrics.keldraSetClientMetadataFinished(!error, error);
      })
      .catch(reason => rnPerfMetrics.keldraSetClientMetadataFinished(false, reason));
  }

  metadataUpdated(event: Protocol.ReactNativeApplication.MetadataUpdatedEvent): void {
    // Stored before the dispatch, so listeners that read `metadataCached` during the event see the
    // new value.
    this.metadataCached = event;
    this.dispatchEventToListeners('MetadataUpdated', event);
  }

  systemStateChanged(event: Protocol.ReactNativeApplication.SystemStateChangedEvent): void {
    this.dispatchEventToListeners('SystemStateChanged', event);
  }

  traceRequested(): void {
    rnPerfMetrics.traceRequested();
    this.dispatchEventToListeners('TraceRequested');
  }
}
