import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {screenshotImageDataUri} from '#models/trace/handlers/ScreenshotsHandler.ts';
import type {AnyScreenshot} from '#models/trace/types/Events.ts';

// Screenshots as decoded images, which a canvas can draw at once.

/** Sends "screenshot-loaded" for what `getOrQueue` didn't have yet. */
export const emitter = new EventTarget();

/** Null for a screenshot that doesn't decode. */
const images = new WeakMap<AnyScreenshot, HTMLImageElement | null>();
const loads = new WeakMap<AnyScreenshot, Promise<HTMLImageElement | null>>();
const awaited = new WeakSet<AnyScreenshot>();

function load(screenshot: AnyScreenshot): Promise<HTMLImageElement | null> {
  return getWithDefault(loads, screenshot, async () => {
    const image = new Image();
    const loaded = await new Promise<HTMLImageElement | null>(resolve => {
      image.onload = () => resolve(image);
      image.onerror = () => resolve(null);
      image.src = screenshotImageDataUri(screenshot);
    });
    images.set(screenshot, loaded);
    return loaded;
  });
}

/** Null while the image loads, and if it failed. Can be asked on every redraw: a screenshot is decoded once. */
export function getOrQueue(screenshot: AnyScreenshot): HTMLImageElement | null {
  if (!images.has(screenshot) && !awaited.has(screenshot)) {
    awaited.add(screenshot);
    void load(screenshot).then(image =>
      emitter.dispatchEvent(new CustomEvent('screenshot-loaded', {detail: {screenshot, image}})),
    );
  }
  return images.get(screenshot) ?? null;
}

export async function preload(screenshots: ReadonlyArray<AnyScreenshot | null | undefined>): Promise<void> {
  await Promise.all(screenshots.map(screenshot => screenshot && load(screenshot)));
}
