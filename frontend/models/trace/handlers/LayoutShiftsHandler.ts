/*
 * Groups layout shifts into the session windows of Cumulative Layout Shift and collects the events
 * that may explain them. While events arrive, shifts and possible causes are only stored; finalize
 * sorts them, splits the shifts into sessions, and turns each session into a cluster that
 * addCluster enters into the totals and the score records. It reads navigations and bounds from
 * Meta and pictures from Screenshots, so both must be finished first.
 */
import {nearestIndexFromBeginning, nearestIndexFromEnd} from '#core/platform/ArrayUtilities.ts';
import {byStartTime} from '#models/trace/helpers/AsyncPairs.ts';
import {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import {traceWindowFromMicroSeconds} from '#models/trace/helpers/Timing.ts';
import {endOf} from '#models/trace/helpers/Trace.ts';
import * as Events from '#models/trace/types/Events.ts';
import type {Micro, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {appendTo, byName, type ScoreClassification} from './Handler.ts';
import * as Meta from './MetaHandler.ts';
import * as Screenshots from './ScreenshotsHandler.ts';

/** The session windows of the Cumulative Layout Shift metric. */
export const MAX_CLUSTER_DURATION: Micro = 5_000_000;
/**
 * The longest pause between two shifts of one cluster. A pause of exactly this length still keeps
 * them together.
 */
export const MAX_SHIFT_TIME_DELTA: Micro = 1_000_000;

export function scoreClassificationForLayoutShift(score: number): ScoreClassification {
  // The limits belong to the worse class: 0.1 is already 'ok' and 0.25 is already 'bad'.
  return score < 0.1 ? 'good' : score < 0.25 ? 'ok' : 'bad';
}

export interface RemoteFont {
  display: string;
  url: string;
  beginRemoteFontLoadEvent: Events.BeginRemoteFontLoad;
  /** Known once it has loaded. */
  name?: string;
}

function emptyData() {
  return {
    clusters: [] as Events.SyntheticLayoutShiftCluster[],
    clustersByNavigationId: new Map<string, Events.SyntheticLayoutShiftCluster[]>(),
    /** The score of the worst cluster, and its number; -1 when there is none. */
    sessionMaxScore: 0,
    clsWindowID: -1,
    /** The steps of the running score over the whole trace. */
    scoreRecords: [] as Array<{ts: Micro; score: number}>,
    backendNodeIds: [] as Events.BackendNodeId[],
    // What can explain a shift, each in the order of time.
    prePaintEvents: [] as Events.PrePaint[],
    layoutInvalidationEvents: [] as Events.LayoutInvalidationTracking[],
    scheduleStyleInvalidationEvents: [] as Events.ScheduleStyleInvalidationTracking[],
    renderFrameImplCreateChildFrameEvents: [] as Events.RenderFrameImplCreateChildFrame[],
    domLoadingEvents: [] as Events.DomLoading[],
    layoutImageUnsizedEvents: [] as Events.LayoutImageUnsized[],
    paintImageEvents: [] as Events.PaintImage[],
    remoteFonts: [] as RemoteFont[],
  };
}

export type LayoutShiftsData = ReturnType<typeof emptyData>;
type ScoredShift = Events.LayoutShift & {args: {data: Events.LayoutShiftData}};

let result = emptyData();
let shifts: ScoredShift[] = [];

export function reset(): void {
  result = emptyData();
  shifts = [];
}

export const {eventNames, handleEvent} = byName({
  LayoutShift(event) {
    const {data} = event.args;
    // A shift that answers the user's input is expected, and doesn't count.
    if (typeof data?.weighted_score_delta === 'number' && !data.had_recent_input) {
      // The check for a number above is what justifies this cast; later code adds up the scores
      // without testing for missing data.
      shifts.push(event as ScoredShift);
    }
  },
  PrePaint: event => result.prePaintEvents.push(event),
  LayoutInvalidationTracking: event => result.layoutInvalidationEvents.push(event),
  ScheduleStyleInvalidationTracking: event => result.scheduleStyleInvalidationEvents.push(event),
  'RenderFrameImpl::createChildFrame': event => result.renderFrameImplCreateChildFrameEvents.push(event),
  domLoading: event => result.domLoadingEvents.push(event),
  LayoutImageUnsized: event => result.layoutImageUnsizedEvents.push(event),
  PaintImage: event => result.paintImageEvents.push(event),
  BeginRemoteFontLoad: event =>
    result.remoteFonts.push({display: event.args.display, url: event.args.url, beginRemoteFontLoadEvent: event}),
  RemoteFontLoaded({args}) {
    // Several loads may have asked for the same URL, and each of them gets the name. The match is
    // made on arrival, so it reaches only loads that were stored before this event.
    for (const font of result.remoteFonts.filter(({url}) => url === args.url)) {
      font.name = args.name;
    }
  },
});

interface Session {
  shifts: ScoredShift[];
  navigation?: Events.NavigationStart;
}

/**
 * Needs shifts and navigations in time order. Shifts at 0, 0.8, 1.5 and 3 seconds give two
 * sessions, since the last pause is 1.5 seconds. Shifts every 0.9 seconds stay together up to 4.5
 * seconds; the one at 5.4 exceeds the five seconds allowed since the first.
 */
function splitIntoSessions(navigations: Events.NavigationStart[]): Session[] {
  const sessions: Session[] = [];
  for (const shift of shifts) {
    // The last navigation strictly before the shift. For a shift ahead of every navigation the
    // index is -1, which reads as undefined, and the session then has no navigation.
    const navigation = navigations[nearestIndexFromEnd(navigations, ({ts}) => ts < shift.ts) ?? -1];
    const open = sessions.at(-1);
    if (
      open &&
      open.navigation === navigation &&
      shift.ts - open.shifts[0].ts <= MAX_CLUSTER_DURATION &&
      shift.ts - open.shifts.at(-1)!.ts <= MAX_SHIFT_TIME_DELTA
    ) {
      open.shifts.push(shift);
    } else {
      sessions.push({shifts: [shift], navigation});
    }
  }
  return sessions;
}

function screenshotsAround(time: Micro): Events.SyntheticLayoutShift['parsedData']['screenshots'] {
  const all = Screenshots.allScreenshots(Screenshots.data());
  // When no screenshot is later than the shift, the index is the length of the list, so `before`
  // is the last screenshot and `after` is undefined. A screenshot taken at the very time of the
  // shift counts as before it.
  const index = nearestIndexFromBeginning(all, ({ts}) => ts > time) ?? all.length;
  return {before: all[index - 1], after: all[index]};
}

/**
 * Divides the cluster's window where the running score first reaches a worse class. With scores of
 * 0.05, 0.15 and 0.3 at 0, 1 and 2 seconds, 'good' lasts until 999,999 microseconds,
 * 'needsImprovement' from 1,000,000 to 1,999,999, and 'bad' from 2,000,000 to the end. A score
 * that jumps straight from good to bad leaves out the middle part.
 */
function scoreWindowsOf(events: Events.SyntheticLayoutShift[], {min, max}: TraceWindowMicro) {
  const firstRated = (rating: ScoreClassification) =>
    events.find(
      ({parsedData}) => scoreClassificationForLayoutShift(parsedData.cumulativeWeightedScoreInWindow) === rating,
    )?.ts;
  const ok = firstRated('ok');
  const bad = firstRated('bad');
  // If the very first shift is rated worse than good, `next` equals `start`; the maximum then
  // gives an empty window instead of one that ends before it begins.
  const until = (start: Micro, next?: Micro) =>
    traceWindowFromMicroSeconds(start, next === undefined ? max : Math.max(start, next - 1));
  return {
    good: until(min, ok ?? bad),
    ...(ok !== undefined && {needsImprovement: until(ok, bad)}),
    ...(bad !== undefined && {bad: until(bad)}),
  };
}

/** `limit` is where the next navigation or the end of the trace cuts the cluster short. */
function buildCluster({shifts, navigation}: Session, id: number, limit: Micro): Events.SyntheticLayoutShiftCluster {
  const navigationId = navigation?.args.data?.navigationId ?? Events.NO_NAVIGATION;
  // The total is needed before the events are made, because each event carries it next to its own
  // running score.
  const total = shifts.reduce((sum, shift) => sum + shift.args.data.weighted_score_delta, 0);
  let score = 0;
  const events = shifts.map(shift => {
    score += shift.args.data.weighted_score_delta;
    return SyntheticEventsManager.registerSyntheticEvent<Events.SyntheticLayoutShift>({
      ...shift,
      name: 'SyntheticLayoutShift',
      rawSourceEvent: shift,
      args: {frame: shift.args.frame, data: {...shift.args.data, rawEvent: shift, navigationId}},
      parsedData: {
        timeFromNavigation: navigation && shift.ts - navigation.ts,
        screenshots: screenshotsAround(shift.ts),
        cumulativeWeightedScoreInWindow: score,
        sessionWindowData: {cumulativeWindowScore: total, id},
      },
    });
  });
  const {ts, pid, tid} = events[0];
  const last = events.at(-1)!;
  // The earliest of three limits ends the window: for a single shift at 2 seconds and a navigation
  // at 10, these are 7, 3 and 10, so it ends at 3.
  const clusterWindow = traceWindowFromMicroSeconds(
    ts,
    Math.min(ts + MAX_CLUSTER_DURATION, last.ts + MAX_SHIFT_TIME_DELTA, limit),
  );
  // `dur` isn't cut by the limit, so it can reach beyond `clusterWindow`. Of equally bad shifts,
  // the first is the worst one.
  return {
    name: 'SyntheticLayoutShiftCluster',
    cat: '',
    ph: 'X',
    pid,
    tid,
    ts,
    dur: endOf(last) + MAX_SHIFT_TIME_DELTA - ts,
    events,
    navigationId,
    clusterWindow,
    clusterCumulativeScore: total,
    scoreWindows: scoreWindowsOf(events, clusterWindow),
    worstShiftEvent: events.reduce((worst, shift) =>
      shift.args.data.weighted_score_delta > worst.args.data.weighted_score_delta ? shift : worst,
    ),
  };
}

function addCluster(cluster: Events.SyntheticLayoutShiftCluster): void {
  const {events, clusterWindow} = cluster;
  result.clusters.push(cluster);
  appendTo(result.clustersByNavigationId, cluster.navigationId, cluster);
  // Of clusters with equal scores the earliest is kept, and a total of 0 never sets the number.
  if (cluster.clusterCumulativeScore > result.sessionMaxScore) {
    result.sessionMaxScore = cluster.clusterCumulativeScore;
    // The cluster is already in the list, so the length is its number counted from 1, the same id
    // that finalize gave its shifts.
    result.clsWindowID = result.clusters.length;
  }
  // Shifts of 0.1 at 1 second and 0.05 at 1.5 seconds give 0.1 at 1, 0.1 at 1, 0.15 at 1.5 and 0
  // at 2.5, if nothing cuts the window. The first time appears twice because the window starts
  // with the first shift.
  result.scoreRecords.push(
    {ts: clusterWindow.min, score: events[0].args.data.weighted_score_delta},
    ...events.map(({ts, parsedData}) => ({ts, score: parsedData.cumulativeWeightedScoreInWindow})),
    {ts: clusterWindow.max, score: 0},
  );
}

export function finalize(): void {
  const {layoutInvalidationEvents, scheduleStyleInvalidationEvents} = result;
  for (const list of [
    shifts,
    layoutInvalidationEvents,
    scheduleStyleInvalidationEvents,
    result.prePaintEvents,
    result.renderFrameImplCreateChildFrameEvents,
    result.domLoadingEvents,
    result.layoutImageUnsizedEvents,
    result.paintImageEvents,
  ]) {
    list.sort(byStartTime);
  }
  // These entries wrap their event and have no time of their own, so the common sort above can't
  // order them.
  result.remoteFonts.sort((a, b) => a.beginRemoteFontLoadEvent.ts - b.beginRemoteFontLoadEvent.ts);

  const {navigationsByFrameId, mainFrameId, traceBounds} = Meta.data();
  const navigations = navigationsByFrameId.get(mainFrameId) ?? [];
  result.scoreRecords.push({ts: traceBounds.min, score: 0});
  for (const [index, session] of splitIntoSessions(navigations).entries()) {
    // A session never spans a navigation, so the first one at or after its last shift is the one
    // that cuts it off.
    const nextNavigation = navigations.find(({ts}) => ts >= session.shifts.at(-1)!.ts);
    addCluster(buildCluster(session, index + 1, nextNavigation?.ts ?? traceBounds.max));
  }

  // The set removes nodes named more than once, be it by shifts or by invalidations. Ids that are
  // missing are dropped at the end.
  const nodeIds = new Set(shifts.flatMap(shift => shift.args.data.impacted_nodes?.map(node => node.node_id) ?? []));
  for (const invalidation of [...layoutInvalidationEvents, ...scheduleStyleInvalidationEvents]) {
    nodeIds.add(invalidation.args.data.nodeId);
  }
  result.backendNodeIds = [...nodeIds].filter(id => id !== undefined);
}

export function data(): LayoutShiftsData {
  return result;
}

export function deps(): string[] {
  return ['Screenshots', 'Meta'];
}
