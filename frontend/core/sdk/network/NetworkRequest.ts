/*
 * Holds what is known about one request and derives from it what views show. Reports arrive
 * through setters and add methods, and events tell listeners what has changed. Derived values,
 * such as the name, the cookies and the form parameters, are computed on first use and cached, so
 * a setter has to drop the caches that depend on its input. The end, by finishing or by losing the
 * sender, releases those who wait for a response. Content comes from a provider if one is set,
 * otherwise from the backend, as a whole or as a stream that received data extends.
 */
import reasonPhrases from 'statuses/codes.json';
import {decode} from '#core/common/resources/Base64.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import type {ResourceType} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {bytesToBase64} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CookieModel} from '#core/sdk/ids.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {DeferredContent, SearchMatch, StreamingContentProvider} from '#models/text_utils/ContentProvider.ts';
import {StreamingContentData, type StreamingContentDataOrError} from '#models/text_utils/StreamingContentData.ts';
import {performSearchInContentData} from '#models/text_utils/TextUtils.ts';
import type {Cookie} from './Cookie.ts';
import {CookieParser, parseCookieHeader} from './CookieParser.ts';
import {setCookieBlockedReasonToAttribute, setCookieBlockedReasonToUiString} from './cookieReasons.ts';
import {type EventSourceMessage, EventSourceMessageCollector} from './EventSourceMessageCollector.ts';
import {parseMultipartFormData, parseParameters} from './formParameters.ts';
import {firstLine, headerValue, sortedHeaders} from './headers.ts';
import {nameRequest, type RequestName} from './nameRequest.ts';
import {RequestTimes} from './RequestTimes.ts';
import {numberOf} from './reportedValues.ts';
import * as Backend from './requestBackend.ts';
import {ServerTiming} from './ServerTiming.ts';

const UIStrings = {
  binary: '(binary)',
  setcookieHeaderIsIgnoredIn:
    'Set-Cookie header is ignored in response from url: {PH1}. The combined size of the name and value must be less than or equal to 4096 characters.',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/network/NetworkRequest', UIStrings);
/**
 * Fills in the placeholders as well: {PH1} becomes the URL of the request.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Used in lists for headers, parameters and form fields. A list can hold the same name twice, as
 * with two Set-Cookie headers, which a plain object couldn't.
 */
export interface NameValue {
  name: string;
  value: string;
}

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  FINISHED_LOADING: 'FinishedLoading',
  TIMING_CHANGED: 'TimingChanged',
  REMOTE_ADDRESS_CHANGED: 'RemoteAddressChanged',
  REQUEST_HEADERS_CHANGED: 'RequestHeadersChanged',
  RESPONSE_HEADERS_CHANGED: 'ResponseHeadersChanged',
  WEBSOCKET_FRAME_ADDED: 'WebsocketFrameAdded',
  EVENT_SOURCE_MESSAGE_ADDED: 'EventSourceMessageAdded',
  TRUST_TOKEN_RESULT_ADDED: 'TrustTokenResultAdded',
});

/**
 * Where the payload is undefined, listeners read the new state from the request itself.
 */
export interface EventTypes {
  FinishedLoading: undefined;
  TimingChanged: undefined;
  RemoteAddressChanged: undefined;
  RequestHeadersChanged: undefined;
  ResponseHeadersChanged: undefined;
  WebsocketFrameAdded: WebSocketFrame;
  EventSourceMessageAdded: EventSourceMessage;
  TrustTokenResultAdded: undefined;
}

export const WebSocketFrameType = Object.freeze({Send: 'send', Receive: 'receive', Error: 'error'});
/**
 * The union of the values above, so 'send' | 'receive' | 'error'. The types for direct sockets
 * below are made in the same way from numbers.
 */
export type WebSocketFrameType = (typeof WebSocketFrameType)[keyof typeof WebSocketFrameType];

export interface WebSocketFrame {
  type: WebSocketFrameType;
  /** Seconds since the epoch. */
  time: number;
  /** The text, Base64 for a binary frame, or the message of an error. */
  text: string;
  /**
   * -1 for an error, which isn't a frame with a code of its own.
   */
  opCode: number;
  mask: boolean;
}

export const DirectSocketType = Object.freeze({TCP: 1, UDP_BOUND: 2, UDP_CONNECTED: 3});
export type DirectSocketType = (typeof DirectSocketType)[keyof typeof DirectSocketType];

export const DirectSocketStatus = Object.freeze({OPENING: 1, OPEN: 2, CLOSED: 3, ABORTED: 4});
export type DirectSocketStatus = (typeof DirectSocketStatus)[keyof typeof DirectSocketStatus];

export interface DirectSocketInfo {
  type: DirectSocketType;
  status: DirectSocketStatus;
  createOptions: {
    remoteAddr?: string;
    remotePort?: number;
    noDelay?: boolean;
    keepAliveDelay?: number;
    sendBufferSize?: number;
    receiveBufferSize?: number;
    dnsQueryType?: Protocol.Network.DirectSocketDnsQueryType;
  };
  openInfo?: {remoteAddr?: string; remotePort?: number; localAddr?: string; localPort?: number};
  errorMessage?: string;
}

