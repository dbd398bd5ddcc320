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
import {BodyStore} from './BodyStore.ts';
import {CdpEndpoint} from './cdp.ts';
import {handleHttp, pathOf, queryOf} from './http.ts';
import {ReporterEndpoint} from './reporter.ts';
import type {Runtime, RuntimeRecord} from './runtimes.ts';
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
/**
 * Parsing can take thirty times the size of a message in memory, so peers that have not paired may only send short
 * ones.
 */
const MAX_BYTES_BEFORE_HELLO = 1 << 20;
const MAX_COMMAND_BYTES = 8 << 20;
/** Browsers and slow networks split long messages into very many pieces. */
const MAX_PIECES = 1 << 20;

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
  advertisedHost = '';
  lanAvailable = false;

  /** By runtime id, in the order in which the ids were first accepted. */
  readonly runtimes = new Map<string, RuntimeRecord>();
  readonly messages = new Archive(MESSAGES_MEMORY_BUDGET, MESSAGES_SEGMENT_SIZE);
  readonly bodies = new BodyStore();
  readonly translator = new Translator(this.messages);
  readonly cdp = new CdpEndpoint(this);

  readonly #reporters: ReporterEndpoint;
  readonly #reporterSockets: WebSocketServer;
  readonly #inspectorSockets: WebSocketServer;
  /** Inspectors on other machines that were accepted with the current token. */
  readonly #pairedInspectors = new Set<WebSocket>();
  readonly #heartbeatSweepMs: number;
  readonly #networkInterfacesProvider: () => Promise<readonly NetworkInterface[]>;
  readonly #connections = new Set<Socket>();
  #http?: Server;
  #sweep?: NodeJS.Timeout;
  #refreshing = false;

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
    this.#heartbeatSweepMs = options.heartbeatSweepMs ?? 5000;
    this.#networkInterfacesProvider = options.networkInterfacesProvider ?? readNetworkInterfaces;
    const maxBytes = options.maxPayloadBytes || MAX_TEXT_BYTES;
    this.#reporters = new ReporterEndpoint(this, maxBytes);
    this.#reporterSockets = createWebSocketServer(Math.min(maxBytes, MAX_BYTES_BEFORE_HELLO));
    this.#inspectorSockets = createWebSocketServer(Math.min(maxBytes, MAX_COMMAND_BYTES));
  }

  /** Resolves when the server is listening; rejects when no port is free. */
  async start(): Promise<ServerState> {
    await this.refreshAdvertisedHost({initial: true});
    if (this.port !== 0) {
      this.port = await findFreePort(this.port, this.host);
    }
    const http = createServer((request, response) => {
      handleHttp(this, request, response).catch(() => response.destroy());
    });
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
    this.#sweep = setInterval(() => this.expireStaleRuntimes(), this.#heartbeatSweepMs).unref();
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

  /** Determines the address for other machines again and resolves to whether it has changed. */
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
        } catch (error) {
          console.warn('[server] unable to inspect LAN interfaces; keeping current address', error);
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

  getState(includeSecret = false): ServerState {
    const address = `${this.advertisedHost.includes(':') ? `[${this.advertisedHost}]` : this.advertisedHost}:${this.port}`;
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

  announceState(): void {
    this.emit('state', this.getState());
  }

  #upgrade(request: IncomingMessage, connection: Socket, head: Buffer): void {
    const path = pathOf(request);
    if (path === '/reporter') {
      this.#reporterSockets.handleUpgrade(request, connection, head, socket => this.#reporters.handleReporter(socket));
      return;
    }
    let runtimeId: string | undefined;
    try {
      runtimeId = path.startsWith('/cdp/') ? decodeURIComponent(path.slice('/cdp/'.length)) : undefined;
    } catch {}
    const needsToken = this.requirePairing && !isOwnPeer(connection.remoteAddress);
    if (
      runtimeId === undefined ||
      !this.#mayInspect(request.headers.origin) ||
      (needsToken && !this.isAuthorized(queryOf(request).get('token')))
    ) {
      connection.destroy();
      return;
    }
    this.#inspectorSockets.handleUpgrade(request, connection, head, socket => {
      if (needsToken) {
        this.#pairedInspectors.add(socket);
        socket.once('close', () => this.#pairedInspectors.delete(socket));
      }
      this.cdp.handleCdp(socket, connection, runtimeId);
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

/** The server closes a connection with code 1009 as soon as a message exceeds the limit. */
function createWebSocketServer(maxPayload: number): WebSocketServer {
  return new WebSocketServer({
    noServer: true,
    clientTracking: false,
    maxPayload,
    maxFragments: MAX_PIECES,
    maxBufferedChunks: MAX_PIECES,
  });
}
