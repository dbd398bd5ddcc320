/*
 * Lists the insight sets of a trace, each with its own `InsightSetView`. `setTrace` creates the
 * views and picks the set to expand, and `activeInsight` then expands the set of the chosen
 * insight and passes its model to the views. Rendering only rearranges these lasting views, so
 * their state survives collapsing. User actions on a set's heading go out as events for toggling,
 * hovering and zooming, and `#expandedId` alone decides which set is open.
 */
import {websiteAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {formatMicroSecondsAsSeconds} from '#core/i18n/TimeUtilities.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import type {InsightSet} from '#models/trace/insights/InsightSets.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import type {ActiveSidebarInsight} from '#panels/timeline/forward/SelectedInsight.ts';
import {createUrlLabels} from '#panels/timeline/utils/Helpers.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import {type InsightSetData, InsightSetView} from './InsightSetView.ts';
import styles from './insightsTab.css?inline';
import {InsightDeactivated, InsightSetHovered, InsightSetZoom} from './SidebarInsight.ts';

const UIStrings = {
  zoom: 'Zoom to this page',
  feedbackButton: 'Feedback',
  feedbackTooltip: 'Tell us where an insight helped, or misled.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/insights/InsightsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A stretch without a navigation is worth opening first only when it is longer than this. */
const MIN_INTERESTING: Micro = 5_000_000;

/** The insight sets of a trace, of which one is expanded. */
export class InsightsTab extends HTMLElement {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});
  /**
   * Keeps the order of the trace's insight sets, which is also the order on screen.
   */
  #views = new Map<InsightSet, InsightSetView>();
  /**
   * Null when every set is collapsed or there is no trace.
   */
  #expandedId: string | null = null;
  #active: ActiveSidebarInsight | null = null;

  /** Resets the tab for a new trace. */
  setTrace(trace: Omit<InsightSetData, 'insightSetKey'> | null): void {
    const sets = [...(trace?.insights.values() ?? [])];
    // Each view looks its set up again by this id, so the map of insights must be keyed by
    // `set.id`.
    this.#views = new Map(sets.map(set => [set, new InsightSetView({...trace!, insightSetKey: set.id})]));
    // Takes the first set with a navigation or enough length, and otherwise simply the first. With
    // a 2 s stretch without navigation followed by a page load, the page load is expanded.
    this.#expandedId = (sets.find(set => set.navigation || set.bounds.range > MIN_INTERESTING) ?? sets[0])?.id ?? null;
    this.#active = null;
    this.#render();
  }

  /**
   * Null deselects the cards but leaves the expanded set as it is.
   */
  set activeInsight(active: ActiveSidebarInsight | null) {
    this.#active = active;
    this.#expandedId = active?.insightSetKey ?? this.#expandedId;
    this.#render();
    for (const view of this.#views.values()) {
      view.activeModel = active?.model ?? null;
    }
  }

  #renderSet({id, url, bounds}: InsightSet, label: string, view: InsightSetView): TemplateResult {
    const isExpanded = id === this.#expandedId;
    // Cancelling the default keeps the browser from toggling the `details` itself, which would let
    // it drift from `#expandedId`. Opening one set closes the other, as there is only one id.
    const toggle = (event: Event): void => {
      event.preventDefault();
      this.#expandedId = isExpanded ? null : id;
      this.#render();
      // Sent when the set of the active insight is no longer the expanded one. With no active
      // insight the two sides are null or a string against undefined, so the event goes out on
      // each toggle.
      if (this.#expandedId !== this.#active?.insightSetKey) {
        this.dispatchEvent(new InsightDeactivated());
      }
    };
    // The button lies inside the `summary`, so without stopping the event a zoom would also toggle
    // the set.
    const zoom = (event: Event): void => {
      event.preventDefault();
      event.stopPropagation();
      this.dispatchEvent(new InsightSetZoom(bounds));
    };
    return html`<details class="insight-set" ?open=${isExpanded}>
      <summary title=${url.href} @click=${toggle}
        @mouseenter=${() => this.dispatchEvent(new InsightSetHovered(bounds))}
        @mouseleave=${() => this.dispatchEvent(new InsightSetHovered())}>
        <rorezuvu-icon name="chevron-right"></rorezuvu-icon>
        <span>${label}</span>
        <rorezuvu-button @click=${zoom}
          .data=${{variant: 'icon', size: 'SMALL', iconName: 'center-focus-weak', active: isExpanded, title: i18nString(UIStrings.zoom)}}></rorezuvu-button>
      </summary>
      ${view}
    </details>`;
  }

  #render(): void {
    const views = [...this.#views];
    const urlLabels = createUrlLabels(views.map(([set]) => set.url));
    // Times in labels count from the start of the first set. If sets labelled a, b and a begin at
    // 0, 4 and 9 s, both a labels get their offset, 0 s and 9 s, and b stays plain.
    const start = views[0]?.[0].bounds.min ?? 0;
    // A page that was loaded again has the same address, but another time.
    const labels = urlLabels.map((label, index) =>
      urlLabels.indexOf(label) === urlLabels.lastIndexOf(label)
        ? label
        : `${label} · ${formatMicroSecondsAsSeconds(views[index][0].bounds.min - start)}`,
    );
    // A lone set is shown without a heading, so it can't be collapsed.
    const content = html`${views.map(([set, view], index) => (views.length > 1 ? this.#renderSet(set, labels[index], view) : view))}
      <div class="feedback">
        <rorezuvu-button .data=${{variant: 'outlined', iconName: 'experiment'}}
          @click=${() => openInNewTab(websiteAddress('/feedback/insights'))}>${i18nString(UIStrings.feedbackButton)}</rorezuvu-button>
        <p>${i18nString(UIStrings.feedbackTooltip)}</p>
      </div>`;
    // Without any set, `nothing` also clears what the previous trace left behind.
    render(views.length ? content : nothing, this.#shadow);
  }
}

customElements.define('rorezuvu-performance-sidebar-insights', InsightsTab);
