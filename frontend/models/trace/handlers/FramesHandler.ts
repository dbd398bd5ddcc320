/*
 * Collects the events that matter for frames and hands them, with the results of four other
 * handlers, to a model that works out the frames. The model is built in `finalize`, so those four
 * must be complete by then. A separate helper cuts a list of frames down to a time window.
 */
import {lowerBound} from '#core/platform/ArrayUtilities.ts';
import {sortTraceEventsInPlace} from '#models/trace/helpers/Trace.ts';
import type {Event, LegacyTimelineFrame} from '#models/trace/types/Events.ts';
import {isGenuine} from '#models/trace/types/KnownEvents.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import * as AuctionWorklets from './AuctionWorkletsHandler.ts';
import * as LayerTree from './LayerTreeHandler.ts';
import * as Meta from './MetaHandler.ts';
import * as Renderer from './RendererHandler.ts';
import {FRAME_EVENT_NAMES, TimelineFrameModel} from './TimelineFrameModel.ts';

export interface FramesData {
  /** Each starts where the one before it ends. */
  frames: readonly LegacyTimelineFrame[];
  /** By the id of the main-thread frame that fed them. */
  framesById: Readonly<Record<number, LegacyTimelineFrame | undefined>>;
}

let events: Event[] = [];
let model: TimelineFrameModel | null = null;

export function reset(): void {
  events = [];
  model = null;
}

export const eventNames = FRAME_EVENT_NAMES;

export function handleEvent(event: Event): void {
  if (isGenuine(event)) {
    events.push(event);
  }
}

export function finalize(): void {
  model = new TimelineFrameModel(
    sortTraceEventsInPlace(events),
    Renderer.data(),
    AuctionWorklets.data(),
    Meta.data(),
    LayerTree.data(),
  );
}

export function data(): FramesData {
  // Each call makes new containers around the same frames, and gives empty ones before `finalize`
  // has run.
  return {frames: [...(model?.frames() ?? [])], framesById: {...model?.framesById()}};
}

export function deps(): string[] {
  return ['Meta', 'Renderer', 'AuctionWorklets', 'LayerTree'];
}

/** The frames that end at or after the start and start before the end. */
export function framesWithinWindow(
  frames: readonly LegacyTimelineFrame[],
  start: Micro = 0,
  end: Micro = Infinity,
): LegacyTimelineFrame[] {
  // Binary search needs frames in ascending order. For frames 0–10, 10–20 and 20–30 and a window
  // from 10 to 20, the bounds are 0 and 2, so the first frame is kept because it ends exactly at
  // the start.
  return frames.slice(
    lowerBound(frames, start, (time, frame) => time - frame.endTime),
    lowerBound(frames, end, (time, frame) => time - frame.startTime),
  );
}
