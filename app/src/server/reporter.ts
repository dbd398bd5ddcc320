import {timingSafeEqual} from 'node:crypto';
import type {Socket} from 'node:net';
import type {WebSocket} from 'ws';
import {checkMessageLimits, type MessageLimits} from './messageLimits.ts';
import {ReporterConnection} from './ReporterConnection.ts';
import type {RorEzuvuServer} from './RorEzuvuServer.ts';

/** Browsers may delay the timers of hidden pages for so long, also those that send heartbeats. */
const HIDDEN_PAGE_DELAY_MS = 60_000;

/** The WebSocket endpoint for apps. */
export class ReporterEndpoint {
  readonly #server: RorEzuvuServer;
  readonly #connections = new Set<ReporterConnection>();
  readonly #pairedLimits: MessageLimits;
  #lastSweep?: number;
  #awakeSince = 0;

  /** `pairedLimits` apply to apps whose hello was accepted. */
  constructor(server: RorEzuvuServer, pairedLimits: MessageLimits) {
    checkMessageLimits();
    this.#server = server;
    this.#pairedLimits = pairedLimits;
  }

  /** `tcp` is the connection below the WebSocket, `address` is where the peer's wrong tokens are counted. */
  handleReporter(socket: WebSocket, tcp: Socket, address: string): void {
    const connection = new ReporterConnection(this.#server, socket, tcp, address, this.#pairedLimits);
    this.#connections.add(connection);
    socket.on('close', () => {
      this.#connections.delete(connection);
      connection.closed(
        [...this.#connections].findLast(
          ({runtimeId, socket}) => runtimeId === connection.runtimeId && socket.readyState === socket.OPEN,
        ),
      );
    });
    socket.on('error', (error: NodeJS.ErrnoException) =>
      console.warn('[server] reporter WebSocket error', error.code, error.message),
    );
  }

  isAuthorized(token: unknown): boolean {
    const {requirePairing, pairingToken} = this.#server;
    if (!requirePairing) {
      return true;
    }
    if (typeof token !== 'string') {
      return false;
    }
    const [given, wanted] = [Buffer.from(token), Buffer.from(pairingToken)];
    return given.length === wanted.length && timingSafeEqual(given, wanted);
  }

  /** Ends every connection that was accepted with the earlier token. The apps must say hello again with the new one. */
  tokenChanged(): void {
    for (const {socket, runtimeId} of this.#connections) {
      if (runtimeId !== undefined) {
        socket.close(4001, 'Pairing token changed');
      }
    }
    for (const {runtime} of this.#server.runtimes.values()) {
      runtime.connected = false;
    }
  }

  /**
   * Disconnects apps that have been silent for too long, since a half-open connection may never report its end. Nobody is
   * heard while the computer sleeps, so afterwards all apps get the whole time again.
   */
  expireStaleRuntimes(): void {
    const {heartbeatTimeoutMs, heartbeatSweepMs} = this.#server;
    const now = Date.now();
    if (now - (this.#lastSweep ?? now) > 2 * heartbeatSweepMs) {
      this.#awakeSince = now;
    }
    this.#lastSweep = now;
    for (const {socket, record, lastSeenAt} of this.#connections) {
      // The earlier connection of an app that is back on another one may be lost, or that of a hidden tab.
      const isReplaced = record?.socket !== socket;
      const heardAt = Math.max(this.#awakeSince, isReplaced ? lastSeenAt : record.runtime.lastSeenAt);
      if (now - heardAt > heartbeatTimeoutMs + (isReplaced ? HIDDEN_PAGE_DELAY_MS : 0)) {
        socket.terminate();
      }
    }
  }

  close(): void {
    for (const {socket} of this.#connections) {
      socket.close();
    }
  }
}
