/*
 * Routes each reported property of a player to the part of the pane that shows it. The constructor
 * builds the rows and tab sets and enters an update function for each property name in
 * #attributeMap; onProperty then merely looks up the name and passes on the value. Most names lead
 * to a row that shows one value, while the names for tracks lead to showTracks, which adds tabs.
 * Because the map does the routing, properties may arrive in any order and repeatedly without
 * changing the order of the rows.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {formatFileSize, formatKbps, formatTime} from './formatters.ts';
import {
  DefaultedPropertyRow,
  FormattedPropertyRow,
  PlayerPropertyRow,
  PropertyGroupView,
  type PropertyRow,
} from './PropertyGroupView.ts';
import styles from './playerPropertiesPane.css?inline';
import {DecoderTabSet, PlaceholderTabSet, showTracks, TrackTabSet} from './TrackTabSet.ts';

const UIStrings = {
  resolution: 'Resolution',
  fileSize: 'File size',
  bitrate: 'Bitrate',
  duration: 'Duration',
  startTime: 'Start time',
  streaming: 'Streaming',
  playbackFrameUrl: 'Playback frame URL',
  playbackFrameTitle: 'Playback frame title',
  singleoriginPlayback: 'Single-origin playback',
  rangeHeaderSupport: '`Range` header support',
  frameRate: 'Frame rate',
  videoPlaybackRoughness: 'Video playback roughness',
  videoFreezingScore: 'Video freezing score',
  rendererName: 'Renderer name',
  decoderName: 'Decoder name',
  noDecoder: 'No decoder',
  hardwareDecoder: 'Hardware decoder',
  encoderName: 'Encoder name',
  noEncoder: 'No encoder',
  hardwareEncoder: 'Hardware encoder',
  decryptingDemuxer: 'Decrypting demuxer',
  video: 'Video',
  audio: 'Audio',
  textTrack: 'Text track',
  track: 'Track',
  noTextTracks: 'No text tracks',
} as const;
const str_ = i18n.registerUIStrings('panels/media/PlayerPropertiesPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The player's properties, then those of its decoders with the tracks that they play. */
export class PlayerPropertiesPane extends VBox {
  /** The function that shows the value of each property. */
  readonly #attributeMap = new Map<string, (value: string) => void>();
  /**
   * Stays null until kTextTracks is reported for the first time, so a player without that report
   * gets no text track section.
   */
  #textTracksTabs: PlaceholderTabSet | null = null;

  constructor() {
    super();
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('media-properties-frame');
    this.element.setAttribute('jslog', `${VisualLogging.pane('properties')}`);

    // These helpers create a row and also register it through #row, so listing a row in a group
    // below is enough to connect it to its property.
    const plain = (name: string, title: string) => this.#row(name, new PlayerPropertyRow(i18nString(title)));
    // The format function gets the raw text of the property: '1536000' is shown as '1.54 MB' by
    // formatFileSize, and '125.5' as '00:02:05' by formatTime.
    const formatted = (name: string, title: string, format: (value: string) => string) =>
      this.#row(name, new FormattedPropertyRow(i18nString(title), format));
    const defaulted = (name: string, title: string, defaultText: string) =>
      this.#row(name, new DefaultedPropertyRow(i18nString(title), i18nString(defaultText)));

    // The order of this list is the order on the page. The plain and formatted rows stay hidden
    // until they have something to show, so the group starts out empty.
    new PropertyGroupView([
      plain('kResolution', UIStrings.resolution),
      formatted('kTotalBytes', UIStrings.fileSize, formatFileSize),
      formatted('kBitrate', UIStrings.bitrate, formatKbps),
      formatted('kMaxDuration', UIStrings.duration, formatTime),
      plain('kStartTime', UIStrings.startTime),
      plain('kIsStreaming', UIStrings.streaming),
      plain('kFrameUrl', UIStrings.playbackFrameUrl),
      plain('kFrameTitle', UIStrings.playbackFrameTitle),
      plain('kIsSingleOrigin', UIStrings.singleoriginPlayback),
      plain('kIsRangeHeaderSupported', UIStrings.rangeHeaderSupport),
      plain('kFramerate', UIStrings.frameRate),
      plain('kVideoPlaybackRoughness', UIStrings.videoPlaybackRoughness),
      plain('kVideoPlaybackFreezing', UIStrings.videoFreezingScore),
      plain('kRendererName', UIStrings.rendererName),
    ]).show(this.contentElement);

    // The rows are created, and thereby registered, before #addDecoder is entered. The rows with a
    // default text are visible from the start and say that there is no decoder or encoder until a
    // name is reported.
    this.#addDecoder('kVideoTracks', UIStrings.video, [
      defaulted('kVideoDecoderName', UIStrings.decoderName, UIStrings.noDecoder),
      plain('kIsPlatformVideoDecoder', UIStrings.hardwareDecoder),
      defaulted('kVideoEncoderName', UIStrings.encoderName, UIStrings.noEncoder),
      plain('kIsPlatformVideoEncoder', UIStrings.hardwareEncoder),
      plain('kIsVideoDecryptingDemuxerStream', UIStrings.decryptingDemuxer),
    ]);
    this.#addDecoder('kAudioTracks', UIStrings.audio, [
      defaulted('kAudioDecoderName', UIStrings.decoderName, UIStrings.noDecoder),
      plain('kIsPlatformAudioDecoder', UIStrings.hardwareDecoder),
      plain('kIsAudioDecryptingDemuxerStream', UIStrings.decryptingDemuxer),
    ]);
    // The tabs are created before the value is parsed, so even an empty list makes the section
    // appear, with its placeholder tab.
    this.#attributeMap.set('kTextTracks', value => showTracks(this.#lazyTextTracksTabs(), value));
  }

  /**
   * A name can lead to one row only: registering it again would replace the first function, and
   * the earlier row would no longer be updated.
   */
  #row(name: string, row: PropertyRow): PropertyRow {
    this.#attributeMap.set(name, value => row.updateData(value));
    return row;
  }

  /**
   * Both names are untranslated strings from UIStrings. The rows fill the first tab, and the
   * tracks follow it as numbered tabs: a list of two tracks adds 'Track #1' and 'Track #2'.
   */
  #addDecoder(tracksProperty: string, decoderName: string, rows: PropertyRow[]): void {
    const tabs = new DecoderTabSet(i18nString(decoderName), i18nString(UIStrings.track), new PropertyGroupView(rows));
    tabs.show(this.contentElement);
    this.#attributeMap.set(tracksProperty, value => showTracks(tabs, value));
  }

  #lazyTextTracksTabs(): PlaceholderTabSet {
    if (!this.#textTracksTabs) {
      const tabs = new TrackTabSet(i18nString(UIStrings.textTrack), i18nString(UIStrings.track));
      this.#textTracksTabs = new PlaceholderTabSet(tabs, i18nString(UIStrings.noTextTracks));
      // Shown only now, so this section is added to the pane after the video and audio sections,
      // which the constructor has already shown. Later calls reuse the same tabs, which lets
      // showTracks recognise the tracks that are unchanged.
      tabs.show(this.contentElement);
    }
    return this.#textTracksTabs;
  }

  /** A property that can't be shown doesn't affect the others. It is still saved with the player's data. */
  onProperty({name, value}: Protocol.Media.PlayerProperty): void {
    const update = this.#attributeMap.get(name);
    if (update) {
      update(value);
    } else {
      console.warn(`Player property "${name}" not supported.`);
    }
  }
}
