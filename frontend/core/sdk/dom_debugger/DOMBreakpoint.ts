import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {DOMDebuggerModel} from './DOMDebuggerModel.ts';

/** Pauses when a script changes a node. Enable and disable it through its model. */
export class DOMBreakpoint {
  readonly domDebuggerModel: DOMDebuggerModel;
  readonly node: DOMNode;
  readonly type: Protocol.DOMDebugger.DOMBreakpointType;
  enabled: boolean;

  constructor(model: DOMDebuggerModel, node: DOMNode, type: Protocol.DOMDebugger.DOMBreakpointType, enabled: boolean) {
    this.domDebuggerModel = model;
    this.node = node;
    this.type = type;
    this.enabled = enabled;
  }
}
