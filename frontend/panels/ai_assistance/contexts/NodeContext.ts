/*
 * Makes a DOM node the subject of an AI chat. The origin is taken from the documents around the
 * node, the title is a link to it, and the item is the node itself, which stays the same for the
 * life of the context.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import {AI_CLASS_PREFIX} from '#models/ai_assistance/pageScripts.ts';
import {linkifyNodeReference} from '#panels/elements/DOMLinkifier.ts';

export class NodeContext extends AgentContext<DOMNode> {
  readonly #node: DOMNode;

  constructor(node: DOMNode) {
    super();
    this.#node = node;
  }

  getOrigin(): string {
    // This local name shadows the global document inside the method; getIcon uses the global one.
    let document = this.#node.ownerDocument;
    if (!document) {
      return 'detached';
    }
    // An "about:" document belongs to the document that contains it.
    while (document.documentURL.startsWith('about:') && document.parentNode?.ownerDocument) {
      document = document.parentNode.ownerDocument;
    }
    // Without an extractable origin the whole address is returned, so such documents are still
    // told apart.
    return ParsedURL.extractOrigin(document.documentURL) || document.documentURL;
  }

  getItem(): DOMNode {
    return this.#node;
  }

  getIcon(): HTMLElement {
    return document.createElement('span');
  }

  getTitle(): Node {
    return linkifyNodeReference(this.#node, {
      hiddenClassList: this.#node.classNames().filter(name => name.startsWith(AI_CLASS_PREFIX)),
    });
  }
}
