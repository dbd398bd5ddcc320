import {describeElement} from './describeElement.ts';
import {parentThroughShadow} from './selectors/tree.ts';

/** Why a click at some point would not reach its element. */
export interface Obstacle {
  type: 'elementCovered' | 'frameCovered' | 'outOfView' | 'mouseElsewhere';
  /** Describes what lies over the element or its frame. */
  cover?: string;
}

/** Where to click an element, from the top left corner of its `measurable` element. */
export interface Aim {
  x: number;
  y: number;
  /** Null if a click there would reach the element. */
  obstacle: Obstacle | null;
  /** A frame at that place receives the mouse instead of this document. */
  isFrame: boolean;
}

/** Follows the path of events: from slotted content to its slot, and from a shadow tree to its host. */
function isWithin(inner: Node, outer: Node): boolean {
  for (let node: Node | null = inner; node; ) {
    if (node === outer) {
      return true;
    }
    node = (node instanceof Element && node.assignedSlot) || parentThroughShadow(node);
  }
  return false;
}

/** A label and its field can stand for each other. */
function reaches(hit: Node, element: Element): boolean {
  const labels = 'labels' in element ? (element.labels as NodeListOf<HTMLLabelElement> | null) : null;
  return (
    isWithin(hit, element) ||
    [...(labels ?? [])].some(label => isWithin(hit, label)) ||
    element.closest('label')?.control === hit
  );
}

function elementAt(x: number, y: number): Element | null {
  let found = document.elementFromPoint(x, y);
  for (let root = found?.shadowRoot; root; root = found?.shadowRoot) {
    // Asked for one element only, the browser names the host for a text in a slot.
    const [inner] = root.elementsFromPoint(x, y);
    if (!inner || !root.contains(inner)) {
      break;
    }
    found = inner;
  }
  return found;
}

/** For a shape, the browser also counts its lines as part of its box, so its drawing stands for it. */
export function measurable(element: Element): Element {
  const drawing = element instanceof SVGElement && element.ownerSVGElement;
  return drawing ? measurable(drawing) : element;
}

export function aimAt(element: Element, offset: {x: number; y: number} | null): Aim {
  let obstacle: Obstacle | null = null;
  for (const isCentered of [false, true]) {
    if (isCentered) {
      // A bar at the edge of the view may cover it.
      element.scrollIntoView({block: 'center', inline: 'center', behavior: 'instant'});
    }
    const box = element.getBoundingClientRect();
    const [part = box] = element.getClientRects();
    const middle = {x: part.x + part.width / 2 - box.x, y: part.y + part.height / 2 - box.y};
    for (const point of [offset ?? middle, middle]) {
      const hit = elementAt(box.x + point.x, box.y + point.y);
      if (hit && reaches(hit, element)) {
        const {x, y} = measurable(element).getBoundingClientRect();
        return {x: box.x + point.x - x, y: box.y + point.y - y, obstacle: null, isFrame: 'contentWindow' in hit};
      }
      obstacle = hit ? {type: 'elementCovered', cover: describeElement(hit)} : {type: 'outOfView'};
      // Behind the point there is only what contains the element, so its size or shape has changed: take its middle.
      if (!hit || !isWithin(element, hit)) {
        break;
      }
    }
  }
  return {...(offset ?? {x: 0, y: 0}), obstacle, isFrame: false};
}

/**
 * Whether something lies over the field that floats above the page, as a "Saving…" veil does. Other things may belong to
 * the field, as in editors that draw the text themselves.
 */
export function isVeiled(field: Element): boolean {
  field.scrollIntoView({block: 'nearest', inline: 'nearest', behavior: 'instant'});
  const {x, y, width, height} = field.getBoundingClientRect();
  let cover = elementAt(x + width / 2, y + height / 2);
  if (!cover || reaches(cover, field) || !field.checkVisibility({opacityProperty: true, visibilityProperty: true})) {
    return false;
  }
  while (cover.parentElement && !cover.parentElement.contains(field)) {
    cover = cover.parentElement;
  }
  return !isWithin(field, cover) && ['absolute', 'fixed'].includes(getComputedStyle(cover).position);
}

/** Whether the next movement of the mouse reaches the element. Pending as long as the mouse doesn't move here. */
export function nextMoveReaches(element: Element): Promise<boolean> {
  return new Promise(resolve => {
    const onMove = (event: Event) => {
      if (event.isTrusted) {
        window.removeEventListener('pointermove', onMove, true);
        resolve(reaches(event.composedPath()[0] as Node, element));
      }
    };
    window.addEventListener('pointermove', onMove, true);
  });
}

const POINTER_EVENTS = [
  'pointerdown',
  'mousedown',
  'pointerup',
  'mouseup',
  'click',
  'auxclick',
  'dblclick',
  'contextmenu',
];

/**
 * Watches the next click. If the page has just put something else in the way, the click is kept from that, too, so that
 * it can be repeated.
 */
export class ClickGuard {
  readonly #element: Element;
  #problem = '';

  constructor(element: Element) {
    this.#element = element;
    for (const type of POINTER_EVENTS) {
      window.addEventListener(type, this.#onEvent, true);
    }
  }

  readonly #onEvent = (event: Event): void => {
    if (!event.isTrusted) {
      return;
    }
    const [hit] = event.composedPath() as Node[];
    if (!this.#problem && reaches(hit, this.#element)) {
      this.end();
      return;
    }
    this.#problem ||= `${hit instanceof Element ? describeElement(hit) : hit.nodeName} covers it`;
    event.preventDefault();
    event.stopImmediatePropagation();
  };

  /** Returns why the click has not reached the element; empty if it has. */
  end(): string {
    for (const type of POINTER_EVENTS) {
      window.removeEventListener(type, this.#onEvent, true);
    }
    return this.#problem;
  }
}
