/*
 * Notes from TracingSessionIdForWorker events which worker runs on a thread and which URL that
 * worker has, so getting from a thread to its URL takes two lookups. A repeated id overwrites the
 * earlier entry.
 */
import type {ThreadID} from '#models/trace/types/Events.ts';
import {byName} from './Handler.ts';

export interface WorkersData {
  /** A worker's id is also that of its target. */
  workerIdByThread: Map<ThreadID, string>;
  workerURLById: Map<string, string>;
}

const emptyData = (): WorkersData => ({workerIdByThread: new Map(), workerURLById: new Map()});

let result = emptyData();

export function reset(): void {
  result = emptyData();
}

export const {eventNames, handleEvent} = byName({
  TracingSessionIdForWorker({args: {data}}) {
    result.workerIdByThread.set(data.workerThreadId, data.workerId);
    result.workerURLById.set(data.workerId, data.url);
  },
});

export function data(): WorkersData {
  return result;
}
