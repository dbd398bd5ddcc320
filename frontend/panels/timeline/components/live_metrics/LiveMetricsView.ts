/*
 * Builds the landing page of the panel: three metric cards, the logs and the next steps, or for a
 * Node process a short page with a record card. Events from the live metrics, the field data and
 * device mode schedule a redraw, in which template reads the current status, passes it to the logs
 * and builds the cards from it. A card pairs the local value with the field value of the same
 * metric. Links in the CLS and INP cards lead into the logs through revealEntries.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DeviceModeModel} from '#models/emulation/DeviceModeModel.ts';
import {type FieldMetricName, p75Of} from '#models/field_data_manager/FieldData.ts';
import {FieldDataManager} from '#models/field_data_manager/FieldDataManager.ts';
import {LiveMetrics, type LiveStatus} from '#models/live_metrics/LiveMetrics.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {html, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {LiveElement} from './LiveElement.ts';
import {interactionPhases, LiveMetricsLogs} from './LiveMetricsLogs.ts';
import type {MetricCardData} from './MetricCard.ts';
import {nextSteps, recordCard} from './NextSteps.ts';
import {isRemoved, nodeLink} from './nodeLink.ts';
import './MetricCard.ts';

const UIStrings = {
  localAndFieldMetrics: 'Local and field metrics',
  localMetrics: 'Local metrics',
  timeToFirstByte: 'Time to first byte',
  resourceLoadDelay: 'Resource load delay',
  resourceLoadDuration: 'Resource load duration',
  elementRenderDelay: 'Element render delay',
  lcpElement: 'LCP element',
  worstCluster: 'Worst cluster',
  numShifts: '{shiftCount, plural, =1 {{shiftCount} shift} other {{shiftCount} shifts}}',
  showClsCluster: 'Go to worst layout shift cluster.',
  inpInteractionLink: 'INP interaction',
  showInpInteraction: 'Go to the INP interaction.',
  localFieldLearnMoreLink: 'Learn more about local and field data',
  localFieldLearnMoreTooltip:
    'Local metrics are captured from the current page using your network connection and device. Field data is measured by real users using many different network connections and devices.',
  eventLogs: 'Interaction and layout shift logs section',
  nodePerformanceTimeline: 'Node performance',
  nodeClickToRecord: 'Record a performance timeline of the connected Node process.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/live_metrics/LiveMetricsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Falsy content gives no row at all, while isHidden keeps the row in the document unseen. The slot
 * name places the row inside the metric card, which has a slot of that name.
 */
function extraInfo(label: string, content: unknown, isHidden: unknown = false): unknown {
  return content
    ? html`<div slot="extra-info" class="extra-info" ?hidden=${isHidden}><b>${label}</b><span>${content}</span></div>`
    : nothing;
}

function linkButton(text: string, title: string, jslogContext: string, onClick: () => void): TemplateResult {
  return html`<button class="link" title=${title} jslog=${VisualLogging.action(jslogContext).track({click: true})} @click=${onClick}>${text}</button>`;
}

