/**
 * Turns offsets into the text under a node into ranges of the page. It only walks forward: ranges are asked for in
 * increasing order.
 */
export class RangeWalker {
  readonly root: Node;
  readonly #nodes: TreeWalker;
  #node: Text | null;
  /** The characters before the current node. */
  #offset = 0;

  constructor(root: Node) {
    this.root = root;
    this.#nodes = (root.ownerDocument ?? (root as Document)).createTreeWalker(root, NodeFilter.SHOW_TEXT);
    this.#node = this.#nodes.nextNode() as Text | null;
  }

  nextRange(start: number, length: number): Range | null {
    if (length <= 0) {
      return null;
    }
    const range = new Range();
    const first = this.#goTo(start);
    if (!first) {
      return null;
    }
    range.setStart(first, start - this.#offset);
    const last = this.#goTo(start + length);
    if (!last) {
      return null;
    }
    range.setEnd(last, start + length - this.#offset);
    return range;
  }

  /** An offset between two nodes belongs to the first one. */
  #goTo(offset: number): Text | null {
    if (offset < this.#offset) {
      return null;
    }
    while (this.#node && offset > this.#offset + this.#node.length) {
      this.#offset += this.#node.length;
      this.#node = this.#nodes.nextNode() as Text | null;
    }
    return this.#node;
  }
}
