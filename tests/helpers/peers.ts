import {once} from 'node:events';
import {onTestFinished} from 'vitest';
import {WebSocket} from 'ws';
import {RorEzuvuServer, type ServerOptions} from '#app/server/RorEzuvuServer.ts';

/** A running server on a free port; it ends with the test. */
export async function startServer(options: ServerOptions = {}): Promise<RorEzuvuServer> {
  // A busy machine may need longer for a hello than apps are granted.
  const server = new RorEzuvuServer({port: 0, desktopVersion: '0.1.5', helloTimeoutMs: 60_000, ...options});
  await server.start();
  onTestFinished(() => server.stop());
  return server;
}

// biome-ignore lint/suspicious/noExplicitAny: a test looks into messages of every shape.
type Json = any;

/** One end of a WebSocket, with all that it was sent. */
export class Peer {
  readonly socket: WebSocket;
  readonly received: Json[] = [];
  /** The code and the reason with which the other side closed. */
  readonly closed: Promise<[number, string]>;
  #taken = 0;
  #wake = () => {};

  constructor(url: string, headers: Record<string, string> = {}, localAddress?: string) {
    this.socket = new WebSocket(url, {headers, localAddress});
    this.closed = new Promise(resolve => this.socket.on('close', (code, reason) => resolve([code, String(reason)])));
    this.closed.then(() => this.#wake());
    this.socket.on('error', () => {});
    this.socket.on('message', data => {
      this.received.push(JSON.parse(String(data)));
      this.#wake();
    });
  }

  async open(): Promise<this> {
    await once(this.socket, 'open');
    return this;
  }

  /** The next messages, as many as asked for. */
  async next(count: number): Promise<Json[]> {
    while (this.received.length < this.#taken + count) {
      if (this.socket.readyState === WebSocket.CLOSED) {
        throw new Error(`Closed after ${this.received.length - this.#taken} of ${count} messages`);
      }
      await new Promise<void>(resolve => {
        this.#wake = resolve;
      });
    }
    this.#taken += count;
    return this.received.slice(this.#taken - count, this.#taken);
  }

  send(message: unknown): void {
    this.socket.send(typeof message === 'string' || Buffer.isBuffer(message) ? message : JSON.stringify(message));
  }
}

/** A server in the test's own process, or a program with its own address. */
interface Reachable {
  port: number;
  address?: string;
}

/** An app that speaks the reporters' protocol. */
export class Reporter extends Peer {
  readonly runtimeId: string;
  #sequence: number;

  /** `sequence` is the number of its first message. */
  constructor({port, address = `127.0.0.1:${port}`}: Reachable, runtimeId = 'app', sequence = 0) {
    super(`ws://${address}/reporter`);
    this.runtimeId = runtimeId;
    this.#sequence = sequence;
  }

  report(type: string, payload: object = {}, timestamp = 1500): void {
    const sequence = this.#sequence++;
    this.send({protocolVersion: 1, id: `m${sequence}`, type, timestamp, runtimeId: this.runtimeId, sequence, payload});
  }

  hello(payload: object = {}): void {
    this.report('runtime.hello', {runtimeId: this.runtimeId, appName: 'App', ...payload});
  }

  log(...args: unknown[]): void {
    this.report('console.entry', {level: 'log', arguments: args});
  }
}

/** An app that has been welcomed. Its heartbeats keep it connected, however long a test takes. */
export async function connectApp(
  server: Reachable,
  runtimeId?: string,
  payload?: object,
  sequence?: number,
): Promise<Reporter> {
  const reporter = await new Reporter(server, runtimeId, sequence).open();
  reporter.hello(payload);
  const [welcome] = await reporter.next(1);
  const heartbeat = setInterval(() => reporter.report('runtime.heartbeat'), welcome.payload.heartbeatInterval);
  void reporter.closed.then(() => clearInterval(heartbeat));
  return reporter;
}

/** An inspector of an app. */
export class Inspector extends Peer {
  #lastId = 0;

  constructor(
    {port, address = `127.0.0.1:${port}`}: Reachable,
    runtimeId = 'app',
    headers?: Record<string, string>,
    query = '',
  ) {
    super(`ws://${address}/cdp/${encodeURIComponent(runtimeId)}?${query}`, headers);
  }

  /** Sends a command and answers its reply, which must be the next message. */
  async ask(method: string, params?: object): Promise<Json> {
    const id = ++this.#lastId;
    this.send({id, method, params});
    const [{id: repliedId, ...reply}] = await this.next(1);
    if (repliedId !== id) {
      throw new Error(`${method} was not answered next`);
    }
    return reply.result ?? reply;
  }
}
