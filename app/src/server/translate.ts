import type {Archive, Archived} from './Archive.ts';
import {type CdpEvent, messageTypes} from './messageTypes.ts';
import {describe, previewOf} from './previews.ts';
import {type Fields, fieldsOf, textOf} from './values.ts';

/** Values that the server assigns when a message arrives, so that every replay has the same ones. */
export interface Identity {
  /**
   * Counts the app's console entries. It distinguishes two equal entries of the same millisecond from a replayed one.
   */
  entryNumber?: number;
  /** Replaces the id of a request or a WebSocket if the app has used it before. */
  requestId?: string;
}

export interface RemoteObject {
  type: string;
  subtype?: string;
  className?: string;
  value?: unknown;
  description: string;
  objectId?: string;
  preview?: object;
}

/** The position of a received value: its message and the path from that message's console arguments. */
interface Place {
  message: Archived;
  path: readonly (string | number)[];
}

const MAX_REMOTE_OBJECTS = 10_000;

/**
 * Translates messages of apps into CDP events. For each object or array among console arguments it remembers the
 * position, so that an inspector can expand the object later. The values themselves are not kept in memory.
 */
export class Translator {
  /** Keys are the numbers at the end of the object ids. */
  readonly remoteObjects = new Map<number, Place & {runtimeId: string}>();
  #nextObjectId = 1;
  #oldest = 1;
  readonly #messages: Archive;
  #parsed?: {message: Archived; arguments: unknown};

  /** `messages` is the archive that contains the translated messages. */
  constructor(messages: Archive) {
    this.#messages = messages;
  }

  /** `source` is the message's own entry in the archive. */
  toCdp(message: Fields, runtimeId: string, source: Archived, {entryNumber, requestId}: Identity = {}): CdpEvent[] {
    const payload = fieldsOf(message['payload']);
    const events = messageTypes.get(message['type'])?.translate({
      payload: requestId === undefined ? payload : {...payload, requestId, socketId: requestId},
      timestamp: message['timestamp'],
      entryNumber,
      describeArgument: (value, index) => this.toRemoteObject(runtimeId, value, {message: source, path: [index]}),
    });
    return events === undefined ? [] : Array.isArray(events) ? events : [events];
  }

  /** Describes a value. Objects and arrays also get a new id, with which `properties` finds them again. */
  toRemoteObject(runtimeId: string, value: unknown, place: Place): RemoteObject {
    if (value === null) {
      return {type: 'object', subtype: 'null', value: null, description: 'null'};
    }
    if (typeof value !== 'object') {
      return {type: typeof value, value, description: String(value)};
    }
    const isArray = Array.isArray(value);
    return {
      type: 'object',
      subtype: isArray ? 'array' : undefined,
      className: isArray ? 'Array' : 'Object',
      description: describe(value),
      objectId: this.#remember(runtimeId, place),
      preview: previewOf(value),
    };
  }

  /** The described properties of a remembered object; none if the id is no longer known. */
  properties(runtimeId: string, objectId: unknown): {name: string; value: RemoteObject}[] {
    const place = this.remoteObjects.get(this.#numberOf(objectId));
    if (!place) {
      return [];
    }
    const {message, path} = place;
    let value = this.#argumentsOf(message) as Fields | undefined;
    if (!value) {
      return [];
    }
    for (const key of path) {
      value = value[key] as Fields;
    }
    this.#messages.retain(message); // Describing a long list may evict this object.
    const properties = Object.keys(value).map(name => ({
      name,
      value: this.toRemoteObject(runtimeId, value[name], {message, path: [...path, name]}),
    }));
    this.#messages.release(message);
    return properties;
  }

  releaseObject(objectId: unknown): void {
    this.#forget(this.#numberOf(objectId));
  }

  #remember(runtimeId: string, {message, path}: Place): string {
    const number = this.#nextObjectId++;
    this.#messages.retain(message);
    this.remoteObjects.set(number, {runtimeId, message, path});
    if (this.remoteObjects.size > MAX_REMOTE_OBJECTS) {
      // Counting up is faster than asking the map for its first key after many deletions.
      while (!this.remoteObjects.has(this.#oldest)) {
        this.#oldest++;
      }
      this.#forget(this.#oldest);
    }
    return idOf(runtimeId, number);
  }

  #forget(number: number): void {
    const place = this.remoteObjects.get(number);
    if (place) {
      this.remoteObjects.delete(number);
      this.#messages.release(place.message);
    }
  }

  /** The number of a remembered object; 0 for any other id. */
  #numberOf(objectId: unknown): number {
    const id = textOf(objectId);
    const number = Number(id.slice(id.lastIndexOf(':') + 1));
    const place = this.remoteObjects.get(number);
    return place && idOf(place.runtimeId, number) === id ? number : 0;
  }

  #argumentsOf(message: Archived): unknown {
    if (this.#parsed?.message !== message) {
      const received = this.#messages.read(message);
      if (!received) {
        return undefined;
      }
      this.#parsed = {message, arguments: JSON.parse(received.toString()).payload.arguments};
    }
    return this.#parsed.arguments;
  }
}

function idOf(runtimeId: string, number: number): string {
  return `nvra:${runtimeId}:${number}`;
}
