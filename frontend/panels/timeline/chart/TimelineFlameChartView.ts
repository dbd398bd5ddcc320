/*
 * Joins the two flame charts, the overlays, the counters and the details pane into one view of a
 * trace, and carries events between them. User input takes a detour: a clicked entry goes to the
 * delegate and comes back through `setSelectionAndReveal`, and a moved window goes to the shared
 * trace bounds, whose listener then moves both charts. `setModel` clears each part before it fills
 * them for a new trace. When the main provider rebuilds its entries, the selection, the search and
 * the dimming are looked up again, as their indexes have changed.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import {experiments, hostConfig} from '#core/root/Runtime.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {nodeIdsForEvent} from '#models/trace/extras/FetchNodes.ts';
import {
  expandWindowByPercentOrToOneMillisecond,
  traceWindowFromMicroSeconds,
  traceWindowFromMilliSeconds,
} from '#models/trace/helpers/Timing.ts';
import {type Event, isLegacyTimelineFrame} from '#models/trace/types/Events.ts';
import type {Annotation} from '#models/trace/types/File.ts';
import type {Micro, Milli, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import * as TraceBounds from '#services/trace_bounds/TraceBounds.ts';
import {FlameChart} from '#ui/legacy/components/perf_ui/FlameChart.ts';
import {
  type FlameChartDelegate,
  type FlameChartGroup,
  RulerHeight,
} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {getAnnotationEntries, getAnnotationWindow} from '../annotations/AnnotationHelpers.ts';
import {type AnnotationModifiedEvent, ModificationsManager} from '../annotations/ModificationsManager.ts';
import type {EventToRelatedInsightsMap} from '../components/RelatedInsightChips.ts';
import {CountersGraph} from '../counters/CountersGraph.ts';
import {TimelineDetailsPane} from '../details/TimelineDetailsPane.ts';
import type {RowEvent} from '../details/TimelineTreeView.ts';
import type {LoadedTrace} from '../LoadedTrace.ts';
import {NETWORK_RESIZER_HEIGHT} from '../overlays/OverlayGeometry.ts';
import {
  type ChartName,
  chartForEntry,
  entriesForOverlay,
  type TimelineOverlay,
  type TimelineOverlaySetOptions,
  traceWindowContainingOverlays,
} from '../overlays/OverlayRecords.ts';
import {Overlays} from '../overlays/Overlays.ts';
import overlayStyles from '../overlays/overlays.css?inline';
import {targetForEvent} from '../TargetForEvent.ts';
import {eventSelection, isEventSelection, selectionBounds, type TimelineSelection} from '../TimelineSelection.ts';
import type {TimelineViewDelegate} from '../TimelineViewDelegate.ts';
import {themeColor} from '../tracks/AppenderUtils.ts';
import {AnnotationFlows} from './AnnotationFlows.ts';
import {labelGeneratorForEntry, offerToAssistant, withdrawFromAssistant} from './aiAssistance.ts';
import {ChartDimmers} from './ChartDimmers.ts';
import {ChartSearch} from './ChartSearch.ts';
import {type Charts, locateEntry} from './Charts.ts';
import {KeySequence} from './KeySequence.ts';
import {createPageLoadMarkers} from './pageLoadMarkers.ts';
import {TimelineFlameChartDataProvider} from './TimelineFlameChartDataProvider.ts';
import {TimelineFlameChartNetworkDataProvider} from './TimelineFlameChartNetworkDataProvider.ts';
import styles from './timelineFlameChartView.css?inline';

const DEFAULT_NETWORK_HEIGHT = 150;
const DEFAULT_COUNTERS_HEIGHT = 140;
/**
 * A share of the height, where the two sizes above are in pixels.
 */
const DEFAULT_DETAILS_SHARE = 0.35;
const MIN_CHARTS_HEIGHT = 50;
const MIN_NETWORK_HEIGHT = 23;
/** Space on each side of a revealed entry, in percent of the entry's length. */
const REVEAL_MARGIN = 100;

/**
 * The network chart over the main chart, on one window of time, with the overlays that lie on both. Below them are the
 * memory counters and the details of the selection.
 */
