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
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import metricValueStyles from '../metricValue.css?inline';
import styles from './liveMetrics.css?inline';
import {wholeMillis} from './MetricCard.ts';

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
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/live_metrics/LiveMetricsLogs', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export function interactionPhases(phases: INPPhaseTimes): Array<[string, Milli]> {
  return (['inputDelay', 'processingDuration', 'presentationDelay'] as const).map(name => [
    i18nString(UIStrings[name]),
    phases[name],
  ]);
}

/** A list that follows its new entries until the user scrolls away from its end. */
class Log extends VBox {
  readonly #list: HTMLElement;
  #count = 0;
  #isScrolling = false;

  constructor() {
    super(true);
    this.registerRequiredCSS(metricValueStyles, styles);
    this.#list = this.contentElement.createChild('ol', 'log');
    this.#list.addEventListener('scrollend', () => (this.#isScrolling = false));
  }

  setEntries(entries: TemplateResult[]): void {
    const list = this.#list;
    const gap = () => list.scrollHeight - list.clientHeight - list.scrollTop;
    const follows = entries.length > this.#count && list.checkVisibility() && (this.#isScrolling || gap() <= 1);
    this.#count = entries.length;
    render(entries, list);
    if (follows && gap() > 1) {
      this.#isScrolling = true;
      list.scrollTo({top: list.scrollHeight, behavior: 'smooth'});
    }
  }

  entriesFor(ids: readonly string[]): HTMLElement[] {
    return [...this.#list.querySelectorAll('li')].filter(entry => ids.includes(entry.id));
  }
}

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
      <span class="log-nodes">${nodeRef?.link}</span>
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
    <div class="log-nodes">${affectedNodeRefs.map(({link}) => html`<div>${link}</div>`)}</div>
  </li>`;
}

/** Every interaction and every layout shift of the page, in two tabs. */
export class LiveMetricsLogs extends WidgetElement<VBox> {
  readonly #tabs = new TabbedPane();
  readonly #logs = {interactions: new Log(), 'layout-shifts': new Log()};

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
    this.#logs.interactions.setEntries(
      [...interactions.values()].map(interaction => renderInteraction(interaction, inp)),
    );
    this.#logs['layout-shifts'].setEntries(layoutShifts.map(renderShift));
  }

  /** Does nothing when the entries have been cleared. */
  revealEntries(tab: 'interactions' | 'layout-shifts', ids: readonly string[]): void {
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

customElements.define('rorezuvu-live-metrics-logs', LiveMetricsLogs);
