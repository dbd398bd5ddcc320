import {byStartTime} from '#models/trace/helpers/AsyncPairs.ts';
import {frameIDForEvent} from '#models/trace/helpers/Trace.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {appendTo, byName, forNames} from './Handler.ts';

/** Which event asked for the work that another one did. */
export interface InitiatorsData {
  eventToInitiator: Map<Event, Event>;
  initiatorToEvents: Map<Event, Event[]>;
}

const emptyData = (): InitiatorsData => ({eventToInitiator: new Map(), initiatorToEvents: new Map()});

let result = emptyData();
let events: Event[] = [];

/** The name of the request for each kind of work. */
const INITIATOR_NAMES = {
  TimerFire: 'TimerInstall',
  FireAnimationFrame: 'RequestAnimationFrame',
  FireIdleCallback: 'RequestIdleCallback',
  UpdateLayoutTree: 'ScheduleStyleRecalculation',
  Layout: 'InvalidateLayout',
} as const;
type WorkName = keyof typeof INITIATOR_NAMES;

export function reset(): void {
  result = emptyData();
  events = [];
}

export const {eventNames, handleEvent} = byName(
  forNames([...(Object.keys(INITIATOR_NAMES) as WorkName[]), ...Object.values(INITIATOR_NAMES)], event =>
    events.push(event),
  ),
);

export function finalize(): void {
  const pending = new Map<string, Event>();
  for (const event of events.sort(byStartTime)) {
    const initiatorName: string | undefined = INITIATOR_NAMES[event.name as WorkName];
    const name = initiatorName ?? event.name;
    // Timers and callbacks have an id, which counts within their frame or worker. Style and layout have none.
    const id = event.args?.data?.timerId ?? event.args?.data?.id;
    const key = `${name}:${event.pid}:${event.tid}:${frameIDForEvent(event)}:${id}`;
    const initiator = pending.get(key);
    if (!initiatorName) {
      // Of the invalidations, the first one made the work necessary.
      if (id !== undefined || !initiator) {
        pending.set(key, event);
      }
    } else if (initiator) {
      result.eventToInitiator.set(event, initiator);
      appendTo(result.initiatorToEvents, initiator, event);
      // An interval fires again and again.
      if (event.name !== 'TimerFire') {
        pending.delete(key);
      }
    }
  }
}

export function data(): InitiatorsData {
  return result;
}
