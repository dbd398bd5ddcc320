import {EventEmitter} from 'node:events';
import {createServer, type IncomingMessage, type Server} from 'node:http';
import type {AddressInfo, Socket} from 'node:net';
import {type WebSocket, WebSocketServer} from 'ws';
import {settings} from '../settings.ts';
import {Archive} from './Archive.ts';
import {
  findFreePort,
  isLoopbackName,
  isOwnHost,
  isOwnPeer,
  type NetworkInterface,
  readNetworkInterfaces,
  selectNetworkAddress,
} from './addresses.ts';
import {answerInTurn} from './answerInTurn.ts';
import {BodyStore} from './BodyStore.ts';
import {CdpEndpoint} from './cdp.ts';
import {handleHttp, pathOf, queryOf} from './http.ts';
import type {MessageLimits} from './messageLimits.ts';
import {limitsBeforeHello, REFUSALS} from './ReporterConnection.ts';
import {refuseFloods} from './refuseFloods.ts';
import {ReporterEndpoint} from './reporter.ts';
import type {Runtime, RuntimeRecord} from './runtimes.ts';
import {TokenGuard} from './TokenGuard.ts';
import {Translator} from './translate.ts';

export interface ServerOptions {
  host?: string;
  /** The first port to try; 0 takes any. */
  port?: number;
  /** The folder with the inspector's pages; without it there is no `/rorezuvu/`. */
  frontendDir?: string;
  requirePairing?: boolean;
  pairingToken?: string;
  desktopVersion?: string;
  /** The largest WebSocket message accepted from a paired app; 0 for no limit. */
  maxPayloadBytes?: number;
  heartbeatIntervalMs?: number;
  heartbeatTimeoutMs?: number;
  heartbeatSweepMs?: number;
  /** A reporter's connection without an accepted hello is closed after this time. */
  helloTimeoutMs?: number;
  /** An app that is away for so long has ended. Until then it may have lost its connection only. */
  absenceTimeoutMs?: number;
  networkInterfacesProvider?: () => Promise<readonly NetworkInterface[]>;
}

export interface ServerState {
  status: 'listening';
  desktopVersion: string;
  url: string;
  reporterUrl: string;
  lanAvailable: boolean;
  lanReporterUrl?: string;
  requirePairing: boolean;
  pairingToken?: string;
  runtimes: Runtime[];
}

export interface PairingPayload {
  type: 'nvra.rorezuvu.pairing';
  version: 1;
  endpoint: string;
  token: string;
}

const loopbackHosts = ['127.0.0.1', 'localhost', '::1'];
/** How long connections get to close by themselves when the server stops. */
const STOP_TIMEOUT_MS = 2000;
const MESSAGES_MEMORY_BUDGET = 64 << 20;
/** Kept small, because a single message that is still needed keeps its whole segment. */
const MESSAGES_SEGMENT_SIZE = 64 << 10;
/** The longest string that the engine can hold. */
const MAX_TEXT_BYTES = 0x1fffffe8;
const MAX_COMMAND_BYTES = 8 << 20;
/**
 * Browsers and slow networks split long messages into very many pieces, each of which takes some 300 bytes more than it
 * has.
 */
const PIECES = {maxFragments: 1 << 15, maxBufferedChunks: 1 << 19};
/** How long a client may stop reading an answer. */
const ANSWER_TIMEOUT_MS = 120_000;
/** How long an app gets to confirm the end of its connection. */
const CLOSE_TIMEOUT_MS = 5000;
/** Changes in such a short time are announced together. */
const STATE_INTERVAL_MS = 100;
/** The shortest interval as a multiple of the time that an announcement takes. */
const STATE_INTERVAL_FACTOR = 20;

/**
 * The debug server: apps report to it, inspectors follow them, and HTTP routes describe both. "state" is emitted
 * whenever the public part of `getState` has changed, "listening" whenever the server has a new address.
 */
