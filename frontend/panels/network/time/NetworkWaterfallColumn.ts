/*
 * Paints the waterfall on one canvas and finds the row and bar under the pointer by the same
 * geometry. `update` stores what it is given, takes the bounds of the axis from the calculator,
 * empties the collected shapes and draws. While rows are visited, their backgrounds are painted at
 * once, but bars are gathered into one path for each style and labels into a list; these follow in
 * a fixed order, so that neighbouring rows cannot cover them. The row height must be set before
 * anything is drawn.
 */
import type {Setting} from '#core/common/settings/Settings.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {AnchorBox} from '#core/dom_extension/AnchorBox.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {calculateRequestTimeRanges, type RequestTimeRangeNames} from '#core/sdk/network/requestTimeRanges.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {setCanvasSize} from '#ui/legacy/components/perf_ui/canvasSize.ts';
import {getFontFamilyForCanvas} from '#ui/legacy/components/perf_ui/Font.ts';
import {TimelineGrid} from '#ui/legacy/components/perf_ui/TimelineGrid.ts';
import {measureTextWidth} from '#ui/legacy/dom/TextMeasuring.ts';
import {PopoverHelper, type PopoverRequest} from '#ui/legacy/overlays/PopoverHelper.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import type {NetworkNode} from '../log/NetworkDataGridNode.ts';
import type {NetworkTimeCalculator} from './NetworkTimeCalculator.ts';
import styles from './networkWaterfallColumn.css?inline';
import timingTableStyles from './requestTimingTable.css?inline';
import {createTimingTable} from './requestTimingTable.ts';
import {buildWaterfallStyles, LABEL_COLOR, type LayerStyle} from './waterfallStyles.ts';

// In pixels.
const LEFT_PADDING = 5;
const FONT_SIZE = 10;
const BAR_HEIGHT = 13;
/** The height of phases in which the request itself transfers nothing. */
const SMALL_BAR_HEIGHT = 7;
/**
 * An instant download, whose middle and end fall on the same pixel, still shows.
 */
const MIN_DOWNLOAD_WIDTH = 2;
/**
 * The length of the line between a bar and a label beside it.
 */
const LABEL_GAP = 10;
const MIN_POPOVER_WIDTH = 50;
/** The room for the header's own title. */
const TITLE_WIDTH = 75;
const SORT_ICON_WIDTH = 18;

const POPOVER_DELAY = 300;

const SMALL_PHASES: ReadonlySet<RequestTimeRangeNames> = new Set([
  'connecting',
  'ssl',
  'dns',
  'proxy',
  'blocking',
  'push',
  'queueing',
]);

/** Times in seconds, by the colour value of their lines. */
export type EventDividers = ReadonlyMap<string, readonly number[]>;

/**
 * A label that waits until the bars are painted. `y` is the baseline of the text.
 */
interface TextLayer {
  readonly x: number;
  readonly y: number;
  readonly text: string;
}

/**
 * The waterfall: one bar for each row of the grid, on a time axis. Bars show the phases of the request, or its type if
 * the setting asks for that or if all bars start at zero.
 */
export class NetworkWaterfallColumn extends VBox {
  readonly #canvas: HTMLCanvasElement;
  readonly #popoverHelper: PopoverHelper;
  readonly #colorsByType: Setting<boolean>;
  /**
   * Kept in a field because `removeEventListener` needs the same function that was added.
   */
  readonly #onThemeChange = (): void => this.scheduleDraw();

  #calculator: NetworkTimeCalculator;
  #nodes: readonly NetworkNode[] = [];
  /**
   * Set by mouse moves and read when a popover is asked for.
   */
  #hoveredNode: NetworkNode | null = null;
  #eventDividers: EventDividers = new Map();
  #scrollTop = 0;
  #headerHeight = 0;
  #rightPadding = 0;
  /**
   * The height as given. Rounding depends on the pixel ratio of the device, so `onResize` rounds
   * this one anew.
   */
  #rawRowHeight = 0;
  /** In whole device pixels, like the grid's rows. */
  #rowHeight = 0;
  #width = 0;
  #height = 0;
  /**
   * The bounds as of the last update. `#timeToPosition` uses them, so its places agree with the
   * drawing even if the axis has grown since.
   */
  #startTime = 0;
  #endTime = 0;

