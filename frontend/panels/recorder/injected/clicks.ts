export function isWithin({left, right, top, bottom}: DOMRect, {clientX, clientY}: MouseEvent): boolean {
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}

export function isUnderMouse(element: Element, {clientX, clientY}: MouseEvent): boolean {
  const root = element.getRootNode() as Document | ShadowRoot;
  return element.contains(root.elementFromPoint(clientX, clientY));
}

/**
 * The innermost element on the event's path that has a size. The lines of a shape reach beyond its box. There, another
 * shape is often less than a pixel away, so the click belongs to what contains both.
 */
export function clickTarget(event: MouseEvent): Element {
  for (const node of event.composedPath()) {
    if (node instanceof Element) {
      const box = node.getBoundingClientRect();
      if (box.width && box.height && !(node instanceof SVGElement && !isWithin(box, event))) {
        return node;
      }
    }
  }
  throw new Error(`No target is found in event of type ${event.type}`);
}

export function offsetWithin(element: Element, event: MouseEvent): {offsetX: number; offsetY: number} {
  const {left, top} = element.getBoundingClientRect();
  return {offsetX: event.clientX - left, offsetY: event.clientY - top};
}
