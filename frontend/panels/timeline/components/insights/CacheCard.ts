/*
 * Lists the requests that the cache insight reports, each with its cache lifetime, and outlines
 * the same requests on the timeline. The wasted bytes feed the savings in the card's header.
 */
import {secondsToString} from '#core/i18n/TimeUtilities.ts';
import {i18nString, UIStrings} from '#models/trace/insights/Cache.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {limitedTableRows, outlines, requestRow} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class CacheCard extends InsightCard<ModelOf<'Cache'>> {
  static override readonly litTagName = 'rorezuvu-performance-cache';
  readonly internalName = 'cache';

  override getEstimatedSavingsBytes(): number {
    return this.model.totalWastedBytes;
  }

  protected override createOverlays(): TimelineOverlay[] {
    return outlines(this.model.requests.map(({request}) => request));
  }

  protected renderContent(): unknown {
    // The lifetime is formatted from seconds. If this gives no rows, the message passed to table()
    // takes the place of the table.
    const rows = limitedTableRows(this.model.requests, ({request, ttl}) => requestRow(request, secondsToString(ttl)));
    return this.table(
      [i18nString(UIStrings.requestColumn), i18nString(UIStrings.cacheTTL)],
      rows,
      i18nString(UIStrings.noRequestsToCache),
    );
  }
}

customElements.define(CacheCard.litTagName, CacheCard);
