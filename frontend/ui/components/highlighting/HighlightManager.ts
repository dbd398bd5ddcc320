/*
 * Marks text through the CSS Custom Highlight API: ranges go into one Highlight object, registered
 * under a name that style rules can refer to. Callers normally share one instance and pass either
 * ready ranges or text offsets. They must keep the Range objects, because removal goes by object
 * identity and an equal range made later removes nothing.
 */
import type {SourceRange} from '#models/text_utils/TextRange.ts';
import styles from './highlighting.css?inline';
import {RangeWalker} from './RangeWalker.ts';

export const HIGHLIGHT_REGISTRY = 'search-highlight';

let instance: HighlightManager | undefined;
/**
 * Kept outside the instance, so that a manager made with forceNew does not add the same styles to
 * the document again.
 */
let sheet: CSSStyleSheet | undefined;

/** Paints matches into rendered text and leaves the document as it is. */
export class HighlightManager {
  readonly #highlight = new Highlight();

  constructor() {
    if (!sheet) {
      sheet = new CSSStyleSheet();
      sheet.replaceSync(styles);
      document.adoptedStyleSheets.push(sheet);
    }
    // Takes the place of an earlier manager's entry, whose ranges are then no longer painted.
    CSS.highlights.set(HIGHLIGHT_REGISTRY, this.#highlight);
  }

  static instance({forceNew}: {forceNew?: boolean} = {}): HighlightManager {
    if (!instance || forceNew) {
      instance = new HighlightManager();
    }
    return instance;
  }

  addHighlight(range: Range): void {
    this.#highlight.add(range);
  }

  removeHighlight(range: Range): void {
    this.#highlight.delete(range);
  }

  addHighlights(ranges: readonly Range[]): void {
    for (const range of ranges) {
      this.addHighlight(range);
    }
  }

  removeHighlights(ranges: readonly Range[]): void {
    for (const range of ranges) {
      this.removeHighlight(range);
    }
  }

  /** Highlights parts of the text under a node, given in increasing order. Returns what to remove later. */
  highlightOrderedTextRanges(root: Node, sourceRanges: ReadonlyArray<Pick<SourceRange, 'offset' | 'length'>>): Range[] {
    const walker = new RangeWalker(root);
    const ranges = sourceRanges
      .map(({offset, length}) => walker.nextRange(offset, length))
      .filter(range => range !== null && !range.collapsed) as Range[];
    this.addHighlights(ranges);
    return ranges;
  }
}
