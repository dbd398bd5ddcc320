import type {Socket} from 'node:net';
import type {WebSocket} from 'ws';
import {AppClock} from './AppClock.ts';
import {parseMessage} from './BodyStore.ts';
import {evaluateCompatibility} from './compatibility.ts';
import {rounded} from './json/ExactNumber.ts';
import {type Fields, fieldsOf, isFields, isNestedDeeper, textOf} from './json/values.ts';
import {type MessageLimits, setMessageLimits} from './messageLimits.ts';
import {messageTypes} from './messageTypes.ts';
import {type Replayable, ReplayBuffer} from './ReplayBuffer.ts';
import {RequestIds} from './RequestIds.ts';
import type {RorEzuvuServer} from './RorEzuvuServer.ts';
import {makeRoom, type Runtime, type RuntimeRecord} from './runtimes.ts';

/** Peers that have not paired may only send short messages: parsing one can take fifty times its size in memory. */
export const limitsBeforeHello: MessageLimits = {maxPayload: 64 << 10, maxFragments: 256, maxBufferedChunks: 256};
const MAX_HELLO_DEPTH = 32;
/** An app says hello again when its own data has changed: never so often in a minute. */
const MAX_HELLOS = 20;
const HELLOS_COUNTED_MS = 60_000;

/** The codes and reasons with which connections are closed because of their token. */
export const REFUSALS = {
  wrong: [1008, 'Invalid pairing token'],
  busy: [1013, 'Too many wrong pairing tokens'],
} as const;

/** How long a report with a doubtful time waits for the next message. Reports of the past mostly come several at once. */
const DOUBT_MS = 50;

type Received = [data: Buffer, isBinary: boolean];

/** A message with the long body that was cut out of it. */
interface Report {
  message: Fields;
  data: Buffer;
  body?: Buffer;
  isSmall?: boolean;
}

/** One connection of an app: its hello, its heartbeats and its reports. */
export class ReporterConnection {
  readonly socket: WebSocket;
  /** The app that this connection speaks for, once its hello was accepted. */
  runtimeId?: string;
  lastSeenAt = Date.now();
  readonly #server: RorEzuvuServer;
  readonly #address: string;
  readonly #pairedLimits: MessageLimits;
  readonly #helloTimer: NodeJS.Timeout;
  #hellos = 0;
  #countingHellosSince = 0;
  #bytesBeforeHello = 0;
  /** Messages behind a hello whose token has yet to be checked. */
  #held?: Received[];
  /** A report that seems to come from a clock that was set back, until the next message shows whether that is so. */
  #doubtful?: Report & {timestamp: number; since: number; timer: NodeJS.Timeout};

