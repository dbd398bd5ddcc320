import {type ChildProcess, spawn} from 'node:child_process';
import type {Readable, Writable} from 'node:stream';

// biome-ignore lint/suspicious/noExplicitAny: the browser's protocol has a type for each of its hundreds of messages.
type Json = any;

export type BrowserEventListener = (method: string, params: Json, sessionId: string | undefined) => void;

interface PendingCommand {
  resolve(result: Json): void;
  reject(error: Error): void;
}

const ORDERLY_END_MS = 3000;

/** A running browser, controlled through a pipe. No debugging port is opened. */
export class BrowserProcess {
  /** Resolves when the process has ended: true for an orderly exit. */
  readonly ended: Promise<boolean>;
  hasEnded = false;
  readonly #child: ChildProcess;
  readonly #commands: Writable;
  readonly #pending = new Map<number, PendingCommand>();
  #lastId = 0;

  constructor(executable: string, args: string[], onEvent: BrowserEventListener) {
    this.#child = spawn(executable, ['--remote-debugging-pipe', ...args], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      // In a process group of its own, or Ctrl+C in the terminal would end the browser before the program can.
      detached: process.platform !== 'win32',
    });
    this.#commands = this.#child.stdio[3] as Writable;
    this.#commands.on('error', () => {});
    this.#read(this.#child.stdio[4] as Readable, onEvent);
    this.ended = new Promise(resolve => {
      const end = (isInOrder: boolean) => {
        this.hasEnded = true;
        for (const {reject} of this.#pending.values()) {
          reject(new DOMException('The browser has ended', 'AbortError'));
        }
        this.#pending.clear();
        resolve(isInOrder);
      };
      this.#child.once('error', () => end(false));
      this.#child.once('exit', status => end(status === 0));
    });
  }

  send(method: string, params: object = {}, sessionId?: string): Promise<Json> {
    if (this.hasEnded) {
      return Promise.reject(new DOMException('The browser has ended', 'AbortError'));
    }
    const id = ++this.#lastId;
    this.#commands.write(`${JSON.stringify({id, method, params, sessionId})}\0`);
    return new Promise((resolve, reject) => this.#pending.set(id, {resolve, reject}));
  }

  /** Closes the browser and resolves when it has ended. It is killed if it doesn't end in time. */
  async end(): Promise<void> {
    const kill = setTimeout(() => this.#kill(), ORDERLY_END_MS);
    this.send('Browser.close').catch(() => {});
    await this.ended;
    clearTimeout(kill);
  }

  #kill(): void {
    try {
      if (process.platform === 'win32') {
        this.#child.kill();
      } else {
        process.kill(-this.#child.pid!, 'SIGKILL');
      }
    } catch {}
  }

  /** Messages are JSON texts, each ended by a NUL byte. */
  #read(stream: Readable, onEvent: BrowserEventListener): void {
    let parts: string[] = [];
    stream.setEncoding('utf8');
    stream.on('error', () => {});
    stream.on('data', (chunk: string) => {
      const texts = chunk.split('\0');
      for (let i = 0; i < texts.length - 1; i++) {
        const text = i === 0 ? [...parts, texts[0]].join('') : texts[i];
        this.#receive(JSON.parse(text), onEvent);
      }
      parts = texts.length === 1 ? [...parts, chunk] : [texts.at(-1)!];
    });
  }

  #receive({id, method, params, sessionId, result, error}: Json, onEvent: BrowserEventListener): void {
    if (id === undefined) {
      onEvent(method, params, sessionId);
      return;
    }
    const command = this.#pending.get(id);
    this.#pending.delete(id);
    if (error) {
      command?.reject(new Error(error.message));
    } else {
      command?.resolve(result);
    }
  }
}
