/*
 * Lists images that could be delivered in fewer bytes, largest first, and outlines their requests
 * on the timeline. The total of bytes to save comes straight from the model.
 */
import {i18nString, UIStrings} from '#models/trace/insights/ImageDelivery.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {imageReference, limitedTableRows, outlines} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class ImageDeliveryCard extends InsightCard<ModelOf<'ImageDelivery'>> {
  static override readonly litTagName = 'rorezuvu-performance-image-delivery';
  readonly internalName = 'image-delivery';

  override getEstimatedSavingsBytes(): number {
    return this.model.totalByteSavings;
  }

  protected override createOverlays(): TimelineOverlay[] {
    return outlines(this.model.optimizableImages.map(({request}) => request));
  }

  protected renderContent(): unknown {
    // The sort works in place, but on the new array that map() returns, so the model keeps its
    // order. Decoded lengths of 300, 900 and 500 come out as 900, 500, 300. Sorting has to precede
    // limitedTableRows, which takes the rows in this order.
    const requests = this.model.optimizableImages
      .map(({request}) => request)
      .sort((a, b) => b.args.data.decodedBodyLength - a.args.data.decodedBodyLength);
    const rows = limitedTableRows(requests, request => ({
      values: [imageReference(this.data.parsedTrace, request)],
      overlays: outlines([request]),
    }));
    return this.table([i18nString(UIStrings.optimizeFile)], rows, i18nString(UIStrings.noOptimizableImages));
  }
}

customElements.define(ImageDeliveryCard.litTagName, ImageDeliveryCard);
