/*
 * Answers questions about name and attributes from a protocol description it keeps, while the
 * inherited methods reach the live node through that description's backend id.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {DeferredDOMNode} from './DeferredDOMNode.ts';
import {nodeNameInCorrectCase} from './nodeTexts.ts';

/** Knows the node's name and attributes as they were, without having loaded it. */
export class DescribedDOMNode extends DeferredDOMNode {
  readonly #description: Protocol.DOM.Node;

  constructor(target: Target, description: Protocol.DOM.Node) {
    super(target, description.backendNodeId);
    this.#description = description;
  }

  nodeNameInCorrectCase(): string {
    return nodeNameInCorrectCase(this.#description);
  }

  getAttribute(name: string): string | undefined {
    const {attributes = []} = this.#description;
    // Names and values alternate.
    const index = attributes.findIndex((text, index) => index % 2 === 0 && text === name);
    // With `['id', 'a', 'class', 'b']`, `class` is found at index 2 and `b` is returned. A value
    // that equals the name can't match, since it has an odd index.
    return index === -1 ? undefined : attributes[index + 1];
  }
}
