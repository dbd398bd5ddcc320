/*
 * Shows the page's interactions and layout shifts as two scrolling lists in tabs, and can bring
 * given entries into view. A new status replaces the entries of both lists; a hidden list just
 * stores them and draws when it is shown. A list draws the range from #first up to #end, which
 * #render works out from whether the list is following its end. Revealing moves that range first,
 * then switches tabs, scrolls, focuses and highlights.
 */
import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/icon_button/Icon.ts';
import {Console} from '#core/common/events/Console.ts';
import {
  type LiveInteraction,
  type LiveLayoutShift,
  LiveMetrics,
  type LiveStatus,
} from '#models/live_metrics/LiveMetrics.ts';
import type {INPPhaseTimes} from '#models/live_metrics/web_vitals_injected/spec.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {CLS_THRESHOLDS, INP_THRESHOLDS, renderMetricValue} from '#panels/timeline/components/Utils.ts';
import {runCSSAnimationOnce} from '#ui/legacy/dom/Animation.ts';
import {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {VBox, WidgetElement} from '#ui/legacy/widget/Widget.ts';
import {html, nothing, render, repeat, type TemplateResult} from '#ui/lit/lit.ts';
import metricValueStyles from '../metricValue.css?inline';
import styles from './liveMetrics.css?inline';
import {wholeMillis} from './MetricCard.ts';
import {isRemoved, nodeLink} from './nodeLink.ts';

const UIStrings = {
  interactions: 'Interactions',
  layoutShifts: 'Layout shifts',
  clearCurrentLog: 'Clear the current log',
  inpInteraction: 'The INP interaction is at the 98th percentile of interaction delays.',
  interactionExcluded:
    'INP is calculated using the 98th percentile of interaction delays, so some interaction delays may be larger than the INP value.',
  phase: 'Phase',
  duration: 'Local duration (ms)',
  logToConsole: 'Log additional interaction data to the console',
  inputDelay: 'Input delay',
  processingDuration: 'Processing duration',
  presentationDelay: 'Presentation delay',
  layoutShiftScore: 'Layout shift score:',
  showEarlier: '{n, plural, =1 {Show # earlier entry} other {Show # earlier entries}}',
  showLater: '{n, plural, =1 {Show # later entry} other {Show # later entries}}',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/live_metrics/LiveMetricsLogs', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The three names are keys of both UIStrings and phases, so a name has to exist in each. Their
 * order is that of the table rows.
 */
export function interactionPhases(phases: INPPhaseTimes): Array<[string, Milli]> {
  return (['inputDelay', 'processingDuration', 'presentationDelay'] as const).map(name => [
    i18nString(UIStrings[name]),
    phases[name],
  ]);
}

/** This many of the latest entries are drawn, and that many more each time the user asks for earlier ones. */
const SHOWN_ENTRIES = 50;
/** This many entries are drawn while the user has scrolled away from the end. */
const MAX_ENTRIES = 200;

/**
 * A list that follows its new entries until the user scrolls away from its end. A page may shift its layout all day, so
 * only some entries are drawn, and only while the list is visible.
 */
class Log<Entry> extends VBox {
  readonly #idOf: (entry: Entry) => string;
  readonly #list: HTMLElement;
  #entries: readonly Entry[] = [];
  #renderEntry: (entry: Entry) => unknown = () => nothing;
  /** The drawn entries: from this one on … */
  #first = 0;
  /** … and before that one. */
  #end = 0;
  /**
   * True at first, so the first draw shows the latest entries. While it is false, #render leaves
   * #first where it is.
   */
  #isAtEnd = true;

  constructor(idOf: (entry: Entry) => string) {
    super(true);
    this.#idOf = idOf;
    this.registerRequiredCSS(metricValueStyles, styles);
    this.#list = this.contentElement.createChild('ol', 'log');
  }

  setEntries(entries: readonly Entry[], renderEntry: (entry: Entry) => unknown): void {
    // Visibility and scroll position are read before the redraw, as they have to describe the old
    // content. A hidden list measures 0 throughout, which would pass for being at the end, so it
    // keeps its earlier state.
    const isVisible = this.#list.checkVisibility();
    if (entries.length < this.#entries.length) {
      this.#isAtEnd = true;
    } else if (isVisible) {
      const {scrollHeight, clientHeight, scrollTop} = this.#list;
      // The bottom of the scroll area is the end of the log only if the last old entry is drawn.
      // scrollTop can be fractional while the heights are rounded, hence the tolerance: 1000 - 300
      // - 699.5 leaves 0.5 and counts as the end.
      this.#isAtEnd = this.#end === this.#entries.length && scrollHeight - clientHeight - scrollTop <= 1;
    }
    this.#entries = entries;
    this.#renderEntry = renderEntry;
    if (isVisible) {
      this.#render();
    }
  }

  override wasShown(): void {
    super.wasShown();
    this.#render();
  }

  #render(): void {
    const {length} = this.#entries;
    // At the end, 1000 entries give the range 950 to 1000. Away from it #first stays and #end may
    // grow to #first + 200: from 950, 1100 entries give 1100 and 1300 give 1150. An #end already
    // further on is kept, so 750 to 1000 stays as it is.
    if (this.#isAtEnd) {
      this.#first = Math.max(0, length - SHOWN_ENTRIES);
      this.#end = length;
    } else {
      // What the user reads after scrolling up stays.
      this.#end = Math.min(length, Math.max(this.#end, this.#first + MAX_ENTRIES));
    }
    const showEarlier = (): void => {
      // Following has to stop first, or #render would move the range back to the latest 50.
      this.#isAtEnd = false;
      this.#first = Math.max(0, this.#first - SHOWN_ENTRIES);
      this.#render();
    };
    const showLatest = (): void => {
      this.#isAtEnd = true;
      this.#render();
    };
    // n is both the number in the label and the condition: with no entries on that side there is
    // no row.
    const button = (text: string, n: number, onClick: () => void) =>
      n
        ? html`<li class="log-row"><button class="link" @click=${onClick}>${i18nString(text, {n})}</button></li>`
        : nothing;
    const shown = this.#entries.slice(this.#first, this.#end);
    // Keyed by id, so entries that stay in the range keep their elements when it moves, and with
    // them an opened details.
    render(
      html`${button(UIStrings.showEarlier, this.#first, showEarlier)}${repeat(shown, this.#idOf, this.#renderEntry)}${button(UIStrings.showLater, length - this.#end, showLatest)}`,
      this.#list,
    );
    if (this.#isAtEnd) {
      this.#list.scrollTop = this.#list.scrollHeight;
    }
  }

  /** Draws the entries if they are not among the shown ones. */
  entriesFor(ids: readonly string[]): HTMLElement[] {
    // The first entry with one of the ids decides the range. Others may lie beyond #end and are
    // then missing from the result.
    const index = this.#entries.findIndex(entry => ids.includes(this.#idOf(entry)));
    if (index !== -1) {
      this.#isAtEnd = false;
      if (index < this.#first || index >= this.#end) {
        // The range starts at the entry, or earlier if fewer than 50 would follow: of 1000
        // entries, index 5 gives 5 to 205 and index 999 gives 950 to 1000. #end is set back
        // because #render keeps the larger end and would otherwise draw from 5 up to the old one.
        this.#first = Math.max(0, Math.min(index, this.#entries.length - SHOWN_ENTRIES));
        this.#end = this.#first;
      }
      // Draws even while the list is hidden, because revealEntries needs the elements before it
      // selects the tab.
      this.#render();
    }
    return [...this.#list.querySelectorAll('li')].filter(entry => ids.includes(entry.id));
  }
}

/**
 * The chip marks the interaction whose id the INP carries, the icon those that took longer: with
 * an INP of 200, a duration of 240 gets it and 200 does not. tabindex -1 lets revealEntries focus
 * the row.
 */
function renderInteraction(interaction: LiveInteraction, inp: LiveStatus['inp']): TemplateResult {
  const {interactionId, interactionType, duration, nodeRef, phases, longAnimationFrameTimings} = interaction;
  const logScripts = async (): Promise<void> => {
    if (await LiveMetrics.instance().logInteractionScripts(interaction)) {
      Console.instance().show();
    }
  };
  return html`<li id=${interactionId} tabindex="-1"><details>
    <summary class="log-row">
      <b>${interactionType}</b>
      ${inp?.interactionId === interactionId ? html`<span class="chip" title=${i18nString(UIStrings.inpInteraction)}>INP</span>` : nothing}
      <span class="log-nodes">${nodeRef && nodeLink(nodeRef)}</span>
      ${inp && inp.value < duration ? html`<rorezuvu-icon name="info" title=${i18nString(UIStrings.interactionExcluded)}></rorezuvu-icon>` : nothing}
      ${renderMetricValue('timeline.landing.interaction-event-timing', duration, INP_THRESHOLDS, wholeMillis, {dim: true})}
    </summary>
    <table class="phase-table">
      <tr>
        <th>${i18nString(UIStrings.phase)}</th>
        <th>${longAnimationFrameTimings.length ? html`<button class="link" title=${i18nString(UIStrings.logToConsole)} @click=${logScripts}>${i18nString(UIStrings.duration)}</button>` : i18nString(UIStrings.duration)}</th>
      </tr>
      ${interactionPhases(phases).map(([label, time]) => html`<tr><td>${label}</td><td>${Math.round(time)}</td></tr>`)}
    </table>
  </details></li>`;
}

function renderShift({uniqueLayoutShiftId, score, affectedNodeRefs}: LiveLayoutShift): TemplateResult {
  return html`<li id=${uniqueLayoutShiftId} class="log-row" tabindex="-1">
    <span>${i18nString(UIStrings.layoutShiftScore)} ${renderMetricValue('timeline.landing.layout-shift-event-score', score, CLS_THRESHOLDS, value => value.toFixed(4), {dim: true})}</span>
    <div class="log-nodes">${affectedNodeRefs.map(ref => html`<div ?hidden=${isRemoved(ref)}>${nodeLink(ref)}</div>`)}</div>
  </li>`;
}

/** Every interaction and every layout shift of the page, in two tabs. */
export class LiveMetricsLogs extends WidgetElement<VBox> {
  readonly #tabs = new TabbedPane();
  readonly #logs = {
    interactions: new Log<LiveInteraction>(({interactionId}) => interactionId),
    'layout-shifts': new Log<LiveLayoutShift>(({uniqueLayoutShiftId}) => uniqueLayoutShiftId),
  };

  override createWidget(): VBox {
    for (const [id, title] of [
      ['interactions', i18nString(UIStrings.interactions)],
      ['layout-shifts', i18nString(UIStrings.layoutShifts)],
    ] as const) {
      this.#tabs.appendTab(
        id,
        title,
        this.#logs[id],
        undefined,
        false,
        false,
        false,
        undefined,
        `timeline.landing.${id}-log`,
      );
    }
    const clear = new ToolbarButton(
      i18nString(UIStrings.clearCurrentLog),
      'clear',
      undefined,
      'timeline.landing.clear-log',
    );
    // The selected tab is looked up at the click, so one button serves both logs.
    clear.addEventListener('Click', () =>
      this.#tabs.selectedTabId === 'interactions'
        ? LiveMetrics.instance().clearInteractions()
        : LiveMetrics.instance().clearLayoutShifts(),
    );
    this.#tabs.rightToolbar().appendToolbarItem(clear);
    const widget = new VBox(this);
    this.#tabs.show(widget.contentElement);
    return widget;
  }

  set status({interactions, layoutShifts, inp}: LiveStatus) {
    // The callback holds this status's inp, so a redraw can move the chip even where the
    // interactions are unchanged.
    this.#logs.interactions.setEntries([...interactions.values()], interaction => renderInteraction(interaction, inp));
    this.#logs['layout-shifts'].setEntries(layoutShifts, renderShift);
  }

  /** Does nothing when the entries have been cleared. */
  revealEntries(tab: 'interactions' | 'layout-shifts', ids: readonly string[]): void {
    // Comes before the tab is selected, so the user's tab stays when no entry is found.
    const entries = this.#logs[tab].entriesFor(ids);
    if (entries.length && this.#tabs.selectTab(tab)) {
      entries[0].scrollIntoView({block: tab === 'interactions' ? 'center' : 'start'});
      entries[0].focus();
      for (const entry of entries) {
        runCSSAnimationOnce(entry, 'highlight');
      }
    }
  }
}

// The constructor throws until the element is defined, so this has to run before a view creates
// its logs.
customElements.define('rorezuvu-live-metrics-logs', LiveMetricsLogs);