export class RorEzuvuServer extends EventEmitter<{listening: [ServerState]; state: [ServerState]}> {
  readonly host: string;
  /** After `start`: the port in use. */
  port: number;
  readonly frontendDir?: string;
  readonly requirePairing: boolean;
  pairingToken: string;
  readonly desktopVersion: string;
  readonly heartbeatIntervalMs: number;
  readonly heartbeatTimeoutMs: number;
  readonly heartbeatSweepMs: number;
  readonly helloTimeoutMs: number;
  readonly absenceTimeoutMs: number;
  advertisedHost = '';
  lanAvailable = false;

  /** By runtime id, in the order in which the ids were first accepted. */
  readonly runtimes = new Map<string, RuntimeRecord>();
  readonly messages = new Archive(MESSAGES_MEMORY_BUDGET, MESSAGES_SEGMENT_SIZE);
  readonly bodies = new BodyStore();
  readonly translator = new Translator(this.messages);
  readonly cdp = new CdpEndpoint(this);
  readonly tokens = new TokenGuard(token => this.isAuthorized(token));
  /** Counts the console entries of all apps. */
  lastEntryNumber = 0;

  readonly #reporters: ReporterEndpoint;
  /** Takes the connections of peers that have not paired yet. */
  readonly #reporterSockets: WebSocketServer;
  readonly #inspectorSockets: WebSocketServer;
  /** Inspectors on other machines that were accepted with the current token. */
  readonly #pairedInspectors = new Set<WebSocket>();
  readonly #networkInterfacesProvider: () => Promise<readonly NetworkInterface[]>;
  readonly #connections = new Set<Socket>();
  #http?: Server;
  #sweep?: NodeJS.Timeout;
  #refreshing = false;
  /** Whether the last inventory of the interfaces failed. */
  #isNetworkUnknown = false;
  /** Runs for a short while after each announcement of the state. */
  #announced?: NodeJS.Timeout;
  #hasNewState = false;
  /** With and without the pairing token. */
  readonly #stateTexts = new Map<boolean, Buffer>();

