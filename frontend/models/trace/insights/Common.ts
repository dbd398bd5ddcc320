/*
 * Holds the steps that the insights share, from choosing their input to shaping their result. An
 * insight first narrows the trace to its set's bounds, frame or navigation, then turns its
 * findings into savings, and at last passes both through the function that insightFinisher made
 * for it. Savings in bytes are scaled to transfer size where needed, collected by request id and
 * handed to the simulator, which replays the page load with less to download. Other helpers read
 * finished insight sets, to get the measured metrics and to weigh them against field data for
 * sorting.
 */
import {extensionOf} from '#core/common/resources/extensionAddress.ts';
import {documentationAddress} from '#core/common/resources/website.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {appendTo} from '#models/trace/handlers/Handler.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Script} from '#models/trace/handlers/ScriptsHandler.ts';
import {eventIsInBounds, microToMilli, milliToMicro, timestampIsInBounds} from '#models/trace/helpers/Timing.ts';
import type {MetricResult} from '#models/trace/simulation/Metrics.ts';
import type {Improvements} from '#models/trace/simulation/Simulator.ts';
import type {SyntheticNetworkRequest, Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {MetaData} from '#models/trace/types/File.ts';
import type {Micro, Milli} from '#models/trace/types/Timing.ts';
import {getFieldMetricsForInsightSet} from './fieldMetrics.ts';
import type {InsightSet, InsightSetContext, TraceInsightSets} from './InsightSets.ts';
import {logLogisticScore} from './Statistics.ts';
import type {
  Findings,
  InsightCategory,
  InsightModel,
  InsightName,
  InsightState,
  MetricSavings,
  ModelOf,
} from './Types.ts';

/** Gives an insight the last step of its `generateInsight`. A description's "{PH1}" is its page of the documentation. */
export function insightFinisher<Own>(
  insightKey: string,
  category: InsightCategory,
  strings: {title: string; description: string},
  localize: (text: string, values?: Record<string, string>) => string,
) {
  // The findings are spread last, so a key they share with the fields above would replace it. The
  // raw strings travel along with the localized title and description. A description without the
  // placeholder just leaves PH1 unused.
  return (state: InsightState, findings: Own & Findings): InsightModel & Own => ({
    insightKey,
    strings,
    title: localize(strings.title),
    description: localize(strings.description, {
      PH1: documentationAddress(`performance/insights/${toKebabCase(insightKey)}`),
    }),
    category,
    state,
    ...findings,
  });
}

export function sumOf<T>(items: Iterable<T>, amountOf: (item: T) => number): number {
  return [...items].reduce((sum, item) => sum + amountOf(item), 0);
}

/**
 * A Map iterates in insertion order, so the groups come in the order in which their keys first
 * appeared.
 */
export function groupBy<T, Key>(items: Iterable<T>, keyOf: (item: T) => Key): Map<Key, T[]> {
  const groups = new Map<Key, T[]>();
  for (const item of items) {
    appendTo(groups, keyOf(item), item);
  }
  return groups;
}

/** The first of those with the highest score. */
export function maxBy<T>(items: Iterable<T>, scoreOf: (item: T) => number): T | undefined {
  // The strict comparison keeps the earlier item on a tie; a caller that wants the last one
  // reverses its list first. No items give undefined.
  return [...items].reduce<T | undefined>(
    (best, item) => (best === undefined || scoreOf(item) > scoreOf(best) ? item : best),
    undefined,
  );
}

// What a set is about

export function eventsOfSet<T extends TraceEvent>(events: readonly T[], {bounds}: InsightSetContext): T[] {
  // The filter makes a new array, so callers may sort or reverse the result without disturbing the
  // trace's own lists.
  return events.filter(event => eventIsInBounds(event, bounds));
}

/**
 * Without a navigation the result is empty, so insights built on it find nothing in such a set.
 * Scripts of other frames and of browser extensions are left out too.
 */
export function scriptsOfSet({Scripts}: ParsedTrace, {navigation, frameId, bounds}: InsightSetContext): Script[] {
  return Scripts.scripts.filter(
    ({frame, url, ts}) => navigation && frame === frameId && !extensionOf(url ?? '') && timestampIsInBounds(bounds, ts),
  );
}

export function documentRequestOf(
  {NetworkRequests}: ParsedTrace,
  {navigationId}: InsightSetContext,
): SyntheticNetworkRequest | undefined {
  // The request for a document has the navigation's id as its own id, so a single lookup finds it.
  return NetworkRequests.byId.get(navigationId ?? '');
}

export function documentURLOf({Meta}: ParsedTrace, {navigation}: InsightSetContext): string {
  // An empty loader URL also falls back to the main frame's URL, because of the || operator.
  return navigation?.args.data?.documentLoaderURL || Meta.mainFrameURL;
}

// The results of a set

/** Null also for an insight that failed. */
export function getInsight<Name extends InsightName>(
  name: Name,
  sets: TraceInsightSets | null,
  key: string | null,
): ModelOf<Name> | null {
  const model = sets?.get(key ?? '')?.model[name];
  return !model || model instanceof Error ? null : (model as ModelOf<Name>);
}

export function getLCP(sets: TraceInsightSets | null, key: string | null): {value: Micro; event: TraceEvent} | null {
  const {lcpMs, lcpEvent} = getInsight('LCPPhases', sets, key) ?? {};
  // The insight holds milliseconds, while the callers get microseconds, as from getINP. An LCP of
  // 0 counts as not measured.
  return lcpMs && lcpEvent ? {value: milliToMicro(lcpMs), event: lcpEvent} : null;
}

export function getINP(sets: TraceInsightSets | null, key: string | null): {value: Micro; event: TraceEvent} | null {
  const event = getInsight('InteractionToNextPaint', sets, key)?.longestInteractionEvent;
  // An interaction without a duration, or with one of 0, counts as no INP.
  return event?.dur ? {value: event.dur, event} : null;
}

export function getCLS(
  sets: TraceInsightSets | null,
  key: string | null,
): {value: number; worstClusterEvent: TraceEvent | null} {
  const worst = getInsight('CLSCulprits', sets, key)?.worstCluster;
  // Unlike LCP and INP this is not null when nothing was found: a page without layout shifts has a
  // real score of 0.
  return worst?.clusterCumulativeScore
    ? {value: worst.clusterCumulativeScore, worstClusterEvent: worst}
    : {value: 0, worstClusterEvent: null};
}

export function relatedEventsOf({relatedEvents = []}: InsightModel): ReadonlyMap<TraceEvent, string[]> {
  // Insights give their related events either as a list or as a Map with messages for each event.
  // A Map is returned as it is, not copied; events from a list get an empty list of messages.
  return 'get' in relatedEvents ? relatedEvents : new Map(relatedEvents.map(event => [event, []]));
}

// Scores, from the thresholds of each metric's ratings

export const evaluateLCPMetricScore = (value: Milli): number => logLogisticScore(value, 2500, 4000);
export const evaluateINPMetricScore = (value: Milli): number => logLogisticScore(value, 200, 500);
export const evaluateCLSMetricScore = (value: number): number => logLogisticScore(value, 0.1, 0.25);

/** They add up to 1. A metric weighs the more, the worse it is for real users. */
export function calculateMetricWeightsForSorting(
  set: InsightSet,
  metadata: MetaData | null | undefined,
): {lcp: number; inp: number; cls: number} {
  // Field values for LCP and INP are in microseconds, but the score functions take milliseconds.
  // CLS has no unit and goes in unchanged. A metric without field data gets the weight 1 before
  // scaling, as if its score were 0.
  const field = getFieldMetricsForInsightSet(set, metadata);
  const lcp = field?.lcp ? 1 - evaluateLCPMetricScore(microToMilli(field.lcp.value)) : 1;
  const inp = field?.inp ? 1 - evaluateINPMetricScore(microToMilli(field.inp.value)) : 1;
  const cls = field?.cls ? 1 - evaluateCLSMetricScore(field.cls.value) : 1;
  const total = lcp + inp + cls;
  // Raw weights of 0.5, 1 and 0 become 1/3, 2/3 and 0. When all three are 0 the equal shares avoid
  // a division by zero.
  return total ? {lcp: lcp / total, inp: inp / total, cls: cls / total} : {lcp: 1 / 3, inp: 1 / 3, cls: 1 / 3};
}

// Savings

/** How much earlier the simulated paints come with the improvements. Unknown without a simulation. */
export function simulatedSavings(
  {simulation}: InsightSetContext,
  improvements: Improvements | null,
): MetricSavings | undefined {
  // Undefined says that the savings can't be known, whereas null improvements with a simulation
  // give savings of 0.
  if (!simulation) {
    return undefined;
  }
  // Replays the metric's optimistic graph with the improvements and compares it with the estimate
  // for the same graph: 1200 ms before and 950 ms after give 250. A replay that comes out slower
  // counts as 0, not as a loss.
  const gain = ({optimisticGraph, optimisticEstimate}: MetricResult) =>
    improvements
      ? Math.max(
          0,
          Math.round(
            optimisticEstimate.timeInMs - simulation.simulator.simulate(optimisticGraph, improvements).timeInMs,
          ),
        )
      : 0;
  return {FCP: gain(simulation.metrics.firstContentfulPaint), LCP: gain(simulation.metrics.largestContentfulPaint)};
}

/** The bytes are by request id. */
export function metricSavingsForWastedBytes(
  savedBytes: ReadonlyMap<string, number>,
  context: InsightSetContext,
): MetricSavings | undefined {
  // An empty map becomes null, which gives zero savings without running the simulator.
  return simulatedSavings(context, savedBytes.size ? {savedBytes} : null);
}

export function isRequestCompressed({args: {data}}: SyntheticNetworkRequest): boolean {
  // Header names are compared without regard to case. The word boundaries keep a short name such
  // as "br" from matching inside a longer word.
  return data.responseHeaders.some(
    ({name, value}) => name.toLowerCase() === 'content-encoding' && /\b(gzip|br|deflate|zstd|dcb|dcz)\b/i.test(value),
  );
}

/** What some of a response's content took in transfer, if it was compressed like the rest. */
export function estimateCompressedContentSize(request: SyntheticNetworkRequest | undefined, bytes: number): number {
  const {encodedDataLength, decodedBodyLength} = request?.args.data ?? {};
  // If 120,000 bytes took 30,000 in transfer, 1000 bytes of the content count as 250. The ratio
  // stops at 1 because the transfer size can exceed the body, for example through headers. Without
  // a compressed request or with a size of 0, the bytes stay as they are.
  return request && isRequestCompressed(request) && encodedDataLength && decodedBodyLength
    ? bytes * Math.min(1, encodedDataLength / decodedBodyLength)
    : bytes;
}

export function estimateCompressionRatioForScript({request}: Script): number {
  // The size of one byte after compression is the ratio itself, and 1 for a script without a
  // request.
  return estimateCompressedContentSize(request, 1);
}

/** The savings for bytes of scripts' texts. Scripts without a request save nothing. */
export function metricSavingsForScriptBytes(
  wasted: Iterable<readonly [Script, number]>,
  context: InsightSetContext,
): MetricSavings | undefined {
  // Several scripts can share a request, such as inline scripts in one document, so their bytes
  // are added up. At a ratio of 0.25, scripts wasting 600 and 400 bytes give 150 + 100 = 250 for
  // that request.
  const byRequest = new Map<string, number>();
  for (const [script, bytes] of wasted) {
    const id = script.request?.args.data.requestId;
    if (id) {
      byRequest.set(id, (byRequest.get(id) ?? 0) + Math.round(bytes * estimateCompressionRatioForScript(script)));
    }
  }
  return metricSavingsForWastedBytes(byRequest, context);
}

export function requestsOfScripts(scripts: Iterable<Script>): SyntheticNetworkRequest[] {
  // The Set keeps a shared request from being listed twice, and the empty array drops scripts that
  // have none.
  return [...new Set([...scripts].flatMap(({request}) => request ?? []))];
}
