/*
 * Keeps a set of tabs in step with one trace, the events of one track and one selection. An event
 * selection gets a description that is built asynchronously, and `#version` tells whether it is
 * still wanted when it arrives. A range, or the visible window when nothing is selected, goes
 * through #refresh, which fills the range summary and the table on screen and measures its own
 * duration. That duration decides whether later changes are followed at intervals or after they
 * stop. The trace has to be set first, because a selection without one is ignored.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {PaintProfilerModel, type PaintProfilerSnapshot} from '#core/sdk/layers/PaintProfiler.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import * as Events from '#models/trace/types/Events.ts';
import type {TraceWindowMicro} from '#models/trace/types/Timing.ts';
import * as TraceBounds from '#services/trace_bounds/TraceBounds.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {LayoutShiftDetails} from '../components/LayoutShiftDetails.ts';
import {NetworkRequestDetails} from '../components/NetworkRequestDetails.ts';
import {type EventToRelatedInsightsMap, RelatedInsightChips} from '../components/RelatedInsightChips.ts';
import {recordingIsFresh} from '../FreshRecording.ts';
import type {LoadedTrace} from '../LoadedTrace.ts';
import {FrameSnapshotLayerTree} from '../layers/SnapshotLayerTree.ts';
import {TimelineLayersView} from '../layers/TimelineLayersView.ts';
import {TimelinePaintProfilerView} from '../layers/TimelinePaintProfilerView.ts';
import {targetForEvent} from '../TargetForEvent.ts';
import {isEventSelection, selectionBounds, type TimelineSelection} from '../TimelineSelection.ts';
import type {TimelineViewDelegate} from '../TimelineViewDelegate.ts';
import {EventsTimelineTreeView} from './EventsTimelineTreeView.ts';
import {buildTraceEventDetails, generateDetailsContentForFrame} from './eventDetails.ts';
import {BottomUpTreeView, TopDownTreeView} from './GroupedTimelineTreeView.ts';
import {RangeSummary} from './RangeSummary.ts';
import {TimelineSelectorStatsView} from './TimelineSelectorStatsView.ts';
import {type RowEvent, TimelineTreeView} from './TimelineTreeView.ts';
import styles from './timelineDetailsView.css?inline';

const UIStrings = {
  summary: 'Summary',
  bottomup: 'Bottom-up',
  callTree: 'Call tree',
  eventLog: 'Event log',
  paintProfiler: 'Paint profiler',
  layers: 'Layers',
  selectorStats: 'Selector stats',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/TimelineDetailsPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The keys are the ids of the tabs, from which `Tab` is derived. The titles are localized in
 * #appendTab, when a tab is made.
 */
const TAB_TITLES = {
  details: UIStrings.summary,
  'bottom-up': UIStrings.bottomup,
  'call-tree': UIStrings.callTree,
  'event-log': UIStrings.eventLog,
  'paint-profiler': UIStrings.paintProfiler,
  'layer-viewer': UIStrings.layers,
  'selector-stats': UIStrings.selectorStats,
};
export type Tab = keyof typeof TAB_TITLES;

/** Tabs that exist only while the selection has something to show in them. */
const PASSING_TABS: Tab[] = ['paint-profiler', 'layer-viewer', 'selector-stats'];
/**
 * In milliseconds. After a fast refresh it is the interval between refreshes while the window
 * moves, after a slow one the rest that has to come first.
 */
const WINDOW_REFRESH_DELAY = 100;
/** A refresh that takes longer would drop frames, and waits until the window has come to rest. */
const SLOW_REFRESH = 8;

export interface EventTypes {
  TreeRowHovered: RowEvent;
  TreeRowClicked: RowEvent;
}

/**
 * Compares by identity and order. Two arrays that hold the same event objects in the same order
 * are the same list.
 */
function isSameList(list: readonly unknown[], other: readonly unknown[]): boolean {
  return list.length === other.length && list.every((item, index) => item === other[index]);
}

