/*
 * Keeps a selection over a horizontal strip as two ratios of its width, and turns pointer, wheel
 * and key input into changes of them. Input arrives in strip pixels and passes through
 * setWindowPosition, or in ratios through zoom and #move; both ways end in setWindowRatio, which
 * stores, redraws and then tells the listeners. While the user drags out a new selection, a
 * WindowSelector draws it, and the window itself changes on release. An optional calculator
 * translates ratios into its own unit for events and labels, and the breadcrumb button can't work
 * without it.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './overviewWindow.css?inline';
import type {Calculator} from './TimelineGrid.ts';

const UIStrings = {
  overviewGridWindow: 'Overview grid window',
  leftResizer: 'Left Resizer',
  rightResizer: 'Right Resizer',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/perf_ui/OverviewWindow', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

// In pixels.
const MIN_SELECTION = 14;
/** An edge that is dragged closer to the end of the strip goes there. */
const SNAP_MARGIN = 10;
/** A shorter drag is a click. */
const MIN_DRAG = 3;
/**
 * A click at 100 therefore selects 93 to 107, which is exactly MIN_SELECTION wide.
 */
const CLICK_MARGIN = MIN_SELECTION / 2;
/**
 * A limit for the drawing alone: the stored ratios may describe a narrower window.
 */
const MIN_VISIBLE = 7;
/**
 * Added to a resizer's offsetLeft to get the edge that the resizer marks.
 */
const RESIZER_HALF = 5;
/** Between the left edges of the two resizers. */
const MIN_RESIZER_DISTANCE = 4;
/**
 * In pixels; the bigger step applies while Ctrl is held.
 */
const KEY_STEP = 2;
const BIG_KEY_STEP = 10;

/**
 * A deltaY of 53 makes the window 1.1 times as wide, 106 makes it 1.21 times as wide, and -53
 * divides the width by 1.1.
 */
const ZOOM_BASE = 1.1;
const WHEEL_STEP = 53;
/**
 * In pixels: a deltaX of 100 shifts the window by 30.
 */
const PAN_PER_WHEEL_UNIT = 0.3;
/** A shorter window can't become a new zoom level. */
const MIN_BREADCRUMB_RANGE = 4.5;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  WINDOW_CHANGED: 'WindowChanged',
  BREADCRUMB_ADDED: 'BreadcrumbAdded',
  WINDOW_CHANGED_WITH_POSITION: 'WindowChangedWithPosition',
});

/** The edges in the unit of the calculator. */
export interface WindowValues {
  /**
   * The left edge; with a minimum of 1000, a maximum of 3000 and a ratio of 0.25 it is 1500.
   */
  rawStartValue: number;
  rawEndValue: number;
}

export interface EventTypes {
  WindowChanged: undefined;
  /** Sent first, and only when there is a calculator. */
  WindowChangedWithPosition: WindowValues;
  /**
   * Sent when the breadcrumb button is clicked, with the edges as they are at that moment. The
   * window itself stays unchanged here.
   */
  BreadcrumbAdded: WindowValues;
}

/**
 * The selection window over a strip, kept as shares of the strip's width. Dragging over the strip selects anew,
 * dragging the handle moves the window; its edges can be dragged and moved by keys, the wheel zooms, a double click
 * selects all.
 */
export class Window extends ObjectWrapper<EventTypes> {
  /**
   * Normally from 0 to 1 and not above windowRightRatio, but setWindowRatio stores what it gets
   * without a check. Readers that depend on the range limit the value themselves.
   */
  windowLeftRatio = 0;
  windowRightRatio = 1;

