import {Connection} from '#core/protocol_client/Connection.ts';
import type {ProtocolMessage} from '#core/protocol_client/ProtocolMessage.ts';

export interface SentRequest {
  id: number;
  method: string;
  params?: Record<string, unknown>;
  sessionId?: string;
}

/** Gives the result; what it throws becomes an error reply. */
export type Answer = (params: never, request: SentRequest) => object | undefined | Promise<object | undefined>;

/** An answer that throws this is an error reply with this code. */
export class ProtocolFailure extends Error {
  readonly code: number;

  constructor(message: string, code = -32000) {
    super(message);
    this.code = code;
  }
}

// Taken at load, so that the peer goes on while a test has stopped the clock.
const {setTimeout: later} = globalThis;
const nextTask = () => new Promise<void>(resolve => later(resolve, 0));

/**
 * A scripted backend. It answers as one over a socket does: never inside the call, and each message in a task of its
 * own. Requests without a script get an empty result.
 *
 *     const peer = new ProtocolPeer().on('Runtime.evaluate', {result: {type: 'number', value: 2}});
 */
export class ProtocolPeer extends Connection {
  /** Every request, in the order on the wire. */
  readonly requests: SentRequest[] = [];
  readonly #answers = new Map<string, Answer>();
  #answering = false;
  #eventsAfterReply: ProtocolMessage[] = [];
  #open = 0;

  /** `answer` is the result itself or makes it; events that it emits follow the reply. */
  on(method: string, answer: object | Answer): this {
    this.#answers.set(method, typeof answer === 'function' ? (answer as Answer) : () => answer);
    return this;
  }

  /** What a method was called with, once for each call. */
  sent(method: string): Array<Record<string, unknown>> {
    return this.requests.filter(request => request.method === method).map(request => request.params ?? {});
  }

  /** The methods, in the order on the wire. */
  methods(): string[] {
    return this.requests.map(({method}) => method);
  }

  /** Sends an event at once. */
  emit(method: string, params?: object, sessionId?: string): void {
    const event = {method, ...(params && {params}), ...(sessionId && {sessionId})};
    if (this.#answering) {
      this.#eventsAfterReply.push(event);
    } else {
      this.#deliver(event);
    }
  }

  /** Completes when every request has its reply and nothing more was asked because of them. */
  async settled(): Promise<void> {
    do {
      await nextTask();
    } while (this.#open);
    await nextTask();
    if (this.#open) {
      await this.settled();
    }
  }

  override sendRawMessage(text: string): void {
    const request: SentRequest = JSON.parse(text);
    this.requests.push(request);
    this.#open++;
    later(() => void this.#answer(request), 0);
  }

  async #answer(request: SentRequest): Promise<void> {
    const {id, method, params = {}, sessionId} = request;
    const reply: ProtocolMessage = {id, ...(sessionId && {sessionId})};
    this.#answering = true;
    const answer = (async () => this.#answers.get(method)?.(params as never, request))();
    this.#answering = false;
    const events = this.#eventsAfterReply;
    this.#eventsAfterReply = [];
    try {
      reply.result = (await answer) ?? {};
    } catch (error) {
      const {message, code = -32000} = error as ProtocolFailure;
      reply.error = {code, message};
    }
    this.#deliver(reply);
    for (const event of events) {
      await nextTask();
      this.#deliver(event);
    }
    this.#open--;
  }

  #deliver(message: ProtocolMessage): void {
    this.onMessage?.(JSON.stringify(message));
  }

  /** The backend goes away, with the replies that it owes. */
  close(reason = 'websocket closed'): void {
    this.onMessage = null;
    this.onDisconnect?.(reason);
  }

  override async disconnect(): Promise<void> {
    this.release('force disconnect');
  }
}
