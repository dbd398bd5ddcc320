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
