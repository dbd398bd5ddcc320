/*
 * Fills the chart data of one trace and later answers questions about its entries. The constructor
 * creates an appender per track; each then registers its header and appends its events through
 * this class, which notes who owns each level and group. Colour, title and popover requests come
 * back with a level and are passed to that owner. Tree views get their events by appender or
 * group.
 */
import {Generator} from '#core/common/color/ColorGenerator.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {type ThreadData, threadsInTrace} from '#models/trace/handlers/Threads.ts';
import {sortTraceEventsInPlace} from '#models/trace/helpers/Trace.ts';
import {canBuildTreesFromEvents} from '#models/trace/helpers/TreeHelpers.ts';
import {type Event, isPhaseAsync, type ProcessID} from '#models/trace/types/Events.ts';
import type {FlameChartTimelineData} from '#ui/legacy/components/perf_ui/FlameChartTimelineData.ts';
import type {DrawOverride, FlameChartGroup} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import {buildWarningElementsForEvent} from '../components/DetailsView.ts';
import {extensionDataVisibilitySetting} from '../panelSettings.ts';
import type {EntityMapper} from '../utils/EntityMapper.ts';
import {nameForEntry} from '../utils/EntryName.ts';
import {formatOriginWithEntity} from '../utils/Helpers.ts';
import {SourceMapsResolver} from '../utils/SourceMapsResolver.ts';
import {AnimationsTrackAppender} from './AnimationsTrackAppender.ts';
import {appendEntry, entryIsVisibleInTimeline, formatEntryTime, levelForEvent} from './AppenderUtils.ts';
import {ExtensionTrackAppender} from './ExtensionTrackAppender.ts';
import {GPUTrackAppender} from './GPUTrackAppender.ts';
import {InteractionsTrackAppender} from './InteractionsTrackAppender.ts';
import {LayoutShiftsTrackAppender} from './LayoutShiftsTrackAppender.ts';
import {ThreadAppender, type ThreadRegistry} from './ThreadAppender.ts';
import {TimingsTrackAppender} from './TimingsTrackAppender.ts';
import {type EntryPopoverInfo, type TrackAppender, type TrackAppenderName, TrackNames} from './TrackAppender.ts';

const MAX_PATH_LENGTH = 45;
/** The browser's own housekeeping. */
const UNINTERESTING_THREADS = /^(\w+_ChildIOThread|Compositor|GpuMemoryThread)$/;
/**
 * Main threads take ranks 0 to 2 in `rankOf`, so every other type sorts after them. Equal ranks
 * are settled by the number of entries.
 */
const THREAD_RANKS = {WORKER: 3, AUCTION_WORKLET: 3, RASTERIZER: 4, THREAD_POOL: 5, OTHER: 7, CPU_PROFILE: 8};

/** Pages of the web come before the browser's own, which have schemes of their own. */
function rankOf(thread: ThreadAppender): number {
  if (thread.threadType !== 'MAIN_THREAD') {
    return THREAD_RANKS[thread.threadType];
  }
  return !thread.isOnMainFrame ? 1 : /^(?!https?:|file:|blob:|data:)[\w-]+:/.test(thread.getUrl()) ? 2 : 0;
}

function threadsToShow(trace: ParsedTrace): ThreadData[] {
  const threads = threadsInTrace(trace);
  if (trace.Meta.traceIsGeneric) {
    // Threads of a generic trace all get one type and so one rank, which leaves their order to the
    // number of entries. The spread copies each thread, so the originals keep their type.
    return threads.map(thread => ({...thread, type: 'OTHER'}));
  }
  const showsAll = experiments.isEnabled('timeline-show-all-events');
  return threads.filter(({name, pid, tid}) => {
    const worklet = trace.AuctionWorklets.worklets.get(pid)?.args.data;
    // In a worklet's process only its utility and V8 helper threads are shown, whatever the
    // experiment says. Elsewhere a thread without a name is kept.
    return worklet
      ? tid === worklet.utilityThread.tid || tid === worklet.v8HelperThread.tid
      : showsAll || !UNINTERESTING_THREADS.test(name ?? '');
  });
}

