/*
 * Links each style recalculation to the selector timings reported for it. Events are only
 * collected while the trace is read; finalize sorts them and walks them once, remembering for each
 * thread the latest recalculation until a statistics event claims it. A recalculation without
 * statistics gets no entry in the map.
 */
import {sortTraceEventsInPlace} from '#models/trace/helpers/Trace.ts';
import type {SelectorStats, SelectorTiming, UpdateLayoutTree} from '#models/trace/types/Events.ts';
import {byName, forNames, threadKey} from './Handler.ts';

export interface SelectorStatsData {
  dataForUpdateLayoutEvent: Map<UpdateLayoutTree, {timings: SelectorTiming[]}>;
}

const emptyData = (): SelectorStatsData => ({dataForUpdateLayoutEvent: new Map()});

let result = emptyData();
let events: Array<UpdateLayoutTree | SelectorStats> = [];

export function reset(): void {
  result = emptyData();
  events = [];
}

export const {eventNames, handleEvent} = byName(
  forNames(['UpdateLayoutTree', 'SelectorStats'], event => events.push(event)),
);

function withRejectPercentage(timing: Omit<SelectorTiming, 'reject_percentage'>): SelectorTiming {
  // With 50 attempts, 10 matches and 30 fast rejects, the result is 30 / 40, or 75%. Without
  // misses it is 0, which avoids dividing by zero.
  const misses = timing.match_attempts - timing.match_count;
  return {...timing, reject_percentage: misses > 0 ? (timing.fast_reject_count / misses) * 100 : 0};
}

export function finalize(): void {
  // The statistics follow the recalculation that they are about.
  const lastUpdate = new Map<string, UpdateLayoutTree>();
  for (const event of sortTraceEventsInPlace(events)) {
    const thread = threadKey(event);
    const update = lastUpdate.get(thread);
    if (event.name === 'UpdateLayoutTree') {
      lastUpdate.set(thread, event);
    } else if (update) {
      const timings = event.args.selector_stats.selector_timings?.map(withRejectPercentage) ?? [];
      result.dataForUpdateLayoutEvent.set(update, {timings});
      // Further statistics are then ignored until the thread recalculates again.
      lastUpdate.delete(thread);
    }
  }
}

export function data(): SelectorStatsData {
  return result;
}
