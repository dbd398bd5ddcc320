/*
 * Finds HTTP/1 requests that had to share too few connections and estimates the gain from
 * multiplexing them. generateInsight works out the first party from the document's URL, lets
 * determineNonHttp2Resources choose among the set's requests, and passes the ids of the chosen
 * ones to the simulation.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {type Entity, type EntityMappings, getEntityForUrl} from '#models/trace/handlers/helpers.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {CONNECTIONS_PER_ORIGIN} from '#models/trace/simulation/Simulator.ts';
import type {SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import {documentURLOf, eventsOfSet, groupBy, insightFinisher, simulatedSavings} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'Modern HTTP',
  description:
    '[HTTP/2 and HTTP/3]({PH1}) carry many requests at once over one connection. With older versions, requests wait for one of a few.',
  request: 'Request',
  protocol: 'Protocol',
  noOldProtocolRequests: 'No requests would gain from a newer protocol',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/ModernHTTP', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  requests: SyntheticNetworkRequest[];
}

const finish = insightFinisher<Own>('ModernHTTP', InsightCategory.LCP, UIStrings, i18nString);

/** The page's own HTTP/1 requests, to origins that got more of them than they get connections. */
export function determineNonHttp2Resources(
  requests: readonly SyntheticNetworkRequest[],
  {entityByEvent}: EntityMappings,
  firstParty: Entity | null,
): SyntheticNetworkRequest[] {
  const old = requests.filter(request => {
    const {protocol, fromServiceWorker, syntheticData} = request.args.data;
    const entity = entityByEvent.get(request);
    // The site can't change the servers of a known third party; an unknown host may well be its own.
    const isOwn = !entity || entity === firstParty || entity.isUnrecognized;
    // The pattern takes 'http/1.0' and 'http/1.1' in either letter case, but not 'h2' or 'h3'.
    // What came from a service worker or a cache is left out.
    return (
      /^http\/[01]/i.test(protocol) &&
      isOwn &&
      !fromServiceWorker &&
      !syntheticData.isMemoryCached &&
      !syntheticData.isDiskCached
    );
  });
  // Counted after the filter, so cached or third-party requests do not help to crowd an origin.
  // URLs that do not parse share the key undefined.
  const byOrigin = groupBy(old, ({args}) => URL.parse(args.data.url)?.origin);
  // An origin with exactly CONNECTIONS_PER_ORIGIN requests is not crowded, as each can have a
  // connection; one more brings in all requests of that origin.
  const crowded = new Set([...byOrigin.values()].filter(same => same.length > CONNECTIONS_PER_ORIGIN).flat());
  // Filtering the first list again keeps its order, which the flattened groups would lose.
  return old.filter(request => crowded.has(request));
}

export function generateInsight(parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  const {byTime, entityMappings} = parsedTrace.NetworkRequests;
  const firstParty = getEntityForUrl(documentURLOf(parsedTrace, context), entityMappings.createdEntityCache);
  // With null for the first party, only requests with no entity or an unrecognized one count as
  // the page's own.
  const requests = determineNonHttp2Resources(eventsOfSet(byTime, context), entityMappings, firstParty ?? null);
  const multiplexed = new Set(requests.map(({args}) => args.data.requestId));
  return finish(requests.length ? 'fail' : 'pass', {
    requests,
    relatedEvents: requests,
    metricSavings: simulatedSavings(context, requests.length ? {multiplexed} : null),
  });
}
