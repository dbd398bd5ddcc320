import type {Archive, Archived} from './Archive.ts';
import {rounded} from './ExactNumber.ts';
import type {Summary} from './longMessageReader.ts';
import {isLongLog} from './longMessages.ts';
import {type CdpEvent, messageTypes} from './messageTypes.ts';
import {parseJSON} from './parseJSON.ts';
import {argumentsOf, describeArgument, propertiesOf} from './remoteObjects.ts';
import {type Fields, fieldsOf, textOf} from './values.ts';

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

  /** `source` is the message's own entry in the archive, `args` are its arguments if they have been described before. */
  toCdp(
    message: Fields,
    runtimeId: string,
    source: Archived,
    identity: Identity = {},
    args?: Summary['args'],
  ): CdpEvent[] {
    const {entryNumber, requestId, clockCorrection = 0} = identity;
    const payload = fieldsOf(message['payload']);
    const type = messageTypes.get(message['type']);
    const events = type?.translate({
      payload: requestId === undefined ? payload : {...payload, requestId, socketId: requestId},
      timestamp: rounded(message['timestamp']),
      clockCorrection,
      entryNumber,
      describeArgument: index => {
        const objectId = () => this.#remember({runtimeId, message: source, index});
        const known = args?.[index];
        return known
          ? {...known, ...(known.preview && {objectId: objectId()})}
          : describeArgument(message, index, objectId);
      },
    });
    return events === undefined ? [] : Array.isArray(events) ? events : [events];
  }

  /** The described properties of an object; none if its id is no longer known. */
  properties(objectId: string): object[] {
    const reference = this.#find(objectId);
    const argument = reference && this.#argumentsOf(reference.argument.message)?.[reference.argument.index];
    return reference ? propertiesOf(argument, reference.path, objectId) : [];
  }

  /** Where the object is, if its message is so long that it should be read by `LongMessages`. */
  findInLongLog(objectId: string): {json: Buffer; index: number; path: readonly number[]} | undefined {
    const {argument, path = []} = this.#find(objectId) ?? {};
    const json = argument && this.#messages.read(argument.message);
    return json && isLongLog(json) ? {json, index: argument.index, path} : undefined;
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

function idOf(runtimeId: string, number: number): string {
  return `nvra:${runtimeId}:${number}`;
}
