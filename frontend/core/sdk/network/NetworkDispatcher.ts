/*
 * Turns the Network protocol events of one target into `NetworkRequest` objects and announces
 * their changes through the manager. An event looks up its request by id, changes it, and then
 * dispatches manager events, so listeners see the finished change. The map by id holds the newest
 * hop of each redirect chain, and older hops are reached through their links. Extra information
 * travels separately and may come before or after its request, so builders keep and match it. Main
 * requests are also entered in a map shared by all targets, from which another dispatcher can take
 * them over.
 */
import {ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {concatBase64} from '#core/platform/StringUtilities.ts';
import type {NetworkDispatcher as ProtocolNetworkDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {isInspectorScript} from '#core/sdk/debugger/inspectorScripts.ts';
import {Cookie} from './Cookie.ts';
import {ExtraInfoBuilder} from './ExtraInfoBuilder.ts';
import {isSetCookie} from './headers.ts';
import {MultitargetNetworkManager} from './MultitargetNetworkManager.ts';
import type {NetworkManager} from './NetworkManager.ts';
import {DirectSocketStatus, DirectSocketType, type NameValue, NetworkRequest} from './NetworkRequest.ts';
import * as Reported from './reportedValues.ts';

/**
 * The placeholders are filled by position. For the two loading messages `PH1` is the title of the
 * resource type, `PH2` the method and `PH3` the URL.
 */
const UIStrings = {
  requestWasBlockedByRorezuvuS: 'Request was blocked by RorEzuvu: "{PH1}"',
  sFailedLoadingSS: '{PH1} failed loading: {PH2} "{PH3}".',
  sFinishedLoadingSS: '{PH1} finished loading: {PH2} "{PH3}".',
  closedBeforeOpening: 'Closed before the connection was established',
  directSocketStatusOpening: 'Opening',
  directSocketStatusOpen: 'Open',
  directSocketStatusAborted: 'Aborted',
  directSocketStatusClosed: 'Closed',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/network/NetworkDispatcher', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Backends other than browsers may send values of unexpected types, such as a number as id. These
 * functions convert them, so that one odd value doesn't stop the handling of the event.
 */
const {textOf, numberOf, timeOf} = Reported;

/** Creates requests from the Network events of one target, and keeps those that may still change. */
export class NetworkDispatcher implements ProtocolNetworkDispatcher {
  readonly #manager: NetworkManager;
  /**
   * Keyed by the id as text. After a redirect the entry is replaced by the next hop, and the
   * former one remains reachable only through `redirectSource()`.
   */
  readonly #requestsById = new Map<string, NetworkRequest>();
  /**
   * Has an entry only for ids with extra information. An entry belongs to one use of an id, so it
   * must be removed when the id is used anew and moved when the request moves.
   */
  readonly #extraInfoBuilders = new Map<string, ExtraInfoBuilder>();
  /** Events that arrived before their requests. */
  readonly #trustTokenEvents = new Map<string, Protocol.Network.TrustTokenOperationDoneEvent>();

  constructor(manager: NetworkManager) {
    this.#manager = manager;
  }

  requestForId(requestId: string): NetworkRequest | null {
    // For a redirected request this is the latest hop.
    return this.#requestsById.get(requestId) ?? null;
  }

  /** The most recent request with that URL. */
  requestForURL(url: string): NetworkRequest | null {
    return this.#lastRequest(request => request.url() === url);
  }

  requestForLoaderId(loaderId: string): NetworkRequest | null {
    // An empty id would match any request without a loader, so it finds nothing.
    return loaderId ? this.#lastRequest(request => request.loaderId === loaderId) : null;
  }

  /**
   * Searches all requests, because this is rarely needed, while an index would slow down each of thousands of requests.
   */
  #lastRequest(isWanted: (request: NetworkRequest) => boolean): NetworkRequest | null {
    let last: NetworkRequest | null = null;
    for (const newest of this.#requestsById.values()) {
      // Walks back from the newest hop, so that redirected requests are found under their own URLs
      // too.
      for (let request: NetworkRequest | null = newest; request; request = request.redirectSource()) {
        // The order of the map doesn't tell the age: setting an existing id again keeps its old
        // position. Therefore the requests themselves are compared.
        if (isWanted(request) && (!last || request.identityCompare(last) > 0)) {
          last = request;
        }
      }
    }
    return last;
  }

  /** Forgets requests that have ended. */
  clearRequests(): void {
    for (const [requestId, request] of this.#requestsById) {
      // Running requests stay, since their later events could not find them otherwise. Deleting
      // entries while iterating over a map is allowed.
      if (!request.isRunning) {
        this.#requestsById.delete(requestId);
      }
    }
    for (const [requestId, builder] of this.#extraInfoBuilders) {
      // Judged by the builder's own state rather than by the requests, because a builder may hold
      // information for a request that hasn't been reported yet.
      if (builder.isFinished()) {
        this.#extraInfoBuilders.delete(requestId);
      }
    }
  }

  /** To be called when the page has changed to another document. */
  pageHasGone(frameId: string, loaderId: string): void {
    // Null if the new document's request is unknown. Then every main request of the frame counts
    // as a later navigation below.
    const navigation = this.requestForLoaderId(loaderId);
    // A main request is one whose loader id equals its own backend id. If the user has already
    // started the next navigation of this frame, its request is still alive and must not be
    // marked.
    const isLaterNavigation = (request: NetworkRequest) =>
      request.frameId === frameId &&
      request.loaderId === request.backendRequestId() &&
      (!navigation || request.identityCompare(navigation) > 0);
    // Requests with the new document's loader id are its own and stay as they are. All other
    // running ones are marked, whatever their frame.
    this.#sendersHaveGone(request => request.loaderId !== loaderId && !isLaterNavigation(request));
  }

  targetHasGone(): void {
    this.#sendersHaveGone(() => true);
  }

  #sendersHaveGone(isOfThem: (request: NetworkRequest) => boolean): void {
    for (const request of this.#requestsById.values()) {
      if (request.isRunning && isOfThem(request)) {
        // The request isn't finished by this and stays in the map, so that events that still
        // arrive for it can complete it.
        request.senderHasGone = true;
        this.#update(request);
      }
    }
  }

  /** Creates a request for this manager without announcing it. */
  createNetworkRequest(
    requestId: string,
    frameId: string | null,
    loaderId: string,
    url: string,
    documentURL: string,
    initiator: Protocol.Network.Initiator | null,
    hasUserGesture?: boolean,
  ): NetworkRequest {
    const request = NetworkRequest.create(requestId, url, documentURL, frameId, loaderId, initiator, hasUserGesture);
    // `#maybeAdoptMainResourceRequest` finds the former dispatcher through this field, so a
    // request without it can't move to another target.
    request.networkManager = this.#manager;
    request.initiatorIdScope = this.#manager.target().idScope();
    return request;
  }

  /** Created when there is extra information to match. Most requests never need one. */
  getExtraInfoBuilder(requestId: string): ExtraInfoBuilder {
    return getWithDefault(this.#extraInfoBuilders, requestId, () => {
      const builder = new ExtraInfoBuilder();
      // The links lead from the newest hop to the oldest, and `unshift` reverses them: c, b, a
      // becomes [a, b, c]. The builder needs the order of sending, by which it matches the
      // information.
      const chain: NetworkRequest[] = [];
      for (let request = this.requestForId(requestId); request; request = request.redirectSource()) {
        chain.unshift(request);
      }
      for (const request of chain) {
        builder.addRequest(request);
      }
      // If the builder is created after the last hop has ended, the event that would have told it
      // so is already over. Without a request the chain is empty, and the builder waits.
      if (chain.at(-1)?.finished) {
        builder.finished();
      }
      return builder;
    });
  }

  headersMapToHeadersArray(headers: Protocol.Network.Headers | undefined): NameValue[] {
    return Reported.headersMapToHeadersArray(headers);
  }

  // ---- Steps that several events share

  #requestOf({requestId}: {requestId: string}): NetworkRequest | undefined {
    // The conversion makes the number 17 and the text `17` the same key.
    return this.#requestsById.get(textOf(requestId));
  }

  #start(request: NetworkRequest, originalRequest: Protocol.Network.Request | null): void {
    this.#requestsById.set(request.requestId(), request);
    // Without a loader id, or with one equal to its own id, this is the main request of a
    // navigation. It is entered in the shared map, so that another target's dispatcher can
    // continue it.
    if (!request.loaderId || request.loaderId === request.requestId()) {
      MultitargetNetworkManager.instance().inflightMainResourceRequests.set(request.requestId(), request);
    }
    // Announced only after both maps are filled, so a listener can already look the request up.
    this.#manager.dispatchEventToListeners('RequestStarted', {request, originalRequest});
  }

  #startConnection(
    requestId: string,
    url: string,
    initiator: Protocol.Network.Initiator | undefined,
    type: ResourceType,
    describe?: (request: NetworkRequest) => void,
  ): NetworkRequest {
    // Used for all long-lived connections, not only WebSockets; the type set below tells them
    // apart.
    const request = NetworkRequest.createForWebSocket(textOf(requestId), textOf(url), withoutNodeFrames(initiator));
    request.networkManager = this.#manager;
    request.initiatorIdScope = this.#manager.target().idScope();
    request.setResourceType(type);
    // Runs before the announcement, so that listeners of `RequestStarted` already see what it
    // sets, such as the start time.
    describe?.(request);
    this.#start(request, null);
    return request;
  }

  #update(request: NetworkRequest | null): void {
    if (request) {
      this.#manager.dispatchEventToListeners('RequestUpdated', request);
    }
  }

  /** A length of -1 means that the transferred size is unknown. */
  #finish(request: NetworkRequest, endTime: number, encodedDataLength: number): void {
    request.endTime = endTime;
    request.finished = true;
    if (encodedDataLength >= 0) {
      const source = request.redirectSource();
      // A signed exchange is followed by a request for its content, which is the one that finishes
      // here. Its size is moved to the exchange, and listeners are told about that earlier request
      // as well.
      if (source?.signedExchangeInfo()) {
        // The data was transferred with the previous request of the chain.
        request.setTransferSize(0);
        source.setTransferSize(encodedDataLength);
        this.#update(source);
      } else {
        request.setTransferSize(encodedDataLength);
      }
    }
    this.#manager.dispatchEventToListeners('RequestFinished', request);
    // An ended request must not be taken over by another target any more.
    MultitargetNetworkManager.instance().inflightMainResourceRequests.delete(request.requestId());

    const type = request.resourceType();
    // The comparison of categories includes other types than XHR itself, for example Fetch.
    if (type.category() === resourceTypes.XHR.category() && moduleSetting('monitoring-xhr-enabled').get()) {
      // A request that was transferred completely but answered with an error status is also
      // reported as failed loading.
      const failed = request.failed || request.hasErrorStatusCode();
      const message = i18nString(failed ? UIStrings.sFailedLoadingSS : UIStrings.sFinishedLoadingSS, {
        PH1: type.title(),
        PH2: request.requestMethod,
        PH3: request.url(),
      });
      this.#manager.dispatchEventToListeners('MessageGenerated', {
        message,
        requestId: request.requestId(),
        warning: false,
      });
    }
  }

  #applyRequest(request: NetworkRequest, reported: Protocol.Network.Request): void {
    const {postData, hasPostData} = reported;
    request.requestMethod = textOf(reported.method);
    request.setRequestHeaders(this.headersMapToHeadersArray(reported.headers));
    // If the text is missing, it can be requested from the backend later. Null means that there is none.
    request.setRequestFormData(
      Boolean(hasPostData) && postData !== null,
      postData === undefined || postData === null ? null : textOf(postData),
    );
    // An entry without bytes becomes an empty text, which makes the check below fail. An
    // incomplete body would otherwise be taken for the whole one.
    const bytes = reported.postDataEntries?.map(entry => entry.bytes ?? '');
    // Only characters from 0x80 to 0xFF hint at binary data. A body of plain ASCII is the same
    // either way and stays a text.
    if (bytes?.every(Boolean) && /[\x80-\xff]/.test(textOf(postData))) {
      // Browsers may write binary data as a text with a character for each byte.
      request.setBinaryRequestFormData(concatBase64(bytes));
    }
    request.setInitialPriority(reported.initialPriority);
    request.mixedContentType = reported.mixedContentType ?? 'none';
    request.setReferrerPolicy(reported.referrerPolicy);
    request.setIsSameSite(reported.isSameSite ?? false);
  }

  #applyResponse(request: NetworkRequest, response: Protocol.Network.Response): void {
    const url = textOf(response.url);
    // Without a URL in the response, the one that was requested stays.
    if (url) {
      request.setUrl(url);
    }
    const headers = this.headersMapToHeadersArray(response.headers);
    // Node reports only the headers.
    const contentType = () => headers.find(({name}) => name.toLowerCase() === 'content-type')?.value ?? '';
    request.mimeType = textOf(response.mimeType) || contentType();
    if (response.charset) {
      request.setCharset(response.charset);
    }
    // Normally the first status, text and extra headers win, so a repeated response with status
    // 500 doesn't replace a 201. For an intercepted request the later response is the one that the
    // page gets, so it replaces them.
    const keepsFirst = !request.wasIntercepted();
    if (!request.statusCode || !keepsFirst) {
      request.statusCode = numberOf(response.status, 0);
    }
    if (!request.statusText || !keepsFirst) {
      request.statusText = textOf(response.statusText);
    }
    // Headers from the extra information are kept, because they were set before this response and
    // must not be overwritten by it.
    if (!request.hasExtraResponseInfo() || !keepsFirst) {
      // Browsers leave the cookies out of the headers of a response that was changed on its way.
      request.responseHeaders = keepsFirst
        ? headers
        : [...headers.filter(header => !isSetCookie(header)), ...request.setCookieHeaders];
    }
    if (response.encodedDataLength === undefined || response.encodedDataLength >= 0) {
      request.setTransferSize(response.encodedDataLength);
    }
    if (response.encodedDataLength > 0) {
      // A backend that counts the bytes of the headers will also report those of the body.
      request.expectData();
    }
    // Headers from the extra information have priority here too.
    if (response.requestHeaders && !request.hasExtraRequestInfo()) {
      request.setRequestHeaders(this.headersMapToHeadersArray(response.requestHeaders));
      request.setRequestHeadersText(response.requestHeadersText || '');
    }
    request.connectionReused = Boolean(response.connectionReused);
    // A missing id becomes the text `0`.
    request.connectionId = String(response.connectionId ?? 0);
    if (response.remoteIPAddress) {
      // A missing port and port 0 both become -1.
      request.setRemoteAddress(response.remoteIPAddress, response.remotePort || -1);
    }
    this.#applyOrigin(request, response);
    request.timing = response.timing;
    request.alternateProtocolUsage = response.alternateProtocolUsage;
    request.protocol = response.protocol ?? '';
    request.setSecurityState(response.securityState);
    if (response.securityDetails) {
      request.setSecurityDetails(response.securityDetails);
    }

    // Comes after the callers have set the type that the event names, so that the MIME type has
    // the last word: `application/wasm` turns a Fetch into Wasm.
    const type = ResourceType.fromMimeTypeOverride(request.mimeType);
    if (type) {
      request.setResourceType(type);
    }
    // If someone already waits for the response, that promise is resolved. Otherwise a resolved
    // one is stored, so that whoever asks later doesn't wait forever.
    if (request.responseReceivedPromiseResolve) {
      request.responseReceivedPromiseResolve();
    } else {
      request.responseReceivedPromise = Promise.resolve();
    }
  }

  #applyOrigin(request: NetworkRequest, response: Protocol.Network.Response): void {
    // These marks are only ever set here, never cleared. A second response for the same request
    // can add one but not take one back.
    if (response.fromServiceWorker) {
      request.fetchedViaServiceWorker = true;
    }
    if (response.fromDiskCache) {
      request.setFromDiskCache();
    }
    if (response.fromPrefetchCache) {
      request.setFromPrefetchCache();
    }
    if (response.fromEarlyHints) {
      request.setFromEarlyHints();
    }
    if (response.cacheStorageCacheName) {
      request.setResponseCacheStorageCacheName(response.cacheStorageCacheName);
    }
    if (response.serviceWorkerRouterInfo) {
      request.serviceWorkerRouterInfo = response.serviceWorkerRouterInfo;
    }
    if (response.responseTime) {
      request.setResponseRetrievalTime(new Date(response.responseTime));
    }
    if (response.serviceWorkerResponseSource) {
      request.setServiceWorkerResponseSource(response.serviceWorkerResponseSource);
    }
  }

  /** Finishes the redirected request and creates the next one of the chain. */
  #appendRedirect(requestId: string, time: number, redirectURL: string): NetworkRequest {
    const original = this.#requestsById.get(requestId);
    if (!original) {
      throw new Error(`Could not find original network request for ${requestId}`);
    }
    // Counts the hops before this one: 0 for the first request of a chain, 1 for the second. The
    // number keeps the hops apart, since the backend gives them all the same id.
    let redirectCount = 0;
    for (let source = original.redirectSource(); source; source = source.redirectSource()) {
      redirectCount++;
    }
    original.markAsRedirect(redirectCount);
    // A hop ends when its successor is sent. The -1 leaves its transferred size as the redirect
    // response has set it.
    this.#finish(original, time, -1);
    const {frameId, loaderId, documentURL} = original;
    const request = this.createNetworkRequest(
      requestId,
      frameId,
      loaderId,
      redirectURL,
      documentURL,
      original.initiator(),
      original.hasUserGesture(),
    );
    // Overrides the scope of this target, because a chain that was taken over began in another
    // one, and its initiator's ids belong there.
    request.initiatorIdScope = original.initiatorIdScope;
    // The links in both directions are what holds the chain together once the map has only the new
    // hop. The searches above depend on the one to the source.
    request.setRedirectSource(original);
    original.setRedirectDestination(request);
    return request;
  }

  /** A navigation may start in one target and continue in another, which then takes over the request. */
  #maybeAdoptMainResourceRequest(requestId: string): NetworkRequest | null {
    // The map is shared by the dispatchers of all targets and contains main requests that haven't
    // ended.
    const request = MultitargetNetworkManager.instance().inflightMainResourceRequests.get(requestId);
    const former = request?.networkManager?.dispatcher;
    if (!request || !former) {
      return null;
    }
    // Removed there before it is added here, so that one dispatcher alone handles its events and
    // searches in the other manager no longer find it.
    former.#requestsById.delete(requestId);
    const builder = former.#extraInfoBuilders.get(requestId);
    former.#extraInfoBuilders.delete(requestId);
    this.#requestsById.set(requestId, request);
    // The builder moves along, because information that it still holds back would otherwise never
    // reach the request.
    if (builder) {
      this.#extraInfoBuilders.set(requestId, builder);
    }
    // Keeps the first manager if the request moves more than once.
    request.formerNetworkManager ??= request.networkManager;
    request.networkManager = this.#manager;
    // The former target may have gone in the meantime and marked the request, but here it
    // continues.
    request.senderHasGone = false;
    return request;
  }

  // ---- Requests

  requestWillBeSent(event: Protocol.Network.RequestWillBeSentEvent): void {
    const {request: reported, redirectResponse, type, initiator, hasUserGesture} = event;
    const requestId = textOf(event.requestId);
    // For a main request both ids are equal, and one copy of the text is enough.
    const loaderId = sameText(textOf(event.loaderId), requestId);
    const time = timeOf(event.timestamp);
    const url = textOf(reported.url);
    const known = this.#requestsById.get(requestId);
    let request: NetworkRequest;
    // A known id with a redirect response means the next hop of the chain. Without such a response
    // it is either a repeated report or a new use of the id.
    if (known && redirectResponse) {
      // The response of a signed exchange has already been applied by `signedExchangeReceived`.
      if (!known.signedExchangeInfo()) {
        const {timestamp, frameId} = event;
        // Must run while the id still leads to the former hop, so that this one has its status and
        // headers before `#appendRedirect` finishes it.
        this.responseReceived({
          requestId,
          loaderId,
          timestamp,
          type: type ?? 'Other',
          response: redirectResponse,
          hasExtraInfo: false,
          frameId,
        });
        if (event.redirectHasExtraInfo === false) {
          // The browser has redirected the request itself, as its cache says or to use HTTPS.
          this.getExtraInfoBuilder(requestId).lastRequestHasNoExtraInfo();
        }
      }
      request = this.#appendRedirect(requestId, time, url);
      this.#manager.dispatchEventToListeners('RequestRedirected', request);
    } else {
      if (known) {
        // When an app restarts, it begins to number its requests from the start again.
        const isAnother = known.issueTime() !== known.fromBackend(time) && (known.finished || known.url() !== url);
        // A report of the same URL is ignored while the request runs. If the request has finished,
        // or the URL differs, and the time is another one, a new request takes over the id.
        if (!isAnother) {
          return;
        }
        // The builder has collected the hops of the former request. Information about the new one
        // would be matched with those.
        this.#extraInfoBuilders.delete(requestId);
      }
      const documentURL = sameText(textOf(event.documentURL), url);
      request = this.createNetworkRequest(
        requestId,
        event.frameId ?? null,
        loaderId,
        url,
        documentURL,
        withoutNodeFrames(initiator) ?? null,
        hasUserGesture,
      );
    }
    request.hasNetworkData = true;
    this.#applyRequest(request, reported);
    if (event.redirectHasExtraInfo === undefined) {
      // Unlike browsers, apps and Node know the headers at once, and report no others.
      request.setRequestHeadersText('');
    }
    request.setIssueTime(time, Reported.timeOfDay(event.wallTime));
    if (reported.initialPriority === undefined) {
      // Only browsers have priorities, and only they report separately when a request leaves.
      request.markAsSent();
    }
    request.setResourceType(typeNamed(type));
    if (reported.trustTokenParams) {
      request.setTrustTokenParams(reported.trustTokenParams);
    }
    const trustTokenEvent = this.#trustTokenEvents.get(requestId);
    // The result of the operation may be reported before the request. It is handed over once and
    // then forgotten.
    if (trustTokenEvent) {
      request.setTrustTokenOperationDoneEvent(trustTokenEvent);
      this.#trustTokenEvents.delete(requestId);
    }
    // Only an existing builder is told, and a later one reads the chain itself. This comes before
    // the announcement, so information that arrived early is already in the request when listeners
    // get it.
    this.#extraInfoBuilders.get(requestId)?.addRequest(request);
    this.#start(request, reported);
  }

  requestServedFromCache(event: Protocol.Network.RequestServedFromCacheEvent): void {
    this.#requestOf(event)?.setFromMemoryCache();
  }

  resourceChangedPriority(event: Protocol.Network.ResourceChangedPriorityEvent): void {
    this.#requestOf(event)?.setPriority(event.newPriority);
  }

  responseReceived(event: Protocol.Network.ResponseReceivedEvent): void {
    const {response, type} = event;
    const request = this.#requestOf(event);
    // Happens if the request began before recording did. The page may still need what the response
    // says about its resource, so the relevant parts are passed on without a request.
    if (!request) {
      const headers = this.headersMapToHeadersArray(response.headers);
      const lastModified = headers.find(({name}) => name.toLowerCase() === 'last-modified')?.value;
      this.#manager.dispatchEventToListeners('RequestUpdateDropped', {
        url: textOf(response.url),
        frameId: event.frameId ?? null,
        loaderId: event.loaderId,
        resourceType: type,
        mimeType: response.mimeType,
        lastModified: lastModified === undefined ? null : new Date(lastModified),
      });
      return;
    }
    request.responseReceivedTime = timeOf(event.timestamp);
    // Set before the response is applied, which may replace it by a more precise type from the
    // MIME type.
    request.setResourceType(typeNamed(type));
    this.#applyResponse(request, response);
    this.#update(request);
    this.#manager.dispatchEventToListeners('ResponseReceived', {request, response});
    // Such a response was loaded by other means, for example `fetch`, so its messages have to be
    // read from the body.
    if (request.mimeType === 'text/event-stream' && request.resourceType() !== resourceTypes.EventSource) {
      // Backends report only the events of `EventSource` objects.
      request.collectEventSourceMessagesFromBody();
    }
    if (request.mimeType === 'text/x-component') {
      // Frameworks cancel such a response after its last part. Then the browser drops the body.
      void request.requestStreamingContent();
    }
  }

  dataReceived(event: Protocol.Network.DataReceivedEvent): void {
    // The target that continues a navigation may see its data first, without ever having reported
    // the request.
    const request = this.#requestOf(event) ?? this.#maybeAdoptMainResourceRequest(event.requestId);
    request?.addDataReceivedEvent(event);
    this.#update(request);
  }

  loadingFinished(event: Protocol.Network.LoadingFinishedEvent): void {
    const requestId = textOf(event.requestId);
    const request = this.#requestsById.get(requestId) ?? this.#maybeAdoptMainResourceRequest(requestId);
    if (!request) {
      return;
    }
    // Must come before the request is announced as finished: the builder now knows that no
    // redirect follows and gives early hints and bundle information to the last hop.
    this.#extraInfoBuilders.get(requestId)?.finished();
    // An app whose connection was lost may have been taken for ended.
    request.failed = request.canceled = false;
    request.localizedFailDescription = null;
    // Node reports no length. If it has reported no data either, the length that the response announced counts.
    const length = event.encodedDataLength ?? (request.transferSize ? -1 : request.announcedLength());
    // Without a reported length, data that was already counted gives -1, which keeps the counted
    // size. If nothing was counted, the announced length is used, such as 3 for the body `tea`.
    this.#finish(request, timeOf(event.timestamp), numberOf(length, -1));
    this.#manager.dispatchEventToListeners('LoadingFinished', request);
  }

  loadingFailed(event: Protocol.Network.LoadingFailedEvent): void {
    const {type, canceled, blockedReason, corsErrorStatus} = event;
    const request = this.#requestOf(event);
    if (!request) {
      return;
    }
    request.failed = true;
    request.setResourceType(typeNamed(type));
    request.canceled = Boolean(canceled);
    if (blockedReason) {
      request.setBlockedReason(blockedReason);
      // This reason means that the user blocked the request in these tools, so a warning is sent
      // in addition to the failure.
      if (blockedReason === 'inspector') {
        const message = i18nString(UIStrings.requestWasBlockedByRorezuvuS, {PH1: request.url()});
        const requestId = request.requestId();
        this.#manager.dispatchEventToListeners('MessageGenerated', {message, requestId, warning: true});
      }
    }
    if (corsErrorStatus) {
      request.setCorsErrorStatus(corsErrorStatus);
    }
    request.localizedFailDescription = textOf(event.errorText);
    this.#extraInfoBuilders.get(request.requestId())?.finished();
    // The -1 keeps the size that was transferred before the failure.
    this.#finish(request, timeOf(event.timestamp), -1);
  }

  eventSourceMessageReceived(event: Protocol.Network.EventSourceMessageReceivedEvent): void {
    const {timestamp, eventName, eventId, data} = event;
    this.#requestOf(event)?.addEventSourceMessage(timestamp, eventName, eventId, data);
  }

  signedExchangeReceived({requestId, info}: Protocol.Network.SignedExchangeReceivedEvent): void {
    const response = info.outerResponse;
    // A prefetched exchange has an id of its own.
    const request = this.requestForId(requestId) ?? this.requestForURL(response.url);
    // Neither the id nor the URL is known, so there is nothing to attach the exchange to.
    if (!request) {
      return;
    }
    // Later steps depend on this: a following redirect doesn't apply its response again, and the
    // size of the next hop is credited to this request.
    request.setSignedExchangeInfo(info);
    request.setResourceType(resourceTypes.SignedExchange);
    this.#applyResponse(request, response);
    this.#update(request);
    this.#manager.dispatchEventToListeners('ResponseReceived', {request, response});
  }

  trustTokenOperationDone(event: Protocol.Network.TrustTokenOperationDoneEvent): void {
    const request = this.#requestOf(event);
    if (request) {
      request.setTrustTokenOperationDoneEvent(event);
    } else {
      // Kept until `requestWillBeSent` reports the request with this id. A second event for the
      // same id replaces the first.
      this.#trustTokenEvents.set(event.requestId, event);
    }
  }

  // ---- Extra information

  requestWillBeSentExtraInfo(event: Protocol.Network.RequestWillBeSentExtraInfoEvent): void {
    // All cookies that matched the request come in one list. Those with reasons for blocking were
    // left out of it, the others were sent, and the two filters below separate them.
    const cookies = event.associatedCookies.map(({blockedReasons, exemptionReason, cookie}) => ({
      blockedReasons,
      exemptionReason,
      cookie: Cookie.fromProtocolCookie(cookie),
    }));
    // Creates the builder if needed, as this event may come before the request or after later hops
    // of its chain.
    this.getExtraInfoBuilder(event.requestId).addRequestExtraInfo({
      blockedRequestCookies: cookies
        .filter(({blockedReasons}) => blockedReasons.length)
        .map(({blockedReasons, cookie}) => ({blockedReasons, cookie})),
      includedRequestCookies: cookies
        .filter(({blockedReasons}) => !blockedReasons.length)
        .map(({exemptionReason, cookie}) => ({exemptionReason, cookie})),
      requestHeaders: this.headersMapToHeadersArray(event.headers),
      clientSecurityState: event.clientSecurityState,
      connectTiming: event.connectTiming,
      siteHasCookieInOtherPartition: event.siteHasCookieInOtherPartition,
    });
  }

  responseReceivedEarlyHints({requestId, headers}: Protocol.Network.ResponseReceivedEarlyHintsEvent): void {
    // Held by the builder until the chain has ended, because it is the last hop that gets these
    // headers.
    this.getExtraInfoBuilder(requestId).setEarlyHintsHeaders(this.headersMapToHeadersArray(headers));
  }

  responseReceivedExtraInfo(event: Protocol.Network.ResponseReceivedExtraInfoEvent): void {
    const {headersText, resourceIPAddressSpace, statusCode, cookiePartitionKey, cookiePartitionKeyOpaque} = event;
    // A refused cookie may be so malformed that only its header line exists. Then the cookie is
    // null, and the line is still kept.
    this.getExtraInfoBuilder(event.requestId).addResponseExtraInfo({
      blockedResponseCookies: event.blockedCookies.map(({blockedReasons, cookieLine, cookie}) => ({
        blockedReasons,
        cookieLine,
        cookie: cookie ? Cookie.fromProtocolCookie(cookie) : null,
      })),
      responseHeaders: this.headersMapToHeadersArray(event.headers),
      responseHeadersText: headersText,
      resourceIPAddressSpace,
      statusCode,
      cookiePartitionKey,
      cookiePartitionKeyOpaque,
      exemptedResponseCookies: event.exemptedCookies?.map(({cookie, cookieLine, exemptionReason}) => ({
        cookie: Cookie.fromProtocolCookie(cookie),
        cookieLine,
        exemptionReason,
      })),
    });
  }

  subresourceWebBundleMetadataReceived(event: Protocol.Network.SubresourceWebBundleMetadataReceivedEvent): void {
    const builder = this.getExtraInfoBuilder(event.requestId);
    builder.setWebBundleInfo({resourceUrls: event.urls});
    // The last hop may not be known yet. `#update` accepts null and then does nothing.
    this.#update(builder.finalRequest());
  }

  subresourceWebBundleMetadataError(event: Protocol.Network.SubresourceWebBundleMetadataErrorEvent): void {
    const builder = this.getExtraInfoBuilder(event.requestId);
    builder.setWebBundleInfo({errorMessage: event.errorMessage});
    this.#update(builder.finalRequest());
  }

  subresourceWebBundleInnerResponseParsed(event: Protocol.Network.SubresourceWebBundleInnerResponseParsedEvent): void {
    // The information belongs to the request for a resource inside the bundle, so it is filed
    // under that request's id and not under the bundle's.
    const builder = this.getExtraInfoBuilder(event.innerRequestId);
    builder.setWebBundleInnerRequestInfo({bundleRequestId: event.bundleRequestId});
    this.#update(builder.finalRequest());
  }

  subresourceWebBundleInnerResponseError(event: Protocol.Network.SubresourceWebBundleInnerResponseErrorEvent): void {
    const builder = this.getExtraInfoBuilder(event.innerRequestId);
    builder.setWebBundleInnerRequestInfo({errorMessage: event.errorMessage});
    this.#update(builder.finalRequest());
  }

  // ---- WebSockets

  webSocketCreated({requestId, url, initiator}: Protocol.Network.WebSocketCreatedEvent): void {
    // Announced without a start time. It follows with the handshake or, if that is never reported,
    // with the first event that calls `setMissingIssueTime`.
    this.#startConnection(requestId, url, initiator, resourceTypes.WebSocket);
  }

  webSocketWillSendHandshakeRequest(event: Protocol.Network.WebSocketWillSendHandshakeRequestEvent): void {
    const request = this.#requestOf(event);
    if (request) {
      request.requestMethod = 'GET';
      request.setRequestHeaders(this.headersMapToHeadersArray(event.request.headers));
      // Pairs the backend's clock with a date. The times of later frames are derived from this
      // pair.
      request.setIssueTime(timeOf(event.timestamp), Reported.timeOfDay(event.wallTime));
      request.markAsSent();
      this.#update(request);
    }
  }

  webSocketHandshakeResponseReceived(event: Protocol.Network.WebSocketHandshakeResponseReceivedEvent): void {
    const {status, statusText, headers, headersText, requestHeaders, requestHeadersText} = event.response;
    const request = this.#requestOf(event);
    if (!request) {
      return;
    }
    // A status also serves as proof that the socket was open: `webSocketClosed` doesn't count such
    // a socket as failed.
    request.statusCode = status;
    request.statusText = statusText;
    request.responseHeaders = this.headersMapToHeadersArray(headers);
    request.responseHeadersText = headersText || '';
    // The headers as they were really sent replace those from the start of the handshake.
    if (requestHeaders) {
      request.setRequestHeaders(this.headersMapToHeadersArray(requestHeaders));
      request.setRequestHeadersText(requestHeadersText || '');
    }
    request.responseReceivedTime = timeOf(event.timestamp);
    // Without an earlier report, the start and the answer have the same time, and the duration
    // counts from here.
    setMissingIssueTime(request, timeOf(event.timestamp));
    request.protocol = 'websocket';
    this.#update(request);
  }

  webSocketFrameSent(event: Protocol.Network.WebSocketFrameSentEvent): void {
    this.#addFrame(event, true);
  }

  webSocketFrameReceived(event: Protocol.Network.WebSocketFrameReceivedEvent): void {
    this.#addFrame(event, false);
  }

  #addFrame(event: Protocol.Network.WebSocketFrameSentEvent & {url?: string}, sent: boolean): void {
    const time = timeOf(event.timestamp);
    let request = this.#requestOf(event);
    if (!request && event.url) {
      // The socket was opened before the backend began to record, but this event contains its URL.
      request = this.#startConnection(event.requestId, event.url, undefined, resourceTypes.WebSocket, socket => {
        socket.setIssueTime(time, time);
        socket.responseReceivedTime = time;
      });
    }
    // A frame of an unknown socket without a URL is dropped, as there is nothing to show it under.
    if (request) {
      // Frames without data are reported without a response.
      const {opcode = 1, mask = false, payloadData} = event.response ?? {};
      // The defaults describe an empty text frame, because 1 is the opcode of text in the
      // WebSocket protocol.
      request.addProtocolFrame({opcode, mask, payloadData: textOf(payloadData)}, time, sent);
      request.lastFrameTime = time;
      if (request.finished) {
        // It is open after all. An app whose connection was lost may have been taken for ended.
        request.finished = false;
        // -1 stands for no end yet.
        request.endTime = -1;
      }
      this.#update(request);
    }
  }

  webSocketFrameError(event: Protocol.Network.WebSocketFrameErrorEvent): void {
    const request = this.#requestOf(event);
    if (request) {
      // Has to come before the frame is added, since the frame's date is calculated from the
      // start. An error may be the first event of a socket that never connected.
      setMissingIssueTime(request, event.timestamp);
      request.addProtocolFrameError(event.errorMessage, event.timestamp);
      request.lastFrameTime = event.timestamp;
      this.#update(request);
    }
  }

  webSocketClosed(event: Protocol.Network.WebSocketClosedEvent): void {
    const request = this.#requestOf(event);
    if (!request) {
      return;
    }
    // If the socket was opened before the backend began to record, only its frames show that it was open.
    const frames = request.frames();
    // A socket without a status has failed if all its frames are errors, which is also true if
    // there are none. A single sent or received frame proves that it was open.
    if (!request.statusCode && frames.every(({type}) => type === 'error')) {
      request.failed = true;
      // The last error explains the failure best. The general text is used without frames and also
      // if the error's text is empty.
      request.localizedFailDescription = frames.at(-1)?.text || i18nString(UIStrings.closedBeforeOpening);
    }
    const time = timeOf(event.timestamp);
    setMissingIssueTime(request, time);
    this.#finish(request, time, -1);
  }

  // ---- Other connections

  webTransportCreated({transportId, url, timestamp, initiator}: Protocol.Network.WebTransportCreatedEvent): void {
    this.#startConnection(transportId, url, initiator, resourceTypes.WebTransport, request => {
      request.hasNetworkData = true;
      // The event has no date, so the current one, in seconds, is paired with its timestamp.
      request.setIssueTime(timestamp, Date.now() / 1000);
    });
  }

  webTransportConnectionEstablished(event: Protocol.Network.WebTransportConnectionEstablishedEvent): void {
    const request = this.requestForId(event.transportId);
    if (request) {
      request.responseReceivedTime = event.timestamp;
      // Gives the connection a visible end 1 ms after its answer, but `finished` stays false, and
      // `webTransportClosed` replaces this time.
      request.endTime = event.timestamp + 0.001;
      this.#update(request);
    }
  }

  webTransportClosed({transportId, timestamp}: Protocol.Network.WebTransportClosedEvent): void {
    const request = this.requestForId(transportId);
    if (request) {
      // The 0 sets the transferred size, whereas -1 would leave it unchanged.
      this.#finish(request, timestamp, 0);
    }
  }

  directTCPSocketCreated(event: Protocol.Network.DirectTCPSocketCreatedEvent): void {
    const {identifier, remoteAddr, remotePort, options, timestamp, initiator} = event;
    const url = addressOf(remoteAddr, remotePort);
    this.#startConnection(identifier, url, initiator, resourceTypes.DirectSocket, request => {
      request.hasNetworkData = true;
      request.setRemoteAddress(remoteAddr, remotePort);
      request.protocol = 'tcp';
      request.statusText = i18nString(UIStrings.directSocketStatusOpening);
      const {noDelay, keepAliveDelay, sendBufferSize, receiveBufferSize, dnsQueryType} = options;
      // Later events of the socket check for this object and ignore a request that lacks it, so it
      // must be set from the start.
      request.directSocketInfo = {
        type: DirectSocketType.TCP,
        status: DirectSocketStatus.OPENING,
        createOptions: {
          remoteAddr,
          remotePort,
          noDelay,
          keepAliveDelay,
          sendBufferSize,
          receiveBufferSize,
          dnsQueryType,
        },
      };
      request.setIssueTime(timestamp, Date.now() / 1000);
    });
  }

  directTCPSocketOpened(event: Protocol.Network.DirectTCPSocketOpenedEvent): void {
    const {identifier, remoteAddr, remotePort, localAddr, localPort, timestamp} = event;
    const request = this.requestForId(identifier);
    if (request?.directSocketInfo) {
      request.responseReceivedTime = timestamp;
      // The state is kept twice: here as a value for code and in `statusText` as a text for users.
      // Both must change together.
      request.directSocketInfo.status = DirectSocketStatus.OPEN;
      request.statusText = i18nString(UIStrings.directSocketStatusOpen);
      request.directSocketInfo.openInfo = {remoteAddr, remotePort, localAddr, localPort};
      request.setRemoteAddress(remoteAddr, remotePort);
      // The address and port of the open connection may differ from those requested, so the URL is
      // built again.
      request.setUrl(addressOf(remoteAddr, remotePort));
      this.#update(request);
    }
  }

  directTCPSocketAborted({identifier, errorMessage, timestamp}: Protocol.Network.DirectTCPSocketAbortedEvent): void {
    const request = this.requestForId(identifier);
    if (request?.directSocketInfo) {
      request.failed = true;
      request.directSocketInfo.status = DirectSocketStatus.ABORTED;
      request.statusText = i18nString(UIStrings.directSocketStatusAborted);
      request.directSocketInfo.errorMessage = errorMessage;
      // Comes last, so that listeners of the end already see the state and the error message.
      this.#finish(request, timestamp, 0);
    }
  }

  directTCPSocketClosed({identifier, timestamp}: Protocol.Network.DirectTCPSocketClosedEvent): void {
    const request = this.requestForId(identifier);
    if (request?.directSocketInfo) {
      request.statusText = i18nString(UIStrings.directSocketStatusClosed);
      request.directSocketInfo.status = DirectSocketStatus.CLOSED;
      // Unlike an aborted socket, this one isn't marked as failed.
      this.#finish(request, timestamp, 0);
    }
  }

  // ---- The page's reports to its server

  reportingApiReportAdded({report}: Protocol.Network.ReportingApiReportAddedEvent): void {
    // Reports belong to no request here, so they are handed to listeners unchanged and without
    // being stored.
    this.#manager.dispatchEventToListeners('ReportingApiReportAdded', report);
  }

  reportingApiReportUpdated({report}: Protocol.Network.ReportingApiReportUpdatedEvent): void {
    this.#manager.dispatchEventToListeners('ReportingApiReportUpdated', report);
  }

  reportingApiEndpointsChangedForOrigin(event: Protocol.Network.ReportingApiEndpointsChangedForOriginEvent): void {
    this.#manager.dispatchEventToListeners('ReportingApiEndpointsChangedForOrigin', event);
  }
}

