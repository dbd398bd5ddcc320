/*
 * Models a timeline selection as either one event or a time range, with null standing for no
 * selection. The two kinds carry no tag: the guards tell them apart by which key the object has,
 * and selectionBounds relies on that to reduce either kind to a window in microseconds.
 */
import {traceWindowFromMicroSeconds, traceWindowFromMilliSeconds} from '#models/trace/helpers/Timing.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {Milli, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {timingsForOverlayEntry} from './overlays/OverlayRecords.ts';

export interface EventSelection {
  event: Event;
}

export interface RangeSelection {
  bounds: TraceWindowMicro;
}

export type TimelineSelection = EventSelection | RangeSelection;

export function eventSelection(event: Event): EventSelection {
  return {event};
}

/** @public */
export function rangeSelectionFromMilli(start: Milli, end: Milli): RangeSelection {
  return {bounds: traceWindowFromMilliSeconds(start, end)};
}

export function isEventSelection(selection: TimelineSelection | null): selection is EventSelection {
  // The null check has to come first, since `in` throws on null.
  return selection !== null && 'event' in selection;
}

export function isRangeSelection(selection: TimelineSelection | null): selection is RangeSelection {
  return selection !== null && 'bounds' in selection;
}

/** Whether both hold the same event. @public */
export function sameSelection(a: TimelineSelection | null, b: TimelineSelection | null): boolean {
  // Compares events by identity. Two range selections are never the same here, even with equal
  // bounds, and neither are two nulls.
  return isEventSelection(a) && isEventSelection(b) && a.event === b.event;
}

export function selectionBounds(selection: TimelineSelection): TraceWindowMicro {
  if (isRangeSelection(selection)) {
    return selection.bounds;
  }
  const {startTime, endTime} = timingsForOverlayEntry(selection.event);
  return traceWindowFromMicroSeconds(startTime, endTime);
}
