/*
 * Holds the mutable state of one network request and leaves it to other code to fill in as
 * information comes in. Simple facts are public fields that can be assigned directly, while the
 * rest sit in private fields behind accessors, so even a subclass has to go through those. The
 * setters store a value without checking it against the others, so related facts must be kept
 * consistent by whoever sets them. Two do more: the MIME type setter parses its input and may
 * change the charset, and storing a trust token result notifies listeners. A few readers combine
 * several fields, with fallbacks for facts that have not been set.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {type ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import {parseContentType} from '#core/platform/MimeType.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IdScope} from '#core/sdk/target/IdScope.ts';
import type {NetworkManager} from './NetworkManager.ts';
import type {
  DirectSocketInfo,
  EventTypes,
  NameValue,
  NetworkRequest,
  WebBundleInfo,
  WebBundleInnerRequestInfo,
} from './NetworkRequest.ts';

/** The facts about a request as the backend reported them. `NetworkRequest` derives everything else from them. */
export abstract class RequestFacts extends ObjectWrapper<EventTypes> {
  /** The manager of the target that reported the request; null if no backend knows it. */
  networkManager: NetworkManager | null = null;
  /** The manager of the target that started the request, if another target has taken it over. */
  formerNetworkManager: NetworkManager | null = null;
  /** Of the ids in the initiator. Null if no backend has reported the request. */
  initiatorIdScope: IdScope | null = null;
  /** 0 until a response arrives. */
  statusCode = 0;
  statusText = '';
  requestMethod = '';
  /** In lower case, such as "h2"; empty if unknown. */
  protocol = '';
  alternateProtocolUsage?: Protocol.Network.AlternateProtocolUsage;
  mixedContentType: Protocol.Security.MixedContentType = 'none';
  /** "0" if unknown. */
  connectionId = '0';
  connectionReused = false;
  hasNetworkData = false;
  /**
   * Independent of `canceled`, of the blocked reason and of the CORS error: setting one of them
   * here does not update the others.
   */
  failed = false;
  canceled = false;
  localizedFailDescription: string | null = null;
  /** Whether the log has kept the request across a navigation. */
  preserved = false;
  hasOverriddenContent = false;
  fetchedViaServiceWorker = false;
  serviceWorkerRouterInfo?: Protocol.Network.ServiceWorkerRouterInfo;
  responseHeadersText = '';
  /** The response headers before local overrides. */
  originalResponseHeaders: NameValue[] = [];
  /** The Set-Cookie headers of a response that local overrides may have changed. */
  setCookieHeaders: NameValue[] = [];
  directSocketInfo?: DirectSocketInfo;

  /**
   * Stays `Other` until `setResourceType()` is called, so readers get a type at any time and need
   * no null check.
   */
  #resourceType = resourceTypes.Other;
  #mimeType = '';
  /**
   * Has two writers: the `mimeType` setter, which can replace it but not clear it, and
   * `setCharset()`, which can do both.
   */
  #charset?: string;
  #initialPriority: Protocol.Network.ResourcePriority | null = null;
  #priority: Protocol.Network.ResourcePriority | null = null;
  #referrerPolicy: Protocol.Network.RequestReferrerPolicy | null = null;
  /**
   * Three states: null means that nobody has said yet, which differs from a reported false. A
   * plain truthiness test would merge the two.
   */
  #isSameSite: boolean | null = null;
  /**
   * Starts as the protocol's own 'unknown' value, unlike the details below, which are null until
   * set.
   */
  #securityState: Protocol.Security.SecurityState = 'unknown';
  #securityDetails: Protocol.Network.SecurityDetails | null = null;
  #blockedReason?: Protocol.Network.BlockedReason;
  #corsErrorStatus?: Protocol.Network.CorsErrorStatus;
  #wasIntercepted = false;
  #fromMemoryCache = false;
  #fromDiskCache = false;
  #fromPrefetchCache = false;
  #fromEarlyHints = false;
  #earlyHintsHeaders: NameValue[] = [];
  #responseRetrievalTime?: Date;
  #responseCacheStorageCacheName?: string;
  #serviceWorkerResponseSource?: Protocol.Network.ServiceWorkerResponseSource;
  /**
   * The two redirect links are stored separately. Linking request A to its successor B takes two
   * calls: `setRedirectDestination(B)` on A and `setRedirectSource(A)` on B.
   */
  #redirectSource: NetworkRequest | null = null;
  #redirectDestination: NetworkRequest | null = null;
  #preflightRequest: NetworkRequest | null = null;
  #preflightInitiatorRequest: NetworkRequest | null = null;
  #signedExchangeInfo: Protocol.Network.SignedExchangeInfo | null = null;
  #webBundleInfo: WebBundleInfo | null = null;
  #webBundleInnerRequestInfo: WebBundleInnerRequestInfo | null = null;
  #trustTokenParams?: Protocol.Network.TrustTokenParams;
  #trustTokenOperationDoneEvent?: Protocol.Network.TrustTokenOperationDoneEvent;

