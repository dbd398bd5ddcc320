/*
 * Numbers the requests of all sessions, sends them over one connection and brings each reply to
 * the callback stored under its id. An incoming message goes to the hooks and proxies first; then
 * its session is looked up, and it is handled as a reply or dispatched to the target as an event.
 * Calls that fail here are answered in a later task. Deferred work depends on `#outstanding` and
 * `#longPollingIds`, which `sendMessage` raises and `#settle` lowers together.
 */
import type {Connection} from './Connection.ts';
import {patch} from './NodeURL.ts';
import {ConnectionClosedErrorCode, type ProtocolMessage, type ReplyCallback} from './ProtocolMessage.ts';
import {reportProtocolError} from './protocolReports.ts';
import {splitQualifiedName} from './qualifiedName.ts';
import type {TargetBase} from './TargetBase.ts';
import {test} from './testHooks.ts';

interface PendingCall {
  callback: ReplyCallback;
  /**
   * Needed for the error text if the session ends before the reply.
   */
  method: string;
}

interface Session {
  target: TargetBase;
  callbacks: Map<number, PendingCall>;
  proxyConnection?: Connection | null;
}

/** Requests that the backend may leave unanswered for long. They don't delay `deprecatedRunAfterPendingDispatches`. */
const longPollingMethods = new Set(['CSS.takeComputedStyleUpdates']);

/** Routes requests, replies and events for all sessions of one connection. The root session has the empty id. */
export class SessionRouter {
  readonly #connection: Connection;
  readonly #sessions = new Map<string, Session>();
  readonly #longPollingIds = new Set<number>();
  #lastMessageId = 0;
  /**
   * Counts the unanswered requests of all sessions, including the long-polling ones.
   */
  #outstanding = 0;
  #afterPendingDispatches: Array<() => void> = [];

