/*
 * Turns the text of the filter box into predicates over requests, and derives the suggestions for
 * that box from requests. A term with a known key goes to createSpecialFilter, while one without a
 * key is matched against the URL as a regular expression, a URL or plain text. forEachSuggestion
 * is the counterpart: a non-empty value that it reports under a key has to be accepted by the
 * filter for that key and the same request. Patterns, sizes and priorities are worked out when a
 * filter is created, not again for each request.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {createPlainTextSearchRegex, escapeForRegExp} from '#core/platform/StringUtilities.ts';
import type {Cookie} from '#core/sdk/network/Cookie.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {FilterParser, type ParsedFilter} from '#models/text_utils/FilterParser.ts';
import {
  networkPriorityWeight,
  uiLabelForNetworkPriority,
  uiLabelToNetworkPriority,
} from '#ui/legacy/components/utils/NetworkPriorities.ts';
import {FilterType} from '../forward/UIFilter.ts';

export type RequestFilter = (request: NetworkRequest) => boolean;

/** The keys of the filter language, in the order of the suggestions. */
export const FILTER_KEYS: readonly FilterType[] = Object.values(FilterType);

const HTTPSchemas: ReadonlySet<string> = new Set(['http', 'https', 'ws', 'wss']);

/** Suggestions that don't depend on the recorded requests. */
export const FIXED_SUGGESTIONS: ReadonlyArray<[key: FilterType, values: readonly string[]]> = [
  ['is', ['running', 'from-cache', 'service-worker-intercepted', 'service-worker-initiated']],
  ['larger-than', ['100', '10k', '1M']],
  ['has-overrides', ['yes', 'no', 'content', 'headers']],
];

/** Returns one filter per term. `invert` applies to each of them. */
export function parseFilterQuery(query: string, invert: boolean): RequestFilter[] {
  return new FilterParser(FILTER_KEYS).parse(query).map(term => {
    const filter = compile(term);
    // Two negations cancel out, so "-cart" with invert gives the same filter as "cart" without it.
    return term.negative === invert ? filter : request => !filter(request);
  });
}

function compile({key, text = '', regex}: ParsedFilter): RequestFilter {
  // Only "is" and "larger-than" can refuse a value here. "is:pending", for example, is then looked
  // for in the URL as the literal text "is:pending".
  if (key) {
    // An invalid value is searched for as plain text.
    return createSpecialFilter(key as FilterType, text) ?? searchFor(`${key}:${text}`);
  }
  if (regex) {
    return requestPathFilter(regex);
  }
  // A full URL is compared as a literal part of the encoded URL only, whereas other text is also
  // looked for in the decoded form.
  return isValidUrl(text) ? requestUrlFilter(text) : searchFor(text);
}

const searchFor = (text: string): RequestFilter => requestPathFilter(createPlainTextSearchRegex(text, 'i'));

function isValidUrl(text: string): boolean {
  // URL.canParse alone would also accept "foo:bar", as any scheme will do for it, so the scheme
  // has to be one of the known four. A bare "http" passes the first test and fails the second.
  return HTTPSchemas.has(text.split('://', 1)[0].toLowerCase()) && URL.canParse(text);
}

/** Searches the URL in both its encoded and its readable form, so that the displayed text is found. */
function requestPathFilter(regex: RegExp): RequestFilter {
  return request => {
    const url = request.url();
    // The costlier decoding is done only if the raw URL doesn't match and contains an escape at
    // all. This is how 冬季 finds a URL with %E5%86%AC%E5%AD%A3.
    return regex.test(url) || (url.includes('%') && regex.test(decoded(url)));
  };
}

function decoded(url: string): string {
  try {
    // decodeURI throws on a malformed escape, such as a lone %E5; without the catch, one such URL
    // would make the whole filtering fail. Escaped delimiters such as %2F stay escaped in the
    // result.
    return decodeURI(url);
  } catch {
    return url;
  }
}

const contains = (text: string, part: string): boolean => text.toLowerCase().includes(part.toLowerCase());
const equals = (a: string, b: string): boolean => a.toLowerCase() === b.toLowerCase();

const requestUrlFilter =
  (value: string): RequestFilter =>
  request =>
    contains(request.url(), value);

/**
 * One matching cookie is enough, and a request without cookies never matches. The list and the
 * field to read are passed in, so that the seven cookie keys share this code.
 */
