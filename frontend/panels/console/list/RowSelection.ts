import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {ExportedText, type TextPoint} from '../rows/exportedText.ts';
import {RowReader} from '../rows/RowReader.ts';
import type {ConsoleViewport, ConsoleViewportRow, ConsoleViewportSource} from './ConsoleViewport.ts';

/** Invisible, but a selection can only start or end in a text. */
const GAP_TEXT = '\ufeff'.repeat(3);

/** An end of the selection. It stays valid while its row is not in the page. */
interface RowPoint {
  row: ConsoleViewportRow;
  /** Where the row was last in the list. */
  index: number;
  /** The place in the row; null if the row is selected up to its edge. */
  point: TextPoint | null;
}

interface SelectedRows {
  /** In the order of the list. */
  start: RowPoint;
  end: RowPoint;
  /** The user has selected from the end to the start. */
  isBackward: boolean;
  /** Nothing is selected, but a selection may be extended from here. */
  isCursor: boolean;
}

/**
 * The text selection of a viewport. The page's own selection can't reach rows that are not in the page, so a point in the
 * middle of a gap takes the place of an end that is there.
 */
export class RowSelection {
  readonly #viewport: ConsoleViewport;
  readonly #source: ConsoleViewportSource;
  #selected: SelectedRows | null = null;
  /** The height in the window to which the user drags the end of the selection; null if no button is pressed. */
  #draggedTo: number | null = null;

  constructor(viewport: ConsoleViewport, source: ConsoleViewportSource) {
    this.#viewport = viewport;
    this.#source = source;
    viewport.topGapElement.textContent = GAP_TEXT;
    viewport.bottomGapElement.textContent = GAP_TEXT;
    viewport.contentElement().addEventListener('mousedown', ({button, clientY}) => {
      this.#draggedTo = button === 0 ? clientY : null;
    });
    const dragged = ({buttons, clientY}: MouseEvent) => {
      this.#draggedTo = this.#draggedTo === null || !buttons ? null : clientY;
    };
    addEventListener('mousemove', dragged, {capture: true});
    addEventListener('mouseup', dragged, {capture: true});
  }

  /** The indices of the first and the last selected row; null when no text is selected. */
  get range(): [first: number, last: number] | null {
    const selected = this.#selected;
    return selected && !selected.isCursor ? [selected.start.index, selected.end.index] : null;
  }

  /** The row in which the keys that extend the selection would start; -1 for none. */
  get focusIndex(): number {
    const selected = this.#selected;
    return selected ? (selected.isBackward ? selected.start : selected.end).index : -1;
  }

  /** Stores the page's selection. One in a text that is being edited is none of the list. */
  update(selection: Selection | null): void {
    this.#locateRows();
    const isEdited = isEditing() && this.#viewport.contentElement().hasFocus();
    this.#selected = selection && !isEdited ? this.#read(selection) : null;
  }

