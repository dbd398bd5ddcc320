/*
 * Rebuilds network requests and page loads from the parsed records of a HAR file. Entries are
 * sorted by start time, and the first one of each page creates the page load to which the later
 * ones are attached. Filling a request follows a fixed order, because later steps read what
 * earlier ones have set: the origin decides about failure, which decides about the body, and the
 * timing sets an end that may be reset afterwards. Values that a request can't reproduce go into
 * the shared `importedFacts`, from which exports take them. File times in milliseconds are
 * converted to seconds, measured from the issue time.
 */
import {decode} from '#core/common/resources/Base64.ts';
import {ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {parseContentType} from '#core/platform/MimeType.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {NetworkRequest, type WebSocketFrameType} from '#core/sdk/network/NetworkRequest.ts';
import {PageLoad} from '#models/logs/PageLoad.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {
  HARContent,
  HAREntry,
  HAREventSourceMessage,
  HARLog,
  HARPage,
  HARPostData,
  HARStack,
  HARTimings,
  HARWebSocketMessage,
} from './HARFormat.ts';
import {importedFacts} from './importedFacts.ts';

/**
 * These messages take the place of a body that the file can't supply.
 */
const UIStrings = {
  hadNotEnded: 'The request had not ended when the file was written',
  noContentReported: 'The content was not reported',
} as const;
const str_ = i18n.registerUIStrings('models/har/Importer', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Strings from the file are compared with these lists before they are cast to protocol types, so
 * unknown values are ignored.
 */
const priorities: readonly string[] = ['VeryLow', 'Low', 'Medium', 'High', 'VeryHigh'];
const serviceWorkerResponseSources: readonly string[] = ['cache-storage', 'fallback-code', 'http-cache', 'network'];
const frameTypes: readonly unknown[] = ['send', 'receive', 'error'];

/** Creates requests from a HAR file. They contain all their data, because no backend knows them. */
export class Importer {
  /** Sorted by their start time. */
  static requestsFromHARLog(log: HARLog): NetworkRequest[] {
    // If two pages have the same id, the later one in the file wins.
    const pages = new Map(log.pages.map(page => [page.id, page]));
    const pageLoads = new Map<string, PageLoad>();
    // This happens before the first page load is created. Pages 3 and 7 reserve 7; the leading 0
    // covers a log without pages, for which `Math.max` would otherwise return -Infinity.
    PageLoad.reserveIds(Math.max(0, ...log.pages.map(numberOf)));
    // Changes the log itself. The order decides which entry becomes a page's main request; entries
    // with equal times keep the order of the file.
    log.entries.sort((a, b) => a.startedDateTime.getTime() - b.startedDateTime.getTime());

    return log.entries.map((entry, index) => {
      const url = entry.request.customAsString('reportedURL') ?? entry.request.url;
      const pageref = entry.pageref ?? '';
      const page = pages.get(pageref);
      let pageLoad = pageLoads.get(pageref);
      // The third argument is the main request's URL. The first entry of a page has no page load
      // yet and so passes its own URL.
      const request = NetworkRequest.createWithoutBackendRequest(
        `har-${index}`,
        url,
        pageLoad?.mainRequest.url() ?? url,
        initiatorOf(entry),
      );
      // Must come before the request is filled, because the resource type depends on whether this
      // is the main request. Entries whose page is not in the file get no page load.
      if (!pageLoad && pageref && page) {
        pageLoad = Importer.buildPageLoad(page, request);
        pageLoads.set(pageref, pageLoad);
      }
      Importer.fillRequestFromHAREntry(request, entry, pageLoad, log.creator.name);
      pageLoad?.bindRequest(request);
      return request;
    });
  }

  /** The clock of its requests is the time of day. */
  static buildPageLoad(page: HARPage, mainRequest: NetworkRequest): PageLoad {
    // The main request may be missing in the file, whose title tells the address then.
    const pageLoad = new PageLoad(mainRequest, {
      id: numberOf(page) || undefined,
      url: URL.canParse(page.title) ? (page.title as UrlString) : undefined,
    });
    const start = page.startedDateTime.getTime() / 1000;
    // Missing and negative durations give -1. With a start of 100 s, 1500 ms become 101.5.
    const timeOf = (duration = -1) => (duration >= 0 ? start + duration / 1000 : -1);
    pageLoad.startTime = start;
    pageLoad.contentLoadTime = timeOf(page.pageTimings.onContentLoad);
    pageLoad.loadTime = timeOf(page.pageTimings.onLoad);
    return pageLoad;
  }

  static fillRequestFromHAREntry(
    request: NetworkRequest,
    entry: HAREntry,
    pageLoad?: PageLoad,
    creator?: string,
  ): void {
    const {request: sent, response} = entry;
    applyPostData(request, sent.postData);
    request.connectionId = entry.customAsString('connectionId') ?? '';
    request.requestMethod = sent.method;
    // Plain copies keep the parsed records, with their raw data, out of the request.
    request.setRequestHeaders(sent.headers.map(({name, value}) => ({name, value})));
    // The file has no raw header text. Exports therefore take the size of the headers from
    // `importedFacts`.
    request.setRequestHeadersText('');

    const {content, headersSize, bodySize} = response;
    if (content.mimeType && content.mimeType !== 'x-unknown') {
      request.mimeType = content.mimeType;
    }
    request.responseHeaders = response.headers.map(({name, value}) => ({name, value}));
    request.statusCode = Math.max(0, response.status); // Some tools write -1 if there was no response.
    request.statusText = response.statusText;
    // Unifies the spellings of HTTP/2: `HTTP/2.0` becomes `h2`, and `HTTP/2.0+QUIC` becomes
    // `http/2+quic`. The original spelling is kept in `importedFacts`.
    request.protocol = response.httpVersion
      .toLowerCase()
      .replace(/^http\/2\.0?\+quic/, 'http/2+quic')
      .replace(/^http\/2\.0$/, 'h2');

    const issueTime = entry.startedDateTime.getTime() / 1000;
    // The same value is passed twice, so the request's clock equals the time of day and durations
    // from the file can be added to it directly.
    request.setIssueTime(issueTime, issueTime);
    // A tool that writes how much was transferred also knows when it was nothing.
    const transferSize = response.custom.get('transferSize') as number | undefined;
    // A transfer size of 0 is believed only if the body size doesn't contradict it: 0 with a body
    // of 500 bytes counts as not known.
    const isKnown = transferSize !== undefined && (transferSize > 0 || bodySize <= 0);
    // Unknown sizes of -1 count as 0 here, so 300 bytes of headers and an unknown body give 300.
    const fallback = Math.max(headersSize, 0) + Math.max(bodySize, 0);
    request.resourceSize = content.size > 0 || isKnown ? Math.max(0, content.size) : fallback;
    // There was a response, but the file gives no size for it. Passing undefined below keeps this
    // apart from a transfer of 0 bytes.
    const isUnknown = !isKnown && request.statusCode > 0 && content.size < 0 && bodySize < 0;
    request.setTransferSize(isUnknown ? undefined : Math.max(0, isKnown ? transferSize : headersSize + bodySize));
    // Has to run before the body is chosen, because it sets `failed`, which is read below.
    applyOrigin(request, entry);

    const hasEnded = !entry.custom.get('unfinished');
    // Files leave out empty bodies, too.
    const isCutOff = request.failed && request.statusCode > 0 && request.announcedLength() !== 0;
    // Signs that a body existed. If none applies and the text is missing, the body is taken as
    // empty and no error is shown.
    const hadBody = content.size > 0 || isUnknown || isCutOff;
    const body = !hasEnded
      ? {error: i18nString(UIStrings.hadNotEnded)}
      : content.text === undefined && hadBody
        ? {error: i18nString(UIStrings.noContentReported)}
        : bodyOf(content);
    // The body has been determined above, so each call returns the same object.
    request.setContentDataProvider(async () => body);
    request.isContentCut = Boolean(content.custom.get('isCut'));

    if (entry.timings.custom.get('coarse')) {
      // This variant reads the issue time from the request, which has therefore been set before.
      setupCoarseTiming(request, entry);
    } else {
      Importer.setupTiming(request, issueTime, entry.time, entry.timings, creator);
    }
    // The time of the last data is known, but not that of an open WebSocket's end.
    if (!hasEnded && (entry.customAsArray('webSocketMessages') || entry.timings.receive <= 0)) {
      // Must follow the timing setup, which sets an end time in both variants. An export then uses
      // the last frame's time in place of -1.
      request.endTime = -1;
    }
    // Values that the request holds in another form or not at all. `Entry` prefers them, so that
    // writing the log again reproduces them.
    importedFacts.set(request, {
      connection: entry.connection,
      requestVersion: sent.httpVersion,
      responseVersion: response.httpVersion,
      requestHeadersSize: sent.headersSize,
      responseHeadersSize: headersSize,
      requestCookies: sent.cookies.map(({written}) => written),
      responseCookies: response.cookies.map(({written}) => written),
    });
    // The field may hold an identifier instead of a port. What isn't a number, or is 0 or missing,
    // becomes 80.
    request.setRemoteAddress(entry.serverIPAddress ?? '', Number(entry.connection) || 80);
    request.setResourceType(Importer.getResourceType(request, entry, pageLoad));
    const priority = entry.customAsString('priority') ?? '';
    if (priorities.includes(priority)) {
      request.setPriority(priority as Protocol.Network.ResourcePriority);
    }
    for (const {time, opcode, data, type} of entry.customAsArray<HARWebSocketMessage>('webSocketMessages') ?? []) {
      // Frames that are incomplete or have an unknown type are skipped one by one; the rest are
      // kept.
      if (time !== undefined && opcode !== undefined && data !== undefined && frameTypes.includes(type)) {
        const isSent = type === 'send';
        // As seconds, 1e11 would lie thousands of years ahead, so a larger number must be
        // milliseconds: 1.7e12 becomes 1.7e9.
        const seconds = time > 1e11 ? time / 1000 : time; // Some tools write milliseconds.
        request.addFrame({time: seconds, text: data, opCode: opcode, mask: isSent, type: type as WebSocketFrameType});
      }
    }
    request.finished = hasEnded;
    request.senderHasGone = Boolean(entry.custom.get('senderHasGone'));
    const messages = entry.customAsArray<HAREventSourceMessage>('eventSourceMessages') ?? [];
    for (const {time, eventName, eventId, data} of messages) {
      request.addEventSourceMessage(time, eventName, eventId, data);
    }
    // Without recorded messages, they are derived from the body, whose provider has to be set by
    // then.
    if (request.mimeType === 'text/event-stream' && messages.length === 0) {
      request.collectEventSourceMessagesFromBody();
    }
  }

  static getResourceType(request: NetworkRequest, entry: HAREntry, pageLoad?: PageLoad): ResourceType {
    // The sources are tried from the most to the least reliable: the type named in the file, the
    // role as main request, the MIME type, and the URL if the MIME type says nothing specific.
    const named = ResourceType.fromName(entry.customAsString('resourceType') ?? '');
    if (named) {
      return named;
    }
    if (pageLoad?.mainRequest === request) {
      return resourceTypes.Document;
    }
    const byMimeType = ResourceType.fromMimeType(entry.response.content.mimeType);
    return byMimeType === resourceTypes.Other ? (ResourceType.fromURL(request.url()) ?? byMimeType) : byMimeType;
  }

  /**
   * Creates consecutive phases from `issueTime` on, in seconds. `entryTime` is the total duration according to the
   * file, and `creator` the tool that wrote it.
   */
  static setupTiming(
    request: NetworkRequest,
    issueTime: number,
    entryTime: number,
    timings: HARTimings,
    creator?: string,
  ): void {
    // The running position in milliseconds, counted from `requestTime`. Each phase below starts
    // where the previous one ended.
    let offset = Math.max(timings.blocked ?? 0, 0);
    // Returns undefined for 0 as well as for a missing field, so the `?? -1` below covers both.
    const worker = (name: string) => timings.customAsNumber(name);
    const proxy = worker('blocked_proxy') ?? -1;
    const queueing = worker('blocked_queueing') ?? -1;
    // The blocked time includes queueing, but `requestTime` is already moved by it. With 7 ms
    // blocked and 5 ms of queueing, the offset starts at 2.
    if (offset > 0 && queueing > 0) {
      offset -= queueing;
    }
    const {connect, ssl, total} = handshakesOf(request, entryTime, timings, creator);
    // Reads the position without moving it. A phase of 0 ms has no start.
    const startOf = (phase = -1) => (phase > 0 ? offset : -1);
    // Moves the position and returns the new end; a missing phase leaves it alone. From offset 10,
    // a `connect` of 10 without TLS and an `ssl` of 20 give a connection from 10 to 40, with TLS
    // from 20 to 40. The connection's end adds `ssl` without moving the offset, because the TLS
    // phase does that next.
    const advance = (phase = -1) => (phase < 0 ? -1 : (offset += phase));

    // The order matters, because each field moves the offset for the next one.
    request.timing = {
      proxyStart: proxy > 0 ? offset - proxy : -1,
      proxyEnd: proxy > 0 ? offset : -1,
      requestTime: issueTime + Math.max(queueing, 0) / 1000,
      dnsStart: startOf(timings.dns),
      dnsEnd: advance(timings.dns),
      connectStart: startOf(connect || ssl),
      connectEnd: advance(connect) + ssl,
      sslStart: startOf(ssl),
      sslEnd: ssl > 0 ? advance(ssl) : -1,
      workerStart: worker('workerStart') ?? -1,
      workerReady: worker('workerReady') ?? -1,
      workerFetchStart: worker('workerFetchStart') ?? -1,
      workerRespondWithSettled: worker('workerRespondWithSettled') ?? -1,
      workerRouterEvaluationStart: worker('workerRouterEvaluationStart'),
      workerCacheLookupStart: worker('workerCacheLookupStart'),
      sendStart: timings.send >= 0 ? offset : -1,
      sendEnd: advance(timings.send),
      pushStart: 0,
      pushEnd: 0,
      receiveHeadersStart: startOf(timings.wait),
      receiveHeadersEnd: advance(timings.wait),
    };
    // Called for its effect on the offset, which is needed for the end time.
    advance(timings.receive);
    // If the total in the file is smaller than the position reached, the position decides: a total
    // of 0 and an offset of 70 end the request after 0.07 s.
    request.endTime = issueTime + Math.max(total, offset) / 1000;
  }
}

/**
 * How long it took to connect and, after that, to set up TLS; and the total duration. The format includes `ssl` in
 * `connect`, but some browsers and proxies have it beside `connect`: then `time` is the sum of all phases.
 */
function handshakesOf(request: NetworkRequest, entryTime: number, timings: HARTimings, creator?: string) {
  const {blocked, dns, connect = -1, send, wait, receive} = timings;
  // Missing becomes 0 and not -1, because the value is added to the end of the connection.
  const ssl = Math.max(timings.ssl ?? 0, 0);
  if (creator === 'Playwright') {
    // It includes `ssl` in `connect`, but counts it again in `time`. It also writes one for plain HTTP.
    const ownSsl = /^(https|wss):/i.test(request.url()) ? ssl : 0;
    // With `connect` 30, `ssl` 20 and a `time` of 80, this gives 10 ms to connect, 20 for TLS and
    // a total of 60. For plain HTTP, `connect` stays whole, but the extra `ssl` still leaves the
    // total.
    return {connect: connect > 0 ? connect - ownSsl : connect, ssl: ownSsl, total: entryTime - ssl};
  }
  const sum = [blocked, dns, connect, ssl, send, wait, receive].reduce<number>(
    (total, phase = 0) => total + Math.max(phase, 0),
    0,
  );
  // The tolerance absorbs rounding errors. With `connect` 30, `ssl` 20 and `wait` 30, the sum is
  // 80: a `time` of 80 means that `ssl` is beside `connect`, while 60 means that it is inside and
  // `connect` alone took 10.
  const isBeside = Math.abs(entryTime - sum) < 0.001;
  return {connect: connect > 0 && !isBeside ? connect - ssl : connect, ssl, total: entryTime};
}

function applyPostData(request: NetworkRequest, postData: HARPostData | undefined): void {
  const base64 = postData?.customAsString('base64');
  // The bytes win over the text. Without post data, neither branch runs and the request is left as
  // it was.
  if (base64) {
    request.setBinaryRequestFormData(base64);
  } else if (postData) {
    request.setRequestFormData(true, postData.text || formText(postData));
  }
}

/** The text of a form from its parameters, whose values may be encoded already. */
function formText({mimeType, params}: HARPostData): string {
  // Takes the boundary up to a quote or semicolon. Without one, the form is written in its
  // URL-encoded form.
  const boundary = /^multipart\/form-data;.*\bboundary="?([^";]+)/i.exec(mimeType)?.[1];
  if (!boundary) {
    // Existing escapes are kept, so `a%20b` stays and `a b` becomes the same text, while `100%`
    // becomes `100%25`. The `u` flag matches characters such as emoji as a whole;
    // `encodeURIComponent` would throw for half of one.
    const encode = (text = '') => text.replace(/%(?![\da-f]{2})|[^\w.~*%-]/giu, encodeURIComponent);
    return params.map(({name, value}) => `${encode(name)}=${encode(value)}`).join('&');
  }
  const parts = params.map(({name, value = '', fileName, contentType}) => {
    const file = fileName === undefined ? '' : `; filename="${fileName}"`;
    const type = contentType === undefined ? '' : `Content-Type: ${contentType}\r\n`;
    // The empty line after the part's headers separates them from the value, so it is needed even
    // without a content type.
    return `--${boundary}\r\nContent-Disposition: form-data; name="${name}"${file}\r\n${type}\r\n${value}\r\n`;
  });
  // The closing delimiter has two more hyphens. Without parameters, it is the whole body.
  return `${parts.join('')}--${boundary}--\r\n`;
}

