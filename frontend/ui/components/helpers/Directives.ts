/*
 * A lit directive that passes the element it sits on to a callback. Lit calls update on a render,
 * and both methods return noChange so that no attribute value is written.
 */
import {Directive, noChange} from '#ui/lit/lit.ts';

class NodeRenderedCallback extends Directive.Directive {
  constructor(part: Directive.PartInfo) {
    super(part);
    // A part between tags has no element to hand over.
    if (part.type !== Directive.PartType.ATTRIBUTE) {
      throw new Error('Node rendered callback directive must be used as an attribute.');
    }
  }

  override update(part: Directive.ElementPart, [callback]: [(node: Element) => void]): unknown {
    callback(part.element);
    return noChange;
  }

  render(_callback: (node: Element) => void): unknown {
    return noChange;
  }
}

/** Hands over the rendered element after each render: `<div on-render=${nodeRenderedCallback(node => …)}>`. */
export const nodeRenderedCallback = Directive.directive(NodeRenderedCallback);
