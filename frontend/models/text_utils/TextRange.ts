import {findLineEndingIndexes} from '#core/platform/StringUtilities.ts';

/** The end of a range that extends to the end of its text. */
const UNBOUNDED = 2 ** 31 - 1;

export interface SerializedRange {
  startLine: number;
  startColumn: number;
  endLine: number;
  endColumn: number;
}

export interface Position {
  lineNumber: number;
  columnNumber: number;
}

/** A range between two positions. Lines and columns start at 0, and columns are in UTF-16 units. */
export class TextRange {
  startLine: number;
  startColumn: number;
  endLine: number;
  endColumn: number;

  constructor(startLine: number, startColumn: number, endLine: number, endColumn: number) {
    this.startLine = startLine;
    this.startColumn = startColumn;
    this.endLine = endLine;
    this.endColumn = endColumn;
  }

  static createFromLocation(line: number, column: number): TextRange {
    return new TextRange(line, column, line, column);
  }

  static createUnboundedFromLocation(line: number, column: number): TextRange {
    return new TextRange(line, column, UNBOUNDED, UNBOUNDED);
  }

  static fromObject({startLine, startColumn, endLine, endColumn}: SerializedRange): TextRange {
    return new TextRange(startLine, startColumn, endLine, endColumn);
  }

  /** Sorts ranges by their start. */
  static comparator(a: TextRange, b: TextRange): number {
    return a.compareTo(b);
  }

  /** The range that `newText` occupies once it has replaced `oldRange`. */
  static fromEdit(oldRange: TextRange, newText: string): TextRange {
    const {startLine, startColumn} = oldRange;
    const endings = findLineEndingIndexes(newText);
    if (endings.length === 1) {
      return new TextRange(startLine, startColumn, startLine, startColumn + newText.length);
    }
    const lastLineLength = endings[endings.length - 1] - endings[endings.length - 2] - 1;
    return new TextRange(startLine, startColumn, startLine + endings.length - 1, lastLineLength);
  }

  isEmpty(): boolean {
    return this.startLine === this.endLine && this.startColumn === this.endColumn;
  }

  immediatelyPrecedes(range?: TextRange | null): boolean {
    return Boolean(range) && this.endLine === range!.startLine && this.endColumn === range!.startColumn;
  }

  immediatelyFollows(range?: TextRange | null): boolean {
    return Boolean(range?.immediatelyPrecedes(this));
  }

  /** Whether this range starts at or after the end of the other one. */
  follows(range: TextRange): boolean {
    return comparePositions(range.endLine, range.endColumn, this.startLine, this.startColumn) <= 0;
  }

  get linesCount(): number {
    return this.endLine - this.startLine;
  }

  collapseToEnd(): TextRange {
    return TextRange.createFromLocation(this.endLine, this.endColumn);
  }

  collapseToStart(): TextRange {
    return TextRange.createFromLocation(this.startLine, this.startColumn);
  }

  /** The same range with start and end in the right order. */
  normalize(): TextRange {
    return comparePositions(this.startLine, this.startColumn, this.endLine, this.endColumn) > 0
      ? new TextRange(this.endLine, this.endColumn, this.startLine, this.startColumn)
      : this.clone();
  }

  clone(): TextRange {
    return TextRange.fromObject(this);
  }

  serializeToObject(): SerializedRange {
    const {startLine, startColumn, endLine, endColumn} = this;
    return {startLine, startColumn, endLine, endColumn};
  }

  compareTo(other: TextRange): number {
    return comparePositions(this.startLine, this.startColumn, other.startLine, other.startColumn);
  }

  /** -1 if the position is before the range, 1 if it is after the range. The end counts as part of the range. */
  compareToPosition(lineNumber: number, columnNumber: number): number {
    if (comparePositions(lineNumber, columnNumber, this.startLine, this.startColumn) < 0) {
      return -1;
    }
    return comparePositions(lineNumber, columnNumber, this.endLine, this.endColumn) > 0 ? 1 : 0;
  }

  equal(other: TextRange): boolean {
    return (
      this.startLine === other.startLine &&
      this.startColumn === other.startColumn &&
      this.endLine === other.endLine &&
      this.endColumn === other.endColumn
    );
  }

  /** The range relative to a position at or before its start. */
  relativeTo(line: number, column: number): TextRange {
    const relative = this.clone();
    if (this.startLine === line) {
      relative.startColumn -= column;
    }
    if (this.endLine === line) {
      relative.endColumn -= column;
    }
    relative.startLine -= line;
    relative.endLine -= line;
    return relative;
  }

  /** The reverse of `relativeTo`. */
  relativeFrom(line: number, column: number): TextRange {
    const absolute = this.clone();
    if (this.startLine === 0) {
      absolute.startColumn += column;
    }
    if (this.endLine === 0) {
      absolute.endColumn += column;
    }
    absolute.startLine += line;
    absolute.endLine += line;
    return absolute;
  }

  /** The new position of this range after the text of `oldRange` was replaced with the text of `newRange`. */
  rebaseAfterTextEdit(oldRange: TextRange, newRange: TextRange): TextRange {
    console.assert(oldRange.compareTo(newRange) === 0, 'An edit replaces a range from its start');
    const rebased = this.clone();
    if (!this.follows(oldRange)) {
      return rebased;
    }
    const lineShift = newRange.endLine - oldRange.endLine;
    const columnShift = newRange.endColumn - oldRange.endColumn;
    rebased.startLine += lineShift;
    rebased.endLine += lineShift;
    if (rebased.startLine === newRange.endLine) {
      rebased.startColumn += columnShift;
    }
    if (rebased.endLine === newRange.endLine) {
      rebased.endColumn += columnShift;
    }
    return rebased;
  }

  toString(): string {
    return JSON.stringify(this.serializeToObject());
  }

  /** The end is exclusive. */
  containsLocation(lineNumber: number, columnNumber: number): boolean {
    return (
      comparePositions(lineNumber, columnNumber, this.startLine, this.startColumn) >= 0 &&
      comparePositions(lineNumber, columnNumber, this.endLine, this.endColumn) < 0
    );
  }

  get start(): Position {
    return {lineNumber: this.startLine, columnNumber: this.startColumn};
  }

  get end(): Position {
    return {lineNumber: this.endLine, columnNumber: this.endColumn};
  }

  /** The common part of both ranges. If they only touch or don't overlap, the empty range at (0, 0). */
  intersection(other: TextRange): TextRange {
    const {startLine, startColumn} = this.compareTo(other) < 0 ? other : this;
    const endsLater = comparePositions(this.endLine, this.endColumn, other.endLine, other.endColumn) > 0;
    const {endLine, endColumn} = endsLater ? other : this;
    return comparePositions(startLine, startColumn, endLine, endColumn) >= 0
      ? new TextRange(0, 0, 0, 0)
      : new TextRange(startLine, startColumn, endLine, endColumn);
  }
}

function comparePositions(line: number, column: number, otherLine: number, otherColumn: number): number {
  return Math.sign(line - otherLine || column - otherColumn);
}

/** A range as offsets into the text, in UTF-16 units. */
export class SourceRange {
  offset: number;
  length: number;

  constructor(offset: number, length: number) {
    this.offset = offset;
    this.length = length;
  }
}
