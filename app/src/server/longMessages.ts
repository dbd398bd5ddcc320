import {existsSync} from 'node:fs';
import {fileURLToPath} from 'node:url';
import {Worker} from 'node:worker_threads';
import type {Task} from './longMessageReader.ts';

/** Bytes that take some 10 ms to parse. */
const LONG = 1 << 20;
/** Then the thread ends, and its memory is free again. */
const IDLE_MS = 60_000;
const file = fileURLToPath(new URL('longMessageReader.js', import.meta.url));

/** Whether the message should be read by `LongMessages`: a logged object with a million fields takes seconds. */
export function isLongLog(json: Buffer): boolean {
  return json.length > LONG && json.subarray(0, 1024).includes('"console.entry"');
}

interface Waiting {
  resolve(json: Buffer): void;
  reject(error: Error): void;
}

/** Reads long messages in a thread of its own, so that other apps and inspectors needn't wait. */
export class LongMessages {
  #worker?: Worker;
  #waiting: Waiting[] = [];
  #idle?: NodeJS.Timeout;

  /** Resolves to JSON. Rejects if the thread can't read the message, for whatever reason. */
  read(json: Buffer, task: Task): Promise<Buffer> {
    clearTimeout(this.#idle);
    return new Promise((resolve, reject) => {
      if (!this.#worker && !existsSync(file)) {
        reject(new Error(`${file} is missing`));
        return;
      }
      this.#worker ??= this.#start();
      this.#waiting.push({resolve, reject});
      // Copied, because the archive may use the bytes again.
      const bytes = new Uint8Array(json);
      this.#worker.postMessage({json: bytes, task}, [bytes.buffer]);
    });
  }

  close(): void {
    clearTimeout(this.#idle);
    void this.#worker?.terminate();
  }

  #start(): Worker {
    const worker = new Worker(file);
    worker.unref();
    worker.on('message', (answer: Uint8Array | string) => {
      const {resolve, reject} = this.#waiting.shift()!;
      if (typeof answer === 'string') {
        reject(new Error(answer));
      } else {
        resolve(Buffer.from(answer.buffer, answer.byteOffset, answer.length));
      }
      if (this.#waiting.length === 0) {
        this.#idle = setTimeout(() => this.close(), IDLE_MS).unref();
      }
    });
    worker.on('error', error => console.warn('[server] unable to read a long message in a thread of its own', error));
    worker.on('exit', () => {
      this.#worker = undefined;
      for (const {reject} of this.#waiting.splice(0)) {
        reject(new Error('The thread has ended'));
      }
    });
    return worker;
  }
}
