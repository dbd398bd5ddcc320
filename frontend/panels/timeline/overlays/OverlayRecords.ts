/*
 * Describes what can be drawn over the charts as plain records, told apart in code by their type
 * field, and answers questions about a record without touching the DOM. A record names trace
 * events, time bounds or both, and the helpers reduce these step by step: to the events that it
 * rests on, then to the times that it covers, then to a single window around several records.
 * Times are in microseconds throughout. Code elsewhere switches on the type, so a new kind has to
 * be fitted into the helpers as well as into the union.
 */
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {
  type EventTimingsData,
  eventTimingsMicroSeconds,
  traceWindowFromMicroSeconds,
} from '#models/trace/helpers/Timing.ts';
import * as Events from '#models/trace/types/Events.ts';
import type {EntriesLinkAnnotation} from '#models/trace/types/File.ts';
import type {Micro, TraceWindowMicro} from '#models/trace/types/Timing.ts';

// What is to be drawn over the flame charts. The records are mutable and are told apart by identity.

export type ChartName = 'main' | 'network';

export interface EntrySelected {
  type: 'ENTRY_SELECTED';
  entry: Events.Event;
}

export interface EntryOutline {
  type: 'ENTRY_OUTLINE';
  entry: Events.Event;
  outlineReason: 'ERROR' | 'INFO';
}

export interface TimeRangeLabel {
  type: 'TIME_RANGE';
  bounds: TraceWindowMicro;
  label: string;
  showDuration: boolean;
}

export interface EntryLabel {
  type: 'ENTRY_LABEL';
  entry: Events.Event;
  label: string;
}

/**
 * Without entryTo the link is still being made, and state tells how far that has come.
 */
export interface EntriesLink {
  type: 'ENTRIES_LINK';
  state: EntriesLinkAnnotation['state'];
  entryFrom: Events.Event;
  entryTo?: Events.Event;
}

export interface BreakdownSection {
  bounds: TraceWindowMicro;
  /** A text, or anything that a template can render. */
  label: unknown;
  showDuration: boolean;
}

export interface TimespanBreakdown {
  type: 'TIMESPAN_BREAKDOWN';
  /** In time order. */
  sections: BreakdownSection[];
  entry?: Events.Event;
  /** Without it the breakdown stands at the bottom of the charts. */
  renderLocation?: 'BELOW_EVENT' | 'ABOVE_EVENT';
}

export interface TimestampMarker {
  type: 'TIMESTAMP_MARKER';
  timestamp: Micro;
}

/**
 * The bounds give the horizontal extent and the entry gives the row, so the two may differ in
 * time.
 */
export interface CandyStripedTimeRange {
  type: 'CANDY_STRIPED_TIME_RANGE';
  bounds: TraceWindowMicro;
  entry: Events.Event;
}

export interface TimingsMarkerFieldResult {
  value: Micro;
  pageScope: string;
}

export interface TimingsMarker {
  type: 'TIMINGS_MARKER';
  /** Page-load markers at nearly the same time. */
  entries: Events.Event[];
  entryToFieldResult: Map<Events.Event, TimingsMarkerFieldResult>;
  /** Counted from the navigation that the markers belong to. */
  adjustedTimestamp: Micro;
}

export type TimelineOverlay =
  | EntrySelected
  | EntryOutline
  | TimeRangeLabel
  | EntryLabel
  | EntriesLink
  | TimespanBreakdown
  | TimestampMarker
  | CandyStripedTimeRange
  | TimingsMarker;

export type OverlayType = TimelineOverlay['type'];

export interface TimelineOverlaySetOptions {
  /** Zooms to the overlays. */
  updateTraceWindow: boolean;
}

export function chartForEntry(entry: Events.Event): ChartName {
  return Events.isNetworkTrackEntry(entry) ? 'network' : 'main';
}

/** There is at most one overlay of such a kind. */
export function overlayTypeIsSingleton(type: OverlayType): boolean {
  return type === 'TIMESTAMP_MARKER' || type === 'ENTRY_SELECTED';
}

