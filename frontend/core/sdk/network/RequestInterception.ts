import {encode} from '#core/common/resources/Base64.ts';
import {parseContentType} from '#core/platform/MimeType.ts';
import type {FetchApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import {isSetCookie} from './headers.ts';
import {MultitargetNetworkManager} from './MultitargetNetworkManager.ts';
import type {NameValue, NetworkRequest} from './NetworkRequest.ts';

/** What servers at these addresses may ask of others without permission, by the permissions' names. */
const NETWORKS_WITHIN_REACH: Partial<Record<Protocol.Network.IPAddressSpace, string[]>> = {
  Loopback: ['loopback-network', 'local-network'],
  Local: ['local-network'],
};

/** A request that a target has paused. It waits until it is continued, failed or fulfilled here. */
export class InterceptedRequest {
  readonly #fetchAgent: FetchApi;
  #hasResponded = false;
  readonly request: Protocol.Network.Request;
  readonly resourceType: Protocol.Network.ResourceType;
  /** Set only if the response was paused rather than the request. */
  readonly responseStatusCode?: number;
  readonly responseHeaders?: Protocol.Fetch.HeaderEntry[];
  /** Identifies the pause. Requests in the network log have different ids. */
  readonly requestId: Protocol.Fetch.RequestId;
  readonly networkRequest: NetworkRequest | null;

  constructor(
    fetchAgent: FetchApi,
    request: Protocol.Network.Request,
    resourceType: Protocol.Network.ResourceType,
    requestId: Protocol.Fetch.RequestId,
    networkRequest: NetworkRequest | null,
    responseStatusCode?: number,
    responseHeaders?: Protocol.Fetch.HeaderEntry[],
  ) {
    this.#fetchAgent = fetchAgent;
    this.request = request;
    this.resourceType = resourceType;
    this.requestId = requestId;
    this.networkRequest = networkRequest;
    this.responseStatusCode = responseStatusCode;
    this.responseHeaders = responseHeaders;
  }

  hasResponded(): boolean {
    return this.#hasResponded;
  }

  /** `encoded` means that the content is already a Base64 text. */
  async continueRequestWithContent(
    content: Blob,
    encoded: boolean,
    responseHeaders: Protocol.Fetch.HeaderEntry[],
    isBodyOverridden: boolean,
  ): Promise<void> {
    this.#hasResponded = true;
    const body = encoded ? await content.text() : await encodeOrReport(content);
    const responseCode = isBodyOverridden ? 200 : this.responseStatusCode || 200;
    this.#noteOverride(responseHeaders, isBodyOverridden);
    await this.#keepLocalAccess();
    void this.#fetchAgent.invoke_fulfillRequest({requestId: this.requestId, responseCode, body, responseHeaders});
    MultitargetNetworkManager.instance().dispatchEventToListeners('RequestFulfilled', this.request.url);
  }

  /**
   * Browsers don't know where a fulfilled page or worker comes from, so they would keep it from servers that a local one
   * reaches. The permission ends with the session that gave it, and an iframe's ends before that of the page.
   */
  async #keepLocalAccess(): Promise<void> {
    const permissions = NETWORKS_WITHIN_REACH[this.networkRequest?.remoteAddressSpace() ?? 'Unknown'];
    const target = this.networkRequest?.networkManager?.target().outermostTarget();
    if (!permissions || !target || !['Document', 'Other'].includes(this.resourceType)) {
      return;
    }
    // Without the id, the permission would be for the browser's default profile.
    const {targetInfo} = await target.targetAgent().invoke_getTargetInfo({});
    const {origin} = new URL(this.request.url);
    for (const name of permissions) {
      void target.browserAgent().invoke_setPermission({
        permission: {name},
        setting: 'granted',
        origin,
        browserContextId: targetInfo?.browserContextId,
      });
    }
  }

  /**
   * Leaves the body to the target, which passes it on while it arrives. Returns false if the target can't do that, in
   * which case the request still waits.
   */
  async continueResponseWithHeaders(responseHeaders: Protocol.Fetch.HeaderEntry[]): Promise<boolean> {
    this.#noteOverride(responseHeaders, false);
    const {requestId, responseStatusCode: responseCode = 200} = this;
    const answer = await this.#fetchAgent.invoke_continueResponse({requestId, responseCode, responseHeaders});
    if (answer.getError()) {
      return false;
    }
    this.#hasResponded = true;
    MultitargetNetworkManager.instance().dispatchEventToListeners('RequestFulfilled', this.request.url);
    return true;
  }

  #noteOverride(responseHeaders: Protocol.Fetch.HeaderEntry[], isBodyOverridden: boolean): void {
    if (this.networkRequest) {
      const existing = this.networkRequest.originalResponseHeaders.filter(isSetCookie);
      const override = responseHeaders.filter(isSetCookie);
      this.networkRequest.setCookieHeaders = override.length
        ? InterceptedRequest.mergeSetCookieHeaders(existing, override)
        : existing;
      this.networkRequest.hasOverriddenContent = isBodyOverridden;
    }
  }

  continueRequestWithoutChange(): void {
    this.#respondOnce();
    void this.#fetchAgent.invoke_continueRequest({requestId: this.requestId});
  }

  continueRequestWithError(errorReason: Protocol.Network.ErrorReason): void {
    this.#respondOnce();
    void this.#fetchAgent.invoke_failRequest({requestId: this.requestId, errorReason});
  }

  #respondOnce(): void {
    console.assert(!this.#hasResponded, 'The intercepted request was answered twice');
    this.#hasResponded = true;
  }

  /** Browsers may crash when they are asked for the body of a request that failed or was aborted. */
  async responseBody(): Promise<ContentDataOrError> {
    if (this.responseStatusCode === undefined) {
      return {error: 'There is no response'};
    }
    const response = await this.#fetchAgent.invoke_getResponseBody({requestId: this.requestId});
    const error = response.getError();
    if (error) {
      return {error};
    }
    const {mimeType, charset} = this.getMimeTypeAndCharset();
    return new ContentData(
      response.body,
      response.base64Encoded,
      mimeType ?? 'application/octet-stream',
      charset ?? undefined,
    );
  }

  isRedirect(): boolean {
    const {responseStatusCode = 0} = this;
    return responseStatusCode >= 300 && responseStatusCode < 400;
  }

  getMimeTypeAndCharset(): {mimeType: string | null; charset: string | null} {
    const header = this.responseHeaders?.find(({name}) => name.toLowerCase() === 'content-type');
    return header
      ? parseContentType(header.value)
      : {mimeType: this.networkRequest?.mimeType || null, charset: this.networkRequest?.charset() || null};
  }

  /** Overriding cookies replace those with the same names. New ones are appended. */
  static mergeSetCookieHeaders(existing: readonly NameValue[], override: readonly NameValue[]): NameValue[] {
    const merged = new Map([...groupByCookie(existing), ...groupByCookie(override)]);
    return [...merged.values()].flat().map(value => ({name: 'set-cookie', value}));
  }
}

function groupByCookie(headers: readonly NameValue[]): Map<string, string[]> {
  const groups = new Map<string, string[]>();
  for (const {value} of headers) {
    const cookie = value.match(/^[\w!#$%&'*+.^`|~-]+=/)?.[0] ?? value;
    groups.set(cookie, [...(groups.get(cookie) ?? []), value]);
  }
  return groups;
}

async function encodeOrReport(content: Blob): Promise<string> {
  try {
    return await encode(content);
  } catch (error) {
    console.error(error);
    return '';
  }
}
