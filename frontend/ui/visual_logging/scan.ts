export interface ScannedElement {
  element: Element;
  /** The nearest ancestor that carries `jslog`, as the page is shown: through slots and shadow trees. */
  parent: Element | null;
}

/** Containers that are drawn only near the view are skipped, because measuring their content would force its layout. */
function isUndrawn(element: Element): boolean {
  return (
    element.hasAttribute('data-drawn-lazily') &&
    !element.querySelector(':scope > :not(.hidden)')?.checkVisibility({contentVisibilityAuto: true})
  );
}

/** Every shown element that carries `jslog`, ancestors first, and the shadow roots on the way. */
export function scan(documents: Iterable<Document>): {elements: ScannedElement[]; shadowRoots: ShadowRoot[]} {
  const elements: ScannedElement[] = [];
  const shadowRoots: ShadowRoot[] = [];
  const queue: Element[] = [];
  const parents: (Element | null)[] = [];
  const visitChildren = (root: ParentNode, parent: Element | null): void => {
    for (let child = root.firstElementChild; child; child = child.nextElementSibling) {
      queue.push(child);
      parents.push(parent);
    }
  };
  for (const document of documents) {
    visitChildren(document.body, null);
  }
  for (let index = 0; index < queue.length; index++) {
    const element = queue[index];
    let parent = parents[index];
    if (element.localName === 'template' || isUndrawn(element)) {
      continue;
    }
    if (element.hasAttribute('jslog')) {
      elements.push({element, parent});
      parent = element;
    }
    const assigned = element.localName === 'slot' ? (element as HTMLSlotElement).assignedElements() : [];
    const {shadowRoot} = element;
    if (assigned.length) {
      queue.push(...assigned);
      parents.push(...assigned.map(() => parent));
    } else if (shadowRoot) {
      shadowRoots.push(shadowRoot);
      visitChildren(shadowRoot, parent);
    } else {
      visitChildren(element, parent);
    }
  }
  return {elements, shadowRoots};
}
