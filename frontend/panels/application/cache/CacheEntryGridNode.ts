/*
 * Makes a table row out of one entry of a cache and, on demand, a preview of the stored response.
 * The constructor derives the sortable values from the entry, and createCell formats them for
 * display, so that lengths and times sort as numbers. For the preview, the entry is dressed up as
 * a finished network request, which lets views made for network traffic show it. The body is
 * fetched from the cache only when the content of that request is asked for.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {parseContentType} from '#core/platform/MimeType.ts';
import {trimURL} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {ServiceWorkerCache} from '#core/sdk/storage/ServiceWorkerCache.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {localTime} from '#panels/application/components/templates.ts';
import {DataGridImpl} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import {CacheEntryRequestView} from './CacheEntryRequestView.ts';

const UIStrings = {
  varyHeaderWarning:
    'This entry matches only requests with the same values of these headers, unless `ignoreVary` is set.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/cache/CacheEntryGridNode', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Maps protocol names to the values that scripts see in `Response.type`. Types that are not listed
 * are shown as they come.
 */
const RESPONSE_TYPES: Partial<Record<string, string>> = {opaqueResponse: 'opaque', opaqueRedirect: 'opaqueredirect'};

/** A row for one cache entry. The columns sort by its `data`. */
export class CacheEntryGridNode extends SortableDataGridNode {
  readonly url: string;
  readonly #cache: ServiceWorkerCache;
  readonly #entry: Protocol.CacheStorage.DataEntry;
  #preview?: CacheEntryRequestView;

  constructor(number: number, cache: ServiceWorkerCache, entry: Protocol.CacheStorage.DataEntry) {
    const url = ParsedURL.fromString(entry.requestURL);
    // A missing header gives an empty string and so NaN, which is stored below as undefined. That
    // keeps an unknown length distinct from a length of 0.
    const length = Number.parseInt(headerOf(entry, 'content-length'), 10);
    super({
      number,
      name: url ? trimURL(entry.requestURL, url.domain()) : entry.requestURL,
      'response-type': RESPONSE_TYPES[entry.responseType] ?? entry.responseType,
      'content-type': parseContentType(headerOf(entry, 'content-type')).mimeType ?? '',
      'content-length': Number.isNaN(length) ? undefined : length,
      'response-time': entry.responseTime,
      'vary-header': headerOf(entry, 'vary'),
    });
    this.url = entry.requestURL;
    this.#cache = cache;
    this.#entry = entry;
  }

  override createCell(columnId: string): HTMLElement {
    const value = this.data[columnId];
    // A length of 1234567 becomes "1,234,567", and an unknown one an empty cell.
    const text =
      columnId === 'content-length'
        ? ((value as number | undefined)?.toLocaleString('en-US') ?? '')
        : columnId === 'response-time'
          ? localTime(Number(value))
          : String(value);
    const cell = this.createTD(columnId);
    DataGridImpl.setElementText(cell, text, true, this);
    cell.title = columnId === 'vary-header' && value ? i18nString(UIStrings.varyHeaderWarning) : this.url;
    return cell;
  }

  preview(): CacheEntryRequestView {
    // Kept as long as the row, so that selecting it again gives the same view.
    // ServiceWorkerCacheView compares views by identity to see whether it has to swap them.
    this.#preview ??= new CacheEntryRequestView(this.#createRequest());
    return this.#preview;
  }

  #createRequest(): NetworkRequest {
    const entry = this.#entry;
    // This needs || and not ??, because a missing type is stored as an empty string.
    const mimeType = String(this.data['content-type']) || 'text/plain';
    const charset = parseContentType(headerOf(entry, 'content-type')).charset ?? undefined;
    const request = NetworkRequest.createWithoutBackendRequest(`cache-storage-${this.url}`, this.url, '', null);
    request.requestMethod = entry.requestMethod;
    request.setRequestHeaders(entry.requestHeaders);
    request.setRequestHeadersText('');
    request.statusCode = entry.responseStatus;
    request.statusText = entry.responseStatusText;
    request.protocol = new ParsedURL(this.url).scheme;
    request.responseHeaders = entry.responseHeaders;
    request.endTime = entry.responseTime;
    request.mimeType = mimeType;
    request.setCharset(charset);
    request.resourceSize = Number(this.data['content-length'] ?? 0);
    const type = ResourceType.fromMimeType(mimeType);
    // The URL is consulted only when the MIME type yields nothing better than Other. If the URL
    // gives no type either, Other stays.
    request.setResourceType(type === resourceTypes.Other ? (ResourceType.fromURL(this.url) ?? type) : type);
    request.setContentDataProvider(async () => {
      // The request headers go along because a cache can hold several responses for one URL that
      // differ by their Vary headers.
      const response = await this.#cache.requestCachedResponse(this.url, entry.requestHeaders);
      return response ? new ContentData(response.body, true, mimeType, charset) : {error: 'No cached response found'};
    });
    request.finished = true;
    return request;
  }
}

function headerOf({responseHeaders}: Protocol.CacheStorage.DataEntry, lowerCaseName: string): string {
  // HTTP header names ignore case, so the stored name is lowered; the argument must be in lower
  // case already. Of repeated headers the first one counts.
  return responseHeaders.find(({name}) => name.toLowerCase() === lowerCaseName)?.value ?? '';
}
