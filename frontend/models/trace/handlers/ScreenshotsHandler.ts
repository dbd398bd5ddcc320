/*
 * Collects screenshots in two lists by their form, and converts the legacy ones on arrival into
 * synthetic events that carry a data URI. `finalize` sorts both lists by time; until then they are
 * in order of arrival.
 */
import {byStartTime} from '#models/trace/helpers/AsyncPairs.ts';
import {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import {
  type AnyScreenshot,
  isLegacyScreenshot,
  type LegacyScreenshot,
  type LegacySyntheticScreenshot,
  type Screenshot,
} from '#models/trace/types/Events.ts';
import {byName} from './Handler.ts';

/** Each list is in the order of time, and absent when the trace has no screenshot of its form. */
export interface ScreenshotsData {
  screenshots?: Screenshot[];
  legacySyntheticScreenshots?: LegacySyntheticScreenshot[];
}

const emptyData = (): ScreenshotsData => ({});

let result = emptyData();

export function reset(): void {
  result = emptyData();
}

function fromLegacy(event: LegacyScreenshot): LegacySyntheticScreenshot {
  // Replaces the arguments, while the original event remains reachable as `rawSourceEvent`.
  const args = {dataUri: screenshotImageDataUri(event)};
  return SyntheticEventsManager.registerSyntheticEvent({...event, args, rawSourceEvent: event});
}

export const {eventNames, handleEvent} = byName({
  Screenshot(event) {
    if (isLegacyScreenshot(event)) {
      // Created with the first screenshot, so that an absent list means there was none.
      result.legacySyntheticScreenshots ??= [];
      result.legacySyntheticScreenshots.push(fromLegacy(event));
    } else {
      result.screenshots ??= [];
      result.screenshots.push(event);
    }
  },
});

/** Works for both forms of screenshots. */
export function allScreenshots({screenshots, legacySyntheticScreenshots}: ScreenshotsData): readonly AnyScreenshot[] {
  // The lists are not merged: if both exist, the legacy one is ignored.
  return screenshots ?? legacySyntheticScreenshots ?? [];
}

export function screenshotImageDataUri({args}: AnyScreenshot): string {
  // Legacy synthetic screenshots were given their URI on arrival and return here.
  if (typeof args.dataUri === 'string') {
    return args.dataUri;
  }
  const base64 = String(args.snapshot);
  // Tells the format by the first characters of the encoded image; whatever is not recognized
  // counts as JPEG.
  const format = base64.startsWith('iVBOR') ? 'png' : base64.startsWith('UklGR') ? 'webp' : 'jpeg';
  return `data:image/${format};base64,${base64}`;
}

export function finalize(): void {
  result.screenshots?.sort(byStartTime);
  result.legacySyntheticScreenshots?.sort(byStartTime);
}

export function data(): ScreenshotsData {
  return result;
}
