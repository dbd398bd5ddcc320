import type {WebSocket} from 'ws';
import type {AppClock} from './AppClock.ts';
import type {Compatibility} from './compatibility.ts';
import type {ReplayBuffer} from './ReplayBuffer.ts';
import type {RequestIds} from './RequestIds.ts';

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
  /** The length of the hello. */
  size: number;
  /**
   * The number of the last message; NaN if none had one. An app counts all its messages, so a lower number means that it
   * was started again.
   */
  lastSequence: number;
  /** Whether the app was started again since its earlier hello. The earlier connection may not have closed yet. */
  isNewStart: boolean;
  /** When its newest connection ended, in milliseconds since the program's start. Another one may go on. */
  disconnectedAt?: number;
  /** This and the following are kept when the app says hello again. */
  events: ReplayBuffer;
  requestIds: RequestIds;
  clock: AppClock;
}

/** The descriptions of a thousand apps. Every announcement of the state contains them. */
const MAX_STATE_BYTES = 1 << 19;
/** What the server adds to a hello, such as the rating of the plug-in. */
const ADDED_BYTES = 400;

/**
 * Removes other apps if the state would become too large with another hello of this size: first disconnected ones that
 * have reported nothing, then the other disconnected ones, the oldest first. At last connected ones with longer hellos
 * give way, so that a few very long hellos keep nobody out. Returns false, and removes none, if that isn't enough.
 */
export function makeRoom(runtimes: Map<string, RuntimeRecord>, runtimeId: string, size: number): boolean {
  const others = [...runtimes.values()].filter(({runtime}) => runtime.runtimeId !== runtimeId);
  let excess = others.reduce((sum, other) => sum + other.size + ADDED_BYTES, size + ADDED_BYTES) - MAX_STATE_BYTES;
  if (excess <= 0) {
    return true;
  }
  const [connected, gone] = [true, false].map(wanted => others.filter(({runtime}) => runtime.connected === wanted));
  gone.sort((a, b) => Number(b.events.isEmpty) - Number(a.events.isEmpty));
  const longer = connected.filter(other => other.size > size).sort((a, b) => b.size - a.size);
  const removed: RuntimeRecord[] = [];
  for (const other of [...gone, ...longer]) {
    if (excess > 0) {
      removed.push(other);
      excess -= other.size + ADDED_BYTES;
    }
  }
  if (excess > 0) {
    return false;
  }
  for (const {runtime, socket, events} of removed) {
    events.clear();
    runtimes.delete(runtime.runtimeId);
    if (runtime.connected) {
      socket.close(1013, 'Too many apps');
    }
  }
  return true;
}
