/*
 * Connects the overview pane and the breadcrumbs with the shared trace bounds. A window picked in
 * the pane is cut to the minimap's bounds and sent to the BoundsManager, whose change event then
 * moves the pane and, if needed, activates another breadcrumb. The pane's own events are ignored
 * while it is being moved, which keeps this circle from running on. The breadcrumbs field doubles
 * as the sign that a trace is set: without it, windows are neither forwarded nor followed.
 */
import {fromParsedTrace} from '#models/trace/extras/FilmStrip.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {traceWindowFromMicroSeconds, windowFitsInsideBounds} from '#models/trace/helpers/Timing.ts';
import type {TraceWindowMicro} from '#models/trace/types/Timing.ts';
import * as TraceBounds from '#services/trace_bounds/TraceBounds.ts';
import {type OverviewPaneWindow, TimelineOverviewPane} from '#ui/legacy/components/perf_ui/TimelineOverviewPane.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {type Breadcrumbs, flattenBreadcrumbs} from '../components/Breadcrumbs.ts';
import {BreadcrumbsUI} from '../components/BreadcrumbsUI.ts';
import {createEventDivider} from '../TimelineUIUtils.ts';
import {
  TimelineEventOverviewMemory,
  TimelineEventOverviewNetwork,
  TimelineEventOverviewResponsiveness,
} from './TimelineEventOverview.ts';
import {TimelineEventOverviewCPUActivity} from './TimelineEventOverviewCPUActivity.ts';
import {TimelineFilmStripOverview} from './TimelineFilmStripOverview.ts';
import styles from './timelineMiniMap.css?inline';

export interface MiniMapData {
  parsedTrace: ParsedTrace;
  breadcrumbs: Breadcrumbs;
  settings: {showScreenshots: boolean; showMemory: boolean};
}

/** The strips over the charts with the window that picks what these show, and the breadcrumbs. */
export class TimelineMiniMap extends VBox {
  readonly pane = new TimelineOverviewPane('timeline');
  readonly #breadcrumbsUI = new BreadcrumbsUI();
  /**
   * Null while no trace is set, which turns the methods below that depend on it into no-ops.
   */
  #breadcrumbs: Breadcrumbs | null = null;
  /** Set while the pane receives a window, so that its events are not taken for the user's. */
  #isFollowing = false;

