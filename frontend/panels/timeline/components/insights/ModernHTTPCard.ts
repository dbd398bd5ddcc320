/*
 * Lists the requests that the model reports along with the protocol of each, and outlines the same
 * requests in the chart. The estimated time saving is the one for LCP.
 */
import {i18nString, UIStrings} from '#models/trace/insights/ModernHTTP.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {limitedTableRows, outlines, requestRow} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class ModernHTTPCard extends InsightCard<ModelOf<'ModernHTTP'>> {
  static override readonly litTagName = 'rorezuvu-performance-modern-http';
  readonly internalName = 'modern-http';

  override getEstimatedSavingsTime(): Milli | undefined {
    return this.model.metricSavings?.LCP;
  }

  protected override createOverlays(): TimelineOverlay[] {
    return outlines(this.model.requests);
  }

  protected renderContent(): unknown {
    // The default limit of 10 applies: 12 requests give nine rows and a last one for the other
    // three, whose protocol cell stays empty. Without requests the rows are empty, and the table
    // gets a text for that case.
    const rows = limitedTableRows(this.model.requests, request => requestRow(request, request.args.data.protocol));
    return this.table(
      [i18nString(UIStrings.request), i18nString(UIStrings.protocol)],
      rows,
      i18nString(UIStrings.noOldProtocolRequests),
    );
  }
}

customElements.define(ModernHTTPCard.litTagName, ModernHTTPCard);
