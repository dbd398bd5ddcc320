/*
 * Builds the timings track from extension markers, performance marks and measures, console time
 * stamps and console timings. appendTrackAtLevel gathers the bands, registers one header if there
 * is anything to show, and appends the bands in turn, each from the level the previous one
 * returned. Extension markers come first and also add line markers to the shared chart data. The
 * styles for page load events are kept here too, and colorForEvent draws on them.
 */
import type {Generator} from '#core/common/color/ColorGenerator.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {extensionDataInPerformanceTiming} from '#models/trace/handlers/ExtensionTraceDataHandler.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import * as Events from '#models/trace/types/Events.ts';
import {isSyntheticExtensionEntry, type SyntheticExtensionMarker} from '#models/trace/types/Extensions.ts';
import {extensionEntryColor} from '../extensions/ExtensionUI.ts';
import {extensionDataVisibilitySetting} from '../panelSettings.ts';
import {
  markerStyle,
  type TimelineMarkerStyle,
  timeStampForEventAdjustedForClosestNavigationIfPossible,
} from '../TimelineUIUtils.ts';
import {formatEntryTime, makeGroupStyle, makeTrackHeader} from './AppenderUtils.ts';
import {TimelineFlameChartMarker} from './TimelineFlameChartMarker.ts';
import type {EntryPopoverInfo, TrackAppender, TrackRegistry} from './TrackAppender.ts';

const UIStrings = {timings: 'Timings'} as const;
const str_ = i18n.registerUIStrings('panels/timeline/tracks/TimingsTrackAppender', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const PAGE_LOAD_MARKERS = new Map<string, [title: string, color: string]>([
  ['MarkDOMContent', ['DCL', '#0867CB']],
  ['MarkLoad', ['L', '#B31412']],
  ['firstPaint', ['FP', '#228847']],
  ['firstContentfulPaint', ['FCP', '#1A6937']],
  ['largestContentfulPaint::Candidate', ['LCP', '#1A3422']],
  ['navigationStart', ['', '#FF9800']],
]);

/** What the page has timed by itself, each kind in a band of its own. */
export class TimingsTrackAppender implements TrackAppender {
  readonly appenderName = 'Timings';
  readonly #registry: TrackRegistry;
  readonly #trace: ParsedTrace;
  readonly #colors: Generator;

  constructor(registry: TrackRegistry, trace: ParsedTrace, colors: Generator) {
    this.#registry = registry;
    this.#trace = trace;
    this.#colors = colors;
  }

  appendTrackAtLevel(startLevel: number, expanded?: boolean): number {
    const {UserTimings, ExtensionTraceData} = this.#trace;
    // Marks and measures with extension data are kept out of the bands, even when the setting
    // hides the extension markers.
    const isPlain = (event: Events.Event): boolean => !extensionDataInPerformanceTiming(event);
    const markers = extensionDataVisibilitySetting().get() ? ExtensionTraceData.extensionMarkers : [];
    const bands: Array<readonly Events.Event[]> = [
      UserTimings.performanceMarks.filter(isPlain),
      UserTimings.performanceMeasures.filter(isPlain),
      UserTimings.timestampEvents,
      UserTimings.consoleTimings,
    ];
    // Checked before the header is made, so a trace without timings uses up no level.
    if (!markers.length && bands.every(band => !band.length)) {
      return startLevel;
    }
    // Index 1 is the band of measures, so the order of the bands matters here as well as on
    // screen: the track can be collapsed only if there are measures.
    const style = makeGroupStyle({useFirstLineForOverview: true, collapsible: bands[1].length > 0});
    const header = makeTrackHeader('timings', startLevel, i18nString(UIStrings.timings), style, true, expanded);
    this.#registry.registerTrackForGroup(header, this);
    this.#appendMarkers(markers, startLevel);
    return bands.reduce(
      (level, band) => this.#registry.appendEventsAtLevel(band, level, this),
      markers.length ? startLevel + 1 : startLevel,
    );
  }

  #appendMarkers(markers: readonly SyntheticExtensionMarker[], level: number): void {
    const data = this.#registry.getFlameChartTimelineData();
    // toSorted makes a copy, which leaves the array in the trace data in its own order.
    for (const marker of markers.toSorted((a, b) => a.ts - b.ts)) {
      // A marker is a point in time, so NaN replaces the duration stored for the entry just
      // appended.
      data.entryTotalTimes[this.#registry.appendEventAtLevel(marker, level, this)] = NaN;
      // Trace times are in microseconds and the marker takes milliseconds. With the trace starting
      // at 2,000,000 and a marker at 2,350,000, the offset is 350 and the start time 2350.
      const offset = (marker.ts - this.#trace.Meta.traceBounds.min) / 1000;
      data.markers.push(
        new TimelineFlameChartMarker(marker.ts / 1000, offset, this.markerStyleForExtensionMarker(marker)),
      );
    }
  }

  markerStyleForExtensionMarker(marker: SyntheticExtensionMarker): TimelineMarkerStyle {
    return markerStyle(marker.name, extensionEntryColor(marker), true);
  }

  markerStyleForPageLoadEvent({name}: Events.Event): TimelineMarkerStyle {
    // An event name that is not in the map gets a grey style instead of failing.
    const [title, color] = PAGE_LOAD_MARKERS.get(name) ?? ['', 'grey'];
    return markerStyle(title, color, true);
  }

  colorForEvent(event: Events.Event): string {
    // Page load events are tested first, so their colour is fixed by the map and matches their
    // marker style, rather than coming from the generator.
    if (Events.eventIsPageLoadEvent(event)) {
      return this.markerStyleForPageLoadEvent(event).color;
    }
    return isSyntheticExtensionEntry(event) ? extensionEntryColor(event) : this.#colors.colorForID(event.name);
  }

  titleForEvent(event: Events.Event): string {
    if (Events.eventIsPageLoadEvent(event)) {
      return PAGE_LOAD_MARKERS.get(event.name)?.[0] ?? event.name;
    }
    if (Events.isConsoleTimeStamp(event)) {
      return `TimeStamp: ${event.args.data.message || '(name unknown)'}`;
    }
    if (Events.isPerformanceMark(event)) {
      return `[mark]: ${event.name}`;
    }
    // For an event that is no extension entry the && gives false, so both that case and an empty
    // tooltip fall through to the name.
    return String((isSyntheticExtensionEntry(event) && event.args.tooltipText) || event.name);
  }

  setPopoverInfo(event: Events.Event, info: EntryPopoverInfo): void {
    const isInstant =
      isSyntheticExtensionEntry(event) || Events.isPerformanceMark(event) || Events.isConsoleTimeStamp(event);
    // These events show when they happened instead of how long they took. Others, such as
    // measures, keep the time that info came with.
    if (isInstant || Events.isMarkerEvent(event)) {
      info.formattedTime = formatEntryTime(
        timeStampForEventAdjustedForClosestNavigationIfPossible(event, this.#trace) * 1000,
      );
    }
  }
}
