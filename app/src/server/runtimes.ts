import type {WebSocket} from 'ws';
import type {Archive, Archived} from './Archive.ts';
import type {Compatibility} from './compatibility.ts';
import type {RequestIds} from './RequestIds.ts';
import type {Identity} from './translate.ts';

/** The public description of an app: its hello without the token, and its connection. */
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
  /** The public part. All other fields stay inside the server. */
  runtime: Runtime;
  /** The connection with the accepted hello. */
  socket: WebSocket;
  events: ReplayBuffer;
  /** Kept when the app says hello again. */
  requestIds: RequestIds;
}

/** A message that gives events of a domain, and how many object ids its translation uses. */
export interface Replayable extends Identity {
  message: Archived;
  domain: 'Runtime' | 'Network';
  objects: number;
}

const MAX_MESSAGES = 5000;

/** The latest messages of one app. Messages without events count towards the limit but take no memory. */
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

  /** The replayable messages, oldest first. */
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
