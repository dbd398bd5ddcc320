/*
 * Pairs a backend id with the target's DOM model and asks the backend for the node only when one
 * of the resolving methods is called. Both share one lookup, while highlighting hands this object
 * over without resolving it first.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DOMModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {DOMNode} from './DOMNode.ts';

/** A node known by its backend id only. Resolving it brings the node and its ancestors into the mirrored tree. */
export class DeferredDOMNode {
  readonly #domModel: DOMModel;
  readonly #backendNodeId: Protocol.DOM.BackendNodeId;

  constructor(target: Target, backendNodeId: Protocol.DOM.BackendNodeId) {
    this.#domModel = target.model(DOMModel) as DOMModel;
    this.#backendNodeId = backendNodeId;
  }

  backendNodeId(): Protocol.DOM.BackendNodeId {
    return this.#backendNodeId;
  }

  domModel(): DOMModel {
    return this.#domModel;
  }

  resolve(callback: (node: DOMNode | null) => void): void {
    void this.resolvePromise().then(callback);
  }

  async resolvePromise(): Promise<DOMNode | null> {
    const nodes = await this.#domModel.pushNodesByBackendIdsToFrontend([this.#backendNodeId]);
    // The lookup result is keyed by backend id; a missing result and a missing entry both become
    // null.
    return nodes?.get(this.#backendNodeId) ?? null;
  }

  highlight(): void {
    this.#domModel.overlayModel().highlightInOverlay({deferredNode: this});
  }
}
