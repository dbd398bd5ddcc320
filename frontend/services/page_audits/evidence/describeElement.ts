import type {Finding} from '#services/page_audits/AuditReport.ts';

export type NodeFinding = NonNullable<Finding['node']>;

/** Runs inside the page, so it knows nothing of this module. */
export function describeElement(element: Element): NodeFinding {
  // Child indexes as in the protocol: shadow roots are separate, and whitespace-only text nodes don't count.
  const steps: string[] = [];
  let node: Node = element;
  while (node.parentNode || node instanceof ShadowRoot) {
    if (node instanceof ShadowRoot) {
      steps.unshift('a', node.nodeName);
      node = node.host;
    } else {
      const siblings = [...node.parentNode!.childNodes].filter(
        sibling => sibling.nodeType !== Node.TEXT_NODE || sibling.nodeValue?.trim(),
      );
      steps.unshift(String(siblings.indexOf(node as ChildNode)), node.nodeName);
      node = node.parentNode!;
    }
  }
  // Don't clone the element: that would load its image or run its constructor again.
  const attributes = element.getAttributeNames().map(name => ` ${name}="${element.getAttribute(name)}"`);
  const snippet = `<${element.localName}${attributes.join('')}>`.slice(0, 300);
  const isWhole = element === document.documentElement || element === document.body;
  const text = isWhole
    ? ''
    : element.getAttribute('aria-label') || element.textContent || element.getAttribute('alt') || '';
  return {path: steps.join(), snippet, label: text.trim().replace(/\s+/g, ' ').slice(0, 80) || element.localName};
}
