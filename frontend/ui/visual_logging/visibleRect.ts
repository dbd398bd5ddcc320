const MIN_VISIBLE = 10;

/** The part of the element inside its window, when enough of it shows: 10 px each way, or all of a smaller one. */
export function visibleRect(element: Element): DOMRectReadOnly | null {
  const {left, top, right, bottom, width, height} = element.getBoundingClientRect();
  const view = element.ownerDocument.defaultView;
  if (!view) {
    return null;
  }
  const x = Math.max(left, 0);
  const y = Math.max(top, 0);
  const visibleWidth = Math.min(right, view.innerWidth) - x;
  const visibleHeight = Math.min(bottom, view.innerHeight) - y;
  const threshold = Math.max(1, Math.min(MIN_VISIBLE, width, height));
  return visibleWidth >= threshold && visibleHeight >= threshold
    ? new DOMRectReadOnly(x, y, visibleWidth, visibleHeight)
    : null;
}