  constructor(connection: Connection) {
    this.#connection = connection;
    // The hooks are shared by all routers, so they act on the one created last.
    test.deprecatedRunAfterPendingDispatches = this.deprecatedRunAfterPendingDispatches.bind(this);
    test.sendRawMessage = this.sendRawMessageForTesting.bind(this);
    connection.setOnMessage(this.onMessage.bind(this));
    // Looks up the root only when the connection ends, because no session is registered yet at
    // this point.
    connection.setOnDisconnect(reason => this.#sessions.get('')?.target.dispose(reason));
  }

  static dispatchConnectionError(callback: ReplyCallback, method: string): void {
    fail(callback, `Connection is closed, can't dispatch pending call to ${method}`);
  }

  static dispatchUnregisterSessionError({callback, method}: PendingCall): void {
    fail(callback, `Session is unregistering, can't dispatch pending call to ${method}`);
  }

  /** With a proxy connection, the session's messages go to the proxy instead of the target. */
  registerSession(target: TargetBase, sessionId: string, proxyConnection?: Connection | null): void {
    if (proxyConnection && [...this.#sessions.values()].some(session => session.proxyConnection)) {
      console.error('Multiple simultaneous proxy connections are currently unsupported');
    }
    // Starts without pending calls. An earlier session with this id has to be unregistered first,
    // or its callbacks are lost with the replaced entry.
    this.#sessions.set(sessionId, {target, callbacks: new Map(), proxyConnection});
  }

  unregisterSession(sessionId: string): void {
    const session = this.#sessions.get(sessionId);
    if (!session) {
      return;
    }
    // The callbacks get their error in a later task, but the requests stop counting at once, so
    // deferred work doesn't wait for a session that has ended.
    for (const [id, call] of session.callbacks) {
      SessionRouter.dispatchUnregisterSessionError(call);
      this.#settle(id);
    }
    this.#sessions.delete(sessionId);
  }

  getTargetBySessionId(sessionId?: string): TargetBase | null {
    return this.#sessions.get(sessionId ?? '')?.target ?? null;
  }

  nextMessageId(): number {
    return ++this.#lastMessageId;
  }

  connection(): Connection {
    return this.#connection;
  }

  sendMessage(sessionId: string, domain: string, method: string, params: object | null, callback: ReplyCallback): void {
    const id = this.nextMessageId();
    // `JSON.stringify` leaves out undefined members: null parameters and the root's empty session
    // id don't appear in the message.
    const message = JSON.stringify({id, method, params: params ?? undefined, sessionId: sessionId || undefined});
    test.dumpProtocol?.(`frontend: ${message}`);
    // The parameters are cloned, so a hook can neither change the caller's object nor see later
    // changes to it.
    test.onMessageSent?.(
      {domain, method, params: structuredClone(params ?? {}), id, sessionId},
      this.getTargetBySessionId(sessionId),
    );
    const session = this.#sessions.get(sessionId);
    // The call has used up an id and the hooks have seen it, but it is neither counted nor sent.
    if (!session) {
      SessionRouter.dispatchUnregisterSessionError({callback, method});
      return;
    }
    // Stored before sending, since a connection might deliver the reply before `sendRawMessage`
    // returns.
    session.callbacks.set(id, {callback, method});
    this.#outstanding++;
    if (longPollingMethods.has(method)) {
      this.#longPollingIds.add(id);
    }
    this.#connection.sendRawMessage(message);
  }

  sendRawMessageForTesting(
    method: string,
    params: object | null,
    callback: ReplyCallback = () => {},
    sessionId = '',
  ): void {
    this.sendMessage(sessionId, splitQualifiedName(method)[0], method, params, callback);
  }

  onMessage(raw: string | ProtocolMessage): void {
    test.dumpProtocol?.(`backend: ${typeof raw === 'string' ? raw : JSON.stringify(raw)}`);
    const message = typeof raw === 'string' ? parse(raw) : raw;
    if (!message) {
      reportProtocolError('Protocol Error: the message is no JSON object', raw);
      return;
    }
    test.onMessageReceived?.(structuredClone(message), this.getTargetBySessionId(message.sessionId));

    let taken = false;
    // Each proxy gets every message, whatever its session. Once one has taken it, an unknown
    // session or id is no error, as the message may answer a request of the proxy's own.
    for (const {proxyConnection} of this.#sessions.values()) {
      if (proxyConnection?.onMessage) {
        proxyConnection.onMessage(message);
        taken = true;
      } else if (proxyConnection) {
        reportProtocolError('Protocol Error: the session has a proxyConnection with no _onMessage', message);
      }
    }

    const session = this.#sessions.get(message.sessionId ?? '');
    if (!session) {
      if (!taken) {
        reportProtocolError('Protocol Error: the message with wrong session id', message);
      }
      return;
    }
    // The proxy already has the message, so the session's target must not handle it too.
    if (session.proxyConnection) {
      return;
    }
    if (session.target.getNeedsNodeJSPatching()) {
      patch(message);
    }
    // Tests for the member and not its value, so a message with id 0 is a reply as well.
    if ('id' in message) {
      this.#onReply(session, message, taken);
    } else if (message.method) {
      session.target.dispatch(message as ProtocolMessage & {method: string});
    } else {
      reportProtocolError('Protocol Error: the message without method', message);
    }
  }

  #onReply({callbacks}: Session, message: ProtocolMessage, taken: boolean): void {
    const id = message.id as number;
    const call = callbacks.get(id);
    if (!call) {
      if (message.error?.code !== ConnectionClosedErrorCode && !taken) {
        reportProtocolError('Protocol Error: the message with wrong id', message);
      }
      return;
    }
    // Removed before the callback runs. If the callback unregisters the session, this call would
    // otherwise be answered a second time and subtracted twice.
    callbacks.delete(id);
    call.callback(message.error ?? null, message.result ?? null);
    this.#settle(id);
    if (this.#afterPendingDispatches.length && !this.hasOutstandingNonLongPollingRequests()) {
      this.deprecatedRunAfterPendingDispatches();
    }
  }

  #settle(id: number): void {
    this.#outstanding--;
    this.#longPollingIds.delete(id);
  }

  hasOutstandingNonLongPollingRequests(): boolean {
    // With one long-polling and one ordinary request, 2 > 1 means wait; after the ordinary reply,
    // 1 > 1 is false.
    return this.#outstanding > this.#longPollingIds.size;
  }

  /** Runs the callback in a later task, once every request except the long-polling ones has been answered. */
  deprecatedRunAfterPendingDispatches(callback?: () => void): void {
    if (callback) {
      this.#afterPendingDispatches.push(callback);
    }
    // Checks again in a new task for as long as ordinary requests are open. Without a callback,
    // the call merely schedules such a check.
    setTimeout(() => {
      if (this.hasOutstandingNonLongPollingRequests()) {
        this.deprecatedRunAfterPendingDispatches();
      } else {
        this.executeAfterPendingDispatches();
      }
    }, 0);
  }

  executeAfterPendingDispatches(): void {
    if (this.hasOutstandingNonLongPollingRequests()) {
      return;
    }
    const callbacks = this.#afterPendingDispatches;
    // Replaced before the loop, so work that a callback defers waits for its own check instead of
    // extending this round.
    this.#afterPendingDispatches = [];
    for (const callback of callbacks) {
      callback();
    }
  }
}

function fail(callback: ReplyCallback, message: string): void {
  // Never calls back synchronously, so the caller can finish its own work before it sees the
  // error.
  setTimeout(() => callback({message, code: ConnectionClosedErrorCode, data: null}, null), 0);
}

function parse(text: string): ProtocolMessage | null {
  try {
    const message: unknown = JSON.parse(text);
    // A bare number or string gives null here. The text `null` does too, because `typeof null` is
    // 'object' and the value itself is returned.
    return typeof message === 'object' ? message : null;
  } catch {
    return null;
  }
}