  /**
   * `connection` is the TCP connection below the WebSocket, `address` is where wrong tokens are counted, and
   * `pairedLimits` apply after an accepted hello.
   */
  constructor(
    server: RorEzuvuServer,
    socket: WebSocket,
    connection: Socket,
    address: string,
    pairedLimits: MessageLimits,
  ) {
    this.#server = server;
    this.socket = socket;
    this.#address = address;
    this.#pairedLimits = pairedLimits;
    this.#helloTimer = setTimeout(() => socket.close(1008, 'No hello'), server.helloTimeoutMs).unref();
    socket.on('message', (data, isBinary) => this.#receive(data as Buffer, isBinary));
    // A long message may take minutes on a slow network, and the app's heartbeats wait behind it.
    connection.on('data', () => {
      this.lastSeenAt = Date.now();
      const {record} = this;
      if (record) {
        record.runtime.lastSeenAt = this.lastSeenAt;
      }
    });
  }

  /** The record of the app, even if another connection has replaced this one there. */
  get record(): RuntimeRecord | undefined {
    return this.#server.runtimes.get(this.runtimeId as string);
  }

  /** `other` is a further connection of the same app, for example that of its other browser tab. */
  closed(other?: ReporterConnection): void {
    clearTimeout(this.#helloTimer);
    this.#settle();
    const {record} = this;
    if (record?.socket === this.socket && other) {
      record.disconnectedAt = performance.now();
      record.socket = other.socket;
    } else if (record?.socket === this.socket) {
      record.disconnectedAt = performance.now();
      record.runtime.connected = false;
      setTimeout(() => {
        if (this.record === record) {
          endWhatIsOpen(this.#server, record);
        }
      }, this.#server.absenceTimeoutMs).unref();
      this.#server.announceState();
    } else if (record?.isNewStart) {
      endWhatIsOpen(this.#server, record);
    }
  }

  #receive(data: Buffer, isBinary: boolean): void {
    if (this.socket.readyState !== this.socket.OPEN) {
      return; // The connection is being closed, so the remaining messages are ignored.
    }
    if (this.#held) {
      this.#held.push([data, isBinary]);
      return;
    }
    let parsed: ReturnType<typeof parseMessage>;
    try {
      parsed = parseMessage(data, isBinary);
    } catch {
      this.socket.close(1007, 'Invalid JSON');
      return;
    }
    const {message} = parsed;
    this.#settle(rounded(fieldsOf(message)['timestamp']));
    const {record} = this;
    if (isFields(message) && message['type'] === 'runtime.hello') {
      this.#greet(message, data.length);
    } else if (!record) {
      this.#ignore(message, data.length);
    } else if (isFields(message)) {
      this.#report(record, {...parsed, message, data});
    }
  }

  /** Reporters may send events before their hello, but only few, since parsing them takes time from paired apps. */
  #ignore(message: unknown, size: number): void {
    this.#bytesBeforeHello += size;
    if (typeof fieldsOf(message)['type'] !== 'string') {
      this.socket.close(1008, 'No hello');
    } else if (this.#bytesBeforeHello > limitsBeforeHello.maxPayload) {
      this.socket.close(1009);
    }
  }

  #report(record: RuntimeRecord, report: Report): void {
    const {type, sequence} = report.message;
    const timestamp = rounded(report.message['timestamp']);
    record.lastSequence = numberOf(sequence) || record.lastSequence;
    if (type === 'runtime.heartbeat' || typeof type !== 'string') {
      return;
    }
    if (record.clock.seemsSetBack(timestamp)) {
      const timer = setTimeout(() => this.#settle(), DOUBT_MS);
      this.#doubtful = {...report, timestamp, since: performance.now(), timer};
    } else {
      this.#store(record, type, report);
    }
  }

  /** Stores the doubtful report, given the time of the next message if there is one. */
  #settle(next?: unknown): void {
    const {record} = this;
    const report = this.#doubtful;
    this.#doubtful = undefined;
    clearTimeout(report?.timer);
    if (report && record) {
      record.clock.compareWithNext(report.timestamp, next, performance.now() - report.since);
      this.#store(record, report.message['type'] as string, report);
    }
  }

  /** Keeps a report and passes it on to the inspectors. */
  #store({runtime, requestIds, clock, events: buffer}: RuntimeRecord, type: string, report: Report): void {
    const {message, data, body, isSmall} = report;
    const {runtimeId} = runtime;
    const {messages, bodies, translator, cdp} = this.#server;
    const domain = messageTypes.get(type)?.domain;
    const payload = fieldsOf(message['payload']);
    const reportedId = payload[type.startsWith('websocket.') ? 'socketId' : 'requestId'];
    const requestId = /^(http|websocket)\./.test(type) ? requestIds.replacementFor(type, reportedId) : undefined;
    const id = requestId ?? textOf(reportedId);
    if (!domain) {
      if (body && isFields(message['payload'])) {
        bodies.set(runtimeId, id, body, payload['truncated'] === true);
      }
      buffer.add(undefined);
      return;
    }
    const entryNumber = domain === 'Runtime' ? ++this.#server.lastEntryNumber : undefined;
    const entry: Replayable = {
      message: messages.add(data),
      outline: isSmall ? message : undefined,
      domain,
      receivedAt: performance.now(),
      receivedOn: Date.now(),
      entryNumber,
      requestId,
      requestHeaders: payload['requestHeaders'] ?? buffer.requestHeadersOf(id),
      clockCorrection: clock.correctionFor(rounded(message['timestamp'])),
    };
    // Translating also makes the entry's objects expandable, at the expense of older ones.
    const events = cdp.hasInspectors(runtimeId) ? translator.toCdp(message, runtimeId, entry.message, entry) : [];
    const background = buffer.add(entry, type, id);
    if (background) {
      cdp.emitBackground(runtimeId, background, entry.message);
    }
    cdp.emitCdp(runtimeId, events, entry.message, body);
  }

  #greet(message: Fields, size: number): void {
    const {socket} = this;
    clearTimeout(this.#helloTimer);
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
    if (this.#isFlood()) {
      socket.close(1008, 'Too many hellos');
      return;
    }

    const held: Received[] = [];
    this.#held = held;
    this.#server.tokens.check(token, this.#address, verdict => {
      this.#held = undefined;
      if (verdict !== 'right') {
        setMessageLimits(socket, limitsBeforeHello);
        const [code, reason] = REFUSALS[verdict];
        socket.close(code, reason);
      } else if (socket.readyState === socket.OPEN) {
        this.#welcome(runtimeId, hello, size, numberOf(message['sequence']));
      }
      socket.resume();
      for (const message of held) {
        this.#receive(...message);
      }
    });
    if (this.#held) {
      // The token is checked later. Only what has already arrived is still read, such as the head of a long message.
      socket.pause();
      setMessageLimits(socket, this.#pairedLimits);
    }
  }

