/*
 * Maps matches to the nodes they were rendered as, and back, to mark related parts across the
 * lines of a trace. addMatch() fills both maps and attaches the handlers; on enter, these look up
 * the nodes and push their ranges on a stack whose top is shown. All instances share one
 * registered Highlight.
 */
import type {Match} from '#core/sdk/css/CSSPropertyParser.ts';

/** Highlights, on every line of a trace, the parts that come from the same match as the part under the pointer. */
export class Highlighting {
  static readonly REGISTRY_NAME = 'css-value-tracing';

  readonly #highlight = CSS.highlights.get(Highlighting.REGISTRY_NAME) ?? new Highlight();
  readonly #nodesOfMatch = new Map<Match, Node[][]>();
  readonly #matchesOfNode = new Map<EventTarget, Match[]>();
  /** The highlights of each nested part that contains the pointer. */
  readonly #stack: Range[][] = [];

  constructor() {
    CSS.highlights.set(Highlighting.REGISTRY_NAME, this.#highlight);
  }

  addMatch(match: Match, nodes: Node[]): void {
    if (!nodes.length) {
      return;
    }
    this.#nodesOfMatch.set(match, [...(this.#nodesOfMatch.get(match) ?? []), nodes]);
    for (const node of nodes) {
      // A node can belong to several matches, when an outer one renders to the same nodes as an
      // inner one.
      this.#matchesOfNode.set(node, [...(this.#matchesOfNode.get(node) ?? []), match]);
      if (node instanceof HTMLElement) {
        node.onmouseenter = node.onfocus = () => this.#enter(node);
        node.onmouseleave = node.onblur = () => this.#leave();
        node.tabIndex = 0;
      }
    }
  }

  #enter(node: Node): void {
    const lists = this.#matchesOfNode.get(node)!.flatMap(match => this.#nodesOfMatch.get(match)!);
    // Lines that were rendered but not shown are skipped, since a range cannot start before a node
    // without a parent. Even an empty list is pushed, so that #leave() pops its own entry.
    this.#stack.push(
      lists
        .filter(nodes => nodes[0].isConnected && nodes.at(-1)!.isConnected)
        .map(nodes => {
          const range = new Range();
          range.setStartBefore(nodes[0]);
          range.setEndAfter(nodes.at(-1)!);
          return range;
        }),
    );
    this.#show();
  }

  #leave(): void {
    // Leaving an inner part brings back the highlight of the part around it.
    this.#stack.pop();
    this.#show();
  }

  #show(): void {
    this.#highlight.clear();
    for (const range of this.#stack.at(-1) ?? []) {
      this.#highlight.add(range);
    }
  }
}
