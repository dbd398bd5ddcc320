/** Presses at the first point, in window coordinates, moves over the others and lets go at the last. */
export function drag(
  element: Element,
  points: ReadonlyArray<[x: number, y: number]>,
  init: PointerEventInit = {},
): void {
  const send = (target: EventTarget, type: string, [x, y]: [number, number], buttons: number): void => {
    const place = {clientX: x, clientY: y, buttons, bubbles: true, cancelable: true, composed: true};
    target.dispatchEvent(new PointerEvent(type, {...place, ...init}));
  };
  send(element, 'pointerdown', points[0], 1);
  for (const point of points.slice(1)) {
    send(document, 'pointermove', point, 1);
  }
  send(document, 'pointerup', points.at(-1)!, 0);
}
