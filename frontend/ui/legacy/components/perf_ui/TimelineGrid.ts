/*
 * Chooses round times for a time axis and shows them as dividers with labels. calculateGridOffsets
 * is the common source: the two canvas methods draw the result they are handed, while
 * updateDividers computes it and fits existing elements to it. The canvas methods are static and
 * keep nothing between calls; an instance holds the elements, including a separate layer for event
 * dividers that updateDividers leaves alone.
 */
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {DEFAULT_FONT_SIZE, getFontFamilyForCanvas} from './Font.ts';
import styles from './timelineGrid.css?inline';

/**
 * In pixels, the least distance between two dividers.
 */
const MIN_DISTANCE = 64;
const LABEL_PADDING = 4;

/** A time axis: where a time stands, and how it is written. */
export interface Calculator {
  /** In pixels. */
  computePosition(time: number): number;
  formatValue(value: number, precision?: number): string;
  minimumBoundary(): number;
  maximumBoundary(): number;
  /** The time from which dividers are counted. */
  zeroTime(): number;
  boundarySpan(): number;
}

export interface GridOffset {
  /** In whole pixels. */
  position: number;
  time: number;
}

export interface GridOffsets {
  offsets: GridOffset[];
  /** The decimals that tell the labels apart. */
  precision: number;
}

/** Round times at even distances over a time axis, as elements or on a canvas. */
export class TimelineGrid {
  readonly element = document.createElement('div');
  readonly #dividers = this.element.createChild('div', 'resources-dividers');
  readonly #header = this.element.createChild('div', 'timeline-grid-header');
  readonly #eventDividers = this.#header.createChild('div', 'resources-event-dividers');
  readonly #labelBar = this.#header.createChild('div', 'resources-dividers-label-bar');

  constructor() {
    ThemeSupport.instance().appendStyle(this.element, styles);
  }

  /** At least 64 and less than 160 pixels apart, a bit beyond the right edge too; none while the axis has no length. */
  static calculateGridOffsets(calculator: Calculator, freeZoneAtLeft = 0): GridOffsets {
    // Serves as the width of the axis, which presumes that the calculator puts the minimum at 0.
    const width = calculator.computePosition(calculator.maximumBoundary());
    const span = calculator.boundarySpan();
    const pixelsPerUnit = width / span;
    // The smallest power of ten that is at least 64 pixels wide. For 1000 over 3000 pixels, 64
    // pixels are 21.3, so the step is 100 and 300 pixels wide.
    let step = 10 ** Math.ceil(Math.log10((span * MIN_DISTANCE) / width));
    // A power of ten can be almost 640 pixels wide. From 320 on a fifth of it still has 64, and
    // what is then 128 or more can be halved, so 100 becomes 20 or 50.
    if (step * pixelsPerUnit >= 5 * MIN_DISTANCE) {
      step /= 5;
    }
    if (step * pixelsPerUnit >= 2 * MIN_DISTANCE) {
      step /= 2;
    }
    // Written as a negated condition so that NaN, for which comparisons are false, is caught as
    // well as 0 and Infinity.
    if (!(step > 0 && Number.isFinite(step))) {
      return {offsets: [], precision: 0};
    }

    const zero = calculator.zeroTime();
    // The first multiple of the step, counted from zero time, that isn't before the minimum: with
    // a step of 100, 1234 leads to 1300.
    const first = Math.ceil((calculator.minimumBoundary() - zero) / step) * step + zero;
    // For 1000 over 640 pixels this is 1100, so eleven dividers from 0 to 1000 result; the limit
    // itself is left out.
    const last = calculator.maximumBoundary() + MIN_DISTANCE / pixelsPerUnit;
    const count = Math.ceil((last - first) / step);
    const offsets: GridOffset[] = [];
    for (let i = 0; i < count; ++i) {
      // Whole hundreds of steps gather no rounding errors.
      const time = first + (100 * step * i) / 100;
      const position = calculator.computePosition(time);
      // Compares the exact position, before it is rounded down.
      if (position >= freeZoneAtLeft) {
        offsets.push({position: Math.floor(position), time});
      }
    }
    // A step of 50 needs no decimals, 0.05 needs two. The factor covers a power of ten that came
    // out slightly too small, which would otherwise get one decimal too many.
    return {offsets, precision: Math.max(0, -Math.floor(Math.log10(step * 1.01)))};
  }