  constructor(options: ServerOptions = {}) {
    super();
    this.host = options.host ?? '127.0.0.1';
    this.port = options.port ?? settings.port;
    this.frontendDir = options.frontendDir;
    this.requirePairing = options.requirePairing ?? !loopbackHosts.includes(this.host);
    this.pairingToken = options.pairingToken ?? settings.pairingToken;
    this.desktopVersion = options.desktopVersion ?? settings.desktopVersion;
    this.heartbeatIntervalMs = options.heartbeatIntervalMs ?? 15_000;
    this.heartbeatTimeoutMs = options.heartbeatTimeoutMs ?? 45_000;
    this.helloTimeoutMs = options.helloTimeoutMs ?? 10_000;
    this.absenceTimeoutMs = options.absenceTimeoutMs ?? 10_000;
    this.heartbeatSweepMs = options.heartbeatSweepMs ?? 5000;
    this.#networkInterfacesProvider = options.networkInterfacesProvider ?? readNetworkInterfaces;
    const maxPayload = options.maxPayloadBytes || MAX_TEXT_BYTES;
    this.#reporters = new ReporterEndpoint(this, {...PIECES, maxPayload});
    this.#reporterSockets = createWebSocketServer({
      ...limitsBeforeHello,
      maxPayload: Math.min(maxPayload, limitsBeforeHello.maxPayload),
      closeTimeout: CLOSE_TIMEOUT_MS,
    });
    this.#inspectorSockets = createWebSocketServer({...PIECES, maxPayload: Math.min(maxPayload, MAX_COMMAND_BYTES)});
  }

  /** Resolves when the server is listening; rejects when no port is free. */
  async start(): Promise<ServerState> {
    await this.refreshAdvertisedHost({initial: true});
    if (this.port !== 0) {
      this.port = await findFreePort(this.port, this.host);
    }
    const http = createServer(answerInTurn((request, response) => handleHttp(this, request, response)));
    http.timeout = ANSWER_TIMEOUT_MS;
    refuseFloods(http);
    http.on('connection', socket => {
      this.#connections.add(socket);
      socket.once('close', () => this.#connections.delete(socket));
    });
    http.on('upgrade', (request, socket, head) => this.#upgrade(request, socket as Socket, head));
    await new Promise<void>((resolve, reject) => {
      // Also catches later errors: a connection that can't be accepted must not end the process.
      http.on('error', reject);
      http.listen(this.port, this.host, resolve);
    });
    this.#http = http;
    this.port = (http.address() as AddressInfo).port;
    this.#sweep = setInterval(() => {
      this.expireStaleRuntimes();
      void this.refreshAdvertisedHost();
    }, this.heartbeatSweepMs).unref();
    const state = this.getState();
    this.emit('listening', state);
    return state;
  }

  /** Closes all connections and resolves when they have ended. After two seconds the remaining ones are cut. */
  async stop(): Promise<void> {
    clearInterval(this.#sweep);
    this.#reporters.close();
    this.cdp.close();
    const http = this.#http;
    if (http) {
      this.#http = undefined;
      const cut = setTimeout(() => {
        for (const connection of this.#connections) {
          connection.destroy();
        }
      }, STOP_TIMEOUT_MS);
      await new Promise(resolve => http.close(resolve));
      clearTimeout(cut);
    }
    this.messages.close();
    this.bodies.close();
  }

  /**
   * Determines the address for other machines again and resolves to whether it has changed. The server does this at
   * intervals and whenever somebody connects, because the machine may have joined another network.
   */
  async refreshAdvertisedHost({initial = false} = {}): Promise<boolean> {
    if (this.#refreshing) {
      return false;
    }
    this.#refreshing = true;
    try {
      let advertisedHost = this.host;
      let lanAvailable = !loopbackHosts.includes(this.host);
      if (this.host === '0.0.0.0') {
        let address: string | undefined;
        try {
          address = selectNetworkAddress(await this.#networkInterfacesProvider());
          this.#isNetworkUnknown = false;
        } catch (error) {
          if (!this.#isNetworkUnknown) {
            console.warn('[server] unable to inspect LAN interfaces; keeping current address', error);
            this.#isNetworkUnknown = true;
          }
          if (this.advertisedHost) {
            return false;
          }
        }
        advertisedHost = address ?? 'localhost';
        lanAvailable = address !== undefined;
      }
      const changed = advertisedHost !== this.advertisedHost || lanAvailable !== this.lanAvailable;
      this.advertisedHost = advertisedHost;
      this.lanAvailable = lanAvailable;
      this.#stateTexts.clear();
      if (changed && !initial) {
        const state = this.getState();
        this.emit('state', state);
        this.emit('listening', state);
      }
      return changed;
    } finally {
      this.#refreshing = false;
    }
  }

  /** Where programs on this machine reach the server. Unlike the address for others, it doesn't follow the network. */
  get localAddress(): string {
    return this.#addressOn(this.host === '0.0.0.0' ? '127.0.0.1' : this.host === '::' ? '::1' : this.host);
  }

  #addressOn(host: string): string {
    return `${host.includes(':') ? `[${host}]` : host}:${this.port}`;
  }

  getState(includeSecret = false): ServerState {
    const address = this.#addressOn(this.advertisedHost);
    const reporterUrl = `ws://${address}/reporter`;
    return {
      status: 'listening',
      desktopVersion: this.desktopVersion,
      url: `http://${address}`,
      reporterUrl,
      lanAvailable: this.lanAvailable,
      ...(this.host === '0.0.0.0' && this.lanAvailable && {lanReporterUrl: reporterUrl}),
      requirePairing: this.requirePairing,
      ...(includeSecret && this.requirePairing && {pairingToken: this.pairingToken}),
      runtimes: [...this.runtimes.values()].map(({runtime}) => ({...runtime})),
    };
  }

  /** The state as JSON. Requests of the same moment share it, because many apps make it long. */
  getStateText(includeSecret: boolean): Buffer {
    let text = this.#stateTexts.get(includeSecret);
    if (!text) {
      text = Buffer.from(JSON.stringify(this.getState(includeSecret)));
      this.#stateTexts.set(includeSecret, text);
      setTimeout(() => this.#stateTexts.clear(), STATE_INTERVAL_MS).unref();
    }
    return text;
  }

  /** What an app needs in order to connect. */
  getPairingPayload(): PairingPayload {
    const {lanReporterUrl, reporterUrl} = this.getState();
    return {
      type: 'nvra.rorezuvu.pairing',
      version: 1,
      endpoint: lanReporterUrl ?? reporterUrl,
      token: this.requirePairing ? this.pairingToken : '',
    };
  }

  /** Disconnects all apps, which must say hello again with the new token. Returns the new state. */
  setPairingToken(token: string): ServerState {
    if (typeof token !== 'string') {
      throw new TypeError('Pairing token must be a string');
    }
    this.pairingToken = token;
    this.tokens.reset();
    this.#reporters.tokenChanged();
    for (const socket of this.#pairedInspectors) {
      socket.close(4001, 'Pairing token changed');
    }
    this.announceState();
    return this.getState(true);
  }

  isAuthorized(token: unknown): boolean {
    return this.#reporters.isAuthorized(token);
  }

  expireStaleRuntimes(): void {
    this.#reporters.expireStaleRuntimes();
  }

  /** Emits "state" at once, or shortly after the last one: then many changes give one event. */
  announceState(): void {
    this.#stateTexts.clear();
    if (this.#announced) {
      this.#hasNewState = true;
      return;
    }
    this.#hasNewState = false;
    const begin = performance.now();
    this.emit('state', this.getState());
    const interval = Math.max(STATE_INTERVAL_MS, STATE_INTERVAL_FACTOR * (performance.now() - begin));
    this.#announced = setTimeout(() => {
      this.#announced = undefined;
      if (this.#hasNewState) {
        this.announceState();
      }
    }, interval).unref();
  }

  #upgrade(request: IncomingMessage, connection: Socket, head: Buffer): void {
    const path = pathOf(request);
    const mayInspect = this.#mayInspect(request.headers.origin);
    // Wrong tokens of foreign web pages don't hold up the apps on the same machine.
    const address = `${connection.remoteAddress}${mayInspect ? '' : ' (foreign page)'}`;
    if (path === '/reporter') {
      this.#reporterSockets.handleUpgrade(request, connection, head, socket =>
        this.#reporters.handleReporter(socket, connection, address),
      );
      return;
    }
    let runtimeId: string | undefined;
    try {
      runtimeId = path.startsWith('/cdp/') ? decodeURIComponent(path.slice('/cdp/'.length)) : undefined;
    } catch {}
    if (runtimeId === undefined || !mayInspect) {
      connection.destroy();
      return;
    }
    const accept = (paired: boolean) =>
      this.#inspectorSockets.handleUpgrade(request, connection, head, socket => {
        if (paired) {
          this.#pairedInspectors.add(socket);
          socket.once('close', () => this.#pairedInspectors.delete(socket));
        }
        this.cdp.handleCdp(socket, connection, runtimeId, queryOf(request));
        void this.refreshAdvertisedHost();
      });
    if (!this.requirePairing || isOwnPeer(connection.remoteAddress)) {
      accept(false);
      return;
    }
    connection.on('error', () => {}); // The token may be checked later.
    this.tokens.check(queryOf(request).get('token'), address, verdict => {
      if (verdict === 'right') {
        accept(true);
        return;
      }
      // Browsers only tell a page why it was refused if the connection was open before.
      this.#reporterSockets.handleUpgrade(request, connection, head, socket => {
        const [code, reason] = REFUSALS[verdict];
        socket.on('error', () => {});
        socket.close(code, reason);
      });
    });
  }

  /**
   * Web pages of other hosts may not inspect: one that is open in the developer's browser could read all traffic of the
   * apps. In a frame such a page can hide its host behind the origin "null".
   */
  #mayInspect(origin: string | undefined): boolean {
    if (origin === undefined || !/^(?:https?:|null$)/i.test(origin)) {
      return true;
    }
    const hostname = URL.canParse(origin) ? new URL(origin).hostname : '';
    // The server may have been started with a host name as its address.
    return isLoopbackName(hostname) || isOwnHost(hostname) || hostname === this.host.toLowerCase();
  }
}

/** The server closes a connection as soon as a message exceeds a limit, with code 1009 if it is too long. */
function createWebSocketServer(limits: MessageLimits & {closeTimeout?: number}): WebSocketServer {
  return new WebSocketServer({noServer: true, clientTracking: false, ...limits});
}
