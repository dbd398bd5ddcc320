import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMModel} from './DOMModel.ts';
import {DOMNode} from './DOMNode.ts';

/** A document node; it is the owner document of itself and of all nodes below it. */
export class DOMDocument extends DOMNode {
  documentElement: DOMNode | null = null;
  body: DOMNode | null = null;
  readonly documentURL: string;
  readonly baseURL: string;

  constructor(domModel: DOMModel, payload: Protocol.DOM.Node) {
    super(domModel);
    this.documentURL = payload.documentURL ?? '';
    this.baseURL = payload.baseURL ?? '';
    this.init(this, false, payload);
  }
}
