/*
 * Turns a parsed trace into the levels, groups and entries of the main flame chart, and answers
 * the chart's questions about an entry by its index. Frames and screenshots take the first levels
 * and are handled here, while the levels after them belong to track appenders that are reached
 * through a registry, so the level of an entry decides who answers for it. Hiding calls, revealing
 * them or changing an ignore list setting drops the data and builds it again. Indexes are
 * therefore valid only until the next rebuild, and whoever keeps one has to look it up again after
 * `DataChanged`.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {millisToString, preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import {experiments, Runtime} from '#core/root/Runtime.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import * as FilmStrip from '#models/trace/extras/FilmStrip.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import * as Events from '#models/trace/types/Events.ts';
import {FlameChartTimelineData} from '#ui/legacy/components/perf_ui/FlameChartTimelineData.ts';
import type {
  DrawOverride,
  FlameChartDataProvider,
  FlameChartGroup,
} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import {KeyboardShortcut, Keys, Modifiers} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import type {FilterAction, PossibleFilterActions} from '../annotations/EntriesFilter.ts';
import {ModificationsManager} from '../annotations/ModificationsManager.ts';
import {extensionDataVisibilitySetting} from '../panelSettings.ts';
import {appendEntry, ENTRY_TEXT_COLOR, makeGroupStyle, makeTrackHeader, withId} from '../tracks/AppenderUtils.ts';
import {CompatibilityTracksAppender} from '../tracks/CompatibilityTracksAppender.ts';
import {ThreadAppender} from '../tracks/ThreadAppender.ts';
import {isIgnoreListedEntry} from '../utils/IgnoreList.ts';
import * as ImageCache from '../utils/ImageCache.ts';
import {SourceMapsResolver} from '../utils/SourceMapsResolver.ts';
import {appendAskAIItem, canAskAI} from './aiAssistance.ts';
import {drawFrame, drawInteraction, drawScreenshot} from './entryDrawing.ts';
import {createPopover, TimelineDataProvider} from './TimelineDataProvider.ts';

const UIStrings = {
  frames: 'Frames',
  frame: 'Frame',
  idleFrame: 'Idle frame',
  droppedFrame: 'Dropped frame',
  partiallyPresentedFrame: 'Partially-presented frame',
  process: 'Process',
  sHidden: '{PH1} hidden',
  hideFunction: 'Hide function',
  hideChildren: 'Hide children',
  hideRepeatingChildren: 'Hide repeating children',
  resetChildren: 'Reset children',
  resetTrace: 'Reset trace',
  addScriptToIgnoreList: 'Add script to ignore list',
  removeScriptFromIgnoreList: 'Remove script from ignore list',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/chart/TimelineFlameChartDataProvider', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const SCREENSHOT_HEIGHT = 150;
const IGNORED_TEXT_COLOR = '#888';
/**
 * The merging of ignored calls happens while the entries are built, so a change of one of these
 * settings needs a rebuild and not just a redraw.
 */
const IGNORE_LIST_SETTINGS = [
  'skip-stack-frames-pattern',
  'skip-content-scripts',
  'automatically-ignore-list-known-third-party-scripts',
  'enable-ignore-listing',
  'skip-anonymous-scripts',
];

/**
 * Shared by the context menu, which lists them in this order, and the keyboard handler. An action
 * without a key can be reached from the menu only.
 */
const TRANSFORMS: ReadonlyArray<{action: FilterAction; title: string; context: string; key?: 'H' | 'C' | 'R' | 'U'}> = [
  {action: 'MERGE_FUNCTION', title: UIStrings.hideFunction, context: 'hide-function', key: 'H'},
  {action: 'COLLAPSE_FUNCTION', title: UIStrings.hideChildren, context: 'hide-children', key: 'C'},
  {
    action: 'COLLAPSE_REPEATING_DESCENDANTS',
    title: UIStrings.hideRepeatingChildren,
    context: 'hide-repeating-children',
    key: 'R',
  },
  {action: 'RESET_CHILDREN', title: UIStrings.resetChildren, context: 'reset-children', key: 'U'},
  {action: 'UNDO_ALL_ACTIONS', title: UIStrings.resetTrace, context: 'reset-trace'},
];

export type EntryType = 'Frame' | 'Screenshot' | 'TrackAppender';

/**
 * Idle wins over dropped, and `isPartial` counts only for a dropped frame. The titles are not
 * localized yet; the caller does that.
 */
