import type {ProtocolMessage} from './ProtocolMessage.ts';
import {reportProtocolWarning} from './protocolReports.ts';

/** An operation for each event that it wants to hear, named as the event. */
export type Dispatcher = object;

/** Who hears the events of one domain on one target. */
export class DomainDispatcherList {
  readonly #eventParameterNames: ReadonlyMap<string, string[]>;
  readonly #dispatchers: Dispatcher[] = [];

  constructor(eventParameterNames: ReadonlyMap<string, string[]>) {
    this.#eventParameterNames = eventParameterNames;
  }

  addDomainDispatcher(dispatcher: Dispatcher): void {
    this.#dispatchers.push(dispatcher);
  }

  removeDomainDispatcher(dispatcher: Dispatcher): void {
    const index = this.#dispatchers.indexOf(dispatcher);
    if (index !== -1) {
      this.#dispatchers.splice(index, 1);
    }
  }

  dispatch(event: string, message: ProtocolMessage & {method: string}): void {
    if (!this.#dispatchers.length) {
      return;
    }
    if (!this.#eventParameterNames.has(message.method)) {
      reportProtocolWarning(
        `Protocol Warning: Attempted to dispatch an unspecified event '${message.method}'`,
        message,
      );
      return;
    }
    // By position: a dispatcher may add or remove others while it hears the event.
    for (let index = 0; index < this.#dispatchers.length; index++) {
      const dispatcher = this.#dispatchers[index] as Record<string, unknown>;
      if (typeof dispatcher[event] === 'function') {
        dispatcher[event](message.params);
      }
    }
  }
}
