/*
 * Shows a row with buttons in place of children that have yet to be fetched. A click passes a
 * range of positions to the callback and changes nothing here; the owner then calls
 * setStartPosition or setEndPosition, which refresh the labels. The buttons are made once and move
 * into the first new cell whenever the cells are created again.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {Button} from '#ui/components/buttons/Button.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {ViewportDataGridNode} from './ViewportDataGridNode.ts';

const UIStrings = {
  showDBefore: 'Show {PH1} before',
  showDAfter: 'Show {PH1} after',
  showAllD: 'Show all {PH1}',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/data_grid/ShowMoreDataGridNode', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Fetches the rows between two positions, then sets the range that remains. */
export type ShowMoreCallback = (from: number, to: number) => void;

/** A placeholder row for children that are not loaded: from the start position up to, but not including, the end. */
export class ShowMoreDataGridNode extends ViewportDataGridNode {
  readonly callback: ShowMoreCallback;
  startPosition: number;
  endPosition: number;
  readonly chunkSize: number;
  readonly showNext: Button;
  readonly showAll: Button;
  readonly showLast: Button;
  #hasCellWithButtons = false;

  constructor(callback: ShowMoreCallback, startPosition: number, endPosition: number, chunkSize: number) {
    super({summaryRow: true}, false);
    this.selectable = false;
    this.callback = callback;
    this.startPosition = startPosition;
    this.endPosition = endPosition;
    this.chunkSize = chunkSize;
    // The range is read at the click, so the button stays right after a position has changed. From
    // 10 to 260 in chunks of 100 it asks for 10 to 110, and showLast for 160 to 260.
    this.showNext = createTextButton(i18nString(UIStrings.showDBefore, {PH1: chunkSize}), () =>
      this.callback(this.startPosition, this.startPosition + this.chunkSize),
    );
    this.showAll = createTextButton('', () => this.callback(this.startPosition, this.endPosition));
    this.showLast = createTextButton(i18nString(UIStrings.showDAfter, {PH1: chunkSize}), () =>
      this.callback(this.endPosition - this.chunkSize, this.endPosition),
    );
    this.updateLabels();
  }

  /**
   * With no more than one chunk left, the other two buttons would ask for the same range or reach
   * beyond it, so showAll stands alone.
   */
  updateLabels(): void {
    const size = this.endPosition - this.startPosition;
    this.showNext.classList.toggle('hidden', size <= this.chunkSize);
    this.showLast.classList.toggle('hidden', size <= this.chunkSize);
    this.showAll.textContent = i18nString(UIStrings.showAllD, {PH1: size});
  }

  setStartPosition(position: number): void {
    this.startPosition = position;
    this.updateLabels();
  }

  setEndPosition(position: number): void {
    this.endPosition = position;
    this.updateLabels();
  }

  override createCells(element: Element): void {
    // A new set of cells needs the buttons again; without the reset its first cell would stay
    // empty.
    this.#hasCellWithButtons = false;
    super.createCells(element);
  }

  override createCell(columnId: string): HTMLElement {
    const cell = this.createTD(columnId);
    cell.classList.add('show-more');
    if (!this.#hasCellWithButtons) {
      this.#hasCellWithButtons = true;
      if (this.depth) {
        cell.style.paddingLeft = `${this.leftPadding}px`;
      }
      cell.append(this.showNext, this.showAll, this.showLast);
    }
    return cell;
  }

  /**
   * Has to equal the height at which the row is drawn, which the browser test compares.
   */
  override nodeSelfHeight(): number {
    return 40;
  }

  dispose(): void {}
}
