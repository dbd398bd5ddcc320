/*
 * Represents the container queries that apply to a rule and finds the element each one is
 * evaluated against. The getters read the current payload, so they follow every reinitialization,
 * and the lookup passes their values to the DOM model.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CSSContainerQueryContainer} from './CSSContainerQueryContainer.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSQuery} from './CSSQuery.ts';

export class CSSContainerQuery extends CSSQuery<Protocol.CSS.CSSContainerQuery> {
  static parseContainerQueriesPayload(
    cssModel: CSSModel,
    payloads: Protocol.CSS.CSSContainerQuery[],
  ): CSSContainerQuery[] {
    return payloads.map(payload => new CSSContainerQuery(cssModel, payload));
  }

  /**
   * Uses the full condition, because the range includes the container's name. An edit without the name would remove it.
   */
  override reinitialize(payload: Protocol.CSS.CSSContainerQuery): void {
    // With the text `(width > 400px)` and the condition text `card (width > 400px)`, the latter is
    // used. An empty or absent condition text falls back to the plain text. The payload is copied,
    // so the caller's object keeps its own text.
    super.reinitialize({...payload, text: payload.conditionText || payload.text});
  }

  get name(): string | undefined {
    return this.payload.name;
  }

  get physicalAxes(): Protocol.DOM.PhysicalAxes | undefined {
    return this.payload.physicalAxes;
  }

  get logicalAxes(): Protocol.DOM.LogicalAxes | undefined {
    return this.payload.logicalAxes;
  }

  get queriesScrollState(): boolean | undefined {
    return this.payload.queriesScrollState;
  }

  /** The ancestor of the node that this query measures. */
  async getContainerForNode(nodeId: Protocol.DOM.NodeId): Promise<CSSContainerQueryContainer | undefined> {
    const {name, physicalAxes, logicalAxes, queriesScrollState} = this;
    const node = await this.cssModel
      .domModel()
      .getContainerForNode(nodeId, name, physicalAxes, logicalAxes, queriesScrollState);
    // Undefined when the DOM model finds no container for the node.
    return node ? new CSSContainerQueryContainer(node) : undefined;
  }
}
