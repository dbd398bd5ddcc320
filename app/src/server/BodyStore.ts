import {Archive, type Archived} from './Archive.ts';
import {endOfText} from './endOfText.ts';
import {fieldsOf, jsonText} from './values.ts';

const MEMORY_BUDGET = 64 << 20;

/** A body that came, but whose file has been removed since. */
export const LOST = Symbol('lost');

/** The response bodies of all apps, for the life of the server. They are kept as JSON: so they come, and so they leave. */
export class BodyStore {
  readonly #archive = new Archive(MEMORY_BUDGET, 1 << 20);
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
  get(runtimeId: string, requestId: string): {json: Buffer; release(): void} | typeof LOST | undefined {
    const body = this.#bodies.get(runtimeId)?.get(requestId);
    if (!body) {
      return undefined;
    }
    const json = this.#archive.read(body);
    if (!json) {
      return LOST;
    }
    this.#archive.retain(body);
    return {json, release: () => this.#archive.release(body)};
  }

  close(): void {
    this.#archive.close();
  }
}

const LONG = 4096;
const WITH_BODY = new Set(['http.request.started', 'http.response.body']);
const BODY = '"body":';

/**
 * Parses a reporter's message; one that brings a response body gives that body as JSON too. A long body, of a response or
 * a request, is only checked, not taken apart: it is given as a part of `data`, and the message holds 0 in its stead.
 */
export function parseMessage(data: Buffer, isBinary: boolean): {message: unknown; body?: Buffer} {
  if (data.length > LONG && !isBinary) {
    const start = data.subarray(0, LONG).indexOf(BODY) + BODY.length;
    const end = start >= BODY.length && data[start] === 0x22 ? endOfText(data, start) : -1;
    if (end > 0 && data.length - end < LONG) {
      try {
        const message = JSON.parse(`${data.toString('utf8', 0, start)}0${data.toString('utf8', end)}`);
        if (WITH_BODY.has(message.type) && message.payload.body === 0) {
          return {message, body: data.subarray(start, end)};
        }
      } catch {} // The body stands elsewhere, or the message is no JSON.
    }
  }
  const message: unknown = JSON.parse(data.toString());
  const {type, payload} = fieldsOf(message);
  return type === 'http.response.body'
    ? {message, body: Buffer.from(jsonText(fieldsOf(payload)['body'] || ''))}
    : {message};
}