  /** Lines over the whole height of the canvas, which draws in device pixels. */
  static drawCanvasGrid(context: CanvasRenderingContext2D, {offsets}: GridOffsets): void {
    const ratio = window.devicePixelRatio;
    const height = Math.floor(context.canvas.height / ratio);
    // The caller gets the context back with its old transform and styles.
    context.save();
    context.scale(ratio, ratio);
    // A line one pixel wide around a whole coordinate would spread over two pixel columns; half a
    // pixel further it fills one.
    context.translate(0.5, 0.5);
    context.lineWidth = 1;
    context.strokeStyle = ThemeSupport.instance().getComputedValue('--app-color-strokestyle', document.body);
    context.beginPath();
    for (const {position} of offsets) {
      context.moveTo(position, 0);
      context.lineTo(position, height);
    }
    context.stroke();
    context.restore();
  }

  /** A strip with the times at the top of the canvas, without those that would be cut or reach into the free zone. */
  static drawCanvasHeaders(
    context: CanvasRenderingContext2D,
    {offsets}: GridOffsets,
    formatter: (time: number) => string,
    paddingTop: number,
    headerHeight: number,
    freeZoneAtLeft = 0,
  ): void {
    const ratio = window.devicePixelRatio;
    // Back in CSS pixels, the unit of the offsets once the context is scaled.
    const width = Math.ceil(context.canvas.width / ratio);
    const theme = ThemeSupport.instance();
    context.save();
    context.scale(ratio, ratio);
    context.fillStyle = theme.getComputedValue('--color-background-opacity-50');
    context.fillRect(0, 0, width, headerHeight);
    context.fillStyle = theme.getComputedValue('--sys-color-on-surface');
    context.textBaseline = 'hanging';
    // Must be set before the labels are measured below.
    context.font = `${DEFAULT_FONT_SIZE} ${getFontFamilyForCanvas()}`;
    for (const {position, time} of offsets) {
      const text = formatter(time);
      // The text ends 4 pixels before its divider: a label 30 wide for a divider at 64 starts at
      // 30.
      const x = position - context.measureText(text).width - LABEL_PADDING;
      if (position <= width && x >= freeZoneAtLeft) {
        context.fillText(text, x, paddingTop);
      }
    }
    context.restore();
  }

  get dividersElement(): HTMLElement {
    return this.#dividers;
  }

  get dividersLabelBarElement(): HTMLElement {
    return this.#labelBar;
  }

  /**
   * Needs the element to be laid out, as its width is the base of the percentages. Lines and
   * labels are matched to the offsets by index, so repeated updates reuse them.
   */
  updateDividers(calculator: Calculator, freeZoneAtLeft = 0): true {
    const {offsets, precision} = TimelineGrid.calculateGridOffsets(calculator, freeZoneAtLeft);
    // Read once, before styles are written, so that the loop doesn't force a layout for each
    // divider.
    const width = this.#dividers.clientWidth;
    offsets.forEach(({position, time}, index) => {
      const line = this.#dividers.children[index] ?? this.#dividers.createChild('div', 'resources-divider');
      let slot = this.#labelBar.children[index];
      if (!slot) {
        slot = this.#labelBar.createChild('div', 'resources-divider');
        slot.createChild('div', 'resources-divider-label');
      }
      slot.firstElementChild!.textContent = calculator.formatValue(time, precision);
      // A percentage keeps a divider at its share of the width if the element is resized before
      // the next update: 320 of 640 stays at 50%.
      const left = `${(100 * position) / width}%`;
      (line as HTMLElement).style.left = left;
      (slot as HTMLElement).style.left = left;
      slot.classList.toggle('is-cut', position > width);
    });
    // Removes what a longer earlier grid has left at the end; with no offsets, both lists become
    // empty.
    for (const list of [this.#dividers, this.#labelBar]) {
      while (list.children.length > offsets.length) {
        list.lastElementChild!.remove();
      }
    }
    return true;
  }

  addEventDivider(divider: Element): void {
    this.#eventDividers.append(divider);
  }

  /** One layout for all of them. */
  addEventDividers(dividers: Iterable<Element>): void {
    this.#eventDividers.append(...dividers);
  }

  removeEventDividers(): void {
    this.#eventDividers.removeChildren();
  }

  hideEventDividers(): void {
    // Leaves the dividers in place, so showing them again needs no new ones.
    this.#eventDividers.classList.add('hidden');
  }

  showEventDividers(): void {
    this.#eventDividers.classList.remove('hidden');
  }

  setScrollTop(scrollTop: number): void {
    // Moves both bars down by the distance scrolled, so that they stay at the top of the visible
    // part.
    this.#labelBar.style.top = `${scrollTop}px`;
    this.#eventDividers.style.top = `${scrollTop}px`;
  }
}
