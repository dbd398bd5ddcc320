/*
 * Lists the fonts whose display setting costs time, with the time wasted by each, and outlines
 * their requests on the timeline. The estimated saving is the model's own FCP figure, not a sum of
 * the rows.
 */
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {i18nString, UIStrings} from '#models/trace/insights/FontDisplay.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {limitedTableRows, outlines, requestRow} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class FontDisplayCard extends InsightCard<ModelOf<'FontDisplay'>> {
  static override readonly litTagName = 'rorezuvu-performance-font-display';
  readonly internalName = 'font-display';

  override getEstimatedSavingsTime(): Milli | undefined {
    return this.model.metricSavings?.FCP;
  }

  protected override createOverlays(): TimelineOverlay[] {
    // The set passes on a request once even if several fonts name it. Three entries of which two
    // share a request give two requests here, while the table is still built from three.
    return outlines(new Set(this.model.fonts.map(({request}) => request)));
  }

  protected renderContent(): unknown {
    const rows = limitedTableRows(this.model.fonts, ({request, wastedTime, name}) =>
      requestRow(request, millisToString(wastedTime), name),
    );
    return this.table([i18nString(UIStrings.fontColumn), i18nString(UIStrings.wastedTimeColumn)], rows);
  }
}

customElements.define(FontDisplayCard.litTagName, FontDisplayCard);
