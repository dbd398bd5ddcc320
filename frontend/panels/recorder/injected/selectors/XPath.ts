import {ownProperty} from './tree.ts';

const HTML = 'http://www.w3.org/1999/xhtml';

interface XPathStep {
  value: string;
  /** Whether the path finds the node from anywhere in the document. */
  optimized: boolean;
}

/** XPath knows no escapes, so a text with both kinds of quotes is put together from pieces. */
function literal(text: string): string {
  if (!text.includes('"')) {
    return `"${text}"`;
  }
  if (!text.includes("'")) {
    return `'${text}'`;
  }
  return `concat(${text
    .split('"')
    .map(piece => `"${piece}"`)
    .join(`, '"', `)})`;
}

function stepOf(element: Element, attributes: readonly string[]): XPathStep {
  for (const name of attributes) {
    const value = element.getAttribute(name);
    if (value) {
      return {value: `//*[@${name}=${literal(value)}]`, optimized: true};
    }
  }
  // A bare name finds only HTML elements.
  const {localName, namespaceURI} = element;
  const name = namespaceURI === HTML ? localName : `*[local-name()=${literal(localName)}]`;
  const parent = ownProperty(element, 'parentNode');
  const similar = [...(parent ? ownProperty(parent, 'children') : [])].filter(
    sibling => sibling.localName === localName,
  );
  return {value: similar.length > 1 ? `${name}[${similar.indexOf(element) + 1}]` : name, optimized: false};
}

function pathTo(element: Element, attributes: readonly string[]): string {
  const steps: XPathStep[] = [];
  for (let node: Element | null = element; node; node = ownProperty(node, 'parentElement')) {
    const step = stepOf(node, attributes);
    steps.unshift(step);
    if (step.optimized) {
      break;
    }
  }
  return (steps[0].optimized ? '' : '/') + steps.map(({value}) => value).join('/');
}

const findsFirst = (path: string, element: Element) =>
  document.evaluate(path, document, null, XPathResult.FIRST_ORDERED_NODE_TYPE).singleNodeValue === element;

/** Null inside a shadow root, which XPath doesn't enter. */
export function computeXPath(element: Element, attributes: readonly string[]): string | null {
  if (element.getRootNode() !== element.ownerDocument) {
    return null;
  }
  // Elements may share an id or test attribute. All but the first of them get a path by position.
  const paths = [pathTo(element, [...attributes, 'id']), pathTo(element, [])];
  return paths.find(path => findsFirst(path, element)) ?? null;
}
