import {nearestIndexFromEnd} from '#core/platform/ArrayUtilities.ts';
import {
  type CallFrame,
  type Event,
  isFunctionCall,
  isLayout,
  isPhaseAsync,
  isProfileCall,
  isUpdateLayoutTree,
  type NavigationStart,
  objectIsCallFrame,
  type ProcessID,
  type ProfileID,
  type RecordedCallFrame,
  type SampleIndex,
  type SyntheticProfileCall,
  type ThreadID,
  type TraceFrame,
  type UpdateLayoutTree,
} from '#models/trace/types/Events.ts';
import {includesCategory} from '#models/trace/types/RuntimeCategories.ts';
import type {Micro, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {VISIBLE_EVENTS} from '#models/trace/types/VisibleEvents.ts';

/** @public */
export const VISIBLE_TRACE_EVENT_TYPES: ReadonlySet<string> = new Set(Object.keys(VISIBLE_EVENTS));

export function endOf(event: Event): Micro {
  return event.ts + (event.dur ?? 0);
}

// Order

/** Trace order: by start, and what encloses before what it encloses. */
export function eventTimeComparator(a: Event, b: Event): number {
  return a.ts - b.ts || (b.dur ?? 0) - (a.dur ?? 0) || Number(isProfileCall(b)) - Number(isProfileCall(a));
}

export function sortTraceEventsInPlace<T extends Event>(events: T[]): T[] {
  return events.sort(eventTimeComparator);
}

/** Merges two lists that are in trace order; on a tie the first list goes first. */
export function mergeEventsInOrder<A extends Event, B extends Event>(
  first: readonly A[],
  second: readonly B[],
): Array<A | B> {
  const merged: Array<A | B> = [];
  let i = 0;
  let j = 0;
  while (i < first.length && j < second.length) {
    merged.push(eventTimeComparator(first[i], second[j]) <= 0 ? first[i++] : second[j++]);
  }
  return merged.concat(first.slice(i), second.slice(j));
}

export interface ForEachEventConfig {
  onStartEvent(event: Event): void;
  onEndEvent(event: Event): void;
  /** Events without a duration go here, and nowhere else. */
  onInstantEvent?(event: Event): void;
  eventFilter?(event: Event): boolean;
  startTime?: Micro;
  endTime?: Micro;
  ignoreAsyncEvents?: boolean;
}

/** Walks events that are in trace order. Each end that is reported belongs to the latest start that is still open. */
export function forEachEvent(events: readonly Event[], config: ForEachEventConfig): void {
  const {startTime = -Infinity, endTime = Infinity} = config;
  const open: Event[] = [];
  for (const event of events) {
    if (event.ts > endTime) {
      break;
    }
    if (endOf(event) < startTime || (config.ignoreAsyncEvents && isPhaseAsync(event.ph))) {
      continue;
    }
    while (open.length && endOf(open[open.length - 1]) <= event.ts) {
      config.onEndEvent(open.pop()!);
    }
    if (config.eventFilter && !config.eventFilter(event)) {
      continue;
    }
    if (event.dur) {
      config.onStartEvent(event);
      open.push(event);
    } else {
      config.onInstantEvent?.(event);
    }
  }
  while (open.length) {
    config.onEndEvent(open.pop()!);
  }
}

// Stacks and locations

/** The stack as it was recorded. Only that of a profile call counts lines and columns from 0. */
export function stackTraceInEvent(event: Event): RecordedCallFrame[] | null {
  const stack =
    event.args?.data?.stackTrace ??
    event.args?.stackTrace ??
    (isUpdateLayoutTree(event) || isLayout(event) ? event.args.beginData?.stackTrace : undefined);
  if (stack) {
    return Array.isArray(stack) && stack.every(Boolean) ? stack : null;
  }
  const frame = isFunctionCall(event) ? event.args.data : isProfileCall(event) ? event.callFrame : undefined;
  if (!frame || !objectIsCallFrame(frame)) {
    return null;
  }
  const {columnNumber, lineNumber, url, scriptId, functionName} = frame as RecordedCallFrame;
  return [{columnNumber, lineNumber, url, scriptId, functionName}];
}

/** 0 means "unknown" where the count starts at 1, and stays. */
function fromZero(position: number): number {
  return position > 0 ? position - 1 : position;
}

export function getZeroIndexedStackTraceForEvent(event: Event): CallFrame[] | null {
  const countsFromZero = isProfileCall(event) || event.name === 'JSSample';
  return (
    stackTraceInEvent(event)?.map(frame => ({
      ...frame,
      scriptId: String(frame.scriptId),
      lineNumber: countsFromZero ? frame.lineNumber : fromZero(frame.lineNumber),
      columnNumber: countsFromZero ? frame.columnNumber : fromZero(frame.columnNumber),
    })) ?? null
  );
}

/** Of the code that the event itself ran or compiled. */
export function getZeroIndexedLineAndColumnForEvent(event: Event): {lineNumber?: number; columnNumber?: number} {
  if (isProfileCall(event)) {
    const {lineNumber, columnNumber} = event.callFrame;
    return {lineNumber, columnNumber};
  }
  const {lineNumber, columnNumber} = event.args?.data ?? {};
  return {
    ...(typeof lineNumber === 'number' && {lineNumber: fromZero(lineNumber)}),
    ...(typeof columnNumber === 'number' && {columnNumber: fromZero(columnNumber)}),
  };
}

export function isMatchingCallFrame(a: RecordedCallFrame, b: RecordedCallFrame): boolean {
  return (
    a.lineNumber === b.lineNumber &&
    a.columnNumber === b.columnNumber &&
    a.url === b.url &&
    String(a.scriptId) === String(b.scriptId)
  );
}

export function makeProfileCall(
  node: {id: number; callFrame: CallFrame},
  profileId: ProfileID,
  sampleIndex: SampleIndex,
  ts: Micro,
  pid: ProcessID,
  tid: ThreadID,
): SyntheticProfileCall {
  const {id: nodeId, callFrame} = node;
  return {
    cat: '',
    name: 'ProfileCall',
    ph: 'X',
    pid,
    tid,
    ts,
    dur: 0,
    args: {},
    nodeId,
    callFrame,
    sampleIndex,
    profileId,
  };
}

// What an event belongs to

/** A category that is written with our word ("rorezuvu.timeline") is found under the word of any runtime. */
export function eventHasCategory(event: Event, category: string): boolean {
  return includesCategory(event.cat, category);
}

export function isTopLevelEvent(event: Event): boolean {
  return (
    (event.name === 'RunTask' && eventHasCategory(event, 'disabled-by-default-rorezuvu.timeline')) ||
    (event.name === 'JSRoot' && event.cat === 'toplevel')
  );
}

export function frameIDForEvent({args}: Event): string | null {
  const frame = args?.beginData?.frame ?? args?.data?.frame ?? args?.frame;
  return typeof frame === 'string' ? frame : null;
}

/** The last navigation of the frame that didn't start after the event. */
export function getNavigationForTraceEvent(
  event: Event,
  frameId: string,
  navigationsByFrameId: ReadonlyMap<string, NavigationStart[]>,
): NavigationStart | null {
  const navigations = navigationsByFrameId.get(frameId) ?? [];
  const index = nearestIndexFromEnd(navigations, navigation => navigation.ts <= event.ts);
  return index === null ? null : navigations[index];
}

/** By frame id, then by process: when that process rendered the frame. */
export type RendererProcessesByFrame = Map<
  string,
  Map<ProcessID, Array<{frame: TraceFrame; window: TraceWindowMicro}>>
>;

export function activeURLForFrameAtTime(
  frameId: string,
  time: Micro,
  byFrame: RendererProcessesByFrame,
): string | null {
  for (const stretches of byFrame.get(frameId)?.values() ?? []) {
    const stretch = stretches.find(({window}) => time >= window.min && time <= window.max);
    if (stretch) {
      return stretch.frame.url;
    }
  }
  return null;
}

/** The host of the URL, without a leading "www.". */
export function extractOriginFromTrace(url: string): string | null {
  return (URL.canParse(url) && new URL(url).host.replace(/^www\./, '')) || null;
}

interface WithStyleRecalculations {
  Renderer: {processes: Map<ProcessID, {threads: Map<ThreadID, {updateLayoutTreeEvents: UpdateLayoutTree[]}>}>};
}

/** The style recalculations of all threads that start in the range, in trace order. @public */
export function findUpdateLayoutTreeEvents(
  parsedTrace: WithStyleRecalculations,
  startTime: Micro,
  endTime: Micro = Infinity,
): UpdateLayoutTree[] {
  const threads = [...parsedTrace.Renderer.processes.values()].flatMap(process => [...process.threads.values()]);
  return sortTraceEventsInPlace(
    threads.flatMap(thread => thread.updateLayoutTreeEvents.filter(({ts}) => ts >= startTime && ts <= endTime)),
  );
}
