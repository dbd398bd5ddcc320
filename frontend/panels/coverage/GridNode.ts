/*
 * Draws one row of coverage figures and turns coverage type flags into localized text. Each cell
 * reads coverageInfo when it is built, so a change in those figures shows only once the row is
 * refreshed. refreshIfNeeded() does that when the figures differ from the ones drawn last, and
 * setHighlight() does it for a new pattern. createCell() gets both the content and the accessible
 * name of a cell from #fillCell(), which keeps the two in step.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import {createSplitURL} from '#ui/legacy/components/utils/splitURL.ts';
import {CoverageKind, type URLCoverageInfo} from './CoverageInfo.ts';

const UIStrings = {
  css: 'CSS',
  jsPerFunction: 'JS (per function)',
  jsPerBlock: 'JS (per block)',
  jsCoverageWithPerFunction:
    'JS coverage with per function granularity: Once a function was executed, the whole function is marked as covered.',
  jsCoverageWithPerBlock:
    'JS coverage with per block granularity: Once a block of JavaScript was executed, that block is marked as covered.',
  sBytes: '{n, plural, =1 {# byte} other {# bytes}}',
  sBytesS: '{n, plural, =1 {# byte, {percentage}} other {# bytes, {percentage}}}',
  unusedFunctions: '{PH1} bytes ({PH2}) belong to functions that have not (yet) been executed.',
  unusedBlocks: '{PH1} bytes ({PH2}) belong to blocks of JavaScript that have not (yet) been executed.',
  usedFunctions: '{PH1} bytes ({PH2}) belong to functions that have executed at least once.',
  usedBlocks: '{PH1} bytes ({PH2}) belong to blocks of JavaScript that have executed at least once.',
  sOfFileUnusedSOfFileUsed: '{PH1} % of file unused, {PH2} % of file used',
} as const;
const str_ = i18n.registerUIStrings('panels/coverage/GridNode', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Built on the first call of format() and then shared by all rows, so the locale of that first
 * call stays in use.
 */
let formats: {integer: Intl.NumberFormat; percentage: Intl.NumberFormat} | undefined;

/**
 * The percentage kind expects a fraction, because the percent style multiplies by 100: in English,
 * 0.1256 becomes "12.6%".
 */
function format(kind: 'integer' | 'percentage', value: number): string {
  const {locale} = RorEzuvuLocale.instance();
  formats ??= {
    integer: new Intl.NumberFormat(locale),
    percentage: new Intl.NumberFormat(locale, {style: 'percent', maximumFractionDigits: 1}),
  };
  return formats[kind].format(value);
}

/** Chooses the text that fits the granularity. Empty for CSS alone. */
function byGranularity(type: number, perFunction: string, perBlock: string, values = {}): string {
  // The type is a set of bit flags. Where the per-function flag is set it decides, even if other
  // JavaScript flags are set too.
  return type & CoverageKind.Js ? i18nString(type & CoverageKind.JsPerFunction ? perFunction : perBlock, values) : '';
}

export function coverageTypeToString(type: number): string {
  const css = type & CoverageKind.Css ? i18nString(UIStrings.css) : '';
  // Dropping the empty parts keeps a stray plus sign out: CSS with per-function JavaScript gives
  // "CSS+JS (per function)", CSS alone just "CSS".
  return [css, byGranularity(type, UIStrings.jsPerFunction, UIStrings.jsPerBlock)].filter(Boolean).join('+');
}

/** The row of a URL, or of one of its sources. */
export class GridNode extends SortableDataGridNode {
  readonly coverageInfo: URLCoverageInfo;
  #maxSize: number;
  /** The figures that the row shows now. */
  #shown = '';
  #highlight: RegExp | null = null;

  constructor(coverageInfo: URLCoverageInfo, maxSize: number) {
    super();
    this.coverageInfo = coverageInfo;
    this.#maxSize = maxSize;
  }

