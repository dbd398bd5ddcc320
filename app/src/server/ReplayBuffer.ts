import type {Archive, Archived} from './Archive.ts';
import {exchangeRoles} from './exchangeRoles.ts';
import type {Identity} from './translate.ts';

/** A message that gives events of a domain. */
export interface Replayable extends Identity {
  message: Archived;
  domain: 'Runtime' | 'Network';
}

/** A request with its response, or a WebSocket. */
interface Exchange {
  /** The messages that say what it is, except those among the latest ones. Oldest first. */
  older: Replayable[];
  /** Set while nothing has been heard of it since the app said hello again; in milliseconds since the program's start. */
  dormantSince?: number;
}

/** The description of an exchange that goes on after a hello. Inspectors that were opened in between don't have it. */
export interface Returning {
  descriptions: readonly Replayable[];
  dormantSince: number;
}

interface Entry extends Replayable {
  describes?: Exchange;
  ends?: Exchange;
}

const MAX_MESSAGES = 5000;
/** An exchange that is silent for so long, in milliseconds, belonged to an earlier start of the app. */
const MAX_DORMANCY = 600_000;

/**
 * The latest messages of one app. Messages without events count towards the limit but take no memory. An exchange keeps
 * the messages that describe it beyond the limit, until its end is dropped as well: without them, an inspector would
 * not know what its other messages are about.
 */
export class ReplayBuffer {
  readonly #archive: Archive;
  readonly #latest: (Entry | undefined)[] = [];
  #oldest = 0;
  /** The messages that are kept beyond the limit. */
  readonly #older = new Set<Replayable>();
  readonly #open = new Map<string, Exchange>();

  constructor(archive: Archive) {
    this.#archive = archive;
  }

  /** `id` is that of the message's request or WebSocket; empty if it has none. No later one may have the same. */
  add(entry: Replayable | undefined, type = '', id = ''): Returning | undefined {
    const returning = entry && id ? this.#assign(entry, type, id) : undefined;
    if (this.#latest.length < MAX_MESSAGES) {
      this.#latest.push(entry);
      return returning;
    }
    this.#drop(this.#latest[this.#oldest]);
    this.#latest[this.#oldest] = entry;
    this.#oldest = (this.#oldest + 1) % MAX_MESSAGES;
    return returning;
  }

  /** The replayable messages, oldest first. */
  entries(): Replayable[] {
    const latest = [...this.#latest.slice(this.#oldest), ...this.#latest.slice(0, this.#oldest)];
    return [...this.#older, ...latest.filter(entry => entry !== undefined)];
  }

  /**
   * Empties the buffer because the app says hello again. It may only have reconnected, so the description of an open
   * exchange comes back with the next message about it.
   */
  beginSession(): void {
    for (const entry of [...this.#latest.slice(this.#oldest), ...this.#latest.slice(0, this.#oldest)]) {
      this.#drop(entry);
    }
    this.#latest.length = this.#oldest = 0;
    this.#older.clear();
    const now = performance.now();
    for (const [key, exchange] of this.#open) {
      exchange.dormantSince ??= now;
      if (now - exchange.dormantSince > MAX_DORMANCY) {
        this.#open.delete(key);
        this.#forget(exchange);
      }
    }
  }

  /** Frees everything. */
  clear(): void {
    this.beginSession();
    for (const exchange of this.#open.values()) {
      this.#forget(exchange);
    }
    this.#open.clear();
  }

  /** Whether the app has reported nothing since its last hello. */
  get isEmpty(): boolean {
    return this.#latest.length === 0;
  }

  #assign(entry: Entry, type: string, id: string): Returning | undefined {
    const key = `${type.slice(0, type.indexOf('.'))} ${id}`;
    const role = exchangeRoles[type];
    const exchange = this.#open.get(key);
    let returning: Returning | undefined;
    if (exchange?.dormantSince !== undefined) {
      returning = {descriptions: [...exchange.older], dormantSince: exchange.dormantSince};
      exchange.dormantSince = undefined;
      for (const description of exchange.older) {
        this.#older.add(description);
      }
    }
    if (role === 'begins') {
      entry.describes = {older: []};
      this.#open.set(key, entry.describes);
    } else if (role === 'describes') {
      entry.describes = exchange;
    } else if (role === 'ends') {
      entry.ends = exchange;
      this.#open.delete(key);
    }
    return returning;
  }

  #drop(entry: Entry | undefined): void {
    if (entry?.ends) {
      this.#forget(entry.ends);
    }
    if (entry?.describes) {
      entry.describes.older.push(entry);
      this.#older.add(entry);
    } else if (entry) {
      this.#archive.release(entry.message);
    }
  }

  #forget({older}: Exchange): void {
    for (const description of older.splice(0)) {
      this.#older.delete(description);
      this.#archive.release(description.message);
    }
  }
}