function bodyOf({text = '', encoding, mimeType: contentType, custom}: HARContent): ContentData {
  const {mimeType, charset} = parseContentType(contentType === 'x-unknown' ? '' : contentType);
  const isBase64 = encoding === 'base64';
  // The bytes are decoded here, so the result is marked as text and needs no charset. `ignoreBOM`
  // keeps a byte order mark in the text, where the decoder would otherwise remove it.
  return isBase64 && custom.get('isText')
    ? new ContentData(new TextDecoder('utf-8', {ignoreBOM: true}).decode(decode(text)), false, mimeType ?? undefined)
    : new ContentData(text, isBase64, mimeType ?? undefined, charset ?? undefined);
}

/** The number in a page's id, as exports have it; else 0. */
function numberOf({id}: HARPage): number {
  // `page_12` gives 12. Other forms and numbers of more than nine digits give 0, which the page
  // load receives as undefined.
  return Number(/^page_(\d{1,9})$/.exec(id)?.[1] ?? 0);
}

/** Creates no timing record, because that would show phases that nobody has measured. */
function setupCoarseTiming(request: NetworkRequest, entry: HAREntry): void {
  const {time, timings, response} = entry;
  const after = (milliseconds: number) => request.issueTime() + milliseconds / 1000;
  // If the request was never sent, its whole duration counts as blocked.
  const wasQueuedOnly = timings.blocked === timings.custom.get('blocked_queueing');
  // Any one of these shows that a response arrived; a WebSocket may have nothing but its messages.
  const hasResponse = response.status || timings.wait > 0 || entry.customAsArray('webSocketMessages')?.length;
  const isUnanswered = timings.custom.get('unanswered') === true;
  // For a request that was sent, exports write the same value for blocked and queueing. A
  // different value means that it stayed blocked, and then nothing but its end is set.
  if (wasQueuedOnly && (hasResponse || isUnanswered)) {
    const queueing = Math.max(timings.blocked ?? 0, 0);
    request.setConnectTimingFromExtraInfo({requestTime: after(queueing)});
    if (!isUnanswered) {
      // Waiting starts right after queueing, as no other phases were measured: 5 ms and 100 ms
      // place the response 0.105 s after the issue time.
      request.responseReceivedTime = after(queueing + timings.wait);
    }
  }
  // The total includes the blocked time, so it is counted from the issue time.
  request.endTime = after(time);
}

