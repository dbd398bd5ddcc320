/*
 * Wires the parts of the timeline view to each other and swaps the trace they work on. setTrace
 * first undoes the old trace, then points the shared instances for filters, events and bounds at
 * the new one and hands it to the chart, the minimap, the sidebar and the insights. Clicks on
 * event references, picks in the sidebar and jumps between frames end in select, which tells
 * screen readers and passes the selection to the flame chart. Changes to annotations come back as
 * events from the trace's modifications and refresh the sidebar.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {upperBound} from '#core/platform/ArrayUtilities.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import {calculateWindow} from '#models/trace/extras/MainThreadActivity.ts';
import {framesWithinWindow} from '#models/trace/handlers/FramesHandler.ts';
import {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import {traceWindowFromMicroSeconds} from '#models/trace/helpers/Timing.ts';
import {endOf, isTopLevelEvent} from '#models/trace/helpers/Trace.ts';
import * as Events from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import * as LineLevelProfile from '#ui/legacy/components/perf_ui/LineLevelProfile.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {ariaAnnouncementForModifiedEvent, getAnnotationEntries} from './annotations/AnnotationHelpers.ts';
import {type AnnotationModifiedEvent, ModificationsManager} from './annotations/ModificationsManager.ts';
import {TimelineFlameChartView} from './chart/TimelineFlameChartView.ts';
import {EventReferenceClick} from './components/EventRef.ts';
import {DEFAULT_SIDEBAR_WIDTH, PerformanceSidebar} from './components/Sidebar.ts';
import {TraceInsights} from './TraceInsights.ts';
import './components/SidebarEvents.ts';
import {targetsOfThread} from './FreshRecording.ts';
import type {LoadedTrace} from './LoadedTrace.ts';
import {TimelineMiniMap} from './minimap/TimelineMiniMap.ts';
import {PanelTraceFilters} from './PanelTraceFilters.ts';
import type {PanelSettings} from './panelSettings.ts';
import {eventSelection, isEventSelection, selectionBounds, type TimelineSelection} from './TimelineSelection.ts';
import {filterOfTrace} from './TimelineUIUtils.ts';
import type {TimelineViewDelegate} from './TimelineViewDelegate.ts';
import {nameForEntry} from './utils/EntryName.ts';
import {SourceMapsResolver} from './utils/SourceMapsResolver.ts';

const UIStrings = {
  showSidebar: 'Show sidebar',
  hideSidebar: 'Hide sidebar',
  sidebarShown: 'Performance sidebar shown',
  sidebarHidden: 'Performance sidebar hidden',
  selectionCleared: 'Selection cleared',
  frameSelected: 'Frame selected',
  eventSelected: 'Event {PH1} selected',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/TraceView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MIN_CHART_HEIGHT = 100;
const MIN_QUERY_LENGTH = 2;

/**
 * What the view needs from its surroundings. The memory and third-party settings may be absent, so
 * the view reads them with a fallback of false.
 */
export interface TraceViewHost {
  readonly settings: PanelSettings;
  set3PCheckboxDisabled(disabled: boolean): void;
}

/** One trace on screen: sidebar, minimap and charts, and the selection that they share. */
export class TraceView extends VBox implements TimelineViewDelegate {
  readonly sidebarToggle: ToolbarButton;
  readonly searchableView: SearchableView;
  readonly #host: TraceViewHost;
  readonly #split = new SplitWidget(true, false, 'timeline-panel-sidebar-state', DEFAULT_SIDEBAR_WIDTH);
  readonly #sidebar = new PerformanceSidebar();
  readonly #minimap = new TimelineMiniMap();
  readonly #flameChart: TimelineFlameChartView;
  readonly #insights: TraceInsights;
  #trace: LoadedTrace | null = null;
  /**
   * Set only while a trace is shown, and kept so that #release can detach the listener and
   * uninstall it.
   */
  #resolver: SourceMapsResolver | null = null;
  /**
   * The last selection passed to select. It decides whether clearing is worth an announcement, and
   * it is where jumpToFrame starts.
   */
  #selection: TimelineSelection | null = null;

