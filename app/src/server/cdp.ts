import {constants, isUtf8} from 'node:buffer';
import type {Socket} from 'node:net';
import type {WebSocket} from 'ws';
import type {Archived} from './Archive.ts';
import {LOST, parseMessage} from './BodyStore.ts';
import {cdpMethods} from './cdpMethods.ts';
import {FrameWriter} from './FrameWriter.ts';
import {parseJSON} from './json/parseJSON.ts';
import {fieldsOf, jsonText, textOf} from './json/values.ts';
import type {CdpEvent} from './messageTypes.ts';
import type {Background, Replayable} from './ReplayBuffer.ts';
import type {RorEzuvuServer} from './RorEzuvuServer.ts';

type Domain = Replayable['domain'];

interface Replay {
  domain: Domain;
  entries: Replayable[];
  next: number;
}

interface LiveEvent {
  text: string;
  /** A long request body as JSON. In `text` it is replaced by 0. */
  postData?: Buffer;
  domain: Domain;
  /** The message of the app behind this event. */
  message: Archived;
}

/** With more unsent bytes than this, a connection is congested and nothing more is written to it. */
const CONGESTED = 16 << 20;
const TOO_LONG = 'The result is too large to be sent';
/** Characters of an answer that take a few milliseconds to make. */
const PIECE_LENGTH = 128 << 10;
const POST_DATA = '"postData":';
const EMPTY_TEXT = '""';
/** Stands for a time while a domain is disabled. */
const DISABLED = -1;

/** The WebSocket endpoint for inspectors. Each connection sends commands and gets the events of one app. */
export class CdpEndpoint {
  readonly #server: RorEzuvuServer;
  readonly cdpClients = new Map<string, Set<CdpClient>>();
  /**
   * When more bytes than this wait for a congested connection, its inspector has stopped reading. A page that is merely
   * busy stays below that.
   */
  maxWaiting = 256 << 20;

  constructor(server: RorEzuvuServer) {
    this.#server = server;
  }

  /**
   * `connection` is the TCP connection below the WebSocket. With `batches` in its query, an inspector takes arrays of
   * events. With `preserveRuntime` or `preserveNetwork`, it also wants the domain's events from before the app's last
   * hello. `clearedRuntime` and `clearedNetwork` are dates: it wants no events of the domain from before.
   */
  handleCdp(socket: WebSocket, connection: Socket, runtimeId: string, query: URLSearchParams): void {
    const client = new CdpClient(this.#server, socket, connection, runtimeId, query);
    let clients = this.cdpClients.get(runtimeId);
    if (!clients) {
      clients = new Set();
      this.cdpClients.set(runtimeId, clients);
    }
    clients.add(client);
    socket.on('error', (error: NodeJS.ErrnoException) =>
      console.warn('[server] CDP WebSocket error', error.code, error.message),
    );
    socket.on('message', data => client.put(data as Buffer));
    socket.on('close', () => {
      clients.delete(client);
      client.discard();
    });
  }

  hasInspectors(runtimeId: string): boolean {
    return Boolean(this.cdpClients.get(runtimeId)?.size);
  }

  /**
   * Passes live events on to every inspector of the app that has enabled their domain. With `knownAt`, only to those that
   * got nothing from that time.
   */
  emitCdp(runtimeId: string, events: CdpEvent[], message: Archived, postData?: Buffer, knownAt = DISABLED): void {
    const clients = this.cdpClients.get(runtimeId);
    if (!clients?.size) {
      return;
    }
    for (const event of events) {
      const domain = event.method.slice(0, event.method.indexOf('.')) as Domain;
      let live: LiveEvent | undefined;
      for (const client of clients) {
        if (client.knownSince[domain] > knownAt) {
          live ??= {text: eventText(event), postData, domain, message};
          client.put(live);
        }
      }
    }
  }

  /** Describes an exchange to the inspectors that don't know it, before they get the events of `message`. */
  emitBackground(runtimeId: string, {descriptions, heardAt}: Background, message: Archived): void {
    if ([...(this.cdpClients.get(runtimeId) ?? [])].some(({knownSince}) => knownSince.Network > heardAt)) {
      for (const description of descriptions) {
        const {events, body} = eventsOf(this.#server, runtimeId, description);
        // The body is copied, because the archive may use its bytes again.
        this.emitCdp(runtimeId, events, message, body && Buffer.from(body), heardAt);
      }
    }
  }

  close(): void {
    for (const clients of this.cdpClients.values()) {
      for (const client of clients) {
        client.close();
      }
    }
  }
}

/**
 * One inspector's connection. Requests, events and replays are handled strictly in order. They wait while the
 * connection is congested, so that a slow inspector delays nobody else.
 */
class CdpClient {
  /** The inspector got all events since then, in milliseconds since the program's start. */
  readonly knownSince = {Runtime: DISABLED, Network: DISABLED};
  readonly socket: WebSocket;
  readonly #server: RorEzuvuServer;
  readonly #connection: Socket;
  readonly #writer: FrameWriter;
  readonly #runtimeId: string;
  readonly #query: URLSearchParams;
  /** Requests and events in order of arrival. Those before `#next` are done. */
  #waiting: (Buffer | LiveEvent | undefined)[] = [];
  #next = 0;
  #waitingBytes = 0;
  #replay?: Replay;
  /** Whether the connection is congested or an answer is being made elsewhere. */
  #isHeld = false;

  constructor(
    server: RorEzuvuServer,
    socket: WebSocket,
    connection: Socket,
    runtimeId: string,
    query: URLSearchParams,
  ) {
    this.#server = server;
    this.socket = socket;
    this.#connection = connection;
    this.#writer = new FrameWriter(connection, query.has('batches'));
    this.#runtimeId = runtimeId;
    this.#query = query;
  }

  put(item: Buffer | LiveEvent): void {
    if (this.socket.readyState !== this.socket.OPEN) {
      return;
    }
    this.#waiting.push(item);
    this.#waitingBytes += sizeOf(item);
    if (!this.#isHeld) {
      this.#work();
    } else if (this.#waitingBytes > this.#server.cdp.maxWaiting) {
      this.discard();
      this.close(1013, 'Inspector reads too slowly');
    }
  }

  close(code?: number, reason?: string): void {
    this.#writer.flush();
    this.socket.close(code, reason);
  }

  discard(): void {
    for (const {message} of this.#replay?.entries.slice(this.#replay.next) ?? []) {
      this.#server.messages.release(message);
    }
    this.#replay = undefined;
    this.#waiting = [];
    this.#next = this.#waitingBytes = 0;
  }

  #work(): void {
    while (this.socket.readyState === this.socket.OPEN && !this.#isHeld) {
      if (this.#connection.writableLength > CONGESTED) {
        this.#hold(new Promise(resolve => this.#connection.once('drain', resolve)));
        return;
      }
      if (this.#replay) {
        this.#replayNext(this.#replay);
        if (++this.#replay.next === this.#replay.entries.length) {
          this.#replay = undefined;
        }
        continue;
      }
      const item = this.#waiting[this.#next];
      if (item === undefined) {
        this.#waiting.length = this.#next = 0;
        return;
      }
      this.#waiting[this.#next++] = undefined;
      this.#waitingBytes -= sizeOf(item);
      if ('text' in item) {
        this.#sendEvent(item.text, item.postData);
      } else {
        this.#answer(item);
      }
    }
  }

  #hold(until: Promise<unknown>): void {
    this.#isHeld = true;
    void until.then(() => {
      this.#isHeld = false;
      this.#work();
    });
  }

