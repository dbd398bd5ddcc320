import type {Archive, Archived} from './Archive.ts';
import {exchangeRoles} from './exchangeRoles.ts';
import type {Fields} from './json/values.ts';
import type {Identity} from './translate.ts';

/** A message that gives events of a domain. */
export interface Replayable extends Identity {
  message: Archived;
  domain: 'Runtime' | 'Network';
  /** What is shown of a long log at first. */
  outline?: Fields;
  /** This and all other times are in milliseconds since the program's start. They may not count the computer's sleep. */
  receivedAt: number;
  /** The date, in milliseconds since 1970. */
  receivedOn: number;
}

/** A request with its response, or a WebSocket. */
interface Exchange {
  /** The messages that say what it is, oldest first. */
  descriptions: Entry[];
  /** How many of the latest messages are about it. */
  latest: number;
  /** When the last message about it came. */
  heardAt: number;
  /** Set while nothing has been heard of it since the app said hello again. */
  dormantSince?: number;
  hasEnded: boolean;
  /** The message that ends it because the app has ended. Goes away if the app reports more of it. */
  lostEnd?: Entry;
}

/** What an exchange was before a message about it. Inspectors whose log begins later don't know it yet. */
export interface Background {
  descriptions: readonly Replayable[];
  /** When the exchange was last heard of before. */
  heardAt: number;
}

interface Entry extends Replayable {
  exchange?: Exchange;
  isDescription?: boolean;
}

const MAX_MESSAGES = 5000;
/** An exchange that is silent for so long, in milliseconds, belonged to an earlier start of the app. */
const MAX_DORMANCY = 600_000;

/**
 * The latest messages of one app, also those from before its last hello. Messages without events count towards the limit
 * but take no memory. An exchange keeps the messages that describe it beyond the limit, as long as it is open or others
 * of its messages are there: without them, an inspector would not know what these are about.
 */
export class ReplayBuffer {
  /** When the app last said hello again. */
  sessionStart = 0;
  readonly #archive: Archive;
  readonly #latest: (Entry | undefined)[] = [];
  #oldest = 0;
  /** The messages that are kept beyond the limit. */
  readonly #older = new Set<Entry>();
  readonly #open = new Map<string, Exchange>();

  constructor(archive: Archive) {
    this.#archive = archive;
  }

  /** `id` is that of the message's request or WebSocket; empty if it has none. No later one may have the same. */
  add(entry: Replayable | undefined, type = '', id = ''): Background | undefined {
    const background = entry && id ? this.#assign(entry, type, id) : undefined;
    if (this.#latest.length < MAX_MESSAGES) {
      this.#latest.push(entry);
      return background;
    }
    this.#drop(this.#latest[this.#oldest]);
    this.#latest[this.#oldest] = entry;
    this.#oldest = (this.#oldest + 1) % MAX_MESSAGES;
    return background;
  }

  /** Those with which an open WebSocket was created. */
  requestHeadersOf(socketId: string): unknown {
    return this.#open.get(`websocket ${socketId}`)?.descriptions[0]?.requestHeaders;
  }

  /**
   * The replayable messages since a time, oldest first, and before them what describes the exchanges that they are about.
   * Without a time, these are the messages since the last hello.
   */
  entries(since = this.sessionStart): Replayable[] {
    return this.#all().filter(
      ({receivedAt, isDescription, exchange}) =>
        receivedAt >= since || (isDescription && exchange && exchange.heardAt >= since),
    );
  }

  /** The time from which on all messages are later than the date. 0 if it is no date, or one in the future. */
  timeOf(date: number): number {
    if (!(date > 0 && date <= Date.now())) {
      return 0;
    }
    return this.#all().find(({receivedOn}) => receivedOn >= date)?.receivedAt ?? performance.now();
  }

  /** The app says hello again. It may only have reconnected, so what is open may go on. */
  beginSession(): void {
    const now = performance.now();
    this.sessionStart = now;
    for (const [key, exchange] of this.#open) {
      exchange.dormantSince ??= now;
      if (now - exchange.dormantSince > MAX_DORMANCY) {
        this.#open.delete(key);
        exchange.hasEnded = true;
        this.#forgetIfOver(exchange);
      }
    }
  }

  /**
   * The app had ended before that time, without reporting the end of what was open. Adds the message that `end` returns
   * for each, given its kind and id.
   */
  endOpen(time: number, end: (kind: 'http' | 'websocket', id: string) => Replayable): void {
    for (const [key, exchange] of this.#open) {
      if (!exchange.lostEnd && exchange.descriptions[0].receivedAt < time) {
        const [, kind, id] = /^(\w+) (.*)$/s.exec(key)!;
        const entry: Entry = {...end(kind as 'http' | 'websocket', id), exchange, isDescription: true};
        exchange.lostEnd = entry;
        exchange.descriptions.push(entry);
        this.#older.add(entry);
      }
    }
  }

  /** Frees everything. */
  clear(): void {
    for (const {message} of this.#all()) {
      this.#archive.release(message);
    }
    this.#latest.length = this.#oldest = 0;
    this.#older.clear();
    this.#open.clear();
  }

  /** Whether the app has reported nothing that is still kept. */
  get isEmpty(): boolean {
    return this.#latest.length === 0;
  }

  #all(): Entry[] {
    const latest = [...this.#latest.slice(this.#oldest), ...this.#latest.slice(0, this.#oldest)];
    const all = [...this.#older, ...latest.filter(entry => entry !== undefined)];
    return all.sort((a, b) => a.receivedAt - b.receivedAt);
  }

  #assign(entry: Entry, type: string, id: string): Background | undefined {
    const key = `${type.slice(0, type.indexOf('.'))} ${id}`;
    const role = exchangeRoles[type];
    let exchange = this.#open.get(key);
    let background: Background | undefined;
    if (role === 'begins') {
      exchange = {descriptions: [], latest: 0, heardAt: 0, hasEnded: false};
      this.#open.set(key, exchange);
    } else if (!exchange) {
      return undefined;
    } else {
      this.#resume(exchange);
      background = {descriptions: [...exchange.descriptions], heardAt: exchange.heardAt};
      exchange.dormantSince = undefined;
    }
    entry.exchange = exchange;
    exchange.latest++;
    exchange.heardAt = entry.receivedAt;
    if (role === 'ends') {
      exchange.hasEnded = true;
      this.#open.delete(key);
    } else if (role) {
      entry.isDescription = true;
      exchange.descriptions.push(entry);
    }
    return background;
  }

  #resume(exchange: Exchange): void {
    const {lostEnd, descriptions} = exchange;
    if (lostEnd) {
      exchange.lostEnd = undefined;
      descriptions.splice(descriptions.indexOf(lostEnd), 1);
      this.#older.delete(lostEnd);
      this.#archive.release(lostEnd.message);
    }
  }

  #drop(entry: Entry | undefined): void {
    if (!entry) {
      return;
    }
    if (entry.isDescription) {
      this.#older.add(entry);
    } else {
      this.#archive.release(entry.message);
    }
    if (entry.exchange) {
      entry.exchange.latest--;
      this.#forgetIfOver(entry.exchange);
    }
  }

  #forgetIfOver({hasEnded, latest, descriptions}: Exchange): void {
    if (hasEnded && latest === 0) {
      for (const description of descriptions) {
        this.#older.delete(description);
        this.#archive.release(description.message);
      }
    }
  }
}