  #isFlood(): boolean {
    const now = Date.now();
    if (now - this.#countingHellosSince > HELLOS_COUNTED_MS) {
      this.#countingHellosSince = now;
      this.#hellos = 0;
    }
    return ++this.#hellos > MAX_HELLOS;
  }

  #welcome(runtimeId: string, hello: Fields, size: number, sequence: number): void {
    const {socket, record: earlier} = this;
    const server = this.#server;
    if (!makeRoom(server.runtimes, runtimeId, size)) {
      socket.close(1013, 'Too many apps');
      return;
    }
    if (earlier?.socket === socket) {
      earlier.runtime.connected = false; // The connection now speaks for another app.
    }
    const replaced = server.runtimes.get(runtimeId);
    const isNewStart = replaced !== undefined && sequence <= replaced.lastSequence;
    replaced?.events.beginSession();
    if (isNewStart && (!replaced.runtime.connected || replaced.disconnectedAt !== undefined)) {
      endWhatIsOpen(server, replaced);
    }
    const requestIds = replaced?.requestIds ?? new RequestIds();
    requestIds.beginSession();
    setMessageLimits(socket, this.#pairedLimits);
    this.runtimeId = runtimeId;
    const now = Date.now();
    const compatibility = evaluateCompatibility(server.desktopVersion, hello['reporter']);
    server.runtimes.set(runtimeId, {
      runtime: {...hello, compatibility, runtimeId, connected: true, connectedAt: now, lastSeenAt: now} as Runtime,
      socket,
      size,
      lastSequence: sequence,
      isNewStart,
      events: replaced?.events ?? new ReplayBuffer(server.messages),
      requestIds,
      clock: replaced?.clock ?? new AppClock(),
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
    void server.refreshAdvertisedHost();
  }
}

const numberOf = (value: unknown): number => (typeof value === 'number' ? value : Number.NaN);

/** The app was started anew or stays away, so what it has left open can't go on. */
function endWhatIsOpen({messages, translator, cdp}: RorEzuvuServer, record: RuntimeRecord): void {
  const {runtime, events, clock, disconnectedAt} = record;
  // If the end was noticed late, the app has ended before its new hello.
  const [endedAt, endedOn] =
    disconnectedAt === undefined ? [events.sessionStart, runtime.connectedAt] : [disconnectedAt, runtime.lastSeenAt];
  // What began later belongs to its new start or to another browser tab.
  events.endOpen(endedAt, (kind, id) => {
    const [type, payload] =
      kind === 'websocket' ? ['websocket.closed', {socketId: id}] : ['http.request.abandoned', {requestId: id}];
    const message = {type, timestamp: clock.at(endedAt), payload};
    const entry: Replayable = {
      message: messages.add(Buffer.from(JSON.stringify(message))),
      domain: 'Network',
      receivedAt: endedAt,
      receivedOn: endedOn,
      clockCorrection: clock.correctionFor(undefined),
    };
    const {runtimeId} = runtime;
    cdp.emitCdp(runtimeId, translator.toCdp(message, runtimeId, entry.message, entry), entry.message);
    return entry;
  });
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