  constructor() {
    super();
    this.registerRequiredCSS(styles);
    this.element.classList.add('timeline-minimap');
    this.element.append(this.#breadcrumbsUI);
    this.pane.show(this.element);
    this.pane.enableCreateBreadcrumbsButton();
    this.pane.addEventListener('OverviewPaneWindowChanged', ({data}) => {
      // A null window means that the event came from #followBounds or that no trace is set.
      const window = this.#isFollowing ? null : this.#windowOf(data);
      if (window) {
        TraceBounds.BoundsManager.instance().setTimelineVisibleWindow(window, {shouldAnimate: true});
      }
    });
    this.pane.addEventListener('OverviewPaneBreadcrumbAdded', ({data}) => this.addBreadcrumb(data));
    this.#breadcrumbsUI.addEventListener('breadcrumbactivated', ({breadcrumb, childBreadcrumbsRemoved = false}) => {
      // Here the visible window has to move along, because the user asked to go to this
      // breadcrumb.
      const options = {removeChildBreadcrumbs: childBreadcrumbsRemoved, updateVisibleWindow: true};
      this.#breadcrumbs?.setActiveBreadcrumb(breadcrumb, options);
      this.#showBreadcrumbs();
    });
    TraceBounds.onChange(({updateType}) => {
      if (updateType === 'VISIBLE_WINDOW') {
        // Runs before the pane follows, since #followBounds reads the state afresh and so picks up
        // what this step may have changed.
        this.#activateEnclosingBreadcrumb();
      }
      this.#followBounds();
    });
  }

  /** Null lets go of the trace. */
  setData(data: MiniMapData | null): void {
    // Cleared before the pane is reset, so that a window event sent during the reset finds no
    // trace and does not reach the BoundsManager.
    this.#breadcrumbs = null;
    this.pane.setOverviewControls([]);
    this.pane.setNavStartTimes([]);
    this.pane.reset();
    if (!data) {
      return;
    }
    const {parsedTrace: trace, settings} = data;
    const {mainFrameNavigations: navigations, traceBounds} = trace.Meta;
    // The setting alone is not enough: a trace without frames gets neither the strip nor the
    // pane's screenshot mode.
    const showsScreenshots = settings.showScreenshots && fromParsedTrace(trace).frames.length > 0;
    // Has to be set before the next two calls, which do nothing without it.
    this.#breadcrumbs = data.breadcrumbs;
    this.#showBreadcrumbs();
    this.#followBounds();
    this.pane.setNavStartTimes(navigations);
    // Markers are keyed in milliseconds while events count in microseconds, so an event at
    // 5,000,000 has the key 5000.
    this.pane.setMarkers(
      new Map(navigations.map(event => [event.ts / 1000, createEventDivider(event, traceBounds.min / 1000)])),
    );
    this.pane.showingScreenshots = showsScreenshots;
    this.pane.setOverviewControls([
      new TimelineEventOverviewResponsiveness(trace),
      new TimelineEventOverviewCPUActivity(trace),
      new TimelineEventOverviewNetwork(trace),
      ...(showsScreenshots ? [new TimelineFilmStripOverview(trace)] : []),
      ...(settings.showMemory ? [new TimelineEventOverviewMemory(trace)] : []),
    ]);
  }

  /** Null removes the highlight. */
  highlightBounds(bounds: TraceWindowMicro | null, withBracket = false): void {
    if (bounds) {
      this.pane.highlightBounds(bounds, withBracket);
    } else {
      this.pane.clearBoundsHighlight();
    }
  }

  addBreadcrumb(paneWindow: OverviewPaneWindow): void {
    const breadcrumbs = this.#breadcrumbs;
    const window = this.#windowOf(paneWindow);
    // Only a window inside the active breadcrumb's can become its child. Others are dropped
    // silently.
    if (window && breadcrumbs?.isTraceWindowWithinTraceWindow(window, breadcrumbs.activeBreadcrumb.window)) {
      breadcrumbs.add(window);
      this.#showBreadcrumbs();
    }
  }

  /** Cut to the minimap's bounds. */
  #windowOf({startTime, endTime}: OverviewPaneWindow): TraceWindowMicro | null {
    // The pane counts in milliseconds, the bounds here in microseconds. With bounds from 2,000,000
    // to 8,000,000, a pane window from 1500 to 5000 becomes 2,000,000 to 5,000,000.
    const bounds = this.#breadcrumbs && TraceBounds.BoundsManager.instance().state()?.micro.minimapTraceBounds;
    return bounds
      ? traceWindowFromMicroSeconds(Math.max(startTime * 1000, bounds.min), Math.min(endTime * 1000, bounds.max))
      : null;
  }

  #showBreadcrumbs(): void {
    if (this.#breadcrumbs) {
      const {initialBreadcrumb, activeBreadcrumb} = this.#breadcrumbs;
      this.#breadcrumbsUI.data = {initialBreadcrumb, activeBreadcrumb};
    }
  }

  #followBounds(): void {
    // Milliseconds here, because that is the pane's unit.
    const state = this.#breadcrumbs && TraceBounds.BoundsManager.instance().state()?.milli;
    if (state) {
      // Covers just the events sent during the two calls below. One sent later would count as the
      // user's.
      this.#isFollowing = true;
      this.pane.setBounds(state.minimapTraceBounds.min, state.minimapTraceBounds.max);
      this.pane.setWindowTimes(state.timelineTraceWindow.min, state.timelineTraceWindow.max);
      this.#isFollowing = false;
    }
  }

  /** Called for a window that reaches beyond the active breadcrumb. */
  #activateEnclosingBreadcrumb(): void {
    const state = TraceBounds.BoundsManager.instance().state()?.micro;
    const breadcrumbs = this.#breadcrumbs;
    if (!state || !breadcrumbs) {
      return;
    }
    const holdsWindow = (bounds: TraceWindowMicro): boolean =>
      windowFitsInsideBounds({window: state.timelineTraceWindow, bounds});
    // Takes the last breadcrumb in the flattened list that holds the whole window, or none if the
    // window fits in no breadcrumb.
    const enclosing = flattenBreadcrumbs(breadcrumbs.initialBreadcrumb).findLast(({window}) => holdsWindow(window));
    // While the minimap's bounds still hold the window, the active breadcrumb stays. With bounds
    // from 40 to 60, a window from 30 to 50 makes a breadcrumb from 20 to 80 a candidate.
    if (enclosing && !holdsWindow(state.minimapTraceBounds)) {
      // Children are kept so that the user can return to them. The visible window is left alone,
      // as it is what prompted this change.
      breadcrumbs.setActiveBreadcrumb(enclosing, {removeChildBreadcrumbs: false, updateVisibleWindow: false});
      this.#showBreadcrumbs();
    }
  }
}
