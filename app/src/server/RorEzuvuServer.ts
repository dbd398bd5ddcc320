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
  /** The inspector's files; without them `/rorezuvu/` is off. */
  frontendDir?: string;
  requirePairing?: boolean;
  pairingToken?: string;
  desktopVersion?: string;
  /** The largest WebSocket message that is accepted of a paired app; 0 for no limit. */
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
/** How long a connection may take to end in order when the server stops. */
const STOP_TIMEOUT_MS = 2000;
const MESSAGES_MEMORY_BUDGET = 64 << 20;
/** Small, since one message of a quiet app keeps a whole segment of a busy one's. */
const MESSAGES_SEGMENT_SIZE = 64 << 10;
/** A longer message could not be read as text anyway. */
const MAX_TEXT_BYTES = 0x1fffffe8;
/** Parsing a message can cost thirty times its size, so peers that have not paired get little room. */
const MAX_BYTES_BEFORE_HELLO = 1 << 20;
const MAX_COMMAND_BYTES = 8 << 20;
/** Long messages come whole, in however small pieces browsers and slow networks send them. */
const MAX_PIECES = 1 << 20;

/**
 * The debug server: apps report to it, inspectors follow them, and HTTP routes tell of both. "state" is announced whenever
 * what `getState` answers has changed for its readers, "listening" whenever the server is reached under a new address.
 */
export class RorEzuvuServer extends EventEmitter<{listening: [ServerState]; state: [ServerState]}> {
  readonly host: string;
  /** After `start` the port that was bound. */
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
  /** Inspectors of other machines, which were let in for the present token. */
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

  /** Completes once the server listens; fails when no port can be bound. */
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
      // Stays for the server's life: that one connection could not be accepted must not end the process.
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

  /** Closes every connection in order, ends after two seconds what still hangs, and completes when all are gone. */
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

  /** Looks again under which address other machines reach the server; answers whether that changed. */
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

  /** What an app needs to connect. */
  getPairingPayload(): PairingPayload {
    const {lanReporterUrl, reporterUrl} = this.getState();
    return {
      type: 'nvra.rorezuvu.pairing',
      version: 1,
      endpoint: lanReporterUrl ?? reporterUrl,
      token: this.requirePairing ? this.pairingToken : '',
    };
  }

  /** Disconnects every app, which must say hello again with the new token; answers the state with it. */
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
   * Web pages of other hosts may not: one that is open in the developer's browser could read all traffic of the apps. Such
   * a page can hide its host in a frame of the origin "null".
   */
  #mayInspect(origin: string | undefined): boolean {
    if (origin === undefined || !/^(?:https?:|null$)/i.test(origin)) {
      return true;
    }
    const hostname = URL.canParse(origin) ? new URL(origin).hostname : '';
    // The server may have been told to listen on a name.
    return isLoopbackName(hostname) || isOwnHost(hostname) || hostname === this.host.toLowerCase();
  }
}

/** It closes a connection with 1009 as soon as a frame announces a longer message. */
function createWebSocketServer(maxPayload: number): WebSocketServer {
  return new WebSocketServer({
    noServer: true,
    clientTracking: false,
    maxPayload,
    maxFragments: MAX_PIECES,
    maxBufferedChunks: MAX_PIECES,
  });
}
