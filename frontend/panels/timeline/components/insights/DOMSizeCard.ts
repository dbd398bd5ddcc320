/*
 * Shows the size figures of the largest DOM recorded, and links to the nodes behind the depth and
 * child counts. The overlays come from separate lists of costly style recalculations and layout
 * updates, so they are offered even when there are no DOM statistics and the content is empty.
 */
import {i18nString, UIStrings} from '#models/trace/insights/DOMSize.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {BackendNodeId} from '#models/trace/types/Events.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {html, nothing} from '#ui/lit/lit.ts';
import {outlines} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';
import type {TableRow} from './InsightTable.ts';
import '../NodeLink.ts';

export class DOMSizeCard extends InsightCard<ModelOf<'DOMSize'>> {
  static override readonly litTagName = 'rorezuvu-performance-dom-size';
  readonly internalName = 'dom-size';

  protected override createOverlays(): TimelineOverlay[] {
    return outlines([...this.model.largeStyleRecalcs, ...this.model.largeLayoutUpdates]);
  }

  protected renderContent(): unknown {
    if (!this.model.maxDOMStats) {
      return nothing;
    }
    const {totalElements, maxDepth, maxChildren, frame} = this.model.maxDOMStats.args.data;
    // A missing depth or child record counts as 0 here, while the second table leaves its row out.
    const figures = [
      [i18nString(UIStrings.totalElements), totalElements],
      [i18nString(UIStrings.maxDOMDepth), maxDepth?.depth ?? 0],
      [i18nString(UIStrings.maxChildren), maxChildren?.numChildren ?? 0],
    ].map(values => ({values}));
    // Returns an array of one row or none, so that spreading it below drops a missing node. The
    // node is looked up in the frame of the statistics event, with its name as the fallback text.
    const rowOf = (label: string, node?: {nodeId: BackendNodeId; nodeName: string}): TableRow[] => {
      const data = {trace: this.data.parsedTrace, backendNodeId: node?.nodeId, frame, fallbackText: node?.nodeName};
      return node
        ? [{values: [label, html`<rorezuvu-performance-node-link .data=${data}></rorezuvu-performance-node-link>`]}]
        : [];
    };
    const elements = [
      ...rowOf(i18nString(UIStrings.maxDOMDepth), maxDepth),
      ...rowOf(i18nString(UIStrings.maxChildren), maxChildren),
    ];
    // The second table is left out when neither node is known, as it would have headers only.
    return [
      this.table([i18nString(UIStrings.statistic), i18nString(UIStrings.value)], figures),
      elements.length
        ? this.table([i18nString(UIStrings.statistic), i18nString(UIStrings.element)], elements)
        : nothing,
    ];
  }
}

customElements.define(DOMSizeCard.litTagName, DOMSizeCard);
