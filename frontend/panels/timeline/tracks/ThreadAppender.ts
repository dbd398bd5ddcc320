/*
 * Draws the call tree of a thread as nested entries of the timeline's flame chart and works out
 * the thread's name. appendTrackAtLevel walks the tree, leaves out what is hidden, ignored or not
 * drawable, and appends the header together with the first entry that is drawn. The ignore-list
 * answers are cached and serve both that walk and the titles. Nesting of the header has to be set
 * before appending.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {hashCode} from '#core/platform/StringUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {displayNameForURL} from '#models/bindings/ResourceUtils.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {ThreadData, ThreadType} from '#models/trace/handlers/Threads.ts';
import {LONG_MAIN_THREAD_TASK_THRESHOLD} from '#models/trace/handlers/WarningsHandler.ts';
import type {TraceEntryNode} from '#models/trace/helpers/TreeHelpers.ts';
import * as Events from '#models/trace/types/Events.ts';
import {ModificationsManager} from '../annotations/ModificationsManager.ts';
import {selfTimeOfEvent} from '../details/timeStats.ts';
import {colorForId} from '../TimelineUIUtils.ts';
import {nameForEntry} from '../utils/EntryName.ts';
import {getCategoryStyles, getEventStyle} from '../utils/EntryStyles.ts';
import {getIgnoredReasonString, isIgnoreListedEntry} from '../utils/IgnoreList.ts';
import {
  addEntryDecoration,
  entryIsVisibleInTimeline,
  formatEntryTime,
  makeGroupStyle,
  makeTrackHeader,
  withId,
} from './AppenderUtils.ts';
import type {EntryPopoverInfo, TrackAppender, TrackAppenderName, TrackRegistry} from './TrackAppender.ts';

const UIStrings = {
  thread: 'Thread',
  threadS: 'Thread {PH1}',
  main: 'Main',
  mainS: 'Main — {PH1}',
  frameS: 'Frame — {PH1}',
  raster: 'Raster',
  threadPool: 'Thread pool',
  rasterizerThreadS: 'Rasterizer thread {PH1}',
  threadPoolThreadS: 'Thread pool worker {PH1}',
  workerS: 'Worker — {PH1}',
  workerSS: 'Worker: {PH1} — {PH2}',
  dedicatedWorker: 'Dedicated worker',
  workletService: 'Auction worklet service',
  sellerWorklet: 'Seller worklet',
  bidderWorklet: 'Bidder worklet',
  unknownWorklet: 'Auction worklet',
  workletS: '{PH1} — {PH2}',
  onIgnoreList: 'On ignore list ({rule})',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/tracks/ThreadAppender', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The Record type makes the compiler demand an entry for each thread type. A main thread outside
 * the main frame does not use its entry here, as #appendHeader picks another context for it.
 */
const LOG_CONTEXTS: Record<ThreadType, string> = {
  MAIN_THREAD: 'thread.main',
  WORKER: 'thread.worker',
  RASTERIZER: 'thread.rasterizer',
  AUCTION_WORKLET: 'thread.auction-worklet',
  OTHER: 'thread.other',
  CPU_PROFILE: 'thread.cpu-profile',
  THREAD_POOL: 'thread.pool',
};

export interface ThreadRegistry extends TrackRegistry {
  /** How many threads of the type have a header so far. */
  getCurrentTrackCountForThreadType(type: ThreadType): number;
}

/** The call tree of one thread. */
export class ThreadAppender implements TrackAppender {
  readonly appenderName: TrackAppenderName;
  readonly threadType: ThreadType;
  readonly isOnMainFrame: boolean;
  readonly #registry: ThreadRegistry;
  readonly #trace: ParsedTrace;
  readonly #thread: ThreadData;
  /**
   * Read once on construction, so all entries of this appender are judged by the same setting.
   */
  readonly #showsAll = experiments.isEnabled('timeline-show-all-events');
  /** All calls of a function share their frame, so the list is asked once for each. */
  readonly #ignoredFrames = new Map<Events.CallFrame, boolean>();
  #headerNestingLevel = 0;
  /**
   * Set with the first drawn entry and not reset, so it stays false for a thread of which nothing
   * is drawn.
   */
  #isHeaderAppended = false;

  constructor(registry: ThreadRegistry, trace: ParsedTrace, thread: ThreadData) {
    this.#registry = registry;
    this.#trace = trace;
    this.#thread = thread;
    this.threadType = thread.type;
    this.isOnMainFrame = thread.processIsOnMainFrame;
    this.appenderName = thread.type === 'AUCTION_WORKLET' ? 'Thread_AuctionWorklet' : 'Thread';
  }

  processId(): Events.ProcessID {
    return this.#thread.pid;
  }

  threadId(): Events.ThreadID {
    return this.#thread.tid;
  }

  getUrl(): string {
    return this.#trace.Renderer.processes.get(this.#thread.pid)?.url ?? '';
  }

  getEntries(): readonly Events.Event[] {
    return this.#thread.entries;
  }

