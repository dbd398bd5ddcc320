/*
 * Picks out the tasks of the main GPU thread and sorts them by time.
 */
import {sortTraceEventsInPlace} from '#models/trace/helpers/Trace.ts';
import type {GPUTask} from '#models/trace/types/Events.ts';
import {byName} from './Handler.ts';
import * as Meta from './MetaHandler.ts';

export interface GPUData {
  /** In trace order. */
  mainGPUThreadTasks: GPUTask[];
}

const emptyData = (): GPUData => ({mainGPUThreadTasks: []});

let result = emptyData();
let tasks: GPUTask[] = [];

export function reset(): void {
  result = emptyData();
  tasks = [];
}

export const {eventNames, handleEvent} = byName({GPUTask: event => tasks.push(event)});

export function finalize(): void {
  const {gpuProcessId, gpuThreadId} = Meta.data();
  // Tasks of all threads are stored until here, because the ids of the GPU process and thread are
  // settled once Meta is complete. If none match, the list is empty.
  result.mainGPUThreadTasks = sortTraceEventsInPlace(
    tasks.filter(({pid, tid}) => pid === gpuProcessId && tid === gpuThreadId),
  );
}

export function data(): GPUData {
  return result;
}

export function deps(): string[] {
  return ['Meta'];
}
