/*
 * Lists the render-blocking requests with their durations and outlines each of them in the chart.
 * Table and overlays read the same model list, and the estimated time saving is the one for FCP.
 */
import {formatMicroSecondsTime} from '#core/i18n/TimeUtilities.ts';
import {i18nString, UIStrings} from '#models/trace/insights/RenderBlocking.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {limitedTableRows, outlines, requestRow} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class RenderBlockingCard extends InsightCard<ModelOf<'RenderBlocking'>> {
  static override readonly litTagName = 'rorezuvu-performance-render-blocking-requests';
  readonly internalName = 'render-blocking-requests';
  override readonly hasAskAISupport = true;

  override getEstimatedSavingsTime(): Milli | undefined {
    return this.model.metricSavings?.FCP;
  }

  protected override createOverlays(): TimelineOverlay[] {
    return outlines(this.model.renderBlockingRequests);
  }

  protected renderContent(): unknown {
    // Durations are in microseconds, hence the formatter. Beyond 10 requests the last row stands
    // for the rest: 11 requests give nine rows and one for two others, without a summed duration,
    // but with the outlines of both.
    const rows = limitedTableRows(this.model.renderBlockingRequests, request =>
      requestRow(request, formatMicroSecondsTime(request.dur)),
    );
    return this.table(
      [i18nString(UIStrings.renderBlockingRequest), i18nString(UIStrings.duration)],
      rows,
      i18nString(UIStrings.noRenderBlocking),
    );
  }
}

customElements.define(RenderBlockingCard.litTagName, RenderBlockingCard);