const cookieFilter =
  (
    cookiesOf: (request: NetworkRequest) => readonly Cookie[],
    read: (cookie: Cookie) => string,
    value: string,
  ): RequestFilter =>
  request =>
    cookiesOf(request).some(cookie => contains(read(cookie), value));

const responseCookies = (request: NetworkRequest) => request.responseCookies;
/**
 * forEachSuggestion reads the same list, so cookies that were blocked can be both suggested and
 * found.
 */
const requestCookies = (request: NetworkRequest) => request.allCookiesIncludingBlockedOnes();
const domainOf = (cookie: Cookie) => cookie.domain() ?? '';
const nameOf = (cookie: Cookie) => cookie.name();
const readValue = (cookie: Cookie) => cookie.value();
const pathOf = (cookie: Cookie) => cookie.path() ?? '';

/** Returns null if the key doesn't accept the value. */
export function createSpecialFilter(key: FilterType, value: string): RequestFilter | null {
  switch (key) {
    case 'domain':
      return createRequestDomainFilter(value);
    case 'has-response-header':
      // Compared with undefined rather than tested for truth, since a header that is present
      // without a value counts as well.
      return request => request.responseHeaderValue(value) !== undefined;
    case 'has-overrides':
      return hasOverridesFilter(value.toLowerCase());
    case 'response-header-set-cookie':
      // Upper and lower case matter here, unlike in the filters for the parts of a cookie.
      return request => request.responseHeaderValue('Set-Cookie')?.includes(value) ?? false;
    case 'is':
      return createStateFilter(value.toLowerCase());
    case 'larger-than':
      return createSizeFilter(value.toLowerCase());
    case 'method':
      return request => equals(request.requestMethod, value);
    case 'mime-type':
      return request => contains(request.mimeType, value);
    case 'mixed-content':
      return request => mixedContentClasses(request).includes(value);
    case 'priority': {
      // An unknown label gives a filter that matches nothing, not null, so it isn't searched for
      // as text. The test for undefined keeps such a label from matching a request whose priority
      // is undefined, too.
      const priority = uiLabelToNetworkPriority(value);
      return request => priority !== undefined && request.priority() === priority;
    }
    case 'scheme':
      return request => equals(request.scheme, value);
    case 'set-cookie-domain':
      return cookieFilter(responseCookies, domainOf, value);
    case 'set-cookie-name':
      return cookieFilter(responseCookies, nameOf, value);
    case 'set-cookie-value':
      return cookieFilter(responseCookies, readValue, value);
    case 'cookie-domain':
      return cookieFilter(requestCookies, domainOf, value);
    case 'cookie-name':
      return cookieFilter(requestCookies, nameOf, value);
    case 'cookie-path':
      return cookieFilter(requestCookies, pathOf, value);
    case 'cookie-value':
      return cookieFilter(requestCookies, readValue, value);
    case 'resource-type':
      return request => equals(request.resourceType().name(), value);
    case 'status-code':
      // The whole code has to agree: "20" doesn't find 200.
      return request => String(request.statusCode) === value;
    case 'url':
      return requestUrlFilter(value);
  }
}

/** Matches a part of the domain, or with "*" the whole domain. */
function createRequestDomainFilter(value: string): RequestFilter {
  if (!value.includes('*')) {
    return request => contains(request.domain, value);
  }
  // The pieces between the stars are escaped and both ends are anchored. "*.shop.example" becomes
  // ^.*\.shop\.example$, which accepts api.shop.example but not shop.example, where the leading
  // dot is missing.
  const pattern = new RegExp(`^${value.split('*').map(escapeForRegExp).join('.*')}$`, 'i');
  return request => pattern.test(request.domain);
}

function hasOverridesFilter(value: string): RequestFilter {
  // If overrideTypes is ['headers'], both "headers" and "yes" match; if it is empty, only "no"
  // does. Other values match nothing. The value has to arrive in lower case.
  return ({overrideTypes}) => overrideTypes.includes(value) || value === (overrideTypes.length ? 'yes' : 'no');
}

function createStateFilter(value: string): RequestFilter | null {
  switch (value) {
    case 'running':
      return request => request.isRunning;
    case 'from-cache':
      return request => request.cached() || request.fromPrefetchCache();
    case 'service-worker-intercepted':
      return request => request.fetchedViaServiceWorker;
    case 'service-worker-initiated':
      return request => request.initiatedByServiceWorker();
    default:
      return null;
  }
}

