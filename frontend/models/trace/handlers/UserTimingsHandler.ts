/*
 * Collects the marks, measures, console timings and time stamps that a page records about itself.
 * Marks and time stamps go straight into the result and are only sorted at the end. Measures and
 * console timings wait in separate lists until finalize pairs their events into synthetic ones, so
 * the result is complete only after that.
 */
import {byStartTime, pairAsyncEvents} from '#models/trace/helpers/AsyncPairs.ts';
import {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import * as Events from '#models/trace/types/Events.ts';
import {byName} from './Handler.ts';

/** The page's own timings. The lists are in trace order. */
export interface UserTimingsData {
  performanceMeasures: Events.SyntheticUserTimingPair[];
  performanceMarks: Events.PerformanceMark[];
  consoleTimings: Events.SyntheticConsoleTimingPair[];
  timestampEvents: Events.ConsoleTimeStamp[];
  /** The call that made a measure, by the `traceId` of the measure's begin event. */
  measureTraceByTraceId: Map<number, Events.UserTimingMeasure>;
}

const emptyData = (): UserTimingsData => ({
  performanceMeasures: [],
  performanceMarks: [],
  consoleTimings: [],
  timestampEvents: [],
  measureTraceByTraceId: new Map(),
});

let result = emptyData();
let measures: Events.PerformanceMeasure[] = [];
let consoleTimes: Events.ConsoleTime[] = [];

/** The runtime records the steps of a navigation among the page's marks. */
const NAVIGATION_TIMING_NAMES = new Set([
  'workerStart',
  'redirectStart',
  'redirectEnd',
  'fetchStart',
  'domainLookupStart',
  'domainLookupEnd',
  'connectStart',
  'connectEnd',
  'secureConnectionStart',
  'requestStart',
  'responseStart',
  'responseEnd',
  'navigationStart',
  'unloadEventStart',
  'unloadEventEnd',
  'commitNavigationEnd',
  'domLoading',
  'domInteractive',
  'domContentLoadedEventStart',
  'domContentLoadedEventEnd',
  'domComplete',
  'loadEventStart',
  'loadEventEnd',
]);

export function reset(): void {
  // A new object rather than a cleared one, so lists that data() has handed out stay as they were.
  result = emptyData();
  measures = [];
  consoleTimes = [];
}

/**
 * A name from the list isn't enough: a mark called "fetchStart" that carries a start time, even 0,
 * is kept.
 */
function isNavigationTiming({name, args}: Events.PerformanceMark): boolean {
  // Only the page's own marks carry their start time.
  return NAVIGATION_TIMING_NAMES.has(name) && args?.data?.startTime === undefined;
}

/**
 * Receives what handleEvent finds to be neither a user timing nor a console timing. Of several
 * measure calls with one traceId, the last is kept.
 */
const intake = byName({
  TimeStamp: event => result.timestampEvents.push(event),
  'UserTiming::Measure': event => result.measureTraceByTraceId.set(event.args.traceId, event),
});

export function handleEvent(event: Events.Event): void {
  if (!Events.isUserTiming(event)) {
    if (Events.isConsoleTime(event)) {
      consoleTimes.push(event);
    } else {
      intake.handleEvent(event);
    }
  } else if (Events.isPerformanceMeasure(event)) {
    // This and the console list hold single events, not finished measures, which is why they stay
    // out of the result until finalize.
    measures.push(event);
  } else if (Events.isPerformanceMark(event) && !isNavigationTiming(event)) {
    result.performanceMarks.push(event);
  }
}

export function finalize(): void {
  const pair = (events: Events.Event[]) =>
    pairAsyncEvents(events, {instantsStandAlone: true}).map(SyntheticEventsManager.registerSyntheticEvent);
  result.performanceMeasures = pair(measures) as Events.SyntheticUserTimingPair[];
  result.consoleTimings = pair(consoleTimes) as Events.SyntheticConsoleTimingPair[];
  result.performanceMarks.sort(byStartTime);
  result.timestampEvents.sort(byStartTime);
}

export function data(): UserTimingsData {
  return result;
}
