/*
 * Collects entries by group and then by track in a map that lives for one call, then sorts each
 * track and builds its tree where the entries allow one. Groups are appended to the caller's list,
 * so a second call with that list adds new groups and merges nothing.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {ExtensionTrackData, SyntheticExtensionTrackEntry} from '#models/trace/types/Extensions.ts';
import {sortTraceEventsInPlace} from './Trace.ts';
import {canBuildTreesFromEvents, type EntryToNode, treify} from './TreeHelpers.ts';

/** Sorts entries into their tracks and groups. Fills the two containers and returns them. */
export function buildTrackDataFromExtensionEntries(
  entries: readonly SyntheticExtensionTrackEntry[],
  extensionTrackData: ExtensionTrackData[],
  entryToNode: EntryToNode,
): {extensionTrackData: ExtensionTrackData[]; entryToNode: EntryToNode} {
  const groups = new Map<string, ExtensionTrackData>();
  for (const entry of entries) {
    const {track, trackGroup} = entry.args;
    // The prefix keeps an ungrouped track "A", under the key "track-name-A", apart from a group
    // "A".
    const {entriesByTrack} = getWithDefault<string, ExtensionTrackData>(
      groups,
      trackGroup || `track-name-${track}`,
      () => ({
        name: trackGroup || track,
        isTrackGroup: Boolean(trackGroup),
        // The page names the tracks, and may well call one "constructor".
        entriesByTrack: Object.create(null),
      }),
    );
    entriesByTrack[track] ??= [];
    entriesByTrack[track].push(entry);
  }
  for (const group of groups.values()) {
    for (const trackEntries of Object.values(group.entriesByTrack)) {
      // Sorting in place matters, as treify reads the same array afterwards.
      if (canBuildTreesFromEvents(sortTraceEventsInPlace(trackEntries))) {
        treify(trackEntries, undefined, entryToNode);
      }
    }
    extensionTrackData.push(group);
  }
  return {extensionTrackData, entryToNode};
}
