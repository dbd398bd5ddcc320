import {collapsedTextOf} from '#ui/legacy/components/object_ui/ExpandableTextPropertyValue.ts';
import {untruncatedNodeText} from '#ui/legacy/components/utils/linkText.ts';

const INDENT = '  ';

const substitutes = new WeakMap<Node, () => string>();

/** Sets the exported text of an element whose text nodes don't read well one after the other. */
export function setExportedText(element: Element, text: () => string): void {
  substitutes.set(element, text);
}

/** As in selections: an offset in a text, or the number of children before the point. */
export interface TextPoint {
  node: Node;
  offset: number;
}

/**
 * The text of a part of a row for the clipboard or a file: shortened texts in full, and each property of an expanded
 * object on its own line.
 */
export class ExportedText {
  text = '';
  /** Where the text of each node begins and ends. */
  readonly #spans = new Map<Node, {start: number; end: number}>();

  constructor(node: Node) {
    this.#write(node, 0);
  }

  /** The text between two points. A shortened text is taken whole or not at all. */
  between(from: TextPoint | null, to: TextPoint | null): string {
    const start = from ? this.#indexOf(from, 'start') : 0;
    return to ? this.text.slice(start, this.#indexOf(to, 'end')) : this.text.slice(start).replace(/\n$/, '');
  }

  #indexOf({node, offset}: TextPoint, side: 'start' | 'end'): number {
    // Some texts are written as a whole, without a look at the nodes inside.
    let written: Node | null = node;
    while (written && !this.#spans.has(written)) {
      written = written.parentNodeOrShadowHost();
    }
    const span = written ? this.#spans.get(written)! : {start: 0, end: this.text.length};
    if (written !== node) {
      return span[side];
    }
    if (node instanceof Text) {
      const isShortened = span.end - span.start !== node.length;
      return isShortened ? span[offset > 0 ? side : 'start'] : span.start + offset;
    }
    const next = node.childNodes[offset];
    return next ? (this.#spans.get(next)?.start ?? span[side]) : span.end;
  }

  #write(node: Node, depth: number): void {
    const start = this.text.length;
    const text = substitutes.get(node)?.() ?? collapsedTextOf(node);
    if (text !== undefined) {
      this.text += text;
    } else if (node instanceof Text) {
      this.text += untruncatedNodeText(node);
    } else if (node instanceof ShadowRoot) {
      this.#writeAll(node.childNodes, depth);
    } else if (node instanceof Element && !(node instanceof HTMLStyleElement)) {
      this.#writeElement(node, depth);
    }
    this.#spans.set(node, {start, end: this.text.length});
  }

  #writeElement(element: Element, depth: number): void {
    const children = childrenOf(element);
    if (!element.matches('ol.children')) {
      if (depth > 0 && element instanceof HTMLLIElement) {
        this.text += `\n${INDENT.repeat(depth)}`;
      }
      this.#writeAll(children, depth);
    } else if (element.classList.contains('expanded')) {
      const {length} = this.text;
      this.#writeAll(children, depth + 1);
      if (depth === 0 && this.text.length > length) {
        // Text after the object starts on a new line, too.
        this.text += '\n';
      }
    }
  }

  #writeAll(nodes: Iterable<Node>, depth: number): void {
    for (const node of nodes) {
      this.#write(node, depth);
    }
  }
}

export function exportedText(node: Node): string {
  return new ExportedText(node).text;
}

function childrenOf(element: Element): Iterable<Node> {
  if (element instanceof HTMLSlotElement) {
    return element.assignedNodes({flatten: true});
  }
  return element.shadowRoot ? [element.shadowRoot] : element.childNodes;
}
