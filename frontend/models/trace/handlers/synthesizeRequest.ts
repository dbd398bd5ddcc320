/*
 * Turns the raw events of one request id into a single synthetic request that lasts from its first
 * sending to its finish, redirects included. synthesizeRequest first rejects requests it can't
 * time, then fixes five points in time, and phasesOf derives the durations from them and from the
 * response's timing. Results are in microseconds. Requests from memory have no timing, so their
 * phases rest on the event times alone.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {milliToMicro, secondsToMicro} from '#models/trace/helpers/Timing.ts';
import {activeURLForFrameAtTime, type RendererProcessesByFrame} from '#models/trace/helpers/Trace.ts';
import type * as Events from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';

/** What a trace says about one request id. There is one send for each hop of a redirect. */
export interface RequestEvents {
  /**
   * The browser's own events for the hops. They may be missing, and then the times of send are
   * used.
   */
  willSend: Events.ResourceWillSendRequest[];
  send: Events.ResourceSendRequest[];
  changePriority?: Events.ResourceChangePriority;
  response?: Events.ResourceReceiveResponse;
  finish?: Events.ResourceFinish;
  markAsCached?: Events.ResourceMarkAsCached;
}

/**
 * Points on the trace's clock, unlike the offsets in a response's timing, which count from its
 * requestTime.
 */
interface Milestones {
  start: Micro;
  /** Of the last hop. */
  send: Micro;
  response: Micro;
  /** When the network was done. */
  finish: Micro;
  /** When the page had taken the last byte. */
  end: Micro;
}

function redirectsOf({send, willSend}: RequestEvents): Events.SyntheticNetworkRedirect[] {
  // The last send is the request itself, so without redirects the list is empty. Each hop lasts
  // until the next one starts.
  return send.slice(0, -1).map((hop, index) => {
    const {url, priority, requestMethod} = hop.args.data;
    // The page hears of a document's hops only after the fact; the browser's events have the real times.
    const times = willSend[index + 1] ? willSend : send;
    return {url, priority, requestMethod, ts: times[index].ts, dur: times[index + 1].ts - times[index].ts};
  });
}

function phasesOf({start, send, response, finish, end}: Milestones, timing?: Events.ResourceTiming) {
  const networkDuration = timing ? finish - send : 0;
  const processingDuration = end - finish;
  const span = (from = 0, to = 0) => milliToMicro(to - from);
  // Timing gives requestTime in seconds and the other offsets in milliseconds after it: 0.003 and
  // a sendStart of 5 make 3000 + 5000 = 8000.
  const requestTime = timing ? secondsToMicro(timing.requestTime) : start;
  const downloadStart = requestTime + span(0, timing?.receiveHeadersEnd);
  // Steps that didn't take place have no positive offset, so the first positive one shows how long
  // the request waited. With -1 for DNS and connection and 0.5 for sending, it stalled for 500
  // microseconds. If there is none, the time until the response is taken instead.
  const firstStep = timing && [timing.dnsStart, timing.connectStart, timing.sendStart].find(offset => offset > 0);
  return {
    finishTime: finish,
    networkDuration,
    processingDuration,
    totalTime: networkDuration + processingDuration,
    redirectionDuration: send - start,
    queueing: Math.max(0, requestTime - send),
    stalled: firstStep ? milliToMicro(firstStep) : Math.max(0, response - (timing ? send : start)),
    sendStartTime: requestTime + span(0, timing?.sendStart),
    downloadStart,
    // A request that never finished ends before its download begins.
    download: Math.max(0, timing ? finish - downloadStart : end - response),
    waiting: span(timing?.sendEnd, timing?.receiveHeadersEnd),
    requestSent: span(timing?.sendStart, timing?.sendEnd),
    dnsLookup: span(timing?.dnsStart, timing?.dnsEnd),
    ssl: span(timing?.sslStart, timing?.sslEnd),
    proxyNegotiation: span(timing?.proxyStart, timing?.proxyEnd),
    initialConnection: span(timing?.connectStart, timing?.connectEnd),
  };
}

const TYPE_OF_FETCH: Record<string, Protocol.Network.ResourceType> = {
  fetch: 'Fetch',
  xmlhttprequest: 'XHR',
  beacon: 'Ping',
};

