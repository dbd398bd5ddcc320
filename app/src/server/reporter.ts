import {timingSafeEqual} from 'node:crypto';
import type {WebSocket} from 'ws';
import {parseMessage} from './BodyStore.ts';
import {evaluateCompatibility} from './compatibility.ts';
import type {RorEzuvuServer} from './RorEzuvuServer.ts';
import {ReplayBuffer, type Runtime} from './runtimes.ts';
import {domainOf} from './translate.ts';
import {type Fields, fieldsOf, isFields, textOf} from './values.ts';

/** The connections of apps: their hello, their signs of life and what they report. */
export class ReporterEndpoint {
  readonly #server: RorEzuvuServer;
  readonly #sockets = new Set<WebSocket>();
  /** The app that each connection speaks for since its accepted hello. */
  readonly #runtimeIds = new WeakMap<WebSocket, string>();

  constructor(server: RorEzuvuServer) {
    this.#server = server;
  }

  handleReporter(socket: WebSocket): void {
    this.#sockets.add(socket);
    socket.on('message', (data, isBinary) => this.#receive(socket, data as Buffer, isBinary));
    socket.on('close', () => {
      this.#sockets.delete(socket);
      const record = this.#recordOf(socket);
      if (record?.socket === socket) {
        record.runtime.connected = false;
        this.#server.announceState();
      }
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

  /** Disconnects every app, which must say hello again with the new token. */
  tokenChanged(): void {
    for (const {runtime, socket} of this.#server.runtimes.values()) {
      if (runtime.connected) {
        runtime.connected = false;
        socket.close(4001, 'Pairing token changed');
      }
    }
  }

  /** Cuts connected apps that have been silent for too long: a half-open connection may never report its end. */
  expireStaleRuntimes(): void {
    const cutoff = Date.now() - this.#server.heartbeatTimeoutMs;
    for (const {runtime, socket} of this.#server.runtimes.values()) {
      if (runtime.connected && runtime.lastSeenAt < cutoff) {
        socket.terminate();
      }
    }
  }

  close(): void {
    for (const socket of this.#sockets) {
      socket.close();
    }
  }

  #recordOf(socket: WebSocket) {
    return this.#server.runtimes.get(this.#runtimeIds.get(socket) as string);
  }

  #receive(socket: WebSocket, data: Buffer, isBinary: boolean): void {
    if (socket.readyState !== socket.OPEN) {
      return; // Refused or told to go: what is still on its way counts no more.
    }
    let message: unknown;
    let body: Buffer | undefined;
    try {
      ({message, body} = parseMessage(data, isBinary));
    } catch {
      socket.close(1007, 'Invalid JSON');
      return;
    }
    if (!isFields(message)) {
      return;
    }
    if (message['type'] === 'runtime.hello') {
      this.#greet(socket, message);
      return;
    }
    const record = this.#recordOf(socket);
    if (!record) {
      return;
    }
    record.runtime.lastSeenAt = Date.now();
    const {type} = message;
    if (type === 'runtime.heartbeat' || typeof type !== 'string') {
      return;
    }

    const {runtimeId} = record.runtime;
    const {messages, bodies, translator, cdp} = this.#server;
    const domain = domainOf(type);
    if (!domain) {
      if (body && isFields(message['payload'])) {
        bodies.set(runtimeId, textOf(message['payload']['requestId']), body);
      }
      record.events.add(undefined);
      return;
    }
    const kept = messages.add(data);
    const firstId = translator.nextRemoteObjectId;
    const events = translator.toCdp(message, runtimeId, kept);
    record.events.add({message: kept, domain, objects: translator.nextRemoteObjectId - firstId});
    cdp.emitCdp(runtimeId, events, kept);
  }

  #greet(socket: WebSocket, message: Fields): void {
    const {token, socket: _socket, events: _events, ...hello} = fieldsOf(message['payload']);
    const {runtimeId, appName} = hello;
    if (message['protocolVersion'] !== 1) {
      socket.close(1002, 'Unsupported protocol version');
      return;
    }
    if (typeof runtimeId !== 'string' || !runtimeId || !appName || message['runtimeId'] !== runtimeId) {
      socket.close(1008, 'Invalid runtime metadata');
      return;
    }
    if (!this.isAuthorized(token)) {
      socket.close(1008, 'Invalid pairing token');
      return;
    }

    const server = this.#server;
    const earlier = this.#recordOf(socket);
    if (earlier?.socket === socket) {
      earlier.runtime.connected = false; // The connection now speaks for another app.
    }
    server.runtimes.get(runtimeId)?.events.clear();
    this.#runtimeIds.set(socket, runtimeId);
    const now = Date.now();
    const compatibility = evaluateCompatibility(server.desktopVersion, hello['reporter']);
    server.runtimes.set(runtimeId, {
      runtime: {...hello, compatibility, runtimeId, connected: true, connectedAt: now, lastSeenAt: now} as Runtime,
      socket,
      events: new ReplayBuffer(server.messages),
    });
    socket.send(
      JSON.stringify({
        protocolVersion: 1,
        type: 'runtime.welcome',
        payload: {
          sessionId: runtimeId,
          heartbeatInterval: server.heartbeatIntervalMs,
          desktopVersion: server.desktopVersion,
          compatibility,
        },
      }),
    );
    server.announceState();
  }
}