export interface WebBundleInfo {
  resourceUrls?: string[];
  errorMessage?: string;
}

export interface WebBundleInnerRequestInfo {
  bundleRequestId?: string;
  errorMessage?: string;
}

export interface BlockedCookieWithReason {
  cookie: Cookie;
  blockedReasons: Protocol.Network.CookieBlockedReason[];
}

export interface IncludedCookieWithReason {
  cookie: Cookie;
  exemptionReason?: Protocol.Network.CookieExemptionReason;
}

export interface BlockedSetCookieWithReason {
  cookieLine: string;
  /** Null if the line couldn't be parsed. */
  cookie: Cookie | null;
  blockedReasons: Protocol.Network.SetCookieBlockedReason[];
}

export interface ExemptedSetCookieWithReason {
  cookieLine: string;
  cookie: Cookie;
  exemptionReason: Protocol.Network.CookieExemptionReason;
}

/** Information from the browser's network service, in addition to what the page's process reports. */
export interface ExtraRequestInfo {
  blockedRequestCookies: BlockedCookieWithReason[];
  includedRequestCookies: IncludedCookieWithReason[];
  /**
   * These take the place of the request headers that were reported before.
   */
  requestHeaders: NameValue[];
  clientSecurityState?: Protocol.Network.ClientSecurityState;
  connectTiming?: Protocol.Network.ConnectTiming;
  siteHasCookieInOtherPartition?: boolean;
}

export interface ExtraResponseInfo {
  blockedResponseCookies: BlockedSetCookieWithReason[];
  responseHeaders: NameValue[];
  /**
   * Without it, the status text stays as it is and no request text is composed.
   */
  responseHeadersText?: string;
  resourceIPAddressSpace: Protocol.Network.IPAddressSpace;
  /**
   * If it is missing or 0, the request keeps the status code that it has.
   */
  statusCode?: number;
  cookiePartitionKey?: Protocol.Network.CookiePartitionKey;
  cookiePartitionKeyOpaque?: boolean;
  /**
   * If it is missing, the list from an earlier info stays in force.
   */
  exemptedResponseCookies?: ExemptedSetCookieWithReason[];
}

/**
 * One counter for the whole module, so requests of different targets can be put in order too.
 */
let lastSerial = 0;

/**
 * One request of an inspected target with its response, a WebSocket with its frames, another kind of connection, or a
 * request from a file. Times are in seconds on the backend's clock, and -1 while unknown.
 */
export class NetworkRequest extends RequestTimes implements StreamingContentProvider {
  readonly documentURL: UrlString;
  readonly frameId: Protocol.Page.FrameId | null;
  /** The id of the document load; empty if there is none. */
  readonly loaderId: Protocol.Network.LoaderId;
  /** Resolved when the response has been reported. */
  responseReceivedPromise?: Promise<void>;
  responseReceivedPromiseResolve?: () => void;

  /** Whether the content is only a part of what was received. Known once the content has been requested. */
  isContentCut = false;

  /** Later requests have greater ones. */
  readonly serial = ++lastSerial;
  /**
   * Changes when the request is redirected, while #backendRequestId keeps the id that commands
   * need.
   */
  #requestId: string;
  readonly #backendRequestId?: Protocol.Network.RequestId;
  readonly #initiator: Protocol.Network.Initiator | null;
  readonly #hasUserGesture?: boolean;
  #url: UrlString;
  #parsedURL?: ParsedURL;
  #name?: RequestName;
  /** The URL of the page for which `#name` was shortened. */
  #inspectedURL?: string;
  #isRedirect = false;
  #finished = false;
  /**
   * The bare flag. The getter of the same name is false once the request has finished.
   */
  #senderHasGone = false;

  #remoteAddress = '';

  #requestHeaders: NameValue[] = [];
  /**
   * Parsed from the Cookie header on first use and dropped by setRequestHeaders.
   */
  #cookiesOfHeader?: IncludedCookieWithReason[];
  #requestHeadersText?: string;
  #hasFormData = false;
  /**
   * Null if there is no data, but also if the backend still has to be asked. #hasFormData tells
   * the two cases apart.
   */
  #formData: ContentData | null = null;
  /**
   * Holds the promise rather than its result, so calls that overlap share one parse.
   */
  #formParameters?: Promise<NameValue[] | null>;

  #responseHeaders: NameValue[] = [];
  /**
   * This field and the two below are derived from #responseHeaders. Its setter has to drop all
   * three.
   */
  #sortedResponseHeaders?: NameValue[];
  #responseCookies?: Cookie[];
  #serverTimings?: ServerTiming[] | null;

  #extraRequestInfo: ExtraRequestInfo | null = null;
  #extraResponseInfo: ExtraResponseInfo | null = null;
  #hasThirdPartyCookiePhaseoutIssue = false;

