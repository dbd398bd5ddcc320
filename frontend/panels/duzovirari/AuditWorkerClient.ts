/*
 * Runs audits in a worker and turns its messages into settled promises and calls to the host.
 * Requests wait until the worker reports that it is ready, then go out under an id by which the
 * reply finds its promise. One timer limits first the start and then the silence between messages.
 * A timeout, a worker error and an outside call of `end` share one way out, which rejects what is
 * still open.
 */
import {Runtime} from '#core/root/Runtime.ts';
import type {AuditPhase} from '#services/page_audits/AuditReport.ts';
import type {
  AuditAction,
  AuditArguments,
  AuditOutcome,
  WorkerMessage,
  WorkerRequest,
} from '#services/page_audits/workerMessages.ts';
import workerURL from '../../entrypoints/duzovirari_worker/duzovirari_worker-entrypoint.ts?worker&url';

/** The functions that the worker needs from the page that started it. */
export interface WorkerHost {
  statusChanged(phase: AuditPhase): void;
  /** Takes the JSON text of a protocol message. */
  sendToTarget(message: string): void;
}

/**
 * Milliseconds from construction to the worker's first message, so 20 seconds.
 */
const START_LIMIT = 20_000;
/** In milliseconds. The worker sends nothing while it parses a large trace. */
const SILENCE_LIMIT = 180_000;

/**
 * Shared by all clients and by both kinds of message, so no two messages have the same id.
 */
let lastMessageId = 0;

function workerAddress(): URL {
  const address = new URL(workerURL, import.meta.url);
  // A worker has an address of its own and can't see the page's query, so the parameter is passed
  // on.
  const remoteBase = Runtime.queryParam('remoteBase');
  if (remoteBase) {
    address.searchParams.set('remoteBase', remoteBase);
  }
  return address;
}

/** One worker. Every request settles, even if the worker fails, hangs or is terminated. */
export class AuditWorkerClient {
  readonly #host: WorkerHost;
  readonly #worker = new Worker(workerAddress(), {type: 'module'});
  readonly #ready = Promise.withResolvers<void>();
  readonly #requests = new Map<number, PromiseWithResolvers<AuditOutcome>>();
  #timer = 0;
  #end: Error | null = null;

  constructor(host: WorkerHost) {
    this.#host = host;
    this.#worker.onmessage = ({data}) => this.#receive(data);
    this.#worker.onerror = event => this.end(event.message || 'The audit worker could not start');
    // Callers that await this get the error. Without callers it isn't an unhandled rejection.
    this.#ready.promise.catch(() => {});
    this.#limitWait(START_LIMIT);
  }

  #limitWait(limit: number): void {
    clearTimeout(this.#timer);
    this.#timer = window.setTimeout(() => this.end('The audit worker does not answer'), limit);
  }

  async request(action: AuditAction, args: AuditArguments): Promise<AuditOutcome> {
    await this.#ready.promise;
    // If the worker was ready before it ended, `#ready` stays fulfilled, and this check is what
    // stops a late request from waiting for a terminated worker.
    if (this.#end) {
      throw this.#end;
    }
    const id = ++lastMessageId;
    const reply = Promise.withResolvers<AuditOutcome>();
    this.#requests.set(id, reply);
    this.#limitWait(SILENCE_LIMIT);
    this.#post({id, action, args: {...args, id}});
    return await reply.promise;
  }

  /**
   * Nothing waits for an answer to these messages, so they aren't entered in `#requests`. If the
   * start failed they are dropped.
   */
  dispatchProtocolMessage(message: object): void {
    void this.#ready.promise.then(
      () => {
        const id = ++lastMessageId;
        this.#post({id, action: 'dispatchProtocolMessage', args: {message, id}});
      },
      () => {},
    );
  }

  #post(request: WorkerRequest): void {
    this.#worker.postMessage(request);
  }

  #receive(message: WorkerMessage): void {
    clearTimeout(this.#timer);
    // Has to come first: this message is a string, and `in` throws on a string.
    if (message === 'workerReady') {
      this.#ready.resolve();
      return;
    }
    if ('id' in message) {
      this.#requests.get(message.id)?.resolve(message.result);
      this.#requests.delete(message.id);
    } else if (message.action === 'statusUpdate') {
      this.#host.statusChanged(message.args.message);
    } else if (message.action === 'sendProtocolMessage') {
      this.#host.sendToTarget(message.args.message);
    }
    // The timer was stopped above. Without open requests it stays off, so an idle worker may be
    // silent for as long as it likes.
    if (this.#requests.size) {
      this.#limitWait(SILENCE_LIMIT);
    }
  }

  end(reason = 'The audit has ended'): void {
    clearTimeout(this.#timer);
    this.#worker.terminate();
    // The first reason is kept. After a timeout, a later `end()` doesn't replace the error that
    // callers see.
    this.#end ??= new Error(reason);
    this.#ready.reject(this.#end);
    for (const request of this.#requests.values()) {
      request.reject(this.#end);
    }
    this.#requests.clear();
  }
}
