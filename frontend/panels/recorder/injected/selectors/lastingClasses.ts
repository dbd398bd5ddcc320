/** The classes that elements had when the mouse first came to them. */
const classes = new WeakMap<EventTarget, Set<string>>();

/** To be called whenever the mouse comes to an element, before the page hears of it. */
export function noteClasses(event: Event): void {
  for (const node of event.composedPath()) {
    if (node instanceof Element && !classes.has(node)) {
      classes.set(node, new Set(node.classList));
    }
  }
}

/** Without those that the page has added since, as for the item under the mouse: a replay finds the item before that. */
export function lastingClasses(element: Element): string[] {
  const noted = classes.get(element);
  return [...element.classList].filter(name => noted?.has(name) ?? true);
}
