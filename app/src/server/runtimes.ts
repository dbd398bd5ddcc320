import type {WebSocket} from 'ws';
import type {Archive, Archived} from './Archive.ts';
import type {Compatibility} from './compatibility.ts';
import type {RequestIds} from './RequestIds.ts';
import type {Identity} from './translate.ts';

/** What everybody may know of an app: its hello without the token, and how it is connected. */
export interface Runtime {
  runtimeId: string;
  appName: string;
  appId?: string;
  appVersion?: string;
  deviceId?: string;
  deviceName?: string;
  platform?: string;
  os?: string;
  reporter?: {packageName?: string; version?: string};
  capabilities?: string[];
  compatibility: Compatibility;
  connected: boolean;
  connectedAt: number;
  lastSeenAt: number;
}

export interface RuntimeRecord {
  /** Public; the fields beside it never leave the server. */
  runtime: Runtime;
  /** The connection that said the accepted hello. */
  socket: WebSocket;
  events: ReplayBuffer;
  /** Handed on from one hello to the next. */
  requestIds: RequestIds;
}

/** A message that yields events of a domain, and how many object ids its translation mints. */
export interface Replayable extends Identity {
  message: Archived;
  domain: 'Runtime' | 'Network';
  objects: number;
}

const MAX_MESSAGES = 5000;

/** The latest messages of one app. One that yields no event takes its place in the count, but no room. */
export class ReplayBuffer {
  readonly #archive: Archive;
  readonly #entries: (Replayable | undefined)[] = [];
  #oldest = 0;

  constructor(archive: Archive) {
    this.#archive = archive;
  }

  add(entry: Replayable | undefined): void {
    if (this.#entries.length < MAX_MESSAGES) {
      this.#entries.push(entry);
      return;
    }
    this.#release(this.#entries[this.#oldest]);
    this.#entries[this.#oldest] = entry;
    this.#oldest = (this.#oldest + 1) % MAX_MESSAGES;
  }

  /** What can be replayed now, oldest first. */
  entries(): Replayable[] {
    return [...this.#entries.slice(this.#oldest), ...this.#entries.slice(0, this.#oldest)].filter(
      entry => entry !== undefined,
    );
  }

  clear(): void {
    for (const entry of this.#entries) {
      this.#release(entry);
    }
    this.#entries.length = this.#oldest = 0;
  }

  #release(entry: Replayable | undefined): void {
    if (entry) {
      this.#archive.release(entry.message);
    }
  }
}
