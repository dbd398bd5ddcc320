/** Finds the logical parent of an element that lives elsewhere in the page. */
export type ParentProvider = (element: Element) => Element | undefined | null;

const providers = new Map<string, ParentProvider>();
const mappedParents = new WeakMap<Element, Element>();

/** Names a way to a logical parent, for `parent(name)` of the `jslog` builders. */
export function registerParentProvider(name: string, provider: ParentProvider): void {
  providers.set(name, provider);
}

export function parentProvider(name: string): ParentProvider | undefined {
  return providers.get(name);
}

/** Records what the provider "mapped" answers for an element: popovers, dialogs, menus, suggestion boxes. */
export function setMappedParent(element: Element, parent: Element): void {
  mappedParents.set(element, parent);
}

registerParentProvider('mapped', element => mappedParents.get(element));
