/*
 * Builds and draws the content of one insight set: a grid of LCP, INP and CLS scores, an optional
 * notice, and the insight cards. The constructor does the lasting work: it reads the field
 * metrics, makes a card for each eligible model and renders. Later renders, caused by dismissing
 * the notice, place the same card elements again, so the cards are never rebuilt. Selection comes
 * from outside through `activeModel`, which compares models by identity. Clicks on a score leave
 * the element as an `EventReferenceClick`.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/buttons/Button.ts';
import {experiments} from '#core/root/Runtime.ts';
import {FieldDataManager} from '#models/field_data_manager/FieldDataManager.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {scoreClassificationForLargestContentfulPaint} from '#models/trace/handlers/PageLoadMetricsHandler.ts';
import {scoreClassificationForInteractionToNextPaint} from '#models/trace/handlers/UserInteractionsHandler.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import {getCLS, getINP, getLCP} from '#models/trace/insights/Common.ts';
import {type FieldMetrics, getFieldMetricsForInsightSet} from '#models/trace/insights/fieldMetrics.ts';
import type {TraceInsightSets} from '#models/trace/insights/InsightSets.ts';
import type {InsightModel, InsightName} from '#models/trace/insights/Types.ts';
import type {Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {MetaData} from '#models/trace/types/File.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {EventReferenceClick} from '#panels/timeline/components/EventRef.ts';
import {CLS_THRESHOLDS, determineCompareRating, NumberWithUnit, rateMetric} from '#panels/timeline/components/Utils.ts';
import {md} from '#panels/timeline/utils/Helpers.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import {CacheCard} from './CacheCard.ts';
import {CLSCulpritsCard} from './CLSCulpritsCard.ts';
import {DOMSizeCard} from './DOMSizeCard.ts';
import {DocumentLatencyCard} from './DocumentLatencyCard.ts';
import {DuplicatedJavaScriptCard} from './DuplicatedJavaScriptCard.ts';
import {FontDisplayCard} from './FontDisplayCard.ts';
import {ForcedReflowCard} from './ForcedReflowCard.ts';
import {ImageDeliveryCard} from './ImageDeliveryCard.ts';
import type {InsightCard, InsightCardData} from './InsightCard.ts';
import {InteractionToNextPaintCard} from './InteractionToNextPaintCard.ts';
import styles from './insightsTab.css?inline';
import {LCPDiscoveryCard} from './LCPDiscoveryCard.ts';
import {LCPPhasesCard} from './LCPPhasesCard.ts';
import {LegacyJavaScriptCard} from './LegacyJavaScriptCard.ts';
import {ModernHTTPCard} from './ModernHTTPCard.ts';
import {NetworkDependencyTreeCard} from './NetworkDependencyTreeCard.ts';
import {RenderBlockingCard} from './RenderBlockingCard.ts';
import {SlowCSSSelectorCard} from './SlowCSSSelectorCard.ts';
import {ThirdPartiesCard} from './ThirdPartiesCard.ts';
import {ViewportCard} from './ViewportCard.ts';

/**
 * The keys `good`, `ok` and `bad` are also looked up by rating in `#renderScore`, so they can't be
 * renamed on their own.
 */
