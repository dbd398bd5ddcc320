/*
 * Computes column widths and lets the user change them by dragging. `distributeWidth` turns
 * weights into pixels and `toPercentages` turns lengths into percentages, both without touching
 * the page. `ColumnResizers` keeps a handle at each inner column boundary. A drag moves width
 * between two columns of the grid, converts it back into weights, and has the grid apply the
 * widths. The weights are saved when the drag ends.
 */
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import type {DataGridImpl} from './DataGrid.ts';

/** The minimum distance between a resized boundary and the outer edges of its two columns. */
export const ColumnResizePadding = 34;
export const CenterResizerOverBorderAdjustment = 3;

/**
 * Applies to weighted columns only. Because of it, the widths can add up to more than the
 * available width.
 */
const MIN_WEIGHTED_WIDTH = 14;

interface SizedColumn {
  fixedWidth?: boolean;
  weight?: number;
}

/** Distributes the width among the columns. Fixed columns get their preferred width first. */
export function distributeWidth(
  columns: readonly SizedColumn[],
  width: number,
  preferredWidth: (index: number) => number,
): number[] {
  // Becomes negative if the fixed columns need more than there is. The weighted columns then all
  // get the minimum.
  let freeWidth = width;
  let sumOfWeights = 0;
  for (const [index, {fixedWidth, weight = 0}] of columns.entries()) {
    if (fixedWidth) {
      freeWidth -= preferredWidth(index);
    } else {
      sumOfWeights += weight;
    }
  }
  let weightSoFar = 0;
  let lastOffset = 0;
  return columns.map(({fixedWidth, weight = 0}, index) => {
    if (fixedWidth) {
      return preferredWidth(index);
    }
    weightSoFar += weight;
    // Rounding the running offset instead of each width loses no pixels: three equal weights in
    // 100 pixels end at 33, 66 and 100, which gives 33, 33 and 34.
    const offset = sumOfWeights ? Math.trunc((weightSoFar * freeWidth) / sumOfWeights) : 0;
    const columnWidth = Math.max(offset - lastOffset, MIN_WEIGHTED_WIDTH);
    // Keeps the offset before the minimum was applied, so widening a narrow column doesn't shift
    // the shares of those after it.
    lastOffset = offset;
    return columnWidth;
  });
}

/** Converts lengths into percentages within the limits. Changes and returns the list. */
export function toPercentages(widths: number[], minPercent = 0, maxPercent = 0): number[] {
  // Lowered if the minimums wouldn't fit into 100: for 30 columns, 5 becomes 3.
  const minimum = minPercent && Math.min(minPercent, Math.floor(100 / widths.length));
  // If all lengths are 0, dividing by 1 gives 0 percent instead of NaN.
  const total = widths.reduce((sum, width) => sum + width, 0) || 1;
  for (const [index, width] of widths.entries()) {
    const percent = Math.round((100 * width) / total);
    if (minimum && percent < minimum) {
      widths[index] = minimum;
    } else {
      widths[index] = maxPercent && percent > maxPercent ? maxPercent : percent;
    }
  }
  // Rounding and limits can miss 100. With a minimum of 5, the lengths 1, 1 and 98 become 5, 5 and
  // 98, so the rest is -8 and the last column shrinks to 90. Without limits the rest stays: three
  // equal columns give 33 each.
  let rest = 100 - widths.reduce((sum, width) => sum + width, 0);
  /**
   * Adds one percent to each column in turn until everything is distributed or all columns have reached their limits.
   */
  const spread = (step: number, canTake: (width: number) => boolean): void => {
    // The step must have the sign of the rest, or the rest would never reach 0.
    while (rest && widths.some(canTake)) {
      for (let index = 0; index < widths.length && rest; ++index) {
        if (canTake(widths[index])) {
          widths[index] += step;
          rest -= step;
        }
      }
    }
  };
  if (minimum && rest < 0) {
    spread(-1, width => width > minimum);
  }
  if (maxPercent && rest > 0) {
    spread(1, width => width < maxPercent);
  }
  return widths;
}

