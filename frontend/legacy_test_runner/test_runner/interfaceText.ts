import {addResult} from './results.ts';

/** Elements whose shadow roots only repeat their attributes. */
const OPAQUE_ELEMENTS: ReadonlySet<string> = new Set(['ROREZUVU-CSS-LENGTH', 'ROREZUVU-ICON']);
const PROPERTIES_SECTION = 'object-properties-section';

/** The visible nodes below the root, in visual order. */
function* contentOf(root: Node): Generator<Node> {
  let node = root.traverseNextNode(root, OPAQUE_ELEMENTS.has(root.nodeName));
  while (node) {
    const current: Node = node;
    if (current.parentNode?.nodeName !== 'STYLE') {
      yield current;
    }
    node = current.traverseNextNode(root, OPAQUE_ELEMENTS.has(current.nodeName));
    // A tooltip counts only once it is open, and then it is elsewhere.
    while (node && current.nodeName === 'ROREZUVU-TOOLTIP' && current.isAncestor(node)) {
      node = node.traverseNextNode(root);
    }
  }
}

export function textContentWithoutStyles(node: Node): string {
  return [...contentOf(node)]
    .filter(item => item instanceof Text)
    .map(text => text.data)
    .join('');
}

/** With a line for each item of lists and tables, indented as the lists are nested. */
export function textContentWithLineBreaks(node: Node): string {
  let text = '';
  let startsLine = true;
  for (const item of contentOf(node)) {
    if (item instanceof Text) {
      text += item.parentNode instanceof ShadowRoot ? '' : item.data;
    } else if (item.nodeName === 'LI' || item.nodeName === 'TR') {
      text += startsLine ? `\n${' '.repeat(4 * listDepth(item, node))}` : '';
      startsLine = true;
    } else if (item instanceof Element && item.classList.contains(PROPERTIES_SECTION)) {
      startsLine = false;
    }
  }
  return text;
}

function listDepth(item: Node, root: Node): number {
  let depth = 0;
  for (let list = item.parentElementOrShadowHost(); list; list = list.parentElementOrShadowHost()) {
    depth += list.nodeName === 'OL' && !list.classList.contains(PROPERTIES_SECTION) ? 1 : 0;
    if (list === root) {
      break;
    }
  }
  return depth;
}

/** Reports the subtree's elements and texts, with those in shadow roots. */
export function dumpDeepInnerHTML(node: Node, indent = ''): void {
  if (node instanceof Text) {
    if (node.parentElement?.nodeName !== 'STYLE') {
      addResult(node.data);
    }
    return;
  }
  const {attributes = [], shadowRoot} = node as Partial<Element>;
  addResult(
    [`${indent}<${node.nodeName}`, ...Array.from(attributes, ({name, value}) => `${name}=${value}`), '>'].join(' '),
  );
  for (const child of [...node.childNodes, ...(shadowRoot ? [shadowRoot] : [])]) {
    dumpDeepInnerHTML(child, `${indent}    `);
  }
  addResult(`${indent}</${node.nodeName}>`);
}

/** A negative start counts from the end. */
export function selectTextInTextNode(textNode: Text, start = 0, end = textNode.data.length): Text {
  const from = start < 0 ? textNode.data.length + start : start;
  const selection = textNode.getComponentSelection();
  selection?.removeAllRanges();
  const range = textNode.ownerDocument.createRange();
  range.setStart(textNode, from);
  range.setEnd(textNode, end);
  selection?.addRange(range);
  return textNode;
}
