import type {Archive, Archived} from './Archive.ts';
import {rounded} from './ExactNumber.ts';
import {type CdpEvent, messageTypes} from './messageTypes.ts';
import {parseJSON} from './parseJSON.ts';
import {describe, previewOf, typeOf} from './previews.ts';
import {type Fields, fieldsOf, isObject, textOf} from './values.ts';

/** Values that the server assigns when a message arrives, so that every replay has the same ones. */
export interface Identity {
  /**
   * Counts the app's console entries. It distinguishes two equal entries of the same millisecond from a replayed one.
   */
  entryNumber?: number;
  /** Replaces the id of a request or a WebSocket if the app has used it before. */
  requestId?: string;
  /** In milliseconds; see `AppClock`. */
  clockCorrection?: number;
}

export interface RemoteObject {
  type: string;
  subtype?: string;
  className?: string;
  value?: unknown;
  /** The text of a number that JSON can't represent. */
  unserializableValue?: string;
  description: string;
  objectId?: string;
  preview?: object;
}

/** Where a console argument is: its message, and its index there. */
interface Argument {
  runtimeId: string;
  message: Archived;
  index: number;
}

/** An object id, taken apart. */
interface Reference {
  number: number;
  argument: Argument;
  /** The way from the argument to the object: at each level the index of a property. */
  path: readonly number[];
}

const MAX_REMOTE_OBJECTS = 10_000;

/**
 * Translates messages of apps into CDP events. For each object or array among console arguments it remembers the
 * position, so that an inspector can expand the object later. The values themselves are not kept in memory. The id of a
 * nested object contains the way to it, so expanding a long list makes no other object unavailable.
 */
export class Translator {
  /** Keys are the numbers in the object ids. */
  readonly remoteObjects = new Map<number, Argument>();
  #nextObjectId = 1;
  #oldest = 1;
  readonly #messages: Archive;
  #parsed?: {message: Archived; arguments: readonly unknown[]};

  /** `messages` is the archive that contains the translated messages. */
  constructor(messages: Archive) {
    this.#messages = messages;
  }

  /** `source` is the message's own entry in the archive. */
  toCdp(message: Fields, runtimeId: string, source: Archived, identity: Identity = {}): CdpEvent[] {
    const {entryNumber, requestId, clockCorrection = 0} = identity;
    const payload = fieldsOf(message['payload']);
    const type = messageTypes.get(message['type']);
    const args = argumentsOf(message);
    const events = type?.translate({
      payload: requestId === undefined ? payload : {...payload, requestId, socketId: requestId},
      timestamp: rounded(message['timestamp']),
      clockCorrection,
      entryNumber,
      describeArgument: index =>
        this.toRemoteObject(args[index], () => this.#remember({runtimeId, message: source, index})),
    });
    return events === undefined ? [] : Array.isArray(events) ? events : [events];
  }

  /** Describes a value. Objects and arrays also get the id, with which `properties` finds them again. */
  toRemoteObject(value: unknown, objectId: () => string): RemoteObject {
    if (value === null) {
      return {type: 'object', subtype: 'null', value: null, description: 'null'};
    }
    if (!isObject(value)) {
      const [type, description] = [typeOf(value), textOf(value)];
      // In JSON, the number would be rounded or become null.
      const isInexact =
        type === 'number' && (typeof value !== 'number' || !Number.isFinite(value) || Object.is(value, -0));
      return {type, ...(isInexact ? {unserializableValue: description} : {value}), description};
    }
    const isArray = Array.isArray(value);
    return {
      type: 'object',
      subtype: isArray ? 'array' : undefined,
      className: isArray ? 'Array' : 'Object',
      description: describe(value),
      objectId: objectId(),
      preview: previewOf(value),
    };
  }

  /** The described properties of an object; none if its id is no longer known. */
  properties(objectId: unknown): {name: string; value: RemoteObject}[] {
    const reference = this.#find(objectId);
    if (!reference) {
      return [];
    }
    const {argument, path} = reference;
    let value = this.#argumentsOf(argument.message)?.[argument.index];
    for (const index of path) {
      value = propertyAt(value, index);
    }
    return namesOf(value).map((name, index) => ({
      name,
      value: this.toRemoteObject((value as Fields)[name], () => `${objectId}.${index}`),
    }));
  }

  /** Nested objects stay available as long as the logged one that contains them. */
  releaseObject(objectId: unknown): void {
    const reference = this.#find(objectId);
    if (reference?.path.length === 0) {
      this.#forget(reference.number);
    }
  }

  #remember(argument: Argument): string {
    const number = this.#nextObjectId++;
    this.#messages.retain(argument.message);
    this.remoteObjects.set(number, argument);
    if (this.remoteObjects.size > MAX_REMOTE_OBJECTS) {
      // Counting up is faster than asking the map for its first key after many deletions.
      while (!this.remoteObjects.has(this.#oldest)) {
        this.#oldest++;
      }
      this.#forget(this.#oldest);
    }
    return idOf(argument.runtimeId, number);
  }

  #forget(number: number): void {
    const argument = this.remoteObjects.get(number);
    if (argument) {
      this.remoteObjects.delete(number);
      this.#messages.release(argument.message);
    }
  }

  #find(objectId: unknown): Reference | undefined {
    const id = textOf(objectId);
    const [number, ...path] = id
      .slice(id.lastIndexOf(':') + 1)
      .split('.')
      .map(Number);
    const argument = this.remoteObjects.get(number);
    return argument && id === [idOf(argument.runtimeId, number), ...path].join('.')
      ? {number, argument, path}
      : undefined;
  }

  #argumentsOf(message: Archived): readonly unknown[] | undefined {
    if (this.#parsed?.message !== message) {
      const received = this.#messages.read(message);
      if (!received) {
        return undefined;
      }
      this.#parsed = {message, arguments: argumentsOf(fieldsOf(parseJSON(received)))};
    }
    return this.#parsed.arguments;
  }
}

/** The values of a message that inspectors may expand. */
function argumentsOf({type, payload}: Fields): readonly unknown[] {
  const list = fieldsOf(payload)[messageTypes.get(type)?.argumentList ?? ''];
  return Array.isArray(list) ? list : [];
}

function namesOf(value: unknown): string[] {
  return isObject(value) ? Object.keys(value) : [];
}

function propertyAt(value: unknown, index: number): unknown {
  return Array.isArray(value) ? value[index] : (value as Fields | undefined)?.[namesOf(value)[index]];
}

function idOf(runtimeId: string, number: number): string {
  return `nvra:${runtimeId}:${number}`;
}
