/** The innermost element on the event's path that has a size. */
export function clickTarget(event: Event): Element {
  for (const node of event.composedPath()) {
    if (node instanceof Element) {
      const {width, height} = node.getBoundingClientRect();
      if (width && height) {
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
