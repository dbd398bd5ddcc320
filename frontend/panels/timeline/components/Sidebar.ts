/*
 * Builds the tabbed sidebar beside the performance charts and hands the panel's data to the tab
 * that shows it. The runtime fixes the set of tabs at construction: the mobile one gets
 * annotations, plus a signals tab that comes and goes with its issues, while the other gets
 * insights and annotations. A new trace arrives through setParsedTrace and setInsights, which also
 * move the selection off a tab that can't be shown and restore it for a later trace. Two flags
 * carry that earlier selection from one trace to the next.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {Annotation, MetaData} from '#models/trace/types/File.ts';
import type {ActiveSidebarInsight} from '#panels/timeline/forward/SelectedInsight.ts';
import {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {AnnotationsTab} from './AnnotationsTab.ts';
import type {InsightSetData} from './insights/InsightSetView.ts';
import {InsightsTab} from './insights/InsightsTab.ts';
import {PerformanceSignalsTab} from './PerformanceSignalsTab.ts';

const UIStrings = {
  insights: 'Insights',
  annotations: 'Annotations',
  performanceSignals: 'Performance Signals',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/Sidebar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const DEFAULT_SIDEBAR_WIDTH = 280;
const MIN_SIDEBAR_WIDTH = 170;

function widgetAround(element: HTMLElement): VBox {
  const widget = new VBox();
  widget.element.append(element);
  return widget;
}

/** The tabs beside the charts. What the user asks for in them bubbles up to its element. */
export class PerformanceSidebar extends VBox {
  readonly #tabbedPane = new TabbedPane();
  readonly #insightsTab = new InsightsTab();
  readonly #annotationsTab = new AnnotationsTab();
  readonly #signalsTab = new PerformanceSignalsTab();
  /**
   * Built once and kept, because the signals tab can be closed and appended again around the same
   * element. It has to stay below #signalsTab, which its initializer reads.
   */
  readonly #signalsWidget = widgetAround(this.#signalsTab);
  readonly #isMobileRuntime = experiments.isEnabled('react-native-specific-ui');
  readonly #openedOnce = Settings.instance().createSetting('timeline-user-has-opened-sidebar-once', false);
  /** The insights tab was selected until a trace without insights was shown. */
  #insightsWereSelected = false;
  /** The same for signals, which are selected first. Their tab is also closed between two traces. */
  #signalsWereSelected = true;

  constructor() {
    super();
    this.setMinimumSize(MIN_SIDEBAR_WIDTH, 0);
    if (!this.#isMobileRuntime) {
      this.#tabbedPane.appendTab(
        'insights',
        i18nString(UIStrings.insights),
        widgetAround(this.#insightsTab),
        undefined,
        false,
        false,
        false,
        undefined,
        'timeline.insights-tab',
      );
    }
    this.#tabbedPane.appendTab(
      'annotations',
      i18nString(UIStrings.annotations),
      widgetAround(this.#annotationsTab),
      undefined,
      false,
      false,
      false,
      undefined,
      'timeline.annotations-tab',
    );
    // Comes after the tabs are appended, so that the chosen one exists. The mobile runtime has no
    // insights tab and starts on annotations.
    this.#tabbedPane.selectTab(this.#isMobileRuntime ? 'annotations' : 'insights');
    this.#tabbedPane.show(this.element);
  }

  /**
   * Records that the sidebar has been visible. Nothing in this class sets the value back to false.
   */
  override wasShown(): void {
    this.#openedOnce.set(true);
  }

  userHasOpenedSidebarOnce(): boolean {
    return this.#openedOnce.get();
  }

  /**
   * The badge shows the deduplicated count, so the annotations must be assigned before it is read.
   * A count of 0 passes null instead of the text "0".
   */
  setAnnotations(annotations: readonly Annotation[], entryColors: ReadonlyMap<Event, string>): void {
    this.#annotationsTab.annotationEntryToColorMap = entryColors;
    this.#annotationsTab.annotations = annotations;
    const count = this.#annotationsTab.deduplicatedAnnotations().length;
    this.#tabbedPane.setBadge('annotations', count ? String(count) : null);
  }

  /**
   * Has an effect in the mobile runtime only. The tab follows hasIssues(), which is asked after
   * the new trace is assigned. When the answer matches the tab's presence, neither the tab nor the
   * selection changes.
   */
  setParsedTrace(parsedTrace: ParsedTrace | null, _metadata: MetaData | null): void {
    if (!this.#isMobileRuntime) {
      return;
    }
    this.#signalsTab.parsedTrace = parsedTrace;
    const hasTab = this.#tabbedPane.hasTab('perf-signals');
    if (this.#signalsTab.hasIssues() && !hasTab) {
      const title = i18nString(UIStrings.performanceSignals);
      this.#tabbedPane.appendTab('perf-signals', title, this.#signalsWidget, undefined, false, false, true);
      if (this.#signalsWereSelected) {
        this.#tabbedPane.selectTab('perf-signals');
      }
    } else if (!this.#signalsTab.hasIssues() && hasTab) {
      // Read before closeTab, since a closed tab can't be the selected one. If the user was on
      // annotations, this stores false, and the next trace with issues adds the tab without
      // selecting it.
      this.#signalsWereSelected = this.#tabbedPane.selectedTabId === 'perf-signals';
      this.#tabbedPane.closeTab('perf-signals');
    }
  }

  /** Whether insights can be opened here. */
  showsInsights(): boolean {
    return !this.#isMobileRuntime;
  }

  /** Null for a trace without insights, such as a CPU profile. */
  setInsights(trace: Omit<InsightSetData, 'insightSetKey'> | null): void {
    if (!this.#isMobileRuntime) {
      this.#insightsTab.setTrace(trace);
      this.#tabbedPane.setTabEnabled('insights', trace !== null);
      // On a second null trace in a row annotations is already selected, so this branch is skipped
      // and the flag stays true. The next trace with insights then still returns the user to them.
      if (!trace && this.#tabbedPane.selectedTabId === 'insights') {
        this.#insightsWereSelected = true;
        this.#tabbedPane.selectTab('annotations');
      } else if (trace && this.#insightsWereSelected) {
        this.#insightsWereSelected = false;
        this.#tabbedPane.selectTab('insights');
      }
    }
  }

  /**
   * Null clears the active insight and leaves the selected tab as it is.
   */
  setActiveInsight(insight: ActiveSidebarInsight | null): void {
    // A card's overlays reach the panel only while its tab is shown.
    if (insight) {
      this.#tabbedPane.selectTab('insights');
    }
    this.#insightsTab.activeInsight = insight;
  }

  hasSignals(): boolean {
    return this.#signalsTab.hasIssues();
  }

  setSelectTimelineEventCallback(callback: (event: Event) => void): void {
    this.#signalsTab.setSelectTimelineEventCallback(callback);
  }
}
