/*
 * Turns the timing of a network request into a list of named phases in seconds, with the total
 * first. Without detailed timing, a coarse list is built from the request's own times. With it,
 * millisecond offsets from `requestTime` are converted, and the phases depend on whether a service
 * worker, a push or an ordinary connection delivered the response. Phases may overlap, so their
 * durations don't add up to the total.
 */
import type {NetworkRequest} from './NetworkRequest.ts';

/** The phases of a request. */
export const RequestTimeRangeNames = Object.freeze({
  TOTAL: 'total',
  PUSH: 'push',
  QUEUEING: 'queueing',
  BLOCKING: 'blocking',
  PROXY: 'proxy',
  DNS: 'dns',
  CONNECTING: 'connecting',
  SSL: 'ssl',
  SERVICE_WORKER: 'serviceworker',
  SERVICE_WORKER_PREPARATION: 'serviceworker-preparation',
  SERVICE_WORKER_RESPOND_WITH: 'serviceworker-respondwith',
  SERVICE_WORKER_ROUTER_EVALUATION: 'serviceworker-routerevaluation',
  SERVICE_WORKER_CACHE_LOOKUP: 'serviceworker-cachelookup',
  SENDING: 'sending',
  WAITING: 'waiting',
  RECEIVING: 'receiving',
  RECEIVING_PUSH: 'receiving-push',
});
export type RequestTimeRangeNames = (typeof RequestTimeRangeNames)[keyof typeof RequestTimeRangeNames];

export interface RequestTimeRange {
  name: RequestTimeRangeNames;
  /** Seconds on the clock of the request. */
  start: number;
  /** `Number.MAX_VALUE` if the phase hasn't ended. */
  end: number;
}

/** The phases before anything is sent. */
export const ConnectionSetupRangeNames: ReadonlySet<RequestTimeRangeNames> = new Set([
  'queueing',
  'blocking',
  'connecting',
  'dns',
  'proxy',
  'ssl',
]);

export const ServiceWorkerRangeNames: ReadonlySet<RequestTimeRangeNames> = new Set([
  'serviceworker',
  'serviceworker-preparation',
  'serviceworker-respondwith',
  'serviceworker-routerevaluation',
  'serviceworker-cachelookup',
]);

/**
 * Skips the -1 of a time that isn't known yet. Gives 0 if no time is positive.
 */
const firstPositive = (...times: number[]): number => times.find(time => time > 0) ?? 0;

/**
 * The phases of a request, starting with its total duration. A server push that ended before the navigation is left
 * out.
 */
