/*
 * Turns a remote object into an element plus the tree behind it, for callers that know just the
 * general renderer interface. One instance is kept in the module variable and shared until a
 * caller passes `forceNew`.
 */
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {ObjectRenderer, Options, RenderedObject} from '#ui/legacy/tree/Renderer.ts';
import {ObjectPropertiesSection} from './ObjectPropertiesSection.ts';

let rendererInstance: Renderer | undefined;

/** Shows remote objects wherever a view asks for an object to be rendered. */
export class Renderer implements ObjectRenderer {
  static instance({forceNew}: {forceNew?: boolean} = {}): Renderer {
    if (!rendererInstance || forceNew) {
      rendererInstance = new Renderer();
    }
    return rendererInstance;
  }

  async render(object: object, {title, editable = false}: Options = {}): Promise<RenderedObject> {
    if (!(object instanceof RemoteObject)) {
      throw new Error(`Can't render ${object}`);
    }
    const section = new ObjectPropertiesSection(object, title);
    // An empty string counts as no title, too, so both cases get the same look.
    if (!title) {
      section.titleLessMode();
    }
    section.editable = editable;
    return {node: section.element, tree: section};
  }
}
