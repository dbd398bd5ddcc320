/*
 * Builds the strip of screenshots for a trace from a chosen zero time on, and finds the frame that
 * was showing just before a given moment. Strips are cached by trace and then by zero time, so
 * repeated calls share one object.
 */
import {nearestIndexFromEnd} from '#core/platform/ArrayUtilities.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {allScreenshots} from '#models/trace/handlers/ScreenshotsHandler.ts';
import type {AnyScreenshot} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';

export interface Frame {
  /**
   * The position within `frames`, so 0 is the first screenshot from the zero time on, not the
   * first of the trace.
   */
  index: number;
  screenshotEvent: AnyScreenshot;
}

export interface Data {
  zeroTime: Micro;
  /** The length of the trace. */
  spanTime: Micro;
  frames: readonly Frame[];
}

type TraceWithScreenshots = Pick<ParsedTrace, 'Meta' | 'Screenshots'>;

const cache = new WeakMap<TraceWithScreenshots, Map<Micro, Data>>();

/** The screenshots from the zero time on. The same strip for the same trace and time. */
export function fromParsedTrace(trace: TraceWithScreenshots, zeroTime: Micro = trace.Meta.traceBounds.min): Data {
  return getWithDefault(
    getWithDefault(cache, trace, () => new Map()),
    zeroTime,
    () => ({
      zeroTime,
      spanTime: trace.Meta.traceBounds.range,
      frames: allScreenshots(trace.Screenshots)
        .filter(({ts}) => ts >= zeroTime)
        .map((screenshotEvent, index) => ({index, screenshotEvent})),
    }),
  );
}

/** The last frame from before the time. */
export function frameClosestToTimestamp({frames}: Data, time: Micro): Frame | null {
  // With frames at 10, 20 and 30, time 20 gives the frame at 10, and time 10 gives null. The
  // search relies on frames sorted by time.
  const index = nearestIndexFromEnd(frames, frame => frame.screenshotEvent.ts < time);
  return index === null ? null : frames[index];
}
