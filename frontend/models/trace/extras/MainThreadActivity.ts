import {traceWindowFromMicroSeconds} from '#models/trace/helpers/Timing.ts';
import {endOf} from '#models/trace/helpers/Trace.ts';
import {type Event, isProfileCall} from '#models/trace/types/Events.ts';
import type {TraceWindowMicro} from '#models/trace/types/Timing.ts';

const NO_WORK = new Set(['', '(program)', '(idle)', '(root)']);
/** A stretch at the edge is quiet when less than this part of it is work. */
const QUIET = 0.1;
const MARGIN = 0.05;

const middleOf = (entry: Event) => (entry.ts + endOf(entry)) / 2;

/** Walks from one index towards the other, and finds where the quiet edge ends. */
function findEdge(entries: readonly Event[], from: number, to: number): number {
  let edge = from;
  let work = 0;
  for (let index = from; index !== to; index += Math.sign(to - from)) {
    if (work < QUIET * Math.abs(middleOf(entries[edge]) - middleOf(entries[index]))) {
      edge = index;
      work = 0;
    }
    work += entries[index].dur ?? 0;
  }
  return edge;
}

/** The window that a trace opens with: without the quiet time before and after the main thread's work. */
export function calculateWindow(traceBounds: TraceWindowMicro, mainThreadEntries: readonly Event[]): TraceWindowMicro {
  const entries = mainThreadEntries.filter(
    entry => !isProfileCall(entry) || !NO_WORK.has(entry.callFrame.functionName),
  );
  if (!entries.length) {
    return traceBounds;
  }
  const last = findEdge(entries, entries.length - 1, 0);
  const first = findEdge(entries, 0, last);
  const start = entries[first].ts;
  // A call can go on long after the last call inside it has begun.
  let end = endOf(entries[last]);
  for (let index = first; index < last; index++) {
    end = Math.max(end, endOf(entries[index]));
  }
  if (end - start < QUIET * traceBounds.range) {
    return traceBounds;
  }
  const margin = MARGIN * (end - start);
  return traceWindowFromMicroSeconds(
    Math.max(start - margin, traceBounds.min),
    Math.min(end + margin, traceBounds.max),
  );
}