/** Compares the value shown in the size column. */
function createSizeFilter(value: string): RequestFilter | null {
  // Takes values such as "100", "1.5m" or "10kb", already in lower case. If the pattern doesn't
  // match, count is undefined and the caller gets null.
  const [, count, unit] = value.match(/^(\d+(?:\.\d+)?)([kmg]?)b?$/) ?? [];
  // count is still a string here, so "0" is truthy and remains a valid size.
  if (!count) {
    return null;
  }
  // The position of the unit in ' kmg' is the power of 1000: "10k" gives 10 * 1000 ** 1 = 10,000
  // and "1.5m" gives 1,500,000, while a missing unit gives the power 0 and thus the plain number.
  // As the comparison is strict, exactly 10,000 isn't larger than "10k".
  const size = Number(count) * 1000 ** ' kmg'.indexOf(unit || ' ');
  return request => request.transferSize > size;
}

/**
 * Used by both the filter and the suggestions, so that a suggested class matches the request it
 * came from. "all" applies to both kinds of mixed content; a request of any other type has no
 * class and is never matched.
 */
function mixedContentClasses(request: NetworkRequest): string[] {
  switch (request.mixedContentType) {
    case 'optionally-blockable':
      return ['all', 'displayed'];
    case 'blockable':
      return ['all', request.wasBlocked() ? 'blocked' : 'block-overridden'];
    default:
      return [];
  }
}

/** Patterns that also match other subdomains. */
function parentPatterns(domain: string): string[] {
  const isAddress = domain.includes(':') || /^[\d.]+$/.test(domain);
  const parts = domain.split('.');
  // There is one pattern for each part between the first and the last. a.b.c.d gives *.b.c.d and
  // *.c.d, api.shop.example gives only *.shop.example, and names of one or two parts give none, so
  // a pattern like *.example never appears.
  return isAddress ? [] : parts.slice(1, -1).map((_, index) => `*.${parts.slice(index + 1).join('.')}`);
}

/**
 * The patterns depend on nothing but the domain, so an entry can't become outdated and may be
 * shared by all callers.
 */
const patternsByDomain = new Map<string, string[]>();

/** Calls `add` for every suggestion that matches the request. */
export function forEachSuggestion(request: NetworkRequest, add: (key: FilterType, value: string) => void): void {
  const {domain} = request;
  add('domain', domain);
  for (const pattern of getWithDefault(patternsByDomain, domain, parentPatterns)) {
    add('domain', pattern);
  }
  add('method', request.requestMethod);
  add('mime-type', request.mimeType);
  add('scheme', request.scheme);
  if (request.statusCode) {
    add('status-code', String(request.statusCode));
  }
  add('resource-type', request.resourceType().name());
  add('url', request.securityOrigin());
  const priority = request.priority();
  if (priority) {
    add('priority', uiLabelForNetworkPriority(priority));
  }
  for (const value of mixedContentClasses(request)) {
    add('mixed-content', value);
  }
  for (const {name} of request.responseHeaders) {
    add('has-response-header', name);
  }

  const addOfCookie = (key: FilterType, value: string | undefined) => {
    // Terms can't contain blanks.
    if (value && !/\s/.test(value)) {
      add(key, value);
    }
  };
  for (const cookie of request.responseCookies) {
    addOfCookie('set-cookie-domain', cookie.domain());
    addOfCookie('set-cookie-name', cookie.name());
    addOfCookie('set-cookie-value', cookie.value());
  }
  for (const cookie of request.allCookiesIncludingBlockedOnes()) {
    addOfCookie('cookie-domain', cookie.domain());
    addOfCookie('cookie-name', cookie.name());
    addOfCookie('cookie-path', cookie.path());
    addOfCookie('cookie-value', cookie.value());
  }
}

/** Sorts the suggested values of a key. */
export function sortSearchValues(key: string, values: string[]): void {
  // The array is sorted in place. Priorities go by weight, as the alphabet says nothing about
  // their rank, and the values of larger-than keep the order in which they arrive.
  if (key === 'priority') {
    // A label that can't be mapped back is given the weight of VeryLow, so that the comparison
    // still gets a number.
    const weightOf = (label: string) => networkPriorityWeight(uiLabelToNetworkPriority(label) ?? 'VeryLow');
    values.sort((a, b) => weightOf(a) - weightOf(b));
  } else if (key !== 'larger-than') {
    values.sort();
  }
}
