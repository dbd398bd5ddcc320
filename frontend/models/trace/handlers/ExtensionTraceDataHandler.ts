import {buildTrackDataFromExtensionEntries} from '#models/trace/helpers/Extensions.ts';
import {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import type {EntryToNode} from '#models/trace/helpers/TreeHelpers.ts';
import {type Event, isSyntheticBased} from '#models/trace/types/Events.ts';
import {
  type ExtensionDataPayload,
  type ExtensionTrackData,
  isExtensionPayloadMarker,
  isExtensionPayloadTrackEntry,
  isValidExtensionPayload,
  type SyntheticExtensionMarker,
  type SyntheticExtensionTrackEntry,
} from '#models/trace/types/Extensions.ts';
import {OWN_WORD, wordOfRecordedCategories} from '#models/trace/types/RuntimeCategories.ts';
import {byName, forNames} from './Handler.ts';
import * as UserTimings from './UserTimingsHandler.ts';

export interface ExtensionTraceData {
  extensionTrackData: ExtensionTrackData[];
  extensionMarkers: SyntheticExtensionMarker[];
  /** For the entries of tracks that nest properly. */
  entryToNode: EntryToNode;
}

let result: ExtensionTraceData = {extensionTrackData: [], extensionMarkers: [], entryToNode: new Map()};

/**
 * A page puts its payload into the detail under our word or under its runtime's. The words outlive a parse, since the
 * events of earlier traces are asked about later.
 */
const payloadKeys = new Set([OWN_WORD]);

export function reset(): void {
  result = {extensionTrackData: [], extensionMarkers: [], entryToNode: new Map()};
}

export const {eventNames, handleEvent} = byName(
  forNames(['TracingStartedInBrowser', 'TracingStartedInPage', 'UserTiming::Measure', 'TimeStamp'], ({cat}) =>
    payloadKeys.add(wordOfRecordedCategories(cat) ?? OWN_WORD),
  ),
);

function parseDetail(detail: unknown): Record<string, ExtensionDataPayload | undefined> | null {
  try {
    return typeof detail === 'string' ? JSON.parse(detail) : null;
  } catch {
    return null;
  }
}

/** A page can put any value where a name belongs. A number is written out, and what is no text counts as absent. */
function withNamesAsText(payload: ExtensionDataPayload): ExtensionDataPayload {
  for (const key of ['track', 'trackGroup', 'tooltipText'] as const) {
    const value: unknown = payload[key];
    if (typeof value === 'number') {
      payload[key] = String(value);
    } else if (typeof value !== 'string') {
      delete payload[key];
    }
  }
  return payload;
}

/** The valid payload in the detail of a mark or measure, if it has one. */
export function extensionDataInPerformanceTiming(timing: Event): ExtensionDataPayload | null {
  const {args} = isSyntheticBased(timing) ? timing.rawSourceEvent : timing;
  const detail = parseDetail(args?.detail ?? args?.data?.detail);
  for (const key of payloadKeys) {
    const payload = detail?.[key];
    if (payload && typeof payload === 'object' && isValidExtensionPayload(withNamesAsText(payload))) {
      return payload;
    }
  }
  return null;
}

export function finalize(): void {
  const {performanceMeasures, performanceMarks} = UserTimings.data();
  const trackEntries: SyntheticExtensionTrackEntry[] = [];
  for (const timing of [...performanceMeasures, ...performanceMarks].sort((a, b) => a.ts - b.ts)) {
    const args = extensionDataInPerformanceTiming(timing);
    if (!args) {
      continue;
    }
    const {name, pid, tid, ts, dur = 0} = timing;
    const rawSourceEvent = isSyntheticBased(timing) ? timing.rawSourceEvent : timing;
    const entry = {name, cat: 'rorezuvu.extension', pid, tid, ts, dur, rawSourceEvent} as const;
    if (isExtensionPayloadMarker(args)) {
      result.extensionMarkers.push(SyntheticEventsManager.registerSyntheticEvent({...entry, ph: 'I', args}));
    } else if (isExtensionPayloadTrackEntry(args)) {
      trackEntries.push(SyntheticEventsManager.registerSyntheticEvent({...entry, ph: 'X', args}));
    }
  }
  buildTrackDataFromExtensionEntries(trackEntries, result.extensionTrackData, result.entryToNode);
}

export function data(): ExtensionTraceData {
  return result;
}

export function deps(): string[] {
  return ['UserTimings'];
}
