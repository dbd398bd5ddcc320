/*
 * Draws one extension track, or a group of them, in the timeline's flame chart. appendTrackAtLevel
 * registers the header and then appends the entries of one sub-track after the other, handing the
 * level that each one returns to the next as its start. Header and entries are registered with
 * this object as their appender, and the remaining methods supply the colour, title and popover
 * text for such an event.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {type ExtensionTrackData, isSyntheticExtensionEntry} from '#models/trace/types/Extensions.ts';
import {extensionEntryColor} from '../extensions/ExtensionUI.ts';
import {makeGroupStyle, makeTrackHeader, themeColor} from './AppenderUtils.ts';
import type {EntryPopoverInfo, TrackAppender, TrackRegistry} from './TrackAppender.ts';

const UIStrings = {
  customTrackName: '{PH1} — Custom track',
  customTrackDescription: 'The app has added this track itself.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/tracks/ExtensionTrackAppender', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A track, or a group of tracks, that the app has defined in its timings. */
export class ExtensionTrackAppender implements TrackAppender {
  readonly appenderName = 'Extension';
  readonly #registry: TrackRegistry;
  readonly #track: ExtensionTrackData;

  constructor(registry: TrackRegistry, track: ExtensionTrackData) {
    this.#registry = registry;
    this.#track = track;
  }

  appendTrackAtLevel(startLevel: number, expanded?: boolean): number {
    const {name, isTrackGroup, entriesByTrack} = this.#track;
    // Sub-tracks without entries are dropped first, so they get no header. If none is left,
    // nothing is registered and startLevel comes back unchanged.
    const subTracks = Object.entries(entriesByTrack).filter(([, entries]) => entries.length);
    if (subTracks.length) {
      const title = i18nString(UIStrings.customTrackName, {PH1: name});
      const header = makeTrackHeader(
        'extension',
        startLevel,
        title,
        makeGroupStyle({shareHeaderLine: false}),
        true,
        expanded,
      );
      header.description = i18nString(UIStrings.customTrackDescription);
      this.#registry.registerTrackForGroup(header, this);
    }
    return subTracks.reduce((level, [title, entries]) => {
      // In a group each sub-track gets a nested header, at the level where its own entries begin.
      // A single track needs none, as the header above already bears its name.
      if (isTrackGroup) {
        const style = makeGroupStyle({shareHeaderLine: false, padding: 2, nestingLevel: 1});
        this.#registry.registerTrackForGroup(makeTrackHeader('extension', level, title, style, true), this);
      }
      return this.#registry.appendEventsAtLevel(entries, level, this);
    }, startLevel);
  }

  colorForEvent(event: Event): string {
    return isSyntheticExtensionEntry(event) ? extensionEntryColor(event) : themeColor('--app-color-rendering');
  }

  titleForEvent({name}: Event): string {
    return name;
  }

  setPopoverInfo(event: Event, info: EntryPopoverInfo): void {
    // An empty tooltip text counts as missing, and the title that info came with stays.
    info.title = String(event.args?.tooltipText || info.title);
  }
}
