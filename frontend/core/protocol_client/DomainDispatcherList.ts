import type {ProtocolMessage} from './ProtocolMessage.ts';
import {reportProtocolWarning} from './protocolReports.ts';

/** Has a method for each event that it handles, with the name of the event. */
export type Dispatcher = object;

/** The dispatchers for the events of one domain on one target. */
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
    // Uses an index, because a dispatcher may add or remove others while it handles the event.
    for (let index = 0; index < this.#dispatchers.length; index++) {
      const dispatcher = this.#dispatchers[index] as Record<string, unknown>;
      if (typeof dispatcher[event] === 'function') {
        dispatcher[event](message.params);
      }
    }
  }
}