/** Describes the selection, or without one the visible window: a summary, three tables, and what else it offers. */
export class TimelineDetailsPane extends eventMixin<EventTypes, typeof VBox>(VBox) {
  readonly #tabs = new TabbedPane();
  readonly #linkifier = new Linkifier();
  /**
   * Content of the first tab. It holds either #eventSummary or #rangeSummary, and whoever shows
   * one detaches the other.
   */
  readonly #summary = new VBox();
  readonly #eventSummary = new VBox();
  readonly #rangeSummary = new RangeSummary();
  readonly #chips = new RelatedInsightChips();
  readonly #treeViews: TimelineTreeView[];
  #trace: LoadedTrace | null = null;
  #selectedEvents: readonly Events.Event[] = [];
  #selection: TimelineSelection | null = null;
  /** The tab that the user chose last. */
  #preferredTab = 'details';
  /** Changes with each summary that is asked for, so that one which comes late is dropped. */
  #version = 0;
  /**
   * Id of the pending delay, or of the timeout that follows the frame; 0 when nothing is pending.
   * The id stays after the delay has fired, until #cancelRefresh runs, so that a window change in
   * between doesn't start a second refresh.
   */
  #windowTimer = 0;
  #frameRequest = 0;
  /**
   * Whether the last refresh took longer than SLOW_REFRESH. It is measured anew by each #refresh,
   * so a smaller range can switch it off again.
   */
  #isRefreshSlow = false;
  #paintProfilerView: TimelinePaintProfilerView | null = null;
  #layersView: TimelineLayersView | null = null;
  #selectorStatsView: TimelineSelectorStatsView | null = null;

