/*
 * Links image decodes to the paints that drew the image. handleEvent only collects; finalize sorts
 * the events by time and follows a chain from a paint to a reference drawn inside it on the same
 * thread, then from that reference to a decode that names it. The collected events and the result
 * are module state, so reset has to come before the next trace.
 */
import {endOf, sortTraceEventsInPlace} from '#models/trace/helpers/Trace.ts';
import type {DecodeImage, DecodeLazyPixelRef, DrawLazyPixelRef, Event, PaintImage} from '#models/trace/types/Events.ts';
import {appendTo, byName, forNames, threadKey} from './Handler.ts';

/** An image is painted by reference and decoded later, often on another thread. The reference ties the two together. */
export interface ImagePaintingData {
  /** For an event that decodes an image. */
  paintImageForEvent: Map<Event, PaintImage>;
  paintImageByDrawLazyPixelRef: Map<number, PaintImage>;
  paintImageEventForUrl: Map<string, PaintImage[]>;
}

const emptyData = (): ImagePaintingData => ({
  paintImageForEvent: new Map(),
  paintImageByDrawLazyPixelRef: new Map(),
  paintImageEventForUrl: new Map(),
});

let result = emptyData();
let events: Array<PaintImage | DrawLazyPixelRef | DecodeLazyPixelRef | DecodeImage> = [];

export function reset(): void {
  result = emptyData();
  events = [];
}

export const {eventNames, handleEvent} = byName(
  forNames(['PaintImage', 'Draw LazyPixelRef', 'Decode LazyPixelRef', 'Decode Image'], event => events.push(event)),
);

export function finalize(): void {
  const lastPaint = new Map<string, PaintImage>();
  const lastDecodedReference = new Map<string, DecodeLazyPixelRef>();
  // Each process numbers its references by itself.
  const paintByReference = new Map<string, PaintImage>();
  for (const event of sortTraceEventsInPlace(events)) {
    const thread = threadKey(event);
    if (event.name === 'PaintImage') {
      lastPaint.set(thread, event);
      if (event.args.data.url) {
        appendTo(result.paintImageEventForUrl, event.args.data.url, event);
      }
    } else if (event.name === 'Draw LazyPixelRef') {
      const paint = lastPaint.get(thread);
      const reference = event.args?.LazyPixelRef;
      // The thread's last paint counts only until it ends: for a paint from 100 to 150, a draw at
      // 150 is linked and one at 151 is not. Comparing with undefined lets the reference 0
      // through.
      if (paint && reference !== undefined && event.ts <= endOf(paint)) {
        result.paintImageByDrawLazyPixelRef.set(reference, paint);
        paintByReference.set(`${event.pid}:${reference}`, paint);
      }
    } else if (event.name === 'Decode LazyPixelRef') {
      lastDecodedReference.set(thread, event);
    } else {
      // An image decode carries no reference that is read here, so it borrows the one from the
      // reference decode enclosing it on its own thread. The paint is then looked up by process,
      // which lets a decode on one thread find a paint from another.
      const enclosing = lastDecodedReference.get(thread);
      const paint =
        enclosing &&
        event.ts <= endOf(enclosing) &&
        paintByReference.get(`${event.pid}:${enclosing.args?.LazyPixelRef}`);
      if (paint) {
        result.paintImageForEvent.set(event, paint);
      }
    }
  }
}

export function data(): ImagePaintingData {
  return result;
}