  readonly #parent: HTMLElement;
  readonly #calculator?: Calculator;
  readonly #leftResizer: HTMLElement;
  readonly #rightResizer: HTMLElement;
  readonly #leftCurtain: HTMLElement;
  readonly #rightCurtain: HTMLElement;
  readonly #breadcrumbContainer: HTMLElement;
  readonly #breadcrumbButton: HTMLElement;
  /** Only once the button is in use. */
  #breadcrumb: {readonly range: HTMLElement; readonly icon: HTMLElement} | null = null;
  /**
   * Asked before a new selection, before dragging an edge and before the wheel has any effect.
   */
  #isResizeEnabled = true;
  #clickHandler: ((event: Event) => boolean) | null = null;
  /**
   * Set from the press to the release of a drag over the strip.
   */
  #selector: WindowSelector | null = null;
  /**
   * The state at the press. #move counts from here and not from the last event, so a pointer that
   * overshoots the end and comes back finds the window under it again.
   */
  #moveStart = {x: 0, left: 0, right: 0};
  /** Whether the pointer is over the strip or drags something there. */
  #isInteracting = false;

  constructor(parent: HTMLElement, moveHandle?: HTMLElement | null, calculator?: Calculator) {
    super();
    this.#parent = parent;
    this.#calculator = calculator;
    parent.classList.add('parent-element');
    ARIAUtils.markAsGroup(parent);
    ARIAUtils.setLabel(parent, i18nString(UIStrings.overviewGridWindow));
    ThemeSupport.instance().appendStyle(parent, styles);

    installDragHandle(
      parent,
      event => this.#startSelecting(event),
      event => this.#select(event),
      event => this.#endSelecting(event),
      'text',
      null,
    );
    if (moveHandle) {
      installDragHandle(
        moveHandle,
        event => this.#startMoving(event),
        event => this.#move(event),
        null,
        'grabbing',
        'grab',
      );
    }
    // Listens in the capture phase, so the strip gets the event before the elements inside it do.
    parent.addEventListener('wheel', event => this.#onWheel(event), true);
    // Goes through setWindowPosition, so unlike reset it informs the listeners.
    parent.addEventListener('dblclick', () => this.setWindowPosition(0, parent.clientWidth), true);

    this.#leftResizer = this.#createResizer(i18nString(UIStrings.leftResizer), x => this.#resizeLeft(x));
    this.#rightResizer = this.#createResizer(i18nString(UIStrings.rightResizer), x => this.#resizeRight(x));
    // The browser scrolls focused elements into view, and half of this one lies outside the strip.
    this.#rightResizer.addEventListener('focus', () => (parent.scrollLeft = 0));
    this.#leftCurtain = parent.createChild('div', 'window-curtain-left');
    this.#rightCurtain = parent.createChild('div', 'window-curtain-right');

    this.#breadcrumbContainer = parent.createChild('div', 'create-breadcrumb-button-container');
    this.#breadcrumbButton = this.#breadcrumbContainer.createChild('button', 'create-breadcrumb-button');
    this.#breadcrumbButton.setAttribute(
      'jslog',
      `${VisualLogging.action('timeline.create-breadcrumb').track({click: true})}`,
    );
    // Has to come last, because it writes to the resizers, the curtains and the breadcrumb
    // container.
    this.reset();
  }

