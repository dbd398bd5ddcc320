import {collapsedTextOf} from '#ui/legacy/components/object_ui/ExpandableTextPropertyValue.ts';
import {untruncatedNodeText} from '#ui/legacy/components/utils/linkText.ts';

const INDENT = '  ';

const substitutes = new WeakMap<Node, () => string>();

/** Sets the exported text of an element whose text nodes don't read well one after the other. */
export function setExportedText(element: Element, text: () => string): void {
  substitutes.set(element, text);
}

/**
 * The text of a part of a row for a file: shortened texts in full, and each property of an expanded object on its own
 * line.
 */
export function exportedText(node: Node, depth = 0): string {
  const text = substitutes.get(node)?.() ?? collapsedTextOf(node);
  if (text !== undefined) {
    return text;
  }
  if (node instanceof Text) {
    return untruncatedNodeText(node);
  }
  if (!(node instanceof Element) || node instanceof HTMLStyleElement) {
    return '';
  }
  const isGroup = node.matches('ol.children');
  if (isGroup && !node.classList.contains('expanded')) {
    return '';
  }
  const inner = childrenOf(node)
    .map(child => exportedText(child, isGroup ? depth + 1 : depth))
    .join('');
  if (isGroup) {
    // Text after the object starts on a new line, too.
    return depth === 0 && inner ? `${inner}\n` : inner;
  }
  return depth > 0 && node instanceof HTMLLIElement ? `\n${INDENT.repeat(depth)}${inner}` : inner;
}

function childrenOf(element: Element): Node[] {
  return element instanceof HTMLSlotElement
    ? element.assignedNodes({flatten: true})
    : [...(element.shadowRoot ?? element).childNodes];
}
