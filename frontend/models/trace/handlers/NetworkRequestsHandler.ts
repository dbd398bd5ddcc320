/*
 * Groups raw network events by request and WebSocket events by socket while the trace is read,
 * then turns each group into one synthetic event. `handleEvent` just files events in the module's
 * maps; `finalize` builds the requests, links each to the one that caused it, and closes with the
 * sockets. It reads the trace bounds and the processes of each frame from Meta, so Meta has to be
 * finalized first. `reset` must run between two traces, since the maps outlive a run.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {loadEntityDataSet} from '#models/third_parties/entityDataSet.ts';
import {byStartTime} from '#models/trace/helpers/AsyncPairs.ts';
import {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import {getZeroIndexedStackTraceForEvent} from '#models/trace/helpers/Trace.ts';
import {
  type Event,
  isWebSocketCreate,
  isWebSocketDestroy,
  type SyntheticNetworkRequest,
  type SyntheticWebSocketConnection,
  type WebSocketEvent,
} from '#models/trace/types/Events.ts';
import {byName, forNames} from './Handler.ts';
import {type EntityMappings, emptyEntityMappings, entityAttributor} from './helpers.ts';
import * as Meta from './MetaHandler.ts';
import {type RequestEvents, synthesizeRequest} from './synthesizeRequest.ts';

export interface WebSocketTraceData {
  /** Who opened it: a frame or a worker. */
  frame?: string;
  workerId?: string;
  webSocketIdentifier: number;
  events: WebSocketEvent[];
  /**
   * Null until `finalize` fills it in.
   */
  syntheticConnection: SyntheticWebSocketConnection | null;
}

export interface NetworkRequestsData {
  byId: Map<string, SyntheticNetworkRequest>;
  /** Sorted by start. */
  byTime: SyntheticNetworkRequest[];
  /**
   * Leads from a request to the request that caused it. A request without a known cause has no
   * entry.
   */
  eventToInitiator: Map<SyntheticNetworkRequest, SyntheticNetworkRequest>;
  webSocket: WebSocketTraceData[];
  /**
   * The renderer's handler takes over this same object and passes it to its own attributor, so
   * requests and thread entries end up in one mapping.
   */
  entityMappings: EntityMappings;
}

function emptyData(): NetworkRequestsData {
  return {
    byId: new Map(),
    byTime: [],
    eventToInitiator: new Map(),
    webSocket: [],
    entityMappings: emptyEntityMappings(),
  };
}

let result = emptyData();
/**
 * Keyed by request id alone, unlike the sockets. `all` keeps each event of the request in order of
 * arrival, also those that have no field of their own.
 */
const requests = new Map<string, RequestEvents & {all: Event[]}>();
const sockets = new Map<string, WebSocketTraceData>();

export function reset(): void {
  // A new object, so data handed out for an earlier trace stays as it was.
  result = emptyData();
  requests.clear();
  sockets.clear();
}

/**
 * Makes new arrays on each call; a shared constant would mix the events of all requests.
 */
const noEvents = () => ({willSend: [], send: [], all: []});

function requestOf(event: Event & {args: {data: {requestId: string}}}): RequestEvents {
  const request = getWithDefault(requests, event.args.data.requestId, noEvents);
  request.all.push(event);
  return request;
}

function onWebSocketEvent(event: WebSocketEvent): void {
  const {identifier, frame, workerId} = event.args.data;
  // Each process numbers its sockets by itself.
  const key = `${event.pid}:${identifier}`;
  // The first event that names a frame or a worker creates the entry, and the frame wins if both
  // are named. Events before it are dropped by the `?.` below; later ones are kept even if they
  // name neither.
  if (!sockets.has(key) && (frame || workerId)) {
    const opener = frame ? {frame} : {workerId};
    sockets.set(key, {...opener, webSocketIdentifier: identifier, events: [], syntheticConnection: null});
  }
  sockets.get(key)?.events.push(event);
}

export const {eventNames, handleEvent} = byName({
  ResourceWillSendRequest: event => requestOf(event).willSend.push(event),
  ResourceSendRequest: event => requestOf(event).send.push(event),
  // For this and the other single fields a later event replaces the earlier one, while the two
  // kinds of send events are collected in lists.
  ResourceChangePriority: event => (requestOf(event).changePriority = event),
  ResourceReceiveResponse: event => (requestOf(event).response = event),
  ResourceReceivedData: requestOf,
  ResourceFinish: event => (requestOf(event).finish = event),
  ResourceMarkAsCached: event => (requestOf(event).markAsCached = event),
  ...forNames(
    [
      'WebSocketCreate',
      'WebSocketSendHandshakeRequest',
      'WebSocketReceiveHandshakeResponse',
      'WebSocketSend',
      'WebSocketReceive',
      'WebSocketDestroy',
    ],
    onWebSocketEvent,
  ),
});

/**
 * `events` has at least one element, because a socket's entry is created just before its first
 * event is added. An unseen opening counts as the start of the trace, an unseen closing as its
 * end: with bounds 100 to 900 and nothing but a destroy event at 400, the connection starts at 100
 * and lasts 300.
 */
function synthesizeConnection(events: WebSocketEvent[]): SyntheticWebSocketConnection {
  const {min, max} = Meta.data().traceBounds;
  const create = events.findLast(isWebSocketCreate);
  const destroy = events.findLast(isWebSocketDestroy);
  const source = create ?? destroy ?? events[0];
  const {cat, pid, tid, s} = source;
  const {identifier, url = ''} = source.args.data;
  const ts = create?.ts ?? min;
  return {
    name: 'SyntheticWebSocketConnection',
    ph: 'X',
    _tag: 'SyntheticEntryTag',
    cat,
    pid,
    tid,
    s,
    ts,
    dur: (destroy?.ts ?? max) - ts,
    rawSourceEvent: source,
    args: {data: {identifier, priority: 'Low', url}},
  };
}

export async function finalize(): Promise<void> {
  await loadEntityDataSet();
  const {rendererProcessesByFrame} = Meta.data();
  const attribute = entityAttributor(result.entityMappings);
  for (const [requestId, events] of requests) {
    const request = synthesizeRequest(events, rendererProcessesByFrame);
    // Events that make no request are left out of both lists and of the entity mappings.
    if (request) {
      result.byId.set(requestId, SyntheticEventsManager.registerSyntheticEvent(request));
      result.byTime.push(request);
      // The raw events name no URL, but carry the sizes that are summed up by entity.
      for (const event of [request, ...events.all]) {
        attribute(event, request.args.data.url);
      }
    }
  }

  // Sorts `byTime` in place. A later entry replaces an earlier one with the same URL, so of two
  // requests for a script at 10 and 50 the map holds the one at 50.
  const lastByURL = new Map(result.byTime.sort(byStartTime).map(request => [request.args.data.url, request]));
  for (const request of result.byTime) {
    // `||` and not `??`, so that an empty initiator URL also falls back to the top frame of the
    // stack trace.
    const url = request.args.data.initiator?.url || getZeroIndexedStackTraceForEvent(request)?.[0]?.url;
    const initiator = url && lastByURL.get(url);
    // A request whose cause has its own URL may find itself in the map; without this check it
    // would become its own initiator.
    if (initiator && initiator !== request) {
      result.eventToInitiator.set(request, initiator);
    }
  }

  for (const socket of sockets.values()) {
    socket.syntheticConnection = synthesizeConnection(socket.events);
    result.webSocket.push(socket);
  }
}

export function data(): NetworkRequestsData {
  return result;
}

export function deps(): string[] {
  return ['Meta'];
}