/** The runtime calls whatever a script asks for by itself "Other". */
function resourceTypeOf(
  {resourceType = 'Other', initiator}: Events.ResourceSendRequest['args']['data'],
  mimeType?: string,
): Protocol.Network.ResourceType {
  if (resourceType !== 'Other') {
    return resourceType;
  }
  // The MIME type is checked first, as an event stream would otherwise be named after the way it
  // was fetched.
  return mimeType === 'text/event-stream' ? 'EventSource' : (TYPE_OF_FETCH[initiator?.fetchType ?? ''] ?? 'Other');
}

/** Null for a request that the trace doesn't have from its sending to its response. */
export function synthesizeRequest(
  events: RequestEvents,
  framesOverTime: RendererProcessesByFrame,
): Events.SyntheticNetworkRequest | null {
  const lastSend = events.send.at(-1);
  // This also covers an empty list of sends, for which lastSend is undefined.
  if (typeof lastSend?.args.data.url !== 'string' || !events.response) {
    return null;
  }
  const sent = lastSend.args.data;
  // After a redirect, only the first hop says who asked.
  const asked = sent.initiator?.url || sent.stackTrace ? sent : events.send[0].args.data;
  const response = events.response.args.data;
  const finished = events.finish?.args.data;
  const isMemoryCached = events.markAsCached !== undefined;
  const timing = isMemoryCached ? undefined : response.timing;
  // Without timing the network phases can't be worked out. Only a request from memory may go
  // without.
  if (!isMemoryCached && !timing) {
    return null;
  }

  // The start is that of the first hop and the send that of the last, so their difference is the
  // time spent on redirects. For both, the browser's events come before the page's.
  const start = (events.willSend[0] ?? events.send[0]).ts;
  const send = (events.willSend.at(-1) ?? lastSend).ts;
  // An unfinished request ends where its last hop was sent, so its duration covers only the
  // redirects.
  const end = events.finish?.ts ?? send;
  // Without a finish time the network is taken to be done when the page is, which leaves no time
  // for processing.
  const finish = finished?.finishTime ? secondsToMicro(finished.finishTime) : end;
  const isPushedResource = finished?.encodedDataLength !== 0;
  return {
    name: 'SyntheticNetworkRequest',
    cat: 'loading',
    ph: 'X',
    pid: lastSend.pid,
    tid: lastSend.tid,
    ts: start,
    tts: start,
    dur: end - start,
    tdur: end - start,
    rawSourceEvent: lastSend,
    args: {
      data: {
        requestId: sent.requestId,
        frame: sent.frame,
        url: sent.url,
        requestingFrameUrl: activeURLForFrameAtTime(sent.frame, lastSend.ts, framesOverTime) ?? '',
        requestMethod: sent.requestMethod,
        initiator: asked.initiator,
        stackTrace: asked.stackTrace,
        isLinkPreload: sent.isLinkPreload ?? false,
        renderBlocking: sent.renderBlocking ?? 'non_blocking',
        resourceType: resourceTypeOf({...sent, initiator: asked.initiator}, response.mimeType),
        fetchPriorityHint: sent.fetchPriorityHint ?? 'auto',
        initialPriority: sent.priority,
        priority: events.changePriority?.args.data.priority ?? sent.priority,
        redirects: redirectsOf(events),
        fromServiceWorker: response.fromServiceWorker,
        mimeType: response.mimeType,
        statusCode: response.statusCode,
        protocol: response.protocol ?? 'unknown',
        responseHeaders: response.headers ?? [],
        connectionId: response.connectionId,
        connectionReused: response.connectionReused,
        timing,
        decodedBodyLength: finished?.decodedBodyLength ?? 0,
        encodedDataLength: finished?.encodedDataLength ?? 0,
        failed: finished?.didFail ?? false,
        finished: finished !== undefined,
        syntheticData: {
          ...phasesOf({start, send, response: events.response.ts, finish, end}, timing),
          isHttps: /^https:/i.test(sent.url),
          isMemoryCached,
          isPushedResource,
          isDiskCached: Boolean(response.fromCache) && !response.fromServiceWorker && !isPushedResource,
        },
      },
    },
  };
}