export function overlayIsSingleton({type}: TimelineOverlay): boolean {
  return overlayTypeIsSingleton(type);
}

/**
 * Legacy frames carry their own start, end and duration, which are copied out; other events go
 * through the shared helper.
 */
export function timingsForOverlayEntry(entry: Events.Event): EventTimingsData<Micro> {
  return Events.isLegacyTimelineFrame(entry)
    ? {startTime: entry.startTime, endTime: entry.endTime, duration: entry.duration}
    : eventTimingsMicroSeconds(entry);
}

export function entriesForOverlay(overlay: TimelineOverlay): Events.Event[] {
  switch (overlay.type) {
    case 'TIME_RANGE':
    case 'TIMESTAMP_MARKER':
      return [];
    case 'ENTRIES_LINK':
      return overlay.entryTo ? [overlay.entryFrom, overlay.entryTo] : [overlay.entryFrom];
    case 'TIMINGS_MARKER':
      // Copied, so that a caller that sorts or trims the result leaves the record alone.
      return [...overlay.entries];
    // The remaining kinds keep their event in entry, which only a breakdown may lack.
    default:
      return overlay.entry ? [overlay.entry] : [];
  }
}

function timesOf(overlay: TimelineOverlay): Micro[] {
  if (overlay.type === 'TIMESTAMP_MARKER') {
    return [overlay.timestamp];
  }
  // Only the start of the first entry counts, as that is where the marker is drawn.
  if (overlay.type === 'TIMINGS_MARKER') {
    return [timingsForOverlayEntry(overlay.entries[0]).startTime];
  }
  // A record with bounds of its own is treated as a single section, so ranges and breakdowns share
  // the code below. A candy-striped range adds its entry's times as well as its bounds.
  const sections = overlay.type === 'TIMESPAN_BREAKDOWN' ? overlay.sections : 'bounds' in overlay ? [overlay] : [];
  return [
    ...entriesForOverlay(overlay)
      .map(timingsForOverlayEntry)
      .flatMap(({startTime, endTime}) => [startTime, endTime]),
    ...sections.flatMap(({bounds}) => [bounds.min, bounds.max]),
  ];
}

/** Null when the overlays cover no time at all. */
export function traceWindowContainingOverlays(overlays: readonly TimelineOverlay[]): TraceWindowMicro | null {
  // Sorted by number, because the default sort compares as text and would put 1000 before 200. A
  // label on an event from 100 to 250 and a marker at 400 give a window from 100 to 400.
  const times = overlays.flatMap(timesOf).sort((a, b) => a - b);
  return times.length ? traceWindowFromMicroSeconds(times[0], times.at(-1)!) : null;
}

/**
 * The type demands a key for each kind except the outline, whose context depends on its reason.
 * Null means that the kind has no log context.
 */
const LOG_CONTEXTS: Record<Exclude<OverlayType, 'ENTRY_OUTLINE'>, string | null> = {
  ENTRY_SELECTED: null,
  ENTRY_LABEL: 'timeline.overlays.entry-label',
  ENTRIES_LINK: 'timeline.overlays.entries-link',
  TIME_RANGE: 'timeline.overlays.time-range',
  TIMESPAN_BREAKDOWN: 'timeline.overlays.timespan-breakdown',
  TIMESTAMP_MARKER: 'timeline.overlays.cursor-timestamp-marker',
  CANDY_STRIPED_TIME_RANGE: 'timeline.overlays.candy-striped-time-range',
  TIMINGS_MARKER: 'timeline.overlays.timings-marker',
};

export function jsLogContext(overlay: TimelineOverlay): string | null {
  if (overlay.type === 'ENTRY_OUTLINE') {
    return `timeline.overlays.entry-outline-${toKebabCase(overlay.outlineReason)}`;
  }
  // A link has a context only while it is connected, not while the user is still making it.
  return overlay.type === 'ENTRIES_LINK' && overlay.state !== 'connected' ? null : LOG_CONTEXTS[overlay.type];
}