function typeNamed(name: string | undefined): ResourceType {
  // Checking for an own property keeps names such as `constructor`, which every object inherits,
  // from being taken for a type. Unknown and missing names give `Other`.
  return name && Object.hasOwn(resourceTypes, name)
    ? resourceTypes[name as keyof typeof resourceTypes]
    : resourceTypes.Other;
}

/**
 * Browsers report when a socket starts its handshake, which never happens if the server can't be reached. Node reports only
 * when it has ended.
 */
function setMissingIssueTime(socket: NetworkRequest, time: number): void {
  // -1 is the start time of a socket that has none yet. A known start is never replaced, so this
  // can be called with every event.
  if (socket.issueTime() === -1) {
    socket.setIssueTime(time, Date.now() / 1000);
  }
}

/** Functions of Node and of `prepareNodeProcess` are on top of its stacks, and each of its requests has the same ones. */
function withoutNodeFrames(initiator: Protocol.Network.Initiator | undefined): Protocol.Network.Initiator | undefined {
  const isOfNode = ({url}: Protocol.Runtime.CallFrame) => url.startsWith('node:') || isInspectorScript(url);
  const {stack} = initiator ?? {};
  // Only a stack that begins with such a function is shortened. Otherwise the initiator is
  // returned as it is, without a copy.
  if (!initiator || !stack?.callFrames[0] || !isOfNode(stack.callFrames[0])) {
    return initiator;
  }
  const start = stack.callFrames.findIndex(frame => !isOfNode(frame));
  // With the frames [node, node, app, node], `start` is 2 and the last two remain, so Node's
  // functions below the app's are kept. If no other frame exists, the stack of the asynchronous
  // caller takes its place, if there is one. The event's own object isn't changed.
  return {...initiator, stack: start === -1 ? stack.parent : {...stack, callFrames: stack.callFrames.slice(start)}};
}

/** Reuses a text that is already in memory, because there are many requests. */
function sameText(text: string, held: string): string {
  // Equal texts from different messages can be separate copies in memory. Returning the held one
  // lets the other be freed.
  return text === held ? held : text;
}

function addressOf(address: string, port: number): string {
  return port ? `${address}:${port}` : address;
}
