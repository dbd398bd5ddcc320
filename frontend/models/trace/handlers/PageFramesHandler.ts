import type {TraceFrame} from '#models/trace/types/Events.ts';
import {byName} from './Handler.ts';
import {framesAtStart} from './helpers.ts';

export interface PageFramesData {
  /** By id, with the URL that each showed last. */
  frames: Map<string, TraceFrame>;
}

const emptyData = (): PageFramesData => ({frames: new Map()});

let result = emptyData();

export function reset(): void {
  result = emptyData();
}

function update(frame: TraceFrame): void {
  result.frames.set(frame.frame, {...result.frames.get(frame.frame), ...frame});
}

export const {eventNames, handleEvent} = byName({
  TracingStartedInBrowser: event => framesAtStart(event).forEach(update),
  FrameCommittedInBrowser: ({args}) => update(args.data),
  CommitLoad({args, pid}) {
    const {frame, url, name, parent} = args.data;
    // Other pages load too. A frame is ours if it is known already, or its parent is.
    if (result.frames.has(frame) || result.frames.has(parent ?? '')) {
      update({frame, url, name, processId: pid, ...(parent && {parent})});
    }
  },
});

export function data(): PageFramesData {
  return result;
}
