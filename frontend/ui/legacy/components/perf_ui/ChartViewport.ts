/*
 * Keeps two windows of time, the one asked for last and the one drawn now, and turns input into
 * changes of them. Wheel, keys and drags don't move the window themselves: they work out new
 * edges, fit them into the chart and pass them to the delegate, whose call of setWindowTimes makes
 * them visible, at once or frame by frame. Vertical scrolling needs no such round trip, as the
 * scroll element holds the position and its scroll event schedules a redraw. Conversions between
 * pixels and time use the drawn window and the last measured width.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {animateFunction} from '#ui/legacy/dom/Animation.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import styles from './chartViewport.css?inline';

const ANIMATION_DURATION = 100;
/** In the owner's unit of time. */
const MIN_WINDOW = 0.5;

/**
 * A delta of 53 is one step: it widens the window by the factor 1.2, or scrolls 50 pixels in a
 * chart 400 pixels high.
 */
const WHEEL_STEP = 53;
const WHEEL_ZOOM_BASE = 1.2;
/** Of the height, for a step of the wheel. */
const WHEEL_SCROLL_SHARE = 1 / 8;

/**
 * Shares of the window's width that a key takes off or adds: 500 units become 350 with KeyW, and
 * 100 with Shift. At 1 nothing would be left of the window.
 */
const KEY_ZOOM = 0.3;
const BIG_KEY_ZOOM = 0.8;
const KEY_PAN = 160;
const KEY_SCROLL = 50;

/** The owner of the chart: it decides on each window that is asked for, and draws. */
export interface ChartViewportDelegate {
  /** Asks for a window; the owner hands it back to `setWindowTimes`, normally unchanged. */
  windowChanged(startTime: number, endTime: number, animate: boolean): void;
  /**
   * Called with the smaller time first. Hiding the range isn't reported.
   */
  updateRangeSelection(startTime: number, endTime: number): void;
  /**
   * Called from the viewport's constructor too, when the owner has no reference to it yet, and
   * also when the size is unchanged.
   */
  setSize(width: number, height: number): void;
  update(): void;
}

export interface Config {
  /** Shows a line under the mouse while Shift is held. */
  enableCursorElement: boolean;
}

/**
 * Holds the visible time window and the scroll position of a chart that its owner draws into `viewportElement`, and
 * turns wheel, drags and keys into requests for windows, scrolling and range selections.
 */
export class ChartViewport extends VBox {
  readonly viewportElement: HTMLElement;
  readonly #delegate: ChartViewportDelegate;
  readonly #config: Config;
  readonly #vScrollElement: HTMLElement;
  readonly #vScrollContent: HTMLElement;
  readonly #selectionOverlay: HTMLElement;
  readonly #cursorElement: HTMLElement;

  #minimumBoundary = 0;
  #totalTime = 0;
  /** What was asked for last, and what is drawn on the way there. */
  #target = {left: 0, right: 0};
  #visible = {left: 0, right: 0};
  #cancelAnimation: (() => void) | null = null;
  #isUpdateScheduled = false;

  #width = 0;
  #height = 0;
  #totalHeight = 0;
  #alwaysShowsScroll = false;

  #isRangeSelectionEnabled = true;
  #range: {readonly start: number; readonly end: number} | null = null;

  #isDragging = false;
  /**
   * x follows the pointer with each move; y and scrollTop stay as they were when the drag began.
   */
  #panStart = {x: 0, y: 0, scrollTop: 0};
  #selectionStartX = 0;
  /**
   * Undefined until the mouse has moved over the chart, -1 after it has left.
   */
  #lastMouseX?: number;