const UIStrings = {
  local: 'Local',
  fieldScoreLabel: 'Field ({PH1})',
  urlOption: 'URL',
  originOption: 'Origin',
  metricScore: '{PH1}: {PH2}, {PH3}',
  metricScoreUnavailable: '{PH1}: not measured',
  good: 'good',
  ok: 'needs improvement',
  bad: 'poor',
  fieldMismatchTitle: 'Real users fare worse',
  dismissTitle: 'Dismiss',
  fieldMismatchNotice:
    'This trace is faster than what real users see, and may miss their problems. [Throttle the CPU and the network]({PH1}) to come closer.',
  passedInsights: 'Passed insights ({PH1})',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/insights/InsightSetView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * With `never` as the model type, classes that take different models all fit this one type. The
 * price is the `as never` cast where a card is constructed.
 */
type CardClass = new (data: InsightCardData<never>) => InsightCard;

/**
 * `satisfies` makes the compiler demand a card for each `InsightName`, while the wider declared
 * type lets the constructor look up any string and get `undefined` for a name without a card.
 */
const CARDS: Partial<Record<string, CardClass>> = {
  Cache: CacheCard,
  CLSCulprits: CLSCulpritsCard,
  DocumentLatency: DocumentLatencyCard,
  DOMSize: DOMSizeCard,
  DuplicatedJavaScript: DuplicatedJavaScriptCard,
  FontDisplay: FontDisplayCard,
  ForcedReflow: ForcedReflowCard,
  ImageDelivery: ImageDeliveryCard,
  InteractionToNextPaint: InteractionToNextPaintCard,
  LCPDiscovery: LCPDiscoveryCard,
  LCPPhases: LCPPhasesCard,
  LegacyJavaScript: LegacyJavaScriptCard,
  ModernHTTP: ModernHTTPCard,
  NetworkDependencyTree: NetworkDependencyTreeCard,
  RenderBlocking: RenderBlockingCard,
  SlowCSSSelector: SlowCSSSelectorCard,
  ThirdParties: ThirdPartiesCard,
  Viewport: ViewportCard,
} satisfies Record<InsightName, CardClass>;

/** A trace has the texts and source maps of its scripts only with experiments; without them these would always pass. */
const NEEDED_EXPERIMENTS: Partial<Record<string, string[]>> = {
  DuplicatedJavaScript: ['timeline-experimental-insights', 'timeline-compiled-sources'],
  LegacyJavaScript: ['timeline-compiled-sources'],
};

/**
 * Translates the names that `rateMetric` returns into those `#renderScore` uses for the CSS class
 * and the text, so 'needs-improvement' becomes 'ok'.
 */
const CLS_RATINGS = {good: 'good', 'needs-improvement': 'ok', poor: 'bad'} as const;

/**
 * The key order gives the order of the column headings, and `#renderRow` writes its scores in that
 * same order, so the two must change together. Each `format` returns a `text` for the tooltip and
 * may add an `element`, which the button prefers.
 */
const METRICS = {
  LCP: {
    format: (value: Micro) => NumberWithUnit.formatMicroSecondsAsSeconds(value),
    rate: scoreClassificationForLargestContentfulPaint,
  },
  INP: {
    format: (value: Micro) => NumberWithUnit.formatMicroSecondsAsMillisFixed(value),
    rate: scoreClassificationForInteractionToNextPaint,
  },
  CLS: {
    // Zero is shown as a bare '0', while other values get two decimals: 0.1234 becomes '0.12'.
    format: (value: number) => ({text: value ? value.toFixed(2) : '0', element: null}),
    // Field data often are exactly on a bound, where this must agree with the live metrics.
    rate: (value: number) => CLS_RATINGS[rateMetric(value, CLS_THRESHOLDS)],
  },
};

interface Score {
  /**
   * Microseconds for LCP and INP, a plain number for CLS.
   */
  value: number;
  /**
   * The event that a click on the score refers to. Without one, the click does nothing.
   */
  event?: TraceEvent | null;
}

export interface InsightSetData {
  insights: TraceInsightSets;
  /**
   * Must be a key of `insights`, as the constructor uses the set it finds without a check.
   */
  insightSetKey: string;
  parsedTrace: ParsedTrace;
  traceMetadata: MetaData | null;
}

/** The metrics and the cards of one insight set, for the element's whole life. */
export class InsightSetView extends HTMLElement {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});
  readonly #data: InsightSetData;
  /**
   * Read once, with the scope that is selected during construction. A later change of scope
   * doesn't reach an existing view. It is null when the metadata has no field data.
   */
  readonly #field: FieldMetrics | null;
  /**
   * In the order of the set's models. `#render` splits this list in two but keeps that order
   * within both parts.
   */
  readonly #cards: InsightCard[] = [];
  /**
   * Belongs to this view alone, so dismissing the notice in one set leaves it in the others, and
   * the views made for a new trace start with it undismissed.
   */
  #noticeIsDismissed = false;

  constructor(data: InsightSetData) {
    super();
    this.#data = data;
    const {insights, insightSetKey, parsedTrace, traceMetadata} = data;
    const set = insights.get(insightSetKey)!;
    this.#field = traceMetadata?.cruxFieldData
      ? getFieldMetricsForInsightSet(set, traceMetadata, FieldDataManager.instance().getSelectedScope())
      : null;
    for (const [name, model] of Object.entries(set.model)) {
      const Card = CARDS[name];
      // A model that is an error gets no card. One that didn't pass gets a card whatever the
      // experiments are, but a pass counts only when all the experiments it needs are on. For
      // example, a passing `LegacyJavaScript` is left out while 'timeline-compiled-sources' is
      // off. Names without an entry fall back to an empty list, for which `every` is true.
      if (
        Card &&
        !(model instanceof Error) &&
        (model.state !== 'pass' || (NEEDED_EXPERIMENTS[name] ?? []).every(needed => experiments.isEnabled(needed)))
      ) {
        const card = new Card({model: model as never, bounds: set.bounds, insightSetKey, parsedTrace});
        // Set before `#render` puts the card into the document, as a card may use it for its
        // content, as `LCPPhasesCard` does.
        card.fieldMetrics = this.#field;
        this.#cards.push(card);
      }
    }
    this.#render();
  }

  /**
   * Expects the very model object from this view's set, or null to deselect all cards. An equal
   * copy would match nothing.
   */
  set activeModel(model: InsightModel | null) {
    for (const card of this.#cards) {
      card.selected = card.model === model;
      if (card.selected) {
        // A passed card sits in a collapsed `details`, where its selection would be invisible.
        // `closest` stops at the shadow root, so it can't reach the `details` that `InsightsTab`
        // puts around this view, and for other cards it finds nothing.
        card.closest('details')?.setAttribute('open', '');
      }
    }
  }

  /**
   * A missing score still gives a button, with '-' as its text, the 'unclassified' class and a
   * "not measured" title, so the columns of the grid stay aligned.
   */
  #renderScore(name: keyof typeof METRICS, score?: Score | null): TemplateResult {
    const {format, rate} = METRICS[name];
    const shown = score && format(score.value);
    const rating = score ? rate(score.value) : 'unclassified';
    // Ruling out 'unclassified' here leaves only ratings that are keys of `UIStrings`.
    const title =
      shown && rating !== 'unclassified'
        ? i18nString(UIStrings.metricScore, {PH1: name, PH2: shown.text, PH3: i18nString(UIStrings[rating])})
        : i18nString(UIStrings.metricScoreUnavailable, {PH1: name});
    const select = () => score?.event && this.dispatchEvent(new EventReferenceClick(score.event));
    return html`<button class="metric metric-value-${rating}" title=${title} aria-label=${title} @click=${select}>${shown?.element ?? shown?.text ?? '-'}</button>`;
  }

  /**
   * Accepts both the local scores and the field metrics, since any of the three may be absent. The
   * label comes after the scores, matching the empty last heading.
   */
  #renderRow(label: string, {lcp, inp, cls}: Partial<Record<'lcp' | 'inp' | 'cls', Score | null>>): TemplateResult {
    return html`${this.#renderScore('LCP', lcp)}${this.#renderScore('INP', inp)}${this.#renderScore('CLS', cls)}
      <span class="row-label">${label}</span><span class="row-border"></span>`;
  }

  #renderNotice(): TemplateResult {
    const dismiss = (): void => {
      this.#noticeIsDismissed = true;
      this.#render();
    };
    return html`<div class="field-mismatch-notice" jslog=${VisualLogging.section('timeline.insights.field-mismatch')}>
      <h3>${i18nString(UIStrings.fieldMismatchTitle)}</h3>
      <rorezuvu-button @click=${dismiss}
        .data=${{variant: 'icon', iconName: 'cross', title: i18nString(UIStrings.dismissTitle), jslogContext: 'timeline.insights.dismiss-field-mismatch'}}></rorezuvu-button>
      ${md(i18nString(UIStrings.fieldMismatchNotice, {PH1: documentationAddress('performance/field-data')}))}
    </div>`;
  }

  #render(): void {
    const {insights, insightSetKey: key} = this.#data;
    const field = this.#field;
    // Renamed to `event` so that the CLS result has the shape of a `Score` and its button leads to
    // the worst cluster.
    const {value, worstClusterEvent: event} = getCLS(insights, key);
    const local = {lcp: getLCP(insights, key), inp: getINP(insights, key), cls: {value, event}};
    // The local value goes first, so 'better' means that the trace beats the field. Values are
    // converted because the comparison takes milliseconds: 1,800,000 becomes 1800. If either side
    // is missing, there is nothing to compare and no notice.
    const isBetter = (name: 'LCP' | 'INP', here?: Score | null, there?: Score) =>
      here && there && determineCompareRating(name, microToMilli(here.value), microToMilli(there.value)) === 'better';
    // One of the two metrics is enough. CLS plays no part in this.
    const showsNotice =
      !this.#noticeIsDismissed && (isBetter('LCP', local.lcp, field?.lcp) || isBetter('INP', local.inp, field?.inp));
    // A single LCP or INP value at page scope makes the label say URL. It says Origin when neither
    // has that scope.
    const scope =
      field?.lcp?.pageScope === 'url' || field?.inp?.pageScope === 'url'
        ? i18nString(UIStrings.urlOption)
        : i18nString(UIStrings.originOption);
    // These go into the collapsed `details` at the end, which is left out when the list is empty.
    // All other cards stand openly above it.
    const passed = this.#cards.filter(card => card.model.state === 'pass');
    render(
      html`<div class="metrics ${field ? 'metrics--field' : ''}">
          ${Object.keys(METRICS).map(name => html`<span>${name}</span>`)}<span class="row-label"></span>
          ${this.#renderRow(i18nString(UIStrings.local), local)}
          ${field ? this.#renderRow(i18nString(UIStrings.fieldScoreLabel, {PH1: scope}), field) : nothing}
        </div>
        ${showsNotice ? this.#renderNotice() : nothing}
        ${this.#cards.filter(card => !passed.includes(card))}
        ${passed.length ? html`<details class="passed-insights"><summary>${i18nString(UIStrings.passedInsights, {PH1: passed.length})}</summary>${passed}</details>` : nothing}`,
      this.#shadow,
    );
  }
}

// Must run before `InsightsTab` makes a view, because `new` throws for an element class that isn't
// registered.
customElements.define('rorezuvu-performance-sidebar-single-navigation', InsightSetView);
