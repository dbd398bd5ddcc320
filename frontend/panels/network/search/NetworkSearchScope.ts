/*
 * Searches the logged requests and reports the hits in the form the search panel expects. For each
 * request whose URL fits the file query, the body is searched first, then the URL and headers, and
 * all hits become a list of locations in one result. Results are held back until every request is
 * done, then sorted by label and handed over. Regular expressions run in a worker that belongs to
 * one search and can be ended from outside.
 */
import type {Progress} from '#core/common/async/Progress.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {mergeOrdered} from '#core/platform/ArrayUtilities.ts';
import {isTextType} from '#core/platform/MimeType.ts';
import {escapeForRegExp} from '#core/platform/StringUtilities.ts';
import type {NameValue, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {NetworkLog} from '#models/logs/NetworkLog.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {SearchMatch} from '#models/text_utils/ContentProvider.ts';
import {SearchWorker} from '#models/text_utils/SearchWorker.ts';
import type {SearchConfig} from '#models/workspace/SearchConfig.ts';
import type {SearchResult, SearchScope} from '#panels/search/SearchScope.ts';
import {UIRequestLocation} from '../forward/UIRequestLocation.ts';

const UIStrings = {url: 'URL'} as const;
const str_ = i18n.registerUIStrings('panels/network/NetworkSearchScope', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Searches the URL, the headers and the body of each request. */
export class NetworkSearchScope implements SearchScope {
  readonly #networkLog: NetworkLog;
  #regexWorker: SearchWorker | null = null;

  constructor(networkLog: NetworkLog) {
    this.#networkLog = networkLog;
  }

  performIndexing(progress: Progress): void {
    // There is nothing to index. Done is still reported in a microtask, so the caller has returned
    // before it arrives.
    queueMicrotask(() => progress.done());
  }

  async performSearch(
    searchConfig: SearchConfig,
    progress: Progress,
    resultCallback: (result: SearchResult) => void,
    finishedCallback: (completed: boolean) => void,
  ): Promise<void> {
    const requests = this.#networkLog
      .requests()
      .filter(request => searchConfig.filePathMatchesFileQuery(request.url()));
    // One unit for each request, matched by the single step that searchRequest makes when it
    // finishes uncancelled.
    progress.setTotalWork(requests.length);
    const regexWorker = searchConfig.isRegex() ? new SearchWorker() : null;
    // The field is there for stopSearch. This search goes on using its local variable, so it can't
    // end the worker of a later search that has replaced the field.
    this.#regexWorker = regexWorker;
    // The requests are searched concurrently. One rejection turns the whole outcome into null, and
    // what the others found is dropped.
    const results = await Promise.all(
      requests.map(request => searchRequest(searchConfig, request, progress, regexWorker)),
      // An expression that takes too long ends the search.
    ).catch(() => null);
    // Reached after success and failure alike, because the rejection has been caught above.
    regexWorker?.end();
    if (!results || progress.isCanceled()) {
      finishedCallback(false);
      return;
    }
    const {compare} = new Intl.Collator();
    const found = results.filter(result => result !== null && result.matchesCount() > 0) as NetworkSearchResult[];
    // Results with equal labels keep the order of the log, as the sort is stable and Promise.all
    // preserves positions.
    for (const result of found.sort((a, b) => compare(a.label(), b.label()))) {
      resultCallback(result);
    }
    progress.done();
    finishedCallback(true);
  }

  /** Other searches are stopped through their progress. */
  stopSearch(): void {
    this.#regexWorker?.end();
  }
}

async function searchRequest(
  searchConfig: SearchConfig,
  request: NetworkRequest,
  progress: Progress,
  regexWorker: SearchWorker | null,
): Promise<NetworkSearchResult | null> {
  const bodyMatches = await searchContent(searchConfig, request, progress, regexWorker);
  if (progress.isCanceled()) {
    return null;
  }
  // All queries must occur in this order. Regular expressions apply only to bodies.
  const source = searchConfig.queries().map(escapeForRegExp).join('.*');
  // The s flag lets the gap between two queries span line breaks. There is no g flag, so test
  // keeps no position and the same object can be used for one text after another.
  const regex = new RegExp(source, searchConfig.ignoreCase() ? 'is' : 's');
  // Name and value are tested as one text, so a query such as type: text finds content-type:
  // text/html. A header counts once, however often it matches.
  const matches = ({name, value}: NameValue) => regex.test(`${name}: ${value}`);
  const locations = [
    ...(regex.test(request.url()) ? [UIRequestLocation.urlMatch(request)] : []),
    ...request
      .requestHeaders()
      .filter(matches)
      .map(header => UIRequestLocation.requestHeaderMatch(request, header)),
    ...request.responseHeaders.filter(matches).map(header => UIRequestLocation.responseHeaderMatch(request, header)),
    ...bodyMatches.map(match => UIRequestLocation.bodyMatch(request, match)),
  ];
  progress.incrementWorked();
  return new NetworkSearchResult(request, locations);
}

/** All queries must be in the body. */
async function searchContent(
  searchConfig: SearchConfig,
  request: NetworkRequest,
  progress: Progress,
  regexWorker: SearchWorker | null,
): Promise<SearchMatch[]> {
  const type = request.contentType();
  // Node reports most requests as "Other", which says nothing about their content.
  if (!(type === resourceTypes.Other ? isTextType(request.mimeType) : type.isTextType())) {
    return [];
  }
  let matches: SearchMatch[] = [];
  for (const query of searchConfig.queries()) {
    const found = regexWorker
      ? await findInBody(request, query, !searchConfig.ignoreCase(), regexWorker)
      : await request.searchInContent(query, !searchConfig.ignoreCase(), false);
    // One query without a hit empties the result, including what earlier queries found: foo on
    // three lines and bar on none gives no matches.
    if (!found.length || progress.isCanceled()) {
      return [];
    }
    // Both lists must already be in the comparator's order for the merged one to be so too.
    matches = mergeOrdered(matches, found, SearchMatch.comparator);
  }
  return matches;
}

/** Doesn't leave the search to the target, which some expressions would freeze. */
async function findInBody(
  request: NetworkRequest,
  query: string,
  isCaseSensitive: boolean,
  regexWorker: SearchWorker,
): Promise<SearchMatch[]> {
  // A request that is still running is not asked for its body. Like a failed or binary body, it
  // counts as having no match.
  const content = !request.isRunning ? await request.requestContentData() : null;
  return content && !ContentData.isError(content) && content.isTextContent
    ? regexWorker.findInText(content.textObj, query, isCaseSensitive)
    : [];
}

/**
 * The index that the methods take is a position in the list of locations, from 0 to matchesCount()
 * - 1. Anything outside that range throws when the location is read.
 */
export class NetworkSearchResult implements SearchResult {
  readonly #request: NetworkRequest;
  readonly #locations: readonly UIRequestLocation[];

  constructor(request: NetworkRequest, locations: readonly UIRequestLocation[]) {
    this.#request = request;
    this.#locations = locations;
  }

  label(): string {
    return this.#request.displayName;
  }

  description(): string {
    const {parsedURL} = this.#request;
    // A URL that can't be parsed is shown whole, since it has no scheme to split off reliably.
    return parsedURL.isValid ? parsedURL.urlWithoutScheme() : this.#request.url();
  }

  matchesCount(): number {
    return this.#locations.length;
  }

  matchLineContent(index: number): string {
    const {isUrlMatch, header, searchMatch} = this.#locations[index];
    // For a header only the value is given here; its name comes from matchLabel.
    return isUrlMatch ? this.#request.url() : (header?.header.value ?? searchMatch?.lineContent ?? '');
  }

  matchRevealable(index: number): UIRequestLocation {
    return this.#locations[index];
  }

  matchLabel(index: number): string {
    const {isUrlMatch, header, searchMatch} = this.#locations[index];
    if (isUrlMatch) {
      return i18nString(UIStrings.url);
    }
    return header ? `${header.header.name}:` : String((searchMatch?.lineNumber ?? 0) + 1);
  }

  matchColumn(index: number): number | undefined {
    // Undefined for a location without a search match, and the length below likewise.
    return this.#locations[index].searchMatch?.columnNumber;
  }

  matchLength(index: number): number | undefined {
    return this.#locations[index].searchMatch?.matchLength;
  }
}
