import {isShown, parentThroughShadow} from './tree.ts';

const MIN_LENGTH = 12;
const MAX_LENGTH = 64;

const texts = new WeakMap<Node, string>();
/** Nodes whose text lacks that of options in them, because a list has the text of its value. */
const withOptions = new WeakSet<Node>();
const watchedRoots = new WeakSet<Node>();
const observer = new MutationObserver(mutations => {
  for (const {target} of mutations) {
    forget(target);
  }
});

function forget(changed: Node): void {
  for (let node: Node | null = changed; node; node = parentThroughShadow(node)) {
    texts.delete(node);
  }
}

const hasText = (node: Node) => !['SCRIPT', 'STYLE'].includes(node.nodeName) && !document.head?.contains(node);

function isFieldWithText(node: Node): node is HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement {
  return node instanceof HTMLInputElement
    ? !['checkbox', 'image', 'radio'].includes(node.type)
    : node instanceof HTMLSelectElement || node instanceof HTMLTextAreaElement;
}

/** All text in the node and its shadow trees. Kept until it changes. */
function textOf(node: Node): string {
  const known = texts.get(node);
  if (known !== undefined) {
    return known;
  }
  if (!hasText(node)) {
    return '';
  }
  let text = '';
  const add = (part: Node) => {
    text += textOf(part);
    if (withOptions.has(part)) {
      withOptions.add(node);
    }
  };
  if (isFieldWithText(node)) {
    if (node instanceof HTMLSelectElement) {
      withOptions.add(node);
    }
    // Keep passwords out of the selectors of the elements around their fields.
    text = node.type === 'password' ? '' : node.value;
    node.addEventListener('input', () => forget(node), {once: true, capture: true});
  } else {
    for (const child of node.childNodes) {
      if (child instanceof Text) {
        text += child.data;
      } else if (child instanceof Element) {
        add(child);
      }
    }
    if (node instanceof Element && node.shadowRoot) {
      add(node.shadowRoot);
    }
    const root = node.getRootNode();
    if (!watchedRoots.has(root)) {
      watchedRoots.add(root);
      observer.observe(root, {childList: true, characterData: true, subtree: true});
    }
  }
  texts.set(node, text);
  return text;
}

/** The innermost elements that contain the text. */
export function* queryByText(root: Node, text: string): Generator<Element> {
  let found = false;
  for (const child of (root as ParentNode).children) {
    if (hasText(child) && (textOf(child).includes(text) || withOptions.has(child))) {
      for (const element of queryByText(child.shadowRoot ?? child, text)) {
        found = true;
        yield element;
      }
    }
  }
  if (!found && root instanceof Element && hasText(root) && textOf(root).includes(text)) {
    yield root;
  }
}

function findsOnly(element: Element, text: string): boolean {
  let isFound = false;
  for (const match of queryByText(document, text)) {
    if (match !== element && isShown(match)) {
      return false;
    }
    isFound ||= match === element;
  }
  return isFound;
}

/** Whether it is the element's whole text, or as much of it as selectors have. */
export function isTextOf(element: Element, text: string): boolean {
  const whole = textOf(element).trim();
  return whole === text || (text.length >= MIN_LENGTH && whole.startsWith(text));
}

/** The element's text, or as many whole words of it as are unique. */
export function computeTextSelector(element: Element): string | null {
  const text = textOf(element).trim();
  if (!text || text.length > MAX_LENGTH) {
    return null;
  }
  if (text.length <= MIN_LENGTH) {
    return findsOnly(element, text) ? text : null;
  }
  let low = MIN_LENGTH;
  let high = text.length;
  while (low <= high) {
    // A short beginning is usually enough, so try lengths near the lower end first.
    const length = low + ((high - low) >> 2);
    if (findsOnly(element, text.slice(0, length))) {
      high = length - 1;
    } else {
      low = length + 1;
    }
  }
  if (high === text.length) {
    return null;
  }
  const endOfWord = text.indexOf(' ', high + 1);
  return endOfWord < 0 ? text : text.slice(0, endOfWord);
}
