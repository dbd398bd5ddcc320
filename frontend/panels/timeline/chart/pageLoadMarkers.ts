import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {TimingsMarker} from '../overlays/OverlayRecords.ts';
import {timeStampForEventAdjustedForClosestNavigationIfPossible} from '../TimelineUIUtils.ts';

/** The markers that get a line, in the order of their titles where they share one. */
const ORDER = [
  'navigationStart',
  'MarkLoad',
  'firstContentfulPaint',
  'MarkDOMContent',
  'largestContentfulPaint::Candidate',
];
/** In microseconds. */
const SAME_TIME = 10;

export function createPageLoadMarkers(trace: ParsedTrace): TimingsMarker[] {
  const markers: TimingsMarker[] = [];
  const events = trace.PageLoadMetrics.allMarkerEvents
    .filter(({name}) => ORDER.includes(name))
    .sort((a, b) => ORDER.indexOf(a.name) - ORDER.indexOf(b.name));
  for (const event of events) {
    const shared = markers.find(({entries}) => Math.abs(entries[0].ts - event.ts) <= SAME_TIME);
    if (shared) {
      shared.entries.push(event);
    } else {
      const adjustedTimestamp = timeStampForEventAdjustedForClosestNavigationIfPossible(event, trace) * 1000;
      markers.push({type: 'TIMINGS_MARKER', entries: [event], entryToFieldResult: new Map(), adjustedTimestamp});
    }
  }
  return markers;
}
