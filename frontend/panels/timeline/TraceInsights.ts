/*
 * Coordinates the open insight of a trace across the sidebar, flame chart and minimap. Sidebar
 * events drive it: activating or closing an insight goes through #activate, and overlays that
 * arrive later go through #showOverlays. The active insight is the state both share, since the
 * events related to it are passed along with the overlays. setTrace resets all of this for a new
 * trace and gives the flame chart its map from events to insights.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {relatedEventsOf} from '#models/trace/insights/Common.ts';
import type {Event as TraceEvent} from '#models/trace/types/Events.ts';
import {ActiveInsight} from '#panels/timeline/forward/ActiveInsight.ts';
import {type ActiveSidebarInsight, SelectedInsight} from '#panels/timeline/forward/SelectedInsight.ts';
import {
  type TimelineOverlay,
  type TimelineOverlaySetOptions,
  traceWindowContainingOverlays,
} from '#panels/timeline/overlays/OverlayRecords.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {TimelineFlameChartView} from './chart/TimelineFlameChartView.ts';
import type {RelatedInsight} from './components/RelatedInsightChips.ts';
import type {PerformanceSidebar} from './components/Sidebar.ts';
import type {LoadedTrace} from './LoadedTrace.ts';
import type {TimelineMiniMap} from './minimap/TimelineMiniMap.ts';

interface Views {
  sidebar: PerformanceSidebar;
  flameChart: TimelineFlameChartView;
  minimap: TimelineMiniMap;
  showSidebar(): void;
}

/** Keeps the open insight the same in the sidebar, the charts and the minimap. */
export class TraceInsights {
  readonly #views: Views;
  #active: ActiveSidebarInsight | null = null;

  constructor(views: Views) {
    this.#views = views;
    const {element} = views.sidebar;
    element.addEventListener('insightactivated', ({model, insightSetKey}) => this.#activate({model, insightSetKey}));
    element.addEventListener('insightdeactivated', () => this.#activate(null));
    element.addEventListener('insightprovideoverlays', ({overlays, options}) => this.#showOverlays(overlays, options));
    // An event without bounds clears the highlight.
    element.addEventListener('insightsethovered', ({bounds}) => views.minimap.highlightBounds(bounds ?? null, true));
    element.addEventListener('insightsetzoom', ({bounds}) =>
      BoundsManager.instance().setTimelineVisibleWindow(bounds, {ignoreMiniMapBounds: true, shouldAnimate: true}),
    );
  }

  setTrace(trace: LoadedTrace | null): void {
    // Reset before the views get the new trace, so that no insight of the previous one stays
    // active.
    this.#active = null;
    Context.instance().setFlavor(SelectedInsight, null);
    // Only cleared here: #activate sets SelectedInsight alone.
    Context.instance().setFlavor(ActiveInsight, null);
    this.#views.minimap.highlightBounds(null);
    this.#views.sidebar.setInsights(
      trace?.insights?.size
        ? {insights: trace.insights, parsedTrace: trace.parsedTrace, traceMetadata: trace.metadata}
        : null,
    );
    const related = new Map<TraceEvent, RelatedInsight[]>();
    // Asked after setInsights above, so the answer reflects the new trace. If the sidebar shows no
    // insights, the map stays empty and is still handed to the flame chart.
    const sets = this.#views.sidebar.showsInsights() ? trace?.insights?.values() : [];
    for (const {id: insightSetKey, model: models} of sets ?? []) {
      for (const model of Object.values(models)) {
        // An insight that could not be computed has an Error in place of its model.
        if (model instanceof Error) {
          continue;
        }
        // Goes through the same path as opening the insight in the sidebar, so all views follow.
        const activateInsight = () => this.#activate({model, insightSetKey});
        for (const [event, messages] of relatedEventsOf(model)) {
          // One event can belong to several insights, so each adds an entry to the event's list.
          getWithDefault(related, event, () => []).push({insightLabel: model.title, messages, activateInsight});
        }
      }
    }
    this.#views.flameChart.setInsights(related);
  }

  /** The overlays come from the card, once it has opened. */
  #activate(insight: ActiveSidebarInsight | null): void {
    // Assigned first because #showOverlays reads it: on closing, it must already be null for the
    // related events to come out empty.
    this.#active = insight;
    Context.instance().setFlavor(SelectedInsight, insight && new SelectedInsight(insight));
    if (insight) {
      this.#views.showSidebar();
    } else {
      // A closed insight sends no overlays of its own, so they are emptied here, leaving the
      // visible window where it is.
      this.#showOverlays([], {updateTraceWindow: false});
    }
    this.#views.sidebar.setActiveInsight(insight);
  }

  #showOverlays(overlays: TimelineOverlay[], options: TimelineOverlaySetOptions): void {
    this.#views.flameChart.setOverlays(
      overlays,
      options,
      this.#active ? [...relatedEventsOf(this.#active.model).keys()] : [],
    );
    // The minimap marks the one window that contains all the overlays.
    this.#views.minimap.highlightBounds(traceWindowContainingOverlays(overlays), true);
  }
}
