/*
 * Adds up the time of trace events by category, for a time range or for one event with its
 * descendants. Range queries turn the event array into sorted stretches with running sums, kept
 * per array, so a query needs just two binary searches per category. Queries for one event walk
 * its call tree instead. In both, the panel's filters decide which events count, and a hidden
 * event's time goes to the visible one around it. Event times are microseconds, category sums
 * milliseconds.
 */
import {upperBound} from '#core/platform/ArrayUtilities.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {endOf, forEachEvent} from '#models/trace/helpers/Trace.ts';
import {visibleSelfTime} from '#models/trace/helpers/TreeHelpers.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {Micro, Milli} from '#models/trace/types/Timing.ts';
import {PanelTraceFilters} from '../PanelTraceFilters.ts';
import {eventStyle} from '../TimelineUIUtils.ts';
import type {EventCategory} from '../utils/EntryStyles.ts';

export type CategoryStats = Partial<Record<EventCategory, Milli>>;

/** The stretches in which one category ran, each with the sum of those before it. */
interface Series {
  /**
   * The three arrays run in parallel: one index describes one stretch. Stretches are disjoint and
   * ascending, which the binary search in timeUntil relies on.
   */
  starts: Micro[];
  ends: Micro[];
  sumsBefore: Micro[];
}

const emptySeries = (): Series => ({starts: [], ends: [], sumsBefore: []});
const breakdowns = new WeakMap<readonly Event[], Map<EventCategory, Series>>();

/**
 * Sweeps over starts and ends and charges the time since the last boundary to the innermost open
 * event. A scripting event from 0 to 10 with a rendering event from 4 to 6 inside gives scripting
 * the stretches 0–4 and 6–10 with sumsBefore 0 and 4, and rendering 4–6.
 */
function buildBreakdown(events: readonly Event[]): Map<EventCategory, Series> {
  const breakdown = new Map<EventCategory, Series>();
  const stack: EventCategory[] = [];
  let last = -Infinity;
  const advanceTo = (time: Micro): void => {
    if (stack.length && time > last) {
      const {starts, ends, sumsBefore} = getWithDefault(breakdown, stack.at(-1)!, emptySeries);
      const index = ends.length - 1;
      // A stretch that begins where the category's last one ended extends it, so nested events of
      // one category don't split it.
      if (ends[index] === last) {
        ends[index] = time;
      } else {
        sumsBefore.push(index < 0 ? 0 : sumsBefore[index] + ends[index] - starts[index]);
        starts.push(last);
        ends.push(time);
      }
    }
    // Never moves back, so no moment is counted twice even if an event ends after its parent.
    last = Math.max(last, time);
  };
  forEachEvent(events, {
    eventFilter: event => PanelTraceFilters.instance().isVisible(event),
    onStartEvent(event) {
      advanceTo(event.ts);
      stack.push(eventStyle(event).category.name);
    },
    onEndEvent(event) {
      advanceTo(endOf(event));
      stack.pop();
    },
  });
  return breakdown;
}

function timeUntil({starts, ends, sumsBefore}: Series, time: Micro): Micro {
  const index = upperBound(starts, time, (a, b) => a - b) - 1;
  // The minimum covers a time in the gap after a stretch. With stretches 0–4 and 6–10, time 5
  // gives 0 + 4 - 0 = 4, and time 8 gives 4 + 8 - 6 = 6.
  return index < 0 ? 0 : sumsBefore[index] + Math.min(time, ends[index]) - starts[index];
}

/** What no event covers is "idle". Only the first call for an array walks its events. */
export function statsForTimeRange(events: readonly Event[], start: Milli, end: Milli): CategoryStats {
  const stats: CategoryStats = {};
  let busy = 0;
  for (const [category, series] of getWithDefault(breakdowns, events, buildBreakdown)) {
    // Time of events in the idle category is left out of busy and so ends up in the remainder
    // below.
    if (category !== 'idle') {
      stats[category] = (timeUntil(series, end * 1000) - timeUntil(series, start * 1000)) / 1000;
      busy += stats[category];
    }
  }
  return {...stats, idle: Math.max(0, end - start - busy)};
}

/** The event's node in its track's call tree. Undefined for tracks that don't nest their entries. */
function treeNodeOf({Renderer, Samples, ExtensionTraceData}: ParsedTrace, event: Event) {
  return Renderer.entryToNode.get(event) ?? Samples.entryToNode.get(event) ?? ExtensionTraceData.entryToNode.get(event);
}

/** What the event took without the visible events inside it. */
export function selfTimeOfEvent(trace: ParsedTrace, event: Event): Micro {
  const node = treeNodeOf(trace, event);
  return node ? visibleSelfTime(node, entry => PanelTraceFilters.instance().isVisible(entry)) : (event.dur ?? 0);
}

/** The self times of the event and of all that ran inside it; null when nothing did. */
export function aggregatedStatsForTraceEvent(trace: ParsedTrace, event: Event): CategoryStats | null {
  const root = treeNodeOf(trace, event);
  const isVisible = (entry: Event): boolean => PanelTraceFilters.instance().isVisible(entry);
  const stats: CategoryStats = {};
  let hasChildren = false;
  const pending = root ? [root] : [];
  for (let node = pending.pop(); node; node = pending.pop()) {
    // A hidden node adds nothing itself, but its children are still visited. The root counts even
    // when it is hidden, since it is the event asked about.
    const selfTime = node === root || isVisible(node.entry) ? visibleSelfTime(node, isVisible) : 0;
    if (selfTime) {
      const {name} = eventStyle(node.entry).category;
      stats[name] = (stats[name] ?? 0) + selfTime / 1000;
      hasChildren ||= node !== root;
    }
    for (const child of node.children) {
      pending.push(child);
    }
  }
  return hasChildren ? stats : null;
}
