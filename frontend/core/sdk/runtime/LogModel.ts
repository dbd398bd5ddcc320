/*
 * Receives browser log entries over the protocol and passes them on as `EntryAdded` events. The
 * constructor registers the model as dispatcher first and enables the log agent second, so a
 * receiver is in place before entries can arrive. From then on each incoming entry goes straight
 * to the listeners; the model itself keeps none.
 */
import {isUnderTest} from '#core/host/InspectorFrontendHost.ts';
import type {LogApi, LogDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({EntryAdded: 'EntryAdded'});

export interface EntryAddedEvent {
  logModel: LogModel;
  entry: Protocol.Log.LogEntry;
}

export interface EventTypes {
  EntryAdded: EntryAddedEvent;
}

/** Anything that takes longer than this many milliseconds is reported. */
const violations: Protocol.Log.ViolationSetting[] = [
  {name: 'longTask', threshold: 200},
  {name: 'longLayout', threshold: 30},
  {name: 'blockedEvent', threshold: 100},
  {name: 'blockedParser', threshold: -1},
  {name: 'handler', threshold: 150},
  {name: 'recurringHandler', threshold: 50},
  {name: 'discouragedAPIUse', threshold: -1},
];

/** Log entries of the browser itself, as opposed to the app's. */
export class LogModel extends SDKModel<EventTypes> implements LogDispatcher {
  static readonly modelName = 'LogModel';

  readonly #agent: LogApi;

  constructor(target: Target) {
    super(target);
    target.registerLogDispatcher(this);
    this.#agent = target.logAgent();
    void this.#agent.invoke_enable();
    // Test runs send no violation thresholds, so the setup there ends with the enable command.
    if (!isUnderTest()) {
      void this.#agent.invoke_startViolationsReport({config: violations});
    }
  }

  entryAdded({entry}: Protocol.Log.EntryAddedEvent): void {
    // The model goes along with the entry, so a listener that observes several targets can tell
    // where it came from.
    this.dispatchEventToListeners('EntryAdded', {logModel: this, entry});
  }

  /**
   * Only sends the command: no event is dispatched here, and the reply isn't awaited.
   */
  requestClear(): void {
    void this.#agent.invoke_clear();
  }
}
