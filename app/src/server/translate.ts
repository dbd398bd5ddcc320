import type {Archive, Archived} from './Archive.ts';
import {type Fields, fieldsOf, jsonText, textOf} from './values.ts';

export interface CdpEvent {
  method: string;
  params: object;
}

/** Values that the server assigns when a message arrives, so that every replay has the same ones. */
export interface Identity {
  /**
   * Counts the app's console entries. It distinguishes two equal entries of the same millisecond from a replayed one.
   */
  entryNumber?: number;
  /** Replaces a request id that the app has used before. */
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
const PREVIEW_PROPERTIES = 5;
/** Inspectors draw `console.table` from the preview alone, so its preview is larger and contains the cells. */
const TABLE_ROWS = 1000;
const TABLE_COLUMNS = 20;

type Translation = (payload: Fields, seconds: number) => CdpEvent | CdpEvent[];

const script = {type: 'script'};
const upgradeHeaders = {Connection: 'Upgrade', Upgrade: 'websocket'};

const frame =
  (method: string): Translation =>
  ({socketId, url, data}, timestamp) => ({
    method,
    params: {
      requestId: socketId,
      url,
      timestamp,
      response:
        data === undefined || data === null
          ? undefined
          : typeof data === 'string'
            ? {opcode: 1, mask: false, payloadData: data}
            : {opcode: 2, mask: false, payloadData: Buffer.from(jsonText(data)).toString('base64')},
    },
  });

const networkTranslations = new Map<unknown, Translation>([
  [
    'http.request.started',
    (payload, timestamp) => ({
      method: 'Network.requestWillBeSent',
      params: {
        requestId: payload['requestId'],
        loaderId: payload['requestId'],
        documentURL: payload['url'],
        request: {
          url: payload['url'],
          method: payload['method'],
          headers: payload['headers'] ?? {},
          hasPostData: Object.hasOwn(payload, 'body'),
          postData: payload['body'],
        },
        timestamp,
        wallTime: timestamp,
        initiator: script,
        type: 'Fetch',
      },
    }),
  ],
  [
    'http.response.received',
    ({requestId, url, status, statusText, headers, mimeType}, timestamp) => ({
      method: 'Network.responseReceived',
      params: {
        requestId,
        loaderId: requestId,
        timestamp,
        type: 'Fetch',
        response: {
          url,
          status,
          statusText: statusText ?? '',
          headers: headers ?? {},
          mimeType: mimeType ?? '',
          connectionReused: false,
          connectionId: 0,
          encodedDataLength: 0,
          securityState: 'unknown',
        },
      },
    }),
  ],
  [
    'http.request.completed',
    ({requestId, size}, timestamp) => ({
      method: 'Network.loadingFinished',
      params: {requestId, timestamp, encodedDataLength: size ?? 0},
    }),
  ],
  [
    'http.request.failed',
    ({requestId, error}, timestamp) => ({
      method: 'Network.loadingFailed',
      params: {requestId, timestamp, type: 'Fetch', errorText: errorText(error), canceled: false},
    }),
  ],
  [
    'websocket.created',
    ({socketId, url, requestHeaders}, timestamp) => [
      {method: 'Network.webSocketCreated', params: {requestId: socketId, url, initiator: script}},
      {
        method: 'Network.webSocketWillSendHandshakeRequest',
        params: {
          requestId: socketId,
          timestamp,
          wallTime: timestamp,
          request: {url, method: 'GET', headers: requestHeaders ?? upgradeHeaders},
        },
      },
    ],
  ],
  [
    'websocket.opened',
    ({socketId, url, requestHeaders, responseHeaders}, timestamp) => ({
      method: 'Network.webSocketHandshakeResponseReceived',
      params: {
        requestId: socketId,
        timestamp,
        response: {
          url,
          status: 101,
          statusText: 'Switching Protocols',
          headers: responseHeaders ?? upgradeHeaders,
          headersText: '',
          requestHeaders: requestHeaders ?? upgradeHeaders,
        },
      },
    }),
  ],
  ['websocket.frameSent', frame('Network.webSocketFrameSent')],
  ['websocket.frameReceived', frame('Network.webSocketFrameReceived')],
  ['websocket.closed', frame('Network.webSocketClosed')],
]);

function errorText(error: unknown): unknown {
  const message = fieldsOf(error)['message'];
  if (message) {
    return message;
  }
  return typeof error === 'string' && error ? error : error ? jsonText(error) : 'Request failed';
}

/** The domain of a message type's events; undefined for types without events. */
export function domainOf(type: string): 'Runtime' | 'Network' | undefined {
  return type === 'console.entry' ? 'Runtime' : networkTranslations.has(type) ? 'Network' : undefined;
}

/**
 * Translates messages of apps into CDP events. For each object or array among console arguments it remembers the
 * position, so that an inspector can expand the object later. The values themselves are not kept in memory.
 */
export class Translator {
  /** Keys are the numbers at the end of the object ids. */
  readonly remoteObjects = new Map<number, Place & {runtimeId: string}>();
  nextRemoteObjectId = 1;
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
    const {timestamp, type} = message;
    if (type === 'console.entry') {
      const {level, arguments: args} = payload;
      const describeArgument = (value: unknown, i: number): RemoteObject => {
        const object = this.toRemoteObject(runtimeId, value, {message: source, path: [i]});
        return level === 'table' && object.preview
          ? {...object, preview: tablePreview(value as object, chosenColumns((args as unknown[])[1]))}
          : object;
      };
      return [
        {
          method: 'Runtime.consoleAPICalled',
          params: {
            type: level === 'warn' ? 'warning' : level,
            args: Array.isArray(args) ? args.map(describeArgument) : [],
            executionContextId: 1,
            timestamp,
            entryNumber,
          },
        },
      ];
    }
    const events = networkTranslations.get(type)?.(
      requestId === undefined ? payload : {...payload, requestId},
      typeof timestamp === 'object' ? Number.NaN : Number(timestamp) / 1000,
    );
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
      preview: previewOf(value, PREVIEW_PROPERTIES, propertyPreview),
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
    const number = this.nextRemoteObjectId++;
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

function describe(value: object): string {
  return Array.isArray(value) ? `Array(${value.length})` : 'Object';
}

/** `names` chooses the properties to describe, in this order. */
function previewOf(
  value: object,
  size: number,
  describeProperty: typeof propertyPreview,
  names?: readonly string[],
): object {
  const isArray = Array.isArray(value);
  // For a long list, `Object.keys` would take longer than reading it.
  const keys =
    names?.filter(name => Object.hasOwn(value, name)) ?? Object.keys(isArray ? value.slice(0, size + 1) : value);
  return {
    type: 'object',
    subtype: isArray ? 'array' : undefined,
    description: describe(value),
    overflow: keys.length > size,
    properties: keys.slice(0, size).map(name => describeProperty(name, (value as Fields)[name])),
  };
}

function tablePreview(table: object, columns?: readonly string[]): object {
  return previewOf(table, TABLE_ROWS, (name, row) => ({
    ...propertyPreview(name, row),
    valuePreview: typeof row === 'object' && row ? previewOf(row, TABLE_COLUMNS, propertyPreview, columns) : undefined,
  }));
}

/** The second argument of `console.table`: the name of the column to show, or a list of them. */
function chosenColumns(argument: unknown): string[] | undefined {
  const names = (Array.isArray(argument) ? argument : [argument]).map(textOf).filter(Boolean);
  return names.length ? [...new Set(names)] : undefined;
}

function propertyPreview(name: string, value: unknown): object {
  if (value === null) {
    return {name, type: 'object', subtype: 'null', value: 'null'};
  }
  return typeof value === 'object'
    ? {name, type: 'object', subtype: Array.isArray(value) ? 'array' : undefined, value: describe(value)}
    : {name, type: typeof value, value: String(value)};
}