  /**
   * Dragging and keys share the resize callback, which takes the wanted place of the edge in strip
   * pixels and applies the limits of its side.
   */
  #createResizer(label: string, resize: (x: number) => void): HTMLElement {
    const resizer = this.#parent.createChild('div', 'overview-grid-window-resizer');
    ARIAUtils.markAsSlider(resizer);
    ARIAUtils.setLabel(resizer, label);
    installDragHandle(
      resizer,
      event => {
        // The resizer lies inside the strip, so a press that went on to the parent would start a
        // new selection as well.
        if (this.#isResizeEnabled) {
          event.stopPropagation();
        }
        return this.#isResizeEnabled;
      },
      event => resize(this.#positionOf(event)),
      null,
      'ew-resize',
    );
    // Gives the resizer the focus after a click, so that the arrow keys work on it.
    resizer.addEventListener('click', () => resizer.focus());
    resizer.addEventListener('keydown', event => this.#onKeyDown(event, resizer, resize));
    return resizer;
  }

  /** Selects everything without sending an event. */
  reset(): void {
    this.windowLeftRatio = 0;
    this.windowRightRatio = 1;
    // Also undoes an earlier setResizeEnabled(false); a caller that wants resizing off has to
    // switch it off after the reset.
    this.setResizeEnabled(true);
    this.#updateCurtains();
  }

  setResizeEnabled(isEnabled: boolean): void {
    this.#isResizeEnabled = isEnabled;
    // With -1 the resizer leaves the tab order.
    this.#leftResizer.tabIndex = isEnabled ? 0 : -1;
    this.#rightResizer.tabIndex = isEnabled ? 0 : -1;
  }

  /** The handler is asked first when the strip is clicked, and returns whether that was all. */
  setClickHandler(handler: ((event: Event) => boolean) | null): void {
    this.#clickHandler = handler;
  }

  /**
   * Takes shares of the strip's width. The ratios are stored before the events go out, so
   * listeners that read them or call calculateWindowValue see the new window.
   */
  setWindowRatio(leftRatio: number, rightRatio: number): void {
    this.windowLeftRatio = leftRatio;
    this.windowRightRatio = rightRatio;
    this.#updateCurtains();
    if (this.#calculator) {
      this.dispatchEventToListeners('WindowChangedWithPosition', this.calculateWindowValue());
    }
    this.dispatchEventToListeners('WindowChanged');
    // A change made by code while the pointer is elsewhere doesn't bring up the button.
    this.#showBreadcrumbButton(this.#isInteracting);
  }

  /** In pixels; an edge that is null stays. */
  setWindowPosition(start: number | null, end: number | null): void {
    // On a strip 640 wide, 160 becomes 0.25. A strip without width would give NaN or Infinity,
    // which become 0.
    const ratioOf = (position: number | null, current: number): number => {
      const ratio = position === null ? current : position / this.#parent.clientWidth;
      return Number.isFinite(ratio) ? ratio : 0;
    };
    this.setWindowRatio(ratioOf(start, this.windowLeftRatio), ratioOf(end, this.windowRightRatio));
  }

  /** Changes the width by the factor, around a place that stays where it is. */
  zoom(factor: number, reference: number): void {
    // The reference is a ratio, not a pixel. Zooming 0.4 to 0.6 by 2 around 0.5 gives 0.3 to 0.7.
    let left = this.windowLeftRatio;
    let right = this.windowRightRatio;
    const width = right - left;
    let newWidth = factor * width;
    // The factor has to shrink along with the width. A window from 0.2 to 0.8 doubled would be 1.2
    // wide, so it gets width 1 and a factor of about 1.67.
    if (newWidth > 1) {
      newWidth = 1;
      factor = newWidth / width;
    }
    // The limits depend on the new width, so a window that would stick out is pushed back without
    // getting narrower: 0 to 0.2 doubled around 0.1 would be -0.1 to 0.3 and becomes 0 to 0.4.
    left = clamp(reference + (left - reference) * factor, 0, 1 - newWidth);
    right = clamp(reference + (right - reference) * factor, newWidth, 1);
    this.setWindowRatio(left, right);
  }

  /**
   * Throws when the window was created without a calculator, so setWindowRatio checks for one
   * first.
   */
  calculateWindowValue(): WindowValues {
    return {
      rawStartValue: this.#valueAt(this.windowLeftRatio),
      rawEndValue: this.#valueAt(this.windowRightRatio),
    };
  }

  #valueAt(ratio: number): number {
    if (!this.#calculator) {
      throw new Error('No calculator to calculate boundaries');
    }
    const minimum = this.#calculator.minimumBoundary();
    return minimum + (this.#calculator.maximumBoundary() - minimum) * ratio;
  }

  /**
   * Parts beyond the strip don't count. With a span of 2000, a window from 0.25 to 0.75 gives
   * 1000.
   */
  #calculateWindowRange(): number {
    if (!this.#calculator) {
      throw new Error('No calculator to calculate window range');
    }
    return this.#calculator.boundarySpan() * (Math.min(this.windowRightRatio, 1) - Math.max(this.windowLeftRatio, 0));
  }