  /** `done` is called when `postData` is no longer needed. */
  #sendEvent(text: string, postData?: Buffer, done = () => {}): void {
    if (!postData || !text) {
      if (text) {
        this.#writer.writeEvent(text);
      }
      done();
      return;
    }
    // The last occurrence is the right one, because only fields of the server's own follow.
    const at = text.lastIndexOf(POST_DATA) + POST_DATA.length;
    this.#writer.writePieces([Buffer.from(text.slice(0, at)), postData, Buffer.from(text.slice(at + 1))], done);
  }

  #answer(data: Buffer): void {
    let request: unknown;
    try {
      request = parseJSON(data);
    } catch {
      this.discard();
      this.close(1007, 'Invalid JSON');
      return;
    }
    const {id, method, params} = fieldsOf(request);
    if (method === 'Network.getResponseBody') {
      this.#sendBody(id, textOf(fieldsOf(params)['requestId']));
      return;
    }
    if (method === 'Runtime.getProperties') {
      this.#hold(this.#sendProperties(id, textOf(fieldsOf(params)['objectId'])));
      return;
    }
    const answer = cdpMethods.get(method);
    if (!answer) {
      this.#reply(id, {
        error: {code: -32601, message: `Method not found: ${typeof method === 'string' ? method : ''}`},
      });
      return;
    }
    this.#reply(id, {result: answer(this.#server, this.#runtimeId, fieldsOf(params))});
    const [domain, action] = (method as string).split('.') as [Domain, string];
    if (domain !== 'Runtime' && domain !== 'Network') {
      return;
    }
    if (action === 'disable') {
      this.knownSince[domain] = DISABLED;
    } else if (action === 'enable') {
      this.knownSince[domain] = this.#logStart(domain);
      if (domain === 'Runtime') {
        this.#sendEvent(eventText(executionContextCreated(this.#runtimeId)));
      }
      this.#replayDomain(domain);
    }
  }

  /** The time since which the inspector wants the domain's events. */
  #logStart(domain: Domain): number {
    const events = this.#server.runtimes.get(this.#runtimeId)?.events;
    if (!events) {
      return 0;
    }
    return Math.max(
      this.#query.has(`preserve${domain}`) ? 0 : events.sessionStart,
      events.timeOf(Number(this.#query.get(`cleared${domain}`))),
    );
  }

  #reply(id: unknown, outcome: {result: object} | {error: object}): void {
    let text: string;
    try {
      text = JSON.stringify(outcome);
    } catch {
      text = JSON.stringify({error: {code: -32000, message: TOO_LONG}});
    }
    this.#writer.write(openReply(id) + text.slice(1));
  }

  /** A list of a million is made in many turns of the event loop, so that nobody else has to wait. */
  async #sendProperties(id: unknown, objectId: string): Promise<void> {
    const pieces: Buffer[] = [];
    let length = 0;
    let text = `${openReply(id)}"result":{"internalProperties":[],"result":[`;
    let separator = '';
    try {
      for (const property of this.#server.translator.properties(objectId)) {
        text += separator + JSON.stringify(property);
        separator = ',';
        if (text.length > PIECE_LENGTH) {
          length += text.length;
          if (length > constants.MAX_STRING_LENGTH) {
            throw new Error(TOO_LONG);
          }
          pieces.push(Buffer.from(text));
          text = '';
          await new Promise(resolve => setImmediate(resolve));
          if (this.socket.readyState !== this.socket.OPEN) {
            return;
          }
        }
      }
    } catch (error) {
      this.#reply(id, {error: {code: -32000, message: (error as Error).message}});
      return;
    }
    text += ']}}';
    if (pieces.length > 0) {
      this.#writer.writePieces([...pieces, Buffer.from(text)], () => {});
    } else {
      this.#writer.writeEvent(text);
    }
  }

  /** Bodies are stored as JSON, so they are written without being parsed. */
  #sendBody(id: unknown, requestId: string): void {
    const body = this.#server.bodies.get(this.#runtimeId, requestId);
    if (body === LOST) {
      this.#reply(id, {error: {code: -32000, message: 'The body is lost: its temporary file cannot be read'}});
    } else if (body) {
      const before = Buffer.from(`${openReply(id)}"result":{"body":`);
      // An app that could not read a body may report an empty one.
      const note = body.isCut
        ? ',"truncated":true'
        : body.json.length === EMPTY_TEXT.length
          ? ',"unreported":true'
          : '';
      const after = Buffer.from(`,"base64Encoded":false${note}}}`);
      this.#writer.writePieces([before, body.json, after], body.release);
    } else {
      this.#reply(id, {result: {body: '', base64Encoded: false, unreported: true}});
    }
  }

  /**
   * Starts sending the domain's events of all buffered messages again. Events that arrive meanwhile wait until that is
   * done.
   */
  #replayDomain(domain: Domain): void {
    let entries = this.#server.runtimes.get(this.#runtimeId)?.events.entries(this.knownSince[domain]) ?? [];
    // While the connection was congested, live events may have queued up behind this request. They are not replayed,
    // since they will be sent anyway.
    const live = this.#waiting.find(item => item && 'text' in item && item.domain === domain) as LiveEvent | undefined;
    if (live) {
      entries = entries.slice(
        0,
        Math.max(
          0,
          entries.findIndex(({message}) => message === live.message),
        ),
      );
    }
    for (const {message} of entries) {
      this.#server.messages.retain(message);
    }
    this.#replay = entries.length ? {domain, entries, next: 0} : undefined;
  }

  #replayNext({domain, entries, next}: Replay): void {
    const {messages} = this.#server;
    const entry = entries[next];
    const {message, domain: itsDomain} = entry;
    if (itsDomain === domain) {
      const {events, body} = eventsOf(this.#server, this.#runtimeId, entry);
      for (const event of events) {
        messages.retain(message);
        this.#sendEvent(eventText(event), body, () => messages.release(message));
      }
    }
    messages.release(message);
  }
}

