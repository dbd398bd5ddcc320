/*
 * Opens a WebSocket to the endpoint and plays a running app: it greets with `runtime.hello`, sends
 * a sample at once and then one per interval. A welcome from the server starts heartbeats on a
 * second timer. Outgoing messages pass through `send`, which numbers them from the shared
 * `sequence` and drops them unless the socket is open. `stop` clears both timers, reports the
 * pretended live connection as closed, and then closes the real one.
 */
import {WebSocket} from 'ws';
import {settings} from '../settings.ts';

export interface DemoOptions {
  /** The server's reporter address. */
  endpoint?: string;
  token?: string;
  intervalMs?: number;
}

const HTTP_URL = 'https://api.example.com/v1/demo';
const WEBSOCKET_URL = 'wss://live.example.com/events';
const APP_NAME = 'Tavrin云服调试 Demo';

/** A built-in app that reports over a real connection, so that everything can be tried without an app of one's own. */
export class DemoRuntime {
  /**
   * Made once per object, so a stop and a new start keep the same id.
   */
  readonly runtimeId = `demo_${Date.now().toString(36)}`;
  sequence = 0;
  sampleNumber = 0;
  /**
   * Identity of the pretended live connection. `stop` clears it, so the next run announces a new
   * one.
   */
  demoSocketId?: string;
  demoSocketOpened = false;
  readonly #endpoint: string;
  readonly #token?: string;
  readonly #intervalMs: number;
  #socket?: WebSocket;
  #sampleTimer?: NodeJS.Timeout;
  #heartbeatTimer?: NodeJS.Timeout;

  constructor({endpoint = '', token, intervalMs = 3000}: DemoOptions = {}) {
    this.#endpoint = endpoint;
    this.#token = token;
    this.#intervalMs = intervalMs;
  }

  start(): void {
    // The field stays set until `stop`, which makes a second call do nothing.
    if (this.#socket) {
      return;
    }
    const socket = new WebSocket(this.#endpoint);
    this.#socket = socket;
    socket.on('open', () => {
      this.#sayHello();
      this.generateSample();
      this.#sampleTimer = setInterval(() => this.generateSample(), this.#intervalMs);
    });
    socket.on('message', data => {
      // False for a socket that was stopped or replaced, undefined for a message that is no
      // welcome. Without the comparison, a late welcome would start a timer after `stop` has
      // already cleared them.
      const interval = this.#socket === socket && heartbeatInterval(String(data));
      if (interval) {
        // A repeated welcome replaces the timer instead of adding a second one.
        clearInterval(this.#heartbeatTimer);
        this.#heartbeatTimer = setInterval(() => this.send('runtime.heartbeat', {}), interval);
      }
    });
    socket.on('error', ({message}) => {
      // Closing a socket that is still connecting also emits an error. By then `stop` has cleared
      // the field, so nothing is logged.
      if (this.#socket === socket) {
        console.error('[demo] reporter connection failed', message);
      }
    });
  }

  /** Ends the run; the object can be started again. */
  stop(): void {
    clearInterval(this.#sampleTimer);
    clearInterval(this.#heartbeatTimer);
    // Has to come before the close below, because `send` needs an open socket.
    if (this.demoSocketOpened) {
      this.send('websocket.closed', {socketId: this.demoSocketId, code: 1000, reason: 'Demo stopped'});
    }
    this.demoSocketOpened = false;
    this.demoSocketId = undefined;
    this.#socket?.close();
    this.#socket = undefined;
  }

  /** Reports one of everything: logs, a request with its response, and live frames. */
  generateSample(): void {
    const sample = ++this.sampleNumber;
    const requestId = `demo_request_${sample}`;
    this.demoSocketId ??= `demo_socket_${Date.now().toString(36)}`;
    const socketId = this.demoSocketId;
    const url = `${HTTP_URL}?sample=${sample}`;

    this.send('console.entry', {
      level: 'log',
      arguments: ['NVRA Demo event', {sample, timestamp: new Date().toISOString()}],
    });
    this.send('console.entry', {
      level: sample % 3 === 0 ? 'warn' : 'info',
      arguments: [`Sample #${sample}`, 'Console pipeline is working'],
    });
    // The four messages of the request share `requestId`, by which a receiver can match them.
    this.send('http.request.started', {requestId, url, method: 'GET', headers: {'x-nvra-demo': 'true'}});
    this.send('http.response.received', {
      requestId,
      url,
      status: 200,
      statusText: 'OK',
      headers: {'content-type': 'application/json'},
      mimeType: 'application/json',
    });
    this.send('http.response.body', {
      requestId,
      body: JSON.stringify({ok: true, sample, source: APP_NAME}),
      truncated: false,
    });
    // The duration cycles through 20 to 49: sample 1 gives 21, sample 29 gives 49 and sample 30
    // gives 20 again.
    this.send('http.request.completed', {requestId, duration: 20 + (sample % 30), size: 64});
    if (!this.demoSocketOpened) {
      this.demoSocketOpened = true;
      this.send('websocket.created', {socketId, url: WEBSOCKET_URL});
      this.send('websocket.opened', {socketId, url: WEBSOCKET_URL});
    }
    this.send('websocket.frameSent', {socketId, data: JSON.stringify({action: 'ping', sample})});
    this.send('websocket.frameReceived', {socketId, data: JSON.stringify({action: 'pong', sample})});
  }

  /** Without an open connection the message is dropped. */
  send(type: string, payload: object): void {
    // Returns before `sequence` is raised, so dropped messages leave no gap in the numbers.
    if (this.#socket?.readyState !== WebSocket.OPEN) {
      return;
    }
    const timestamp = Date.now();
    // The fields are evaluated in order: `id` reads the number before `sequence++` raises it, so
    // both carry the same one. The first message has an id ending in `_0` and sequence 0.
    this.#socket.send(
      JSON.stringify({
        protocolVersion: 1,
        id: `demo_event_${timestamp.toString(36)}_${this.sequence}`,
        type,
        timestamp,
        runtimeId: this.runtimeId,
        sequence: this.sequence++,
        payload,
      }),
    );
  }

  #sayHello(): void {
    this.send('runtime.hello', {
      runtimeId: this.runtimeId,
      deviceId: 'desktop-demo',
      appId: 'com.nvramp.rorezuvu.demo',
      appName: APP_NAME,
      appVersion: '1.0.0',
      platform: 'electron-main',
      os: process.platform,
      deviceName: 'Built-in Demo',
      reporter: {packageName: '@nvra-mp/rorezuvu-desktop-demo', version: settings.desktopVersion},
      capabilities: ['console', 'http', 'websocket'],
      token: this.#token,
    });
  }
}

/** The heartbeat interval that a welcome asks for; none for any other message. */
function heartbeatInterval(text: string): number | undefined {
  // Text that is not JSON throws, and so does destructuring a JSON `null`; both count as no
  // welcome.
  try {
    const {type, payload} = JSON.parse(text);
    // A welcome with no interval, or with 0, gives 15000 ms.
    return type === 'runtime.welcome' ? payload?.heartbeatInterval || 15_000 : undefined;
  } catch {
    return undefined;
  }
}
