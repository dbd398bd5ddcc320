/** What the second names of hidden properties start with. */
export const SECOND_NAME = '$own_';

/**
 * Runs inside the page. `form.parentNode` is a form's field if one has this name, and `document.body` may be an image.
 * Gives each property that is hidden like this a second name, and returns the first ones.
 */
export function revealProperties(prefix: string): string[] {
  const hidden = new Set<string>();
  const collect = (owner: Node, prototype: Node) => {
    for (const name in prototype) {
      if (Object.hasOwn(owner, name)) {
        hidden.add(name);
      }
    }
  };
  const search = (root: Document | ShadowRoot) => {
    const prototype = root instanceof Document ? Document.prototype : DocumentFragment.prototype;
    for (const element of prototype.querySelectorAll.call(root, '*')) {
      if (element instanceof HTMLFormElement) {
        // Nobody reads a form's `length`, so leave the one of arrays alone.
        collect(element, HTMLElement.prototype);
      } else if (element.shadowRoot) {
        search(element.shadowRoot);
      }
    }
  };
  collect(document, Document.prototype);
  search(document);
  for (const name of hidden) {
    // Scripts may use the same name for members of other objects.
    Object.defineProperty(Object.prototype, prefix + name, {
      configurable: true,
      get() {
        return this instanceof Node ? Reflect.get(Object.getPrototypeOf(this), name, this) : this[name];
      },
      set(value) {
        this[name] = value;
      },
    });
  }
  return [...hidden];
}
