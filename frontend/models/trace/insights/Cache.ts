/*
 * Finds static resources that a returning visitor would probably download again because their
 * cache lifetime is short, and estimates the bytes this costs. generateInsight takes the requests
 * within the set's bounds, keeps the cacheable ones and reads a lifetime from their response
 * headers. The lifetime becomes a probability that the copy is still fresh on the next visit, and
 * the remaining probability times the transfer size is the waste. Those bytes, keyed by request
 * id, then feed the simulation that gives the metric savings.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {type CacheControl, parseCacheControl} from '#models/trace/helpers/Network.ts';
import type {Header, SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import type {Seconds} from '#models/trace/types/Timing.ts';
import {eventsOfSet, groupBy, insightFinisher, metricSavingsForWastedBytes, sumOf} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'Use efficient cache lifetimes',
  description: 'Files that [stay in the cache for long]({PH1}) need not be downloaded again on the next visit.',
  requestColumn: 'Request',
  cacheTTL: 'Cache TTL',
  noRequestsToCache: 'No requests with a short cache lifetime',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/Cache', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  /** Largest first. */
  requests: Array<{request: SyntheticNetworkRequest; ttl: Seconds; wastedBytes: number}>;
  totalWastedBytes: number;
}

const STATIC_TYPES = new Set(['Font', 'Image', 'Media', 'Script', 'Stylesheet']);
const CACHEABLE_STATUS = new Set([200, 203, 206]);
/**
 * On the scale of hitProbability this is a lifetime of about 136 days. Requests above it are not
 * reported.
 */
const CACHED_WELL_ENOUGH = 0.925;
const MINUTE: Seconds = 60;
const YEAR: Seconds = 365 * 24 * 3600;

const finish = insightFinisher<Own>('Cache', InsightCategory.ALL, UIStrings, i18nString);

export function isCacheable({args: {data}}: SyntheticNetworkRequest): boolean {
  // The trace has no headers for what came from the memory cache, so its lifetime is unknown.
  return (
    /^https?:/.test(data.url) &&
    CACHEABLE_STATUS.has(data.statusCode) &&
    STATIC_TYPES.has(data.resourceType) &&
    data.responseHeaders.length > 0
  );
}

/** By lower-case name. */
export function getCombinedHeaders(headers: readonly Header[]): Map<string, string> {
  // Repeated headers are joined in their order with a comma, as HTTP allows for list values:
  // "public" and "max-age=60" become "public, max-age=60". Lookups in the result must use
  // lower-case names.
  const byName = groupBy(headers, ({name}) => name.toLowerCase());
  return new Map([...byName].map(([name, same]) => [name, same.map(({value}) => value).join(', ')]));
}

/** Whether the server has said on purpose that the response is not to be reused as it is. */
export function cachingDisabled(headers: Map<string, string>, directives: CacheControl | null): boolean {
  return directives
    ? Boolean(directives['no-cache'] || directives['no-store'] || directives['must-revalidate'] || directives.private)
    : (headers.get('pragma')?.includes('no-cache') ?? false);
}

/** "Expires" counts from the response's own date, so a trace gives the same answer on any day. */
export function computeCacheLifetimeInSeconds(
  headers: readonly Header[],
  directives: CacheControl | null,
): Seconds | null {
  // A max-age wins over Expires even when it is 0, hence the test against undefined instead of
  // truthiness.
  if (directives?.['max-age'] !== undefined) {
    return directives['max-age'];
  }
  const combined = getCombinedHeaders(headers);
  const expires = combined.get('expires');
  // Null means that no lifetime was stated, which generateInsight treats differently from 0. An
  // Expires one hour after Date gives 3600. Without a readable Date header the current time takes
  // its place.
  return expires === undefined
    ? null
    : Math.ceil((Date.parse(expires) - (Date.parse(combined.get('date') ?? '') || Date.now())) / 1000);
}

/** Assumes that the next visit comes between a minute and a year later, with each order of magnitude as likely. */
function hitProbability(lifetime: Seconds): number {
  // A day gives log(1440) / log(525600), about 0.55. A lifetime of 0 gives minus infinity, which
  // the clamp turns into 0, and a year or more gives 1.
  return clamp(Math.log(lifetime / MINUTE) / Math.log(YEAR / MINUTE), 0, 1);
}

export function generateInsight({NetworkRequests}: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  const requests: Own['requests'] = [];
  for (const request of eventsOfSet(NetworkRequests.byTime, context).filter(isCacheable)) {
    const {responseHeaders, encodedDataLength} = request.args.data;
    const headers = getCombinedHeaders(responseHeaders);
    const directives = parseCacheControl(headers.get('cache-control'));
    const lifetime = computeCacheLifetimeInSeconds(responseHeaders, directives);
    // An unstated lifetime counts as 0 here, so the whole download is waste and the request is
    // still reported. A stated lifetime of 0 or less is dropped by the condition below.
    const probability = hitProbability(lifetime ?? 0);
    if (
      !cachingDisabled(headers, directives) &&
      (lifetime === null || lifetime > 0) &&
      probability <= CACHED_WELL_ENOUGH
    ) {
      // For a lifetime of one day, 100,000 transferred bytes count as about 45,000 wasted.
      requests.push({request, ttl: lifetime ?? 0, wastedBytes: (1 - probability) * encodedDataLength});
    }
  }
  // The order follows the decoded size, not the wasted bytes. Among equals the shorter lifetime
  // comes first.
  requests.sort(
    (a, b) => b.request.args.data.decodedBodyLength - a.request.args.data.decodedBodyLength || a.ttl - b.ttl,
  );
  return finish(requests.length ? 'fail' : 'pass', {
    requests,
    totalWastedBytes: sumOf(requests, ({wastedBytes}) => wastedBytes),
    relatedEvents: requests.map(({request}) => request),
    metricSavings: metricSavingsForWastedBytes(
      new Map(requests.map(({request, wastedBytes}) => [request.args.data.requestId, wastedBytes])),
      context,
    ),
  });
}
