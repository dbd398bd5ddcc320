import type {Event, SyntheticEventPair} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {sortTraceEventsInPlace} from './Trace.ts';

export function byStartTime(a: {ts: Micro}, b: {ts: Micro}): number {
  return a.ts - b.ts;
}

export interface PairingOptions {
  /** Where a begin without an end ends. Without it, such a begin is dropped. */
  openEnd?: Micro;
  /** Whether an instant is a pair of no length rather than a step of the pair that is open. */
  instantsStandAlone?: boolean;
}

/**
 * Joins asynchronous begin events with their ends; the result is in trace order. Runtimes use an id again once it is
 * free, and even while it is open, so an end closes the latest open begin of its process, name and id.
 */
export function pairAsyncEvents<T extends Event>(
  events: readonly T[],
  {openEnd, instantsStandAlone}: PairingOptions = {},
): Array<SyntheticEventPair<T>> {
  const pairs: Array<SyntheticEventPair<T>> = [];
  const open = new Map<string, Array<SyntheticEventPair<T>>>();
  for (const event of events.toSorted(byStartTime)) {
    const key = `${event.pid}:${event.id ?? event.id2?.local ?? event.id2?.global}:${event.name}`;
    const stack = open.get(key);
    if (event.ph === 'b' || event.ph === 'S') {
      if (stack) {
        stack.push(beginPair(event));
      } else {
        open.set(key, [beginPair(event)]);
      }
    } else if (event.ph === 'e' || event.ph === 'F') {
      const pair = stack?.pop();
      if (pair) {
        pair.dur = event.ts - pair.ts;
        pair.args.data.endEvent = event;
        pairs.push(pair);
      }
    } else if (instantsStandAlone) {
      pairs.push(beginPair(event));
    } else if (stack?.length) {
      const {data} = stack[stack.length - 1].args;
      data.instantEvents ??= [];
      data.instantEvents.push(event);
    }
  }
  if (openEnd !== undefined) {
    for (const pair of [...open.values()].flat()) {
      pair.dur = Math.max(0, openEnd - pair.ts);
      pairs.push(pair);
    }
  }
  return sortTraceEventsInPlace(pairs);
}

function beginPair<T extends Event>(begin: T): SyntheticEventPair<T> {
  const {name, cat, ph, pid, tid, ts} = begin;
  return {name, cat, ph, pid, tid, ts, dur: 0, rawSourceEvent: begin, args: {data: {beginEvent: begin}}};
}
