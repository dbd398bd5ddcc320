import {Archive, type Archived} from './Archive.ts';
import {endOfText} from './json/endOfText.ts';
import {parseJSON} from './json/parseJSON.ts';
import {bodyOf, fieldsOf, jsonText} from './json/values.ts';
import {readLongLog} from './longLogs.ts';

const MEMORY_BUDGET = 64 << 20;

interface StoredBody {
  json: Archived;
  /** Whether the app reported only a part. */
  isCut: boolean;
}

/** Stands for a body that was received but whose file has been removed since. */
export const LOST = Symbol('lost');

/**
 * The response bodies of all apps, kept as long as the server exists. Stored as JSON bytes, so neither receiving nor
 * sending parses them.
 */
export class BodyStore {
  readonly #archive = new Archive(MEMORY_BUDGET, 1 << 20);
  readonly #bodies = new Map<string, Map<string, StoredBody>>();

  /** A later body of the same request replaces the earlier one. */
  set(runtimeId: string, requestId: string, json: Buffer, isCut: boolean): void {
    let bodies = this.#bodies.get(runtimeId);
    if (!bodies) {
      bodies = new Map();
      this.#bodies.set(runtimeId, bodies);
    }
    const earlier = bodies.get(requestId);
    bodies.set(requestId, {json: this.#archive.add(json), isCut});
    if (earlier) {
      this.#archive.release(earlier.json);
    }
  }

  /** The body as JSON, or undefined if none was received. Its bytes stay valid until `release`. */
  get(runtimeId: string, requestId: string): {json: Buffer; isCut: boolean; release(): void} | typeof LOST | undefined {
    const body = this.#bodies.get(runtimeId)?.get(requestId);
    if (!body) {
      return undefined;
    }
    const json = this.#archive.read(body.json);
    if (!json) {
      return LOST;
    }
    this.#archive.retain(body.json);
    return {json, isCut: body.isCut, release: () => this.#archive.release(body.json)};
  }

  close(): void {
    this.#archive.close();
  }
}

const LONG = 4096;
const WITH_BODY = new Set(['http.request.started', 'http.response.body']);
const BODY = '"body":';
const ZERO = Buffer.from('0');

/**
 * Parses a message of an app. The body of a response is also returned as JSON bytes. A long body of a request or
 * response is only validated, not parsed: it is returned as a slice of `data`, and the message has 0 in its place. Of a
 * long log, the message only has what is shown at first; `isSmall` if that can be kept in memory.
 */
export function parseMessage(data: Buffer, isBinary: boolean): {message: unknown; body?: Buffer; isSmall?: boolean} {
  const log = readLongLog(data);
  if (log) {
    return log;
  }
  if (data.length > LONG && !isBinary) {
    const start = data.subarray(0, LONG).indexOf(BODY) + BODY.length;
    const end = start >= BODY.length && data[start] === 0x22 ? endOfText(data, start) : -1;
    if (end > 0 && data.length - end < LONG) {
      try {
        const message = fieldsOf(parseJSON(Buffer.concat([data.subarray(0, start), ZERO, data.subarray(end)])));
        if (WITH_BODY.has(message['type'] as string) && fieldsOf(message['payload'])['body'] === 0) {
          return {message, body: data.subarray(start, end)};
        }
      } catch {} // Either the body is not where it was expected, or the message is no valid JSON.
    }
  }
  const message: unknown = parseJSON(data);
  const {type, payload} = fieldsOf(message);
  return type === 'http.response.body'
    ? {message, body: Buffer.from(jsonText(bodyOf(fieldsOf(payload)) || ''))}
    : {message};
}