  // Drawing

  #updateCurtains(): void {
    // Works on copies, so widening a tiny window for the eye doesn't alter the selection. On a
    // strip 700 wide, 0.5 to 0.502 is 1.4 pixels and is drawn from 49.5% to 50.5%, which is 7
    // pixels. The strip's width is tested first because it is a divisor.
    let [left, right] = [this.windowLeftRatio, this.windowRightRatio];
    const width = (right - left) * this.#parent.clientWidth;
    if (this.#parent.clientWidth && width < MIN_VISIBLE) {
      const center = (left + right) / 2;
      const half = MIN_VISIBLE / this.#parent.clientWidth / 2;
      [left, right] = [center - half, center + half];
    }
    const [start, end] = [100 * left, 100 * right];
    this.#leftResizer.style.left = `${start}%`;
    this.#rightResizer.style.left = `${end}%`;
    this.#leftCurtain.style.width = `${start}%`;
    this.#rightCurtain.style.width = `${100 - end}%`;
    // Widening at an end of the strip can give a start below 0 or an end above 100, and a negative
    // margin would pull the container out of the strip.
    this.#breadcrumbContainer.style.marginLeft = `${Math.max(start, 0)}%`;
    this.#breadcrumbContainer.style.marginRight = `${Math.max(100 - end, 0)}%`;

    // Each resizer's range ends half a percent before the drawn place of the other one.
    this.#describeResizer(this.#leftResizer, start, this.windowLeftRatio, ['0', (end - 0.5).toFixed(2)]);
    this.#describeResizer(this.#rightResizer, end, this.windowRightRatio, [(start + 0.5).toFixed(2), '100']);

