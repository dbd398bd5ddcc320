/*
 * Loads a resource into a stream or a string and reports the outcome with a readable message. A
 * request first passes the check for remote files, then its stream is bound to an id, and the
 * content arrives under that id from the host or, for data URLs, from a `fetch` in the page. Both
 * ways end in the same closure, which builds the message, calls back and releases the id. A
 * refused request calls back before any stream is bound, so it has nothing to release.
 */
import {type OutputStream, StringOutputStream} from '#core/common/collections/StringOutputStream.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {InspectorFrontendHostInstance} from './InspectorFrontendHost.ts';
import type {LoadNetworkResourceResult} from './InspectorFrontendHostAPI.ts';
import {bindStream, releaseStream, streamWrite} from './Streams.ts';

const UIStrings = {
  cacheError: 'Cache error',
  certificateError: 'Certificate error',
  certificateManagerError: 'Certificate manager error',
  connectionError: 'Connection error',
  decodingDataUrlFailed: 'Decoding Data URL failed',
  dnsResolverError: 'DNS resolver error',
  ftpError: 'FTP error',
  httpError: 'HTTP error',
  httpErrorStatusCodeSS: 'HTTP error: status code {PH1}, {PH2}',
  invalidUrl: 'Invalid URL',
  signedExchangeError: 'Signed Exchange error',
  systemError: 'System error',
  unknownError: 'Unknown error',
} as const;
const str_ = i18n.registerUIStrings('core/host/ResourceLoader', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface LoadErrorDescription {
  statusCode: number;
  netError?: number;
  netErrorName?: string;
  urlValid?: boolean;
  /** Empty exactly when the load succeeded. */
  message: string;
}

export type Headers = Record<string, string>;

/** Loads the URL's text. The callback is called exactly once, with the result or the failure. */
export function load(
  url: string,
  headers: Headers | null,
  callback: (success: boolean, headers: Headers, content: string, error: LoadErrorDescription) => void,
  allowRemoteFilePaths?: boolean,
): void {
  // Collects the chunks, so that the callback can read the whole text once the load has ended. On
  // failure it gets whatever was written until then.
  const stream = new StringOutputStream();
  loadAsStream(
    url,
    headers,
    stream,
    (success, responseHeaders, error) => callback(success, responseHeaders, stream.data(), error),
    allowRemoteFilePaths,
  );
}

export function loadAsStream(
  url: string,
  headers: Headers | null,
  stream: OutputStream,
  callback?: (success: boolean, headers: Headers, error: LoadErrorDescription) => void,
  allowRemoteFilePaths = false,
): void {
  // `URL.parse` gives null for a malformed address instead of throwing. Such an address passes
  // both protocol checks below and is left to the host to judge.
  const parsedURL = URL.parse(url);
  if (!allowRemoteFilePaths && parsedURL?.protocol === 'file:' && parsedURL.host) {
    callback?.(
      false,
      {},
      {
        statusCode: 400,
        netError: -20,
        netErrorName: 'net::BLOCKED_BY_CLIENT',
        message: 'Loading from a remote file path is prohibited for security reasons.',
      },
    );
    return;
  }
  const streamId = bindStream(stream);
  const finish = (response: LoadNetworkResourceResult): void => {
    // `messageOverride` is not handed on as a field; it reaches the caller only as the message.
    const {statusCode, netError, netErrorName, urlValid} = response;
    const success = statusCode >= 200 && statusCode < 300;
    const message = messageOf(response, success);
    console.assert(success === !message, 'A load has an error message exactly when it failed');
    // The callback runs before the release, and the `finally` frees the id even when the callback
    // throws. Otherwise the map of bound streams would keep the stream for good.
    try {
      callback?.(success, response.headers ?? {}, {statusCode, netError, netErrorName, urlValid, message});
    } finally {
      releaseStream(streamId);
    }
  };
  if (parsedURL?.protocol === 'data:') {
    // `loadDataURL` turns its failures into a result, so `finish` also runs for an address that
    // can't be decoded.
    void loadDataURL(url, streamId).then(finish);
    return;
  }
  // Builds one `name: value` line per header, joined by CRLF with none at the end. Null headers
  // give an empty text.
  const headerText = Object.entries(headers ?? {})
    .map(([name, value]) => `${name}: ${value}`)
    .join('\r\n');
  InspectorFrontendHostInstance.loadNetworkResource(url, headerText, streamId, finish);
}

async function loadDataURL(url: string, streamId: number): Promise<LoadNetworkResourceResult> {
  try {
    const response = await fetch(url, {credentials: 'omit'});
    // The write is awaited so that the text is in the stream before `finish` lets the callback
    // read it.
    await streamWrite(streamId, await response.text());
    return {statusCode: 200};
  } catch {
    return {statusCode: 404, messageOverride: i18nString(UIStrings.decodingDataUrlFailed)};
  }
}

function messageOf(response: LoadNetworkResourceResult, success: boolean): string {
  const {messageOverride, netError, statusCode, netErrorName, urlValid} = response;
  // An override wins over everything else, even over the texts for network errors. Only
  // `loadDataURL` sets one in this module.
  if (messageOverride !== undefined) {
    return messageOverride;
  }
  if (success) {
    return '';
  }
  if (netError === undefined) {
    return i18nString(urlValid === false ? UIStrings.invalidUrl : UIStrings.unknownError);
  }
  return netErrorToMessage(netError, statusCode, netErrorName) ?? '';
}

/** Describes a browser's network error; empty when there was none. */
export function netErrorToMessage(netError?: number, httpStatusCode?: number, netErrorName?: string): string | null {
  if (!netError || !netErrorName) {
    return null;
  }
  // Codes from -399 to -300 also name the HTTP status, so -310 with status 404 and the name X
  // reads "HTTP error: status code 404, X".
  if (netError > -400 && netError <= -300) {
    return i18nString(UIStrings.httpErrorStatusCodeSS, {PH1: String(httpStatusCode), PH2: netErrorName});
  }
  return `${i18nString(categoryOf(netError))}: ${netErrorName}`;
}

/** Browsers number their network errors in ranges of a hundred for each category. */
function categoryOf(netError: number): string {
  // Takes in -99 to -1 and also positive codes, for which the index below would be negative.
  if (netError > -100) {
    return UIStrings.systemError;
  }
  // The position decides the category, so the order must stay. -105 gives floor(1.05) - 1 = 0, a
  // connection error, and -899 gives 7, the last entry. `httpError` is answered before this lookup
  // but must keep its place, or the entries after it would move up by one.
  const categories = [
    UIStrings.connectionError,
    UIStrings.certificateError,
    UIStrings.httpError,
    UIStrings.cacheError,
    UIStrings.signedExchangeError,
    UIStrings.ftpError,
    UIStrings.certificateManagerError,
    UIStrings.dnsResolverError,
  ];
  return categories[Math.floor(-netError / 100) - 1] ?? UIStrings.unknownError;
}