function looksOfFrame({idle, dropped, isPartial}: Events.LegacyTimelineFrame): {title: string; color: string} {
  if (idle) {
    return {title: UIStrings.idleFrame, color: 'white'};
  }
  if (!dropped) {
    return {title: UIStrings.frame, color: '#d7f0d1'};
  }
  return isPartial
    ? {title: UIStrings.partiallyPresentedFrame, color: '#f0e442'}
    : {title: UIStrings.droppedFrame, color: '#f08080'};
}

/** Feeds the main chart: frames and screenshots, then the tracks of the appenders. */
export class TimelineFlameChartDataProvider extends TimelineDataProvider implements FlameChartDataProvider {
  /**
   * Null until the data is built and again after it is dropped. Methods that assert it expect an
   * index from the current data, which exists only while the registry does.
   */
  #registry: CompatibilityTracksAppender | null = null;
  /** The types of the first levels. All other levels belong to the appenders. */
  #ownLevels: EntryType[] = [];
  /**
   * While building, the next free level; afterwards, the number of levels in the chart.
   */
  #depth = 0;
  #isRebuildPending = false;

  constructor() {
    super();
    // A screenshot that has loaded changes only the picture, not the entries, so a redraw is
    // enough.
    ImageCache.emitter.addEventListener('screenshot-loaded', () => this.dispatchEventToListeners('RedrawNeeded'));
    const settings = IGNORE_LIST_SETTINGS.map(name => Settings.instance().moduleSetting<unknown>(name));
    for (const setting of [...settings, extensionDataVisibilitySetting()]) {
      setting.addChangeListener(() => this.#rebuildSoon());
    }
  }

  // Building

  /** Waits until all other listeners have run, and rebuilds once for several changes. */
  #rebuildSoon(): void {
    // If three settings change in one go, the first queues the rebuild and the other two find it
    // pending.
    if (!this.#isRebuildPending) {
      this.#isRebuildPending = true;
      queueMicrotask(() => {
        // Cleared before the rebuild, so that a change made by a listener of `DataChanged` queues
        // another one instead of getting lost.
        this.#isRebuildPending = false;
        this.rebuild();
      });
    }
  }

  rebuild(): void {
    this.dropData();
    // Asking for the data is what builds it. Without a trace there is none, and nobody is
    // notified.
    if (this.timelineData()) {
      this.dispatchEventToListeners('DataChanged');
    }
  }

  /**
   * Everything that `buildData` accumulates has to start from zero. With an old depth, the tracks
   * of the next build would begin below a gap of empty levels.
   */
  protected override dropData(): void {
    super.dropData();
    this.#registry = null;
    this.#ownLevels = [];
    this.#depth = 0;
  }

  /**
   * The frames come before the tracks because `#ownLevels` is read by position, starting at level
   * 0. A generic trace gets neither frames nor screenshots, just its threads grouped by process.
   */
  protected override buildData(trace: ParsedTrace): FlameChartTimelineData {
    const data = FlameChartTimelineData.createEmpty();
    // The appenders write to the same `data` and `entryData` as this class, so one index means the
    // same entry in both.
    const registry = new CompatibilityTracksAppender(data, trace, this.entryData, this.entityMapper);
    this.#registry = registry;
    if (trace.Meta.traceIsGeneric) {
      this.#appendProcesses(trace, data, registry);
      return data;
    }
    // Frames are left out only if the React Native interface is on and its experiment for frames
    // is off.
    if (!experiments.isEnabled('react-native-specific-ui') || experiments.isEnabled('enable-timeline-frames')) {
      this.#appendFrames(trace, data);
    }
    for (const appender of registry.allVisibleTrackAppenders()) {
      const firstLevel = this.#depth;
      this.#depth = appender.appendTrackAtLevel(firstLevel);
      // A track whose events are all hidden has no levels, and gets no header.
      if (this.#depth === firstLevel && data.groups.at(-1)?.startLevel === firstLevel) {
        // The start level proves that the last header is the one of this track. If the appender
        // added no header, the last one belongs to an earlier track and starts at a lower level,
        // so it stays.
        data.groups.pop();
      }
      if (appender instanceof ThreadAppender && ['MAIN_THREAD', 'CPU_PROFILE'].includes(appender.threadType)) {
        // The first such thread that has a group is selected; later ones don't replace it.
        data.selectedGroup ??= registry.groupForAppender(appender);
      }
    }
    if (data.selectedGroup) {
      data.selectedGroup.expanded = true;
    }
    return data;
  }