  constructor(delegate: ChartViewportDelegate, config: Config) {
    super();
    this.#delegate = delegate;
    this.#config = config;
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('chart-viewport');

    this.viewportElement = this.contentElement.createChild('div', 'fill');
    const {viewportElement} = this;
    viewportElement.addEventListener('mousemove', event => this.#onMouseMove(event));
    viewportElement.addEventListener('mouseleave', () => this.#onMouseLeave());
    viewportElement.addEventListener('wheel', event => this.onMouseWheel(event));
    viewportElement.addEventListener('keydown', event => this.#onKeyDown(event));
    viewportElement.addEventListener('keyup', event => this.#showCursor(event.shiftKey));
    // Both handles sit on one element. Each start callback returns false for the other's drags,
    // told apart by Shift, so at most one of them takes a drag.
    installDragHandle(
      viewportElement,
      event => this.#startPanning(event),
      event => this.#pan(event),
      () => this.#endDragging(),
      'grabbing',
      null,
    );
    installDragHandle(
      viewportElement,
      event => this.#startSelecting(event),
      event => this.#select(event),
      () => this.#endDragging(),
      'text',
      null,
    );

    this.#vScrollElement = this.contentElement.createChild('div', 'chart-viewport-v-scroll');
    this.#vScrollContent = this.#vScrollElement.createChild('div');
    this.#vScrollElement.addEventListener('scroll', () => this.scheduleUpdate());
    this.#selectionOverlay = this.contentElement.createChild('div', 'chart-viewport-selection-overlay hidden');
    this.#cursorElement = this.contentElement.createChild('div', 'chart-cursor-element hidden');

    this.reset();
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this.#vScrollElement];
  }

  override onResize(): void {
    this.#updateScrollBar();
    this.#updateContentElementSize();
    this.scheduleUpdate();
  }

  reset(): void {
    this.#stopAnimation();
    this.#vScrollElement.scrollTop = 0;
    this.hideRangeSelection();
    this.#isDragging = false;
    this.#target = {left: 0, right: 0};
    // A left edge of 0 makes the next setWindowTimes jump to its window instead of animating from
    // an empty one.
    this.#visible = {left: 0, right: 0};
    this.#totalHeight = 0;
    this.#updateContentElementSize();
  }

  // Size and vertical position

  #updateContentElementSize(): void {
    // The scroll bar's left edge ends the drawing area. It is 0 while the bar isn't laid out, and
    // then the full width counts.
    this.#width = this.#vScrollElement.offsetLeft || this.contentElement.offsetWidth;
    this.#height = this.contentElement.offsetHeight;
    this.#delegate.setSize(this.#width, this.#height);
  }

  alwaysShowVerticalScroll(): void {
    this.#alwaysShowsScroll = true;
    this.#vScrollElement.classList.add('always-show-scrollbar');
  }

  #updateScrollBar(): void {
    const isHidden = !this.#alwaysShowsScroll && this.#totalHeight <= this.#height;
    // Showing or hiding the bar changes the width that is left, so it is measured again, but only
    // after a change.
    if (this.#vScrollElement.classList.contains('hidden') !== isHidden) {
      this.#vScrollElement.classList.toggle('hidden', isHidden);
      this.#updateContentElementSize();
    }
  }

  chartHeight(): number {
    return this.#height;
  }

  setContentHeight(height: number): void {
    this.#totalHeight = height;
    this.#vScrollContent.style.height = `${height}px`;
    this.#updateScrollBar();
    this.#updateContentElementSize();
    // Shorter content may end above the view's lower edge: at 600 pixels in a view of 400, an
    // offset of 500 falls back to 200.
    if (this.scrollOffset() + this.#height > height) {
      this.#vScrollElement.scrollTop = Math.max(0, height - this.#height);
    }
  }

  scrollOffset(): number {
    return this.#vScrollElement.scrollTop;
  }

  /** Scrolls as far as it takes to bring the range into view. */
  setScrollOffset(offset: number, height = 0, shouldCenter = false): void {
    const element = this.#vScrollElement;
    if (element.scrollTop > offset) {
      element.scrollTop = shouldCenter ? offset - (height + Math.floor(this.#height / 2)) : offset;
    }
    // For a range below the view: a row of 20 at 1000 in a view of 400 gives 620. For a visible
    // row the maximum keeps the offset.
    element.scrollTop = Math.max(element.scrollTop, offset - this.#height + height);
  }

  // Time and place

  setBoundaries(minimumBoundary: number, totalTime: number): void {
    // The second value is a length: 100 and 1000 make a chart from 100 to 1100. The present window
    // isn't adapted to it.
    this.#minimumBoundary = minimumBoundary;
    this.#totalTime = totalTime;
  }

  windowLeftTime(): number {
    return this.#visible.left;
  }

  windowRightTime(): number {
    return this.#visible.right;
  }

  pixelToTimeOffset(x: number): number {
    return (x * (this.#visible.right - this.#visible.left)) / this.#width;
  }

  pixelToTime(x: number): number {
    return this.pixelToTimeOffset(x) + this.#visible.left;
  }

  timeToPosition(time: number): number {
    return Math.floor((time - this.#visible.left) * this.timeToPixel());
  }

  /** Pixels for a unit of time. */
  timeToPixel(): number {
    return this.#width / (this.#visible.right - this.#visible.left);
  }

  #xOf(event: MouseEvent): number {
    return event.clientX - this.viewportElement.getBoundingClientRect().left;
  }

  // The window

  /** Applies the owner's choice, with `animate` on a short way from the present window. */
  setWindowTimes(startTime: number, endTime: number, animate = false): void {
    // Compared with the goal, so that asking again for the window an animation is heading for
    // doesn't restart it.
    if (startTime === this.#target.left && endTime === this.#target.right) {
      return;
    }
    this.#stopAnimation();
    // After a reset there is no window to start from, and infinite edges can't be interpolated.
    const hasNoWay =
      this.#visible.left === 0 ||
      this.#visible.right === Infinity ||
      (endTime === Infinity && (startTime === 0 || startTime === Infinity));
    if (!animate || hasNoWay) {
      this.#target = {left: startTime, right: endTime};
      // Both may share one object, because they are replaced as a whole and never changed in
      // place.
      this.#visible = this.#target;
      this.scheduleUpdate();
      return;
    }
    // Starts at the previous goal, even if its animation was cut short: on the way from 300 to
    // 400, a new window at 500 makes the chart jump to 400 first.
    const from = this.#target;
    this.#visible = from;
    this.#target = {left: startTime, right: endTime};
    this.#cancelAnimation = animateFunction(
      this.element.window(),
      (left, right) => {
        this.#visible = {left, right};
        this.update();
      },
      [
        {from: from.left, to: startTime},
        {from: from.right, to: endTime},
      ],
      ANIMATION_DURATION,
      () => (this.#cancelAnimation = null),
    );
  }

  #stopAnimation(): void {
    this.#cancelAnimation?.();
    this.#cancelAnimation = null;
  }

  /** Keeps the window's width while it fits into the chart. */
  #requestWindowTimes(left: number, right: number, animate: boolean): void {
    // A window that sticks out is moved before it is cut: 300 to 1200 in a chart from 100 to 1100
    // becomes 200 to 1100, while -50 to 1250 ends up as the whole chart.
    const minimum = this.#minimumBoundary;
    const maximum = minimum + this.#totalTime;
    if (left < minimum) {
      right = Math.min(right + minimum - left, maximum);
      left = minimum;
    } else if (right > maximum) {
      left = Math.max(left - right + maximum, minimum);
      right = maximum;
    }
    // Too narrow a window is dropped, not widened: a width of 0.6 zoomed by -0.3 would be 0.42.
    if (right - left >= MIN_WINDOW) {
      this.#delegate.windowChanged(left, right, animate);
    }
  }

  /** Around the mouse; a negative zoom shows less. */
  #zoom(zoom: number): void {
    // The anchor is the time drawn under the mouse, but the edges are those of the goal, so that
    // quick presses add up during an animation. With 300 to 800 and the mouse halfway at 550, a
    // zoom of -0.3 gives 375 to 725: distances shrink to 0.7 of what they were, and the anchor
    // stays in place.
    const anchor = this.pixelToTime(this.#lastMouseX ?? 0);
    const {left, right} = this.#target;
    this.#requestWindowTimes(left + (left - anchor) * zoom, right + (right - anchor) * zoom, true);
  }

  #panBy(distance: number, animate = false): void {
    const {left, right} = this.#target;
    const minimum = this.#minimumBoundary;
    // Limited to what is left on either side, so that the window stops at the edge with its width:
    // 300 to 800 in a chart from 100 to 1100 can move by -200 to 300.
    const offset = clamp(this.pixelToTimeOffset(distance), minimum - left, minimum + this.#totalTime - right);
    this.#requestWindowTimes(left + offset, right + offset, animate);
  }

  // Wheel and keys

  onMouseWheel(event: WheelEvent): void {
    event.consume(true);
    const navigation = Settings.instance().moduleSetting<string>('flamechart-selected-navigation').get();
    // With Shift, browsers may report a turn of the wheel as deltaX, hence the fallback, and hence
    // Shift is tested before the sideways direction below.
    const steps = (event.deltaY || event.deltaX) / WHEEL_STEP;
    const distance = steps * this.#height * WHEEL_SCROLL_SHARE;
    const isSideways = Math.abs(event.deltaX) > Math.abs(event.deltaY);
    // As a power, steps forth and back cancel out: 1 gives 0.2, -1 gives about -0.167, and 1.2
    // times 0.833 is 1.
    const zoom = (): void => this.#zoom(WHEEL_ZOOM_BASE ** steps - 1);
    const scroll = (): void => void (this.#vScrollElement.scrollTop += distance);
    if (navigation === 'classic') {
      if (event.shiftKey) {
        scroll();
      } else if (isSideways) {
        this.#panBy(event.deltaX, true);
      } else {
        zoom();
      }
    } else if (navigation === 'modern') {
      if (event.shiftKey) {
        this.#panBy(distance, true);
      } else if (isSideways) {
        this.#panBy(event.deltaX, true);
      } else if (KeyboardShortcut.eventHasCtrlEquivalentKey(event)) {
        zoom();
      } else {
        scroll();
      }
    }
  }

  #onKeyDown(event: KeyboardEvent): void {
    this.#showCursor(event.shiftKey);
    this.handleZoomPanScrollKeys(event);
  }

  handleZoomPanScrollKeys(event: KeyboardEvent): void {
    const {shiftKey, ctrlKey, altKey, metaKey} = event;
    // Leaves combinations such as Ctrl+A to others. With Shift held too they pass, so Ctrl+Shift+A
    // pans.
    if (!shiftKey && (ctrlKey || altKey || metaKey)) {
      return;
    }
    const zoom = shiftKey ? BIG_KEY_ZOOM : KEY_ZOOM;
    switch (event.code) {
      case 'KeyA':
        this.#panBy(-KEY_PAN, true);
        break;
      case 'KeyD':
        this.#panBy(KEY_PAN, true);
        break;
      case 'Equal':
      case 'KeyW':
        this.#zoom(-zoom);
        break;
      case 'Minus':
      case 'KeyS':
        this.#zoom(zoom);
        break;
      case 'ArrowUp':
      case 'ArrowDown':
        // Without Shift an arrow moves nothing, yet the event is consumed below.
        if (shiftKey) {
          this.#vScrollElement.scrollTop += event.code === 'ArrowUp' ? -KEY_SCROLL : KEY_SCROLL;
        }
        break;
      case 'ArrowLeft':
      case 'ArrowRight':
        if (shiftKey) {
          this.#panBy(event.code === 'ArrowLeft' ? -KEY_PAN : KEY_PAN, true);
        }
        break;
      default:
        return;
    }
    event.consume(true);
  }

  // The mouse

  isDragging(): boolean {
    return this.#isDragging;
  }

  #endDragging(): void {
    this.#isDragging = false;
  }

  #startPanning(event: PointerEvent): boolean {
    if (event.shiftKey) {
      return false;
    }
    this.#isDragging = true;
    this.#panStart = {x: event.pageX, y: event.pageY, scrollTop: this.scrollOffset()};
    this.viewportElement.style.cursor = '';
    this.#showCursor(false);
    return true;
  }

  #pan(event: PointerEvent): void {
    // From the last position, since the window has already moved along with the earlier events.
    this.#panBy(this.#panStart.x - event.pageX);
    this.#panStart.x = event.pageX;
    // From the start of the drag: the browser limits scrollTop, so adding up single moves would
    // lose the way gone past the end.
    this.#vScrollElement.scrollTop = this.#panStart.scrollTop + this.#panStart.y - event.pageY;
  }

  #startSelecting(event: PointerEvent): boolean {
    if (!event.shiftKey || !this.#isRangeSelectionEnabled) {
      return false;
    }
    this.#isDragging = true;
    this.#selectionStartX = this.#xOf(event);
    this.#showCursor(false);
    return true;
  }

  #select(event: PointerEvent): void {
    const x = clamp(this.#xOf(event), 0, this.#width);
    this.setRangeSelection(this.pixelToTime(this.#selectionStartX), this.pixelToTime(x));
  }

  #onMouseMove(event: MouseEvent): void {
    this.#lastMouseX = this.#xOf(event);
    this.#showCursor(event.shiftKey && !event.metaKey);
  }

  #onMouseLeave(): void {
    this.#lastMouseX = -1;
    this.#showCursor(false);
  }

  #showCursor(show: boolean): void {
    const isOver = this.#lastMouseX !== undefined && this.#lastMouseX >= 0;
    // Drags set the flag before they hide the line, and mouse moves during the drag can't bring it
    // back.
    const isShown = show && this.#config.enableCursorElement && !this.#isDragging && isOver;
    this.#cursorElement.classList.toggle('hidden', !isShown);
    this.#cursorElement.style.left = `${this.#lastMouseX}px`;
  }

  // The selected range

  disableRangeSelection(): void {
    this.#isRangeSelectionEnabled = false;
    this.hideRangeSelection();
  }

  setRangeSelection(startTime: number, endTime: number): void {
    if (this.#isRangeSelectionEnabled) {
      this.#range = {start: Math.min(startTime, endTime), end: Math.max(startTime, endTime)};
      this.#delegate.updateRangeSelection(this.#range.start, this.#range.end);
    }
  }

  hideRangeSelection(): void {
    this.#selectionOverlay.classList.add('hidden');
    this.#range = null;
  }

  /** For clicks that hit nothing in the chart. */
  onClick(event: MouseEvent): void {
    const time = this.pixelToTime(this.#xOf(event));
    // A click inside the range, its ends included, keeps it.
    if (!this.#range || time < this.#range.start || time > this.#range.end) {
      this.hideRangeSelection();
    }
  }

  // Drawing

  /** With the next frame; an animation draws all of its frames anyway. */
  scheduleUpdate(): void {
    if (this.#cancelAnimation || this.#isUpdateScheduled) {
      return;
    }
    this.#isUpdateScheduled = true;
    void RenderCoordinator.write(() => {
      // Cleared first, so that a call made during the update gets a frame of its own.
      this.#isUpdateScheduled = false;
      this.update();
    });
  }

  update(): void {
    this.#delegate.update();
  }
}