/** The events of a stored message. */
function eventsOf(
  {messages, translator}: RorEzuvuServer,
  runtimeId: string,
  entry: Replayable,
): {events: CdpEvent[]; body?: Buffer} {
  if (entry.outline) {
    return {events: translator.toCdp(entry.outline, runtimeId, entry.message, entry)};
  }
  const received = messages.read(entry.message);
  const parsed = received && parseMessage(received, !isUtf8(received));
  return {
    events: parsed ? translator.toCdp(fieldsOf(parsed.message), runtimeId, entry.message, entry) : [],
    body: parsed?.body,
  };
}

function sizeOf(item: Buffer | LiveEvent): number {
  return 'text' in item ? item.text.length + (item.postData?.length ?? 0) : item.length;
}

/** The beginning of a reply with the request's id. */
function openReply(id: unknown): string {
  return id === undefined ? '{' : `{"id":${jsonText(id)},`;
}

/** The event as JSON, or the empty text if it is too large or too deeply nested. Empty texts are not sent. */
function eventText(event: CdpEvent): string {
  try {
    return JSON.stringify(event);
  } catch (error) {
    console.warn(`[server] unable to send ${event.method}`, (error as Error).message);
    return '';
  }
}

function executionContextCreated(runtimeId: string): CdpEvent {
  return {
    method: 'Runtime.executionContextCreated',
    params: {
      context: {
        id: 1,
        origin: '',
        name: 'NVRA Reporter',
        uniqueId: `nvra-${runtimeId}`,
        auxData: {isDefault: true, type: 'default'},
      },
    },
  };
}
