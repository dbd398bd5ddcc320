/*
 * Defines the timeline entries that a page can add and tells the two kinds apart: markers, and
 * entries that lie on a named track. The payload predicates judge the page's own data, while
 * isSyntheticExtensionEntry recognises finished events by their category alone.
 */
import type {Args, Event, SyntheticBased} from './Events.ts';
import type {Micro} from './Timing.ts';

// A page can describe an entry of its own in the detail of a performance mark or measure.

export const extensionPalette = [
  'primary',
  'primary-light',
  'primary-dark',
  'secondary',
  'secondary-light',
  'secondary-dark',
  'tertiary',
  'tertiary-light',
  'tertiary-dark',
  'error',
  'warning',
] as const;
export type ExtensionColorFromPalette = (typeof extensionPalette)[number];

/** It comes from the page: `color` and `properties` are unchecked. */
export type ExtensionDataPayload = {
  dataType?: string;
  color?: ExtensionColorFromPalette;
  track?: string;
  trackGroup?: string;
  tooltipText?: string;
  properties?: Array<[string, unknown]>;
};
export type ExtensionMarkerPayload = ExtensionDataPayload & {dataType: 'marker'};
/**
 * The type may be left out here, so the track has to be given: it is then the only sign of a track
 * entry.
 */
export type ExtensionTrackEntryPayload = ExtensionDataPayload & {dataType?: 'track-entry'; track: string};

/**
 * The payload's members lie directly in `args`, not under `data`.
 */
type Entry<Payload> = SyntheticBased & {cat: 'rorezuvu.extension'; dur: Micro; args: Args & Payload};
export type SyntheticExtensionMarker = Entry<ExtensionMarkerPayload>;
export type SyntheticExtensionTrackEntry = Entry<ExtensionTrackEntryPayload>;
export type SyntheticExtensionEntry = SyntheticExtensionMarker | SyntheticExtensionTrackEntry;

/** A group of tracks, or a track that stands alone. */
export interface ExtensionTrackData {
  name: string;
  isTrackGroup: boolean;
  entriesByTrack: Record<string, SyntheticExtensionTrackEntry[]>;
}

export function isExtensionPayloadMarker(payload: ExtensionDataPayload): payload is ExtensionMarkerPayload {
  return payload.dataType === 'marker';
}

export function isExtensionPayloadTrackEntry(payload: ExtensionDataPayload): payload is ExtensionTrackEntryPayload {
  // An empty track name counts as none. `{track: 'A'}` passes, `{track: 'A', dataType: 'marker'}`
  // does not, and an unknown type fails even with a track.
  return Boolean(payload.track) && (payload.dataType === 'track-entry' || payload.dataType === undefined);
}

export function isValidExtensionPayload(payload: ExtensionDataPayload): boolean {
  return isExtensionPayloadMarker(payload) || isExtensionPayloadTrackEntry(payload);
}

export function isSyntheticExtensionEntry(event: Event): event is SyntheticExtensionEntry {
  return event.cat === 'rorezuvu.extension';
}
