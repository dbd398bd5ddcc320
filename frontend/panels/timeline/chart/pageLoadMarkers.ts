/*
 * Turns the page load events of a trace into markers for the timeline. Events that lie close
 * together share one marker, whose timestamp comes from the first of them, and a second pass then
 * attaches the field values of paint events to their marker.
 */
import {FieldDataManager} from '#models/field_data_manager/FieldDataManager.ts';
import {type FieldValue, getFieldMetricsForInsightSet} from '#models/trace/insights/fieldMetrics.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {LoadedTrace} from '../LoadedTrace.ts';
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

/** The field value of a paint marker. */
function fieldResultOf({name, args}: Event, {insights, metadata}: LoadedTrace): FieldValue | undefined {
  // With no field data in the metadata, or no insight set for the event's navigation, the result
  // is undefined and the marker's map gets no entry.
  const set = metadata.cruxFieldData && insights?.get(args?.data?.navigationId ?? '');
  const field = set && getFieldMetricsForInsightSet(set, metadata, FieldDataManager.instance().getSelectedScope());
  return name === 'firstContentfulPaint'
    ? field?.fcp
    : name === 'largestContentfulPaint::Candidate'
      ? field?.lcp
      : undefined;
}

export function createPageLoadMarkers(loaded: LoadedTrace): TimingsMarker[] {
  const trace = loaded.parsedTrace;
  const markers: TimingsMarker[] = [];
  // Filtering makes a new array, so the sort leaves the trace's own list as it is. The result is
  // ordered by name, so the markers need not be in time order.
  const events = trace.PageLoadMetrics.allMarkerEvents
    .filter(({name}) => ORDER.includes(name))
    .sort((a, b) => ORDER.indexOf(a.name) - ORDER.indexOf(b.name));
  for (const event of events) {
    // Distance is measured to the first entry, so a group can't creep along: after a first entry
    // at 100, an event at 110 joins it, while one at 115 starts its own marker.
    const shared = markers.find(({entries}) => Math.abs(entries[0].ts - event.ts) <= SAME_TIME);
    if (shared) {
      shared.entries.push(event);
    } else {
      const adjustedTimestamp = timeStampForEventAdjustedForClosestNavigationIfPossible(event, trace) * 1000;
      markers.push({type: 'TIMINGS_MARKER', entries: [event], entryToFieldResult: new Map(), adjustedTimestamp});
    }
  }
  for (const {entries, entryToFieldResult} of markers) {
    for (const entry of entries) {
      const result = fieldResultOf(entry, loaded);
      if (result) {
        entryToFieldResult.set(entry, result);
      }
    }
  }
  return markers;
}
