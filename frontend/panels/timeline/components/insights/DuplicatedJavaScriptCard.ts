/*
 * Lists the sources that are bundled in more than one script, with the bytes this costs, and can
 * open a treemap of the scripts. The groups of the model feed the savings and the rows, and a
 * row's overlays outline the requests of its scripts.
 */
import '#ui/components/buttons/Button.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import {requestsOfScripts, sumOf} from '#models/trace/insights/Common.ts';
import {i18nString, UIStrings} from '#models/trace/insights/DuplicatedJavaScript.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {createTreemapData, openTreemap, TREEMAP_VIEWER, type TreemapNode} from '#panels/timeline/utils/Treemap.ts';
import {html, nothing} from '#ui/lit/lit.ts';
import {outlines, scriptReference} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

const MAX_ROWS = 10;

export class DuplicatedJavaScriptCard extends InsightCard<ModelOf<'DuplicatedJavaScript'>> {
  static override readonly litTagName = 'rorezuvu-performance-duplicated-javascript';
  readonly internalName = 'duplicated-javascript';

  #treemap?: TreemapNode[];

  override getEstimatedSavingsTime(): Milli | undefined {
    return this.model.metricSavings?.FCP;
  }

  /**
   * Sums over all groups, including those beyond the MAX_ROWS that the table shows, so it can
   * exceed the sum of the visible rows.
   */
  override getEstimatedSavingsBytes(): number {
    return sumOf(this.model.duplicationGroupedByNodeModules.values(), group => group.estimatedDuplicateBytes);
  }

  protected override createOverlays(): TimelineOverlay[] {
    return outlines(requestsOfScripts(this.model.scriptsWithDuplication));
  }

  readonly #openTreemap = (): void => {
    // Built on the first click and reused afterwards, which works because the card keeps one model
    // for its whole life.
    this.#treemap ??= createTreemapData(this.model, this.model.duplication);
    void openTreemap(this.#treemap, this.model.mainDocumentUrl, this.data.insightSetKey);
  };

  protected renderContent(): unknown {
    // Takes the first ten groups in the map's own order; nothing is sorted here, so the model has
    // to supply them in the order to show.
    const rows = [...this.model.duplicationGroupedByNodeModules].slice(0, MAX_ROWS).map(([source, group]) => ({
      values: [source, bytesToString(group.estimatedDuplicateBytes)],
      overlays: outlines(requestsOfScripts(group.duplicates.map(({script}) => script))),
      subRows: group.duplicates.map(({script, attributedSize}, index) => ({
        values: [scriptReference(script), index ? bytesToString(attributedSize) : '--'],
        overlays: outlines(requestsOfScripts([script])),
      })),
    }));
    const button = html`<rorezuvu-button @click=${this.#openTreemap}
      .data=${{variant: 'outlined', jslogContext: `timeline.treemap.${this.internalName}-insight`}}>${i18nString(UIStrings.viewTreemap)}</rorezuvu-button>`;
    // The button needs a configured viewer and at least one script with a URL.
    return [
      TREEMAP_VIEWER && this.model.scripts.some(({url}) => url) ? button : nothing,
      this.table([i18nString(UIStrings.columnSource), i18nString(UIStrings.columnDuplicatedBytes)], rows),
    ];
  }
}

customElements.define(DuplicatedJavaScriptCard.litTagName, DuplicatedJavaScriptCard);
