import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from './DOMNode.ts';
import {NodeType} from './NodeType.ts';

/** The name as in markup: HTML tags in lower case, others unchanged. */
export function nodeNameInCorrectCase({shadowRootType, localName, nodeName}: Protocol.DOM.Node): string {
  if (shadowRootType) {
    return `#shadow-root (${shadowRootType})`;
  }
  // If the node name is longer, it has a prefix.
  return localName?.length === nodeName.length ? localName : nodeName;
}

function pathStep(node: DOMNode): number | string | null {
  if (!node.nodeName()) {
    return null;
  }
  if (node.index !== undefined || !node.parentNode) {
    return node.index ?? null;
  }
  if (node.isShadowRoot()) {
    return node.shadowRootType() === 'user-agent' ? 'u' : 'a';
  }
  return node.nodeType() === NodeType.DOCUMENT_NODE ? 'd' : null;
}

/**
 * The path from the top document to the node, or from the given ancestor, such as `1,HTML,1,BODY,0,DIV`. Backends
 * understand this format, and settings store it.
 */
export function nodePath(start: DOMNode, ancestor: DOMNode | null = null): string {
  const pairs: string[] = [];
  for (let node: DOMNode | null = start; node && node !== ancestor; node = node.parentNode) {
    const step = pathStep(node);
    if (step === null) {
      break;
    }
    pairs.push(`${step},${node.nodeName()}`);
  }
  return pairs.reverse().join(',');
}

/** A short selector to label a node. It need not be unique. */
export function simpleSelector(node: DOMNode): string {
  const name = node.localName() || node.nodeName().toLowerCase();
  if (node.nodeType() !== NodeType.ELEMENT_NODE) {
    return name;
  }
  const id = node.getAttribute('id');
  if (id) {
    return `${name}#${CSS.escape(id)}`;
  }
  const classes = node.classNames();
  if (classes.length) {
    return (name === 'div' ? '' : name) + classes.map(className => `.${CSS.escape(className)}`).join('');
  }
  const type = node.getAttribute('type');
  if (name === 'input' && type) {
    return `${name}[type="${CSS.escape(type)}"]`;
  }
  return node.pseudoIdentifier() ? `${name}(${node.pseudoIdentifier()})` : name;
}
