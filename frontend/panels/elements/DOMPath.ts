import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';

/** One component of a path. An optimized step identifies its node without the steps above it. */
export class Step {
  readonly value: string;
  readonly optimized: boolean;

  constructor(value: string, optimized = false) {
    this.value = value;
    this.optimized = optimized;
  }

  toString(): string {
    return this.value;
  }
}

const isElement = (node: DOMNode): boolean => node.nodeType() === Node.ELEMENT_NODE;
const siblingsOf = (node: DOMNode): DOMNode[] => node.parentNode?.children() ?? [node];

function rootOf(node: DOMNode): DOMNode {
  let root = node;
  while (root.parentNode && root.nodeType() !== Node.DOCUMENT_NODE && root.nodeType() !== Node.DOCUMENT_FRAGMENT_NODE) {
    root = root.parentNode;
  }
  return root;
}

/** Loads the elements that share an id with the node or one around it, so that no path relies on such an id. */
export async function loadElementsWithSameIds(node: DOMNode): Promise<void> {
  const requests = [];
  for (let current: DOMNode | null = node; current; current = current.parentNode) {
    const id = current.getAttribute('id');
    if (id) {
      requests.push(current.domModel().querySelectorAll(rootOf(current).id, `#${CSS.escape(id)}`));
    }
  }
  await Promise.all(requests);
}

/** Null when a loaded node has the same id: pages do repeat ids. */
function uniqueId(node: DOMNode): string | null {
  const id = node.getAttribute('id');
  const pending = id ? [rootOf(node)] : [];
  for (let other = pending.pop(); other; other = pending.pop()) {
    if (other !== node && other.getAttribute('id') === id) {
      return null;
    }
    for (const child of other.children() ?? []) {
      pending.push(child);
    }
  }
  return id || null;
}

/** Outermost first. */
function collectSteps(node: DOMNode, stepOf: (node: DOMNode) => Step | null): Step[] {
  const steps: Step[] = [];
  for (let current: DOMNode | null = node; current; current = current.parentNode) {
    const step = stepOf(current);
    if (step) {
      steps.unshift(step);
    }
    if (!step || step.optimized) {
      break;
    }
  }
  return steps;
}

function cssStep(node: DOMNode, optimized: boolean): Step | null {
  if (node.isShadowRoot()) {
    // Without ":host" the selector could also match elements deeper in the shadow tree.
    return new Step(':host', true);
  }
  if (!isElement(node)) {
    return null;
  }
  const name = CSS.escape(node.localName() || node.nodeNameInCorrectCase());
  const id = uniqueId(node);
  if (id) {
    return new Step(`${optimized ? '' : name}#${CSS.escape(id)}`, true);
  }
  const parent = node.parentNode;
  if (!parent || parent.nodeType() === Node.DOCUMENT_NODE || (optimized && (name === 'body' || name === 'head'))) {
    return new Step(name, true);
  }
  const elements = siblingsOf(node).filter(isElement);
  const namesakes = elements.filter(other => other !== node && other.localName() === node.localName());
  if (!namesakes.length) {
    return new Step(name);
  }
  const ownClass = node.classNames().find(each => each && !namesakes.some(other => other.classNames().includes(each)));
  return new Step(ownClass ? `${name}.${CSS.escape(ownClass)}` : `${name}:nth-child(${elements.indexOf(node) + 1})`);
}

/** Finds the element from its document or shadow root. Empty for other nodes. */
export function cssPath(node: DOMNode, optimized = false): string {
  return isElement(node) ? collectSteps(node, current => cssStep(current, optimized)).join(' > ') : '';
}

/** @public */
export function fullQualifiedSelector(node: DOMNode, justSelector = false): string {
  return isElement(node) ? cssPath(node, justSelector) : node.localName() || node.nodeName().toLowerCase();
}

/** The node and the hosts of the shadow trees around it, outermost first. */
function withHosts(node: DOMNode): DOMNode[] {
  const nodes: DOMNode[] = [];
  for (let current: DOMNode | null = node; current; current = current.ancestorShadowHost()) {
    nodes.unshift(current);
  }
  return nodes;
}

/** Scripts can't enter closed and built-in shadow trees. */
export function canGetJSPath(node: DOMNode): boolean {
  return withHosts(node).every(each => (each.ancestorShadowRoot()?.shadowRootType() ?? 'open') === 'open');
}

export function jsPath(node: DOMNode, optimized = false): string {
  if (!isElement(node)) {
    return '';
  }
  const queries = withHosts(node).map(each => `.querySelector(${JSON.stringify(cssPath(each, optimized))})`);
  return `document${queries.join('.shadowRoot')}`;
}

function xPathTest(node: DOMNode, isForeign: boolean): string | null {
  switch (node.nodeType()) {
    case Node.ELEMENT_NODE:
      // A bare name matches HTML elements only.
      return isForeign ? `*[local-name()="${node.localName()}"]` : node.localName();
    case Node.TEXT_NODE:
    case Node.CDATA_SECTION_NODE:
      return 'text()';
    case Node.COMMENT_NODE:
      return 'comment()';
    case Node.PROCESSING_INSTRUCTION_NODE:
      return 'processing-instruction()';
    default:
      return null;
  }
}

function xPathStep(node: DOMNode, optimized: boolean): Step | null {
  if (node.nodeType() === Node.ATTRIBUTE_NODE) {
    return new Step(`@${node.nodeName()}`);
  }
  const id = optimized && isElement(node) && uniqueId(node);
  if (id && !id.includes('"')) {
    return new Step(`//*[@id="${id}"]`, true);
  }
  // Only HTML elements of HTML documents have their names reported in upper case.
  const isForeign = node.nodeName() !== node.localName().toUpperCase() || node.localName().includes(':');
  const test = xPathTest(node, isForeign);
  if (!test) {
    return null;
  }
  const alike = siblingsOf(node).filter(other => xPathTest(other, isForeign) === test);
  if (alike.length > 1 || test === 'text()') {
    // The page doesn't report texts that are white space only, so they must not count.
    const filter = test === 'text()' ? '[normalize-space()]' : '';
    return new Step(`${test}${filter}${alike.length > 1 ? `[${alike.indexOf(node) + 1}]` : ''}`);
  }
  return new Step(test);
}

/** Starts at the node's document or shadow root, or when optimized at the nearest element with an id. */
export function xPath(node: DOMNode, optimized = false): string {
  const steps = collectSteps(node, current => xPathStep(current, optimized));
  return `${steps[0]?.optimized ? '' : '/'}${steps.join('/')}`;
}