  /**
   * Must match the argument in the next line, since `update` rebuilds the styles only when the
   * theme differs from this.
   */
  #isDark = false;
  #styles = buildWaterfallStyles(false);
  /** The shapes to draw in each style. */
  readonly #layers = new Map<LayerStyle, Path2D>();
  /**
   * Filled while rows are visited and painted after all bars.
   */
  #texts: TextLayer[] = [];

  constructor(calculator: NetworkTimeCalculator) {
    super();
    this.registerRequiredCSS(styles);
    this.#calculator = calculator;
    this.#colorsByType = Settings.instance().moduleSetting('network-color-code-resource-types');
    this.#canvas = this.contentElement.createChild('canvas', 'network-waterfall-canvas') as HTMLCanvasElement;
    // Lets scripts focus the canvas while the Tab key skips it.
    this.#canvas.tabIndex = -1;
    this.setDefaultFocusedElement(this.#canvas);

    this.#popoverHelper = new PopoverHelper(this.element, event => this.#getPopoverRequest(event), 'network.timing');
    this.#popoverHelper.setTimeout(POPOVER_DELAY, POPOVER_DELAY);
    // Captured, so the hovered node is up to date before bubbling listeners run;
    // `#getPopoverRequest` relies on it.
    this.element.addEventListener('mousemove', event => this.#onMouseMove(event), true);
    // `mouseleave` does not bubble, but a capturing listener also hears it from elements inside.
    this.element.addEventListener('mouseleave', () => this.#setHoveredNode(null, false), true);
    this.element.addEventListener('click', event => this.#onClick(event));
  }

  override wasShown(): void {
    ThemeSupport.instance().addEventListener('themechange', this.#onThemeChange);
    // Measured here because `update` without nodes does not measure.
    this.#updateSize();
    this.update();
  }

  override willHide(): void {
    ThemeSupport.instance().removeEventListener('themechange', this.#onThemeChange);
    this.#popoverHelper.hidePopover();
  }

  override onResize(): void {
    // The pixel ratio may have changed with the size, for instance by zooming.
    this.setRowHeight(this.#rawRowHeight);
    this.#updateSize();
    this.scheduleDraw();
  }

  setRowHeight(height: number): void {
    this.#rawRowHeight = height;
    // At a ratio of 1.25, a height of 21 is 26.25 device pixels; rounded to 26, it becomes 20.8.
    this.#rowHeight = Math.round(height * window.devicePixelRatio) / window.devicePixelRatio;
  }

  setHeaderHeight(height: number): void {
    this.#headerHeight = height;
  }

  /** Leaves room for a scroll bar. */
  setRightPadding(padding: number): void {
    this.#rightPadding = padding;
    this.#updateSize();
  }

  /** Takes effect at the next update. */
  setCalculator(calculator: NetworkTimeCalculator): void {
    this.#calculator = calculator;
    // The width was so far told only to the previous calculator.
    calculator.setDisplayWidth(this.#width);
  }

  #updateSize(): void {
    const {offsetWidth, offsetHeight} = this.contentElement;
    // Padding wider than the column must not make the width negative.
    this.#width = Math.max(0, offsetWidth - this.#rightPadding);
    this.#height = offsetHeight;
    this.#calculator.setDisplayWidth(this.#width);
  }

  /** Schedules one drawing for the next frame. */
  scheduleDraw(): void {
    if (this.isShowing()) {
      void RenderCoordinator.write('NetworkWaterfallColumn.render', () => this.update());
    }
  }

  /** Applies the arguments and draws at once. A hidden column is drawn when it is shown. */
  update(scrollTop?: number, eventDividers?: EventDividers, nodes?: readonly NetworkNode[]): void {
    // The popover is anchored to a place that a row leaves when scrolled. Arguments left out keep
    // their former values.
    if (scrollTop !== undefined && scrollTop !== this.#scrollTop) {
      this.#popoverHelper.hidePopover();
      this.#scrollTop = scrollTop;
    }
    this.#eventDividers = eventDividers ?? this.#eventDividers;
    this.#nodes = nodes ?? this.#nodes;
    // Everything is stored by now, so `wasShown` can draw the latest state later.
    if (!this.isShowing()) {
      return;
    }
    // Reading the size can force a layout, so mere scrolling goes without it.
    if (nodes) {
      this.#updateSize();
    }
    this.#startTime = this.#calculator.minimumBoundary();
    this.#endTime = this.#calculator.maximumBoundary();
    setCanvasSize(this.#canvas, this.#width, this.#height);
    const isDark = ThemeSupport.instance().themeName() === 'dark';
    if (isDark !== this.#isDark) {
      this.#isDark = isDark;
      this.#styles = buildWaterfallStyles(isDark);
    }
    // Paths cannot be emptied, so new ones are made for each drawing; old ones would paint the
    // former bars again.
    this.#layers.clear();
    this.#texts = [];
    this.#draw();
  }

  // Places

  #indexFromY(y: number): number {
    // The inverse of the row places in `#draw`. With rows of 21, a header of 27 and a scroll
    // position of 21, y = 32 gives 26 / 21, so row 1. The result may lie outside of the list.
    return Math.floor((this.#scrollTop + y - this.#headerHeight) / this.#rowHeight);
  }

  /** The point is relative to the column. */
  getNodeFromPoint(_x: number, y: number): NetworkNode | null {
    // Rows scrolled under the header must not react, so its whole height counts as no row.
    return y <= this.#headerHeight ? null : (this.#nodes[this.#indexFromY(y)] ?? null);
  }

  /**
   * On a width of 505 with an axis from 0 to 10 s, a second takes 50 pixels and 2 s are at 105.
   * Times outside of the axis give places outside of the column.
   */
  #timeToPosition(time: number): number {
    const scale = (this.#width - LEFT_PADDING) / (this.#endTime - this.#startTime);
    return Math.floor(LEFT_PADDING + (time - this.#startTime) * scale);
  }

  /** Running phases extend to the right edge. */
  #endToPosition(time: number): number {
    return this.#timeToPosition(time === Number.MAX_VALUE ? this.#endTime : time);
  }

  /**
   * The places of a bar with two parts. An offset of 0.5 puts its edges on pixel centres, where
   * thin lines are sharp; the popover needs none. On a width of 505, 40 percent is at 5 + 200,
   * plus the offset.
   */
  #simplifiedBarRange(request: NetworkRequest, offset: number): {start: number; middle: number; end: number} {
    const {start, middle, end} = this.#calculator.computeBarGraphPercentages(request);
    const place = (percentage: number): number =>
      LEFT_PADDING + Math.floor((percentage / 100) * (this.#width - LEFT_PADDING)) + offset;
    // A request that failed without a response was waiting until its end.
    const isUnanswered = request.responseReceivedTime === -1 && request.endTime !== -1;
    return {start: place(start), middle: place(isUnanswered ? end : middle), end: place(end)};
  }

  /**
   * Phases are placed by clock time, which an axis of durations cannot show.
   */
  #showsTimingBars(): boolean {
    return !this.#colorsByType.get() && !this.#calculator.startAtZero;
  }

  // The pointer

  #yOf(event: MouseEvent): number {
    return event.clientY - this.element.getBoundingClientRect().top;
  }

  #onMouseMove(event: MouseEvent): void {
    this.#setHoveredNode(this.getNodeFromPoint(0, this.#yOf(event)), event.shiftKey);
  }

  #setHoveredNode(node: NetworkNode | null, showInitiatorChain: boolean): void {
    // Only a change of row releases the old node, but the new one is told at each move, so that
    // pressing Shift within a row takes effect.
    if (this.#hoveredNode !== node) {
      this.#hoveredNode?.setHovered(false, false);
    }
    this.#hoveredNode = node;
    node?.setHovered(true, showInitiatorChain);
  }

  #onClick(event: MouseEvent): void {
    const node = this.getNodeFromPoint(0, this.#yOf(event));
    // A click beside the rows is left to other listeners.
    if (node?.dataGrid) {
      node.select();
      node.dataGrid.element.focus();
      event.consume(true);
    }
  }

  /**
   * Returns a popover if the pointer is on the bar of the hovered row, not just anywhere in that
   * row. Keyboard events have no point to compare.
   */
  #getPopoverRequest(event: MouseEvent | KeyboardEvent): PopoverRequest | null {
    const request = this.#hoveredNode?.request();
    if (event instanceof KeyboardEvent || !request) {
      return null;
    }
    let start: number;
    let end: number;
    // The same choice as in `#draw`, so that the box fits the bar that is seen. The first range
    // spans the whole request.
    if (this.#showsTimingBars()) {
      const [total] = calculateRequestTimeRanges(request, 0);
      [start, end] = [this.#timeToPosition(total.start), this.#endToPosition(total.end)];
    } else {
      ({start, end} = this.#simplifiedBarRange(request, 0));
    }
    // A bar of 10 pixels lacks 40 and gets 20 more on each side, so that it can be hit.
    const missing = MIN_POPOVER_WIDTH - (end - start);
    if (missing > 0) {
      start -= missing / 2;
      end += missing / 2;
    }

    const row = this.#indexFromY(this.#yOf(event));
    // The row's top in the column, plus half of what the bar leaves free: 4 pixels in a row of 21.
    const top = this.#headerHeight + this.#rowHeight * row - this.#scrollTop + (this.#rowHeight - BAR_HEIGHT) / 2;
    // The popover is placed in the window, so the column's own position is added.
    const column = this.element.boxInWindow();
    const box = new AnchorBox(column.x + start, column.y + top, end - start, BAR_HEIGHT);
    if (!box.contains(event.clientX, event.clientY)) {
      return null;
    }
    return {
      box,
      show: async popover => {
        popover.registerRequiredCSS(timingTableStyles);
        popover.contentElement.append(createTimingTable(request, this.#calculator));
        return true;
      },
    };
  }

  // Drawing

  #draw(): void {
    const context = this.#canvas.getContext('2d');
    // A row height of 0 would also be a divisor below.
    if (!context || !this.#width || !this.#rowHeight) {
      return;
    }
    const theme = ThemeSupport.instance();
    // A canvas does not resolve custom properties, so their names are looked up; other colours
    // pass unchanged.
    const resolve = (color: string): string => (color.startsWith('--') ? theme.getComputedValue(color) : color);
    const ratio = window.devicePixelRatio;
    const showsTimingBars = this.#showsTimingBars();

    context.save();
    context.scale(ratio, ratio);
    // From here on, y = 0 is the lower edge of the header. The clip keeps a row that is partly
    // scrolled away from being painted into it.
    context.translate(0, this.#headerHeight);
    context.beginPath();
    context.rect(0, 0, this.#width, this.#height);
    context.clip();
    context.font = `${FONT_SIZE}px ${getFontFamilyForCanvas()}`;

    const firstRow = Math.floor(this.#scrollTop / this.#rowHeight);
    // One more row than fits, since a cut first row makes room for another at the bottom. A height
    // of 200 with rows of 21 gives 10 + 1.
    const lastRow = Math.min(this.#nodes.length, firstRow + Math.ceil(this.#height / this.#rowHeight) + 1);
    for (let row = firstRow; row < lastRow; ++row) {
      const node = this.#nodes[row];
      const y = this.#rowHeight * row - this.#scrollTop;
      context.fillStyle = resolve(node.backgroundColor());
      context.fillRect(0, y, this.#width, this.#rowHeight);
      // A closed group shows the bars of all its requests.
      const isClosedGroup = node.hasChildren() && !node.expanded;
      // The group's own node comes last; all of them share the group's `y`.
      for (const drawn of isClosedGroup ? [...(node.flatChildren() as NetworkNode[]), node] : [node]) {
        const request = drawn.request();
        if (request && showsTimingBars) {
          this.#addTimingBars(request, y);
        } else if (request) {
          this.#addSimplifiedBars(context, drawn, request, y);
        }
      }
    }

    // This order decides what lies on top where bars overlap. The border goes first, so the fill
    // then covers its inner half.
    for (const style of this.#styles.order) {
      const path = this.#layers.get(style);
      const {fill, lineWidth, border} = style;
      if (path && lineWidth && border) {
        context.lineWidth = lineWidth;
        context.strokeStyle = resolve(border);
        context.stroke(path);
      }
      if (path && fill) {
        context.fillStyle = resolve(fill);
        context.fill(path);
      }
    }
    context.fillStyle = resolve(LABEL_COLOR);
    for (const {text, x, y} of this.#texts) {
      context.fillText(text, x, y);
    }
    // Still inside the clip, so the lines stop at the header.
    this.#drawEventDividers(context);
    context.restore();
    // Comes after `restore`, so the grid gets the context without the scale, shift and clip used
    // for the rows.
    this.#drawGrid(context, ratio);
  }

  #drawEventDividers(context: CanvasRenderingContext2D): void {
    context.lineWidth = 1;
    for (const [color, times] of this.#eventDividers) {
      context.strokeStyle = color;
      context.beginPath();
      for (const time of times) {
        const x = this.#timeToPosition(time);
        context.moveTo(x, 0);
        context.lineTo(x, this.#height);
      }
      context.stroke();
    }
  }

  /** Draws the grid lines. Their labels are in the header, which has its own background. */
  #drawGrid(context: CanvasRenderingContext2D, ratio: number): void {
    const {offsets, precision} = TimelineGrid.calculateGridOffsets(this.#calculator);
    const end = this.#width - SORT_ICON_WIDTH;
    TimelineGrid.drawCanvasGrid(context, {offsets, precision});
    TimelineGrid.drawCanvasHeaders(
      context,
      {offsets: offsets.filter(({position}) => position <= end), precision},
      time => this.#calculator.formatValue(time, precision),
      Math.floor((this.#headerHeight - FONT_SIZE) / 2),
      0,
      TITLE_WIDTH,
    );
    context.save();
    context.scale(ratio, ratio);
    // Wipes both ends of the header, where lines and labels may have been drawn, to leave the
    // title and the icon free.
    context.clearRect(0, 0, TITLE_WIDTH, this.#headerHeight);
    context.clearRect(end, 0, SORT_ICON_WIDTH, this.#headerHeight);
    context.restore();
  }

  /**
   * Shapes of one style share a path, so a style costs one stroke and one fill however many rows
   * there are.
   */
  #pathFor(style: LayerStyle): Path2D {
    let path = this.#layers.get(style);
    if (!path) {
      path = new Path2D();
      this.#layers.set(style, path);
    }
    return path;
  }

  #addTimingBars(request: NetworkRequest, y: number): void {
    // Each phase moves the next ones by a pixel, so that even the shortest remain visible.
    let shift = 0;
    for (const {name, start, end} of calculateRequestTimeRanges(request, 0)) {
      const style = this.#styles.phases.get(name);
      // A phase without a style or a duration is left out and moves nothing.
      if (!style || start === end) {
        continue;
      }
      const lineWidth = style.lineWidth ?? 0;
      const height = SMALL_PHASES.has(name) ? SMALL_BAR_HEIGHT : BAR_HEIGHT;
      // A border is centred on its path. Moving the top by half its width and taking the full
      // width off the height keeps the whole within `height`: with a line of 1, a path of 12 fills
      // 13 pixels.
      const top = y + Math.floor(this.#rowHeight / 2 - height / 2) + lineWidth / 2;
      const left = this.#timeToPosition(start);
      const width = this.#endToPosition(end) - left;
      // A running phase that begins beyond the end of the axis would get a negative width.
      if (width >= 0) {
        this.#pathFor(style).rect(left + shift, top, width, height - lineWidth);
      }
      ++shift;
    }
  }

  #addSimplifiedBars(context: CanvasRenderingContext2D, node: NetworkNode, request: NetworkRequest, y: number): void {
    const type = request.resourceType();
    const {start, middle, end} = this.#simplifiedBarRange(request, 0.5);
    // In a row of 21 this is 4.5 below the row's top, on a pixel centre like the horizontal
    // places.
    const top = y + Math.floor(this.#rowHeight / 2 - BAR_HEIGHT / 2 + 1) - 0.5;
    const downloadWidth = Math.max(MIN_DOWNLOAD_WIDTH, end - middle);
    // Both maps need an entry for the request's type, as the lookups are asserted.
    this.#pathFor(this.#styles.waiting.get(type)!).rect(start, top, middle - start, BAR_HEIGHT - 1);
    this.#pathFor(this.#styles.downloading.get(type)!).rect(middle, top, downloadWidth, BAR_HEIGHT - 1);

    // Labels appear in the hovered row only; the whisker below then stops short of the one on the
    // left.
    const reserved = node.hovered() ? this.#addLabels(context, request, top, start, middle, downloadWidth) : 0;
    if (!this.#calculator.startAtZero) {
      const [total] = calculateRequestTimeRanges(request, 0);
      const issued = this.#timeToPosition(total.start);
      // The whisker runs from the start of the request to its bar, with a small upright stroke at
      // the beginning. It is dropped if the label takes up that stretch.
      if (start - reserved > issued) {
        const whisker = this.#pathFor(this.#styles.whisker);
        whisker.moveTo(issued, top + 6);
        whisker.lineTo(start - reserved, top + 6);
        whisker.moveTo(issued + 0.5, top + 3.25);
        whisker.lineTo(issued + 0.5, top + 8.75);
      }
    }
  }

  /**
   * Draws latency and download time into the bar or, if there is no room, beside it. Returns the room needed before the
   * bar.
   */
  #addLabels(
    context: CanvasRenderingContext2D,
    request: NetworkRequest,
    top: number,
    start: number,
    middle: number,
    downloadWidth: number,
  ): number {
    const {left, right} = this.#calculator.computeBarGraphLabels(request);
    const leftWidth = measureTextWidth(context, left);
    const rightWidth = measureTextWidth(context, right);
    const y = top + FONT_SIZE;
    // Draws a dot at the bar and a line to the label. `arc` leaves the pen on the circle, so the
    // second `moveTo` brings it back to the centre.
    const connect = (from: number, to: number): void => {
      const path = this.#pathFor(this.#styles.label);
      path.moveTo(from, top + 6);
      path.arc(from, top + 6, 2, 0, 2 * Math.PI);
      path.moveTo(from, top + 6);
      path.lineTo(to, top + 6);
    };

    // With 100 pixels of waiting and a text of 40, the label starts 30 pixels into the bar. Beside
    // the bar it needs 10 + 40 + 5 pixels on the left, or it is left out.
    const fitsInside = leftWidth < middle - start;
    if (fitsInside) {
      this.#texts.push({text: left, x: start + (middle - start - leftWidth) / 2, y});
    } else if (LABEL_GAP + leftWidth + LEFT_PADDING < start) {
      this.#texts.push({text: left, x: start - leftWidth - LABEL_GAP - 1, y});
      connect(start, start - LABEL_GAP);
    }
    // Follows the drawn width, which has a minimum, and not the request's own end. The half pixel
    // makes up for the offset of `middle`.
    const end = middle + downloadWidth + 0.5;
    if (rightWidth < end - middle) {
      this.#texts.push({text: right, x: middle + (end - middle - rightWidth) / 2, y});
    } else if (end + LABEL_GAP + rightWidth < this.#width - LEFT_PADDING) {
      this.#texts.push({text: right, x: end + LABEL_GAP + 1, y});
      connect(end, end + LABEL_GAP);
    }
    // The text begins 11 pixels further left than its own width, so 13 leaves 2 pixels between it
    // and the whisker.
    return fitsInside ? 0 : leftWidth + 13;
  }
}
