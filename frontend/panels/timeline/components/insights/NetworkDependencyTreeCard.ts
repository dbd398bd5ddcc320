/*
 * Draws the critical requests as a nested list, with the time from the initial request on each row
 * and the longest path's latency above. The model supplies the tree and the overlays shown by
 * default. Pointing at a row stores its node, swaps in temporary outlines and schedules a render,
 * which then highlights the related rows.
 */
import {formatMicroSecondsTime} from '#core/i18n/TimeUtilities.ts';
import {relatedEventsOf} from '#models/trace/insights/Common.ts';
import type {CriticalRequestNode} from '#models/trace/insights/NetworkDependencyTree.ts';
import {i18nString, UIStrings} from '#models/trace/insights/NetworkDependencyTree.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {html, nothing} from '#ui/lit/lit.ts';
import {eventRef, outlines, section} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class NetworkDependencyTreeCard extends InsightCard<ModelOf<'NetworkDependencyTree'>> {
  static override readonly litTagName = 'rorezuvu-performance-long-critical-network-tree';
  readonly internalName = 'long-critical-network-tree';

  /**
   * The node under the pointer, or null. A plain field, so a change shows only after a render is
   * scheduled.
   */
  #hovered: CriticalRequestNode | null = null;

  protected override createOverlays(): TimelineOverlay[] {
    return outlines(relatedEventsOf(this.model).keys());
  }

  /**
   * Null ends the hover: it clears the highlight and is passed on in place of overlays. The trace
   * window is left as it is, so the chart doesn't move along with the pointer.
   */
  #hover(node: CriticalRequestNode | null): void {
    this.#hovered = node;
    this.toggleTemporaryOverlays(node && outlines(node.relatedRequests), {updateTraceWindow: false});
    this.scheduleRender();
  }

  /**
   * Recurses through the children until a node has none. They follow the row's div instead of
   * sitting inside it, so moving to a child leaves the parent's row.
   */
  renderTree(nodes: CriticalRequestNode[]): unknown {
    const renderNode = (node: CriticalRequestNode) => html`<li>
      <div class="request ${node.isLongest ? 'longest' : ''} ${this.#hovered?.relatedRequests.has(node.request) ? 'highlighted' : ''}"
        @mouseenter=${() => this.#hover(node)} @mouseleave=${() => this.#hover(null)}>
        <span class="url">${eventRef(node.request)}</span>
        <span class="chain-time">${formatMicroSecondsTime(node.timeFromInitialRequest)}</span>
      </div>
      ${this.renderTree(node.children)}
    </li>`;
    return nodes.length ? html`<ul>${nodes.map(renderNode)}</ul>` : nothing;
  }

  protected renderContent(): unknown {
    const {rootNodes, maxTime} = this.model;
    return rootNodes.length
      ? html`<div class="insight-section max-time">
            ${i18nString(UIStrings.maxCriticalPathLatency)}<br><span class="longest">${formatMicroSecondsTime(maxTime)}</span>
          </div>
          <div class="insight-section tree-view">${this.renderTree(rootNodes)}</div>`
      : section(i18nString(UIStrings.noNetworkDependencyTree));
  }
}

customElements.define(NetworkDependencyTreeCard.litTagName, NetworkDependencyTreeCard);
