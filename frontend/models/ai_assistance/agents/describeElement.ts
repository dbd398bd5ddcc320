/*
 * Turns a DOM node into a bulleted text about its selector, children, siblings and parent, for use
 * in a prompt. The node's children are fetched first, then those of its parent, and facts about
 * nodes that aren't there are mostly left out. Small helpers split the nodes by type and word the
 * lines.
 */
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {NodeType} from '#core/sdk/dom/NodeType.ts';

const selectorOf = (node: DOMNode) => `\`${node.simpleSelector()}\``;
const selectorsOf = (nodes: DOMNode[]) => nodes.map(selectorOf).join(', ');
const kindOf = (node: DOMNode) => (node.nodeType() === NodeType.ELEMENT_NODE ? 'an element' : 'a non element');

/**
 * Nodes of other types, such as comments, are in neither list and so aren't counted.
 */
function byKind(nodes: DOMNode[]): {elements: DOMNode[]; texts: DOMNode[]} {
  return {
    elements: nodes.filter(node => node.nodeType() === NodeType.ELEMENT_NODE),
    texts: nodes.filter(node => node.nodeType() === NodeType.TEXT_NODE),
  };
}

function describeChildren(children: DOMNode[]): string[] {
  const {elements, texts} = byKind(children);
  const elementLines = [
    "* It doesn't have any child element nodes",
    `* It only has 1 child element node: ${selectorsOf(elements)}`,
  ];
  const textLines = ["* It doesn't have any child text nodes", '* It only has 1 child text node'];
  // The number of nodes is the index: 0 and 1 pick a ready sentence, and from 2 on the lookup is
  // undefined and the counted form is used.
  return [
    elementLines[elements.length] ?? `* It has ${elements.length} child element nodes: ${selectorsOf(elements)}`,
    textLines[texts.length] ?? `* It has ${texts.length} child text nodes`,
  ];
}

function describeSiblings(children: DOMNode[]): string[] {
  const {elements, texts} = byKind(children);
  const describe = (kind: string, nodes: DOMNode[]) => {
    // The node itself is among its parent's children. An element between two texts gives "only 1
    // child element node" and "2 child text nodes"; a kind without nodes gives no line.
    if (nodes.length < 2) {
      return nodes.length ? [`* Its parent has only 1 child ${kind} node`] : [];
    }
    return [`* Its parent has ${nodes.length} child ${kind} nodes: ${selectorsOf(nodes)}`];
  };
  return [...describe('element', elements), ...describe('text', texts)];
}

/** Describes an element and its surroundings to the AI service. */
export async function describeElement(node: DOMNode): Promise<string> {
  const lines = [`* Its selector is ${selectorOf(node)}`];
  const children = await node.getChildNodesPromise();
  // Without a list nothing is said about children, while an empty list is reported as having none.
  if (children) {
    lines.push(...describeChildren(children));
  }
  for (const [name, sibling] of Object.entries({next: node.nextSibling, previous: node.previousSibling})) {
    if (sibling) {
      lines.push(`* It has a ${name} sibling and it is ${kindOf(sibling)} node`);
    }
  }
  if (node.isInShadowTree()) {
    lines.push('* It is in a shadow DOM tree.');
  }
  const {parentNode} = node;
  if (parentNode) {
    lines.push(`* Its parent's selector is ${selectorOf(parentNode)}`, `* Its parent is ${kindOf(parentNode)} node`);
    if (parentNode.isShadowRoot()) {
      lines.push('* Its parent is a shadow root.');
    }
    lines.push(...describeSiblings((await parentNode.getChildNodesPromise()) ?? []));
  }
  return lines.join('\n').trim();
}
