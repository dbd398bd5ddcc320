/*
 * Groups the DOM statistics events by frame id, in the order of arrival, and needs no `finalize`
 * because each event is filed at once.
 */
import type {DOMStats} from '#models/trace/types/Events.ts';
import {appendTo, byName} from './Handler.ts';

export interface DOMStatsData {
  domStatsByFrameId: Map<string, DOMStats[]>;
}

const emptyData = (): DOMStatsData => ({domStatsByFrameId: new Map()});

let result = emptyData();

export function reset(): void {
  result = emptyData();
}

export const {eventNames, handleEvent} = byName({
  DOMStats: event => appendTo(result.domStatsByFrameId, event.args.data.frame, event),
});

export function data(): DOMStatsData {
  return result;
}