  /**
   * A process header takes up no level. It starts at the same level as its first thread, and the
   * levels go to the threads alone.
   */
  #appendProcesses(trace: ParsedTrace, data: FlameChartTimelineData, registry: CompatibilityTracksAppender): void {
    for (const [pid, threads] of registry.allThreadAppendersByProcess()) {
      const name = withId(trace.Meta.processNames.get(pid)?.args.name || i18nString(UIStrings.process), pid);
      const process = makeTrackHeader(undefined, this.#depth, name, makeGroupStyle({shareHeaderLine: false}), true);
      data.groups.push(process);
      for (const thread of threads) {
        const firstLevel = this.#depth;
        thread.setHeaderNestingLevel(1);
        this.#depth = thread.appendTrackAtLevel(firstLevel);
        const track = registry.groupForAppender(thread);
        // Threads without levels are passed over, so the selection goes to the first one that has
        // something to show. Once a group is selected, the later processes and threads keep their
        // default state.
        if (track && this.#depth > firstLevel && !data.selectedGroup) {
          // Otherwise such a trace would look empty at first.
          data.selectedGroup = track;
          process.expanded = track.expanded = true;
        }
      }
    }
  }

  /**
   * Level 0 is for frames and level 1 for screenshots. If there are screenshots but no frames,
   * level 0 is still taken and stays empty, so that the types in `#ownLevels` match the levels.
   */
  #appendFrames(trace: ParsedTrace, data: FlameChartTimelineData): void {
    const {frames} = trace.Frames;
    const screenshots = FilmStrip.fromParsedTrace(trace).frames.map(({screenshotEvent}) => screenshotEvent);
    if (!frames.length && !screenshots.length) {
      return;
    }
    // Without screenshots there is no second row that collapsing could hide.
    const style = makeGroupStyle({useFirstLineForOverview: true, collapsible: screenshots.length > 0});
    const isExpanded = Runtime.queryParam('flamechart-force-expand') === 'frames';
    data.groups.push(makeTrackHeader(undefined, 0, i18nString(UIStrings.frames), style, false, isExpanded));
    for (const frame of frames) {
      // Each push goes with one `appendEntry`, in the same order, which keeps the entries and
      // their levels aligned.
      this.entryData.push(frame);
      appendEntry(data, 0, frame.startTime, frame.duration);
    }
    this.#ownLevels = ['Frame'];
    if (screenshots.length) {
      const overrides = {useFirstLineForOverview: true, nestingLevel: 1, collapsible: false};
      data.groups.push(
        makeTrackHeader(undefined, 1, '', makeGroupStyle({...overrides, itemsHeight: SCREENSHOT_HEIGHT}), false),
      );
      for (const [index, screenshot] of screenshots.entries()) {
        this.entryData.push(screenshot);
        // A screenshot lasts until the next one, and the last until the end of the trace. Taken at
        // 100 and 250 in a trace that ends at 1000, they last 150 and 750.
        appendEntry(data, 1, screenshot.ts, (screenshots[index + 1]?.ts ?? trace.Meta.traceBounds.max) - screenshot.ts);
      }
      this.#ownLevels.push('Screenshot');
    }
    // The first track thus starts at level 1 or 2, or at 0 if this method returned early.
    this.#depth = this.#ownLevels.length;
  }

  // Tracks

  compatibilityTracksAppenderInstance(): CompatibilityTracksAppender {
    // Called for its effect: building the data is what creates the registry.
    this.timelineData();
    if (!this.#registry) {
      throw new Error(
        'Attempted to instantiate a CompatibilityTracksAppender without having set the trace parse data first.',
      );
    }
    return this.#registry;
  }

  maxStackDepth(): number {
    return this.#depth;
  }

  hasTrackConfigurationMode(): boolean {
    return true;
  }

  /**
   * With frames and screenshots, level 0 gives `Frame`, level 1 `Screenshot` and level 2
   * `TrackAppender`. If there are neither, level 0 already belongs to an appender.
   */
  getEntryTypeForLevel(level: number): EntryType {
    return level < this.#ownLevels.length ? this.#ownLevels[level] : 'TrackAppender';
  }

  #levelOf(index: number): number {
    return this.data!.entryLevels[index];
  }

  #typeOf(index: number): EntryType {
    return this.getEntryTypeForLevel(this.#levelOf(index));
  }

  /**
   * The groups are in the order of their start levels, so the last one that starts at or above the
   * entry contains it. Where a process and its first thread both start at level 0, this gives the
   * thread.
   */
  groupForEvent(index: number): FlameChartGroup | null {
    return this.data?.groups.findLast(({startLevel}) => startLevel <= this.#levelOf(index)) ?? null;
  }

  /** What the tables of the details pane are about while the track is selected. */
  groupTreeEvents(group: FlameChartGroup): readonly Events.Event[] | null {
    return this.#registry?.groupEventsForTreeView(group) ?? null;
  }

  /**
   * Frames and screenshots are left out of searches.
   */
  protected override isSearchable(index: number): boolean {
    return this.#typeOf(index) === 'TrackAppender';
  }

  /** Like `indexForEvent`, but first shows the entry again if the user has hidden it. */
  revealedIndexForEvent(event: Events.Event): number | null {
    const filter = ModificationsManager.activeManager()?.getEntriesFilter();
    if (filter?.entryIsInvisible(event)) {
      // Revealing changes only the filter. The entry gets an index again through the rebuild, so
      // the lookup has to come last.
      filter.revealEntry(event);
      this.rebuild();
    }
    return this.indexForEvent(event);
  }

  // Entries

  entryTitle(index: number): string | null {
    // An empty title of an appender becomes null. A frame shows its duration, converted from
    // microseconds, so 16700 is formatted as 16.7 milliseconds; a screenshot has no text.
    const event = this.entryData[index];
    if (this.#typeOf(index) === 'TrackAppender') {
      return this.#registry!.titleForEvent(event, this.#levelOf(index)) || null;
    }
    return Events.isLegacyTimelineFrame(event) ? millisToString(event.duration / 1000, true) : '';
  }

  entryColor(index: number): string {
    const event = this.entryData[index];
    if (this.#typeOf(index) === 'TrackAppender') {
      return this.#registry!.colorForEvent(event, this.#levelOf(index));
    }
    return Events.isLegacyTimelineFrame(event) ? looksOfFrame(event).color : '';
  }

  textColor(index: number): string {
    return isIgnoreListedEntry(this.entryData[index]) ? IGNORED_TEXT_COLOR : ENTRY_TEXT_COLOR;
  }

  getDrawOverride(index: number): DrawOverride | undefined {
    return this.#typeOf(index) === 'TrackAppender'
      ? this.#registry!.getDrawOverride(this.entryData[index], this.#levelOf(index))
      : undefined;
  }

  /**
   * These are the entries that `decorateEntry` paints itself, and in addition those that have a
   * warning.
   */
  forceDecoration(index: number): boolean {
    const event = this.entryData[index];
    return (
      this.#typeOf(index) !== 'TrackAppender' ||
      Events.isSyntheticInteraction(event) ||
      this.trace!.Warnings.perEvent.has(event)
    );
  }

  decorateEntry(
    index: number,
    context: CanvasRenderingContext2D,
    text: string | null,
    x: number,
    y: number,
    width: number,
    height: number,
    unclippedX: number,
    pixelsPerMillisecond: number,
  ): boolean {
    const event = this.entryData[index];
    // Counts from the unclipped start, as `x` may have been cut off at the edge of the chart. At
    // 10 pixels per millisecond, a time 2000 microseconds after the start of the event lies 20
    // pixels to the right of it.
    const xOf = (time: number): number => unclippedX + ((time - event.ts) / 1000) * pixelsPerMillisecond;
    const bar = {x, y, width, height, xOf};
    if (Events.isLegacyTimelineFrame(event)) {
      drawFrame(context, event, bar);
    } else if (this.#typeOf(index) === 'Screenshot') {
      drawScreenshot(context, event as Events.AnyScreenshot, bar);
    } else if (Events.isSyntheticInteraction(event)) {
      drawInteraction(context, event, text ?? '', bar);
    } else {
      // Tells the chart that nothing was painted here.
      return false;
    }
    return true;
  }

  // Popovers

  preparePopoverElement(index: number): Element | null {
    // A frame returns before the hover event is sent, so the details pane hears nothing of it. A
    // screenshot has no popover either, but sends null, which takes back what an earlier entry has
    // revealed.
    const event = this.entryData[index];
    const {element, content} = createPopover();
    const addText = (className: string, text: string): void => {
      if (text) {
        content.createChild('span', className).textContent = text;
      }
    };
    if (Events.isLegacyTimelineFrame(event)) {
      addText(
        event.dropped ? 'popoverinfo-warning' : 'popoverinfo-time',
        preciseMillisToString(event.duration / 1000, 1),
      );
      addText('popoverinfo-title', i18nString(looksOfFrame(event).title));
      return element;
    }
    const isOfAppender = this.#typeOf(index) === 'TrackAppender';
    this.dispatchEventToListeners('FlameChartItemHovered', isOfAppender ? event : null);
    if (!isOfAppender) {
      return null;
    }
    const info = this.#registry!.popoverInfo(event, this.#levelOf(index));
    addText('popoverinfo-time', info.formattedTime);
    addText('popoverinfo-title', info.title);
    for (const warning of info.warningElements) {
      warning.classList.add('popoverinfo-warning');
    }
    content.append(...info.warningElements, ...info.additionalElements);
    return element;
  }

  preparePopoverForCollapsedArrow(index: number): Element | null {
    const count = ModificationsManager.activeManager()
      ?.getEntriesFilter()
      .findHiddenDescendantsAmount(this.entryData[index]);
    // No active modifications and a count of zero both mean that there is no popover.
    if (!count) {
      return null;
    }
    const {element, content} = createPopover();
    content.createChild('span', 'popoverinfo-title').textContent = i18nString(UIStrings.sHidden, {PH1: count});
    return element;
  }

  // Hiding parts of the call tree

  getPossibleActions(index: number, groupIndex: number): PossibleFilterActions | undefined {
    const group = this.timelineData()?.groups[groupIndex];
    return group?.expanded && group.showStackContextMenu
      ? ModificationsManager.activeManager()?.getEntriesFilter().findPossibleActions(this.entryData[index])
      : undefined;
  }

  modifyTree(action: FilterAction, index: number): void {
    this.#applyAction(action, this.entryData[index]);
  }

  #applyAction(type: FilterAction, entry: Events.Event): void {
    // The filter belongs to the active modifications and outlives the rebuild, which reads it
    // anew. Unlike a change of settings, this rebuilds at once, so callers can read the new rows
    // right after it.
    ModificationsManager.activeManager()?.getEntriesFilter().applyFilterAction({type, entry});
    this.rebuild();
  }

  handleFlameChartTransformKeyboardEvent(event: KeyboardEvent, index: number, groupIndex: number): void {
    // `code` names the key's position, such as `KeyH`, whatever the keyboard layout. The check of
    // `key` skips the action that has none.
    const transform = TRANSFORMS.find(({key}) => key && event.code === `Key${key}`);
    const possible = transform && this.getPossibleActions(index, groupIndex);
    // Resetting the children is let through even if the filter doesn't list it as possible. The
    // event is consumed only if an action runs, so other keys go on to their own handlers.
    if (possible && (possible[transform.action] || transform.action === 'RESET_CHILDREN')) {
      event.consume(true);
      this.modifyTree(transform.action, index);
    }
  }

  customizedContextMenu(mouseEvent: MouseEvent, index: number, groupIndex: number): ContextMenu | undefined {
    // The items of the menu hold on to the entry and not to its index, which may mean another
    // entry by the time one is clicked.
    const entry = this.entryData[index];
    const possible = this.getPossibleActions(index, groupIndex);
    // A menu opens if the calls can be hidden or the assistant can be asked; either is enough.
    if (!entry || !this.trace || !(possible || canAskAI())) {
      return undefined;
    }
    const menu = new ContextMenu(mouseEvent);
    if (canAskAI()) {
      appendAskAIItem(menu, entry, this.trace);
    }
    if (!possible) {
      return menu;
    }
    const section = menu.defaultSection();
    for (const {action, title, context, key} of TRANSFORMS) {
      // An action that isn't possible is shown but disabled, so the items keep their places.
      const options = {disabled: !possible[action], jslogContext: context};
      const item = section.appendItem(i18nString(title), () => this.#applyAction(action, entry), options);
      if (key) {
        item.setAccelerator(Keys[key], [Modifiers.None]);
        item.setShortcut(KeyboardShortcut.shortcutToString(Keys[key]));
        item.setIsRorEzuvuPerformanceMenuItem(true);
      }
    }

    // An entry without a script URL gets neither item. Otherwise the item offers the opposite of
    // the present state, and the rebuild follows from the change of the ignore list.
    const url = SourceMapsResolver.resolvedURLForEntry(this.trace, entry);
    if (url && isIgnoreListedEntry(entry)) {
      section.appendItem(
        i18nString(UIStrings.removeScriptFromIgnoreList),
        () => IgnoreListManager.instance().unIgnoreListURL(url),
        {jslogContext: 'remove-from-ignore-list'},
      );
    } else if (url) {
      section.appendItem(
        i18nString(UIStrings.addScriptToIgnoreList),
        () => IgnoreListManager.instance().ignoreListURL(url),
        {jslogContext: 'add-to-ignore-list'},
      );
    }
    return menu;
  }
}