/** Has the appenders of one trace fill one set of chart data, and knows which of them answers for each level. */
export class CompatibilityTracksAppender implements ThreadRegistry {
  readonly #data: FlameChartTimelineData;
  readonly #trace: ParsedTrace;
  /**
   * Runs parallel to the arrays in `#data`: the event at index i belongs to the entry at index i.
   * Nothing may be added to one without the other, or reordered.
   */
  readonly #entryData: Event[];
  readonly #entityMapper: EntityMapper | null;
  readonly #appenders: TrackAppender[];
  readonly #threadAppenders: ThreadAppender[];
  /**
   * A level has one owner, the last appender that wrote to it, so tracks must not share levels.
   */
  readonly #appenderByLevel: TrackAppender[] = [];
  readonly #appenderByGroup = new Map<FlameChartGroup, TrackAppender>();
  /**
   * Filled at the first request and kept from then on, so a track should be asked for its tree
   * events only after it has been appended.
   */
  readonly #treeEvents = new Map<TrackAppender, readonly Event[]>();
  #visibleTracks: ReadonlySet<TrackAppenderName> = new Set(TrackNames);

  /** `entryData` gets the event of each entry. */
  constructor(data: FlameChartTimelineData, trace: ParsedTrace, entryData: Event[], entityMapper: EntityMapper | null) {
    this.#data = data;
    this.#trace = trace;
    this.#entryData = entryData;
    this.#entityMapper = entityMapper;
    const colors = new Generator({min: 30, max: 55}, {min: 70, max: 100, count: 6}, 50, 0.7);
    // The lowest rank comes first and, within a rank, the thread with the most entries. The
    // appenders receive `this` before `#appenders` is set, so their constructors can't rely on
    // that list.
    this.#threadAppenders = threadsToShow(trace)
      .map(thread => new ThreadAppender(this, trace, thread))
      .sort((a, b) => rankOf(a) - rankOf(b) || b.getEntries().length - a.getEntries().length);
    // The setting is read once, here. A later change shows only in a new instance.
    const extensionTracks = extensionDataVisibilitySetting().get() ? trace.ExtensionTraceData.extensionTrackData : [];
    this.#appenders = [
      new TimingsTrackAppender(this, trace, colors),
      new InteractionsTrackAppender(this, trace, colors),
      new AnimationsTrackAppender(this, trace),
      new GPUTrackAppender(this, trace),
      new LayoutShiftsTrackAppender(this, trace),
      ...this.#threadAppenders,
      ...extensionTracks.map(track => new ExtensionTrackAppender(this, track)),
    ];
  }

  // The appenders

  /** The page's main thread first. */
  threadAppenders(): readonly ThreadAppender[] {
    return this.#threadAppenders;
  }

  /** In the order of the tracks. */
  allVisibleTrackAppenders(): TrackAppender[] {
    // `filter` makes a new array, so sorting leaves `#appenders` alone. The sort is stable:
    // appenders that share a name, as threads may, keep their order from the constructor.
    return this.#appenders
      .filter(({appenderName}) => this.#visibleTracks.has(appenderName))
      .sort((a, b) => TrackNames.indexOf(a.appenderName) - TrackNames.indexOf(b.appenderName));
  }

  allThreadAppendersByProcess(): Map<ProcessID, ThreadAppender[]> {
    const visible = this.#threadAppenders.filter(({appenderName}) => this.#visibleTracks.has(appenderName));
    // Processes come in the order of their first visible thread, so the one with the best-ranked
    // thread leads.
    return Map.groupBy(visible, thread => thread.processId());
  }

  setVisibleTracks(names: ReadonlySet<TrackAppenderName> = new Set(TrackNames)): void {
    // This changes which appenders are listed from now on. Entries already in the chart data stay.
    // Without an argument all tracks are visible again.
    this.#visibleTracks = names;
  }

  getCurrentTrackCountForThreadType(type: ThreadData['type']): number {
    // Threads whose header is not yet appended don't count, so the number grows while tracks are
    // being added.
    return this.#threadAppenders.filter(thread => thread.threadType === type && thread.headerAppended()).length;
  }

  // Appending

  getFlameChartTimelineData(): FlameChartTimelineData {
    return this.#data;
  }

  registerTrackForGroup(group: FlameChartGroup, appender: TrackAppender): void {
    this.#data.groups.push(group);
    // The map goes by object identity, so later lookups need this same group object and not a
    // copy.
    this.#appenderByGroup.set(group, appender);
  }

  appendEventAtLevel(event: Event, level: number, appender: TrackAppender): number {
    this.#appenderByLevel[level] = appender;
    // One push here and one entry in `appendEntry` keep both lists equally long, so the returned
    // index is valid for either.
    this.#entryData.push(event);
    return appendEntry(this.#data, level, event.ts, event.dur);
  }

  appendEventsAtLevel<T extends Event>(
    events: readonly T[],
    startLevel: number,
    appender: TrackAppender,
    onAppended?: (event: T, index: number) => void,
  ): number {
    // Say `startLevel` is 4 and the events run 0–10, 5–15 and 12–15. The second finds row 0 busy
    // and opens row 1; the third finds row 0 free since 10. They land on levels 4, 5 and 4, and
    // the result is 6, the next free level. Invisible events take no row.
    const rowEnds: number[] = [];
    for (const event of events) {
      if (entryIsVisibleInTimeline(event, this.#trace)) {
        const index = this.appendEventAtLevel(event, startLevel + levelForEvent(event, rowEnds), appender);
        onAppended?.(event, index);
      }
    }
    return startLevel + rowEnds.length;
  }

  // Tracks

  groupForAppender(appender: TrackAppender): FlameChartGroup | null {
    // Null for a track that registered no header, as one without events may do.
    return this.#data.groups.find(group => this.#appenderByGroup.get(group) === appender) ?? null;
  }

  /** In trace order. */
  eventsInTrack(appender: TrackAppender): Event[] {
    const {entryLevels} = this.#data;
    // The sort works in place, but on the new array from `filter`, so `#entryData` keeps its match
    // with the chart's indexes.
    return sortTraceEventsInPlace(
      this.#entryData.filter((_, index) => this.#appenderByLevel[entryLevels[index]] === appender),
    );
  }

  /** Hiding entries in the chart changes no sum in the tables, so a thread has all its entries here. */
  eventsForTreeView(appender: TrackAppender): readonly Event[] {
    return getWithDefault(this.#treeEvents, appender, () => {
      if (appender instanceof ThreadAppender) {
        return appender.eventsForTreeView();
      }
      const events = this.eventsInTrack(appender);
      // Async events may overlap without nesting, which a call tree can't express. They are
      // dropped only when the full list can't form trees.
      return canBuildTreesFromEvents(events) ? events : events.filter(({ph}) => !isPhaseAsync(ph));
    });
  }

  groupEventsForTreeView(group: FlameChartGroup): readonly Event[] | null {
    const appender = this.#appenderByGroup.get(group);
    return appender ? this.eventsForTreeView(appender) : null;
  }

  // Entries

  #appenderOf(level: number): TrackAppender {
    const appender = this.#appenderByLevel[level];
    // Holds for a level that no entry was written to, even if a header starts there.
    if (!appender) {
      throw new Error('Track not found for level');
    }
    return appender;
  }

  colorForEvent(event: Event, level: number): string {
    return this.#appenderOf(level).colorForEvent(event);
  }

  titleForEvent(event: Event, level: number): string {
    // An appender need not define titles. One that does may also return undefined to get the
    // general name.
    return this.#appenderOf(level).titleForEvent?.(event) ?? nameForEntry(event, this.#trace);
  }

  getDrawOverride(event: Event, level: number): DrawOverride | undefined {
    return this.#appenderOf(level).getDrawOverride?.(event);
  }

  popoverInfo(event: Event, level: number): EntryPopoverInfo {
    const info: EntryPopoverInfo = {
      title: this.titleForEvent(event, level),
      formattedTime: formatEntryTime(event.dur),
      warningElements: buildWarningElementsForEvent(event, this.#trace),
      additionalElements: [],
      url: null,
    };
    // The appender changes `info` in place. It must run before the URL is read below, since it may
    // set `info.url`, which wins over the source-mapped one.
    this.#appenderOf(level).setPopoverInfo?.(event, info);
    const url = URL.parse(info.url ?? SourceMapsResolver.resolvedURLForEntry(this.#trace, event) ?? '');
    // `URL.parse` gives null instead of throwing, so an entry without a valid URL simply gets no
    // URL line.
    if (url) {
      const element = document.createElement('div');
      const path = trimMiddle(url.href.replace(url.origin, ''), MAX_PATH_LENGTH);
      element.createChild('span', 'popoverinfo-url-path').textContent = path;
      // For URLs without a usable origin, such as `data:` ones, the standard gives the string
      // "null" and not the value, hence the quotes. They get no origin label.
      if (url.origin !== 'null') {
        const origin = formatOriginWithEntity(url, this.#entityMapper?.entityForEvent(event) ?? null);
        element.createChild('span', 'popoverinfo-url-origin').textContent = `(${origin})`;
      }
      info.additionalElements.push(element);
    }
    return info;
  }
}