/** The handles between the columns of a grid. */
export class ColumnResizers {
  /**
   * The handle at an index belongs to the right edge of the visible column with that index.
   */
  readonly elements: HTMLElement[] = [];
  readonly #grid: DataGridImpl;
  readonly #positions = new WeakMap<HTMLElement, number>();
  /**
   * The index of the handle being dragged, or -1.
   */
  #dragged = -1;

  constructor(grid: DataGridImpl) {
    this.#grid = grid;
  }

  /** Places one at the right edge of each column except the last. */
  position(): void {
    const headers = this.#grid.visibleColumnsArray.map(({id}) => this.#grid.headerTableHeader(id));
    // All widths are read before any handle is moved, so the style changes don't force a layout
    // for each column.
    const widths = headers.slice(0, -1).map(header => header.offsetWidth);
    while (this.elements.length > widths.length) {
      // Each handle is bound to its index, so surplus ones are taken from the end.
      this.elements.pop()!.remove();
    }
    let left = 0;
    for (const [index, width] of widths.entries()) {
      left += width;
      this.elements[index] ??= this.#create(index);
      this.#moveTo(this.elements[index], left);
    }
  }

  #create(index: number): HTMLElement {
    const resizer = this.#grid.element.createChild('div', 'data-grid-resizer');
    installDragHandle(
      resizer,
      () => {
        this.#dragged = index;
        return true;
      },
      event => this.drag(event),
      () => {
        this.#dragged = -1;
        this.#grid.saveColumnWeights();
      },
      'col-resize',
    );
    return resizer;
  }

  #moveTo(resizer: HTMLElement, left: number): void {
    if (this.#positions.get(resizer) !== left) {
      this.#positions.set(resizer, left);
      resizer.style.left = `${left}px`;
    }
  }

  drag(event: MouseEvent): void {
    if (this.#dragged < 0) {
      return;
    }
    const grid = this.#grid;
    const columns = grid.visibleColumnsArray;
    let leftIndex = this.#dragged;
    let rightIndex = leftIndex + 1;
    let leftEdge = 0;
    for (let index = 0; index < leftIndex; ++index) {
      leftEdge += grid.getPreferredWidth(index);
    }
    // The left column trades width with its right neighbour by default, with the last column for
    // `last`, while for `first` the first column replaces the left one.
    if (grid.resizeMethod === 'last') {
      rightIndex = columns.length - 1;
    } else if (grid.resizeMethod === 'first') {
      // Shifts the edge so that the boundary stays under the pointer. For widths of 100, 80 and 60
      // and the second handle, the edge becomes 100 + 80 - 100 = 80, and 80 + 100 is the real
      // boundary at 180.
      leftEdge += grid.getPreferredWidth(leftIndex) - grid.getPreferredWidth(0);
      leftIndex = 0;
    }
    const rightEdge = leftEdge + grid.getPreferredWidth(leftIndex) + grid.getPreferredWidth(rightIndex);
    const minimum = leftEdge + ColumnResizePadding;
    const maximum = rightEdge - ColumnResizePadding;
    // Two columns that are together narrower than twice the padding can't be resized.
    if (minimum > maximum) {
      return;
    }
    const pointer = event.clientX - grid.element.getBoundingClientRect().left;
    const boundary = Math.min(Math.max(pointer, minimum), maximum);
    this.#moveTo(this.elements[this.#dragged], boundary - CenterResizerOverBorderAdjustment);
    grid.setPreferredWidth(leftIndex, boundary - leftEdge);
    grid.setPreferredWidth(rightIndex, rightEdge - boundary);
    const [left, right] = [columns[leftIndex], columns[rightIndex]];
    if (left.weight && right.weight) {
      // The sum of both weights is kept, so other columns keep their share. Weights 1 and 3 over
      // 200 pixels with the boundary at 80 become 1.6 and 2.4.
      const share = (left.weight + right.weight) / (rightEdge - leftEdge);
      left.weight = (boundary - leftEdge) * share;
      right.weight = (rightEdge - boundary) * share;
    }
    this.position();
    grid.updateWidths();
    event.preventDefault();
  }
}