export function calculateRequestTimeRanges(request: NetworkRequest, navigationStart: number): RequestTimeRange[] {
  const ranges: RequestTimeRange[] = [];
  const add = (name: RequestTimeRangeNames, start: number, end: number): void => {
    // Drops a phase that hasn't begun or would end before it starts. A phase of zero length is
    // kept.
    if (start < Number.MAX_VALUE && start <= end) {
      ranges.push({name, start, end});
    }
  };
  const {timing, startTime, responseReceivedTime, endTime} = request;
  const issueTime = request.issueTime();

  if (!timing) {
    // -1 means unknown, so the issue time gives way to the start time, and that to 0.
    const start = issueTime !== -1 ? issueTime : startTime !== -1 ? startTime : 0;
    const end = endTime === -1 ? Number.MAX_VALUE : endTime;
    const response = responseReceivedTime === -1 ? end : responseReceivedTime;
    // Kept between start and response. With start 10, `startTime` 12, response 15 and end 20,
    // blocking is 10 to 12, waiting 12 to 15 and receiving 15 to 20. A request that was never sent
    // is blocked until the response time.
    const sent = request.wasSent ? Math.min(Math.max(start, startTime), response) : response;
    add('total', start, Math.max(start, end));
    if (sent > start || !request.wasSent) {
      add('blocking', start, sent);
    }
    if (request.wasSent) {
      add('waiting', sent, response);
    }
    if (responseReceivedTime !== -1) {
      add('receiving', response, end);
    }
    return ranges;
  }

  const base = timing.requestTime;
  const issued = issueTime === -1 ? base : issueTime;
  // A running request ends at its response here, or at `base` before that, not at
  // `Number.MAX_VALUE`.
  const finish = firstPositive(endTime, responseReceivedTime) || base;
  /** Takes offsets in milliseconds. */
  const addOffsets = (name: RequestTimeRangeNames, start: number, end: number): void =>
    add(name, base + start / 1000, base + end / 1000);
  const addPhase = (name: RequestTimeRangeNames, start: number, end: number): void => {
    // A negative offset marks a phase that didn't take place, such as DNS on a reused connection.
    if (start >= 0 && end >= 0) {
      addOffsets(name, start, end);
    }
  };

  // The issue time can lie before `base`; the gap between them is the queueing phase.
  const start = Math.min(issued, base);
  add('total', start, Math.max(start, finish));
  if (timing.pushStart) {
    // A push without an end is still running and lasts until `finish`. The part before the
    // navigation is cut off.
    const pushEnd = timing.pushEnd || finish;
    if (pushEnd > navigationStart) {
      add('push', Math.max(timing.pushStart, navigationStart), pushEnd);
    }
  }
  if (issued < base) {
    add('queueing', issued, base);
  }

  const {dnsStart, dnsEnd, connectStart, connectEnd, proxyStart, proxyEnd, sendStart, sendEnd} = timing;
  // Back to a millisecond offset like the others. It is negative without a response, so `addPhase`
  // then drops the waiting phase.
  const responseReceived = (responseReceivedTime - base) * 1000;
  if (request.fetchedViaServiceWorker) {
    addPhase('blocking', 0, timing.workerStart);
    addPhase('serviceworker-preparation', timing.workerStart, timing.workerReady);
    addPhase('serviceworker-respondwith', timing.workerFetchStart, timing.workerRespondWithSettled);
    addPhase('serviceworker', timing.workerReady, sendEnd);
    addPhase('waiting', sendEnd, responseReceived);
  } else if (!timing.pushStart) {
    // If the request was sent immediately, it wasn't stalled; the remaining time is the server's.
    const blockingEnd = [dnsStart, connectStart, sendStart, responseReceived].find(offset => offset >= 0) ?? 0;
    // With `dnsStart` and `connectStart` at -1 and `sendStart` at 4, the request is blocked from 0
    // to 4 ms.
    addPhase('blocking', 0, blockingEnd);
    addPhase('proxy', proxyStart, proxyEnd);
    addPhase('dns', dnsStart, dnsEnd);
    addPhase('connecting', connectStart, connectEnd);
    addPhase('ssl', timing.sslStart, timing.sslEnd);
    addPhase('sending', sendStart, sendEnd);
    // Phases that didn't take place have negative ends, so the maximum picks the last one that
    // did.
    addPhase('waiting', Math.max(sendEnd, connectEnd, dnsEnd, proxyEnd, blockingEnd), responseReceived);
  }

  const router = request.serviceWorkerRouterInfo;
  if (router) {
    const {workerRouterEvaluationStart, workerCacheLookupStart} = timing;
    if (workerRouterEvaluationStart) {
      const isAnsweredByWorker = router.actualSourceType === 'fetch-event';
      const end = isAnsweredByWorker ? timing.workerStart : sendStart;
      const looksInCache = router.matchedSourceType === 'cache' && workerCacheLookupStart;
      // The evaluation ends where the cache lookup begins, if there was one; otherwise where the
      // worker starts or the request is sent.
      addOffsets('serviceworker-routerevaluation', workerRouterEvaluationStart, looksInCache || end);
    }
    if (workerCacheLookupStart) {
      const end = router.actualSourceType === 'cache' ? timing.receiveHeadersStart : sendStart;
      addOffsets('serviceworker-cachelookup', workerCacheLookupStart, end);
    }
  }

  // A request may fail without a response.
  if (endTime !== -1 && responseReceivedTime !== -1) {
    add(timing.pushStart ? 'receiving-push' : 'receiving', responseReceivedTime, finish);
  }
  return ranges;
}
