/**
 * Highlights ranges of an element's text by putting that text into new spans, and records each DOM
 * step so that it can be undone and repeated. Ranges count characters over all the text nodes
 * joined together, so one range may cross several nodes. Existing text nodes are shortened or
 * emptied but never removed, which lets the recorded steps refer to them later. Reverting walks
 * the record backwards, and applying walks it forwards.
 */
export const highlightedSearchResultClassName = 'highlighted-search-result';
export const highlightedCurrentSearchResultClassName = 'current-search-result';

/** A part of the element's whole text. */
export interface HighlightRange {
  readonly offset: number;
  readonly length: number;
}

/** One step of a highlighting, kept to undo or repeat it. */
export type DomChange =
  | {type: 'added'; node: Node; parent: Node; nextSibling: Node | null}
  | {type: 'changed'; node: Node; oldText: string; newText: string};

/** Wraps the ranges, which are sorted and don't overlap, of the element's text; returns the new spans. */
export function highlightRangesWithStyleClass(
  element: Element,
  resultRanges: readonly HighlightRange[],
  styleClass: string,
  changes: DomChange[] = [],
): Element[] {
  const textNodes = element.childTextNodes();
  const texts = textNodes.map(node => node.textContent ?? '');
  const text = texts.join('');
  let offset = 0;
  // Each place maps a text node to its part of the joined text. The entries are updated below as
  // nodes lose their front.
  const nodes = textNodes.map((node, index) => {
    const {length} = texts[index]!;
    const place = {node, offset, length};
    offset += length;
    return place;
  });

  const change = (node: Node, newText: string): void => {
    // The old text has to be recorded before the next line overwrites it.
    changes.push({type: 'changed', node, oldText: node.textContent ?? '', newText});
    node.textContent = newText;
  };
  const add = (node: Node, parent: Node, nextSibling: Node | null): void => {
    parent.insertBefore(node, nextSibling);
    changes.push({type: 'added', node, parent, nextSibling});
  };

  const highlights: Element[] = [];
  let startIndex = 0;
  for (const range of resultRanges) {
    const end = range.offset + range.length;
    // Nodes that end at or before the range are passed for good, which works only because ranges
    // are sorted.
    while (startIndex < nodes.length && nodes[startIndex]!.offset + nodes[startIndex]!.length <= range.offset) {
      startIndex++;
    }
    let endIndex = startIndex;
    // The comparison is strict, so a range that ends exactly at a node's end stays within that
    // node.
    while (endIndex < nodes.length && nodes[endIndex]!.offset + nodes[endIndex]!.length < end) {
      endIndex++;
    }
    const first = nodes[startIndex];
    const last = nodes[endIndex];
    // The range reaches beyond the text, and any later one would too.
    if (!first || !last) {
      break;
    }

    const highlight = element.ownerDocument.createElement('span');
    highlight.className = styleClass;
    highlight.textContent = text.slice(range.offset, end);
    // Must be read before the last node is cut, because first and last may be the same node. For
    // nodes "abc" and "def" with offset 1 and length 3, the span gets "bcd", "a" stays in front
    // and "ef" remains in the last node.
    const textBefore = (first.node.textContent ?? '').slice(0, range.offset - first.offset);
    change(last.node, (last.node.textContent ?? '').slice(end - last.offset));
    if (first === last) {
      add(highlight, last.node.parentNode!, last.node);
      // The highlight goes in first because the text before it is placed relative to it; repeating
      // the steps relies on the same order.
      add(element.ownerDocument.createTextNode(textBefore), last.node.parentNode!, highlight);
    } else {
      add(highlight, first.node.parentNode!, first.node.nextSibling);
      change(first.node, textBefore);
      for (const {node} of nodes.slice(startIndex + 1, endIndex)) {
        change(node, '');
      }
    }
    highlights.push(highlight);
    startIndex = endIndex;
    // The last node now begins where the range ended, so the next range can start in the same
    // node.
    last.offset = end;
    last.length = (last.node.textContent ?? '').length;
  }
  return highlights;
}

export function highlightSearchResults(
  element: Element,
  resultRanges: readonly HighlightRange[],
  changes?: DomChange[],
): Element[] {
  return highlightRangesWithStyleClass(element, resultRanges, highlightedSearchResultClassName, changes);
}

/** @public */
export function highlightSearchResult(
  element: Element,
  offset: number,
  length: number,
  changes?: DomChange[],
): Element | null {
  return highlightSearchResults(element, [{offset, length}], changes)[0] ?? null;
}

/**
 * Expects the DOM as it was before the changes. Order matters, since a node may be inserted before
 * one that an earlier step added.
 */
export function applyDomChanges(changes: readonly DomChange[]): void {
  for (const change of changes) {
    if (change.type === 'added') {
      change.parent.insertBefore(change.node, change.nextSibling);
    } else {
      change.node.textContent = change.newText;
    }
  }
}

export function revertDomChanges(changes: readonly DomChange[]): void {
  // Going backwards gives a node that was cut several times its first text last. The reversed copy
  // leaves the list itself ready for another applyDomChanges.
  for (const change of changes.toReversed()) {
    if (change.type === 'added') {
      (change.node as ChildNode).remove();
    } else {
      change.node.textContent = change.oldText;
    }
  }
}
