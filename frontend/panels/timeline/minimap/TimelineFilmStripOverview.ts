/*
 * Fills a strip with screenshots and supplies the enlarged one for the hovered position. Each draw
 * takes a new generation number, measures the first screenshot to size the slots, and then lets
 * every slot load and paint its own image. Since images arrive asynchronously, the number is
 * checked again after each wait and before painting.
 */
import * as FilmStrip from '#models/trace/extras/FilmStrip.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {themeColor} from '../tracks/AppenderUtils.ts';
import {getOrQueue, preload} from '../utils/ImageCache.ts';
import {TimelineEventOverview} from './TimelineEventOverview.ts';

const PADDING = 2;

async function imageOf(frame: FilmStrip.Frame): Promise<HTMLImageElement | null> {
  await preload([frame.screenshotEvent]);
  return getOrQueue(frame.screenshotEvent);
}

/** As many screenshots as fit side by side, each from the time at its place. */
export class TimelineFilmStripOverview extends TimelineEventOverview {
  readonly #filmStrip: FilmStrip.Data;
  /** A draw that waits for its images is dropped when a newer one has begun. */
  #generation = 0;
  /**
   * The last popover content, reused while the pointer stays on the same frame.
   */
  #hovered?: {frame: FilmStrip.Frame; element: Element};

  constructor(trace: ParsedTrace) {
    super(trace, 'filmstrip', null);
    this.#filmStrip = FilmStrip.fromParsedTrace(trace);
  }

  protected draw(window: TraceWindowMicro): void {
    void this.#drawFrames(window, ++this.#generation);
  }

  async #drawFrames({min, range}: TraceWindowMicro, generation: number): Promise<void> {
    const sample = this.#filmStrip.frames.length ? await imageOf(this.#filmStrip.frames[0]) : null;
    const height = this.height() - 2 * PADDING;
    // Also stops when the image has no height, which would otherwise be a divisor below.
    if (!sample?.naturalHeight || height <= 0 || generation !== this.#generation) {
      return;
    }
    // Keeps the proportions of the first screenshot for all slots: at height 40, a 400 × 200 image
    // gives 80.
    const width = Math.ceil((height * sample.naturalWidth) / sample.naturalHeight);
    const context = this.context();
    const drawSlot = async (x: number): Promise<void> => {
      // The time at the middle of the slot, not at its left edge.
      const frame = FilmStrip.frameClosestToTimestamp(this.#filmStrip, min + ((x + width / 2) * range) / this.width());
      const image = frame && (await imageOf(frame));
      if (image && generation === this.#generation) {
        context.drawImage(image, x, 1, width, height);
        context.strokeStyle = themeColor('--sys-color-divider-prominent');
        context.strokeRect(x - 0.5, 0.5, width + 1, height + 1);
      }
    };
    // Slots are not awaited, so a slow image holds up no other.
    for (let x = PADDING; x < this.width(); x += width + 2 * PADDING) {
      void drawSlot(x);
    }
  }

  override async overviewInfoPromise(x: number): Promise<Element | null> {
    // The calculator's milliseconds become the microseconds that the frames are looked up by.
    const time = (this.calculator()?.positionToTime(x) ?? 0) * 1000;
    const frame = FilmStrip.frameClosestToTimestamp(this.#filmStrip, time);
    if (frame && frame !== this.#hovered?.frame) {
      const element = document.createElement('div');
      element.className = 'frame';
      // A clone, because an element can have only one parent and the cached image may be wanted
      // again.
      element.createChild('div', 'thumbnail').append((await imageOf(frame))?.cloneNode() ?? '');
      this.#hovered = {frame, element};
    }
    return frame && this.#hovered!.element;
  }
}
