/*
 * Assigns tracked invalidations to the style recalculation or layout that dealt with them. While
 * events arrive they are grouped by frame, apart for style and for layout, and finalize sorts each
 * group and walks invalidations and updates side by side. Results exist only after finalize has
 * run.
 */
import {byStartTime} from '#models/trace/helpers/AsyncPairs.ts';
import {endOf, frameIDForEvent} from '#models/trace/helpers/Trace.ts';
import {type Configuration, defaults} from '#models/trace/types/Configuration.ts';
import type {Event, InvalidationTrackingEvent} from '#models/trace/types/Events.ts';
import {appendTo, byName, forNames} from './Handler.ts';

/** What made a layout or a style recalculation necessary. */
export interface InvalidationsData {
  /** The first ones, as many as the configuration allows. */
  invalidationsForEvent: Map<Event, InvalidationTrackingEvent[]>;
  invalidationCountForEvent: Map<Event, number>;
}

const emptyData = (): InvalidationsData => ({invalidationsForEvent: new Map(), invalidationCountForEvent: new Map()});

let result = emptyData();
/**
 * This outlives reset: a configured limit stays in force for later traces until handleUserConfig
 * sets another.
 */
let limit = defaults().maxInvalidationEventsPerEvent;

interface ByFrame {
  invalidations: Map<string | null, InvalidationTrackingEvent[]>;
  updates: Map<string | null, Event[]>;
}

const nothingYet = (): ByFrame => ({invalidations: new Map(), updates: new Map()});
let style = nothingYet();
let layout = nothingYet();

export function handleUserConfig(config: Configuration): void {
  limit = config.maxInvalidationEventsPerEvent;
}

export function reset(): void {
  result = emptyData();
  style = nothingYet();
  layout = nothingYet();
}

export const {eventNames, handleEvent} = byName({
  ...forNames(
    ['ScheduleStyleInvalidationTracking', 'StyleRecalcInvalidationTracking', 'StyleInvalidatorInvalidationTracking'],
    event => appendTo(style.invalidations, frameIDForEvent(event), event),
  ),
  LayoutInvalidationTracking: event => appendTo(layout.invalidations, frameIDForEvent(event), event),
  UpdateLayoutTree: event => appendTo(style.updates, frameIDForEvent(event), event),
  Layout: event => appendTo(layout.updates, frameIDForEvent(event), event),
});

/** An update deals with all that was invalidated until it ends, also by itself. */
function assign(invalidations: InvalidationTrackingEvent[], updates: Event[]): void {
  // The position is kept from one update to the next, so an invalidation is assigned at most once.
  // With invalidations at 10, 20 and 30 and updates ending at 25 and 40, the first update gets two
  // and the second gets one. Both lists must be sorted by time.
  let next = 0;
  for (const update of updates) {
    const first = next;
    while (next < invalidations.length && invalidations[next].ts <= endOf(update)) {
      next++;
    }
    if (next > first) {
      // The list is cut but the count is not: five invalidations under a limit of 2 give a list of
      // 2 and a count of 5.
      result.invalidationsForEvent.set(update, invalidations.slice(first, Math.min(next, first + limit)));
      result.invalidationCountForEvent.set(update, next - first);
    }
  }
}

export function finalize(): void {
  for (const {invalidations, updates} of [style, layout]) {
    for (const [frame, ofFrame] of invalidations) {
      // Invalidations of a frame without updates are assigned to nothing, as are those later than
      // the end of its last update.
      assign(ofFrame.sort(byStartTime), updates.get(frame)?.sort(byStartTime) ?? []);
    }
  }
}

export function data(): InvalidationsData {
  return result;
}