  /**
   * Keeps entries that have a node in the call tree and are drawable. Entries hidden by the user
   * and collapsed ignore-listed calls stay in, as neither is checked here.
   */
  eventsForTreeView(): Events.Event[] {
    return this.#thread.entries.filter(entry => this.#thread.entryToNode.has(entry) && this.#isDrawable(entry));
  }

  /**
   * Takes effect only if called before appendTrackAtLevel, since the header reads the value once,
   * when it is made.
   */
  setHeaderNestingLevel(level: number): void {
    this.#headerNestingLevel = level;
  }

  headerAppended(): boolean {
    return this.#isHeaderAppended;
  }

  // The name

  trackName(): string {
    return this.#trace.Meta.traceIsGeneric ? withId(this.#nameByType(), this.#thread.tid) : this.#nameByType();
  }

  /**
   * There is a case for each thread type and no default, so under strict null checks a new type
   * without a case fails to compile.
   */
  #nameByType(): string {
    const url = this.getUrl();
    switch (this.threadType) {
      case 'MAIN_THREAD':
        return url
          ? i18nString(this.isOnMainFrame ? UIStrings.mainS : UIStrings.frameS, {PH1: url})
          : i18nString(UIStrings.main);
      case 'CPU_PROFILE':
        return i18nString(UIStrings.main);
      case 'WORKER':
        return this.#workerName();
      case 'RASTERIZER':
        return i18nString(UIStrings.raster);
      case 'THREAD_POOL':
        return i18nString(UIStrings.threadPool);
      case 'AUCTION_WORKLET':
        return this.#workletName();
      case 'OTHER':
        // The recorded name wins, then the thread id, then the bare word. The comparison with
        // undefined lets a thread id of 0 still give "Thread 0".
        return (
          this.#thread.name ||
          (this.#thread.tid === undefined
            ? i18nString(UIStrings.thread)
            : i18nString(UIStrings.threadS, {PH1: String(this.#thread.tid)}))
        );
    }
  }

  #workerName(): string {
    const {workerIdByThread, workerURLById} = this.#trace.Workers;
    const id = workerIdByThread.get(this.#thread.tid);
    const target = id && TargetManager.instance().targetById(id);
    // A target that is still attached is preferred, as it can supply a name besides the URL.
    if (target) {
      return i18nString(UIStrings.workerSS, {PH1: target.name(), PH2: this.getUrl()});
    }
    // The URL of the process is used only if the worker has no id. A known id without a recorded
    // URL leads to the generic label.
    const url = id ? workerURLById.get(id) : this.getUrl();
    return url ? i18nString(UIStrings.workerS, {PH1: url}) : i18nString(UIStrings.dedicatedWorker);
  }

  #workletName(): string {
    const worklet = this.#trace.AuctionWorklets.worklets.get(this.#thread.pid);
    const byType = {
      seller: UIStrings.sellerWorklet,
      bidder: UIStrings.bidderWorklet,
      unknown: UIStrings.unknownWorklet,
    };
    // The service and the worklets are told apart by thread id within the process: the utility
    // thread is the service, and other threads are named by the type of the worklet. A process
    // without a worklet entry counts as unknown and gets no host.
    const isService = worklet?.args.data.utilityThread.tid === this.#thread.tid;
    const name = i18nString(isService ? UIStrings.workletService : byType[worklet?.type ?? 'unknown']);
    return worklet?.host ? i18nString(UIStrings.workletS, {PH1: name, PH2: `https://${worklet.host}`}) : name;
  }

  // Appending

  #isDrawable(entry: Events.Event): boolean {
    return this.#showsAll || entryIsVisibleInTimeline(entry, this.#trace);
  }

  #isIgnoreListed(entry: Events.Event): boolean {
    return (
      Events.isProfileCall(entry) &&
      (this.#ignoredFrames.get(entry.callFrame) ??
        getWithDefault(this.#ignoredFrames, entry.callFrame, () => isIgnoreListedEntry(entry)))
    );
  }

  /**
   * Returns the level after the deepest one drawn. If nothing is drawn, no header appears and
   * startLevel is returned.
   */
  appendTrackAtLevel(startLevel: number, expanded = false): number {
    const data = this.#registry.getFlameChartTimelineData();
    const filter = ModificationsManager.activeManager()?.getEntriesFilter();
    const {perEvent: warningsByEvent} = this.#trace.Warnings;
    let nextFreeLevel = startLevel;

    const append = (entry: Events.Event, level: number): void => {
      // The header waits for the first drawn entry, so a thread whose entries are all filtered out
      // leaves no empty track. That entry is at startLevel, as the undrawn calls above it pass
      // their level on.
      if (!this.#isHeaderAppended) {
        this.#appendHeader(level, expanded);
      }
      const index = this.#registry.appendEventAtLevel(entry, level, this);
      // The walk returns to shallower levels after deep ones, so the maximum is needed: after an
      // entry at level 7, a sibling at level 5 must not lower the result from 8 to 6.
      nextFreeLevel = Math.max(nextFreeLevel, level + 1);
      if (filter?.isEntryExpandable(entry)) {
        addEntryDecoration(data, index, {type: 'HIDDEN_DESCENDANTS_ARROW'});
      }
      const warnings = warningsByEvent.get(entry);
      if (warnings) {
        addEntryDecoration(data, index, {type: 'WARNING_TRIANGLE'});
      }
      // A long task thus gets both decorations, with CANDY starting only at the threshold.
      if (warnings?.includes('LONG_TASK')) {
        addEntryDecoration(data, index, {type: 'CANDY', startAtTime: LONG_MAIN_THREAD_TASK_THRESHOLD});
      }
    };
    // Of a chain of ignore-listed calls only the outermost is drawn. The children of a call that is not drawn take its
    // level.
    const walk = (nodes: Iterable<TraceEntryNode>, level: number, isParentIgnored: boolean): void => {
      for (const {entry, children} of nodes) {
        const isIgnored = this.#isIgnoreListed(entry);
        // Take an ignored call A at level 3 that calls an ignored B, which calls an ordinary C. A
        // is drawn at 3, B is skipped because its parent is ignored, and C takes the level B would
        // have had, 4.
        const isDrawn = !(isIgnored && isParentIgnored) && !filter?.entryIsInvisible(entry) && this.#isDrawable(entry);
        if (isDrawn) {
          append(entry, level);
        }
        if (children.length) {
          // What is passed on is whether this call is ignored, not whether it was drawn. A skipped
          // call therefore continues the chain, and an ordinary call ends it, so an ignored call
          // beneath that one is drawn again.
          walk(children, isDrawn ? level + 1 : level, isIgnored);
        }
      }
    };
    walk(this.#thread.tree.roots, startLevel, false);
    return nextFreeLevel;
  }

  #appendHeader(level: number, expanded: boolean): void {
    const registry = this.#registry;
    const context =
      this.threadType === 'MAIN_THREAD' && !this.isOnMainFrame ? 'thread.frame' : LOG_CONTEXTS[this.threadType];
    const style = makeGroupStyle({shareHeaderLine: false, nestingLevel: this.#headerNestingLevel});
    if (this.threadType === 'RASTERIZER' || this.threadType === 'THREAD_POOL') {
      // Such threads are gathered under one header and numbered.
      const count = registry.getCurrentTrackCountForThreadType(this.threadType);
      if (!count) {
        const parent = makeTrackHeader(undefined, level, this.trackName(), style, false, expanded);
        // The parent goes straight into the groups, because it has neither entries nor an appender
        // of its own.
        registry.getFlameChartTimelineData().groups.push(parent);
      }
      const title = this.threadType === 'RASTERIZER' ? UIStrings.rasterizerThreadS : UIStrings.threadPoolThreadS;
      // The nesting here is fixed at 1; the value from setHeaderNestingLevel goes to the parent
      // header alone.
      const ownStyle = makeGroupStyle({padding: 2, nestingLevel: 1, collapsible: false});
      const header = makeTrackHeader(context, level, i18nString(title, {PH1: count + 1}), ownStyle, true, expanded);
      registry.registerTrackForGroup(header, this);
    } else {
      registry.registerTrackForGroup(
        makeTrackHeader(context, level, this.trackName(), style, true, expanded, true),
        this,
      );
    }
    this.#isHeaderAppended = true;
  }

  // Entries

  colorForEvent(event: Events.Event): string {
    if (this.#trace.Meta.traceIsGeneric) {
      // The same name gives the same hue in each trace. A hash of 1234 leaves 34 after the modulo,
      // which makes a hue of 64.
      return event.name ? `hsl(${(hashCode(event.name) % 300) + 30}, 40%, 70%)` : '#ccc';
    }
    const categories = getCategoryStyles();
    if (!Events.isProfileCall(event)) {
      return (getEventStyle(event.name)?.category ?? categories.other).color;
    }
    const {functionName, scriptId, url} = event.callFrame;
    // This must come before the test of the script id, or idle time would be coloured as script or
    // by its URL.
    if (functionName === '(idle)') {
      return categories.idle.color;
    }
    // Functions from the same URL share a colour.
    return scriptId === '0' ? categories.scripting.color : colorForId(url);
  }

  titleForEvent(event: Events.Event): string {
    return this.#isIgnoreListed(event)
      ? i18nString(UIStrings.onIgnoreList, {rule: getIgnoredReasonString(event)})
      : nameForEntry(event, this.#trace);
  }

  setPopoverInfo(event: Events.Event, info: EntryPopoverInfo): void {
    if (Events.isParseHTML(event)) {
      const {startLine, url} = event.args.beginData;
      const endLine = event.args.endData?.endLine;
      const hasEnd = endLine !== undefined && (endLine !== -1 || startLine === -1);
      info.title += ` - ${displayNameForURL(url)} [${startLine}${hasEnd ? `...${endLine}` : ''}]`;
    }
    info.formattedTime = formatEntryTime(event.dur, selfTimeOfEvent(this.#trace, event));
  }
}
