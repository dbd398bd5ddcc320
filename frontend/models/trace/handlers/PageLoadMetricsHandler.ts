/*
 * Turns page load events into metric scores, grouped by frame and navigation, and picks the marker
 * events of the main frame. `handleEvent` does no more than collect, because scoring needs Meta's
 * navigations and its processes of each frame, which are read in `finalize`. There the events are
 * sorted by time and scored one by one; then the winning LCP candidates are read back from the
 * scores and merged with the other markers.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {byStartTime} from '#models/trace/helpers/AsyncPairs.ts';
import {milliToMicro} from '#models/trace/helpers/Timing.ts';
import {getNavigationForTraceEvent} from '#models/trace/helpers/Trace.ts';
import {
  eventIsPageLoadEvent,
  isLargestContentfulPaintCandidate,
  isLayoutShift,
  isMarkerEvent,
  type LargestContentfulPaintCandidate,
  type LayoutShift,
  type MarkerEvent,
  type NavigationStart,
  type PageLoadEvent,
} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {byName, classify, forNames, type ScoreClassification} from './Handler.ts';
import * as Meta from './MetaHandler.ts';

/**
 * The value and the type below share a name, so `MetricName.LCP` works in code and `MetricName` as
 * the union of its strings.
 */
export const MetricName = Object.freeze({FP: 'FP', FCP: 'FCP', DCL: 'DCL', L: 'L', TTI: 'TTI', TBT: 'TBT', LCP: 'LCP'});
export type MetricName = (typeof MetricName)[keyof typeof MetricName];

export interface MetricScore {
  event: PageLoadEvent;
  metricName: MetricName;
  classification: ScoreClassification;
  navigation: NavigationStart;
  /** Since the navigation's start; for TBT, the blocking time. */
  timing: Micro;
}

export interface PageLoadMetricsData {
  /** By frame id, then by navigation id. */
  metricScoresByFrameId: Map<string, Map<string, Map<MetricName, MetricScore>>>;
  /** Of the main frame, in the order of time. Of a navigation's LCP candidates, only the one that won. */
  allMarkerEvents: MarkerEvent[];
}

/**
 * The limits here and below are in microseconds: 1_800_000 is 1.8 s and 3_000_000 is 3 s.
 */
export const scoreClassificationForFirstContentfulPaint = (time: Micro) => classify(time, 1_800_000, 3_000_000);
export const scoreClassificationForLargestContentfulPaint = (time: Micro) => classify(time, 2_500_000, 4_000_000);
export const scoreClassificationForTimeToInteractive = (time: Micro) => classify(time, 3_800_000, 7_300_000);
/**
 * Rates a sum of blocking time, not a moment since the navigation: the limits are 200 ms and 600
 * ms.
 */
export const scoreClassificationForTotalBlockingTime = (time: Micro) => classify(time, 200_000, 600_000);
export const scoreClassificationForDOMContentLoaded = (_time: Micro): ScoreClassification => 'unclassified';

/**
 * FP and L have no rating, so `score` falls back to 'unclassified' for them.
 */
const RATINGS: Partial<Record<MetricName, (time: Micro) => ScoreClassification>> = {
  FCP: scoreClassificationForFirstContentfulPaint,
  LCP: scoreClassificationForLargestContentfulPaint,
  TTI: scoreClassificationForTimeToInteractive,
  TBT: scoreClassificationForTotalBlockingTime,
  DCL: scoreClassificationForDOMContentLoaded,
};

/**
 * The keys also decide which events are handled, so a new line here is enough to have its event
 * requested. TBT is absent because it has no event of its own: it comes along with
 * InteractiveTime.
 */
const METRICS_BY_EVENT = {
  firstPaint: 'FP',
  firstContentfulPaint: 'FCP',
  MarkDOMContent: 'DCL',
  MarkLoad: 'L',
  InteractiveTime: 'TTI',
  'largestContentfulPaint::Candidate': 'LCP',
} as const;

/**
 * The narrowing holds because `score` stores 'LCP' for no event but a candidate.
 */
export function metricIsLCP(score: MetricScore): score is MetricScore & {event: LargestContentfulPaintCandidate} {
  return score.metricName === 'LCP';
}

let result: PageLoadMetricsData = {metricScoresByFrameId: new Map(), allMarkerEvents: []};
let events: PageLoadEvent[] = [];

export function reset(): void {
  result = {metricScoresByFrameId: new Map(), allMarkerEvents: []};
  events = [];
}

/**
 * A navigationStart gets no score, but is kept in `events` for the choice of markers in
 * `finalize`.
 */