  constructor(delegate: Pick<TimelineViewDelegate, 'highlightEvent'>) {
    super();
    this.registerRequiredCSS(styles);
    const keydown = 'ArrowUp|ArrowLeft|ArrowDown|ArrowRight|Enter|Space';
    this.headerElement().setAttribute('jslog', `${VisualLogging.toolbar('sidebar').track({keydown})}`);
    this.#summary.element.setAttribute('jslog', `${VisualLogging.pane('details').track({resize: true})}`);
    this.#summary.element.classList.add('timeline-details-summary');
    this.#eventSummary.element.classList.add('timeline-details-view-body');
    this.#tabs.show(this.element);

    const bottomUp = new BottomUpTreeView();
    const callTree = new TopDownTreeView();
    const eventLog = new EventsTimelineTreeView(delegate);
    this.#appendTab('details', this.#summary);
    this.#appendTab('bottom-up', bottomUp);
    this.#appendTab('call-tree', callTree);
    this.#appendTab('event-log', eventLog);
    for (const view of [bottomUp, callTree, eventLog]) {
      view.setSearchableView(new SearchableView(view, null));
    }
    // The table inside the range summary gets its events and passes on its row events like the
    // three tabs do, but it has no tab of its own.
    this.#treeViews = [bottomUp, callTree, eventLog, this.#rangeSummary.thirdParties];
    for (const view of this.#treeViews) {
      view.addEventListener('TreeRowHovered', ({data}) => this.dispatchEventToListeners('TreeRowHovered', data));
      view.addEventListener('TreeRowClicked', ({data}) => this.dispatchEventToListeners('TreeRowClicked', data));
    }
    // The tab is selected first, because that brings its table up to the current range through the
    // TabSelected listener below. The row is looked for afterwards.
    this.#rangeSummary.thirdParties.addEventListener('BottomUpButtonClicked', ({data}) => {
      this.selectTab('bottom-up');
      bottomUp.revealThirdParty(data);
    });
    this.#tabs.addEventListener('TabSelected', ({data: {tabId, isUserGesture}}) => {
      // Tabs also change when one is closed or added by code. Such a change must not overwrite the
      // user's choice, or #appendTab could not return to it.
      if (isUserGesture) {
        this.#preferredTab = tabId;
        // Tables in the background aren't refreshed, so the one that comes to the front may still
        // show an earlier range.
        this.#updateTreeView();
      }
    });
    // A selection brings its own bounds, so moves of the visible window matter just while nothing
    // is selected.
    TraceBounds.onChange(({updateType}) => {
      if (updateType === 'MINIMAP_BOUNDS' && this.#selection) {
        // Links to entries depend on whether the entry lies in the breadcrumb.
        void this.setSelection(this.#selection);
      } else if (updateType !== 'MINIMAP_BOUNDS' && !this.#selection) {
        this.#scheduleRefresh();
      }
    });
  }

  headerElement(): HTMLElement {
    return this.#tabs.headerElement();
  }

  // The tabs

  /** As if the user had chosen it. */
  selectTab(tab: Tab): void {
    this.#tabs.selectTab(tab, true, true);
    this.#tabs.focusSelectedTabHeader();
  }

  /** Selects the new tab only if the tab that the user chose last no longer exists. */
  #appendTab(tab: Tab, view: Widget, isCloseable = false): void {
    if (!this.#tabs.hasTab(tab)) {
      this.#tabs.appendTab(tab, i18nString(TAB_TITLES[tab]), view, undefined, undefined, isCloseable);
      // If the user chose the paint profiler and then selects another paint event, the tab is
      // closed and added again. In between another tab is selected, which differs from
      // #preferredTab, so the new one comes to the front. If the user's choice is still open, the
      // new tab stays in the background.
      if (this.#tabs.selectedTabId !== this.#preferredTab) {
        this.#tabs.selectTab(tab);
      }
    }
  }

  #closePassingTabs(kept?: Tab | null): void {
    // The kept tab isn't closed and reopened, so it doesn't lose its place in front while a range
    // changes.
    this.#tabs.closeTabs(PASSING_TABS.filter(tab => tab !== kept && this.#tabs.hasTab(tab)));
  }

  // The trace

  /** Null lets go of the last trace. */
  setModel(trace: LoadedTrace | null): void {
    // The trace is set before setSelectedEvents below, which hands it to the tables.
    this.#trace = trace;
    this.#selection = null;
    // A description that is still being built for the former trace is dropped when it arrives.
    this.#version++;
    this.#linkifier.reset();
    this.#closePassingTabs();
    this.#paintProfilerView?.clear();
    this.#layersView?.showLayerTree(null);
    // Both views take the parsed trace in their constructor, so the next trace needs new ones. The
    // layers view is built without a trace and is kept, emptied.
    this.#paintProfilerView = this.#selectorStatsView = null;
    this.#chips.activeEvent = null;
    this.#eventSummary.element.removeChildren();
    this.#summary.detachChildWidgets();
    // Null differs from the former list even if that was empty, so the tables get the new trace in
    // either case. This also schedules a refresh, or cancels a pending one if there is no trace.
    this.setSelectedEvents(null);
    if (!trace) {
      this.setRelatedInsights(new Map());
    }
  }

  /** The events of the selected track. The tables and the summary of a range show only these. */
  setSelectedEvents(events: readonly Events.Event[] | null): void {
    const former = this.#selectedEvents;
    this.#selectedEvents = events ?? [];
    // A new array with the same events keeps the tables' range and open rows and just renews the
    // rows. An empty list doesn't count as the same, because the trace behind it may have changed.
    // Passing the very same empty array again does nothing.
    if (former.length && isSameList(former, this.#selectedEvents)) {
      this.#rebuildRowsAfterFrame();
    } else if (events !== former) {
      for (const view of this.#treeViews) {
        view.setModelWithEvents(this.#selectedEvents, this.#trace?.parsedTrace, this.#trace?.entityMapper);
      }
      // Delayed, because this is called while a chart is being filled, and the chart should be drawn first.
      this.#scheduleRefresh();
    }
  }

  /** The charts have been filled anew with the same events, as when source maps arrive: some have other names now. */
  #rebuildRowsAfterFrame(): void {
    const trace = this.#trace;
    // A frame callback runs before the browser paints, and a timeout that is set in it runs
    // afterwards, so the charts appear before the tables are rebuilt.
    requestAnimationFrame(() =>
      setTimeout(() => {
        // If another trace has been set in the meantime, the list is empty and nothing is rebuilt.
        for (const view of trace === this.#trace ? this.#treeViews : []) {
          view.rebuildRows();
        }
      }),
    );
  }

  setRelatedInsights(insightsByEvent: EventToRelatedInsightsMap): void {
    this.#chips.eventToRelatedInsightsMap = insightsByEvent;
  }

  revealEventInTreeView(event: Events.Event | null): void {
    // Marks the event in the table of the tab in front; other tabs, the summary among them, are
    // left alone. Null removes the mark.
    const view = this.#tabs.visibleView;
    if (view instanceof TimelineTreeView) {
      view.highlightEventInTree(event);
    }
  }

  // The selection

  /** When calls overlap, the last selection is the one shown. */
  async setSelection(selection: TimelineSelection | null): Promise<void> {
    const trace = this.#trace;
    if (!trace) {
      return;
    }
    // Increased for ranges too, so that choosing a range makes a description that is still under
    // way obsolete.
    const version = ++this.#version;
    this.#selection = selection;
    // Drops the links of the former description before the next one makes its own with the same
    // linkifier.
    this.#linkifier.reset();
    if (!isEventSelection(selection)) {
      // While the user drags a range, this is called with every move of the pointer.
      if (selection && this.#isRefreshSlow) {
        this.#scheduleRefresh();
      } else {
        this.#refresh();
      }
      return;
    }
    // A refresh that was scheduled for an earlier range isn't needed, because the table is updated
    // below.
    this.#cancelRefresh();
    const content = await this.#describe(selection.event, trace);
    // The page is changed only after this check. Until then the former summary stays, so there is
    // no empty state while the description is being built.
    if (version === this.#version) {
      this.#chips.activeEvent = selection.event;
      this.#rangeSummary.detach();
      this.#eventSummary.element.replaceChildren(content, this.#chips);
      this.#eventSummary.show(this.#summary.element);
      this.#offerTabsFor(selection.event, trace);
      // Comes after the tabs have changed, because closing the tab in front can bring a table into
      // view.
      this.#updateTreeView();
    }
  }

  /**
   * Builds the description without attaching it, which is left to setSelection once it knows that
   * the result is still wanted. Network requests, frames and layout shifts have their own forms,
   * and the remaining events share the general one.
   */
  async #describe(event: Events.Event, {parsedTrace, entityMapper, insights}: LoadedTrace): Promise<Node> {
    if (Events.isSyntheticNetworkRequest(event)) {
      const details = new NetworkRequestDetails(this.#linkifier);
      await details.setData(parsedTrace, event, targetForEvent(parsedTrace, event), entityMapper);
      return details;
    }
    if (Events.isLegacyTimelineFrame(event)) {
      return generateDetailsContentForFrame(parsedTrace, event);
    }
    if (Events.isSyntheticLayoutShift(event) || Events.isSyntheticLayoutShiftCluster(event)) {
      const details = new LayoutShiftDetails();
      details.setData(event, insights, parsedTrace, recordingIsFresh(parsedTrace));
      return details;
    }
    return await buildTraceEventDetails(parsedTrace, event, this.#linkifier, true, entityMapper);
  }

  #offerTabsFor(event: Events.Event, trace: LoadedTrace): void {
    // #showSelectorStats closes the other passing tabs itself and keeps its own open, so going
    // from one style recalculation to the next doesn't close the tab.
    if (Events.isUpdateLayoutTree(event)) {
      this.#showSelectorStats([event], trace);
      return;
    }
    this.#closePassingTabs();
    const target = TargetManager.instance().primaryPageTarget();
    if (Events.isLegacyTimelineFrame(event) && event.layerTree) {
      // The callback reads #trace when a snapshot is chosen, so the view can outlive the trace it
      // was first made for.
      this.#layersView ??= new TimelineLayersView(snapshot => this.#showSnapshotInPaintProfiler(snapshot));
      this.#layersView.showLayerTree(
        new FrameSnapshotLayerTree(target, event.layerTree, recordingIsFresh(trace.parsedTrace)),
      );
      this.#appendTab('layer-viewer', this.#layersView);
    } else if (Events.isPaint(event) || Events.isRasterTask(event)) {
      const model = target && PaintProfilerModel.forTarget(target);
      // setEvent tells whether there is something to show for this event. If not, or if there is
      // no page target, no tab is offered.
      if (model && this.#paintProfiler(trace).setEvent(model, event)) {
        this.#appendTab('paint-profiler', this.#paintProfiler(trace));
      }
    }
  }

  #paintProfiler({parsedTrace}: LoadedTrace): TimelinePaintProfilerView {
    this.#paintProfilerView ??= new TimelinePaintProfilerView(parsedTrace);
    return this.#paintProfilerView;
  }

  #showSnapshotInPaintProfiler(snapshot: PaintProfilerSnapshot): void {
    if (this.#trace) {
      this.#paintProfiler(this.#trace).setSnapshot(snapshot);
      // This tab can be closed by the user, unlike the one for a paint event. If the tab is
      // already open, #appendTab does nothing, and it is selectTab that brings it to the front.
      this.#appendTab('paint-profiler', this.#paintProfiler(this.#trace), true);
      this.#tabs.selectTab('paint-profiler', true);
    }
  }

  #showSelectorStats(events: Events.UpdateLayoutTree[], {parsedTrace}: LoadedTrace): void {
    // With an empty list the statistics tab is closed as well.
    this.#closePassingTabs(events.length ? 'selector-stats' : null);
    if (events.length) {
      this.#selectorStatsView ??= new TimelineSelectorStatsView(parsedTrace);
      // Not awaited: the view drops results that have been overtaken by a later call.
      void this.#selectorStatsView.setAggregatedEvents(events);
      this.#appendTab('selector-stats', this.#selectorStatsView);
    }
  }

  // Ranges

  #bounds(): TraceWindowMicro | undefined {
    // Undefined if nothing is selected and there are no trace bounds yet; callers then leave the
    // summary and the tables as they are.
    return this.#selection
      ? selectionBounds(this.#selection)
      : TraceBounds.BoundsManager.instance().state()?.micro.timelineTraceWindow;
  }

  #cancelRefresh(): void {
    clearTimeout(this.#windowTimer);
    cancelAnimationFrame(this.#frameRequest);
    this.#windowTimer = 0;
  }

  #scheduleRefresh(): void {
    // After a slow refresh, each call drops the pending one and starts the wait again: calls at 0,
    // 50 and 90 ms lead to one refresh, soon after 190 ms. After a fast one, `||=` keeps the
    // pending timer, so the same calls lead to a refresh soon after 100 ms, and a steady stream of
    // calls to one about every 100 ms.
    if (this.#isRefreshSlow || !this.#trace) {
      this.#cancelRefresh();
    }
    if (this.#trace) {
      this.#windowTimer ||= window.setTimeout(() => this.#refreshAfterFrame(), WINDOW_REFRESH_DELAY);
    }
  }

  /** A large trace keeps the page busy for longer than the delay, and its charts should be drawn first. */
  #refreshAfterFrame(): void {
    this.#frameRequest = requestAnimationFrame(() => {
      // The id goes into #windowTimer, so #cancelRefresh can stop the refresh at this last stage
      // too.
      this.#windowTimer = window.setTimeout(() => this.#refresh());
    });
  }

  /** Brings up to date all that depends on the range or on the selected track. */
  #refresh(): void {
    // Sets the timer's id back to 0, without which #scheduleRefresh would not start another timer.
    this.#cancelRefresh();
    const startedAt = performance.now();
    const bounds = this.#bounds();
    // The summary of an event belongs to setSelection. For an event just the table is brought up
    // to date here, as after a change of track.
    if (this.#trace && bounds && !isEventSelection(this.#selection)) {
      this.#showRange(bounds, this.#trace);
    }
    this.#updateTreeView();
    // The time includes the table, often the larger part. A refresh of 12 ms makes the next window
    // changes wait for rest, one of 5 ms lets them refresh at intervals.
    this.#isRefreshSlow = performance.now() - startedAt > SLOW_REFRESH;
  }

  #showRange({min, max}: TraceWindowMicro, trace: LoadedTrace): void {
    this.#chips.activeEvent = null;
    this.#eventSummary.element.removeChildren();
    this.#eventSummary.detach();
    this.#rangeSummary.show(this.#summary.element);
    // The bounds are in microseconds and the summary takes milliseconds: 2500000 becomes 2500.
    this.#rangeSummary.setRange(min / 1000, max / 1000);
    const capturesStats = Settings.instance().createSetting('timeline-capture-selector-stats', false, 'Session').get();
    const recalculations = capturesStats ? this.#selectedEvents.filter(Events.isUpdateLayoutTree) : [];
    this.#showSelectorStats(
      recalculations.filter(({ts}) => ts >= min && ts <= max),
      trace,
    );
  }

  #updateTreeView(): void {
    const view = this.#tabs.visibleView;
    const bounds = this.#bounds();
    if (bounds && view instanceof TimelineTreeView) {
      // Without a selection, the visible window is passed as if it were a selected range.
      view.updateContents(this.#selection ?? {bounds});
    }
  }
}
