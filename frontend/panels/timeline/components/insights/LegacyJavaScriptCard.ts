/*
 * Shows the scripts with legacy JavaScript and the bytes that each could save. The model's map
 * from script to result feeds all of it: the values are summed for the byte estimate, the keys
 * lead to the requests to outline, and the entries become table rows with their matches nested
 * below.
 */
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import {requestsOfScripts, sumOf} from '#models/trace/insights/Common.ts';
import {i18nString, UIStrings} from '#models/trace/insights/LegacyJavaScript.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {html} from '#ui/lit/lit.ts';
import {outlines, scriptReference} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

/**
 * Limits only the table. With 12 scripts, 10 rows appear, while the byte estimate and the card's
 * overlays still cover all 12.
 */
const MAX_ROWS = 10;

export class LegacyJavaScriptCard extends InsightCard<ModelOf<'LegacyJavaScript'>> {
  static override readonly litTagName = 'rorezuvu-performance-legacy-javascript';
  readonly internalName = 'legacy-javascript';

  override getEstimatedSavingsTime(): Milli | undefined {
    return this.model.metricSavings?.FCP;
  }

  override getEstimatedSavingsBytes(): number {
    return sumOf(this.model.legacyJavaScriptResults.values(), result => result.estimatedByteSavings);
  }

  protected override createOverlays(): TimelineOverlay[] {
    return outlines(requestsOfScripts(this.model.legacyJavaScriptResults.keys()));
  }

  protected renderContent(): unknown {
    // Nothing is sorted here, so the order of the map decides which scripts stay within the limit.
    const rows = [...this.model.legacyJavaScriptResults].slice(0, MAX_ROWS).map(([script, result]) => ({
      values: [scriptReference(script), bytesToString(result.estimatedByteSavings)],
      overlays: outlines(requestsOfScripts([script])),
      subRows: result.matches.map(({name, line, column}) => ({
        values: [html`<span title="${script.url}:${line}:${column}">${name}</span>`],
      })),
    }));
    return this.table([i18nString(UIStrings.columnScript), i18nString(UIStrings.columnWastedBytes)], rows);
  }
}

customElements.define(LegacyJavaScriptCard.litTagName, LegacyJavaScriptCard);