export class TimelineFlameChartView extends VBox implements FlameChartDelegate {
  readonly search: ChartSearch;
  readonly dimmers: ChartDimmers;
  readonly overlays: Overlays;
  readonly #delegate: TimelineViewDelegate;
  readonly #charts: Charts;
  readonly #flows: AnnotationFlows;
  readonly #networkSplit = new SplitWidget(false, false, 'timeline-flamechart-main-view', DEFAULT_NETWORK_HEIGHT);
  readonly #networkPane = new VBox();
  readonly #countersSplit = new SplitWidget(false, true, 'timeline-counters-split-view-state', DEFAULT_COUNTERS_HEIGHT);
  readonly #counters: CountersGraph;
  readonly #details: TimelineDetailsPane;
  /**
   * Kept from trace to trace, so that a track is registered once in the lifetime of the view.
   */
  readonly #loggedTracks = new Set<string>();
  #trace: LoadedTrace | null = null;
  /**
   * Held as an event or a range, not as an index, so that it can be marked again after a rebuild.
   */
  #selection: TimelineSelection | null = null;
  /**
   * What the last call of `setOverlays` added. The next call removes exactly these, and leaves
   * markers and annotations alone.
   */
  #insightOverlays: TimelineOverlay[] = [];
  /**
   * Set if a resize was asked for while the view was hidden; `wasShown` then makes up for it.
   */
  #needsResize = false;
  #isPlayable = false;

