/*
 * Turns a network request into a plain record for one entry of a HAR file. The entry point gathers
 * the phases first, since the total time is their sum, then the request and response records, and
 * finally removes cookies and authorization headers if asked to. Facts kept from an imported file
 * take precedence over values derived from the request, so that a log that is read and written
 * again keeps its versions, cookies and header sizes. Request times are seconds on the request's
 * own clock; the record holds dates and milliseconds, with -1 for what is unknown. The body text
 * of the response is not part of the result.
 */
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {base64ToSize, countWtf8Bytes} from '#core/platform/StringUtilities.ts';
import type {Cookie} from '#core/sdk/network/Cookie.ts';
import {encodeURL} from '#core/sdk/network/encodeURL.ts';
import type {NameValue, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {PageLoad} from '#models/logs/PageLoad.ts';
import {importedFacts} from './importedFacts.ts';

export interface BuildOptions {
  /** Removes cookies and credentials. */
  sanitize: boolean;
}

export interface Content {
  /**
   * In bytes, or -1 if the request doesn't know its size.
   */
  size: number;
  mimeType: string;
  /**
   * Bytes saved by the transfer: 5000 bytes sent as 1200 give 3800. It is negative if the encoded
   * body was larger than the content.
   */
  compression?: number;
  /** Added by the writer. */
  text?: string;
  encoding?: 'base64';
  /** The Base64 content is a UTF-8 text, whatever the type says. */
  _isText?: true;
  /** `text` is only a part of the content. */
  _isCut?: true;
  comment?: string;
}

/** One request in the HAR 1.2 format, without the text of its body. */
export class Entry {
  static async build(request: NetworkRequest, {sanitize}: BuildOptions) {
    // The lazy first group leaves a final colon with digits to the port: `[::1]:443` gives `[::1]`
    // and `443`. The brackets are removed further down.
    const [, address, port] = request.remoteAddress().match(/^(.*?)(?::(\d+))?$/) ?? [];
    const imported = importedFacts.get(request);
    const timings = buildTimings(request);
    // `ssl` is left out on purpose, because `connect` already contains it and the sum for `time`
    // would count it twice. Phases of -1 count as 0 there.
    const {blocked, dns, connect, send, wait, receive} = timings;
    const pageLoad = PageLoad.forRequest(request);
    const {connectionId} = request;
    const isWebSocket = request.resourceType() === resourceTypes.WebSocket;
    // Fields that are undefined vanish when the record is written as JSON, so an extension without
    // a value leaves no trace in the file.
    const entry = {
      _connectionId: connectionId === '0' || !connectionId ? undefined : connectionId,
      _eventSourceMessages: request.eventSourceMessages().length ? request.eventSourceMessages() : undefined,
      _fromCache: request.cachedInMemory() ? 'memory' : request.cached() ? 'disk' : undefined,
      _initiator: buildInitiator(request),
      _priority: request.priority(),
      _resourceType: request.resourceType().name(),
      _senderHasGone: request.senderHasGone || undefined,
      _unfinished: request.finished ? undefined : true,
      _webSocketMessages: isWebSocket
        ? request.frames().map(({type, time, opCode, text}) => ({type, time, opcode: opCode, data: text}))
        : undefined,
      cache: {},
      connection: imported ? imported.connection : port,
      pageref: pageLoad ? `page_${pageLoad.id}` : undefined,
      request: await buildRequest(request),
      response: buildResponse(request),
      // The format accepts only a valid address.
      serverIPAddress: address?.replace(/[[\]]/g, '') || undefined,
      startedDateTime: pseudoWallTime(request, request.issueTime()).toJSON(),
      time: toMicroseconds([blocked, dns, connect, send, wait, receive].reduce((a, b) => a + Math.max(b, 0), 0)),
      timings,
    };
    // Cookies occur both as parsed records and inside headers, so both forms have to go. New
    // arrays are assigned instead of changing the old ones, because the response headers are the
    // request's own array.
    if (sanitize) {
      entry.request.cookies = [];
      entry.request.headers = without(entry.request.headers, 'authorization', 'cookie');
      entry.response.cookies = [];
      entry.response.headers = without(entry.response.headers, 'set-cookie');
    }
    return entry;
  }

  /** Converts seconds; -1 stays -1. */
  static toMilliseconds(time: number): number {
    // Without the check, -1 would become -1000 and no longer be recognised as missing by
    // comparisons with -1.
    return time === -1 ? -1 : time * 1000;
  }
}

/**
 * Rounds a duration in milliseconds to microseconds, which is what browsers measure. The rest is left by calculations,
 * and would change each time that a log is read and written.
 */
export function toMicroseconds(duration: number): number {
  // For example, 12.345678 becomes 12.346.
  return Math.round(duration * 1000) / 1000;
}

/** Converts a time of the request's clock to a date. */
export function pseudoWallTime(request: NetworkRequest, monotonicTime: number): Date {
  // The request gives seconds. A `Date` cuts off fractions of a millisecond, so without rounding,
  // a calculated 122.9999 would become 122 instead of 123.
  return new Date(Math.round(request.pseudoWallTime(monotonicTime) * 1000));
}

/**
 * The names must be passed in lower case, because only the header's name is converted before the
 * comparison.
 */
function without(headers: NameValue[], ...names: string[]): NameValue[] {
  return headers.filter(({name}) => !names.includes(name.toLowerCase()));
}

/**
 * Copies a fixed set of fields, so that nothing else the initiator carries gets into the file.
 * Null, unlike undefined, stays visible in the JSON; the reader treats it as no initiator.
 */
function buildInitiator(request: NetworkRequest) {
  const initiator = request.initiator();
  if (!initiator) {
    return null;
  }
  const {type, url, requestId, lineNumber, stack} = initiator;
  return {type, url, requestId, lineNumber, stack};
}

async function buildRequest(request: NetworkRequest) {
  const text = await request.requestFormData();
  // Null becomes undefined so that `_base64` is left out of the JSON. If there is binary data, the
  // body size is computed from it and not from the text.
  const base64 = (await request.requestBinaryFormData()) ?? undefined;
  const parameters = text ? await request.formParameters() : null;
  const imported = importedFacts.get(request);
  const [reportedURL] = request.url().split('#', 1);
  // If encoding changes the URL, the reported form is kept in `_reportedURL`, which the importer
  // prefers. The fragment has been cut off before and is in neither of them.
  const url = toURI(reportedURL);
  return {
    method: request.requestMethod,
    url,
    httpVersion: imported?.requestVersion ?? request.requestHttpVersion(),
    headers: request.requestHeaders(),
    queryString: [...(request.queryParameters ?? [])],
    cookies: imported?.requestCookies.length
      ? imported.requestCookies
      : request.includedRequestCookies().map(({cookie}) => buildCookie(request, cookie)),
    headersSize: imported?.requestHeadersSize ?? (request.requestHeadersText()?.length || -1),
    bodySize: base64 ? base64ToSize(base64) : countWtf8Bytes(text ?? ''),
    postData: text
      ? {
          mimeType: request.requestContentType() ?? '',
          text,
          params: parameters ? [...parameters] : undefined,
          _base64: base64,
        }
      : undefined,
    _reportedURL: url === reportedURL ? undefined : reportedURL,
  };
}

/** Apps may report URLs as they appear in the code. The format requires them in their encoded form. */
function toURI(url: string): string {
  const [throughIPv6Host = ''] = url.match(/^\w+:\/\/\[[\da-f:.]+\]/i) ?? [];
  const rest = encodeURL(url.slice(throughIPv6Host.length));
  // A percent sign without two hexadecimal digits after it is escaped, existing escapes are kept:
  // `100%` becomes `100%25`, while `%20` stays. Other characters outside the list, such as `|`,
  // are encoded as well.
  return throughIPv6Host + rest.replace(/%(?![\dA-Fa-f]{2})|[^\w.~:/?@!$&'()*+,;=%-]/g, encodeURIComponent);
}

function buildResponse(request: NetworkRequest) {
  const {statusCode, transferSize, resourceSize, responseHeadersText, serviceWorkerRouterInfo} = request;
  // A 304 response brings headers but no body, so it counts as cached here and its body size is 0.
  const isCached = request.cached() || statusCode === 304;
  const imported = importedFacts.get(request);
  const headersSize = imported?.responseHeadersSize ?? (responseHeadersText.length || -1);
  // The transfer size includes the headers: 1500 bytes with 300 bytes of headers leave 1200.
  // Without a header size, the two can't be told apart and the result is -1.
  const bodySize = isCached ? 0 : headersSize === -1 ? -1 : Math.max(0, transferSize - headersSize);
  // Compression compares the full content with what was transferred, so cached, failed and partial
  // (206) responses have none.
  const isWhole = !isCached && !request.failed && statusCode !== 206 && headersSize !== -1;
  const content: Content = {
    size: request.isSizeKnown ? resourceSize : -1,
    mimeType: request.mimeType || 'x-unknown',
    compression: isWhole ? resourceSize - bodySize : undefined,
  };
  return {
    status: statusCode,
    statusText: request.statusText,
    httpVersion: imported?.responseVersion ?? request.responseHttpVersion(),
    headers: request.responseHeaders,
    cookies: imported?.responseCookies.length
      ? imported.responseCookies
      : request.responseCookies.map(cookie => buildCookie(request, cookie)),
    content,
    redirectURL: request.responseHeaderValue('Location') ?? '',
    headersSize,
    bodySize,
    _transferSize: request.isSizeKnown ? transferSize : undefined,
    _error: request.localizedFailDescription,
    _fetchedViaServiceWorker: request.fetchedViaServiceWorker,
    _responseCacheStorageCacheName: request.getResponseCacheStorageCacheName(),
    _serviceWorkerResponseSource: request.serviceWorkerResponseSource(),
    _serviceWorkerRouterRuleIdMatched: serviceWorkerRouterInfo?.ruleIdMatched,
    _serviceWorkerRouterMatchedSourceType: serviceWorkerRouterInfo?.matchedSourceType,
    _serviceWorkerRouterActualSourceType: serviceWorkerRouterInfo?.actualSourceType,
  };
}

/**
 * The fields match those of `written` in the reader's cookie class, so new and imported cookies
 * look the same in a file. Null stands for a cookie without an expiry date.
 */
function buildCookie(request: NetworkRequest, cookie: Cookie) {
  return {
    name: cookie.name(),
    value: cookie.value(),
    path: cookie.path(),
    domain: cookie.domain(),
    expires: cookie.expiresDate(pseudoWallTime(request, request.startTime))?.toJSON() ?? null,
    httpOnly: cookie.httpOnly(),
    secure: cookie.secure(),
    sameSite: cookie.sameSite(),
    partitionKey: cookie.partitionKey() ?? undefined,
  };
}

/** The phases in milliseconds. Missing phases are -1. */
function buildTimings(request: NetworkRequest) {
  // Two scales meet here: the request's own times are seconds on its clock, while the fields of
  // `timing` are milliseconds counted from `timing.requestTime`.
  const {startTime, timing} = request;
  // An open WebSocket has lasted at least until its last frame.
  const endTime = request.endTime === -1 ? request.lastFrameTime : request.endTime;
  // Without a response, the end takes its place, so the whole time after sending counts as waiting
  // and none as receiving.
  const responseTime = request.responseReceivedTime === -1 ? endTime : request.responseReceivedTime;
  const issueTime = request.issueTime();
  const queueing = issueTime < startTime ? Entry.toMilliseconds(startTime - issueTime) : -1;
  // The format requires `send`, `wait` and `receive`, so they start at 0; the others may be
  // missing and start at -1.
  const phases = {blocked: queueing, dns: -1, ssl: -1, connect: -1, send: 0, wait: 0, receive: 0};
  const details = {
    _blocked_queueing: queueing,
    _blocked_proxy: undefined as number | undefined,
    // For requests of apps, only the start, the response and the end are known, but the format requires more phases.
    _coarse: timing ? undefined : true,
    _unanswered: !timing && request.wasSent && request.responseReceivedTime === -1 ? true : undefined,
  };

  let sent = 0;
  if (timing) {
    const {dnsStart, dnsEnd, connectStart, connectEnd, sslStart, sslEnd, sendStart, sendEnd} = timing;
    const first = leastNonNegative(dnsStart, connectStart, sendStart);
    if (first !== undefined) {
      // Queueing lies before `requestTime`, so it is added: 5 ms of queueing and a DNS start at 2
      // give 7.
      phases.blocked = first + Math.max(queueing, 0);
    }
    if (timing.proxyEnd !== -1) {
      details._blocked_proxy = timing.proxyEnd - timing.proxyStart;
      // The proxy phase is part of the blocked time, which therefore can't be shorter. If the
      // proxy took 0 ms, the value stays as it is.
      phases.blocked = Math.max(phases.blocked, details._blocked_proxy || phases.blocked);
    }
    const start = first ?? 0;
    if (dnsEnd >= 0) {
      phases.dns = dnsEnd - start;
    }
    if (sslEnd > 0) {
      phases.ssl = sslEnd - sslStart;
    }
    if (connectEnd >= 0) {
      // Counted from the end of the DNS phase, so gaps belong to `connect`, and so does TLS: a DNS
      // end at 10 and a connection end at 40 give 30.
      phases.connect = connectEnd - Math.max(dnsEnd, start);
    }
    if (sendEnd >= 0) {
      phases.send = Math.max(0, sendEnd - Math.max(connectEnd, dnsEnd, start));
    }
    // The end of the last known phase before the waiting starts, in milliseconds from the base.
    // The `wait` phase begins here.
    sent = Math.max(sendEnd, connectEnd, sslEnd, dnsEnd, start, 0);
  } else if (!request.wasSent) {
    // A request that was never sent spent its whole life blocked. The early return leaves the
    // later phases at 0.
    phases.blocked = endTime === -1 ? -1 : Entry.toMilliseconds(Math.max(0, endTime - issueTime));
    return rounded({...phases, ...details});
  }

  const base = timing?.requestTime ?? startTime;
  const elapsed = (time: number) => (time === -1 ? 0 : Entry.toMilliseconds(time - base));
  // With a response after 120 ms and sending done at 41, this gives 79. The limit of 0 catches
  // unknown times, which `elapsed` turns into 0.
  phases.wait = Math.max(0, elapsed(responseTime) - sent);
  phases.receive = Math.max(0, elapsed(endTime) - elapsed(responseTime));
  return rounded({
    ...phases,
    ...details,
    _workerStart: timing?.workerStart,
    _workerReady: timing?.workerReady,
    _workerFetchStart: timing?.workerFetchStart,
    _workerRespondWithSettled: timing?.workerRespondWithSettled,
    _workerRouterEvaluationStart: timing?.workerRouterEvaluationStart,
    _workerCacheLookupStart: timing?.workerCacheLookupStart,
  });
}

/**
 * Flags and undefined fields pass through unchanged, and -1 remains exactly -1, so missing phases
 * can still be recognised.
 */
function rounded<T extends object>(timings: T): T {
  const entries = Object.entries(timings);
  return Object.fromEntries(
    entries.map(([name, value]) => [name, typeof value === 'number' ? toMicroseconds(value) : value]),
  ) as T;
}

/**
 * Ignores the -1 of missing phases: -1, 10 and 40 give 10. With no known value it returns
 * undefined, where `Math.min` alone would give Infinity.
 */
function leastNonNegative(...values: number[]): number | undefined {
  const known = values.filter(value => value >= 0);
  return known.length ? Math.min(...known) : undefined;
}