function initiatorOf(entry: HAREntry): Protocol.Network.Initiator | null {
  const initiator = entry.customInitiator();
  if (!initiator) {
    return null;
  }
  const {url, lineNumber, requestId, stack} = initiator;
  const type = initiator.type as Protocol.Network.Initiator['type'];
  // The protocol expects plain objects, so the parsed stack is converted instead of being passed
  // on.
  return {type, url, lineNumber, requestId, stack: stack && stackTraceOf(stack)};
}

function stackTraceOf({description, callFrames, parent, parentId}: HARStack): Protocol.Runtime.StackTrace {
  return {
    description,
    callFrames: callFrames.map(({functionName, scriptId, url, lineNumber, columnNumber}) => ({
      functionName,
      scriptId,
      url,
      lineNumber,
      columnNumber,
    })),
    parent: parent && stackTraceOf(parent),
    parentId: parentId && {id: parentId.id, debuggerId: parentId.debuggerId},
  };
}

/** Sets where the response came from, or why there is none. */
function applyOrigin(request: NetworkRequest, entry: HAREntry): void {
  // Values other than the two below are ignored, and the request then counts as loaded from
  // elsewhere.
  const fromCache = entry.customAsString('fromCache');
  if (fromCache === 'memory') {
    request.setFromMemoryCache();
  } else if (fromCache === 'disk') {
    request.setFromDiskCache();
  }

  const {response} = entry;
  // Read directly from the map, because `customAsString` would turn an empty error into a missing
  // one, and the request would not be marked as failed.
  const error = response.custom.get('error') as string | undefined;
  if (error !== undefined) {
    request.failed = true;
    // What browsers report when a page cancels a request. There is no text if an app has ended before its request.
    request.canceled = error === 'net::ERR_ABORTED' || !error;
    request.localizedFailDescription = error;
  }

  request.fetchedViaServiceWorker = Boolean(response.custom.get('fetchedViaServiceWorker'));
  const source = response.customAsString('serviceWorkerResponseSource') ?? '';
  if (serviceWorkerResponseSources.includes(source)) {
    request.setServiceWorkerResponseSource(source as Protocol.Network.ServiceWorkerResponseSource);
  }
  const cacheName = response.customAsString('responseCacheStorageCacheName');
  if (cacheName) {
    request.setResponseCacheStorageCacheName(cacheName);
  }
  // Without a rule id, the two source types are ignored as well. An id of 0 counts as missing.
  const ruleIdMatched = response.customAsNumber('serviceWorkerRouterRuleIdMatched');
  if (ruleIdMatched) {
    type Source = Protocol.Network.ServiceWorkerRouterSource | undefined;
    request.serviceWorkerRouterInfo = {
      ruleIdMatched,
      matchedSourceType: response.customAsString('serviceWorkerRouterMatchedSourceType') as Source,
      actualSourceType: response.customAsString('serviceWorkerRouterActualSourceType') as Source,
    };
  }
}
