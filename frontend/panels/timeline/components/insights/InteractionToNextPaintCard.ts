/*
 * Splits the longest interaction into input delay, processing and presentation delay, shown as a
 * breakdown in the timeline and as table rows. Both come from `#sections`, so they agree on the
 * times.
 */
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import {i18nString, UIStrings} from '#models/trace/insights/InteractionToNextPaint.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {BreakdownSection, TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {consecutiveSpans} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class InteractionToNextPaintCard extends InsightCard<ModelOf<'InteractionToNextPaint'>> {
  static override readonly litTagName = 'rorezuvu-performance-inp';
  readonly internalName = 'inp';
  override readonly hasAskAISupport = true;

  /**
   * The parts are listed in the order in which they occur, starting from the event's timestamp.
   * Without an interaction the result is empty, which leaves the table without rows and the card
   * without overlays.
   */
  #sections(): BreakdownSection[] {
    const event = this.model.longestInteractionEvent;
    return event
      ? consecutiveSpans(event.ts, [
          [i18nString(UIStrings.inputDelay), event.inputDelay],
          [i18nString(UIStrings.processingDuration), event.mainThreadHandling],
          [i18nString(UIStrings.presentationDelay), event.presentationDelay],
        ])
      : [];
  }

  /**
   * Takes all sections for the card's own overlay, or a single one for a table row, so hovering a
   * row narrows the breakdown to that part.
   */
  #breakdown(sections: BreakdownSection[]): TimelineOverlay[] {
    const entry = this.model.longestInteractionEvent;
    return entry ? [{type: 'TIMESPAN_BREAKDOWN', sections, renderLocation: 'BELOW_EVENT', entry}] : [];
  }

  protected override createOverlays(): TimelineOverlay[] {
    return this.#breakdown(this.#sections());
  }

  protected renderContent(): unknown {
    // Ranges are in microseconds: 50,000 is shown as 50 ms.
    const rows = this.#sections().map(span => ({
      values: [span.label, millisToString(microToMilli(span.bounds.range))],
      overlays: this.#breakdown([span]),
    }));
    return this.table(
      [i18nString(UIStrings.phase), i18nString(UIStrings.duration)],
      rows,
      i18nString(UIStrings.noInteractions),
    );
  }
}

customElements.define(InteractionToNextPaintCard.litTagName, InteractionToNextPaintCard);
