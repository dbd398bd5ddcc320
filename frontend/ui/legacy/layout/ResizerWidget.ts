/*
 * Follows drags on a set of handle elements and reports them as a start, updates and an end.
 * Updates carry the start and the current coordinate instead of a difference, so listeners can
 * compute from the size at the start without adding up errors. The base class sends both axes; the
 * subclass overrides the two sending methods and the cursor to report a single axis. Disabling the
 * widget refuses new drags and breaks off a running one at its next move.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {elementDragStart} from './Dragging.ts';

export interface ResizeStartXY {
  startX: number;
  currentX: number;
  startY: number;
  currentY: number;
}

export interface ResizeStartPosition {
  startPosition: number;
  currentPosition: number;
}

/**
 * The payload of ResizeStart depends on the sending class: both axes from the base class, a single
 * position from the simple one.
 */
export interface ResizerEvents {
  ResizeStart: ResizeStartXY | ResizeStartPosition;
  ResizeUpdateXY: ResizeStartXY & {shiftKey: boolean};
  ResizeUpdatePosition: ResizeStartPosition & {shiftKey: boolean};
  ResizeEnd: undefined;
}

/** Turns drags of its handles into events; their owner makes sizes of them. Coordinates are those of the page. */
export class ResizerWidget extends ObjectWrapper<ResizerEvents> {
  readonly #elements = new Set<HTMLElement>();
  #isEnabled = true;
  #cursor = 'nwse-resize';
  #startX = 0;
  #startY = 0;

  isEnabled(): boolean {
    return this.#isEnabled;
  }

  setEnabled(enabled: boolean): void {
    this.#isEnabled = enabled;
    // Handles must show at once whether they can be dragged; a drag that is already running
    // notices the change at its next move.
    this.updateElementCursors();
  }

  elements(): HTMLElement[] {
    return [...this.#elements];
  }

  addElement(element: HTMLElement): void {
    if (!this.#elements.has(element)) {
      this.#elements.add(element);
      element.addEventListener('pointerdown', this.#onPointerDown);
      this.#updateElementCursor(element);
    }
  }

  removeElement(element: HTMLElement): void {
    if (this.#elements.delete(element)) {
      element.removeEventListener('pointerdown', this.#onPointerDown);
      element.style.removeProperty('cursor');
    }
  }

  cursor(): string {
    return this.#cursor;
  }

  setCursor(cursor: string): void {
    this.#cursor = cursor;
    this.updateElementCursors();
  }

  protected updateElementCursors(): void {
    for (const element of this.#elements) {
      this.#updateElementCursor(element);
    }
  }

  #updateElementCursor(element: HTMLElement): void {
    if (this.#isEnabled) {
      // Goes through cursor() instead of the field, so that a subclass can supply its own.
      element.style.setProperty('cursor', this.cursor());
      // Without this, the browser would take a touch drag as panning and cancel the pointer
      // events.
      element.style.setProperty('touch-action', 'none');
    } else {
      element.style.removeProperty('cursor');
      element.style.removeProperty('touch-action');
    }
  }

  /**
   * An arrow function in a field keeps `this` and stays one and the same reference, which
   * removeEventListener needs to find it.
   */
  readonly #onPointerDown = (event: PointerEvent): void => {
    // An element on a handle, such as a tab on the tab strip, doesn't start a drag.
    if (this.#elements.has(event.target as HTMLElement)) {
      elementDragStart(
        event.target as HTMLElement,
        start => this.#dragStart(start),
        move => this.#drag(move),
        () => this.#dragEnd(),
        this.cursor(),
        event,
      );
    }
  };

  #dragStart({pageX, pageY}: MouseEvent): boolean {
    if (!this.#isEnabled) {
      return false;
    }
    // Kept for the whole drag: a press at x = 100 moved to 130 reports startX 100 and currentX
    // 130, and a later move to 120 still has startX 100.
    this.#startX = pageX;
    this.#startY = pageY;
    this.sendDragStart(pageX, pageY);
    return true;
  }

  #drag(event: MouseEvent): boolean {
    // Returning true ends the drag without the end callback, so the end is sent here. Listeners
    // thus get one ResizeEnd for a started drag either way.
    if (!this.#isEnabled) {
      this.#dragEnd();
      return true;
    }
    this.sendDragMove(this.#startX, event.pageX, this.#startY, event.pageY, event.shiftKey);
    event.preventDefault();
    return false;
  }

  #dragEnd(): void {
    this.dispatchEventToListeners('ResizeEnd');
  }

  /**
   * Start and current coordinates are equal here, as nothing has moved yet. Subclasses override
   * this together with sendDragMove to change the payload.
   */
  protected sendDragStart(x: number, y: number): void {
    this.dispatchEventToListeners('ResizeStart', {startX: x, currentX: x, startY: y, currentY: y});
  }

  protected sendDragMove(startX: number, currentX: number, startY: number, currentY: number, shiftKey: boolean): void {
    this.dispatchEventToListeners('ResizeUpdateXY', {startX, currentX, startY, currentY, shiftKey});
  }
}

/** Reports one coordinate: y for handles between an upper and a lower pane (vertical), else x. */
export class SimpleResizerWidget extends ResizerWidget {
  #isVertical = true;

  isVertical(): boolean {
    return this.#isVertical;
  }

  /**
   * The cursor depends on the axis, so the handles are refreshed. Changing it during a drag
   * switches the reported coordinate from the next move on.
   */
  setVertical(vertical: boolean): void {
    this.#isVertical = vertical;
    this.updateElementCursors();
  }

  /**
   * Replaces the base class's stored cursor, so setCursor has no visible effect on these handles.
   */
  override cursor(): string {
    return this.#isVertical ? 'ns-resize' : 'ew-resize';
  }

  protected override sendDragStart(x: number, y: number): void {
    const position = this.#isVertical ? y : x;
    this.dispatchEventToListeners('ResizeStart', {startPosition: position, currentPosition: position});
  }

  protected override sendDragMove(
    startX: number,
    currentX: number,
    startY: number,
    currentY: number,
    shiftKey: boolean,
  ): void {
    // Picks start and current from the same axis: when vertical, a move from (100, 40) to (130,
    // 55) reports 40 and 55.
    const [startPosition, currentPosition] = this.#isVertical ? [startY, currentY] : [startX, currentX];
    this.dispatchEventToListeners('ResizeUpdatePosition', {startPosition, currentPosition, shiftKey});
  }
}
