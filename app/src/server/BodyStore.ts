import {Archive, type Archived} from './Archive.ts';
import {fieldsOf, jsonText} from './values.ts';

const MEMORY_BUDGET = 256 << 20;

/** The response bodies of all apps, for the life of the server. They are kept as JSON: so they come, and so they leave. */
export class BodyStore {
  readonly #archive = new Archive(MEMORY_BUDGET);
  readonly #bodies = new Map<string, Map<string, Archived>>();

  /** A later body of the same request takes the place of the earlier one. */
  set(runtimeId: string, requestId: string, json: Buffer): void {
    let bodies = this.#bodies.get(runtimeId);
    if (!bodies) {
      bodies = new Map();
      this.#bodies.set(runtimeId, bodies);
    }
    const earlier = bodies.get(requestId);
    bodies.set(requestId, this.#archive.add(json));
    if (earlier) {
      this.#archive.release(earlier);
    }
  }

  /** The body as JSON; none when no body came. Its bytes are good until it is released. */
  get(runtimeId: string, requestId: string): {json: Buffer; release(): void} | undefined {
    const body = this.#bodies.get(runtimeId)?.get(requestId);
    if (!body) {
      return undefined;
    }
    this.#archive.retain(body);
    return {json: this.#archive.read(body), release: () => this.#archive.release(body)};
  }

  close(): void {
    this.#archive.close();
  }
}

const LONG = 4096;
const BODY = '"body":';
const AFTER_BODY = /(?:,"truncated":(?:true|false))?\}\}$/;

/**
 * Parses a reporter's message; one that brings a response body gives that body as JSON too. A long body at the usual place
 * is only checked, not taken apart: the message then holds 0 in its stead.
 */
export function parseMessage(data: Buffer, isBinary: boolean): {message: unknown; body?: Buffer} {
  const text = data.toString();
  if (text.length > LONG && !isBinary) {
    const start = text.indexOf(BODY) + BODY.length;
    const end = text.length - (AFTER_BODY.exec(text.slice(-32))?.[0].length ?? text.length);
    if (start >= BODY.length && text[start] === '"' && start < end) {
      try {
        const message = JSON.parse(`${text.slice(0, start)}0${text.slice(end)}`);
        if (message.type === 'http.response.body' && message.payload.body === 0) {
          JSON.parse(text.slice(start, end));
          return {
            message,
            body: data.subarray(Buffer.byteLength(text.slice(0, start)), data.length - (text.length - end)),
          };
        }
      } catch {} // Not the usual place after all.
    }
  }
  const message: unknown = JSON.parse(text);
  const {type, payload} = fieldsOf(message);
  return type === 'http.response.body'
    ? {message, body: Buffer.from(jsonText(fieldsOf(payload)['body'] || ''))}
    : {message};
}
