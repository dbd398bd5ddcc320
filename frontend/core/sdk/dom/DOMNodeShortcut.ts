import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {DeferredDOMNode} from './DeferredDOMNode.ts';

/** The data needed to show a link to a node: to a slot's assigned node, or to the slot of a node. */
export class DOMNodeShortcut {
  readonly nodeType: number;
  readonly nodeName: string;
  readonly deferredNode: DeferredDOMNode;

  constructor(target: Target, backendNodeId: Protocol.DOM.BackendNodeId, nodeType: number, nodeName: string) {
    this.nodeType = nodeType;
    this.nodeName = nodeName;
    this.deferredNode = new DeferredDOMNode(target, backendNodeId);
  }
}
