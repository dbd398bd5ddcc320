/*
 * Builds a list of CSS selectors, outermost first, that leads through nested shadow roots to an
 * element. The climb goes from root to root and adds a host's selector only where the outermost
 * one so far isn't unique. The finished list is then replayed to see where it leads.
 */
import {cssPathWithinRoot} from './CSSSelector.ts';
import {findUniquePath, PartGroups, type PathBuilder} from './findUniquePath.ts';
import {deepQuerySelector, deepQuerySelectorAll} from './tree.ts';

class PiercePathBuilder implements PathBuilder<string[][]> {
  readonly #attributes: readonly string[];
  readonly #parts = new PartGroups();

  constructor(attributes: readonly string[]) {
    this.#attributes = attributes;
  }

  inc(node: Node): Node {
    return node.getRootNode();
  }

  self(node: Node): Node {
    return node instanceof ShadowRoot ? node.host : node;
  }

  valueOf(node: Node): string[][] {
    this.#parts.add(cssPathWithinRoot(node, this.#attributes));
    return this.#parts.groups;
  }

  /**
   * Only the outermost selector is tested, as the later ones are searched within what it finds.
   */
  gte([[outermost]]: string[][], scope: Node): boolean {
    this.#parts.countTest();
    return deepQuerySelectorAll(scope, outermost).length === 1;
  }
}

/** Selectors that are searched in all shadow roots. Null if they would find another element first. */
export function computePierceSelector(element: Element, attributes: readonly string[]): string[] | null {
  const selectors = findUniquePath(element, element.ownerDocument, new PiercePathBuilder(attributes)).flat();
  let found: Element | null = null;
  // Each search starts in the last match's shadow root, or in the match itself if it has none.
  for (const selector of selectors) {
    found = deepQuerySelector(found?.shadowRoot ?? found ?? document, selector);
  }
  return found === element ? selectors : null;
}