  constructor(host: TraceViewHost) {
    super();
    this.#host = host;
    this.#flameChart = new TimelineFlameChartView(this);
    // The searchable view takes the chart's search in its constructor, so the reference back can
    // only be set afterwards.
    this.searchableView = new SearchableView(this.#flameChart.search, null);
    this.#flameChart.search.searchableView = this.searchableView;
    this.searchableView.setMinimumSize(0, MIN_CHART_HEIGHT);
    this.searchableView.setMinimalSearchQuerySize(MIN_QUERY_LENGTH);
    this.#flameChart.show(this.searchableView.element);

    const chartArea = new VBox();
    this.#minimap.show(chartArea.element);
    this.searchableView.show(chartArea.element);
    this.#split.setMainWidget(chartArea);
    this.#split.setSidebarWidget(this.#sidebar);
    this.#split.enableShowModeSaving();
    this.#split.show(this.element);
    this.sidebarToggle = this.#split.createShowHideSidebarButton(
      i18nString(UIStrings.showSidebar),
      i18nString(UIStrings.hideSidebar),
      i18nString(UIStrings.sidebarShown),
      i18nString(UIStrings.sidebarHidden),
      'timeline.sidebar',
    );

    this.#connectMinimap();
    this.#connectSidebar();
    // Comes after the fields it is given, and opens the sidebar through a callback so that it need
    // not know the split widget.
    this.#insights = new TraceInsights({
      sidebar: this.#sidebar,
      flameChart: this.#flameChart,
      minimap: this.#minimap,
      showSidebar: () => this.#split.showBoth(),
    });
    this.element.addEventListener('toggle-popover', event =>
      this.#flameChart.togglePopover((event as CustomEvent).detail),
    );
    this.element.addEventListener(EventReferenceClick.eventName, ({event}) => this.select(eventSelection(event)));
    const {showScreenshots, showMemory, dimThirdParties} = host.settings;
    // Listeners hear only of later changes, so the current value is pushed once by hand. Dimming
    // of third parties needs no such push here, because setTrace applies it for each trace.
    this.#flameChart.setCountersShown(showMemory?.get() ?? false);
    showMemory?.addChangeListener(({data}) => this.#flameChart.setCountersShown(data));
    // #updateMiniMap reads the settings itself, so these two listeners only trigger it and ignore
    // the new value.
    showScreenshots.addChangeListener(() => this.#updateMiniMap());
    showMemory?.addChangeListener(() => this.#updateMiniMap());
    dimThirdParties?.addChangeListener(() => this.#flameChart.dimThirdParties(dimThirdParties.get()));
  }

  /**
   * Links both ways: the pointer over the minimap moves a marker in the chart, and the pointer
   * over a time range in the chart highlights its bounds in the minimap. Leaving either passes
   * null, which takes the mark away.
   */
  #connectMinimap(): void {
    const {pane} = this.#minimap;
    const chart = this.#flameChart;
    pane.addEventListener('OverviewPaneMouseMove', ({data}) => chart.setTimestampMarker(data.timeInMicroSeconds));
    pane.addEventListener('OverviewPaneMouseLeave', () => chart.setTimestampMarker(null));
    chart.overlays.on('timerangemouseoverevent', ({overlay}) => this.#minimap.highlightBounds(overlay.bounds));
    chart.overlays.on('timerangemouseoutevent', () => this.#minimap.highlightBounds(null));
  }

  #connectSidebar(): void {
    const {element} = this.#sidebar;
    element.addEventListener('revealannotation', ({annotation}) => this.#flameChart.revealAnnotation(annotation));
    // Only the modifications are changed here. The sidebar's list follows in
    // #onAnnotationModified. Without a trace the event does nothing.
    element.addEventListener('removeannotation', event =>
      this.#trace?.modifications.removeAnnotation(event.removedAnnotation),
    );
    this.#sidebar.setSelectTimelineEventCallback(event => {
      this.select(eventSelection(event));
      this.#flameChart.updatePerfIssueFlameChartDimmer(event);
    });
  }

  override focus(): void {
    this.#flameChart.focus();
  }

  // The trace

  trace(): LoadedTrace | null {
    return this.#trace;
  }

  /** Null lets go of all that refers to the last one. */
  setTrace(trace: LoadedTrace | null): void {
    // Must run before the field is overwritten: #release detaches the listener from the
    // modifications of the trace that #trace still holds.
    this.#release();
    this.#trace = trace;
    if (!trace) {
      return;
    }
    const {parsedTrace, modifications, exclusiveFilter} = trace;
    const bounds = BoundsManager.instance();
    // Filters, synthetic events and bounds are instances shared beyond this view, so they are
    // switched to the new trace before the chart receives it. Either filter may be null and is
    // then left out.
    PanelTraceFilters.instance().setFilters(
      [exclusiveFilter, filterOfTrace(parsedTrace)].filter(filter => filter !== null),
    );
    SyntheticEventsManager.activate(trace.syntheticEvents);
    bounds.resetWithNewBounds(parsedTrace.Meta.traceBounds);
    modifications.activate();
    // The handler is an arrow function in a field, so it keeps its `this` and #release can remove
    // the very same function.
    modifications.addEventListener('AnnotationModified', this.#onAnnotationModified);

    this.#flameChart.setModel(trace);
    // The appenders belong to the model that the chart has just been given, so this cannot move
    // above setModel. The first appender is taken, and there may be none.
    const [mainThread] = this.#flameChart.getMainDataProvider().compatibilityTracksAppenderInstance().threadAppenders();
    const {activeBreadcrumb, initialBreadcrumb} = modifications.getTimelineBreadcrumbs();
    // Narrows the view to the busy part of the thread only if the user has not zoomed into a
    // breadcrumb. With another breadcrumb active, the window is left alone here.
    if (mainThread && activeBreadcrumb === initialBreadcrumb) {
      bounds.setTimelineVisibleWindow(calculateWindow(parsedTrace.Meta.traceBounds, mainThread.getEntries()));
    }
    this.#flameChart.dimThirdParties(this.#host.settings.dimThirdParties?.get() ?? false);
    this.#updateMiniMap();
    this.#sidebar.setParsedTrace(parsedTrace, trace.metadata);
    this.#insights.setTrace(trace);
    // Asks the flame chart for the colors of entries, so it too has to follow setModel.
    this.#updateSidebarAnnotations();

    for (const [pid, profiles] of parsedTrace.Samples.profilesInProcess) {
      for (const [tid, {parsedProfile}] of profiles) {
        // A thread without a target yields an empty list, and the default turns that into null.
        const [target = null] = targetsOfThread(parsedTrace, pid, tid);
        LineLevelProfile.Performance.instance().appendCPUProfile(parsedProfile, target);
      }
    }
    this.#resolver = new SourceMapsResolver(parsedTrace, trace.entityMapper);
    // Listens before installing, so that an update during installation is not missed. The
    // installation is not awaited: the trace is already on screen, and new names arrive later
    // through the event.
    this.#resolver.addEventListener('sourcemappingsupdated', this.#onSourceMappingsUpdated);
    void this.#resolver.install();
  }

  #release(): void {
    // Nothing has been attached before the first trace, or after a null one, so there is nothing
    // to undo.
    if (!this.#trace) {
      return;
    }
    // Cleared directly and not through select, so that changing the trace does not announce a
    // cleared selection.
    this.#selection = null;
    this.#flameChart.setModel(null);
    this.#trace.modifications.removeEventListener('AnnotationModified', this.#onAnnotationModified);
    this.#resolver?.removeEventListener('sourcemappingsupdated', this.#onSourceMappingsUpdated);
    this.#resolver?.uninstall();
    this.#resolver = null;
    this.#minimap.setData(null);
    this.#sidebar.setParsedTrace(null, null);
    this.#insights.setTrace(null);
    this.#sidebar.setAnnotations([], new Map());
    // The calls from here on reset state that lives outside this view and would otherwise carry
    // over into the next trace.
    SourceMapsResolver.clearResolvedNodeNames();
    LineLevelProfile.Performance.instance().reset();
    ModificationsManager.reset();
    SyntheticEventsManager.reset();
  }

  /** Function names have changed, and addresses too, so other calls may be on the ignore list. */
  readonly #onSourceMappingsUpdated = (): void => this.#flameChart.getMainDataProvider().rebuild();

  readonly #onAnnotationModified = ({data}: {data: AnnotationModifiedEvent}): void => {
    const announcement = ariaAnnouncementForModifiedEvent(data);
    // Some changes have nothing to announce, such as a link that is not yet drawn.
    if (announcement) {
      ARIAUtils.alert(announcement);
    }
    // A time range can be removed while the pointer is over it, so its highlight is dropped
    // without waiting for a mouse-out event.
    if (data.action === 'Remove') {
      this.#minimap.highlightBounds(null);
    }
    this.#updateSidebarAnnotations();
  };

  #updateSidebarAnnotations(): void {
    // Time ranges add no entries and a finished link adds two. The map keeps one color per entry:
    // a label on A and a link from A to B give A, A, B, and so two colors.
    const annotations = this.#trace?.modifications.getAnnotations() ?? [];
    const entries = annotations.flatMap(getAnnotationEntries);
    this.#sidebar.setAnnotations(
      annotations,
      new Map(entries.map(entry => [entry, this.#flameChart.colorOfEntry(entry)])),
    );
  }

  #updateMiniMap(): void {
    const {showScreenshots, showMemory} = this.#host.settings;
    // A setting changed without a trace has no effect here, since setTrace calls this again and
    // reads the values anew.
    if (this.#trace) {
      this.#minimap.setData({
        parsedTrace: this.#trace.parsedTrace,
        breadcrumbs: this.#trace.modifications.getTimelineBreadcrumbs(),
        settings: {showScreenshots: showScreenshots.get(), showMemory: showMemory?.get() ?? false},
      });
    }
  }

  // The selection

  select(selection: TimelineSelection | null): void {
    // Selections of events are announced by name. A selection that is not an event passes
    // silently, and null is announced only if something was selected before, which is why
    // #selection is overwritten after these checks.
    if (isEventSelection(selection)) {
      const {event} = selection;
      ARIAUtils.alert(
        Events.isLegacyTimelineFrame(event)
          ? i18nString(UIStrings.frameSelected)
          : i18nString(UIStrings.eventSelected, {PH1: nameForEntry(event, this.#trace?.parsedTrace)}),
      );
    } else if (!selection && this.#selection) {
      ARIAUtils.alert(i18nString(UIStrings.selectionCleared));
    }
    this.#selection = selection;
    this.#flameChart.setSelectionAndReveal(selection);
  }

  selectEntryAtTime(events: readonly Events.Event[] | null, time: Milli): void {
    // No list leaves the selection as it is, unlike a list without a match, which clears it at the
    // end.
    if (!events) {
      return;
    }
    // Event times are in microseconds, the argument in milliseconds.
    const micro = time * 1000;
    // Starts at the last event that begins at or before the time and walks back, which relies on
    // the events being sorted by start. With starts 0, 100 and 200 and the time 150, upperBound
    // gives 2 and the walk starts at index 1. As nested events begin later than those around them,
    // the first match is the innermost.
    for (let index = upperBound(events, micro, (needle, {ts}) => needle - ts) - 1; index >= 0; index--) {
      const event = events[index];
      if (endOf(event) >= micro && PanelTraceFilters.instance().isVisible(event)) {
        this.select(eventSelection(event));
        return;
      }
      // A top-level event that ended before the time has nothing around it that could still reach
      // the time, so looking further back is pointless.
      if (endOf(event) < micro && isTopLevelEvent(event)) {
        break;
      }
    }
    this.select(null);
  }

  highlightEvent(event: Events.Event | null): void {
    this.#flameChart.highlightEvent(event);
  }

  set3PCheckboxDisabled(disabled: boolean): void {
    this.#host.set3PCheckboxDisabled(disabled);
  }

  /** The frame in which the selected event ends. */
  frameForSelection(selection: TimelineSelection | null): Events.LegacyTimelineFrame | null {
    // Without a trace, for a selection that is not an event, and for network requests there is no
    // frame to name.
    if (!this.#trace || !isEventSelection(selection) || Events.isSyntheticNetworkRequest(selection.event)) {
      return null;
    }
    // The window passed below starts and ends at the same moment, so it picks the frame at that
    // point. A selected frame is returned as it is, which lets jumpToFrame find it in the list by
    // identity.
    const {max} = selectionBounds(selection);
    return Events.isLegacyTimelineFrame(selection.event)
      ? selection.event
      : (framesWithinWindow(this.#trace.parsedTrace.Frames.frames, max, max)[0] ?? null);
  }

  /** Returns whether there was a frame to start from. */
  jumpToFrame(offset: number): boolean {
    const current = this.frameForSelection(this.#selection);
    const window = BoundsManager.instance().state()?.micro.timelineTraceWindow;
    if (!current || !window || !this.#trace) {
      return false;
    }
    const {frames} = this.#trace.parsedTrace.Frames;
    // Stops at the ends of the list: from the last of five frames, index 4, an offset of 1 gives 5
    // and is clamped to 4. The result is still true then.
    const frame = frames[clamp(frames.indexOf(current) + offset, 0, frames.length - 1)];
    // Pans just far enough and keeps the width. With a window from 100 to 200, a frame from 190 to
    // 230 shifts it by 30, one from 80 to 96 by -20, and one inside by 0. If the frame sticks out
    // on both sides, its end decides.
    const shift = Math.max(frame.endTime - window.max, 0) || Math.min(frame.startTime - window.min, 0);
    const panned = traceWindowFromMicroSeconds(window.min + shift, window.max + shift);
    // The selection goes first, so that the window computed above has the last word on what is
    // visible.
    this.select(eventSelection(frame));
    BoundsManager.instance().setTimelineVisibleWindow(panned, {shouldAnimate: true});
    return true;
  }
}
