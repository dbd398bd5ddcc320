import {findUniquePath, PartGroups, type PathBuilder} from './findUniquePath.ts';
import {lastingClasses} from './lastingTraits.ts';
import {ownProperty} from './tree.ts';

/** A selector that is unique among the siblings, or one by id or test attribute. */
export function cssPart(node: Node, attributes: readonly string[]): string {
  if (!(node instanceof Element)) {
    throw new Error('Node is not an element');
  }
  for (const name of attributes) {
    const value = node.getAttribute(name);
    if (value) {
      return `[${name}='${CSS.escape(value)}']`;
    }
  }
  const id = ownProperty(node, 'id');
  if (id) {
    const selector = `#${CSS.escape(id)}`;
    if ((node.getRootNode() as ParentNode).querySelectorAll(selector).length === 1) {
      return selector;
    }
  }
  // SVG has names with capitals, which selectors must keep.
  const tag = node.localName;
  const parent = ownProperty(node, 'parentNode');
  if (['body', 'head', 'html'].includes(tag) || !parent) {
    return tag;
  }

  const siblings = [...ownProperty(parent, 'children')];
  const others = siblings.filter(sibling => sibling !== node);
  const sameTag = (sibling: Element) => sibling.localName === tag;
  if (!others.some(sameTag)) {
    return tag;
  }
  if (node instanceof HTMLInputElement) {
    const {type} = node;
    const selector = `${tag}[type='${CSS.escape(type)}']`;
    const isOnlyOne = !others.some(sibling => sibling instanceof HTMLInputElement && sibling.type === type);
    // A text field may have its type without the attribute.
    if (isOnlyOne && node.matches(selector)) {
      return selector;
    }
  }
  const ownClass = lastingClasses(node).find(name => !others.some(sibling => sibling.classList.contains(name)));
  if (ownClass !== undefined) {
    return `${tag}.${CSS.escape(ownClass)}`;
  }
  return `${tag}:nth-of-type(${siblings.slice(0, siblings.indexOf(node)).filter(sameTag).length + 1})`;
}

class CSSPathBuilder implements PathBuilder<string> {
  readonly #attributes: readonly string[];
  readonly #parts = new PartGroups();

  constructor(attributes: readonly string[]) {
    this.#attributes = attributes;
  }

  inc(node: Node): Node {
    return ownProperty(node, 'parentNode') ?? node.getRootNode();
  }

  valueOf(node: Node): string {
    this.#parts.add(cssPart(node, this.#attributes));
    return this.#parts.groups.map(group => group.join(' > ')).join(' ');
  }

  gte(selector: string, scope: Node): boolean {
    this.#parts.countTest();
    return (scope as ParentNode).querySelectorAll(selector).length === 1;
  }
}

/** Finds the node in the document or shadow root that it lies in. */
export function cssPathWithinRoot(node: Node, attributes: readonly string[]): string {
  const root = node.getRootNode() as Document | ShadowRoot;
  const path = findUniquePath(node, root, new CSSPathBuilder(attributes));
  // Elements may share a test attribute. A replay takes the first of them, so the others get a selector by position.
  return root.querySelector(path) === node ? path : findUniquePath(node, root, new CSSPathBuilder([]));
}

/** One selector for the document and for each shadow root on the way to the element. */
export function computeCSSSelector(element: Element, attributes: readonly string[]): string[] {
  const selectors: string[] = [];
  for (let node: Element | null = element; node; ) {
    selectors.unshift(cssPathWithinRoot(node, attributes));
    const root: Node = node.getRootNode();
    node = root instanceof ShadowRoot ? root.host : null;
  }
  return selectors;
}
