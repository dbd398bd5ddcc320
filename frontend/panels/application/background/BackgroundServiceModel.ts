/*
 * Keeps a list of reported events for each observed background service and passes requests to
 * observe, record and clear on to the protocol agent. Requests are sent without waiting for a
 * reply. News comes back through the two dispatcher methods, for which the constructor registers
 * this object, and goes on to the listeners. A service must be enabled before its events count,
 * because an event without a list to go into is dropped.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

export type ServiceName = Protocol.BackgroundService.ServiceName;
export type ServiceEvent = Protocol.BackgroundService.BackgroundServiceEvent;

export interface EventTypes {
  RecordingStateChanged: {isRecording: boolean; serviceName: ServiceName};
  BackgroundServiceEventReceived: ServiceEvent;
}

/** The events that the browser has recorded of a site's background services. */
export class BackgroundServiceModel extends SDKModel<EventTypes> {
  static readonly modelName = 'BackgroundServiceModel';

  readonly #agent = this.target().backgroundServiceAgent();
  readonly #events = new Map<ServiceName, ServiceEvent[]>();

  constructor(target: Target) {
    super(target);
    target.registerBackgroundServiceDispatcher(this);
  }

  /** The browser answers with the recording state and the events that it has stored. */
  enable(service: ServiceName): void {
    // Starts from an empty list, so events that the browser sends again after a second call are
    // not listed twice.
    this.#events.set(service, []);
    void this.#agent.invoke_startObserving({service});
  }

  setRecording(shouldRecord: boolean, service: ServiceName): void {
    void this.#agent.invoke_setRecording({shouldRecord, service});
  }

  clearEvents(service: ServiceName): void {
    this.#events.set(service, []);
    void this.#agent.invoke_clearEvents({service});
  }

  /**
   * Returns the stored array itself, not a copy, so callers must not change it.
   */
  getEvents(service: ServiceName): ServiceEvent[] {
    return this.#events.get(service) ?? [];
  }

  recordingStateChanged({isRecording, service}: Protocol.BackgroundService.RecordingStateChangedEvent): void {
    this.dispatchEventToListeners('RecordingStateChanged', {isRecording, serviceName: service});
  }

  backgroundServiceEventReceived({
    backgroundServiceEvent: event,
  }: Protocol.BackgroundService.BackgroundServiceEventReceivedEvent): void {
    // push returns the new length, which is at least 1, so the test fails only for a service
    // without a list; listeners then hear nothing.
    if (this.#events.get(event.service)?.push(event)) {
      this.dispatchEventToListeners('BackgroundServiceEventReceived', event);
    }
  }
}
