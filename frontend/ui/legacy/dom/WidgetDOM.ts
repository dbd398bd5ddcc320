import '#core/dom_extension/dom_extension.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';

// Where the elements of widgets lie in the page, and the guards that keep plain DOM code from moving them.

export const widgetsByElement = new WeakMap<Node, Widget>();

/** The widget whose element is the node or the nearest one around it, also beyond shadow roots. */
export function enclosingWidget(node: Node | null): Widget | null {
  for (let current = node; current; current = current.parentNodeOrShadowHost()) {
    const widget = widgetsByElement.get(current);
    if (widget) {
      return widget;
    }
  }
  return null;
}

/** Elements placed by the widget tree, not by a template or another component. */
const placedElements = new WeakSet<Node>();
/** For each element the number of placed elements inside it, at any depth. */
const placedInside = new WeakMap<Node, number>();

const {appendChild, insertBefore, removeChild} = Element.prototype;
const {removeChildren} = Element.prototype;

function changeCounts(from: Node | null, difference: number): void {
  for (let node = from; difference && node; node = node.parentNodeOrShadowHost()) {
    placedInside.set(node, Math.max(0, (placedInside.get(node) ?? 0) + difference));
  }
}

function leavePlace(element: Element): void {
  changeCounts(element.parentNode, -((placedInside.get(element) ?? 0) + (placedElements.has(element) ? 1 : 0)));
  placedElements.delete(element);
}

export function placeWidgetElement(
  element: Element,
  parent: Element | ShadowRoot,
  before: Node | null,
  externallyManaged: boolean,
): void {
  leavePlace(element);
  if (!externallyManaged) {
    changeCounts(parent, (placedInside.get(element) ?? 0) + 1);
    placedElements.add(element);
  }
  insertBefore.call(parent, element, before);
}

export function removeWidgetElement(element: Element): void {
  if (element.parentNode) {
    leavePlace(element);
    removeChild.call(element.parentNode, element);
  }
}

function countPlaced(parent: ParentNode): number {
  let count = 0;
  for (const child of parent.children) {
    count += countPlaced(child) + (placedElements.has(child) ? 1 : 0);
  }
  const shadowRoot = (parent as Element).shadowRoot;
  return shadowRoot ? count + countPlaced(shadowRoot) : count;
}

function containsWidget(element: Element): boolean {
  if (!placedInside.get(element)) {
    return false;
  }
  // Templates remove whole subtrees without notice, so the count may be too high. It is checked before anything is
  // refused.
  const count = countPlaced(element);
  placedInside.set(element, count);
  return count > 0;
}

function checkInsertion(parent: Element, child: Node): void {
  if (widgetsByElement.has(child) && child.parentNode !== parent) {
    throw new Error('Attempt to add widget via regular DOM operation.');
  }
}

function refuseRemoval(): never {
  throw new Error('Attempt to remove element containing widget via regular DOM operation');
}

Element.prototype.appendChild = function <T extends Node>(this: Element, child: T): T {
  checkInsertion(this, child);
  return appendChild.call(this, child) as T;
};

Element.prototype.insertBefore = function <T extends Node>(this: Element, child: T, before: Node | null): T {
  checkInsertion(this, child);
  return insertBefore.call(this, child, before) as T;
};

Element.prototype.removeChild = function <T extends Node>(this: Element, child: T): T {
  if (widgetsByElement.has(child) || containsWidget(child as Node as Element)) {
    refuseRemoval();
  }
  return removeChild.call(this, child) as T;
};

Element.prototype.removeChildren = function (this: Element): void {
  if (containsWidget(this)) {
    refuseRemoval();
  }
  removeChildren.call(this);
};
