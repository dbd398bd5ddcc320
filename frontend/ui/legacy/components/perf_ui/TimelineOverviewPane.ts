/*
 * Keeps one time axis in step between the grid, the strips, the markers and the selected window.
 * New bounds, a new width or a new theme schedule a throttled update, which first gives the shared
 * calculator the current width and then has everything placed by it. The window can be changed by
 * a caller or by the user on the grid; both ways store the times and end in the same event. Mouse
 * moves are turned into times by the same calculator, compared with the window, and passed to the
 * strips for their info. Bounds have to be set before there is a selection or a cursor, and reset
 * takes both away again.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {DimHighlight} from './DimHighlight.ts';
import {OverviewGrid} from './OverviewGrid.ts';
import {OverviewInfo} from './OverviewInfo.ts';
import type {WindowValues} from './OverviewWindow.ts';
import type {TimelineOverviewBase} from './TimelineOverviewBase.ts';
import {type NavigationEvent, TimelineOverviewCalculator} from './TimelineOverviewCalculator.ts';
import styles from './timelineOverviewPane.css?inline';

const UPDATE_INTERVAL = 100;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  OVERVIEW_PANE_WINDOW_CHANGED: 'OverviewPaneWindowChanged',
  OVERVIEW_PANE_BREADCRUMB_ADDED: 'OverviewPaneBreadcrumbAdded',
  OVERVIEW_PANE_MOUSE_MOVE: 'OverviewPaneMouseMove',
  OVERVIEW_PANE_MOUSE_LEAVE: 'OverviewPaneMouseLeave',
});

/** In milliseconds; 0 and infinity stand for the bounds. */
export interface OverviewPaneWindow {
  startTime: number;
  endTime: number;
}

export interface EventTypes {
  OverviewPaneWindowChanged: OverviewPaneWindow;
  OverviewPaneBreadcrumbAdded: OverviewPaneWindow;
  /** The pointer is over the selected window. */
  OverviewPaneMouseMove: {timeInMicroSeconds: number};
  /** The pointer is outside the selected window. */
  OverviewPaneMouseLeave: undefined;
}

/** In microseconds. */
export interface TimeBounds {
  readonly min: number;
  readonly max: number;
}

/**
 * Shows a whole recording in strips on one time axis, with the window that picks a part, a line under the mouse and
 * what the strips have to tell there. Times are milliseconds. Nothing is drawn while the pane or the page is hidden.
 */
export class TimelineOverviewPane extends eventMixin<EventTypes, typeof VBox>(VBox) {
  /**
   * One object for the grid and all strips, so new bounds or a new width hold for them together.
   */
  readonly overviewCalculator = new TimelineOverviewCalculator();
  readonly #grid: OverviewGrid;
  readonly #cursorArea: HTMLElement;
  readonly #cursor: HTMLElement;
  readonly #info: OverviewInfo;
  readonly #highlight: DimHighlight;
  readonly #updateThrottler = new Throttler(UPDATE_INTERVAL);
  /**
   * Kept in a field because removing the listener takes the same function that was added.
   */
  readonly #onThemeChange = (): void => this.scheduleUpdate();
  #strips: TimelineOverviewBase[] = [];
  #markers: ReadonlyMap<number, HTMLElement> = new Map();
  /**
   * Turned on by setBounds and off by reset, so that mouse moves without a recording do nothing.
   */
  #isCursorEnabled = false;
  /**
   * A resize that changes just the height is told from one that moves the axis by this value.
   */
  #lastWidth = 0;
  /**
   * This pair is the truth about the selection; what the grid shows is derived from it at each
   * update.
   */
  #windowStartTime = 0;
  #windowEndTime = Infinity;
  /** Set while the pane moves the window itself. */
  #isMovingWindow = false;

  constructor(prefix: string) {
    super();
    this.registerRequiredCSS(styles);
    this.element.id = `${prefix}-overview-pane`;
    this.element.classList.add('timeline-overview-pane');
    this.#grid = new OverviewGrid(prefix, this.overviewCalculator);
    this.#grid.element.classList.add('timeline-overview-strips');
    this.#grid.element.setAttribute(
      'jslog',
      `${VisualLogging.timeline(`${prefix}-overview`).track({click: true, drag: true, hover: true})}`,
    );
    this.element.append(this.#grid.element);
    this.#cursorArea = this.#grid.element.createChild('div', 'overview-grid-cursor-area');
    this.#cursor = this.#grid.element.createChild('div', 'overview-grid-cursor-position');
    this.#followMouseOver(this.#cursorArea);
    // The cursor has to exist by now, as the info is built on it.
    this.#info = new OverviewInfo(this.#cursor);
    this.#highlight = new DimHighlight(this.element);

    // Stays off until setBounds has given the recording a length.
    this.#grid.setResizeEnabled(false);
    this.#grid.addEventListener('WindowChangedWithPosition', ({data}) => this.#onWindowChanged(data));
    this.#grid.addEventListener('BreadcrumbAdded', () =>
      this.dispatchEventToListeners('OverviewPaneBreadcrumbAdded', this.#window()),
    );
    // Asks the strips in order and stops at the first that returns true, so later strips don't see
    // that click.
    this.#grid.setClickHandler(event => this.#strips.some(strip => strip.onClick(event)));
  }

