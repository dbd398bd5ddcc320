import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {DeferredDOMNode} from './DeferredDOMNode.ts';

/** Enough of a node to show a link to it: a slot's assigned node, or the slot of a node. */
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