/** What the Performance panel shows while it has no trace: the page's metrics as it is used, and ways to go on. */
export class LiveMetricsView extends LiveElement {
  readonly #isNode: boolean;
  /**
   * One element for the life of the view: renders insert the same one, so the scroll position and
   * the selected tab outlast a redraw.
   */
  readonly #logs = new LiveMetricsLogs();
  readonly #learnMore = Object.assign(
    XLink.create(
      documentationAddress('performance/local-and-field-data'),
      i18nString(UIStrings.localFieldLearnMoreLink),
    ),
    {title: i18nString(UIStrings.localFieldLearnMoreTooltip)},
  );

  constructor(isNode: boolean) {
    super();
    this.#isNode = isNode;
  }

  protected override subscribe(): void {
    // The Node page shows none of this data, so it is drawn on connection without following a
    // source.
    if (!this.#isNode) {
      this.follow(LiveMetrics.instance(), 'status');
      this.follow(FieldDataManager.instance(), 'field-data-changed');
      const deviceMode = DeviceModeModel.tryInstance();
      if (deviceMode) {
        this.follow(deviceMode, 'Updated');
      }
      // Started after the listeners are in place, so that a change it brings about is not missed.
      // Nothing here waits for it.
      void FieldDataManager.instance().refresh();
    }
  }

  #card(data: MetricCardData, fieldName: FieldMetricName, extra: unknown): TemplateResult {
    const field = FieldDataManager.instance().getSelectedFieldMetricData(fieldName);
    // On the first render the container is not there yet and this is null; the card then uses its
    // own sides. Later renders find it.
    const tooltipContainer = this.shadow.querySelector<HTMLElement>('.metric-cards');
    // data gets a new object with each render, so the card's setter runs and schedules the card's
    // own redraw.
    return html`<rorezuvu-metric-card id=${data.metric.toLowerCase()}
      .data=${{...data, fieldValue: p75Of(field), histogram: field?.histogram, tooltipContainer}}>${extra}</rorezuvu-metric-card>`;
  }

  #lcpCard({lcp}: LiveStatus): TemplateResult {
    const field = (
      phase: 'time_to_first_byte' | 'resource_load_delay' | 'resource_load_duration' | 'element_render_delay',
    ) => p75Of(FieldDataManager.instance().getSelectedFieldMetricData(`largest_contentful_paint_image_${phase}`));
    // Without an LCP this is undefined, and the card leaves out its table. The local
    // resourceLoadTime is paired with the field's resource_load_duration.
    const phases: MetricCardData['phases'] = lcp && [
      [i18nString(UIStrings.timeToFirstByte), lcp.phases.timeToFirstByte, field('time_to_first_byte')],
      [i18nString(UIStrings.resourceLoadDelay), lcp.phases.resourceLoadDelay, field('resource_load_delay')],
      [i18nString(UIStrings.resourceLoadDuration), lcp.phases.resourceLoadTime, field('resource_load_duration')],
      [i18nString(UIStrings.elementRenderDelay), lcp.phases.elementRenderDelay, field('element_render_delay')],
    ];
    return this.#card(
      {metric: 'LCP', localValue: lcp?.value, warnings: lcp?.warnings, phases},
      'largest_contentful_paint',
      lcp?.nodeRef && extraInfo(i18nString(UIStrings.lcpElement), nodeLink(lcp.nodeRef), isRemoved(lcp.nodeRef)),
    );
  }

  #clsCard({cls, layoutShifts}: LiveStatus): TemplateResult {
    // A Set made from undefined is empty, so without a CLS there are no ids and no link. Repeated
    // ids count once: a, a, b reads as 2 shifts.
    const ids = [...new Set(cls?.clusterShiftIds)];
    // At least one shift of the cluster has to be in the log still, or the link would lead
    // nowhere. The number shown is that of the cluster, even if the log holds fewer of its shifts.
    const link =
      layoutShifts.some(shift => ids.includes(shift.uniqueLayoutShiftId)) &&
      linkButton(
        i18nString(UIStrings.numShifts, {shiftCount: ids.length}),
        i18nString(UIStrings.showClsCluster),
        'timeline.landing.show-cls-cluster',
        () => this.#logs.revealEntries('layout-shifts', ids),
      );
    return this.#card(
      {metric: 'CLS', localValue: cls?.value},
      'cumulative_layout_shift',
      extraInfo(i18nString(UIStrings.worstCluster), link),
    );
  }

  #inpCard({inp, interactions}: LiveStatus): TemplateResult {
    // Undefined once the interaction has left the log. The card then drops the link but keeps its
    // value and phases, which come from inp itself.
    const interaction = inp && interactions.get(inp.interactionId);
    const link =
      interaction &&
      linkButton(
        interaction.interactionType,
        i18nString(UIStrings.showInpInteraction),
        'timeline.landing.show-inp-interaction',
        () => this.#logs.revealEntries('interactions', [interaction.interactionId]),
      );
    return this.#card(
      {metric: 'INP', localValue: inp?.value, phases: inp && interactionPhases(inp.phases)},
      'interaction_to_next_paint',
      extraInfo(i18nString(UIStrings.inpInteractionLink), link),
    );
  }

  protected template(): unknown {
    if (this.#isNode) {
      return html`<div class="node-view">
        <h2>${i18nString(UIStrings.nodePerformanceTimeline)}</h2>
        <p>${i18nString(UIStrings.nodeClickToRecord)}</p>
        ${recordCard('record', 'timeline.toggle-recording')}
      </div>`;
    }
    const status = LiveMetrics.instance().status();
    // Set during the render, so that logs and cards show the same status. The first time, the logs
    // are not in the document yet and just store their entries.
    this.#logs.status = status;
    return html`<div class="live-metrics-view">
      <main class="live-metrics">
        <h2>${FieldDataManager.instance().isEnabled() ? i18nString(UIStrings.localAndFieldMetrics) : i18nString(UIStrings.localMetrics)}</h2>
        <div class="metric-cards">${this.#lcpCard(status)}${this.#clsCard(status)}${this.#inpCard(status)}</div>
        <div>${this.#learnMore}</div>
        <section class="logs-section" aria-label=${i18nString(UIStrings.eventLogs)}>${this.#logs}</section>
      </main>
      ${nextSteps(this.update)}
    </div>`;
  }
}

customElements.define('rorezuvu-live-metrics-view', LiveMetricsView);