  /** Belongs to the target whose scripts and requests the initiator refers to. */
  initiatorManager(): NetworkManager | null {
    // The former manager wins while it is set, because after a takeover `networkManager` is no
    // longer the target that started the request. Without a takeover both roles fall to
    // `networkManager`, and the result is null if that is null too.
    return this.formerNetworkManager ?? this.networkManager;
  }

  resourceType(): ResourceType {
    return this.#resourceType;
  }

  setResourceType(resourceType: ResourceType): void {
    this.#resourceType = resourceType;
  }

  /** In lower case and without parameters. */
  get mimeType(): string {
    return this.#mimeType;
  }

  /** Takes the value of a Content-Type header, whose charset is kept as well. */
  set mimeType(contentType: string) {
    const {mimeType, charset} = parseContentType(contentType);
    // If the parser finds no MIME type, the text is kept exactly as passed in, so the value is not
    // lost.
    this.#mimeType = mimeType ?? contentType;
    // A header without a charset leaves the known one in place. After "text/html; charset=utf-8",
    // assigning "text/html" still leaves `charset()` at utf-8.
    this.#charset = charset ?? this.#charset;
  }

  charset(): string | undefined {
    return this.#charset;
  }

  setCharset(charset: string | undefined): void {
    // Overwrites unconditionally, so undefined erases the charset, which assigning `mimeType`
    // cannot do.
    this.#charset = charset;
  }

  initialPriority(): Protocol.Network.ResourcePriority | null {
    return this.#initialPriority;
  }

  setInitialPriority(priority: Protocol.Network.ResourcePriority): void {
    this.#initialPriority = priority;
  }

  /** The latest priority. */
  priority(): Protocol.Network.ResourcePriority | null {
    // Falls back to the initial priority until a change is stored. With an initial 'Low' this
    // returns 'Low'; after `setPriority('High')` it returns 'High', while `initialPriority()`
    // still gives 'Low'. Null means neither was set.
    return this.#priority ?? this.#initialPriority ?? null;
  }

  setPriority(priority: Protocol.Network.ResourcePriority): void {
    this.#priority = priority;
  }

  referrerPolicy(): Protocol.Network.RequestReferrerPolicy | null {
    return this.#referrerPolicy;
  }

  setReferrerPolicy(referrerPolicy: Protocol.Network.RequestReferrerPolicy): void {
    this.#referrerPolicy = referrerPolicy;
  }

  isSameSite(): boolean | null {
    return this.#isSameSite;
  }

  setIsSameSite(isSameSite: boolean): void {
    this.#isSameSite = isSameSite;
  }

  securityState(): Protocol.Security.SecurityState {
    return this.#securityState;
  }

  setSecurityState(securityState: Protocol.Security.SecurityState): void {
    this.#securityState = securityState;
  }

  securityDetails(): Protocol.Network.SecurityDetails | null {
    return this.#securityDetails;
  }

  setSecurityDetails(securityDetails: Protocol.Network.SecurityDetails): void {
    this.#securityDetails = securityDetails;
  }

  // ---- Failure

  blockedReason(): Protocol.Network.BlockedReason | undefined {
    return this.#blockedReason;
  }

  setBlockedReason(reason: Protocol.Network.BlockedReason): void {
    this.#blockedReason = reason;
  }

