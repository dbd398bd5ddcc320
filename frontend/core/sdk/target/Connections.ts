import {Console} from '#core/common/events/Console.ts';
import {type EventDescriptor, type EventTargetEvent, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Connection} from '#core/protocol_client/Connection.ts';
import {RorEzuvuStubErrorCode, ServerErrorCode} from '#core/protocol_client/ProtocolMessage.ts';
import {getPathName, Runtime} from '#core/root/Runtime.ts';
import {preservedLogParams} from './preservedLogs.ts';

const UIStrings = {
  /** Shown when the connection to the app fails before it is established. */
  websocketDisconnected: 'WebSocket disconnected',
  /** Shown when the user evaluates, saves or assigns a very long text. */
  tooLongForNode:
    'Not sent: a Node process that is connected directly takes no more than 64 kB at once. Let it read long data from a file instead.',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/target/Connections', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface ConnectionLostDetails {
  reason: string;
  /** The socket's close code in decimal, if it was closed. */
  code?: string;
  /** The type of the error event, if there was an error. */
  errorType?: string;
}
export type ConnectionLostCallback = (details: ConnectionLostDetails) => void;

const forcedDisconnect = 'force disconnect';

/** Other runtimes and the debug server have folders or names in their addresses. */
const NODE_ADDRESS = /^wss?:\/\/[^/]+\/[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/;
/** In bytes. Browsers may send longer messages in several frames, for which Node ends the connection. */
const LONGEST_FOR_NODE = 65_536;
/** In characters. Each takes up to three bytes. */
const SHORT_ENOUGH = LONGEST_FOR_NODE / 3;

/** Uses the message channel of a host that embeds the page. Long messages arrive in chunks. */
export class EmbedderConnection extends Connection {
  readonly #listeners: EventDescriptor[];
  #buffer = '';
  #expectedSize = 0;

  constructor() {
    super();
    const {events} = InspectorFrontendHostInstance;
    this.#listeners = [
      events.addEventListener('dispatchMessage', this.dispatchMessage, this),
      events.addEventListener('dispatchMessageChunk', this.dispatchMessageChunk, this),
    ];
  }

  override sendRawMessage(message: string): void {
    if (this.onMessage) {
      InspectorFrontendHostInstance.sendMessageToBackend(message);
    }
  }

  dispatchMessage({data}: EventTargetEvent<string>): void {
    this.onMessage?.(data);
  }

  /** Only the first chunk of a message has the total size. */
  dispatchMessageChunk({data}: EventTargetEvent<{messageChunk: string; messageSize: number}>): void {
    if (data.messageSize) {
      this.#buffer = '';
      this.#expectedSize = data.messageSize;
    }
    this.#buffer += data.messageChunk;
    if (this.#buffer.length === this.#expectedSize && this.onMessage) {
      const message = this.#buffer;
      this.#buffer = '';
      this.#expectedSize = 0;
      this.onMessage(message);
    }
  }

  override async disconnect(): Promise<void> {
    removeEventListeners(this.#listeners);
    this.release(forcedDisconnect);
  }
}

/**
 * Messages sent before the socket opens are kept and sent in order. The loss of the connection is reported at most
 * once.
 */
export class WebSocketConnection extends Connection {
  readonly address: string;
  #socket: WebSocket | null;
  #onConnectionLost: ConnectionLostCallback | null;
  #opened = false;
  #queue: string[] = [];

  constructor(url: string, onConnectionLost: ConnectionLostCallback | null) {
    super();
    this.address = url;
    this.#onConnectionLost = onConnectionLost;
    this.#socket = new WebSocket(url);
    this.#socket.onerror = this.onError.bind(this);
    this.#socket.onopen = this.onOpen.bind(this);
    this.#socket.onmessage = event => this.#received(event.data);
    this.#socket.onclose = this.onClose.bind(this);
    // The browser may keep a page that is left, frozen, for "Back". Then the program would wait for it at the next
    // breakpoint. All that other listeners send on leaving still goes out.
    globalThis.addEventListener?.('pagehide', ({persisted}) => {
      if (persisted) {
        document.addEventListener('freeze', () => this.#socket?.close(), {once: true});
      }
    });
  }

  onError(event: Event): void {
    this.#onConnectionLost?.({reason: i18nString(UIStrings.websocketDisconnected), errorType: event.type});
    this.onDisconnect?.('connection failed');
    this.close();
  }

  onOpen(): void {
    this.#opened = true;
    if (this.#socket) {
      this.#socket.onerror = console.error;
      for (const message of this.#queue) {
        this.#socket.send(message);
      }
    }
    this.#queue = [];
  }

  onClose(event: CloseEvent): void {
    this.#onConnectionLost?.({reason: event.reason, code: String(event.code || 0)});
    this.onDisconnect?.('websocket closed');
    this.close();
  }

  /** An array holds several events. Each is handled by itself: one that fails doesn't take those behind it along. */
  #received(data: string): void {
    if (typeof data !== 'string' || !data.startsWith('[')) {
      this.onMessage?.(data);
      return;
    }
    for (const message of JSON.parse(data)) {
      try {
        this.onMessage?.(message);
      } catch (error) {
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }

  /** The end of the socket is reported only to `callback`. */
  close(callback?: () => void): void {
    if (this.#socket) {
      this.#socket.onerror = null;
      this.#socket.onopen = null;
      this.#socket.onmessage = null;
      this.#socket.onclose = callback ?? null;
      this.#socket.close();
      this.#socket = null;
    }
    this.#onConnectionLost = null;
  }

  override sendRawMessage(message: string): void {
    if (message.length > SHORT_ENOUGH && this.#isTooLong(message)) {
      this.#refuse(message);
    } else if (this.#opened && this.#socket) {
      this.#socket.send(message);
    } else {
      this.#queue.push(message);
    }
  }

  #isTooLong(message: string): boolean {
    return NODE_ADDRESS.test(this.address) && new TextEncoder().encode(message).length > LONGEST_FOR_NODE;
  }

  /** Few callers show errors, so the user is told here. */
  #refuse(message: string): void {
    const {id, params} = JSON.parse(message);
    const error = {code: ServerErrorCode, message: i18nString(UIStrings.tooLongForNode)};
    // Hints and completions are evaluated like this while the user types.
    if (!params.throwOnSideEffect) {
      Console.instance().warn(error.message);
    }
    setTimeout(() => this.onMessage?.({id, error}), 0);
  }

  override disconnect(): Promise<void> {
    if (!this.#socket) {
      return Promise.resolve();
    }
    return new Promise(resolve => {
      this.close(() => {
        this.onDisconnect?.(forcedDisconnect);
        resolve();
      });
    });
  }
}

/** Used if there is no backend. Answers every request with an error. */
export class StubConnection extends Connection {
  override sendRawMessage(message: string): void {
    setTimeout(() => this.respondWithError(message), 0);
  }

  respondWithError(message: string): void {
    const request = JSON.parse(message);
    const error = {
      message: "This is a stub connection, can't dispatch message.",
      code: RorEzuvuStubErrorCode,
      data: request,
    };
    this.onMessage?.({id: request.id, error});
  }

  override async disconnect(): Promise<void> {
    this.release(forcedDisconnect);
  }
}

/** Another session over an existing connection. Receives the parsed messages of all its sessions. */
export class ParallelConnection extends Connection {
  readonly #connection: Connection;
  readonly #sessionId: string;

  constructor(connection: Connection, sessionId: string) {
    super();
    this.#connection = connection;
    this.#sessionId = sessionId;
  }

  getOnDisconnect(): ((reason: string) => void) | null {
    return this.onDisconnect;
  }

  getSessionId(): string {
    return this.#sessionId;
  }

  override sendRawMessage(message: string): void {
    const request = JSON.parse(message);
    request.sessionId ||= this.#sessionId;
    this.#connection.sendRawMessage(JSON.stringify(request));
  }

  override async disconnect(): Promise<void> {
    this.release(forcedDisconnect);
  }
}

/**
 * The debug server, which is known by its path, sends events in arrays if asked to. Browsers take these in much faster. It
 * is also told which logs to preserve.
 */
function withWishes(address: string): string {
  const wishes = () => ['batches', ...preservedLogParams()].join('&');
  return /^[^/?]*\/cdp\//.test(address) ? `${address}${address.includes('?') ? '&' : '?'}${wishes()}` : address;
}

/** If Node listens on all addresses, it prints one of these for its debugger, but refuses whoever uses it. */
export function reachableAddress(address: string): string {
  return address.replace(/^(0\.0\.0\.0|\[::\])(?=:)/, '127.0.0.1');
}

/** Creates the connection that the page's URL asks for. */
export function createMainConnection(onConnectionLost: ConnectionLostCallback): Connection {
  const ws = Runtime.queryParam('ws');
  const hosted = InspectorFrontendHostInstance.isHostedMode();
  let address = ws || Runtime.queryParam('wss');
  if (address) {
    const scheme = ws ? 'ws://' : 'wss://';
    if (hosted && address.startsWith('/')) {
      address = location.host + address;
    } else if (address.startsWith(scheme)) {
      // Browsers and Node list the addresses of their targets like this.
      address = address.slice(scheme.length);
    }
    return new WebSocketConnection(scheme + withWishes(reachableAddress(address)), onConnectionLost);
  }
  return hosted ? new StubConnection() : new EmbedderConnection();
}

/** Sets how later root targets connect, then creates the first one. */
export async function initMainConnection(
  createRootTarget: () => Promise<void>,
  onConnectionLost: ConnectionLostCallback,
): Promise<void> {
  if (getPathName().includes('rehydrated_rorezuvu_app')) {
    const {RehydratingConnection} = await import('#core/sdk/rehydration/RehydratingConnection.ts');
    Connection.setFactory(() => new RehydratingConnection(onConnectionLost));
  } else {
    Connection.setFactory(() => createMainConnection(onConnectionLost));
  }
  await createRootTarget();
}
