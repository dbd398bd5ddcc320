import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMModel} from './DOMModel.ts';
import {DOMNode} from './DOMNode.ts';
import {NodeType} from './NodeType.ts';

/** A document node; it is the owner document of itself and of all nodes below it. */
export class DOMDocument extends DOMNode {
  readonly documentURL: string;
  readonly baseURL: string;

  constructor(domModel: DOMModel, payload: Protocol.DOM.Node) {
    super(domModel);
    this.documentURL = payload.documentURL ?? '';
    this.baseURL = payload.baseURL ?? '';
    this.init(this, false, payload);
  }

  /** The outermost element, whatever its name: a document may also be SVG or other XML. */
  get documentElement(): DOMNode | null {
    return this.children()?.find(child => child.nodeType() === NodeType.ELEMENT_NODE) ?? null;
  }

  get body(): DOMNode | null {
    return this.documentElement?.children()?.find(child => child.localName() === 'body') ?? null;
  }
}
