import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {base64ToSize} from '#core/platform/StringUtilities.ts';
import type {NetworkApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {SearchMatch} from '#models/text_utils/ContentProvider.ts';
import {
  isSearchUnreliable,
  performSearchInContentData,
  performSearchInSearchMatches,
} from '#models/text_utils/TextUtils.ts';
import type {NetworkManager} from './NetworkManager.ts';
import type {NetworkRequest} from './NetworkRequest.ts';
import {readAsUtf8} from './readAsUtf8.ts';
import {textOf} from './reportedValues.ts';

const UIStrings = {
  noContentForWebSocket: 'Content for WebSockets is currently not supported',
  noContentForRedirect: 'No content available because this request was redirected',
  noContentForPreflight: 'No content available for preflight request',
  noContentReported: 'The content was not reported',
  senderHasGone: 'The page left before the response had arrived',
  /** @example {br} encoding */
  cannotUnpack: 'The content can’t be unpacked. Its encoding: {encoding}',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/network/requestBackend', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

// Requests to the backend that reported a network request. `NetworkManager` offers them as static operations.

/** Whether the backend can search. The first search finds this out, and searches that start meanwhile wait for it. */
const canSearch = new WeakMap<NetworkManager, Promise<boolean>>();

export function forRequest(request: NetworkRequest): NetworkManager | null {
  return request.networkManager;
}

const NOT_IN_FLIGHT = 'Streaming the response body is only available for in-flight requests.';

/** In bytes. Longer bodies take noticeable time to arrive. */
const LONG_BODY = 2_000_000;

/**
 * In bytes. By default, browsers keep nothing of a body that takes more than 20 MB, and Node cuts it off after 5 MB without
 * a word. Browsers count two bytes for each character if one of them isn't Latin.
 */
export const MAX_BODY = 50_000_000;
/** In bytes. The piece that would exceed the limit is left out as a whole. */
const NODE_PIECE = 0x10000;

interface Source {
  manager: NetworkManager;
  requestId: string;
}

function sourceOf(request: NetworkRequest): Source | {error: string} {
  const manager = request.networkManager;
  const requestId = request.backendRequestId();
  if (!manager) {
    return {error: 'No network manager for request'};
  }
  return requestId ? {manager, requestId} : {error: 'No backend request id for request'};
}

function agentOf({manager}: Source) {
  return manager.target().networkAgent();
}

/** The bodies that the browser keeps of a frame or worker outlive it. The page that it was part of still has them. */
async function askForBody<T extends Protocol.ProtocolResponseWithError>(
  {manager}: Source,
  ask: (agent: NetworkApi) => Promise<T>,
): Promise<T> {
  let target = manager.target();
  const first = await ask(target.networkAgent());
  let response = first;
  while (response.getError() && target.isDisposed()) {
    const parent = target.parentTarget();
    if (!parent) {
      return first;
    }
    target = parent;
    response = await ask(target.networkAgent());
  }
  return response;
}

/** Node tells each body once, as it was transferred, and then forgets what the request sent, too. */
export function tellsBodyOnce(request: NetworkRequest): boolean {
  return request.networkManager?.target().type() === 'node';
}

export function canReplayRequest(request: NetworkRequest): boolean {
  return !('error' in sourceOf(request)) && !request.isRedirect() && request.resourceType() === resourceTypes.XHR;
}

export function replayRequest(request: NetworkRequest): void {
  const source = sourceOf(request);
  if (!('error' in source) && !request.isRedirect()) {
    void agentOf(source).invoke_replayXHR({requestId: source.requestId});
  }
}

/** The body. Waits until the request has finished, however long that takes. */
export async function requestContentData(request: NetworkRequest): Promise<ContentDataOrError> {
  if (request.resourceType() === resourceTypes.WebSocket) {
    return {error: i18nString(UIStrings.noContentForWebSocket)};
  }
  if (request.isRunning) {
    await request.once('FinishedLoading');
  }
  if (request.isRedirect()) {
    return {error: i18nString(UIStrings.noContentForRedirect)};
  }
  if (request.isPreflightRequest()) {
    return {error: i18nString(UIStrings.noContentForPreflight)};
  }
  const source = sourceOf(request);
  if ('error' in source) {
    return source;
  }
  const onlyBody = tellsBodyOnce(request) ? await takeOnlyBody(source, request) : null;
  if (onlyBody) {
    return onlyBody;
  }
  if (request.resourceSize > LONG_BODY) {
    const {loadLongBody} = await import('./loadLongBody.ts');
    const body = await loadLongBody(source.manager.target(), source.requestId);
    if (body?.text) {
      request.isContentCut = body.isCut;
      return new ContentData(body.text, body.isBase64, request.mimeType, request.charset());
    }
  }
  const {requestId} = source;
  const response = await askForBody(source, agent => agent.invoke_getResponseBody({requestId}));
  const error = response.getError();
  if (request.senderHasGone && (error || !response.body)) {
    return {error: i18nString(UIStrings.senderHasGone)};
  }
  if (error && isUnreadAndEmpty(request)) {
    return new ContentData('', false, request.mimeType, request.charset());
  }
  if (error) {
    return {error: tellsBodyOnce(request) ? i18nString(UIStrings.noContentReported) : error};
  }
  // The workbench's server says so about apps. It can't tell whether the response was empty, but the size does.
  const {unreported, truncated} = response as {unreported?: boolean; truncated?: boolean};
  request.isContentCut = Boolean(truncated);
  const hasBody = request.requestMethod !== 'HEAD' && (request.resourceSize || (request.failed && request.statusCode));
  if (unreported && hasBody) {
    return {error: i18nString(UIStrings.noContentReported)};
  }
  const body = textOf(response.body);
  // With a character for each byte, the backend has not read it as UTF-8.
  const isMisread = !response.base64Encoded && isReadByScript(request) && body.length === request.resourceSize;
  const text = isMisread ? readAsUtf8(body) : body;
  return new ContentData(text, response.base64Encoded, request.mimeType, request.charset());
}

/** Browsers keep nothing of an empty response that the page doesn't read, and report it as canceled. */
function isUnreadAndEmpty(request: NetworkRequest): boolean {
  return request.canceled && request.statusCode > 0 && !request.resourceSize && request.announcedLength() === 0;
}

/** Null if the backend isn't Node after all, but an app that reports to the workbench. */
async function takeOnlyBody(source: Source, request: NetworkRequest): Promise<ContentDataOrError | null> {
  await request.requestFormData();
  // `getResponseBody` would damage packed texts.
  const response = await agentOf(source).invoke_streamResourceContent({requestId: source.requestId});
  if (response.getError()) {
    return null;
  }
  const received = response.bufferedData;
  if (!received && (request.resourceSize || !request.isSizeKnown)) {
    return {error: i18nString(UIStrings.noContentReported)};
  }
  const encoding = received ? (request.responseHeaderValue('Content-Encoding') ?? '') : '';
  const body = encoding ? await (await import('./unpack.ts')).unpack(received, encoding) : received;
  setReceivedSize(request, received, body ?? received);
  request.isContentCut = request.transferSize > MAX_BODY - NODE_PIECE;
  source.manager.dispatchEventToListeners('RequestUpdated', request);
  return body === null
    ? {error: i18nString(UIStrings.cannotUnpack, {encoding})}
    : new ContentData(body, true, request.mimeType, request.charset());
}

/** Node reports no sizes until somebody asks for the data. */
function setReceivedSize(request: NetworkRequest, received: string, body: string): void {
  request.setTransferSize(base64ToSize(received));
  request.resourceSize = base64ToSize(body);
}

/** Without a charset, scripts read a body as UTF-8, but browsers report some types of text in windows-1252. */
function isReadByScript(request: NetworkRequest): boolean {
  return !request.charset() && request.resourceType().category() === resourceTypes.XHR.category();
}

/**
 * The part of the body that has arrived so far. The rest is delivered to the request in chunks. A browser that keeps bodies
 * beyond their page doesn't tell that part before the end; then the content counts as cut.
 */
export async function streamResponseBody(request: NetworkRequest): Promise<ContentDataOrError> {
  if (request.finished) {
    return {error: NOT_IN_FLIGHT};
  }
  const source = sourceOf(request);
  if ('error' in source) {
    return source;
  }
  if (tellsBodyOnce(request)) {
    await request.waitForResponseReceived();
    await request.requestFormData();
    if (!request.isRunning || request.responseHeaderValue('Content-Encoding')) {
      return {error: NOT_IN_FLIGHT}; // It can only be unpacked as a whole.
    }
  }
  const response = await agentOf(source).invoke_streamResourceContent({requestId: source.requestId});
  const error = response.getError();
  if (error) {
    return {error};
  }
  if (tellsBodyOnce(request)) {
    setReceivedSize(request, response.bufferedData, response.bufferedData);
  }
  const isCut = !response.bufferedData && request.resourceSize > 0;
  if (isCut && request.finished) {
    return {error: NOT_IN_FLIGHT}; // By now, the whole body can be read.
  }
  request.isContentCut = isCut;
  await request.waitForResponseReceived();
  if (request.senderHasGone) {
    return {error: i18nString(UIStrings.senderHasGone)};
  }
  return new ContentData(response.bufferedData, true, request.mimeType, request.charset());
}

export async function requestPostData(request: NetworkRequest): Promise<string | null> {
  return (await requestPostContent(request))?.text ?? null;
}

export async function requestPostContent(request: NetworkRequest): Promise<ContentData | null> {
  const source = sourceOf(request);
  if ('error' in source) {
    console.error(source.error);
    return null;
  }
  const response = await agentOf(source).invoke_getRequestPostData({requestId: source.requestId});
  // An upload with a binary file comes as Base64, but its fields are texts.
  return response.getError() ? null : new ContentData(response.postData, response.base64Encoded, 'text/plain');
}

/** The matches in the body. Where the backend can't search well, the body is loaded and searched here. */
export async function searchInRequest(
  request: NetworkRequest,
  query: string,
  caseSensitive: boolean,
  isRegex: boolean,
): Promise<SearchMatch[]> {
  const source = sourceOf(request);
  if ('error' in source || request.isRedirect()) {
    return [];
  }
  const {manager, requestId} = source;
  const search = () =>
    askForBody(source, agent => agent.invoke_searchInResponseBody({requestId, query, caseSensitive, isRegex}));
  const firstSearch = canSearch.has(manager) ? null : search();
  if (firstSearch) {
    canSearch.set(
      manager,
      firstSearch.then(response => !response.getError()?.startsWith('Method not found')),
    );
  }
  if (await canSearch.get(manager)) {
    const response = await (firstSearch ?? search());
    const {result = []} = response;
    const isMisread =
      isReadByScript(request) && /[^\x00-\x7f]/.test(query + result.map(({lineContent}) => lineContent));
    // The page may have gone, but the log may have kept its bodies.
    if (!response.getError() && !isMisread && !isSearchUnreliable(query, result)) {
      return performSearchInSearchMatches(result, query, caseSensitive, isRegex);
    }
  }
  return !request.isRunning
    ? performSearchInContentData(await request.requestContentData(), query, caseSensitive, isRegex)
    : [];
}
