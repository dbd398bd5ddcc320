import type {Archive, Archived} from './Archive.ts';
import {rounded} from './json/ExactNumber.ts';
import {type Fields, fieldsOf, textOf} from './json/values.ts';
import {type CdpEvent, messageTypes} from './messageTypes.ts';
import {describeArgument, positionOf, propertiesAt} from './remoteObjects.ts';

/** Values that the server assigns when a message arrives, so that every replay has the same ones. */
export interface Identity {
  /**
   * Counts the app's console entries. It distinguishes two equal entries of the same millisecond from a replayed one.
   */
  entryNumber?: number;
  /** Replaces the id of a request or a WebSocket if the app has used it before. */
  requestId?: string;
  /** Of a WebSocket: those that the app has named, in this message or before. */
  requestHeaders?: unknown;
  /** In milliseconds; see `AppClock`. */
  clockCorrection?: number;
}

/** Where a console argument is: its message, the field that lists it there, and its index. */
interface Argument {
  runtimeId: string;
  message: Archived;
  list: string;
  index: number;
}

/** An object id, taken apart. */
interface Reference {
  number: number;
  argument: Argument;
  /** Where the object begins in the message; undefined for the argument itself. */
  position?: number;
}

const MAX_REMOTE_OBJECTS = 10_000;

/**
 * Translates messages of apps into CDP events. For each object or array among console arguments it remembers the
 * position, so that an inspector can expand the object later. The values themselves are not kept in memory. The id of a
 * nested object contains its own position, so expanding a long list makes no other object unavailable.
 */
export class Translator {
  /** Keys are the numbers in the object ids. */
  readonly remoteObjects = new Map<number, Argument>();
  #nextObjectId = 1;
  #oldest = 1;
  readonly #messages: Archive;
  /** What was read last, because inspectors mostly go on with the same message. */
  #read?: {message: Archived; json: Buffer};

  /** `messages` is the archive that contains the translated messages. */
  constructor(messages: Archive) {
    this.#messages = messages;
  }

  /** `source` is the message's own entry in the archive. */
  toCdp(message: Fields, runtimeId: string, source: Archived, identity: Identity = {}): CdpEvent[] {
    const {entryNumber, requestId, requestHeaders, clockCorrection = 0} = identity;
    let payload = fieldsOf(message['payload']);
    if (requestId !== undefined) {
      payload = {...payload, requestId, socketId: requestId};
    }
    if (requestHeaders !== undefined) {
      payload = {...payload, requestHeaders};
    }
    const type = messageTypes.get(message['type']);
    const events = type?.translate({
      payload,
      timestamp: rounded(message['timestamp']),
      clockCorrection,
      entryNumber,
      describeArgument: index =>
        describeArgument(message, index, () =>
          this.#remember({runtimeId, message: source, list: type.argumentList!, index}),
        ),
    });
    return events === undefined ? [] : Array.isArray(events) ? events : [events];
  }

  /** The described properties of an object; none if its id is no longer known. */
  *properties(objectId: string): Generator<object> {
    const {number, argument, position} = this.#find(objectId) ?? {};
    const json = argument && this.#jsonOf(argument.message);
    if (!json) {
      return;
    }
    const {runtimeId, message, list, index} = argument;
    const start = position ?? positionOf(json, ['payload', list, String(index)]);
    this.#messages.retain(message);
    try {
      yield* propertiesAt(json, start, `${idOf(runtimeId, number!)}.`);
    } finally {
      this.#messages.release(message);
    }
  }

  /** Nested objects stay available as long as the logged one that contains them. */
  releaseObject(objectId: unknown): void {
    const reference = this.#find(objectId);
    if (reference && reference.position === undefined) {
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
      if (this.#read?.message === argument.message) {
        this.#read = undefined;
      }
      this.#messages.release(argument.message);
    }
  }

  #find(objectId: unknown): Reference | undefined {
    const id = textOf(objectId);
    const [number, position] = id
      .slice(id.lastIndexOf(':') + 1)
      .split('.')
      .map(Number);
    const argument = this.remoteObjects.get(number);
    const expected = argument && idOf(argument.runtimeId, number);
    return expected && id === (position === undefined ? expected : `${expected}.${position}`)
      ? {number, argument, position}
      : undefined;
  }

  #jsonOf(message: Archived): Buffer | undefined {
    if (this.#read?.message !== message) {
      const json = this.#messages.read(message);
      this.#read = json && {message, json};
    }
    return this.#read?.json;
  }
}

function idOf(runtimeId: string, number: number): string {
  return `nvra:${runtimeId}:${number}`;
}
