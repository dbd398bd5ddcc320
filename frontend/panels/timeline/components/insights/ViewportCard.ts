/*
 * Links to the page's viewport meta element, with its content as the tooltip. The estimated time
 * saving is the one for INP.
 */
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {html, nothing} from '#ui/lit/lit.ts';
import {InsightCard} from './InsightCard.ts';
import '../NodeLink.ts';

export class ViewportCard extends InsightCard<ModelOf<'Viewport'>> {
  static override readonly litTagName = 'rorezuvu-performance-viewport';
  readonly internalName = 'viewport';

  override getEstimatedSavingsTime(): Milli | undefined {
    return this.model.metricSavings?.INP;
  }

  protected renderContent(): unknown {
    // Without a viewport event the fallback object leaves the node id undefined, and the card
    // renders nothing. The snippet is there for when the node itself can't be shown.
    const {node_id: backendNodeId, frame = '', content} = this.model.viewportEvent?.args.data ?? {};
    const data = {
      trace: this.data.parsedTrace,
      backendNodeId,
      frame,
      options: {tooltip: content},
      fallbackHtmlSnippet: `<meta name=viewport content="${content}">`,
    };
    return backendNodeId
      ? html`<rorezuvu-performance-node-link .data=${data}></rorezuvu-performance-node-link>`
      : nothing;
  }
}

customElements.define(ViewportCard.litTagName, ViewportCard);
