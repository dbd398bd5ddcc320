/*
 * Matches commands with their answers and hands events to listeners, for one session among several
 * on a shared wire. send() files a pending promise under a message id and posts the request;
 * receive() settles that promise or calls the listeners of an event. After end() the session stays
 * ended: open commands are rejected, and so is each later one.
 */
import type {ProtocolMessage} from '#core/protocol_client/ProtocolMessage.ts';
import type {CommandName, ParametersOf, ResultOf, Session} from './Session.ts';

type Listener = (parameters: never) => void;

export interface Wire {
  /**
   * The sessions on a wire draw from one counter, so an id isn't used twice among them.
   */
  nextMessageId(): number;
  post(request: ProtocolMessage): void;
}

/** A session of a `SessionFilteringConnection`, which gives it its messages. */
export class ProtocolSession implements Session {
  readonly id: string;
  readonly #wire: Wire;
  readonly #open = new Map<number, {resolve(result: unknown): void; reject(error: Error): void}>();
  readonly #listeners = new Map<string, Set<Listener>>();
  #endReason: string | null = null;

  constructor(id: string, wire: Wire) {
    this.id = id;
    this.#wire = wire;
  }

  send<C extends CommandName>(command: C, ...[params]: ParametersOf<C>): Promise<ResultOf<C>> {
    if (this.#endReason !== null) {
      return Promise.reject(new Error(this.#endReason));
    }
    const id = this.#wire.nextMessageId();
    return new Promise((resolve, reject) => {
      // Filed before posting, so that even an answer arriving during post() finds its command.
      this.#open.set(id, {resolve: result => resolve(result as ResultOf<C>), reject});
      this.#wire.post({
        id,
        method: command,
        params: params as object | undefined,
        sessionId: this.id || undefined,
      });
    });
  }

  on<T = unknown>(event: string, listener: (parameters: T) => void): () => void {
    // A set holds a listener once: adding the same function twice for an event calls it once, and
    // either returned function removes it.
    const listeners = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, listeners.add(listener));
    return () => void listeners.delete(listener);
  }

  hasEnded(): boolean {
    return this.#endReason !== null;
  }

  receive({id, method, params, result, error}: ProtocolMessage): void {
    if (id !== undefined) {
      // An answer to an unknown id, such as one that comes after end() has emptied the map, is
      // ignored.
      const command = this.#open.get(id);
      this.#open.delete(id);
      if (error) {
        command?.reject(new Error(error.message));
      } else {
        command?.resolve(result);
      }
    } else if (method) {
      // Iterates over a copy, so listeners that are added or removed meanwhile don't alter this
      // round.
      for (const listener of [...(this.#listeners.get(method) ?? [])]) {
        try {
          listener((params ?? {}) as never);
        } catch (error) {
          // The connection is shared: a failing tool must not keep the message from the others.
          console.error(error);
        }
      }
    }
  }

  end(reason: string): void {
    // The first reason wins for later commands. A session ended with 'The page was closed' keeps
    // that text when its target is reported gone afterwards.
    this.#endReason ??= reason;
    for (const {reject} of this.#open.values()) {
      reject(new Error(reason));
    }
    this.#open.clear();
    this.#listeners.clear();
  }
}
