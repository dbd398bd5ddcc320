/*
 * Keeps one text paint candidate for each DOM node. A later candidate replaces the earlier one as
 * it arrives, so the result is ready without a finalize step, and reset starts an empty map.
 */
import type {BackendNodeId, LargestTextPaintCandidate} from '#models/trace/types/Events.ts';
import {byName} from './Handler.ts';

export interface LargestTextPaintData {
  /** The last candidate of each node. */
  textPaintByDOMNodeId: Map<BackendNodeId, LargestTextPaintCandidate>;
}

const emptyData = (): LargestTextPaintData => ({textPaintByDOMNodeId: new Map()});

let result = emptyData();

export function reset(): void {
  result = emptyData();
}

export const {eventNames, handleEvent} = byName({
  'LargestTextPaint::Candidate': event => result.textPaintByDOMNodeId.set(event.args.data.DOMNodeId, event),
});

export function data(): LargestTextPaintData {
  return result;
}
