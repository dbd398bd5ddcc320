/** What elements were like when the mouse first came to them. A replay finds them so, too. */
const noted = new WeakMap<Node, {classes: Set<string>; placeholder: string | null}>();

/** To be called whenever the mouse comes to an element, before the page hears of it. */
export function noteTraits(event: Event): void {
  for (const node of event.composedPath()) {
    if (node instanceof Element && !noted.has(node)) {
      noted.set(node, {classes: new Set(node.classList), placeholder: node.getAttribute('placeholder')});
    }
  }
}

/** Without those that the page has added since, as for the item under the mouse. */
export function lastingClasses(element: Element): string[] {
  const classes = noted.get(element)?.classes;
  return [...element.classList].filter(name => classes?.has(name) ?? true);
}

/** The accessible name, unless it is a placeholder that the page has added since, as the mask of a field. */
export function lastingName(node: Node, name: string): string {
  const before = noted.get(node);
  const placeholder = before && (node as Element).getAttribute('placeholder');
  return placeholder?.trim() === name && placeholder !== before?.placeholder ? '' : name;
}
