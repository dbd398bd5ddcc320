/*
 * Lists the performance issues that were collected from a trace's extension data, each as an item
 * that unfolds to its events. The tab receives a trace, derives the issues right away and
 * schedules a render, in which each issue is handed to an item element along with the selection
 * callback. An item renders itself whenever its data is set or its summary is clicked. Clicking an
 * event row calls the callback with that trace event. Without issues the tab shows an explanatory
 * text instead.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Event as TraceEvent} from '#models/trace/types/Events.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {scheduleRender} from '#ui/components/helpers/ScheduledRender.ts';
import '#ui/components/icon_button/Icon.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import {collectPerformanceIssues, type PerformanceIssue} from './performanceSignals.ts';
import styles from './performanceSignalsTab.css?inline';

const UIStrings = {
  emptyStateTitle: 'No performance signals',
  emptyStateDetail: 'The app has marked no problems in this trace.',
  learnMore: 'Learn more',
  navigateToItem: 'Navigate to item {PH1} in timeline',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/PerformanceSignalsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Looked up by an issue's severity, so a new severity needs an entry here.
 */
const ICONS = {error: 'issue-cross-filled', warning: 'issue-exclamation-filled', info: 'issue-text-filled'};

type SelectCallback = (event: TraceEvent) => void;

/** One issue, which opens to the entries that report it. */
export class PerformanceSignalItem extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * Unset until the first assignment. Rendering assumes that it is present, which holds because it
   * starts only from the setter and from a click on markup already rendered.
   */
  #data?: {issue: PerformanceIssue; onEventSelected?: SelectCallback};
  /**
   * Belongs to the element and not to the issue, so it survives an assignment of new data.
   */
  #isOpen = false;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  set data(data: {issue: PerformanceIssue; onEventSelected?: SelectCallback}) {
    this.#data = data;
    this.#render();
  }

  #render(): void {
    const {issue, onEventSelected} = this.#data!;
    // The browser would toggle the details element itself after this handler and so undo the state
    // just rendered. Preventing that leaves #isOpen as the one source of truth.
    const toggle = (event: Event): void => {
      event.preventDefault();
      this.#isOpen = !this.#isOpen;
      this.#render();
    };
    // One decimal in the user's locale: in English, 12 reads "12.0".
    const format = new Intl.NumberFormat(undefined, {minimumFractionDigits: 1, maximumFractionDigits: 1});
    // A function, so that a closed item builds no rows. The label counts from 1, the index from 0.
    const rows = () =>
      issue.events.map(
        ({event, timestampMs}, index) => html`<button
          class="event-item"
          aria-label=${i18nString(UIStrings.navigateToItem, {PH1: index + 1})}
          @click=${() => onEventSelected?.(event)}>
          <span class="event-name">${event.name}</span><span class="event-time">${format.format(timestampMs)} ms</span>
        </button>`,
      );
    render(
      html`<details class=${issue.severity} ?open=${this.#isOpen}>
        <summary @click=${toggle}>
          <rorezuvu-icon class="chevron" name="chevron-right"></rorezuvu-icon>
          <rorezuvu-icon class="severity" name=${ICONS[issue.severity]}></rorezuvu-icon>
          <span class="count">${issue.events.length}</span>
          <div class="issue-text">
            <div class="issue-name">${issue.name}</div>
            ${issue.description ? html`<div class="issue-description">${issue.description}</div>` : nothing}
            ${issue.learnMoreUrl ? XLink.create(issue.learnMoreUrl, i18nString(UIStrings.learnMore)) : nothing}
          </div>
        </summary>
        <div class="event-list">${this.#isOpen ? rows() : nothing}</div>
      </details>`,
      this.#shadow,
    );
  }
}

/** The problems that the app itself has marked in a trace. */
export class PerformanceSignalsTab extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #issues: PerformanceIssue[] = [];
  #onEventSelected?: SelectCallback;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    this.classList.add('signals-tab');
  }

  /**
   * Null clears the list. The issues are replaced at once and only the drawing is scheduled, so
   * hasIssues is right directly after the assignment.
   */
  set parsedTrace(trace: ParsedTrace | null) {
    this.#issues = trace
      ? collectPerformanceIssues(trace.ExtensionTraceData.extensionTrackData, trace.Meta.traceBounds.min)
      : [];
    void scheduleRender(this, this.#render);
  }

  /**
   * Just stores the callback. Items receive it with the next render, so set it before the trace
   * whose items should use it.
   */
  setSelectTimelineEventCallback(callback: SelectCallback): void {
    this.#onEventSelected = callback;
  }

  hasIssues(): boolean {
    return this.#issues.length > 0;
  }

  /**
   * An arrow function in a field, because it is passed to the scheduler as a bare function and
   * must keep its "this".
   */
  readonly #render = (): void => {
    const items = this.#issues.map(
      issue =>
        html`<rorezuvu-performance-sidebar-perf-issue-item .data=${{issue, onEventSelected: this.#onEventSelected}}></rorezuvu-performance-sidebar-perf-issue-item>`,
    );
    const emptyState = html`<div class="empty-state">
      <div class="issue-name">${i18nString(UIStrings.emptyStateTitle)}</div>
      <div class="issue-description">${i18nString(UIStrings.emptyStateDetail)}</div>
    </div>`;
    render(items.length ? items : emptyState, this.#shadow);
  };
}

customElements.define('rorezuvu-performance-sidebar-perf-issue-item', PerformanceSignalItem);
customElements.define('rorezuvu-performance-sidebar-perf-signals', PerformanceSignalsTab);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-performance-sidebar-perf-issue-item': PerformanceSignalItem;
    'rorezuvu-performance-sidebar-perf-signals': PerformanceSignalsTab;
  }
}