  readonly #frames: WebSocketFrame[] = [];
  #eventSource?: EventSourceMessageCollector;
  #contentDataProvider?: () => Promise<ContentDataOrError>;
  /**
   * Held weakly, so that a large body can be freed when nobody uses it any more. It is then loaded
   * again on demand.
   */
  #body?: WeakRef<ContentData>;
  /** Of a backend that tells it only once. */
  #onlyBody?: Promise<ContentDataOrError>;
  #streamingContent?: Promise<StreamingContentDataOrError>;
  /**
   * Set once the backend has answered the request to stream. From then on, addDataReceivedEvent
   * extends it.
   */
  #stream?: StreamingContentData;
  /**
   * Exists only while #startStream waits for the backend, and takes the chunks that arrive in the
   * meantime.
   */
  #earlyChunks?: string[];
  #associatedData?: Map<string, unknown>;

  /**
   * Private, so that one of the factories below decides whether the request has a backend id.
   */
  private constructor(
    requestId: string,
    backendRequestId: Protocol.Network.RequestId | undefined,
    url: string,
    documentURL: string,
    frameId: Protocol.Page.FrameId | null,
    loaderId: Protocol.Network.LoaderId,
    initiator: Protocol.Network.Initiator | null,
    hasUserGesture?: boolean,
  ) {
    super();
    this.#requestId = requestId;
    this.#backendRequestId = backendRequestId;
    this.#url = url as UrlString;
    this.documentURL = documentURL as UrlString;
    this.frameId = frameId;
    this.loaderId = loaderId;
    this.#initiator = initiator;
    this.#hasUserGesture = hasUserGesture;
  }

  static create(
    requestId: Protocol.Network.RequestId,
    url: string,
    documentURL: string,
    frameId: Protocol.Page.FrameId | null,
    loaderId: Protocol.Network.LoaderId,
    initiator: Protocol.Network.Initiator | null,
    hasUserGesture?: boolean,
  ): NetworkRequest {
    // The id serves both as the public one and as the one for commands. The two differ after
    // markAsRedirect.
    return new NetworkRequest(requestId, requestId, url, documentURL, frameId, loaderId, initiator, hasUserGesture);
  }

  /** For connections of all kinds. They have no body that could be requested from the backend. */
  static createForWebSocket(
    requestId: Protocol.Network.RequestId,
    url: string,
    initiator?: Protocol.Network.Initiator | null,
  ): NetworkRequest {
    return new NetworkRequest(requestId, undefined, url, '', null, '', initiator ?? null);
  }

  static createWithoutBackendRequest(
    requestId: string,
    url: string,
    documentURL: string,
    initiator: Protocol.Network.Initiator | null,
  ): NetworkRequest {
    return new NetworkRequest(requestId, undefined, url, documentURL, null, '', initiator);
  }

  static parseStatusTextFromResponseHeadersText(responseHeadersText: string): string {
    // "HTTP/1.1 404 Not here" is split into four words. Dropping the version and the code leaves
    // "Not here". If the line has no text after the code, the result is empty.
    return firstLine(responseHeadersText).split(' ').slice(2).join(' ');
  }

  // ---- Identity

  /** In a redirect chain, every request has its own id. */
  requestId(): string {
    return this.#requestId;
  }

  /** The id for commands to the backend; undefined if no backend has the request. */
  backendRequestId(): Protocol.Network.RequestId | undefined {
    return this.#backendRequestId;
  }

  initiator(): Protocol.Network.Initiator | null {
    return this.#initiator;
  }

  hasUserGesture(): boolean | undefined {
    return this.#hasUserGesture;
  }

  /** Orders requests by creation. 0 only for the same request. */
  identityCompare(other: NetworkRequest): number {
    return this.serial - other.serial;
  }

  /** Marks the request as redirected. The count is its position in the chain. */
  markAsRedirect(redirectCount: number): void {
    // The backend id "7" with a count of 1 gives "7:redirected.1". Starting from the backend id
    // keeps a second call from adding another suffix to the first.
    this.#requestId = `${this.#backendRequestId ?? this.#requestId}:redirected.${redirectCount}`;
    this.#isRedirect = true;
  }

  isRedirect(): boolean {
    return this.#isRedirect;
  }

  isPreflightRequest(): boolean {
    return this.#initiator?.type === 'preflight';
  }

  initiatedByServiceWorker(): boolean {
    // Also false for a request without a manager.
    return this.networkManager?.target().type() === 'service-worker';
  }

  // ---- The URL

  url(): UrlString {
    return this.#url;
  }

  setUrl(url: string): void {
    // An equal URL keeps the caches. A different one drops both, as the name is made from the
    // parsed URL.
    if (this.#url !== url) {
      this.#url = url as UrlString;
      this.#parsedURL = undefined;
      this.#name = undefined;
    }
  }

  get parsedURL(): ParsedURL {
    this.#parsedURL ??= new ParsedURL(this.#url);
    return this.#parsedURL;
  }

  get displayName(): string {
    return this.parsedURL.displayName;
  }

  get domain(): string {
    return this.parsedURL.host;
  }

  get scheme(): string {
    return this.parsedURL.scheme;
  }

  get pathname(): string {
    return this.parsedURL.path;
  }

  securityOrigin(): UrlString {
    return this.parsedURL.securityOrigin();
  }

  isBlobRequest(): boolean {
    return this.#url.startsWith('blob:');
  }

  /** The last part of the path with the query, as shown in the request log. */
  name(): string {
    return this.#nameOnPage().name;
  }

  /** The host and the folder, without the host of the inspected page. */
  path(): string {
    return this.#nameOnPage().path;
  }

