import type {TreeOutline} from './TreeOutline.ts';

// biome-ignore lint/suspicious/noExplicitAny: a class is only compared with, however it is made
type AnyClass = abstract new (...args: any[]) => unknown;

export interface Options {
  title?: string | Element;
  editable?: boolean;
}

export interface RenderedObject {
  node: Node;
  /** The tree inside `node`, when there is one. */
  tree: TreeOutline | null;
}

export interface ObjectRenderer {
  render(object: object, options?: Options): Promise<RenderedObject | null>;
}

export interface RendererRegistration {
  /** The classes that it renders; all when absent. */
  contextTypes?: () => readonly AnyClass[];
  loadRenderer: () => Promise<ObjectRenderer>;
}

const registeredRenderers: RendererRegistration[] = [];

export function registerRenderer(registration: RendererRegistration): void {
  registeredRenderers.push(registration);
}

export function getApplicableRegisteredRenderers(object: object): RendererRegistration[] {
  return registeredRenderers.filter(
    ({contextTypes}) => !contextTypes || contextTypes().some(contextType => object instanceof contextType),
  );
}

export class Renderer {
  /** Null when nobody knows how to render the object. */
  static async render(object: object, options?: Options): Promise<RenderedObject | null> {
    if (!object) {
      throw new Error(`Can't render ${object}`);
    }
    const [registration] = getApplicableRegisteredRenderers(object);
    const renderer = await registration?.loadRenderer();
    return (await renderer?.render(object, options)) ?? null;
  }
}