  wasBlocked(): boolean {
    // Derived from the reason rather than kept as a flag, so the two cannot disagree.
    // `setBlockedReason()` is what turns this true, and it does not touch `failed`.
    return Boolean(this.#blockedReason);
  }

  corsErrorStatus(): Protocol.Network.CorsErrorStatus | undefined {
    return this.#corsErrorStatus;
  }

  setCorsErrorStatus(corsErrorStatus: Protocol.Network.CorsErrorStatus): void {
    this.#corsErrorStatus = corsErrorStatus;
  }

  wasIntercepted(): boolean {
    return this.#wasIntercepted;
  }

  setWasIntercepted(wasIntercepted: boolean): void {
    // Takes the value as an argument, so it can be set back to false, unlike the cache flags
    // below.
    this.#wasIntercepted = wasIntercepted;
  }

  // ---- Where the response came from

  /** From the memory cache or the disk cache. */
  cached(): boolean {
    // A response from the prefetch cache does not count here; ask `fromPrefetchCache()` for that.
    return this.#fromMemoryCache || this.#fromDiskCache;
  }

  cachedInMemory(): boolean {
    return this.#fromMemoryCache;
  }

  setFromMemoryCache(): void {
    // One-way, like the other cache setters and `setFromEarlyHints()`: there is no argument and
    // nothing in this class resets the flag.
    this.#fromMemoryCache = true;
  }

  setFromDiskCache(): void {
    this.#fromDiskCache = true;
  }

  fromPrefetchCache(): boolean {
    return this.#fromPrefetchCache;
  }

  setFromPrefetchCache(): void {
    this.#fromPrefetchCache = true;
  }

  fromEarlyHints(): boolean {
    return this.#fromEarlyHints;
  }

  setFromEarlyHints(): void {
    this.#fromEarlyHints = true;
  }

  get earlyHintsHeaders(): NameValue[] {
    return this.#earlyHintsHeaders;
  }

  setEarlyHintsHeaders(headers: NameValue[]): void {
    // Keeps the caller's array without copying it, and the getter hands out the same one, so later
    // changes to it are visible to all holders. Does not set the `fromEarlyHints()` flag.
    this.#earlyHintsHeaders = headers;
  }

  getResponseRetrievalTime(): Date | undefined {
    return this.#responseRetrievalTime;
  }

  setResponseRetrievalTime(responseRetrievalTime: Date): void {
    this.#responseRetrievalTime = responseRetrievalTime;
  }

  getResponseCacheStorageCacheName(): string | undefined {
    return this.#responseCacheStorageCacheName;
  }

  setResponseCacheStorageCacheName(name: string): void {
    this.#responseCacheStorageCacheName = name;
  }

  serviceWorkerResponseSource(): Protocol.Network.ServiceWorkerResponseSource | undefined {
    return this.#serviceWorkerResponseSource;
  }

  setServiceWorkerResponseSource(source: Protocol.Network.ServiceWorkerResponseSource): void {
    this.#serviceWorkerResponseSource = source;
  }

  // ---- Related requests

  redirectSource(): NetworkRequest | null {
    return this.#redirectSource;
  }

  setRedirectSource(request: NetworkRequest | null): void {
    // Null removes the link on this side; the other request's destination is left as it is.
    this.#redirectSource = request;
  }

  redirectDestination(): NetworkRequest | null {
    return this.#redirectDestination;
  }

  setRedirectDestination(request: NetworkRequest | null): void {
    this.#redirectDestination = request;
  }

  preflightRequest(): NetworkRequest | null {
    return this.#preflightRequest;
  }

  setPreflightRequest(request: NetworkRequest | null): void {
    // The reverse link, from the preflight to the request that caused it, is
    // `setPreflightInitiatorRequest()` on the other object and has to be set there.
    this.#preflightRequest = request;
  }

  preflightInitiatorRequest(): NetworkRequest | null {
    return this.#preflightInitiatorRequest;
  }

  setPreflightInitiatorRequest(request: NetworkRequest | null): void {
    this.#preflightInitiatorRequest = request;
  }

  signedExchangeInfo(): Protocol.Network.SignedExchangeInfo | null {
    return this.#signedExchangeInfo;
  }

  setSignedExchangeInfo(info: Protocol.Network.SignedExchangeInfo): void {
    this.#signedExchangeInfo = info;
  }

  redirectSourceSignedExchangeInfoHasNoErrors(): boolean {
    // Looks at the request that redirected here, not at this request's own exchange info.
    // Undefined without a redirect source, null if the source has no info.
    const info = this.#redirectSource?.signedExchangeInfo();
    // True needs info that exists and has a missing or empty error list. One error gives false,
    // but so does having no redirect source or no info, so false does not prove that there were
    // errors.
    return Boolean(info && !info.errors?.length);
  }

  webBundleInfo(): WebBundleInfo | null {
    return this.#webBundleInfo;
  }

  setWebBundleInfo(info: WebBundleInfo | null): void {
    this.#webBundleInfo = info;
  }

  webBundleInnerRequestInfo(): WebBundleInnerRequestInfo | null {
    return this.#webBundleInnerRequestInfo;
  }

  setWebBundleInnerRequestInfo(info: WebBundleInnerRequestInfo | null): void {
    this.#webBundleInnerRequestInfo = info;
  }

  trustTokenParams(): Protocol.Network.TrustTokenParams | undefined {
    return this.#trustTokenParams;
  }

  setTrustTokenParams(params: Protocol.Network.TrustTokenParams): void {
    this.#trustTokenParams = params;
  }

  trustTokenOperationDoneEvent(): Protocol.Network.TrustTokenOperationDoneEvent | undefined {
    return this.#trustTokenOperationDoneEvent;
  }

  setTrustTokenOperationDoneEvent(event: Protocol.Network.TrustTokenOperationDoneEvent): void {
    // Must be stored before the dispatch: the event carries no data, so a listener has to read the
    // result back through `trustTokenOperationDoneEvent()`.
    this.#trustTokenOperationDoneEvent = event;
    // Fires on every call, even if the same result is set again.
    this.dispatchEventToListeners('TrustTokenResultAdded');
  }
}
