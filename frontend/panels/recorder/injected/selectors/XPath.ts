const HTML = 'http://www.w3.org/1999/xhtml';

interface XPathStep {
  value: string;
  /** Whether it finds the node from anywhere. */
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
  for (const name of [...attributes, 'id']) {
    const value = element.getAttribute(name);
    if (value) {
      return {value: `//*[@${name}=${literal(value)}]`, optimized: true};
    }
  }
  // A bare name only finds elements of HTML.
  const {localName, namespaceURI} = element;
  const name = namespaceURI === HTML ? localName : `*[local-name()=${literal(localName)}]`;
  const similar = [...(element.parentNode?.children ?? [])].filter(sibling => sibling.localName === localName);
  return {value: similar.length > 1 ? `${name}[${similar.indexOf(element) + 1}]` : name, optimized: false};
}

/** Null inside a shadow root, which XPath doesn't enter, and when another element has the same id or test attribute. */
export function computeXPath(element: Element, attributes: readonly string[]): string | null {
  if (element.getRootNode() !== element.ownerDocument) {
    return null;
  }
  const steps: XPathStep[] = [];
  for (let node: Element | null = element; node; node = node.parentElement) {
    const step = stepOf(node, attributes);
    steps.unshift(step);
    if (step.optimized) {
      break;
    }
  }
  const path = (steps[0].optimized ? '' : '/') + steps.map(({value}) => value).join('/');
  const found = document.evaluate(path, document, null, XPathResult.FIRST_ORDERED_NODE_TYPE).singleNodeValue;
  return found === element ? path : null;
}
