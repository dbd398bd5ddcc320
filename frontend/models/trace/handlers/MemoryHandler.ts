/*
 * Gathers the counter updates of each process as they arrive and sorts every list by start time in
 * finalize, so the promised order holds only from then on. reset makes a new map and leaves one
 * handed out before untouched.
 */
import {byStartTime} from '#models/trace/helpers/AsyncPairs.ts';
import type {ProcessID, UpdateCounters} from '#models/trace/types/Events.ts';
import {appendTo, byName} from './Handler.ts';

export interface MemoryData {
  /** In the order of time. */
  updateCountersByProcess: Map<ProcessID, UpdateCounters[]>;
}

const emptyData = (): MemoryData => ({updateCountersByProcess: new Map()});

let result = emptyData();

export function reset(): void {
  result = emptyData();
}

export const {eventNames, handleEvent} = byName({
  UpdateCounters: event => appendTo(result.updateCountersByProcess, event.pid, event),
});

export function finalize(): void {
  for (const counters of result.updateCountersByProcess.values()) {
    counters.sort(byStartTime);
  }
}

export function data(): MemoryData {
  return result;
}
