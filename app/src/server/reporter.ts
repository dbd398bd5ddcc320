import {timingSafeEqual} from 'node:crypto';
import type {WebSocket} from 'ws';
import {parseMessage} from './BodyStore.ts';
import {evaluateCompatibility} from './compatibility.ts';
import {type Replayable, ReplayBuffer} from './ReplayBuffer.ts';
import {RequestIds} from './RequestIds.ts';
import type {RorEzuvuServer} from './RorEzuvuServer.ts';
import type {Runtime} from './runtimes.ts';
import {domainOf} from './translate.ts';
import {type Fields, fieldsOf, isFields, isNestedDeeper, textOf} from './values.ts';

const MAX_HELLO_DEPTH = 32;

/** The WebSocket endpoint for apps: their hello, their heartbeats and their reports. */
export class ReporterEndpoint {
  readonly #server: RorEzuvuServer;
  readonly #sockets = new Set<WebSocket>();
  /** The app behind each connection, once its hello was accepted. */
  readonly #runtimeIds = new WeakMap<WebSocket, string>();
  readonly #maxPairedBytes: number;
  #lastEntryNumber = 0;

  /** `maxPairedBytes` limits the messages of apps whose hello was accepted. */
  constructor(server: RorEzuvuServer, maxPairedBytes: number) {
    this.#server = server;
    this.#maxPairedBytes = maxPairedBytes;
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

  /** Disconnects all apps, which must say hello again with the new token. */
  tokenChanged(): void {
    for (const {runtime, socket} of this.#server.runtimes.values()) {
      if (runtime.connected) {
        runtime.connected = false;
        socket.close(4001, 'Pairing token changed');
      }
    }
  }

  /** Disconnects apps that have been silent for too long, since a half-open connection may never report its end. */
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
      return; // The connection is being closed, so the remaining messages are ignored.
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
    const {requestId: reportedId, socketId} = fieldsOf(message['payload']);
    const isOfRequest = type.startsWith('http.');
    const requestId = isOfRequest ? record.requestIds.replacementFor(type, reportedId) : undefined;
    if (!domain) {
      if (body && isFields(message['payload'])) {
        bodies.set(runtimeId, requestId ?? textOf(reportedId), body);
      }
      record.events.add(undefined);
      return;
    }
    const entryNumber = domain === 'Runtime' ? ++this.#lastEntryNumber : undefined;
    const entry: Replayable = {message: messages.add(data), domain, objects: 0, entryNumber, requestId};
    const firstId = translator.nextRemoteObjectId;
    const events = translator.toCdp(message, runtimeId, entry.message, entry);
    entry.objects = translator.nextRemoteObjectId - firstId;
    record.events.add(entry, type, requestId ?? textOf(isOfRequest ? reportedId : socketId));
    cdp.emitCdp(runtimeId, events, entry.message, body);
  }

  #greet(socket: WebSocket, message: Fields): void {
    const {token, socket: _socket, events: _events, ...hello} = fieldsOf(message['payload']);
    const {runtimeId} = hello;
    if (message['protocolVersion'] !== 1) {
      socket.close(1002, 'Unsupported protocol version');
      return;
    }
    if (typeof runtimeId !== 'string' || message['runtimeId'] !== runtimeId || !isUsable(runtimeId, hello)) {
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
    const replaced = server.runtimes.get(runtimeId);
    replaced?.events.beginSession();
    const requestIds = replaced?.requestIds ?? new RequestIds();
    requestIds.beginSession();
    setMaxPayload(socket, this.#maxPairedBytes);
    this.#runtimeIds.set(socket, runtimeId);
    const now = Date.now();
    const compatibility = evaluateCompatibility(server.desktopVersion, hello['reporter']);
    server.runtimes.set(runtimeId, {
      runtime: {...hello, compatibility, runtimeId, connected: true, connectedAt: now, lastSeenAt: now} as Runtime,
      socket,
      events: replaced?.events ?? new ReplayBuffer(server.messages),
      requestIds,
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

/** The app's id and name are used in URLs, menus and JSON, so they must be valid in all of them. */
function isUsable(runtimeId: string, hello: Fields): boolean {
  const {packageName, version} = fieldsOf(hello['reporter']);
  const hasLoneSurrogate = /\p{Cs}/u.test(runtimeId);
  return (
    Boolean(runtimeId && hello['appName']) &&
    !hasLoneSurrogate &&
    ![hello['appName'], packageName, version].some(name => isNestedDeeper(name, 0)) &&
    !isNestedDeeper(hello, MAX_HELLO_DEPTH)
  );
}

/** `ws` has no public way to change the limit of an open connection. It applies from the next message on. */
function setMaxPayload(socket: WebSocket, bytes: number): void {
  (socket as unknown as {_receiver: {_maxPayload: number}})._receiver._maxPayload = bytes;
}
