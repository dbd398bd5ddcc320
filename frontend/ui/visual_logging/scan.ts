export interface ScannedElement {
  element: Element;
  /** The nearest ancestor that carries `jslog`, as the page is shown: through slots and shadow trees. */
  parent: Element | null;
}

/** Every shown element that carries `jslog`, ancestors first, and the shadow roots on the way. */
export function scan(documents: Iterable<Document>): {elements: ScannedElement[]; shadowRoots: ShadowRoot[]} {
  const elements: ScannedElement[] = [];
  const shadowRoots: ShadowRoot[] = [];
  const queue: Element[] = [];
  const parents: (Element | null)[] = [];
  const visit = (children: Iterable<Element>, parent: Element | null): void => {
    for (const child of children) {
      queue.push(child);
      parents.push(parent);
    }
  };
  for (const document of documents) {
    visit(document.body.children, null);
  }
  for (let index = 0; index < queue.length; index++) {
    const element = queue[index];
    let parent = parents[index];
    if (element.localName === 'template') {
      continue;
    }
    if (element.hasAttribute('jslog')) {
      elements.push({element, parent});
      parent = element;
    }
    const assigned = element.localName === 'slot' ? (element as HTMLSlotElement).assignedElements() : [];
    if (assigned.length) {
      visit(assigned, parent);
    } else if (element.shadowRoot) {
      shadowRoots.push(element.shadowRoot);
      visit(element.shadowRoot.children, parent);
    } else {
      visit(element.children, parent);
    }
  }
  return {elements, shadowRoots};
}
