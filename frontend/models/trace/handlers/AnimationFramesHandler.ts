/*
 * Collects the undamaged animation frame events of a trace and, once all have arrived, joins their
 * begin and end events into one synthetic event per frame. Pairing waits for `finalize`, since the
 * two halves arrive separately and file order need not be time order.
 */
import {pairAsyncEvents} from '#models/trace/helpers/AsyncPairs.ts';
import {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import type {Event, SyntheticEventPair} from '#models/trace/types/Events.ts';
import {isGenuine} from '#models/trace/types/KnownEvents.ts';

export interface AnimationFramesData {
  /** From the first task that worked for a frame to the end of that frame's rendering. */
  animationFrames: SyntheticEventPair[];
}

const emptyData = (): AnimationFramesData => ({animationFrames: []});

let result = emptyData();
let events: Event[] = [];

export function reset(): void {
  result = emptyData();
  events = [];
}

export const eventNames = ['AnimationFrame'];

export function handleEvent(event: Event): void {
  if (isGenuine(event)) {
    events.push(event);
  }
}

export function finalize(): void {
  result.animationFrames = pairAsyncEvents(events).map(SyntheticEventsManager.registerSyntheticEvent);
}

export function data(): AnimationFramesData {
  return result;
}
