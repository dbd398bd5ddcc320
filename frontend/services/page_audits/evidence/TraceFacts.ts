/*
 * Condenses a recorded trace into a few metrics and insights. readTrace() has the events parsed,
 * chooses one insight set to report, and takes the load metrics from a simulation or from the
 * recorded times. A timespan has no load, so of these metrics it only gets the blocking time.
 * Interactions and layout shifts are judged over the last navigation alone, or over all sets of a
 * timespan. The trace counts in microseconds, the facts in milliseconds.
 */
import type {ParseOptions} from '#models/trace/handlers/Handler.ts';
import {ModelHandlers, type ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {threadsInRenderer} from '#models/trace/handlers/Threads.ts';
import {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import {getCLS, getINP, maxBy, sumOf} from '#models/trace/insights/Common.ts';
import type {InsightSet} from '#models/trace/insights/InsightSets.ts';
import {TraceProcessor} from '#models/trace/Processor.ts';
import {createSimulationContext} from '#models/trace/SimulationData.ts';
import {throttling} from '#models/trace/simulation/constants.ts';
import {SimulationError} from '#models/trace/simulation/SimulationError.ts';
import type {SimulationSettings} from '#models/trace/simulation/Simulator.ts';
import {type Event, NO_NAVIGATION} from '#models/trace/types/Events.ts';
import type {Micro, Milli} from '#models/trace/types/Timing.ts';
import type {Finding} from '#services/page_audits/AuditReport.ts';
import {insightDetails} from './insightDetails.ts';

/** Metrics and insights of a page load or timespan. A metric is missing if the trace has no data for it. */
export interface TraceFacts {
  firstContentfulPaint?: Milli;
  largestContentfulPaint?: Milli;
  totalBlockingTime?: Milli;
  interactionToNextPaint?: Milli;
  cumulativeLayoutShift?: number;
  /**
   * Belongs to the one chosen set, even where the metrics of a timespan draw on several.
   */
  insights: InsightSet['model'];
  /** What some of the insights complain about, by their names. */
  insightDetails: Partial<Record<string, Finding[]>>;
}

export interface TraceReading {
  events: readonly Event[];
  isNavigation: boolean;
  /** Simulates the load over the form factor's slow network, instead of using the recorded times. */
  simulatesNetwork: boolean;
  formFactor: 'mobile' | 'desktop';
  resolveSourceMap: ParseOptions['resolveSourceMap'];
}

const LONG_TASK: Milli = 50;

/** The time that tasks of the main thread took beyond 50 ms each, from `start` on. */
function blockingTimeOf({Renderer, AuctionWorklets}: ParsedTrace, start: Micro = 0): Milli {
  // A task that began before `start` is left out as a whole, even if it lasts beyond it.
  const tasks = threadsInRenderer(Renderer, AuctionWorklets)
    .filter(({type, processIsOnMainFrame}) => type === 'MAIN_THREAD' && processIsOnMainFrame)
    .flatMap(({entries}) => entries.filter(({name, ts}) => name === 'RunTask' && ts >= start));
  // A task of 120 ms adds 70, and one of 30 ms adds 0 rather than -20. An event without a duration
  // counts as 0.
  return sumOf(tasks, ({dur = 0}) => Math.max(0, microToMilli(dur) - LONG_TASK));
}

type LoadMetrics = Pick<TraceFacts, 'firstContentfulPaint' | 'largestContentfulPaint' | 'totalBlockingTime'>;

function recordedLoad(parsedTrace: ParsedTrace, {frameId, id}: InsightSet): LoadMetrics {
  // Scores are kept by frame and then by navigation. If either is unknown, all three metrics stay
  // undefined.
  const scores = parsedTrace.PageLoadMetrics.metricScoresByFrameId.get(frameId)?.get(id);
  const timeOf = (name: 'FCP' | 'LCP') => {
    const timing = scores?.get(name)?.timing;
    return timing === undefined ? undefined : microToMilli(timing);
  };
  // The event's time is on the same clock as the start of the tasks, with which it is compared.
  // `timing` is the metric itself and wouldn't fit there.
  const firstPaint = scores?.get('FCP')?.event.ts;
  return {
    firstContentfulPaint: timeOf('FCP'),
    largestContentfulPaint: timeOf('LCP'),
    totalBlockingTime: firstPaint === undefined ? undefined : blockingTimeOf(parsedTrace, firstPaint),
  };
}

function simulatedLoad(
  parsedTrace: ParsedTrace,
  {frameId, id}: InsightSet,
  settings: Partial<SimulationSettings>,
): LoadMetrics | null {
  try {
    // Without a context there are no metrics, and the result is null, just as after a
    // SimulationError. readTrace() then falls back on the recorded times. Other errors are passed
    // on, so that they aren't taken for a trace that can't be simulated.
    const metrics = createSimulationContext(parsedTrace, frameId, id, settings)?.metrics;
    return (
      (metrics && {
        firstContentfulPaint: metrics.firstContentfulPaint.timing,
        largestContentfulPaint: metrics.largestContentfulPaint.timing,
        totalBlockingTime: metrics.totalBlockingTime.timing,
      }) ??
      null
    );
  } catch (error) {
    if (error instanceof SimulationError) {
      return null;
    }
    throw error;
  }
}

/** Null if the trace contains no page. */
export async function readTrace(reading: TraceReading): Promise<TraceFacts | null> {
  const {events, isNavigation, simulatesNetwork, formFactor, resolveSourceMap} = reading;
  // The parser and simulatedLoad() get the same settings, so the insights and the metrics assume
  // the same network.
  const simulationSettings: Partial<SimulationSettings> = simulatesNetwork
    ? {
        throttlingMethod: 'simulate',
        throttling: formFactor === 'mobile' ? throttling.mobileSlow4G : throttling.desktopDense4G,
      }
    : {};
  const processor = new TraceProcessor(ModelHandlers);
  const syntheticEventsManager = new SyntheticEventsManager(events);
  await processor.parse(events, {
    isFreshRecording: true,
    simulationSettings,
    syntheticEventsManager,
    resolveSourceMap,
  });
  const {parsedTrace, insights} = processor;
  const sets = [...(insights?.values() ?? [])];
  // Use the last navigation, because the page may redirect by script first.
  const set = isNavigation ? sets.findLast(({id}) => id !== NO_NAVIGATION) : maxBy(sets, ({bounds}) => bounds.range);
  // Also ends here if a navigation was wanted but the trace only has a set without one.
  if (!parsedTrace || !insights || !set) {
    return null;
  }
  // A timespan can have several sets. All of them count for interactions and layout shifts, while
  // the one with the longest range supplies the insights.
  const judged = isNavigation ? [set] : sets;
  // The simulation is skipped or gives null in some cases, and `||` then takes the recorded times.
  // For a timespan, blocking time counts from 0, that is, over the whole trace.
  const load = isNavigation
    ? (simulatesNetwork && simulatedLoad(parsedTrace, set, simulationSettings)) || recordedLoad(parsedTrace, set)
    : {totalBlockingTime: blockingTimeOf(parsedTrace)};
  // A page that has painted nothing has no layout shifts, but that must not count as a good score.
  const hasContent = !isNavigation || load.firstContentfulPaint !== undefined;
  // A set without interactions adds nothing, as flatMap() drops its empty array. The slowest value
  // counts: 80,000 and 240,000 microseconds give 240 ms. If no set has any, the metric stays
  // undefined, since Math.max() of nothing would be -Infinity.
  const interactions = judged.flatMap(({id}) => getINP(insights, id)?.value ?? []);
  return {
    ...load,
    interactionToNextPaint: interactions.length ? microToMilli(Math.max(...interactions)) : undefined,
    cumulativeLayoutShift: hasContent ? Math.max(...judged.map(({id}) => getCLS(insights, id).value)) : undefined,
    insights: set.model,
    insightDetails: insightDetails(set.model),
  };
}