  #nameOnPage(): RequestName {
    const inspectedURL = this.networkManager?.target().inspectedURL();
    // The name depends on the inspected page as well as on the request's own URL. After the page
    // has navigated, the cached path could lack the wrong host, so the name is made again.
    if (!this.#name || this.#inspectedURL !== inspectedURL) {
      this.#inspectedURL = inspectedURL;
      this.#name = nameRequest(this.parsedURL, inspectedURL);
    }
    return this.#name;
  }

  /** The raw text after "?". */
  queryString(): string | null {
    const [address] = this.#url.split('#', 1);
    const start = this.parsedURL.isDataURL() ? -1 : address.indexOf('?');
    return (start !== -1 && address.slice(start + 1)) || null;
  }

  get queryParameters(): NameValue[] | null {
    const query = this.queryString();
    return query === null ? null : parseParameters(query);
  }

  // ---- Progress

  override addDataReceivedEvent(event: Protocol.Network.DataReceivedEvent): void {
    super.addDataReceivedEvent(event);
    const {data} = event;
    // A chunk goes to the stream if there is one, or is parked while a stream is being started. If
    // nobody has asked to stream, it is dropped here.
    if (data && this.#stream) {
      this.#stream.addChunk(data);
    } else if (data) {
      this.#earlyChunks?.push(data);
    }
  }

  get finished(): boolean {
    return this.#finished;
  }

  set finished(finished: boolean) {
    // Setting the same value again must not announce the end a second time. Going back to false
    // raises no event.
    if (this.#finished === finished) {
      return;
    }
    this.#finished = finished;
    if (finished) {
      this.#end();
    }
  }

  /**
   * Whether the page, frame or worker that sent the request has gone before the request finished. Backends report nothing
   * more of most such requests, so nobody knows how they end.
   */
  get senderHasGone(): boolean {
    return this.#senderHasGone && !this.#finished;
  }

  set senderHasGone(hasGone: boolean) {
    if (this.#senderHasGone !== hasGone) {
      this.#senderHasGone = hasGone;
      // Asks the getter rather than the field: if the request has already finished, the loss of
      // its sender isn't another end.
      if (this.senderHasGone) {
        this.#end();
      }
    }
  }

  /**
   * False after either kind of end. requestStreamingContent starts a stream only while this is
   * true.
   */
  get isRunning(): boolean {
    return !this.#finished && !this.#senderHasGone;
  }

  #end(): void {
    this.responseReceivedPromiseResolve?.(); // After a failure there will be no response.
    this.dispatchEventToListeners('FinishedLoading');
  }

  waitForResponseReceived(): Promise<void> {
    // All callers share one promise. Its resolve function is kept in a public field, so that the
    // code which reports the response can call it, and #end can do so if no response comes.
    if (!this.responseReceivedPromise) {
      const {promise, resolve} = withResolvers<void>();
      this.responseReceivedPromise = promise;
      this.responseReceivedPromiseResolve = resolve;
    }
    return this.responseReceivedPromise;
  }

  hasErrorStatusCode(): boolean {
    return this.statusCode >= 400;
  }

  /** The server's status text, or the standard text for the status code. */
  getInferredStatusText(): string {
    // With code 404 and no text from the server, the result is "Not Found". A code that isn't in
    // the table gives an empty string.
    return this.statusText || ((reasonPhrases as Record<string, string>)[this.statusCode] ?? '');
  }

  // ---- The remote address

  setRemoteAddress(ip: string, port: number): void {
    this.#remoteAddress = ip && port > 0 ? `${ip}:${port}` : ip;
    this.dispatchEventToListeners('RemoteAddressChanged');
  }

  /** The address and its port; empty when unknown. */
  remoteAddress(): string {
    return this.#remoteAddress;
  }

  remoteAddressSpace(): Protocol.Network.IPAddressSpace {
    return this.#extraResponseInfo?.resourceIPAddressSpace ?? 'Unknown';
  }

  clientSecurityState(): Protocol.Network.ClientSecurityState | undefined {
    return this.#extraRequestInfo?.clientSecurityState;
  }

  // ---- Request headers and post data

  requestHeaders(): NameValue[] {
    return this.#requestHeaders;
  }

  setRequestHeaders(headers: NameValue[]): void {
    this.#requestHeaders = headers;
    // The cookies come from one of the headers, and the content type decides how the post data is
    // parsed. Both caches are therefore out of date.
    this.#cookiesOfHeader = undefined;
    this.#formParameters = undefined;
    this.dispatchEventToListeners('RequestHeadersChanged');
  }

  requestHeaderValue(name: string): string | undefined {
    return headerValue(this.#requestHeaders, name);
  }

  requestContentType(): string | undefined {
    return this.requestHeaderValue('Content-Type');
  }

  /** Undefined until a text has arrived. Until then, the headers are those that the app meant to send. */
  requestHeadersText(): string | undefined {
    return this.#requestHeadersText;
  }

  setRequestHeadersText(text: string): void {
    this.#requestHeadersText = text;
    this.dispatchEventToListeners('RequestHeadersChanged');
  }

  requestHttpVersion(): string {
    // Takes the end of the first line: "GET / HTTP/1.1" gives "HTTP/1.1". Without a text, or with
    // another form of line, the reported protocol is used.
    return firstLine(this.#requestHeadersText ?? '').match(/ (HTTP\/\S+)$/)?.[1] ?? this.protocol;
  }

  /** If there is data but no text, the text is requested from the backend when it is needed. */
  setRequestFormData(hasData: boolean, text: string | null): void {
    this.#hasFormData = hasData;
    this.#formData = text === null ? null : new ContentData(text, false);
    this.#formParameters = undefined;
  }

  setBinaryRequestFormData(base64: string): void {
    // Has to come first, as it sets #formData to null. In the other order the bytes would be lost.
    this.setRequestFormData(true, null);
    this.#formData = new ContentData(base64, true, 'text/plain');
  }

  /** As a text. Bytes that are not part of a text are replaced by U+FFFD. */
  async requestFormData(): Promise<string | null> {
    // If the backend answers with null, the field stays null and the next call asks again.
    if (this.#hasFormData && this.#formData === null) {
      this.#formData = await Backend.requestPostContent(this);
    }
    return this.#formData?.text ?? null;
  }

  /** As Base64, if a text can't hold the data. It has no other characters, whatever the backend or a file says. */
  async requestBinaryFormData(): Promise<string | null> {
    // U+FFFD in the text is the sign that bytes were replaced. Data that really contains this
    // character takes the same way.
    const isReplaced = (await this.requestFormData())?.includes('\ufffd');
    // Data that came as a text has no bytes to go back to, so null is returned for it. Decoding
    // and encoding again leaves out characters that don't belong to Base64.
    return isReplaced && this.#formData?.createdFromBase64
      ? bytesToBase64(new Uint8Array(decode(this.#formData.base64)))
      : null;
  }

  formParameters(): Promise<NameValue[] | null> {
    // The result stays cached until new headers or new post data are set, even if it is null.
    this.#formParameters ??= this.parseFormParameters();
    return this.#formParameters;
  }

  /** Null if the post data isn't a form. */
  async parseFormParameters(): Promise<NameValue[] | null> {
    const contentType = this.requestContentType();
    if (!contentType) {
      return null;
    }
    // Parameters after a semicolon are allowed, and case doesn't matter, so
    // "application/x-www-form-urlencoded; charset=UTF-8" matches.
    if (/^application\/x-www-form-urlencoded\s*(;.*)?$/is.test(contentType)) {
      const formData = await this.requestFormData();
      return formData === null ? null : parseParameters(formData);
    }
    // "multipart/form-data; boundary=XX" gives "XX". Without a boundary the post data isn't even
    // requested.
    const boundary = contentType.match(/^multipart\/form-data\s*;\s*boundary\s*=\s*(\S+)\s*$/)?.[1];
    const formData = boundary ? await this.requestFormData() : null;
    return boundary && formData ? parseMultipartFormData(formData, boundary, i18nString(UIStrings.binary)) : null;
  }

  // ---- Response headers

  get responseHeaders(): NameValue[] {
    return this.#responseHeaders;
  }

  set responseHeaders(headers: NameValue[]) {
    this.#responseHeaders = headers;
    this.#sortedResponseHeaders = undefined;
    this.#responseCookies = undefined;
    this.#serverTimings = undefined;
    this.dispatchEventToListeners('ResponseHeadersChanged');
  }

  get sortedResponseHeaders(): NameValue[] {
    this.#sortedResponseHeaders ??= sortedHeaders(this.#responseHeaders);
    return this.#sortedResponseHeaders;
  }

  responseHeaderValue(name: string): string | undefined {
    return headerValue(this.#responseHeaders, name);
  }

  /** In bytes, as transferred. -1 if the response has announced none. */
  announcedLength(): number {
    // A response to HEAD, or one with status 204 or 304, has no body even if it names a length, so
    // the answer is 0. A GET response with status 200 and "Content-Length: 512" gives 512.
    const hasBody = this.requestMethod !== 'HEAD' && ![204, 304].includes(this.statusCode);
    return hasBody ? numberOf(this.responseHeaderValue('Content-Length'), -1) : 0;
  }

  /** The text of the Last-Modified header. */
  responseLastModified(): string | undefined {
    return this.responseHeaderValue('Last-Modified');
  }

  responseHttpVersion(): string {
    // Here the version starts the line: "HTTP/1.1 404 Not here" gives "HTTP/1.1". If there is no
    // such line, the reported protocol is used.
    return firstLine(this.responseHeadersText).match(/^(HTTP\/\S+)/)?.[1] ?? this.protocol;
  }

  get serverTimings(): ServerTiming[] | null {
    // Null is a valid result, so undefined marks the state before parsing. With `??=`, headers
    // that give null would be parsed again at every read.
    if (this.#serverTimings === undefined) {
      this.#serverTimings = ServerTiming.parseHeaders(this.#responseHeaders);
    }
    return this.#serverTimings;
  }

  /** Whether local overrides changed the server's headers. */
  hasOverriddenHeaders(): boolean {
    // Names are put in lower case, so "X-A: 1" and "x-a: 1" count as equal. A changed value, or a
    // header more or less, makes the texts differ.
    const text = (headers: NameValue[]) => headers.map(({name, value}) => `${name.toLowerCase()}:${value}`).join('\n');
    // Without the original headers there is nothing to compare with, and the answer is false.
    return (
      this.originalResponseHeaders.length > 0 &&
      text(sortedHeaders(this.originalResponseHeaders)) !== text(this.sortedResponseHeaders)
    );
  }

  get overrideTypes(): string[] {
    return [...(this.hasOverriddenContent ? ['content'] : []), ...(this.hasOverriddenHeaders() ? ['headers'] : [])];
  }

  // ---- Information from the browser's network service

  addExtraRequestInfo(info: ExtraRequestInfo): void {
    // Stored before the setters below are called, because their events let listeners read the
    // cookies and the security state from it.
    this.#extraRequestInfo = info;
    this.setRequestHeaders(info.requestHeaders);
    this.setRequestHeadersText('');
    this.setConnectTimingFromExtraInfo(info.connectTiming);
    // Once true, the flag stays true. Refused response cookies can set it as well.
    this.#hasThirdPartyCookiePhaseoutIssue ||= info.blockedRequestCookies.some(isPhasedOut);
  }

  hasExtraRequestInfo(): boolean {
    return Boolean(this.#extraRequestInfo);
  }

  /**
   * Takes over the headers as the network service saw them, then the status, and finally reports
   * refused and exempted cookies to the manager and the cookie model. It may run more than once
   * for a request, and each run replaces the headers.
   */
  addExtraResponseInfo(info: ExtraResponseInfo): void {
    const {responseHeaders, responseHeadersText, statusCode, blockedResponseCookies, exemptedResponseCookies} = info;
    const earlier = this.#extraResponseInfo?.exemptedResponseCookies;
    // Has to be set before the headers, whose setter raises an event: a listener that reads the
    // response cookies then needs the partition key from this info.
    this.#extraResponseInfo = {...info, exemptedResponseCookies: exemptedResponseCookies ?? earlier};
    this.responseHeaders = responseHeaders;
    // Each header is copied, so that a later change to an object in the current list can't change
    // the original too. hasOverriddenHeaders compares the two lists.
    this.originalResponseHeaders = responseHeaders.map(header => ({...header}));
    if (responseHeadersText) {
      this.responseHeadersText = responseHeadersText;
      // A request text that was reported is kept. Otherwise one is composed from the headers that
      // are known by now.
      if (!this.#requestHeadersText) {
        this.setRequestHeadersText(this.#composeRequestHeadersText());
      }
      this.statusText = NetworkRequest.parseStatusTextFromResponseHeadersText(responseHeadersText);
    }
    this.statusCode = statusCode || this.statusCode;

    const manager = this.networkManager;
    // What follows concerns others than the request itself. Without a manager there is nobody to
    // tell, but the state above is complete.
    if (!manager) {
      return;
    }
    for (const {blockedReasons} of blockedResponseCookies) {
      // One message for each cookie refused for this reason, so a response can cause several.
      if (blockedReasons.includes('NameValuePairExceedsMaxSize')) {
        const message = i18nString(UIStrings.setcookieHeaderIsIgnoredIn, {PH1: this.#url});
        manager.dispatchEventToListeners('MessageGenerated', {message, requestId: this.#requestId, warning: true});
      }
    }
    const cookieModel = manager.target().model(CookieModel);
    if (!cookieModel) {
      return;
    }
    for (const {cookie} of exemptedResponseCookies ?? []) {
      cookieModel.removeBlockedCookie(cookie);
    }
    for (const blocked of blockedResponseCookies) {
      // A line that couldn't be parsed gives the cookie model nothing to mark. It still appears in
      // blockedResponseCookies().
      if (blocked.cookie) {
        const reasons = blocked.blockedReasons.map(reason => ({
          attribute: setCookieBlockedReasonToAttribute(reason),
          uiString: setCookieBlockedReasonToUiString(reason),
        }));
        cookieModel.addBlockedCookie(blocked.cookie, reasons, this.loaderId);
        this.#hasThirdPartyCookiePhaseoutIssue ||= isPhasedOut(blocked);
      }
    }
  }

  hasExtraResponseInfo(): boolean {
    return Boolean(this.#extraResponseInfo);
  }

  #composeRequestHeadersText(): string {
    const {path, queryParams} = this.parsedURL;
    const headers = this.#requestHeaders.map(({name, value}) => `${name}: ${value}\r\n`);
    return `${this.requestMethod} ${path}${queryParams && `?${queryParams}`} HTTP/1.1\r\n${headers.join('')}`;
  }

  // ---- Cookies

  /** Apps don't report which cookies were sent, but they do report the Cookie header. */
  includedRequestCookies(): IncludedCookieWithReason[] {
    const reported = this.#extraRequestInfo?.includedRequestCookies;
    // An empty list is treated like a missing one, so the Cookie header is tried in both cases.
    if (reported?.length) {
      return reported;
    }
    this.#cookiesOfHeader ??= parseCookieHeader(this.requestHeaderValue('Cookie')).map(cookie => ({cookie}));
    return this.#cookiesOfHeader;
  }

  blockedRequestCookies(): BlockedCookieWithReason[] {
    return this.#extraRequestInfo?.blockedRequestCookies ?? [];
  }

  hasRequestCookies(): boolean {
    return this.includedRequestCookies().length > 0 || this.blockedRequestCookies().length > 0;
  }

  allCookiesIncludingBlockedOnes(): Cookie[] {
    // The sent cookies come first, then the refused ones.
    return [...this.includedRequestCookies(), ...this.blockedRequestCookies()].map(({cookie}) => cookie);
  }

  /** From the Set-Cookie headers. */
  get responseCookies(): Cookie[] {
    this.#responseCookies ??= this.#parseResponseCookies();
    return this.#responseCookies;
  }

  #parseResponseCookies(): Cookie[] {
    const cookies = CookieParser.parseSetCookie(this.responseHeaderValue('Set-Cookie'), this.domain) ?? [];
    const {cookiePartitionKey, cookiePartitionKeyOpaque} = this.#extraResponseInfo ?? {};
    for (const cookie of cookies) {
      // A key that is known goes only to cookies that are marked as partitioned. An opaque one has
      // no site to store, and the mark is set on each cookie of the response.
      if (cookiePartitionKey) {
        if (cookie.partitioned()) {
          cookie.setPartitionKey(cookiePartitionKey.topLevelSite, cookiePartitionKey.hasCrossSiteAncestor);
        }
      } else if (cookiePartitionKeyOpaque) {
        cookie.setPartitionKeyOpaque();
      }
    }
    return cookies;
  }

  nonBlockedResponseCookies(): Cookie[] {
    // A new array that the filter may shorten without touching the reported list. With the cookies
    // a=1, a=1, b=2 and the refused line a=1, the first cookie uses up the entry, so the second
    // a=1 and b=2 remain.
    const blockedLines = this.blockedResponseCookies().map(({cookieLine}) => cookieLine);
    return this.responseCookies.filter(cookie => {
      const index = blockedLines.indexOf(cookie.getCookieLine() ?? '');
      if (index !== -1) {
        blockedLines.splice(index, 1); // Of two equal lines, only one may be blocked.
      }
      return index === -1;
    });
  }

  blockedResponseCookies(): BlockedSetCookieWithReason[] {
    return this.#extraResponseInfo?.blockedResponseCookies ?? [];
  }

  exemptedResponseCookies(): ExemptedSetCookieWithReason[] {
    return this.#extraResponseInfo?.exemptedResponseCookies ?? [];
  }

  siteHasCookieInOtherPartition(): boolean {
    return this.#extraRequestInfo?.siteHasCookieInOtherPartition ?? false;
  }

  hasThirdPartyCookiePhaseoutIssue(): boolean {
    return this.#hasThirdPartyCookiePhaseoutIssue;
  }

  // ---- Frames and events

  frames(): WebSocketFrame[] {
    return this.#frames;
  }

  addFrame(frame: WebSocketFrame): void {
    this.#frames.push(frame);
    this.dispatchEventToListeners('WebsocketFrameAdded', frame);
  }

  /**
   * The backend's time is first converted by fromBackend and then turned into a wall time, as a
   * frame counts from the epoch. If the issue time 10 belongs to the wall time 1000, a frame at 12
   * gets 1002.
   */
  addProtocolFrame(response: Protocol.Network.WebSocketFrame, time: number, sent: boolean): void {
    const {payloadData: text, opcode: opCode, mask} = response;
    this.addFrame({
      type: sent ? 'send' : 'receive',
      time: this.pseudoWallTime(this.fromBackend(time)),
      text,
      opCode,
      mask,
    });
  }

  /**
   * Errors go into the same list as the frames, so a view shows them at the place where they
   * occurred.
   */
  addProtocolFrameError(errorMessage: string, time: number): void {
    this.addFrame({
      type: 'error',
      time: this.pseudoWallTime(this.fromBackend(time)),
      text: errorMessage,
      opCode: -1,
      mask: false,
    });
  }

  eventSourceMessages(): EventSourceMessage[] {
    return this.#eventSource?.eventSourceMessages ?? [];
  }

  addEventSourceMessage(time: number, eventName: string, eventId: string, data: string): void {
    // The collector is created once. Whichever of this method and
    // collectEventSourceMessagesFromBody runs first decides how it is set up, and the other then
    // uses it as it is.
    this.#eventSource ??= new EventSourceMessageCollector(this, false);
    this.#eventSource.onProtocolEventSourceMessageReceived(
      eventName,
      data,
      eventId,
      this.pseudoWallTime(this.fromBackend(time)),
    );
  }

  /** For backends that report the body of an event stream but not its events. */
  collectEventSourceMessagesFromBody(): void {
    this.#eventSource ??= new EventSourceMessageCollector(this, true);
  }

  // ---- Content

  contentURL(): UrlString {
    return this.#url;
  }

  contentType(): ResourceType {
    return this.resourceType();
  }

  /** Supplies the body if no backend has it. */
  setContentDataProvider(provider: () => Promise<ContentDataOrError>): void {
    this.#contentDataProvider = provider;
  }

  /** Waits until the request has finished. A body that is still in memory isn't requested again. */
  async requestContentData(): Promise<ContentDataOrError> {
    // A provider takes precedence over the backend and is asked anew at each call. Nothing is
    // cached for it here.
    if (this.#contentDataProvider) {
      return this.#contentDataProvider();
    }
    // Such a backend can't be asked twice, so the promise itself is kept, with a strong reference.
    // Calls that overlap get the same body, and an error is kept too.
    if (Backend.tellsBodyOnce(this)) {
      this.#onlyBody ??= this.#loadContentData();
      return this.#onlyBody;
    }
    const held = this.#body?.deref();
    if (held) {
      return held;
    }
    const content = await this.#loadContentData();
    // Errors and empty bodies aren't held, so the next call asks the backend again and may get
    // more.
    if (!ContentData.isError(content) && !content.isEmpty) {
      this.#body = new WeakRef(content);
    }
    return content;
  }

  /** What was streamed stands in for a body that the backend no longer has. */
  async #loadContentData(): Promise<ContentDataOrError> {
    const content = await Backend.requestContentData(this);
    // Only after the end: before it, the stream may hold just the beginning of the body. An empty
    // stream is no better than the error, which is then returned.
    const streamed = ContentData.isError(content) && this.#finished ? this.#stream?.content() : undefined;
    return streamed?.isEmpty === false ? streamed : content;
  }

  async requestContent(): Promise<DeferredContent> {
    return ContentData.asDeferredContent(await this.requestContentData());
  }

  /** The body as it arrives. Backends that can't stream deliver it as a whole at the end. */
  async requestStreamingContent(): Promise<StreamingContentDataOrError> {
    // A stream is started once and shared by later callers. For a request that has ended or has a
    // provider, the whole content is fetched below instead.
    if (!this.#streamingContent && this.isRunning && !this.#contentDataProvider) {
      this.#streamingContent = this.#startStream();
    }
    const stream = await this.#streamingContent;
    // If streaming failed, the stored result is an error. The call then goes on with the whole
    // body, which may still be available at the end.
    if (stream && stream instanceof StreamingContentData) {
      return stream;
    }
    const content = await this.requestContentData();
    return ContentData.isError(content) ? content : StreamingContentData.from(content);
  }

  async #startStream(): Promise<StreamingContentDataOrError> {
    // Has to be set before the wait, or chunks that arrive during it would be lost.
    this.#earlyChunks = [];
    const received = await Backend.streamResponseBody(this);
    // From here until #stream is set there is no further wait, so no chunk can come in between the
    // two.
    const chunks = this.#earlyChunks;
    this.#earlyChunks = undefined;
    if (ContentData.isError(received)) {
      return received;
    }
    // The stream began with only a part of what was received, and later chunks can't fill that
    // gap. The whole body replaces it at the end.
    if (this.isContentCut) {
      void this.once('FinishedLoading').then(() => this.#completeStream());
    }
    this.#stream = StreamingContentData.from(received);
    // The parked chunks arrived after the request to stream was sent, so they are added behind the
    // body that the backend returned, in their order.
    for (const chunk of chunks) {
      this.#stream.addChunk(chunk);
    }
    return this.#stream;
  }

  /** Once the request has finished, the whole body can be read, unless the page has canceled it. */
  async #completeStream(): Promise<void> {
    // Cleared so that later callers get the whole body. As the request has ended, no new stream is
    // started for them.
    this.#streamingContent = undefined;
    const content = await this.requestContentData();
    // Read after the wait, because requesting the content may change the flag. If the body is
    // still cut or can't be read, the stream keeps what it has.
    if (!this.isContentCut && !ContentData.isError(content)) {
      this.#stream?.complete(content);
    }
  }

  /**
   * With a provider the text is searched here. Otherwise the search is left to the backend
   * functions, and this method doesn't load the body itself.
   */
  async searchInContent(query: string, caseSensitive: boolean, isRegex: boolean): Promise<SearchMatch[]> {
    return this.#contentDataProvider
      ? performSearchInContentData(await this.#contentDataProvider(), query, caseSensitive, isRegex)
      : Backend.searchInRequest(this, query, caseSensitive, isRegex);
  }

  async populateImageSource(image: HTMLImageElement): Promise<void> {
    const content = await this.requestContentData();
    if (!ContentData.isError(content)) {
      // If the content can't be written as a data URL, the image loads from the request's own URL.
      // After an error the image is left as it was.
      image.src = content.asDataUrl() ?? this.#url;
    }
  }

  // ---- Data that views attach to the request

  setAssociatedData(key: string, data: unknown): void {
    this.#associatedData ??= new Map();
    this.#associatedData.set(key, data);
  }

  getAssociatedData<T = unknown>(key: string): T | null {
    // Null also stands for a stored null or undefined. T is the caller's claim and isn't checked
    // at run time.
    return (this.#associatedData?.get(key) as T) ?? null;
  }

  deleteAssociatedData(key: string): void {
    this.#associatedData?.delete(key);
  }
}

/**
 * Takes plain strings, so that it fits the reasons of request cookies as well as those of
 * Set-Cookie lines, which have different types.
 */
function isPhasedOut({blockedReasons}: {blockedReasons: readonly string[]}): boolean {
  return blockedReasons.includes('ThirdPartyPhaseout');
}
