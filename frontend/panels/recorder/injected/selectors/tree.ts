/** The DOM's property. A form has its fields as properties, so that one called `children` would hide the children. */
export function ownProperty<Name extends keyof Element>(node: Node, name: Name): Element[Name] {
  return Reflect.get(Object.getPrototypeOf(node), name, node);
}

/** The node's parent; for a shadow root, its host. */
export function parentThroughShadow(node: Node): Node | null {
  return node instanceof ShadowRoot ? node.host : ownProperty(node, 'parentNode');
}

/** False for what is hidden, and for what only tells screen readers once more what others show. */
export function isShown(element: Element): boolean {
  const {width, height} = element.getBoundingClientRect();
  return width > 0 && height > 0 && getComputedStyle(element).visibility !== 'hidden';
}

/** Every element of the scope and of the shadow trees in it. The content of a host comes before the host. */
export function* elementsWithin(scope: Node): Generator<Element> {
  const root = scope instanceof Document ? scope.documentElement : scope;
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT);
  for (let node: Node | null = walker.currentNode; node; node = walker.nextNode()) {
    if (node instanceof Element) {
      if (node.shadowRoot) {
        yield* elementsWithin(node.shadowRoot);
      }
      yield node;
    }
  }
}

/** Also searches all shadow trees. Never returns the scope itself. */
export function deepQuerySelectorAll(scope: Node, selector: string): Element[] {
  const root = scope instanceof Document ? scope.documentElement : scope;
  return [...elementsWithin(root)].filter(element => element !== root && element.matches(selector));
}

/** The first of those that `deepQuerySelectorAll` finds. */
export function deepQuerySelector(scope: Node, selector: string): Element | null {
  const root = scope instanceof Document ? scope.documentElement : scope;
  for (const element of elementsWithin(root)) {
    if (element !== root && element.matches(selector)) {
      return element;
    }
  }
  return null;
}
