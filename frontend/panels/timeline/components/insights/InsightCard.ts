/*
 * Provides the base of the insight cards: a header with title and savings, and a body that exists
 * only while the card is open. A click or key press on the header just dispatches an event; the
 * host answers by setting `selected`, which resets the tables' selection, sends the card's
 * overlays and schedules a render. Subclasses supply the content, and where they have them the
 * overlays and savings. The card's data is set once in the constructor, so overlays can be
 * computed once and kept.
 */
import * as i18n from '#core/i18n/i18n.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {FieldMetrics} from '#models/trace/insights/fieldMetrics.ts';
import type {InsightModel} from '#models/trace/insights/Types.ts';
import type {Milli, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {ActiveInsight} from '#panels/timeline/forward/ActiveInsight.ts';
import type {TimelineOverlay, TimelineOverlaySetOptions} from '#panels/timeline/overlays/OverlayRecords.ts';
import {md} from '#panels/timeline/utils/Helpers.ts';
import {scheduleRender} from '#ui/components/helpers/ScheduledRender.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import {section} from './cardParts.ts';
import type {TableRow, TableState} from './InsightTable.ts';
import {InsightActivated, InsightDeactivated, InsightProvideOverlays} from './SidebarInsight.ts';
import './InsightTable.ts';
import styles from './insightCard.css?inline';

const UIStrings = {
  viewDetails: 'View details of the insight {PH1}',
  estimatedSavings: 'Saves about {PH1}',
  estimatedSavingsTimingAndBytes: 'Saves about {PH1} and {PH2}',
  askAI: 'Ask AI',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/insights/InsightCard', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const ASK_AI_ACTION = 'morvish.performance-insight-context';

export interface InsightCardData<Model extends InsightModel> {
  model: Model;
  /** The time range of the insight set. */
  bounds: TraceWindowMicro;
  insightSetKey: string;
  parsedTrace: ParsedTrace;
}

/** One insight, for the card's whole life. It asks to be opened and closed; its host decides, and sets `selected`. */
export abstract class InsightCard<Model extends InsightModel = InsightModel> extends HTMLElement {
  static readonly litTagName: string = '';
  abstract readonly internalName: string;
  readonly hasAskAISupport: boolean = false;
  readonly data: InsightCardData<Model>;
  /** All tables of a card share one selected row. */
  readonly sharedTableState: TableState = {selectedRowEl: null, selectionIsSticky: false};
  fieldMetrics: FieldMetrics | null = null;
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});
  #selected = false;
  #overlays?: TimelineOverlay[];
  #justOpened = false;

  /**
   * The data is required, so a card has to be created with `new` and can't come from markup alone.
   */
  constructor(data: InsightCardData<Model>) {
    super();
    this.data = data;
  }

  protected abstract renderContent(): unknown;

  /**
   * Called through getInitialOverlays, which keeps the result. It should therefore depend on the
   * card's data only.
   */
  protected createOverlays(): TimelineOverlay[] {
    return [];
  }

  getEstimatedSavingsTime(): Milli | undefined {
    return undefined;
  }

  getEstimatedSavingsBytes(): number | undefined {
    return undefined;
  }

  connectedCallback(): void {
    // Done here and not in the constructor, because a subclass's internalName is assigned only
    // after the base constructor has returned.
    this.setAttribute('jslog', `${VisualLogging.section(`timeline.insights.${this.internalName}`)}`);
    this.dataset.insightName = this.internalName;
    this.scheduleRender();
  }

  get model(): Model {
    return this.data.model;
  }

  get selected(): boolean {
    return this.#selected;
  }

  set selected(selected: boolean) {
    // Setting the same value again is ignored, so the overlays aren't sent twice and the card
    // doesn't scroll again.
    if (selected !== this.#selected) {
      // Has to be set before toggleTemporaryOverlays, which checks it: opening sends the initial
      // overlays, closing sends nothing.
      this.#selected = selected;
      this.#justOpened = selected;
      // Changes the shared object in place, so that tables holding it see the reset.
      Object.assign(this.sharedTableState, {selectedRowEl: null, selectionIsSticky: false});
      this.toggleTemporaryOverlays(null, {updateTraceWindow: true});
      this.scheduleRender();
    }
  }

  scheduleRender(): void {
    void scheduleRender(this, this.#render);
  }

  /**
   * Returns the same array each time, so callers must not modify it. An empty result is kept too.
   */
  getInitialOverlays(): TimelineOverlay[] {
    this.#overlays ??= this.createOverlays();
    return this.#overlays;
  }

  /** Null brings back all overlays of the card. A closed card shows none. */
  toggleTemporaryOverlays(overlays: TimelineOverlay[] | null, options: TimelineOverlaySetOptions): void {
    if (this.#selected) {
      this.dispatchEvent(new InsightProvideOverlays(overlays ?? this.getInitialOverlays(), options));
    }
  }

  /** A block with a table, or with the message when there is one and no rows. */
  protected table(headers: string[], rows: TableRow[], emptyMessage?: string): TemplateResult {
    return section(
      rows.length || !emptyMessage
        ? html`<rorezuvu-performance-table .data=${{insight: this, headers, rows}}></rorezuvu-performance-table>`
        : emptyMessage,
    );
  }

  /**
   * Leaves #selected alone, since the host decides. Closing also clears the active insight that
   * #askAI may have put into the context.
   */
  readonly #toggle = (): void => {
    if (this.#selected) {
      this.dispatchEvent(new InsightDeactivated());
      Context.instance().setFlavor(ActiveInsight, null);
    } else {
      this.dispatchEvent(new InsightActivated(this.model, this.data.insightSetKey));
    }
  };

  /**
   * A header element with a button role gets no click from the keyboard, so Enter and Space are
   * handled here. Preventing the default keeps Space from scrolling the page.
   */
  readonly #onKeyDown = (event: KeyboardEvent): void => {
    if (event.key === 'Enter' || event.key === ' ') {
      event.preventDefault();
      event.stopPropagation();
      this.#toggle();
    }
  };

  readonly #askAI = (): void => {
    const actions = ActionRegistry.instance();
    if (actions.hasAction(ASK_AI_ACTION)) {
      // Set before the action runs, so that the action can find the insight in the context.
      // Without a registered action the context stays untouched.
      Context.instance().setFlavor(ActiveInsight, new ActiveInsight(this.model, this.data.parsedTrace));
      void actions.getAction(ASK_AI_ACTION).execute();
    }
  };

  #savingsText(): string | undefined {
    const time = this.getEstimatedSavingsTime();
    const bytes = this.getEstimatedSavingsBytes();
    // A saving that is undefined or 0 is not a string and is filtered out, which moves bytes into
    // PH1 when there is no time. A time of 0 with 5000 bytes thus gives the short text with the
    // bytes alone. With neither, the result is undefined and the header has no savings slot.
    const [PH1, PH2] = [time && millisToString(time), bytes && bytesToString(bytes)].filter(
      text => typeof text === 'string',
    );
    return PH2
      ? i18nString(UIStrings.estimatedSavingsTimingAndBytes, {PH1, PH2})
      : PH1 && i18nString(UIStrings.estimatedSavings, {PH1});
  }

  /**
   * Called for an open card only, so a closed one never runs its renderContent. The Ask AI button
   * needs the card's support and both switches of the host configuration.
   */
  #renderBody(): TemplateResult {
    const agent = hostConfig.rorEzuvuAiAssistancePerformanceAgent;
    const askAI = html`<div class="ask-ai-btn-wrap">
      <rorezuvu-button class="ask-ai" data-insights-ask-ai @click=${this.#askAI}
        .data=${{variant: 'outlined', iconName: 'smart-assistant', jslogContext: `timeline.insight-ask-ai.${this.internalName}`}}
        >${i18nString(UIStrings.askAI)}</rorezuvu-button>
    </div>`;
    return html`<div class="insight-body">
      <div class="insight-description">${md(this.model.description)}</div>
      <div class="insight-content">${this.renderContent()}</div>
      ${this.hasAskAISupport && agent?.enabled && agent.insightsEnabled ? askAI : nothing}
    </div>`;
  }

  /**
   * Kept as an arrow function so that `this` is the card whoever calls it. Savings are computed
   * for closed cards as well, because the header shows them.
   */
  readonly #render = (): void => {
    const selected = this.#selected;
    const savings = this.#savingsText();
    render(
      html`<div class="insight ${selected ? '' : 'closed'}">
        <header role="button" tabindex="0" aria-expanded=${selected}
          aria-label=${i18nString(UIStrings.viewDetails, {PH1: this.model.title})}
          jslog=${VisualLogging.action(`timeline.toggle-insight.${this.internalName}`).track({click: true})}
          @click=${this.#toggle} @keydown=${this.#onKeyDown}>
          <rorezuvu-icon class="insight-hover-icon ${selected ? 'active' : ''}" name="chevron-down" inert></rorezuvu-icon>
          <h3 class="insight-title">${this.model.title}</h3>
          ${savings ? html`<slot name="insight-savings" class="insight-savings">${savings}</slot>` : nothing}
        </header>
        ${selected ? this.#renderBody() : nothing}
      </div>`,
      this.#shadow,
    );
    // Cleared on the first render after opening, so later renders of an open card don't scroll. If
    // the card is closed before that render, the setter has already reset it.
    if (this.#justOpened) {
      this.#justOpened = false;
      // The description and the tables render in the next frame, and make the card taller.
      requestAnimationFrame(() => requestAnimationFrame(() => this.scrollIntoView({block: 'nearest'})));
    }
  };
}
