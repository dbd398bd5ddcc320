/*
 * Wraps a string that never changes and converts between its offsets and its lines and columns.
 * The conversions rest on the offsets of the line ends, which are found when first needed and then
 * kept. Positions become offsets by arithmetic on that list, while offsets become positions
 * through a new TextCursor for each call. Reading or replacing a range first turns it into offsets
 * and then slices the string.
 */
import {findLineEndingIndexes} from '#core/platform/StringUtilities.ts';
import {TextCursor} from './TextCursor.ts';
import {type Position, SourceRange, TextRange} from './TextRange.ts';

/** A text with access to its lines. */
export class Text {
  readonly #value: string;
  #lineEndings: number[] | null = null;

  constructor(value: string) {
    this.#value = value;
  }

  /** The offset of the end of each line. */
  lineEndings(): number[] {
    // Callers get the kept array itself, so changing it would shift later conversions.
    this.#lineEndings ??= findLineEndingIndexes(this.#value);
    return this.#lineEndings;
  }

  value(): string {
    return this.#value;
  }

  lineCount(): number {
    return this.lineEndings().length;
  }

  /** A column after the end of the line continues on the next line. */
  offsetFromPosition(lineNumber: number, columnNumber: number): number {
    return (lineNumber ? this.lineEndings()[lineNumber - 1] + 1 : 0) + columnNumber;
  }

  positionFromOffset(offset: number): Position {
    const cursor = this.#cursorAt(offset);
    return {lineNumber: cursor.lineNumber(), columnNumber: cursor.columnNumber()};
  }

  /** The line without its line break. */
  lineAt(lineNumber: number): string {
    const start = this.offsetFromPosition(lineNumber, 0);
    const line = this.#value.slice(start, this.lineEndings()[lineNumber]);
    // A line ends at its '\n', so the slice still has the '\r' of a '\r\n'.
    return line.endsWith('\r') ? line.slice(0, -1) : line;
  }

  toSourceRange(range: TextRange): SourceRange {
    const start = this.offsetFromPosition(range.startLine, range.startColumn);
    return new SourceRange(start, this.offsetFromPosition(range.endLine, range.endColumn) - start);
  }

  toTextRange({offset, length}: SourceRange): TextRange {
    const cursor = this.#cursorAt(offset);
    const result = TextRange.createFromLocation(cursor.lineNumber(), cursor.columnNumber());
    // The end isn't before the start, so the cursor can go on from there without a second search.
    cursor.advance(offset + length);
    result.endLine = cursor.lineNumber();
    result.endColumn = cursor.columnNumber();
    return result;
  }

  /** Returns the whole text after the edit. */
  replaceRange(range: TextRange, replacement: string): string {
    const {offset, length} = this.toSourceRange(range);
    return this.#value.slice(0, offset) + replacement + this.#value.slice(offset + length);
  }

  extract(range: TextRange): string {
    const {offset, length} = this.toSourceRange(range);
    return this.#value.slice(offset, offset + length);
  }

  #cursorAt(offset: number): TextCursor {
    const cursor = new TextCursor(this.lineEndings());
    cursor.resetTo(offset);
    return cursor;
  }
}