  override wasShown(): void {
    ThemeSupport.instance().addEventListener('themechange', this.#onThemeChange);
    // Catches up on whatever changed while the pane was hidden, when update returned without
    // drawing.
    this.update();
  }

  override willHide(): void {
    ThemeSupport.instance().removeEventListener('themechange', this.#onThemeChange);
    this.#info.hide();
  }

  override onResize(): void {
    const width = this.element.offsetWidth;
    if (width !== this.#lastWidth) {
      this.#lastWidth = width;
      this.scheduleUpdate();
    }
  }

  /** Replaces the strips; the old ones are disposed of. */
  setOverviewControls(strips: TimelineOverviewBase[]): void {
    for (const strip of this.#strips) {
      strip.dispose();
    }
    for (const strip of strips) {
      // Set before the strip is shown, so that what a strip runs on being shown already has its
      // axis.
      strip.setCalculator(this.overviewCalculator);
      strip.show(this.#grid.element);
    }
    this.#strips = strips;
    this.update();
  }

  /** Gives the recording its length. From then on there is something to select. */
  setBounds(minimum: number, maximum: number): void {
    const calculator = this.overviewCalculator;
    // Unchanged bounds cost no redraw, so callers may pass them repeatedly.
    if (minimum === calculator.minimumBoundary() && maximum === calculator.maximumBoundary()) {
      return;
    }
    calculator.setBounds(minimum, maximum);
    this.#grid.setResizeEnabled(true);
    this.#isCursorEnabled = true;
    this.scheduleUpdate(minimum, maximum);
  }

  setNavStartTimes(navigationStarts: readonly NavigationEvent[]): void {
    this.overviewCalculator.setNavStartTimes(navigationStarts);
  }

  /** At most ten times a second, and with the frames that the page shows. */
  scheduleUpdate(start?: number, end?: number): void {
    // The calculator is read when the update runs, not when it is scheduled, so later bounds or a
    // later width are what gets drawn. Whether the pane is showing is also checked only then.
    void this.#updateThrottler.schedule(() => RenderCoordinator.write(() => this.update(start, end)));
  }

  update(start?: number, end?: number): void {
    if (!this.isShowing()) {
      return;
    }
    // Must come first: computePosition and positionToTime scale by this width, and strips and
    // markers would otherwise be placed for the old one.
    this.overviewCalculator.setDisplayWidth(this.#grid.clientWidth());
    for (const strip of this.#strips) {
      strip.update(start, end);
    }
    this.#grid.updateDividers(this.overviewCalculator);
    this.#updateMarkers();
    // The window is kept as times, so its ratios have to be worked out again when the bounds have
    // changed.
    this.#updateWindow();
  }

  reset(): void {
    // Written directly, so listeners get no window event for a reset.
    this.#windowStartTime = 0;
    this.#windowEndTime = Infinity;
    // The minimum is now 0, which the window code takes as having no recording, so it shows the
    // full width.
    this.overviewCalculator.reset();
    this.#grid.reset();
    this.#grid.setResizeEnabled(false);
    this.#isCursorEnabled = false;
    this.#hideCursor();
    this.#markers = new Map();
    for (const strip of this.#strips) {
      strip.reset();
    }
    this.scheduleUpdate();
  }

  // Markers

  /** Elements on the axis, by their times; drawn at the next update. */
  setMarkers(markers: ReadonlyMap<number, HTMLElement>): void {
    this.#markers = markers;
  }

  /**
   * Thins the markers to one for each whole pixel, the first in the order of the map. With 2 ms to
   * a pixel and a minimum of 1000, times 1300 and 1300.6 give 150 and 150.3, both pixel 150, and
   * the second is left out.
   */
  #updateMarkers(): void {
    const shown = new Map<number, HTMLElement>();
    for (const [time, marker] of this.#markers) {
      const position = Math.round(this.overviewCalculator.computePosition(time));
      if (!shown.has(position)) {
        shown.set(position, marker);
        marker.style.left = `${position}px`;
      }
    }
    // The old dividers go first, or markers dropped since the last update would stay on the axis.
    this.#grid.removeEventDividers();
    this.#grid.addEventDividers(shown.values());
  }

  /** Takes the colour from everything outside the range. */
  highlightBounds(bounds: TimeBounds, withBracket: boolean): void {
    // The range comes in microseconds, while the keys of the markers and the calculator use
    // milliseconds.
    const [start, end] = [bounds.min / 1000, bounds.max / 1000];
    for (const [time, marker] of this.#markers) {
      // Both ends of the range count as inside. Markers that share a pixel and are not drawn get
      // the filter too, so they are right if a later update shows them.
      marker.style.filter = `grayscale(${time < start || time > end ? 1 : 0})`;
    }
    const calculator = this.overviewCalculator;
    this.#highlight.show(calculator.computePosition(start), calculator.computePosition(end), withBracket);
  }

  clearBoundsHighlight(): void {
    for (const marker of this.#markers.values()) {
      marker.style.filter = '';
    }
    this.#highlight.hide();
  }

  // The window

  #window(): OverviewPaneWindow {
    return {startTime: this.#windowStartTime, endTime: this.#windowEndTime};
  }

  setWindowTimes(startTime: number, endTime: number): void {
    // A listener that hands back the window it was just told ends here, which keeps two
    // synchronized views from calling each other forever.
    if (startTime === this.#windowStartTime && endTime === this.#windowEndTime) {
      return;
    }
    this.#windowStartTime = startTime;
    this.#windowEndTime = endTime;
    // The grid is moved before the event goes out, so listeners find it in its new place.
    this.#updateWindow();
    this.dispatchEventToListeners('OverviewPaneWindowChanged', this.#window());
  }

  #updateWindow(): void {
    if (!this.#strips.length) {
      return;
    }
    const minimum = this.overviewCalculator.minimumBoundary();
    const span = this.overviewCalculator.boundarySpan();
    const hasRecording = minimum > 0;
    // The ratios are shares of the span: with bounds of 2000 and 6000, a window of 3000 to 5000
    // gives 0.25 and 0.75. A start of 0 gives 0 and an infinite end gives 1, whatever the bounds
    // are; a start beyond the maximum is held at 1.
    const left = hasRecording && this.#windowStartTime ? Math.min((this.#windowStartTime - minimum) / span, 1) : 0;
    const right = hasRecording && this.#windowEndTime < Infinity ? (this.#windowEndTime - minimum) / span : 1;
    // Events that the grid sends during this call are not the user's. Without the flag they would
    // overwrite the stored times and be dispatched as a new selection.
    this.#isMovingWindow = true;
    this.#grid.setWindowRatio(left, right);
    this.#isMovingWindow = false;
  }

  #onWindowChanged({rawStartValue, rawEndValue}: WindowValues): void {
    if (this.#isMovingWindow || !this.#strips.length) {
      return;
    }
    // A window edge on a bound is stored as open, not as a number. If the recording then grows
    // from 6000 to 7000, a window that reached 6000 reaches 7000, while an end of 5900 stays where
    // it is.
    this.#windowStartTime = rawStartValue === this.overviewCalculator.minimumBoundary() ? 0 : rawStartValue;
    this.#windowEndTime = rawEndValue === this.overviewCalculator.maximumBoundary() ? Infinity : rawEndValue;
    this.dispatchEventToListeners('OverviewPaneWindowChanged', this.#window());
  }

  enableCreateBreadcrumbsButton(): void {
    this.#followMouseOver(this.#grid.enableCreateBreadcrumbsButton());
  }

  set showingScreenshots(isShowing: boolean) {
    this.#grid.showingScreenshots = isShowing;
  }

  // The cursor

  #followMouseOver(element: HTMLElement): void {
    // Listens in the capture phase, so a child that stops the event can't keep the line from
    // moving.
    element.addEventListener('mousemove', event => this.#onMouseMove(event), true);
    element.addEventListener('mouseleave', () => this.#hideCursor());
  }

  #onMouseMove(event: MouseEvent): void {
    if (!this.#isCursorEnabled) {
      return;
    }
    // Measured from the cursor area and not from the event's target, because the breadcrumbs
    // button uses this handler as well.
    const x = event.clientX - this.#cursorArea.getBoundingClientRect().left;
    this.#cursor.style.left = `${x}px`;
    this.#cursor.style.visibility = 'visible';

    const time = this.overviewCalculator.positionToTime(x);
    const {rawStartValue, rawEndValue} = this.#grid.calculateWindowValue();
    // Both edges belong to the window. With bounds of 5000 and 6000 over 500 pixels, x = 150 is
    // 5300, inside a window that starts at 5300.
    if (time >= rawStartValue && time <= rawEndValue) {
      this.dispatchEventToListeners('OverviewPaneMouseMove', {timeInMicroSeconds: time * 1000});
    } else {
      // Sent for each move outside the window, not just for the one that crosses its edge.
      this.dispatchEventToListeners('OverviewPaneMouseLeave');
    }
    // Hands over the promise without waiting, so the line doesn't lag behind strips that take time
    // to answer.
    void this.#info.setContent(this.#describe(x));
  }

  async #describe(x: number): Promise<DocumentFragment> {
    const fragment = document.createDocumentFragment();
    // The answers keep the order of the strips, however long each takes. One that fails makes the
    // whole promise fail.
    const elements = await Promise.all(this.#strips.map(strip => strip.overviewInfoPromise(x)));
    fragment.append(...elements.filter(element => element !== null));
    return fragment;
  }

  #hideCursor(): void {
    this.#cursor.style.visibility = 'hidden';
    // Goes out on a reset too, so that listeners drop the time they were last told.
    this.dispatchEventToListeners('OverviewPaneMouseLeave');
    this.#info.hide();
  }
}
