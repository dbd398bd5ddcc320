import '#core/dom_extension/dom_extension.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {Size} from './Geometry.ts';

/** Focuses an element; `restore` gives focus back to where it was, unless it has moved on meanwhile. */
export class ElementFocusRestorer {
  #element: HTMLElement | null;
  #previous: HTMLElement | null;

  constructor(element: HTMLElement) {
    this.#element = element;
    this.#previous = deepActiveElement(element.ownerDocument) as HTMLElement | null;
    element.focus();
  }

  restore(): void {
    if (this.#element?.hasFocus()) {
      this.#previous?.focus();
    }
    this.#element = null;
    this.#previous = null;
  }
}

const elementsBeingEdited = new Set<Element>();

function isTextField(element: Element): boolean {
  return element.classList.contains('text-prompt') || element.nodeName === 'INPUT' || element.nodeName === 'TEXTAREA';
}

/** Whether the keys now belong to a text that is being edited. */
export function isEditing(): boolean {
  if (elementsBeingEdited.size > 0) {
    return true;
  }
  const focused = deepActiveElement(document) as HTMLElement | null;
  return Boolean(focused) && (isTextField(focused!) || /^(true|plaintext-only)$/.test(focused!.contentEditable));
}

export function isBeingEdited(node: Node | null): boolean {
  if (node?.nodeType !== Node.ELEMENT_NODE) {
    return false;
  }
  let element: Element | null = node as Element;
  if (isTextField(element)) {
    return true;
  }
  for (; element && elementsBeingEdited.size; element = element.parentElementOrShadowHost()) {
    if (elementsBeingEdited.has(element)) {
      return true;
    }
  }
  return false;
}

/** Returns false if the element is already marked so. An editor doesn't start on an element that is being edited. */
export function markBeingEdited(element: Element, value: boolean): boolean {
  if (elementsBeingEdited.has(element) === value) {
    return false;
  }
  element.classList.toggle('being-edited', value);
  if (value) {
    elementsBeingEdited.add(element);
  } else {
    elementsBeingEdited.delete(element);
  }
  return true;
}

export function enclosingNodeOrSelfWithNodeNameInArray(
  initialNode: Node | null,
  nameArray: readonly string[],
): Node | null {
  const names = nameArray.map(name => name.toLowerCase());
  let node = initialNode;
  while (node && node !== initialNode!.ownerDocument) {
    if (names.includes(node.nodeName.toLowerCase())) {
      return node;
    }
    node = node.parentNodeOrShadowHost();
  }
  return null;
}

export function enclosingNodeOrSelfWithNodeName(node: Node | null, nodeName: string): Node | null {
  return enclosingNodeOrSelfWithNodeNameInArray(node, [nodeName]);
}

/** The element at the point, looked for inside shadow roots too. */
export function deepElementFromPoint(
  root: Document | ShadowRoot | null | undefined,
  x: number,
  y: number,
): Node | null {
  let container = root;
  let element: Element | null = null;
  while (container) {
    const inner: Element | null = container.elementFromPoint(x, y);
    if (!inner || inner === element) {
      break;
    }
    element = inner;
    container = element.shadowRoot;
  }
  return element;
}

export function deepElementFromEvent(event: Event): Node | null {
  const mouseEvent = event as MouseEvent;
  const {button, pageX, pageY, clientX, clientY, movementX, movementY} = mouseEvent;
  // Some synthetic events carry no position at all.
  if (![button, pageX, pageY, clientX, clientY, movementX, movementY].some(Boolean)) {
    return null;
  }
  const root = (mouseEvent.target as Node | null)?.getComponentRoot() as Document | ShadowRoot | null;
  return deepElementFromPoint(root, pageX, pageY);
}

/** The size that the element takes on its own inside the container. */
export function measurePreferredSize(element: HTMLElement, containerElement?: Element | null): Size {
  const oldParent = element.parentNode;
  const oldNextSibling = element.nextSibling;
  (containerElement ?? element.ownerDocument.body).appendChild(element);
  element.positionAt(0, 0);
  const {width, height} = element.getBoundingClientRect();
  element.positionAt(undefined, undefined);
  if (oldParent) {
    oldParent.insertBefore(element, oldNextSibling);
  } else {
    element.remove();
  }
  return new Size(width, height);
}
