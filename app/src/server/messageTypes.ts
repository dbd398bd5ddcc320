/*
 * Turns messages of apps into events of the Chrome DevTools Protocol. The type of a message
 * selects an entry of the map, whose `translate` builds one event or several from the payload.
 * Network entries go through `network`, which first converts the times, and WebSocket frames also
 * through `frame`. Payload fields are unchecked, so most are passed on as received, with defaults
 * where a field is missing.
 */
import {rounded} from './json/ExactNumber.ts';
import {bodyOf, type Fields, fieldsOf, jsonText} from './json/values.ts';
import type {RemoteObject} from './remoteObjects.ts';

export interface CdpEvent {
  method: string;
  params: object;
}

/** What a translation may use of a message. */
export interface Received {
  payload: Fields;
  /** In milliseconds. */
  timestamp: unknown;
  /** In milliseconds; see `AppClock`. */
  clockCorrection: number;
  /**
   * Passed on with console events as an additional parameter that the protocol itself doesn't
   * define.
   */
  entryNumber?: number;
  /** Describes a value of the type's `argumentList`, so that an inspector can expand it later. */
  describeArgument(index: number): RemoteObject;
}

export interface MessageType {
  /** The domain of the events. */
  domain: 'Runtime' | 'Network';
  /** The field of the payload that lists the values which inspectors can expand. */
  argumentList?: string;
  /**
   * The order of a returned list matters: `websocket.created` announces the socket before the
   * handshake that refers to its `requestId`.
   */
  translate(message: Received): CdpEvent | CdpEvent[];
}

function consoleEntry({payload, timestamp, entryNumber, describeArgument}: Received): CdpEvent {
  // Renamed because a module, being strict code, can't have a variable called `arguments`.
  const {level, arguments: args} = payload;
  // Only `warn` has another name in the protocol. Arguments are described by index, not by value,
  // so that the callback can find them in the message again. The timestamp stays in milliseconds,
  // unlike that of network events.
  return {
    method: 'Runtime.consoleAPICalled',
    params: {
      type: level === 'warn' ? 'warning' : level,
      args: Array.isArray(args) ? args.map((_, index) => describeArgument(index)) : [],
      executionContextId: 1,
      timestamp,
      entryNumber,
    },
  };
}

/** Both times are in seconds: one that never jumps, and what the app's clock showed. */
type NetworkTranslation = (payload: Fields, timestamp: number, wallTime: number) => CdpEvent | CdpEvent[];

const network = (translation: NetworkTranslation): MessageType => ({
  domain: 'Network',
  translate: ({payload, timestamp, clockCorrection}) => {
    // `Number(null)` would be 0, a time in 1970, and an object's own fields could make the
    // conversion throw. Both give NaN here, as does an `ExactNumber`, and JSON writes NaN as null.
    const time = typeof timestamp === 'object' ? Number.NaN : Number(timestamp);
    // Only the first time is corrected: 1700000000500 with a correction of -500 gives 1700000000
    // as `timestamp` and 1700000000.5 as `wallTime`.
    return translation(payload, (time + clockCorrection) / 1000, time / 1000);
  },
});

const script = {type: 'script'};
const upgradeHeaders = {Connection: 'Upgrade', Upgrade: 'websocket'};

/**
 * Opcode 1 is a text frame and 2 a binary one, whose payload the protocol expects in base64. Data
 * that is no string is sent as the base64 of its JSON, so `{"a":1}` becomes `eyJhIjoxfQ==`. An
 * empty string is still a text frame; without data, `response` is undefined and JSON omits it.
 */
const frame = (method: string): MessageType =>
  network(({socketId, url, data}, timestamp) => ({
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
  }));

/** What the inspectors get of each type of message. Other types have no events. */
export const messageTypes: ReadonlyMap<unknown, MessageType> = new Map<unknown, MessageType>([
  ['console.entry', {domain: 'Runtime', argumentList: 'arguments', translate: consoleEntry}],
  [
    'http.request.started',
    network((payload, timestamp, wallTime) => ({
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
          postData: bodyOf(payload),
        },
        timestamp,
        wallTime,
        initiator: script,
        type: 'Fetch',
      },
    })),
  ],
  [
    'http.response.received',
    network(({requestId, url, status, statusText, headers, mimeType}, timestamp) => ({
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
    })),
  ],
  [
    'http.request.completed',
    network(({requestId, size}, timestamp) => ({
      method: 'Network.loadingFinished',
      params: {requestId, timestamp, encodedDataLength: rounded(size) ?? 0},
    })),
  ],
  [
    'http.request.failed',
    network(({requestId, error}, timestamp) => ({
      method: 'Network.loadingFailed',
      params: {requestId, timestamp, type: 'Fetch', errorText: errorText(error), canceled: false},
    })),
  ],
  [
    // Made by the server for requests that were running when their app ended.
    'http.request.abandoned',
    network(({requestId}, timestamp) => ({
      method: 'Network.loadingFailed',
      params: {requestId, timestamp, type: 'Fetch', errorText: '', canceled: true},
    })),
  ],
  [
    'websocket.created',
    network(({socketId, url, requestHeaders}, timestamp, wallTime) => [
      {method: 'Network.webSocketCreated', params: {requestId: socketId, url, initiator: script}},
      {
        method: 'Network.webSocketWillSendHandshakeRequest',
        params: {
          requestId: socketId,
          timestamp,
          wallTime,
          request: {url, method: 'GET', headers: requestHeaders ?? upgradeHeaders},
        },
      },
    ]),
  ],
  [
    'websocket.opened',
    network(({socketId, url, requestHeaders, responseHeaders}, timestamp) => ({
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
    })),
  ],
  ['websocket.frameSent', frame('Network.webSocketFrameSent')],
  ['websocket.frameReceived', frame('Network.webSocketFrameReceived')],
  ['websocket.closed', frame('Network.webSocketClosed')],
]);

/**
 * Prefers a `message` field, which keeps whatever type it has. `fieldsOf` yields an empty object
 * for strings, lists and null, so the lookup can't fail on them.
 */
function errorText(error: unknown): unknown {
  const message = fieldsOf(error)['message'];
  if (message) {
    return message;
  }
  // An object with an empty message is shown whole, such as `{"message":"","code":7}`. Missing,
  // empty, zero and false errors all give the fixed text.
  return typeof error === 'string' && error ? error : error ? jsonText(error) : 'Request failed';
}
