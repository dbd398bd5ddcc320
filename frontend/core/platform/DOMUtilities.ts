// Checks the node type, not the class, because nodes of other windows have other classes.
export function isShadowRoot(node: Node): node is ShadowRoot {
  return node.nodeType === Node.DOCUMENT_FRAGMENT_NODE && 'host' in node;
}

/** The parent node; for a shadow root, its host. */
export function parentNodeOrShadowHost(node: Node): Node | null {
  return node.parentNode ?? (isShadowRoot(node) ? node.host : null);
}

/**
 * The next node in the order in which the reader sees the document: hosts are followed by their shadow roots, and slots
 * by the nodes assigned to them. Never leaves `stayWithin`.
 */
export function traverseNextNode(node: Node, stayWithin?: Node | null, skipShadowRoot = false): Node | null {
  const element = node as Partial<HTMLSlotElement>;
  const inside = (!skipShadowRoot && element.shadowRoot) || element.assignedNodes?.()[0] || node.firstChild;
  if (inside) {
    return inside;
  }
  for (let current: Node | null = node; current; ) {
    if (current === stayWithin) {
      return null;
    }
    const slot: HTMLSlotElement | null = (current as Partial<Element>).assignedSlot ?? null;
    const siblings: Node[] | undefined = slot?.assignedNodes();
    const next: Node | null = siblings ? (siblings[siblings.indexOf(current) + 1] ?? null) : current.nextSibling;
    if (next) {
      return next;
    }
    current = slot ?? parentNodeOrShadowHost(current);
  }
  return null;
}

/** The previous node in document order, up to `stayWithin`. */
export function traversePreviousNode(node: Node, stayWithin?: Node | null): Node | null {
  if (node === stayWithin) {
    return null;
  }
  let previous = node.previousSibling;
  while (previous?.lastChild) {
    previous = previous.lastChild;
  }
  return previous ?? parentNodeOrShadowHost(node);
}

/** The focused element, also inside open shadow roots. */
export function deepActiveElement(document: Document): Element | null {
  let element = document.activeElement;
  while (element?.shadowRoot?.activeElement) {
    element = element.shadowRoot.activeElement;
  }
  return element;
}

/** The nearest shadow root above the node. */
export function getEnclosingShadowRootForNode(node: Node): ShadowRoot | null {
  let parent = parentNodeOrShadowHost(node);
  while (parent && !isShadowRoot(parent)) {
    parent = parentNodeOrShadowHost(parent);
  }
  return parent;
}

export type WordDirection = 'backward' | 'forward' | 'both';

/**
 * The word around a caret: a range from the offset to the nearest stop characters on both sides, or to the edges of
 * `stayWithin`. With a direction, it extends to that side only.
 */
export function rangeOfWord(
  node: Node,
  offset: number,
  stopCharacters: string,
  stayWithin: Node = node,
  direction: WordDirection = 'both',
): Range {
  const document = node.ownerDocument;
  if (!document) {
    throw new Error('No `ownerDocument` found for rootNode');
  }
  const start = direction === 'forward' ? {node, offset} : findWordStart(node, offset, stopCharacters, stayWithin);
  const end = direction === 'backward' ? {node, offset} : findWordEnd(node, offset, stopCharacters, stayWithin);
  const range = document.createRange();
  range.setStart(start.node, start.offset);
  range.setEnd(end.node, end.offset);
  return range;
}

interface Position {
  node: Node;
  offset: number;
}

function findWordStart(from: Node, offset: number, stopCharacters: string, stayWithin: Node): Position {
  for (let node: Node | null = from; node && node !== stayWithin; node = traversePreviousNode(node, stayWithin)) {
    if (node.nodeType !== Node.TEXT_NODE) {
      continue;
    }
    const text = node.nodeValue ?? '';
    for (let i = (node === from ? offset : text.length) - 1; i >= 0; --i) {
      if (stopCharacters.includes(text[i])) {
        return {node, offset: i + 1};
      }
    }
  }
  return {node: stayWithin, offset: 0};
}

function findWordEnd(from: Node, offset: number, stopCharacters: string, stayWithin: Node): Position {
  if (from === stayWithin) {
    return {node: stayWithin, offset: 0};
  }
  for (let node: Node | null = from; node; node = traverseNextNode(node, stayWithin)) {
    if (node.nodeType !== Node.TEXT_NODE) {
      continue;
    }
    const text = node.nodeValue ?? '';
    for (let i = node === from ? offset : 0; i < text.length; ++i) {
      if (stopCharacters.includes(text[i])) {
        return {node, offset: i};
      }
    }
  }
  const length =
    stayWithin.nodeType === Node.TEXT_NODE ? (stayWithin.nodeValue ?? '').length : stayWithin.childNodes.length;
  return {node: stayWithin, offset: length};
}