  /** Rows may have moved in the list since. The selection ends with a row that has left it. */
  #locateRows(): void {
    const {start, end} = this.#selected ?? {};
    for (const known of [start, end]) {
      if (known && this.#source.itemElement(known.index) !== known.row) {
        known.index = this.#viewport.indexOf(known.row);
      }
    }
    if (start?.index === -1 || end?.index === -1) {
      this.#selected = null;
    }
  }

  #read(selection: Selection): SelectedRows | null {
    const {topGapElement, bottomGapElement} = this.#viewport;
    const content = this.#viewport.contentElement();
    const ends = composedEnds(selection, content);
    const isInside = (node: Node) =>
      [topGapElement, content, bottomGapElement].some(element => element.isSelfOrAncestor(node));
    if (!ends?.some(({node}) => isInside(node)) && !(ends && selection.containsNode(content, true))) {
      return null;
    }
    const isBackward = selection.direction === 'backward';
    const isCursor = ends[0].node === ends[1].node && ends[0].offset === ends[1].offset;
    const known = this.#selected;
    // The user may have extended the selection to the other side of its fixed end.
    const isTurned = known !== null && known.isBackward !== isBackward;
    const start = this.#rowPointAt(ends[0], true, isTurned ? known.end : known?.start);
    const end = this.#rowPointAt(ends[1], false, isTurned ? known.start : known?.end);
    return start && end && start.index <= end.index ? {start, end, isBackward, isCursor} : null;
  }

  #rowPointAt(point: TextPoint, isStart: boolean, known: RowPoint | undefined): RowPoint | null {
    const {renderedItems, firstActiveIndex, topGapElement, bottomGapElement} = this.#viewport;
    const rendered = renderedItems.findIndex(row => row.element().isSelfOrAncestor(point.node));
    if (rendered !== -1) {
      return {row: renderedItems[rendered], index: firstActiveIndex + rendered, point};
    }
    const isInGap = [topGapElement, bottomGapElement].some(gap => gap.firstChild === point.node);
    if (known && isInGap && point.offset > 0 && point.offset < GAP_TEXT.length) {
      return known;
    }
    const index = isStart
      ? this.#countRowsBefore(point, 0)
      : this.#countRowsBefore(point, this.#viewport.itemCount) - 1;
    const row = index >= 0 ? this.#source.itemElement(index) : null;
    return row && {row, index, point: null};
  }

  /** For a point that is in no row; `outside` for one outside of the list. */
  #countRowsBefore({node, offset}: TextPoint, outside: number): number {
    const {renderedItems, firstActiveIndex, lastActiveIndex, itemCount} = this.#viewport;
    const {topGapElement, bottomGapElement} = this.#viewport;
    if (topGapElement.isSelfOrAncestor(node)) {
      return offset ? firstActiveIndex : 0;
    }
    if (bottomGapElement.isSelfOrAncestor(node)) {
      return offset ? itemCount : lastActiveIndex + 1;
    }
    if (node === this.#viewport.contentElement()) {
      const before = [...node.childNodes].slice(0, offset);
      return firstActiveIndex + renderedItems.filter(row => before.includes(row.element())).length;
    }
    return outside;
  }

  /** Repairs the page's selection after rows were removed and added. */
  restore(selection: Selection | null): void {
    this.#locateRows();
    if (!selection || !this.#selected) {
      return;
    }
    const {start, end, isBackward, isCursor} = this.#selected;
    const places = [this.#place(start, true), this.#place(end, isCursor)];
    const draggedEnd = isBackward ? 0 : 1;
    places[draggedEnd] = this.#placeDragged([start, end][draggedEnd].index) ?? places[draggedEnd];
    const present = composedEnds(selection, this.#viewport.contentElement());
    if (places.some(({node, offset}, index) => present?.[index].node !== node || present[index].offset !== offset)) {
      const [anchor, focus] = isBackward ? places.toReversed() : places;
      selection.setBaseAndExtent(anchor.node, anchor.offset, focus.node, focus.offset);
    }
  }

  /**
   * While the user drags beyond the edge of the list, it scrolls, and the selection goes up to that edge. Browsers don't do
   * that by themselves if the row that they have reached is removed.
   */
  #placeDragged(index: number): TextPoint | null {
    const {element, firstActiveIndex, lastActiveIndex} = this.#viewport;
    if (this.#draggedTo === null) {
      return null;
    }
    const {top, bottom} = element.getBoundingClientRect();
    const isBelow = this.#draggedTo >= bottom || index < firstActiveIndex;
    if (!isBelow && this.#draggedTo > top && index <= lastActiveIndex) {
      return null;
    }
    const row = this.#viewport.renderedElementAt(
      isBelow ? this.#viewport.lastVisibleIndex() : this.#viewport.firstVisibleIndex(),
    );
    return row && {node: row, offset: isBelow ? row.childNodes.length : 0};
  }

  #place({row, index, point}: RowPoint, isStart: boolean): TextPoint {
    const {firstActiveIndex, lastActiveIndex, topGapElement, bottomGapElement} = this.#viewport;
    if (index < firstActiveIndex || index > lastActiveIndex) {
      const gap = index < firstActiveIndex ? topGapElement : bottomGapElement;
      return {node: gap.firstChild!, offset: isStart ? 1 : 2};
    }
    const element = row.element();
    return point && element.isSelfOrAncestor(point.node)
      ? point
      : {node: element, offset: isStart ? 0 : element.childNodes.length};
  }

  /** Whether the selection starts or ends in this element. */
  endsIn(element: Element): boolean {
    const {start, end} = this.#selected ?? {};
    return [start, end].some(known => known?.point && element.isSelfOrAncestor(known.point.node));
  }

  #rows(): ConsoleViewportRow[] {
    const [first, last] = this.range ?? [0, -1];
    return Array.from({length: last - first + 1}, (_, index) => this.#source.itemElement(first + index)!);
  }

  /** The selected text, with all links in full; null when nothing is selected. */
  text(): string | null {
    const texts = this.#rows().map(row => {
      const text = this.#textOf(row);
      row.releaseElement();
      return text;
    });
    return texts.length ? texts.join('\n') : null;
  }

  /** The same, also of rows that have to be drawn for it. */
  completeText(): Promise<string> {
    return new RowReader().read(this.#rows(), row => this.#textOf(row));
  }

  #textOf(row: ConsoleViewportRow): string {
    const {start, end} = this.#selected!;
    const from = start.row === row ? start.point : null;
    const to = end.row === row ? end.point : null;
    return from || to ? new ExportedText(row.element()).between(from, to) : row.toExportString();
  }
}

/** In the order of the page, also if they are in different shadow roots. */
function composedEnds(selection: Selection, inside: Element): [start: TextPoint, end: TextPoint] | null {
  if (!selection.rangeCount) {
    return null;
  }
  const shadowRoots = new Set<ShadowRoot>();
  for (let root = inside.getRootNode(); root instanceof ShadowRoot; root = root.host.getRootNode()) {
    shadowRoots.add(root);
  }
  for (;;) {
    // Browsers of 2024 don't have this yet. There, an end inside of an object counts as one beside it.
    const range = (selection as Partial<Selection>).getComposedRanges
      ? selection.getComposedRanges({shadowRoots: [...shadowRoots]})[0]
      : selection.getRangeAt(0);
    const {startContainer, startOffset, endContainer, endOffset} = range;
    // An end in an unknown shadow root is given as a point beside its host.
    const hosts = [startContainer.childNodes[startOffset], endContainer.childNodes[endOffset - 1]];
    const roots = hosts.flatMap(host => (host instanceof Element && host.shadowRoot) || []);
    if (roots.every(root => shadowRoots.has(root))) {
      return [
        {node: startContainer, offset: startOffset},
        {node: endContainer, offset: endOffset},
      ];
    }
    for (const root of roots) {
      shadowRoots.add(root);
    }
  }
}