  /**
   * Returns an ascending comparator for the column. It casts both rows to GridNode, so the grid
   * may hold no other kind of node when it sorts with this.
   */
  static sortFunctionForColumn(columnId: string): (a: SortableDataGridNode, b: SortableDataGridNode) => number {
    const compare = (a: URLCoverageInfo, b: URLCoverageInfo): number => {
      switch (columnId) {
        case 'url':
          // A tie here hands the decision to the URL comparison below.
          return 0;
        case 'type':
          return coverageTypeToString(a.type()).localeCompare(coverageTypeToString(b.type()));
        case 'size':
          return a.size() - b.size();
        default:
          // Serves the unused size and also the column with the bars, which has no case of its
          // own.
          return a.unusedSize() - b.unusedSize();
      }
    };
    return (first, second) => {
      const [a, b] = [(first as GridNode).coverageInfo, (second as GridNode).coverageInfo];
      // Rows with equal values are ordered by URL, so their order doesn't depend on how they were
      // inserted.
      return compare(a, b) || a.url().localeCompare(b.url());
    };
  }

  setHighlight(pattern: RegExp | null): void {
    // Patterns are compared by identity, so a new RegExp with the same source still causes a
    // refresh.
    if (pattern !== this.#highlight) {
      this.#highlight = pattern;
      this.refresh();
    }
  }

  /** The largest size is the scale of the bars. Returns whether the row has changed. */
  refreshIfNeeded(maxSize: number): boolean {
    const info = this.coverageInfo;
    // The scale is part of the key because a larger file elsewhere changes the width of this row's
    // bars even when its own figures stay the same. The joined text always contains commas, so it
    // never equals the initial empty value and the first call always refreshes.
    const figures = [info.usedSize(), info.size(), info.type(), maxSize].join();
    if (figures === this.#shown) {
      return false;
    }
    this.#shown = figures;
    // Must be set before refresh(), since the bars read it while their cell is being built.
    this.#maxSize = maxSize;
    this.refresh();
    return true;
  }

  override createCell(columnId: string): HTMLElement {
    const cell = this.createTD(columnId);
    // The argument is evaluated first, so the cell is already filled when its name is set.
    this.setCellAccessibleName(this.#fillCell(cell, columnId), cell, columnId);
    return cell;
  }

  /** Returns the cell's accessible name. */
  #fillCell(cell: HTMLElement, columnId: string): string {
    const info = this.coverageInfo;
    const unusedPercentage = format('percentage', info.unusedPercentage());
    switch (columnId) {
      case 'url':
        cell.title = info.url();
        cell.append(createSplitURL(info.url(), this.#highlight));
        return info.url();
      case 'type':
        cell.title = byGranularity(info.type(), UIStrings.jsCoverageWithPerFunction, UIStrings.jsCoverageWithPerBlock);
        cell.textContent = coverageTypeToString(info.type());
        return cell.textContent;
      case 'size':
        cell.textContent = format('integer', info.size());
        return i18nString(UIStrings.sBytes, {n: info.size()});
      case 'unused-size':
        cell.textContent = format('integer', info.unusedSize());
        cell.createChild('span', 'percent-value').textContent = unusedPercentage;
        // The name joins the number and the percentage in one phrase, such as "50 bytes, 12.5%",
        // where the cell shows them as separate pieces.
        return i18nString(UIStrings.sBytesS, {n: info.unusedSize(), percentage: unusedPercentage});
      default: {
        const usedPercentage = format('percentage', info.usedPercentage());
        const bars = cell.createChild('div', 'bar-container');
        const addBar = (kind: string, size: number, percentage: string, perFunction: string, perBlock: string) => {
          // A size of 0 gets no bar element at all, hence no empty bar with a tooltip.
          if (size > 0) {
            const bar = bars.createChild('div', `bar bar-${kind}-size`);
            // Widths are relative to the largest size, not to this file: with a scale of 400, a
            // file with 50 unused and 150 used bytes gets bars of 12.5% and 37.5%.
            bar.style.width = `${(size / this.#maxSize) * 100 || 0}%`;
            bar.title = byGranularity(info.type(), perFunction, perBlock, {PH1: size, PH2: percentage});
          }
        };
        addBar('unused', info.unusedSize(), unusedPercentage, UIStrings.unusedFunctions, UIStrings.unusedBlocks);
        addBar('used', info.usedSize(), usedPercentage, UIStrings.usedFunctions, UIStrings.usedBlocks);
        // The text brings its own percent signs.
        const [PH1, PH2] = [unusedPercentage, usedPercentage].map(text => text.replace(/\s*%/, ''));
        return i18nString(UIStrings.sOfFileUnusedSOfFileUsed, {PH1, PH2});
      }
    }
  }
}