    // The range needs the calculator, so it is computed only once the button is in use.
    if (this.#breadcrumb) {
      const range = this.#calculateWindowRange();
      // Since the label is rounded, 4.4 is written as 4 ms and is too short, while 4.5 is written
      // as 5 ms and is enough.
      const isEnough = range >= MIN_BREADCRUMB_RANGE;
      this.#breadcrumb.range.textContent = `${range.toFixed(0)} ms`;
      this.#breadcrumb.icon.classList.toggle('hidden', !isEnough);
      this.#breadcrumbContainer.classList.toggle('is-too-short', !isEnough);
    }
  }

  /**
   * The percentage is the drawn place, the ratio the stored one, so the spoken text gives the real
   * value even when the window is drawn wider.
   */
  #describeResizer(resizer: HTMLElement, percentage: number, ratio: number, [min, max]: [string, string]): void {
    ARIAUtils.setAriaValueMinMax(resizer, min, max);
    ARIAUtils.setAriaValueNow(resizer, percentage.toFixed(2));
    ARIAUtils.setAriaValueText(
      resizer,
      this.#calculator ? this.#calculator.formatValue(this.#valueAt(ratio)) : `${percentage}%`,
    );
  }

  // Selecting anew

  /** The pointer's place on the strip. */
  #positionOf(event: MouseEvent): number {
    // Can be negative or larger than the width when a drag leaves the strip.
    return event.clientX - this.#parent.getBoundingClientRect().left;
  }

  /**
   * Returns whether the drag may begin.
   */
  #startSelecting(event: PointerEvent): boolean {
    if (!this.#isResizeEnabled) {
      return false;
    }
    this.#selector = new WindowSelector(this.#parent, this.#positionOf(event));
    return true;
  }

  #select(event: PointerEvent): void {
    // Set on movement, not on the press.
    this.#isInteracting = true;
    this.#selector?.updatePosition(this.#positionOf(event));
  }

  #endSelecting(event: PointerEvent): void {
    // #startSelecting has created it before a drag can end.
    const selector = this.#selector!;
    this.#selector = null;
    let {start, end} = selector.close(this.#positionOf(event));
    // The breadcrumb button lies inside the strip, so pressing it can start a selection too. A
    // press without movement must leave the window alone, or the button would report another one;
    // the click handler isn't asked either.
    if (this.#breadcrumb && start === end) {
      return;
    }
    const width = this.#parent.clientWidth;
    // Below 3 pixels the handler may take over; otherwise a window is put around the place and cut
    // at the ends of the strip. A click at 3 selects 0 to 10.
    if (end - start < MIN_DRAG) {
      if (this.#clickHandler?.(event)) {
        return;
      }
      [start, end] = [Math.max(0, end - CLICK_MARGIN), Math.min(width, end + CLICK_MARGIN)];
    } else if (end - start < MIN_SELECTION) {
      // Grows to the right where there is room, otherwise to the left: 100 to 105 becomes 100 to
      // 114, and on a strip 640 wide 632 to 640 becomes 626 to 640.
      if (width - end > MIN_SELECTION) {
        end = start + MIN_SELECTION;
      } else {
        start = end - MIN_SELECTION;
      }
    }
    this.setWindowPosition(start, end);
  }

  // Moving

  #startMoving(event: PointerEvent): boolean {
    this.#moveStart = {x: event.pageX, left: this.windowLeftRatio, right: this.windowRightRatio};
    // The handle may lie inside the strip, where the same press would start a selection.
    event.stopPropagation();
    return true;
  }

  #move(event: PointerEvent): void {
    this.#isInteracting = true;
    const {x, left, right} = this.#moveStart;
    // Limiting the shift and not the edges keeps the width: 0.7 to 0.9 dragged by 0.3 moves by 0.1
    // and ends at 0.8 to 1.
    const delta = clamp((event.pageX - x) / this.#parent.clientWidth, -left, 1 - right);
    this.setWindowRatio(left + delta, right + delta);
  }

  // Resizing

  #resizeLeft(x: number): void {
    this.#isInteracting = true;
    // With the right edge at 200, the right resizer's offsetLeft is 195, so the left edge stops at
    // 191.
    const start = x < SNAP_MARGIN ? 0 : Math.min(x, this.#rightResizer.offsetLeft - MIN_RESIZER_DISTANCE);
    this.setWindowPosition(start, null);
  }

  #resizeRight(x: number): void {
    this.#isInteracting = true;
    const width = this.#parent.clientWidth;
    // Mirrors #resizeLeft: with the left edge at 200 the offsetLeft is 195, and the right edge
    // stops at 209.
    const leastEnd = this.#leftResizer.offsetLeft + 2 * RESIZER_HALF + MIN_RESIZER_DISTANCE;
    this.setWindowPosition(null, x > width - SNAP_MARGIN ? width : Math.max(x, leastEnd));
  }

  #onKeyDown(event: KeyboardEvent, resizer: HTMLElement, resize: (x: number) => void): void {
    const isRight = event.key === 'ArrowRight';
    if (!isRight && event.key !== 'ArrowLeft') {
      return;
    }
    event.consume(true);
    const step = event.ctrlKey ? BIG_KEY_STEP : KEY_STEP;
    // From 0, a plain step to 2 would be snapped back to 0, so the edge goes to 10. In the other
    // direction the snapping is welcome: from 10 a step to 8 lands on 0.
    const edge = resizer.offsetLeft + RESIZER_HALF;
    // A key leaves the zone from which dragging would snap back.
    resize(
      isRight ? Math.max(edge + step, SNAP_MARGIN) : Math.min(edge - step, this.#parent.clientWidth - SNAP_MARGIN),
    );
  }

  #onWheel(event: WheelEvent): void {
    if (!this.#isResizeEnabled) {
      return;
    }
    const width = this.#parent.clientWidth;
    if (event.deltaY) {
      // The place under the pointer is the one that stays where it is, unless an end of the strip
      // gets in the way.
      this.zoom(ZOOM_BASE ** (event.deltaY / WHEEL_STEP), this.#positionOf(event) / width);
    }
    if (event.deltaX) {
      // Read after the zoom, so an event with both deltas pans the window that has just been
      // zoomed.
      const left = this.#leftResizer.offsetLeft + RESIZER_HALF;
      const right = this.#rightResizer.offsetLeft + RESIZER_HALF;
      // A positive shift moves the window left, by at most the room there, and a negative one
      // right. On a strip 640 wide, 100 to 300 can shift between -340 and 100, so a deltaX of 1000
      // gives 0 to 200.
      const shift = clamp(Math.round(event.deltaX * PAN_PER_WHEEL_UNIT), right - width, left);
      this.setWindowPosition(left - shift, right - shift);
      // Keeps the browser from scrolling sideways with the same gesture.
      event.preventDefault();
    }
  }

  // The button that offers the window as a new zoom level

  /** Needs a calculator in milliseconds. Returns the container of the button. */
  enableCreateBreadcrumbsButton(): HTMLElement {
    const range = this.#breadcrumbButton.createChild('span');
    const icon = Icon.create('zoom-in');
    this.#breadcrumbButton.append(icon);
    this.#breadcrumbButton.addEventListener('click', () =>
      this.dispatchEventToListeners('BreadcrumbAdded', this.calculateWindowValue()),
    );
    // Must be set before the curtains are updated, since that call fills in the label and decides
    // about the icon.
    this.#breadcrumb = {range, icon};
    this.#updateCurtains();

    // The resizers and the button lie inside.
    this.#parent.addEventListener('mouseover', () => {
      // While everything is selected the pointer doesn't count as interacting; a drag sets the
      // flag itself.
      this.#isInteracting = !this.#coversAll();
      this.#showBreadcrumbButton(true);
    });
    this.#parent.addEventListener('mouseleave', () => {
      this.#isInteracting = false;
      this.#showBreadcrumbButton(false);
    });
    return this.#breadcrumbContainer;
  }

  #coversAll(): boolean {
    // Inequalities, because the ratios may lie outside 0 to 1.
    return this.windowLeftRatio <= 0 && this.windowRightRatio >= 1;
  }

  #showBreadcrumbButton(show: boolean): void {
    if (this.#breadcrumb) {
      this.#breadcrumbContainer.classList.toggle('is-breadcrumb-button-visible', show && !this.#coversAll());
    }
  }

  /** Pictures in the strip need a bit more room above the button. */
  set showingScreenshots(isShowing: boolean) {
    this.#breadcrumbContainer.classList.toggle('with-screenshots', isShowing);
  }
}