  constructor(delegate: TimelineViewDelegate) {
    super();
    this.#delegate = delegate;
    this.registerRequiredCSS(styles, overlayStyles);
    this.element.classList.add('timeline-flamechart');
    this.element.setAttribute('jslog', `${VisualLogging.section('timeline.flame-chart-view')}`);

    this.#counters = new CountersGraph(delegate);
    this.#details = new TimelineDetailsPane(delegate);
    const container = new VBox();
    container.element.classList.add('flame-charts-container');
    this.#networkSplit.show(container.element);
    const overlaysContainer = container.element.createChild('div', 'timeline-overlays-container');
    const tooltipElement = container.element.createChild('div', 'timeline-entry-tooltip-element');
    // Both charts share the tooltip element, so it has to exist before them.
    this.#charts = {
      main: this.#createChart('main', new TimelineFlameChartDataProvider(), tooltipElement),
      network: this.#createChart('network', new TimelineFlameChartNetworkDataProvider(), tooltipElement),
    };
    const {main, network} = this.#charts;
    this.#networkPane.setMinimumSize(MIN_NETWORK_HEIGHT, MIN_NETWORK_HEIGHT);
    network.chart.show(this.#networkPane.element);
    this.#networkSplit.hideDefaultResizer(true);
    this.#networkSplit.installResizer(this.#networkPane.element.createChild('div', 'timeline-flamechart-resizer'));
    this.#networkSplit.setMainWidget(main.chart);
    this.#networkSplit.setSidebarWidget(this.#networkPane);
    this.#arrangeBelow(container);
    this.setDefaultFocusedElement(main.chart.getCanvas());

    // Looked up at each call, because the active modifications change with the trace.
    const entriesFilter = () => ModificationsManager.activeManager()?.getEntriesFilter();
    this.overlays = new Overlays({
      container: overlaysContainer,
      flameChartsContainers: {main: main.chart.element, network: network.chart.element},
      charts: {
        mainChart: main.chart,
        mainProvider: main.provider,
        networkChart: network.chart,
        networkProvider: network.provider,
      },
      entryQueries: {
        isEntryCollapsedByUser: entry => entriesFilter()?.entryIsInvisible(entry) ?? false,
        firstVisibleParentForEntry: entry => entriesFilter()?.firstVisibleParentEntryForEntry(entry) ?? null,
        labelGeneratorForEntry: entry => this.#trace && labelGeneratorForEntry(entry, this.#trace.parsedTrace),
      },
    });
    // The search works with the dimmers, so these come first. The listeners below use all of these
    // parts and are attached last.
    this.dimmers = new ChartDimmers(this.#charts, delegate);
    this.search = new ChartSearch(this.#charts, this.dimmers, delegate);
    this.#flows = new AnnotationFlows(delegate);

    this.#listenToChart('main');
    this.#listenToChart('network');
    this.#listenToMainChart();
    this.#listenToOverlays();
    this.#listenToKeys(container.element);
    TraceBounds.onChange(({updateType, options}) => {
      // A change of the minimap's bounds alone leaves the visible window as it is.
      if (updateType !== 'MINIMAP_BOUNDS') {
        // An animation needs both the wish of whoever changed the bounds and a user who hasn't
        // asked for reduced motion.
        this.#followWindow(options.shouldAnimate && !matchMedia('(prefers-reduced-motion)').matches);
      }
    });
  }

  /**
   * The splits are nested: the charts and the counters share one, and that one shares another with
   * the details. Hiding the counters thus gives their space to the charts.
   */
  #arrangeBelow(charts: VBox): void {
    charts.setMinimumSize(0, MIN_CHARTS_HEIGHT);
    this.#countersSplit.setMainWidget(charts);
    this.#countersSplit.setSidebarWidget(this.#counters);
    this.#countersSplit.hideDefaultResizer(true);
    this.#countersSplit.installResizer(this.#counters.resizerElement());
    const split = new SplitWidget(false, true, 'timeline-panel-details-split-view-state', DEFAULT_DETAILS_SHARE);
    split.element.classList.add('timeline-details-split');
    split.setMainWidget(this.#countersSplit);
    split.setSidebarWidget(this.#details);
    split.installResizer(this.#details.headerElement());
    split.show(this.element);

    // A row has events of its own or those of its tree node. If it has neither, null takes the
    // dimming away.
    const dimmerFor = ({node, events = node?.events}: RowEvent) => (events ? {events} : null);
    this.#details.addEventListener('TreeRowClicked', ({data}) => this.dimmers.set('clickedRow', dimmerFor(data)));
    this.#details.addEventListener('TreeRowHovered', ({data}) => {
      // Clicking a row dims in any case, but hovering does so only with the experiment.
      if (experiments.isEnabled('timeline-dim-unrelated-events')) {
        this.dimmers.set('hoveredRow', dimmerFor(data));
      }
    });
  }

  setCountersShown(isShown: boolean): void {
    if (isShown) {
      this.#countersSplit.showBoth();
    } else {
      this.#countersSplit.hideSidebar();
    }
  }

  /**
   * The type parameter keeps the exact class of the provider, as the view calls methods that only
   * one of the two has.
   */
  #createChart<Provider extends Charts[ChartName]['provider']>(
    name: ChartName,
    provider: Provider,
    tooltipElement: HTMLElement,
  ): {chart: FlameChart; provider: Provider} {
    // Each chart remembers its expanded groups under its own name. The line at the pointer is an
    // overlay, which `setTimestampMarker` adds.
    const chart = new FlameChart(provider, this, {
      groupExpansionSetting: Settings.instance().createSetting(`timeline-flamechart-${name}-view-group-expansion`, {}),
      selectedElementOutline: false,
      useOverlaysForCursorRuler: true,
      tooltipElement,
    });
    chart.alwaysShowVerticalScroll();
    return {chart, provider};
  }

  #listenToChart(name: ChartName): void {
    const {chart, provider} = this.#charts[name];
    chart.addEventListener('LatestDrawDimensions', ({data}) => {
      // The overlays need the new size and window before they are updated, or they would be placed
      // by the last drawing.
      this.overlays.updateChartDimensions(name, data.chart);
      this.overlays.updateVisibleWindow(data.traceWindow);
      this.overlays.update();
      // The tooltip element spans both charts, so positions in the main chart have to be moved
      // down by the height of the network chart.
      this.#charts.main.chart.setTooltipYPixelAdjustment(this.overlays.geometry.networkChartOffsetHeight());
      const isResizerShown = !this.#networkPane.element.classList.contains('timeline-network-resizer-disabled');
      // The resizer should be shown exactly if not all groups are collapsed. If both values are
      // equal, the user has just collapsed or expanded the track, and the height no longer fits.
      // Comparing them avoids a resize after each drawing.
      if (name === 'network' && isResizerShown === data.chart.allGroupsCollapsed) {
        this.resizeToPreferredHeights();
      }
    });
    // The line follows the pointer while Shift is held without Meta. Any move without it removes
    // the line again.
    chart.addEventListener('MouseMove', ({data: {mouseEvent, timeInMicroSeconds}}) =>
      this.setTimestampMarker(mouseEvent.shiftKey && !mouseEvent.metaKey ? timeInMicroSeconds : null),
    );
    chart.bindCanvasEvent('mouseleave', () => this.setTimestampMarker(null));
    chart.addEventListener('EntryHovered', ({data: index}) => this.#flows.entryHovered(provider.eventByIndex(index)));
    const select = (index: number): void => {
      // An index without an event passes null on to the delegate.
      const event = provider.eventByIndex(index);
      this.#delegate.select(event && eventSelection(event));
    };
    chart.addEventListener('EntrySelected', ({data: index}) => {
      this.#flows.entryHovered(provider.eventByIndex(index));
      select(index);
    });
    chart.addEventListener('EntryInvoked', ({data: index}) => {
      this.#flows.entryChosen(provider.eventByIndex(index));
      select(index);
    });
    chart.addEventListener('EntryLabelAnnotationAdded', ({data: {entryIndex, withLinkCreationButton}}) =>
      this.#flows.addLabel(provider.eventByIndex(entryIndex)!, withLinkCreationButton),
    );
    chart.addEventListener('EntriesLinkAnnotationCreated', ({data: {entryFromIndex}}) => {
      this.#flows.startLink(provider.eventByIndex(entryFromIndex)!);
      // Keys are listened for inside the container of the charts, so the focus has to be there for
      // the next steps of the link.
      chart.focus();
    });
  }

  #listenToMainChart(): void {
    const {chart, provider} = this.#charts.main;
    provider.addEventListener('RedrawNeeded', () => chart.scheduleUpdate());
    provider.addEventListener('FlameChartItemHovered', ({data}) => this.#details.revealEventInTreeView(data));
    // The provider has already rebuilt its data when this arrives.
    provider.addEventListener('DataChanged', () => this.#onEntriesChanged());
    chart.addEventListener('EntryHovered', ({data: index}) => this.#highlightNodes(provider.eventByIndex(index)));
    // Overlays are positioned by the tracks, so they are hidden while the tracks are being moved.
    chart.addEventListener('TracksReorderStateChange', ({data}) => this.overlays.toggleAllOverlaysDisplayed(!data));
    chart.addEventListener('ChartPlayableStateChange', ({data}) => {
      this.#isPlayable = data;
    });
  }

  #listenToOverlays(): void {
    const {overlays} = this;
    overlays.on('consentdialogvisibilitychange', ({isVisible}) => {
      // While the dialog is open, nothing else in the view can be clicked or focused.
      this.element.inert = isVisible;
    });
    overlays.on('entrylabelmouseclick', ({overlay}) => this.#delegate.select(eventSelection(overlay.entry)));
    overlays.on('eventreferenceclick', ({event}) => this.#delegate.select(eventSelection(event)));
    overlays.on('annotationoverlayactionsevent', ({overlay, action}) => {
      // Only the modifications are changed here. The overlays follow through
      // `#onAnnotationModified`.
      if (action === 'Remove') {
        ModificationsManager.activeManager()?.removeAnnotationOverlay(overlay);
      } else {
        ModificationsManager.activeManager()?.updateAnnotationOverlay(overlay);
      }
    });
    this.element.addEventListener('entrylinkstartcreating', () => this.focus());
  }

  #listenToKeys(container: HTMLElement): void {
    const gameKeys = new KeySequence('fixme');
    const onKeyDown = (event: KeyboardEvent): void => {
      // Read before the flows handle the key, as that may end the editing.
      const wasEditing = isEditing();
      this.#flows.onKeyDown(event);
      // The sequence has to see each key, so it is asked first; the other conditions only decide
      // whether a finished sequence counts.
      if (gameKeys.accept(event) && this.#isPlayable && !wasEditing) {
        // Loaded only when it is needed. The overlays are hidden for as long as the game lies on
        // the chart.
        void import('#ui/legacy/components/perf_ui/brick_game/BrickBreaker.ts').then(({BrickBreaker}) => {
          const {chart} = this.#charts.main;
          const game = new BrickBreaker(chart);
          game.addEventListener('gameclosed', () => {
            this.overlays.toggleAllOverlaysDisplayed(true);
            chart.focus();
          });
          this.overlays.toggleAllOverlaysDisplayed(false);
          chart.contentElement.append(game);
        });
      }
      // The check is put off until the key has been dealt with. If a label is still being edited
      // then, the focus stays with it.
      if (wasEditing && (event.key === 'Enter' || event.key === 'Escape')) {
        // When a label loses the focus, the chart takes it, so that its keys work again.
        setTimeout(() => isEditing() || this.focus());
      }
    };
    // Listens in the capture phase, so it runs before the handlers of the elements inside, even if
    // one of those stops the event.
    container.addEventListener('keydown', onKeyDown, true);
  }

  override wasShown(): void {
    if (this.#needsResize) {
      this.resizeToPreferredHeights();
    }
  }

  override willHide(): void {
    // The highlight lies on the inspected page and would otherwise stay there after the view is
    // gone.
    OverlayModel.hideDOMNodeHighlight();
  }

  getMainFlameChart(): FlameChart {
    return this.#charts.main.chart;
  }

  getMainDataProvider(): TimelineFlameChartDataProvider {
    return this.#charts.main.provider;
  }

  // The trace

  /**
   * Its modifications have to be the active ones, and the bounds have to be its own. Null lets go of the last trace.
   */
  setModel(trace: LoadedTrace | null): void {
    const {main, network} = this.#charts;
    if (!trace) {
      this.#flows.reset();
    }
    // Has to happen before `#trace` is replaced, or the old modifications would go on changing the
    // overlays of the new trace.
    this.#trace?.modifications.removeEventListener('AnnotationModified', this.#onAnnotationModified);
    this.#trace = trace;
    this.#selection = null;
    withdrawFromAssistant();
    // The reset below removes these overlays too, so they must not be left in the list for
    // `setOverlays` to remove.
    this.#insightOverlays = [];
    this.overlays.reset();
    this.#details.setModel(trace);
    // The counters stay empty until a track is selected, see `updateSelectedGroup`.
    this.#counters.setModel(null, null);
    for (const {chart, provider} of [main, network]) {
      // The chart lets go of its old state before its provider takes the new trace.
      chart.reset();
      provider.setModel(trace?.parsedTrace ?? null, trace?.entityMapper ?? null);
    }
    // The dimmers and the search refer to entries of the charts, so they come after both providers
    // have their trace.
    this.dimmers.reset();
    this.search.setTrace(trace?.parsedTrace ?? null);
    if (!trace) {
      return;
    }

    // The upper chart has the ruler.
    const hasNetwork = !network.provider.isEmpty();
    main.chart.enableRuler(!hasNetwork);
    if (hasNetwork) {
      this.#networkSplit.showBoth();
    } else {
      this.#networkSplit.hideSidebar();
    }
    // The window comes before the height: it decides how many rows the network chart has, and the
    // preferred height follows from that.
    this.#followWindow(false);
    this.resizeToPreferredHeights();
    this.#registerTracksForLogging();
    // Markers and saved annotations are added in bulk here. From then on the listener below brings
    // in each change.
    for (const overlay of [...createPageLoadMarkers(trace), ...trace.modifications.getOverlays()]) {
      this.overlays.add(overlay);
    }
    trace.modifications.addEventListener('AnnotationModified', this.#onAnnotationModified);
  }

  /** For the chips under an event's summary. They are forgotten with the trace. */
  setInsights(relatedInsightsByEvent: EventToRelatedInsightsMap): void {
    this.#details.setRelatedInsights(relatedInsightsByEvent);
  }

  /**
   * A field and not a method, so that the same function can be removed from the modifications
   * again.
   */
  readonly #onAnnotationModified = ({data: {overlay, action}}: {data: AnnotationModifiedEvent}): void => {
    if (action === 'Remove') {
      this.overlays.remove(overlay);
    } else {
      // Any action other than a removal ends up here, also one for an overlay that is already
      // shown.
      this.overlays.add(overlay);
    }
    this.overlays.update();
    if (action === 'EnterLabelEditState' && overlay.type === 'ENTRY_LABEL') {
      this.overlays.enterLabelEditMode(overlay);
    }
  };

  /** The indexes have changed, so everything that is stored by index is looked up again. */
  #onEntriesChanged(): void {
    const {chart} = this.#charts.main;
    // The highlighted entry and the one under the pointer are stored by index and may now mean
    // other entries, so both are cleared.
    chart.hideHighlight();
    chart.updateMouseOffset(-1, -1);
    // Marks without revealing, so that the chart doesn't jump when the user hides a call.
    this.#markSelection(false);
    this.search.setTrace(this.#trace?.parsedTrace ?? null);
    this.dimmers.apply();
    this.#registerTracksForLogging();
    chart.scheduleUpdate();
  }

  #registerTracksForLogging(): void {
    for (const {provider} of [this.#charts.main, this.#charts.network]) {
      for (const {jslogContext} of provider.timelineData()?.groups ?? []) {
        // A group without a context isn't logged. The set matters because this runs again after
        // each rebuild.
        if (jslogContext && !this.#loggedTracks.has(jslogContext)) {
          this.#loggedTracks.add(jslogContext);
          VisualLogging.registerLoggable(
            {},
            `${VisualLogging.section(`timeline.${jslogContext}`)}`,
            this.#delegate.element,
          );
        }
      }
    }
  }

  /** The colour that the entry has in its chart. */
  colorOfEntry(entry: Event): string {
    const place = locateEntry(this.#charts, entry);
    const color = place?.provider.entryColor(place.index);
    // Covers an entry that isn't in a chart, one without a colour, and idle frames, whose white
    // would not stand out.
    return color && color !== 'white' ? color : themeColor('--app-color-system');
  }

  resizeToPreferredHeights(): void {
    // A hidden view can't be measured, so the wish is only noted.
    this.#needsResize = !this.isShowing();
    const {chart, provider} = this.#charts.network;
    // The chart applies the remembered expansion when it takes the data.
    if (this.#needsResize || !chart.timelineData() || provider.isEmpty()) {
      return;
    }
    const isExpanded = provider.isExpanded();
    // A collapsed track has a fixed height, so there is nothing to drag.
    this.#networkPane.element.classList.toggle('timeline-network-resizer-disabled', !isExpanded);
    // Adds room for the ruler and, if the track is expanded, for the resizer. A collapsed track
    // gets 2 pixels in its place.
    this.#networkSplit.setSidebarSize(
      provider.preferredHeight() + (isExpanded ? NETWORK_RESIZER_HEIGHT : 2) + RulerHeight + 2,
    );
  }

  // The window

  #followWindow(animate: boolean): void {
    const window = TraceBounds.BoundsManager.instance().state()?.milli.timelineTraceWindow;
    if (window && this.#trace) {
      const {main, network} = this.#charts;
      // A window without a length is widened to the length of the trace: from 50 to 50 with a
      // total of 200 it becomes 50 to 250.
      const max = window.range ? window.max : window.min + main.provider.totalTime();
      // The rows are laid out for the new window before the chart draws it.
      network.provider.setWindowTimes(window.min, max);
      main.chart.setWindowTimes(window.min, max, animate);
      network.chart.setWindowTimes(window.min, max, animate);
      this.search.windowChanged();
    }
  }

  /**
   * Called by the charts when the user pans or zooms. It changes only the shared bounds; the
   * charts move when the listener from the constructor answers.
   */
  windowChanged(start: Milli, end: Milli, shouldAnimate: boolean): void {
    const bounds = TraceBounds.BoundsManager.instance();
    const state = bounds.state()?.micro;
    const window = traceWindowFromMilliSeconds(start, end);
    if (!state) {
      return;
    }
    // Panning stops at the edge of a breadcrumb rather than narrowing the window.
    const {min, max} = state.minimapTraceBounds;
    // Within bounds of 100 to 1000, a window of 50 to 250 is shifted by 50 to 100 to 300, and one
    // of 900 to 1100 by -100 to 800 to 1000. Its length stays the same. Inside the bounds the
    // shift is 0.
    const shift = Math.max(min - window.min, 0) || Math.min(max - window.max, 0);
    bounds.setTimelineVisibleWindow(traceWindowFromMicroSeconds(window.min + shift, window.max + shift), {
      shouldAnimate,
    });
  }

  /** Null removes the line. */
  setTimestampMarker(timestamp: Micro | null): void {
    if (timestamp === null) {
      this.overlays.removeOverlaysOfType('TIMESTAMP_MARKER');
    } else {
      this.overlays.add({type: 'TIMESTAMP_MARKER', timestamp});
      this.overlays.update();
    }
  }

  // Selection

  updateRangeSelection(start: Milli, end: Milli): void {
    this.#flows.selectRange(traceWindowFromMilliSeconds(start, end));
  }

  updateSelectedGroup(chart: FlameChart, group: FlameChartGroup | null): void {
    // The details and the counters are about the tracks of the main chart, so a group of the
    // network chart changes nothing.
    if (this.#trace && chart === this.#charts.main.chart) {
      const events = group && this.#charts.main.provider.groupTreeEvents(group);
      this.#details.setSelectedEvents(events);
      this.#counters.setModel(this.#trace.parsedTrace, events);
    }
  }

  containingElement(): Element {
    return this.element;
  }

  /**
   * The order matters: revealing a hidden entry rebuilds the data, expanding needs the index from
   * after that, and the entry can be scrolled to only when its track is open.
   */
  setSelectionAndReveal(selection: TimelineSelection | null): void {
    this.#selection = selection;
    this.#flows.selectionChanged(selection);
    // This dimming lasts until any call of this method, even one with null. The dimming of a
    // clicked row goes only when nothing is selected.
    this.dimmers.set('performanceIssue', null);
    if (!selection) {
      this.dimmers.set('clickedRow', null);
    }
    if (isEventSelection(selection)) {
      // Called for its effect, not for the index. If the entry was hidden, `DataChanged` is sent
      // before this returns.
      this.#charts.main.provider.revealedIndexForEvent(selection.event);
      this.#expandTrackOf(selection.event);
    }
    this.#markSelection(true);
    void this.#details.setSelection(selection);
    if (hostConfig.rorEzuvuAiAssistancePerformanceAgent?.enabled) {
      // Puts the offer off to the next frame. If another selection or trace has come by then, the
      // outdated one is dropped.
      requestAnimationFrame(() => {
        if (this.#trace && selection === this.#selection && isEventSelection(selection)) {
          offerToAssistant(selection.event, this.#trace.parsedTrace);
        }
      });
    }
  }

  #markSelection(reveals: boolean): void {
    const event = isEventSelection(this.#selection) ? this.#selection.event : null;
    for (const [name, {chart, provider}] of Object.entries(this.#charts)) {
      // The chart that doesn't contain the event gets -1, which clears its own selection and flow.
      // At most one chart therefore has a selected entry.
      const index = event && chartForEntry(event) === name ? (provider.indexForEvent(event) ?? -1) : -1;
      provider.buildFlowForInitiator(index);
      chart.setSelectedEntry(index, reveals);
      chart.scheduleUpdate();
    }
    // Removed first, so that there is one such overlay at most, and none for a range or an empty
    // selection.
    this.overlays.removeOverlaysOfType('ENTRY_SELECTED');
    if (event) {
      this.overlays.add({type: 'ENTRY_SELECTED', entry: event});
    }
  }

  /** Also expands the tracks around it. */
  #expandTrackOf(entry: Event): void {
    const place = locateEntry(this.#charts, entry);
    const data = place?.chart.timelineData();
    // Nothing to do for an entry without a chart, or if its level can already be seen.
    if (!place || !data || place.chart.levelIsVisible(data.entryLevels[place.index])) {
      return;
    }
    const own = place.provider.groupForEvent(place.index);
    // Starting from infinity, the entry's own group is always taken first.
    let nestingLevel = Infinity;
    for (let index = own ? data.groups.indexOf(own) : -1; index >= 0 && nestingLevel > 0; index--) {
      const {style, expanded} = data.groups[index];
      // Going up, only a group with a lower nesting level than the last one taken is around the
      // entry. With levels 0, 1, 1 and the entry in the third group, the third is expanded, the
      // second is skipped as a sibling, and the first is expanded and ends the loop.
      if (style.nestingLevel < nestingLevel) {
        nestingLevel = style.nestingLevel;
        if (!expanded) {
          place.chart.expandGroup(index, true, true);
        }
      }
    }
  }

  // Pointing at entries

  highlightEvent(event: Event | null): void {
    const place = event && locateEntry(this.#charts, event);
    for (const {chart} of [this.#charts.main, this.#charts.network]) {
      // The other chart gets -1, so a highlight never remains in both. Null clears both of them.
      chart.highlightEntry(chart === place?.chart ? place.index : -1);
    }
  }

  #highlightNodes(event: Event | null): void {
    // The last highlight goes first, as the new event may have no nodes at all.
    OverlayModel.hideDOMNodeHighlight();
    const trace = this.#trace?.parsedTrace;
    // Frames are entries of the chart but have no nodes to look up.
    const target = trace && event && !isLegacyTimelineFrame(event) && targetForEvent(trace, event);
    if (target) {
      for (const nodeId of nodeIdsForEvent(trace, event)) {
        new DeferredDOMNode(target, nodeId).highlight();
      }
    }
  }

  togglePopover({event, show}: {event?: Event; show: boolean}): void {
    const {chart, provider} = this.#charts.main;
    // Hiding, a missing event and one that isn't in the main chart all come down to -1.
    chart.showPopoverForSearchResult(show && event ? (provider.indexForEvent(event) ?? -1) : -1);
  }

  revealEventVertically(event: Event): void {
    const place = locateEntry(this.#charts, event);
    place?.chart.revealEntryVertically(place.index);
  }

  /**
   * The tracks are expanded even if there are no bounds yet. The window may leave the current
   * breadcrumb, since the entry could lie outside it.
   */
  #zoomTo(window: TraceWindowMicro, entries: readonly Event[]): void {
    const bounds = TraceBounds.BoundsManager.instance();
    const entireTrace = bounds.state()?.micro.entireTraceBounds;
    for (const entry of entries) {
      this.#expandTrackOf(entry);
    }
    if (entireTrace) {
      const expanded = expandWindowByPercentOrToOneMillisecond(window, entireTrace, REVEAL_MARGIN);
      bounds.setTimelineVisibleWindow(expanded, {shouldAnimate: true, ignoreMiniMapBounds: true});
    }
  }

  revealAnnotation(annotation: Annotation): void {
    const window = getAnnotationWindow(annotation);
    const entries = getAnnotationEntries(annotation);
    // An annotation may lack a window or entries, so zooming and scrolling are decided separately.
    if (window) {
      this.#zoomTo(window, entries);
    }
    if (entries.length) {
      this.revealEventVertically(entries[0]);
    }
  }

  /** Replaces the overlays of the active insight. The related events stay undimmed along with those of the overlays. */
  setOverlays(
    overlays: TimelineOverlay[],
    options: TimelineOverlaySetOptions,
    relatedEvents: readonly Event[] = [],
  ): void {
    for (const overlay of this.#insightOverlays) {
      this.overlays.remove(overlay);
    }
    // Keeps what `add` returns, which is what gets removed the next time.
    this.#insightOverlays = overlays.map(overlay => this.overlays.add(overlay));
    const entries = overlays.flatMap(entriesForOverlay);
    // Without overlays or without the experiment, null removes the dimming of the previous
    // insight.
    const dims = overlays.length > 0 && experiments.isEnabled('timeline-dim-unrelated-events');
    this.dimmers.set(
      'overlays',
      dims
        ? {
            events: [...entries, ...relatedEvents, ...overlays.flatMap(overlay => this.#entriesWithin(overlay))],
            outline: entries,
          }
        : null,
    );
    // The window moves only if the caller asks for it, but the first entry is scrolled to in
    // either case.
    const window = traceWindowContainingOverlays(overlays);
    if (window && options.updateTraceWindow) {
      this.#zoomTo(window, entries);
    }
    if (entries.length) {
      // Picks the earliest entry. If two start at the same time, the later one in the list wins.
      this.revealEventVertically(entries.reduce((earliest, entry) => (entry.ts <= earliest.ts ? entry : earliest)));
    }
    this.overlays.update();
  }

  #entriesWithin(overlay: TimelineOverlay): Event[] {
    // A time range is one span, a breakdown has one for each section, and other overlays have none
    // and so keep nothing undimmed by time.
    const spans =
      overlay.type === 'TIME_RANGE' ? [overlay] : overlay.type === 'TIMESPAN_BREAKDOWN' ? overlay.sections : [];
    // The overlay's first entry decides which chart is searched; without an entry it is the main
    // one. Sections of 10 to 20 and 20 to 45 give a window of 10 to 45, which relies on their
    // being in the order of time.
    const [entry] = entriesForOverlay(overlay);
    return spans.length
      ? this.#entriesBetween(
          entry ? chartForEntry(entry) : 'main',
          traceWindowFromMicroSeconds(spans[0].bounds.min, spans.at(-1)!.bounds.max),
        )
      : [];
  }

  #entriesBetween(chart: ChartName, window: TraceWindowMicro): Event[] {
    const {provider} = this.#charts[chart];
    // The indexes are turned into events at once, so that the result outlives a rebuild.
    return provider.search(window).map(index => provider.eventByIndex(index)!);
  }

  // Dimming

  dimThirdParties(isOn: boolean): void {
    // False if switched off and undefined without a trace; both end as null, which removes the
    // dimming.
    const events = isOn && this.#trace?.entityMapper.thirdPartyEvents();
    this.dimmers.set('thirdParties', events ? {events, inclusive: true} : null);
  }

  /** Dims everything outside the event's time until something else is selected. */
  updatePerfIssueFlameChartDimmer(event: Event): void {
    const events = this.#entriesBetween('main', selectionBounds(eventSelection(event)));
    // The entries within the event's time stay undimmed, and the event itself is outlined among
    // them.
    this.dimmers.set('performanceIssue', {events, outline: [event]});
  }
}
