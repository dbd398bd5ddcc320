import {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {DefaultedPropertyRow, NestedPropertyRow, PropertyGroupView} from './PropertyGroupView.ts';

export type Track = Record<string, unknown>;

/** The tracks of one kind, a tab for each. */
export class TrackTabSet extends TabbedPane {
  readonly #decoderName: string;
  readonly #trackName: string;
  /** The track that each tab shows, as text. */
  readonly #shownTracks = new Map<string, string>();

  constructor(decoderName: string, trackName: string) {
    super();
    this.#decoderName = decoderName;
    this.#trackName = trackName;
    this.element.classList.add('media-tracks');
  }

  /** A track that has changed gets a new tab after the others. */
  addNewTab(trackNumber: number, track: Track): void {
    const id = `track-${trackNumber}`;
    const text = JSON.stringify(track);
    if (this.#shownTracks.get(id) === text) {
      return;
    }
    const wasSelected = this.selectedTabId === id;
    this.closeTab(id);
    const title = `${this.#trackName} #${trackNumber}`;
    this.appendTab(id, title, createTrackView(track), `${this.#decoderName} ${title}`);
    this.#shownTracks.set(id, text);
    if (wasSelected) {
      this.selectTab(id);
    }
  }
}

/** A tab with the properties of a decoder, followed by the tabs of its tracks. */
export class DecoderTabSet extends TrackTabSet {
  constructor(decoderName: string, trackName: string, decoderProperties: PropertyGroupView) {
    super(decoderName, trackName);
    this.appendTab('decoder-properties', decoderName, decoderProperties, decoderName);
  }
}

/** Shows a placeholder tab until the first track arrives. */
export class PlaceholderTabSet {
  readonly #tabs: TrackTabSet;

  constructor(tabs: TrackTabSet, placeholderText: string) {
    this.#tabs = tabs;
    tabs.appendTab('_placeholder', placeholderText, new VBox(), placeholderText);
  }

  addNewTab(trackNumber: number, track: Track): void {
    this.#tabs.closeTab('_placeholder');
    this.#tabs.addNewTab(trackNumber, track);
  }
}

/** Ignores a value that is not a list of tracks. */
export function showTracks(tabs: TrackTabSet | PlaceholderTabSet, value: string): void {
  let tracks: unknown;
  try {
    tracks = JSON.parse(value);
  } catch {
    return;
  }
  if (Array.isArray(tracks)) {
    for (const [index, track] of tracks.entries()) {
      tabs.addNewTab(index + 1, Object(track));
    }
  }
}

function createTrackView(track: Track): PropertyGroupView {
  const rows = Object.entries(track).map(([name, value]) =>
    value instanceof Object ? new NestedPropertyRow(name, value) : new DefaultedPropertyRow(name, String(value)),
  );
  return new PropertyGroupView(rows);
}
