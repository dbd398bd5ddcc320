import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {ObjectRenderer, RenderedObject} from '#ui/legacy/tree/Renderer.ts';
import {ElementsTreeOutline} from './ElementsTreeOutline.ts';

/** Draws a node as a small tree, for views such as the Console. */
export class Renderer implements ObjectRenderer {
  async render(object: object): Promise<RenderedObject | null> {
    const node = object instanceof DeferredDOMNode ? await object.resolvePromise() : object;
    if (!(node instanceof DOMNode)) {
      return null;
    }
    const tree = ElementsTreeOutline.forNode(node, true);
    return {node: tree.element, tree};
  }
}
