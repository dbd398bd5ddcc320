/*
 * Shows, for the active trace event, the messages of its related insights and below them one chip
 * per insight. The event and the map from events to insights arrive through separate setters, in
 * either order, and each of them renders again from the current pair. Clicking a message or a chip
 * activates the insight behind it.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {Event as TraceEvent} from '#models/trace/types/Events.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import styles from './eventDetails.css?inline';

const UIStrings = {
  insightKeyword: 'Insight',
  insightWithName: 'Insight: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/RelatedInsightChips', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface RelatedInsight {
  insightLabel: string;
  /** What the insight says about the event; none when it only lists it. */
  messages: readonly string[];
  /**
   * Called on a click on the chip or on any message of this insight.
   */
  activateInsight(): void;
}

/**
 * Looked up by object identity, so the active event must be the same object that was used as the
 * key.
 */
export type EventToRelatedInsightsMap = ReadonlyMap<TraceEvent, readonly RelatedInsight[]>;

/** What the insights say about the selected event, and a chip that opens each of them. */
export class RelatedInsightChips extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * Starts empty so that an event set before the map simply shows nothing.
   */
  #insights: EventToRelatedInsightsMap = new Map();
  #event: TraceEvent | null = null;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  set activeEvent(event: TraceEvent | null) {
    this.#event = event;
    this.#render();
  }

  set eventToRelatedInsightsMap(insights: EventToRelatedInsightsMap) {
    this.#insights = insights;
    this.#render();
  }

  #render(): void {
    // No active event and an event without insights both end as an empty list.
    const insights = (this.#event && this.#insights.get(this.#event)) ?? [];
    const opener = (insight: RelatedInsight) => (event: Event) => {
      event.preventDefault();
      insight.activateInsight();
    };
    // An insight gives as many entries as it has messages. Two insights with two messages and none
    // make two entries here, but still two chips below.
    const messages = insights.flatMap(insight =>
      insight.messages.map(
        message => html`<li><button class="insight-message" @click=${opener(insight)}>
          <span class="keyword">${i18nString(UIStrings.insightWithName, {PH1: insight.insightLabel})}</span>
          <span>${message}</span>
        </button></li>`,
      ),
    );
    const chips = insights.map(
      insight => html`<li><button class="insight-chip" @click=${opener(insight)}>
        <span class="keyword">${i18nString(UIStrings.insightKeyword)}</span> ${insight.insightLabel}
      </button></li>`,
    );
    // Rendering nothing also removes what the previous event had shown.
    render(
      insights.length ? html`<ul class="insights">${messages}</ul><ul class="insights">${chips}</ul>` : nothing,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-related-insight-chips', RelatedInsightChips);
