import type {WebSocket} from 'ws';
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
  /** This and `requestIds` are kept when the app says hello again. */
  events: ReplayBuffer;
  requestIds: RequestIds;
}

/** The hellos of a thousand apps. Every announcement of the state contains them. */
const MAX_HELLO_BYTES = 1 << 19;

/**
 * Forgets disconnected apps if the state would become too large with another hello of this size: the oldest ones first,
 * and those that have reported something last. Returns whether that was enough.
 */
export function makeRoom(runtimes: Map<string, RuntimeRecord>, runtimeId: string, size: number): boolean {
  const others = [...runtimes.values()].filter(({runtime}) => runtime.runtimeId !== runtimeId);
  let total = others.reduce((sum, other) => sum + other.size, size);
  if (total > MAX_HELLO_BYTES) {
    const disconnected = others.filter(({runtime}) => !runtime.connected);
    disconnected.sort((a, b) => Number(b.events.isEmpty) - Number(a.events.isEmpty));
    while (total > MAX_HELLO_BYTES && disconnected.length > 0) {
      const {runtime, events, size: freed} = disconnected.shift()!;
      events.clear();
      runtimes.delete(runtime.runtimeId);
      total -= freed;
    }
  }
  return total <= MAX_HELLO_BYTES;
}
