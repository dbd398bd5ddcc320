import type {Event, NavigationStart} from '#models/trace/types/Events.ts';
import type {Micro, Milli, Seconds, TraceWindowMicro, TraceWindowMilli} from '#models/trace/types/Timing.ts';
import {endOf, frameIDForEvent, getNavigationForTraceEvent} from './Trace.ts';

export const milliToMicro = (value: Milli): Micro => value * 1000;
export const microToMilli = (value: Micro): Milli => value / 1000;
export const secondsToMicro = (value: Seconds): Micro => value * 1_000_000;
export const microToSeconds = (value: Micro): Seconds => value / 1_000_000;

export function traceWindowFromMicroSeconds(min: Micro, max: Micro): TraceWindowMicro {
  return {min, max, range: max - min};
}

/** Takes milliseconds and gives microseconds. */
export function traceWindowFromMilliSeconds(min: Milli, max: Milli): TraceWindowMicro {
  return traceWindowFromMicroSeconds(milliToMicro(min), milliToMicro(max));
}

export function traceWindowMilliSeconds({min, max, range}: TraceWindowMicro): TraceWindowMilli {
  return {min: microToMilli(min), max: microToMilli(max), range: microToMilli(range)};
}

/** @public */
export const traceWindowMicroSecondsToMilliSeconds = traceWindowMilliSeconds;

export interface EventTimingsData<Unit extends number> {
  startTime: Unit;
  endTime: Unit;
  duration: Unit;
}

export function eventTimingsMicroSeconds({ts, dur = 0}: Event): EventTimingsData<Micro> {
  return {startTime: ts, endTime: ts + dur, duration: dur};
}

export function eventTimingsMilliSeconds({ts, dur = 0}: Event): EventTimingsData<Milli> {
  return {startTime: microToMilli(ts), endTime: microToMilli(ts + dur), duration: microToMilli(dur)};
}

/** Whether any part of the event lies in the window. Here and below, a window includes both its ends. */
export function eventIsInBounds(event: Event, bounds: TraceWindowMicro): boolean {
  return event.ts <= bounds.max && endOf(event) >= bounds.min;
}

export function timestampIsInBounds(bounds: TraceWindowMicro, timestamp: Micro): boolean {
  return timestamp >= bounds.min && timestamp <= bounds.max;
}

/** Whether the two overlap. */
export function boundsIncludeTimeRange({
  bounds,
  timeRange,
}: {
  bounds: TraceWindowMicro;
  timeRange: TraceWindowMicro;
}): boolean {
  return timeRange.min <= bounds.max && timeRange.max >= bounds.min;
}

export function windowFitsInsideBounds({
  window,
  bounds,
}: {
  window: TraceWindowMicro;
  bounds: TraceWindowMicro;
}): boolean {
  return window.min >= bounds.min && window.max <= bounds.max;
}

/** Adds the percentage of its range on each side. The result is at least 1 ms wide, if the bounds have the room. */
export function expandWindowByPercentOrToOneMillisecond(
  window: TraceWindowMicro,
  bounds: TraceWindowMicro,
  percent: number,
): TraceWindowMicro {
  const least = milliToMicro(1);
  const margin = Math.max((window.range * percent) / 100, (least - window.range) / 2);
  const min = Math.max(bounds.min, Math.min(window.min - margin, bounds.max - least));
  return traceWindowFromMicroSeconds(min, Math.min(bounds.max, Math.max(window.max + margin, min + least)));
}

/** The time since the navigation that the event belongs to, or else since the start of the trace. */
export function timeStampForEventAdjustedByClosestNavigation(
  event: Event,
  traceBounds: TraceWindowMicro,
  navigationsByNavigationId: ReadonlyMap<string, NavigationStart>,
  navigationsByFrameId: ReadonlyMap<string, NavigationStart[]>,
): Micro {
  const navigation =
    navigationsByNavigationId.get(event.args?.data?.navigationId ?? '') ??
    getNavigationForTraceEvent(event, frameIDForEvent(event) ?? '', navigationsByFrameId);
  return event.ts - (navigation?.ts ?? traceBounds.min);
}
