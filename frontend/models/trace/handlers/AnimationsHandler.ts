/*
 * Gathers animation events during the parse and pairs them into synthetic events with a duration
 * at the end.
 */
import {pairAsyncEvents} from '#models/trace/helpers/AsyncPairs.ts';
import {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import type {Animation, SyntheticAnimationPair} from '#models/trace/types/Events.ts';
import {byName} from './Handler.ts';
import * as Meta from './MetaHandler.ts';

export interface AnimationsData {
  /** In trace order. One that was still running lasts to the end of the trace. */
  animations: SyntheticAnimationPair[];
}

const emptyData = (): AnimationsData => ({animations: []});

let result = emptyData();
let events: Animation[] = [];

export function reset(): void {
  result = emptyData();
  events = [];
}

/**
 * The receiver looks up `events` at each call, so it fills the new array after a reset.
 */
export const {eventNames, handleEvent} = byName({Animation: event => events.push(event)});

export function finalize(): void {
  // The end of the trace comes from Meta, which must be final first. An animation that begins at
  // 100 and has no end gets a duration of 400 in a trace that ends at 500.
  const pairs = pairAsyncEvents(events, {openEnd: Meta.data().traceBounds.max}) as SyntheticAnimationPair[];
  result.animations = pairs.map(SyntheticEventsManager.registerSyntheticEvent);
}

export function data(): AnimationsData {
  return result;
}

export function deps(): string[] {
  return ['Meta'];
}