export const {eventNames, handleEvent} = byName(
  forNames(
    ['navigationStart', ...(Object.keys(METRICS_BY_EVENT) as Array<keyof typeof METRICS_BY_EVENT>)],
    event => eventIsPageLoadEvent(event) && events.push(event),
  ),
);

/** Empty for an event that is damaged. */
export function getFrameIdForPageLoadEvent(event: PageLoadEvent | LayoutShift): string {
  // Throws on an event of any other type, so callers with mixed events must filter first.
  if (!eventIsPageLoadEvent(event) && !isLayoutShift(event)) {
    throw new Error(`Unexpected event type: ${JSON.stringify(event)}`);
  }
  return (
    (event.name === 'MarkDOMContent' || event.name === 'MarkLoad' ? event.args.data?.frame : event.args.frame) ?? ''
  );
}

/** Paints name their navigation; the others belong to the one during which they happened. */
function navigationOf(event: PageLoadEvent, meta: Meta.MetaData): NavigationStart | null | undefined {
  return event.name === 'MarkDOMContent' || event.name === 'MarkLoad' || event.name === 'InteractiveTime'
    ? getNavigationForTraceEvent(event, getFrameIdForPageLoadEvent(event), meta.navigationsByFrameId)
    : meta.navigationsByNavigationId.get(event.args.data?.navigationId ?? '');
}

/**
 * Zero stands for no event, an event of another type and a missing index alike. The first
 * candidate to be stored therefore needs an index of at least 1.
 */
function candidateIndexOf(event: PageLoadEvent | undefined): number {
  return (event && isLargestContentfulPaintCandidate(event) && event.args.data?.candidateIndex) || 0;
}

function score(event: Exclude<PageLoadEvent, NavigationStart>, meta: Meta.MetaData): void {
  const frameId = getFrameIdForPageLoadEvent(event);
  const navigation = navigationOf(event, meta);
  // Skips an event whose navigation is unknown, or whose process is not among those that rendered
  // the frame.
  if (!navigation || !meta.rendererProcessesByFrame.get(frameId)?.has(event.pid)) {
    return;
  }
  const byNavigation = getWithDefault(result.metricScoresByFrameId, frameId, () => new Map());
  const scores: Map<MetricName, MetricScore> = getWithDefault(
    byNavigation,
    navigation.args.data!.navigationId,
    () => new Map(),
  );
  const store = (metricName: MetricName, timing: Micro) => {
    const classification = RATINGS[metricName]?.(timing) ?? 'unclassified';
    // The map keeps the order in which the metrics were reached.
    scores.delete(metricName);
    scores.set(metricName, {event, metricName, classification, navigation, timing});
  };

  const metric = METRICS_BY_EVENT[event.name];
  // Among LCP candidates the highest index wins, whatever their order: after 1, 3, 2 the one with
  // 3 is stored. For the other metrics the latest event replaces the earlier ones.
  if (metric !== 'LCP' || candidateIndexOf(event) > candidateIndexOf(scores.get('LCP')?.event)) {
    // With a navigation at 1_000_000 and a paint at 2_500_000 the timing is 1_500_000, that is 1.5
    // s.
    store(metric, event.ts - navigation.ts);
  }
  // A blocking time of 0 is a valid score, hence the comparison with undefined. The event gives
  // milliseconds: 250 becomes 250_000, between the two limits for TBT.
  if (event.name === 'InteractiveTime' && event.args.args?.total_blocking_time_ms !== undefined) {
    store('TBT', milliToMicro(event.args.args.total_blocking_time_ms));
  }
}

export function finalize(): void {
  const meta = Meta.data();
  // The order matters: `store` lets later events win and keeps the metrics in the order reached.
  // The sort is in place, on the module's own list.
  for (const event of events.sort(byStartTime)) {
    if (event.name !== 'navigationStart') {
      score(event, meta);
    }
  }
  // Navigations without an LCP add nothing, as `flatMap` drops the empty list.
  const largestPaints = [...result.metricScoresByFrameId.values()]
    .flatMap(byNavigation => [...byNavigation.values()])
    .flatMap(scores => scores.get('LCP')?.event ?? []);
  // Takes all candidates out of the events and puts back the winners, which the last sort moves to
  // their places in time.
  result.allMarkerEvents = [...largestPaints, ...events.filter(event => !isLargestContentfulPaintCandidate(event))]
    .filter(isMarkerEvent)
    .filter(event => getFrameIdForPageLoadEvent(event) === meta.mainFrameId)
    .sort(byStartTime);
}

export function data(): PageLoadMetricsData {
  return result;
}

export function deps(): string[] {
  return ['Meta'];
}
