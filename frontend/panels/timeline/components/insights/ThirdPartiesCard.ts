/*
 * Ranks the entities other than the first party, once by transfer size and once by main thread
 * time. The tables and the overlays start from the same filtered summaries, and each table row
 * carries the outlines of its own entity.
 */
import {formatBytesToKb} from '#core/i18n/ByteUtilities.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import type {EntitySummary} from '#models/trace/extras/ThirdParties.ts';
import {sumOf} from '#models/trace/insights/Common.ts';
import {i18nString, UIStrings} from '#models/trace/insights/ThirdParties.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import type {TemplateResult} from '#ui/lit/lit.ts';
import {limitedTableRows, outlines, section} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

/** Shorter events would only clutter the chart. */
const MIN_OUTLINED: Micro = 1000;

/**
 * The limit is 1000 microseconds, or 1 ms: an event of 1000 is kept, one of 999 is not. Events
 * without a duration count as 0 and drop out.
 */
function outlinesOf({relatedEvents}: EntitySummary): TimelineOverlay[] {
  return outlines(
    relatedEvents.filter(({dur = 0}) => dur >= MIN_OUTLINED),
    'INFO',
  );
}

export class ThirdPartiesCard extends InsightCard<ModelOf<'ThirdParties'>> {
  static override readonly litTagName = 'rorezuvu-performance-third-parties';
  readonly internalName = 'third-parties';

  /**
   * Compares entities by identity. Each call returns a new array, which lets the ranking sort it
   * in place without reordering the model.
   */
  #others(): EntitySummary[] {
    return this.model.summaries.filter(({entity}) => entity !== this.model.firstPartyEntity);
  }

  protected override createOverlays(): TimelineOverlay[] {
    return this.#others().flatMap(outlinesOf);
  }

  /**
   * Sorts in descending order by the given key and shows at most five rows. With seven entities,
   * four get rows of their own, and the fifth row adds up the amounts of the other three in the
   * same format.
   */
  #ranking(header: string, key: 'transferSize' | 'mainThreadTime', format: (amount: number) => string): TemplateResult {
    const rows = limitedTableRows(
      this.#others().sort((a, b) => b[key] - a[key]),
      summary => ({values: [summary.entity.name, format(summary[key])], overlays: outlinesOf(summary)}),
      {limit: 5, summarize: rest => format(sumOf(rest, summary => summary[key]))},
    );
    return this.table([i18nString(UIStrings.columnThirdParty), header], rows);
  }

  protected renderContent(): unknown {
    return this.#others().length
      ? [
          this.#ranking(i18nString(UIStrings.columnTransferSize), 'transferSize', formatBytesToKb),
          this.#ranking(i18nString(UIStrings.columnMainThreadTime), 'mainThreadTime', millisToString),
        ]
      : section(i18nString(UIStrings.noThirdParties));
  }
}

customElements.define(ThirdPartiesCard.litTagName, ThirdPartiesCard);
