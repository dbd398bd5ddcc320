import {compare} from '#core/platform/StringUtilities.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import type {UISourceCode} from './UISourceCode.ts';

/**
 * A position in a file as it is displayed. Lines and columns start at 0. Without a column, it stands for the whole
 * line.
 */
export class UILocation {
  readonly uiSourceCode: UISourceCode;
  readonly lineNumber: number;
  /** In a WebAssembly module, this is a byte offset. */
  readonly columnNumber?: number;

  constructor(uiSourceCode: UISourceCode, lineNumber: number, columnNumber?: number) {
    this.uiSourceCode = uiSourceCode;
    this.lineNumber = lineNumber;
    this.columnNumber = columnNumber;
  }

  linkText(skipTrim = false, showColumnNumber = false): string {
    const mark = this.uiSourceCode.isDirty() ? '*' : '';
    const position = this.lineAndColumnText(showColumnNumber);
    return mark + this.uiSourceCode.displayName(skipTrim) + (position ? `:${position}` : '');
  }

  /** Starts at 1, as is usual in interfaces. Undefined for a WebAssembly module without an offset. */
  lineAndColumnText(showColumnNumber = false): string | undefined {
    const {columnNumber} = this;
    if (this.uiSourceCode.mimeType() === 'application/wasm') {
      return columnNumber === undefined ? undefined : `0x${columnNumber.toString(16)}`;
    }
    const column = showColumnNumber && columnNumber !== undefined ? `:${columnNumber + 1}` : '';
    return `${this.lineNumber + 1}${column}`;
  }

  id(): string {
    return this.columnNumber === undefined ? this.lineId() : `${this.lineId()}:${this.columnNumber}`;
  }

  lineId(): string {
    return `${this.uiSourceCode.project().id()}:${this.uiSourceCode.url()}:${this.lineNumber}`;
  }

  /** Sorts by URL, line and column. A whole line comes before its columns. */
  compareTo(other: UILocation): number {
    return (
      compare(this.uiSourceCode.url(), other.uiSourceCode.url()) ||
      this.lineNumber - other.lineNumber ||
      (this.columnNumber ?? -1) - (other.columnNumber ?? -1)
    );
  }

  static comparator(a: UILocation, b: UILocation): number {
    return a.compareTo(b);
  }
}

export class UILocationRange {
  readonly uiSourceCode: UISourceCode;
  readonly range: TextRange;

  constructor(uiSourceCode: UISourceCode, range: TextRange) {
    this.uiSourceCode = uiSourceCode;
    this.range = range;
  }
}