/** The selection while the user drags to choose a new window. */
export class WindowSelector {
  /**
   * Where the drag began; it can become either end of the range.
   */
  readonly #start: number;
  readonly #width: number;
  readonly #element: HTMLElement;

  constructor(parent: HTMLElement, start: number) {
    this.#start = start;
    // Measured once at the press and used for the whole drag.
    this.#width = parent.clientWidth;
    this.#element = parent.createChild('div', 'overview-grid-window-selector');
    this.#show(start, start);
  }

  #show(start: number, end: number): void {
    this.#element.style.left = `${start}px`;
    // Counted from the right side of the strip: with a width of 640, an end at 200 gives 440px.
    this.#element.style.right = `${this.#width - end}px`;
  }

  #rangeTo(position: number): {start: number; end: number} {
    // Works in both directions. From 300, a pointer at -20 gives 0 to 300, and one at 350 gives
    // 300 to 350.
    const end = clamp(position, 0, this.#width);
    return {start: Math.min(this.#start, end), end: Math.max(this.#start, end)};
  }

  updatePosition(position: number): void {
    const {start, end} = this.#rangeTo(position);
    this.#show(start, end);
  }

  /**
   * Takes the element out of the strip and returns the range for the place of release, which may
   * differ from the one drawn last.
   */
  close(position: number): {start: number; end: number} {
    this.#element.remove();
    return this.#rangeTo(position);
  }
}
