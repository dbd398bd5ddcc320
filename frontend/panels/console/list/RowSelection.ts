import {untruncatedNodeText, untruncatedText} from '#ui/legacy/components/utils/linkText.ts';
import {RowReader} from '../rows/RowReader.ts';
import type {ConsoleViewport, ConsoleViewportRow} from './ConsoleViewport.ts';

/** An end of a selection. It stays valid after its row was removed from the page. */
interface ViewportSelectionPoint {
  item: number;
  node: Node;
  offset: number;
}

/** The text selection of a viewport, which may include rows that are not in the page. */
export class RowSelection {
  readonly #viewport: ConsoleViewport;
  #anchor: ViewportSelectionPoint | null = null;
  #head: ViewportSelectionPoint | null = null;
  #isBackward = false;

  constructor(viewport: ConsoleViewport) {
    this.#viewport = viewport;
  }

  /** Stores the page's selection. Returns whether it is inside this viewport. */
  update(selection: Selection | null): boolean {
    const {element, topGapElement, bottomGapElement, renderedItems, firstActiveIndex, itemCount} = this.#viewport;
    const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
    if (!selection || !range || selection.isCollapsed || !element.hasSelection()) {
      return this.#forget();
    }
    const isSelected = (row: ConsoleViewportRow): boolean => range.intersectsNode(row.element());
    const first = renderedItems.findIndex(isSelected);
    const last = renderedItems.findLastIndex(isSelected);
    const reachesTop = this.#viewport.topGapElementActive && range.intersectsNode(topGapElement);
    const reachesBottom = this.#viewport.bottomGapElementActive && range.intersectsNode(bottomGapElement);
    if (first === -1 && !reachesTop && !reachesBottom) {
      return this.#forget();
    }
    if (!this.#anchor || !this.#head) {
      this.#anchor = {item: 0, node: element, offset: 0};
      this.#head = {item: itemCount - 1, node: element, offset: element.childNodes.length};
      this.#isBackward = false;
    }

    let [start, end] = this.#ends()!;
    const isBackward = isBackwardSelection(selection);
    if (first !== -1) {
      const newStart = {item: firstActiveIndex + first, node: range.startContainer, offset: range.startOffset};
      const newEnd = {item: firstActiveIndex + last, node: range.endContainer, offset: range.endOffset};
      if (reachesTop && reachesBottom) {
        start = newStart.item < start.item ? newStart : start;
        end = newEnd.item > end.item ? newEnd : end;
      } else if (reachesTop) {
        start = isBackward ? this.#head : this.#anchor;
        end = newEnd;
      } else if (reachesBottom) {
        start = newStart;
        end = isBackward ? this.#anchor : this.#head;
      } else {
        start = newStart;
        end = newEnd;
      }
    }
    this.#anchor = isBackward ? end : start;
    this.#head = isBackward ? start : end;
    this.#isBackward = isBackward;
    return true;
  }

  #forget(): false {
    this.#anchor = null;
    this.#head = null;
    return false;
  }

  /** In document order. */
  #ends(): [start: ViewportSelectionPoint, end: ViewportSelectionPoint] | null {
    if (!this.#anchor || !this.#head) {
      return null;
    }
    return this.#isBackward ? [this.#head, this.#anchor] : [this.#anchor, this.#head];
  }

  /** Restores the page's selection after rows were removed and added. */
  restore(selection: Selection): void {
    if (!this.#anchor || !this.#head) {
      return;
    }
    const anchor = this.#place(this.#anchor, this.#isBackward);
    const head = this.#place(this.#head, !this.#isBackward);
    selection.setBaseAndExtent(anchor.node, anchor.offset, head.node, head.offset);
  }

  #place({item, node, offset}: ViewportSelectionPoint, isLater: boolean): {node: Node; offset: number} {
    const {firstActiveIndex, lastActiveIndex, topGapElement, bottomGapElement} = this.#viewport;
    if (item < firstActiveIndex) {
      return {node: topGapElement, offset: isLater ? 1 : 0};
    }
    if (item > lastActiveIndex) {
      return {node: bottomGapElement, offset: isLater ? 1 : 0};
    }
    return {node, offset};
  }

  /** Whether the selection starts or ends in this element. */
  endsIn(element: Element): boolean {
    return [this.#anchor, this.#head].some(point => point !== null && element.isSelfOrAncestor(point.node));
  }

  some(predicate: (index: number) => boolean): boolean {
    const ends = this.#ends();
    for (let index = ends?.[0].item ?? 0; ends && index <= ends[1].item; index++) {
      if (predicate(index)) {
        return true;
      }
    }
    return false;
  }

  /** The selected text also of rows that have to be drawn for it. */
  async completeText(rowAt: (index: number) => ConsoleViewportRow | null): Promise<string | null> {
    const ends = this.#ends();
    if (!ends) {
      return null;
    }
    const [start, end] = ends;
    const rows = Array.from({length: end.item - start.item + 1}, (_, index) => rowAt(start.item + index));
    return new RowReader().read(
      rows.filter(row => row !== null),
      row => {
        const element = row.element();
        const hasEnd = [start, end].some(({node}) => element.isSelfOrAncestor(node));
        return hasEnd ? selectedTextOf(element, start, end) : row.toExportString();
      },
    );
  }

  /** The selected text with one line per row and all links in full; null when nothing is selected. */
  text(rowAt: (index: number) => ConsoleViewportRow | null): string | null {
    const ends = this.#ends();
    if (!ends) {
      return null;
    }
    const [start, end] = ends;
    const texts: string[] = [];
    for (let index = start.item; index <= end.item; index++) {
      const row = rowAt(index);
      texts.push(row ? selectedTextOf(row.element(), start, end) : '');
      row?.releaseElement();
    }
    return texts.join('\n');
  }
}

function isBackwardSelection({anchorNode, anchorOffset, focusNode, focusOffset}: Selection): boolean {
  if (!anchorNode || !focusNode) {
    return false;
  }
  const range = document.createRange();
  range.setStart(anchorNode, anchorOffset);
  range.setEnd(focusNode, focusOffset);
  return range.collapsed;
}

function selectedTextOf(row: HTMLElement, start: ViewportSelectionPoint, end: ViewportSelectionPoint): string {
  return untruncatedText(row).slice(
    row.isSelfOrAncestor(start.node) ? textOffset(row, start) : 0,
    row.isSelfOrAncestor(end.node) ? textOffset(row, end) : undefined,
  );
}

/** The number of characters of the row's text before the point. */
function textOffset(row: HTMLElement, point: ViewportSelectionPoint): number {
  let {node, offset} = point;
  const ownLength = node.textContent?.length ?? 0;
  if (node.nodeType !== Node.TEXT_NODE) {
    if (offset < node.childNodes.length) {
      node = node.childNodes[offset];
      offset = 0;
    } else {
      offset = ownLength;
    }
  }
  const texts = new Set(row.childTextNodes());
  let length = 0;
  for (let before = row.traverseNextNode(row); before && before !== node; before = before.traverseNextNode(row)) {
    if (texts.has(before)) {
      length += untruncatedNodeText(before).length;
    }
  }
  if (offset > 0) {
    const fullLength = (node instanceof Element ? untruncatedText(node) : untruncatedNodeText(node)).length;
    // A point inside a shortened link selects all of it.
    offset = fullLength === ownLength ? offset : fullLength;
  }
  return length + offset;
}
