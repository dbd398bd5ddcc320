/*
 * Marks trace events that ran too long or forced a layout, and files each mark both by event and
 * by kind. handleEvent judges tasks and idle callbacks at once and stores each genuine event under
 * its process and thread. Forced reflows need a whole thread in time order, so finalize works them
 * out afterwards and then adds the slow interactions, which the UserInteractions handler must have
 * found by then. A call to reset starts a new trace.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import {endOf, sortTraceEventsInPlace} from '#models/trace/helpers/Trace.ts';
import {
  type Event,
  isFireIdleCallback,
  JS_ENTRY_POINT_NAMES,
  type ProcessID,
  type ThreadID,
} from '#models/trace/types/Events.ts';
import {isGenuine} from '#models/trace/types/KnownEvents.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {appendTo} from './Handler.ts';
import * as UserInteractions from './UserInteractionsHandler.ts';

export type Warning = 'LONG_TASK' | 'IDLE_CALLBACK_OVER_TIME' | 'FORCED_REFLOW' | 'LONG_INTERACTION';

export interface WarningsData {
  perEvent: Map<Event, Warning[]>;
  perWarning: Map<Warning, Event[]>;
}

export const LONG_MAIN_THREAD_TASK_THRESHOLD: Micro = 50_000;
/** For all the reflows that one task forces, together. */
export const FORCED_REFLOW_THRESHOLD: Micro = 30_000;

const REFLOW_NAMES = new Set(['Layout', 'UpdateLayoutTree']);

let result: WarningsData = {perEvent: new Map(), perWarning: new Map()};
const eventsByThread = new Map<ProcessID, Map<ThreadID, Event[]>>();

export function reset(): void {
  // New maps rather than cleared ones, so that a result already handed out by data keeps its
  // contents.
  result = {perEvent: new Map(), perWarning: new Map()};
  eventsByThread.clear();
}

function warn(event: Event, warning: Warning): void {
  appendTo(result.perEvent, event, warning);
  appendTo(result.perWarning, warning, event);
}

export const eventNames = ['RunTask', 'FireIdleCallback', ...REFLOW_NAMES, ...JS_ENTRY_POINT_NAMES];

const noThreads = () => new Map<ThreadID, Event[]>();

export function handleEvent(event: Event): void {
  if (!isGenuine(event)) {
    return;
  }
  const {name, dur = 0} = event;
  appendTo(getWithDefault(eventsByThread, event.pid, noThreads), event.tid, event);
  // The limit itself is still allowed: 50,000 microseconds get no mark, 50,001 do.
  if (name === 'RunTask' && dur > LONG_MAIN_THREAD_TASK_THRESHOLD) {
    warn(event, 'LONG_TASK');
  } else if (isFireIdleCallback(event) && microToMilli(dur) > event.args.data.allottedMilliseconds) {
    warn(event, 'IDLE_CALLBACK_OVER_TIME');
  }
}

/** A reflow is forced when it happens inside a script of the same thread. */
function findForcedReflows(events: Event[]): void {
  // Both ends start at minus infinity, so the first event opens a task and no reflow counts before
  // a script has been seen.
  let taskEnd = -Infinity;
  let scriptEnd = -Infinity;
  const reflows: Event[] = [];
  const judgeTask = () => {
    if (reflows.reduce((sum, {dur = 0}) => sum + dur, 0) >= FORCED_REFLOW_THRESHOLD) {
      for (const reflow of reflows) {
        warn(reflow, 'FORCED_REFLOW');
      }
    }
    reflows.length = 0;
  };
  for (const event of sortTraceEventsInPlace(events)) {
    if (event.ts >= taskEnd) {
      judgeTask();
      taskEnd = endOf(event);
    }
    if (JS_ENTRY_POINT_NAMES.has(event.name)) {
      // A nested script that ends early must not cut short the one around it, hence the maximum.
      scriptEnd = Math.max(scriptEnd, endOf(event));
    } else if (event.ts < scriptEnd && REFLOW_NAMES.has(event.name)) {
      reflows.push(event);
    }
  }
  // No later event closes the last task, so it is judged here.
  judgeTask();
}

export function finalize(): void {
  for (const threads of eventsByThread.values()) {
    for (const events of threads.values()) {
      if (events.some(({name}) => REFLOW_NAMES.has(name))) {
        findForcedReflows(events);
      }
    }
  }
  for (const interaction of UserInteractions.data().interactionsOverThreshold) {
    warn(interaction, 'LONG_INTERACTION');
  }
}

export function data(): WarningsData {
  return result;
}

export function deps(): string[] {
  return ['UserInteractions'];
}
