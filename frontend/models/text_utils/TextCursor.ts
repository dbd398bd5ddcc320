import {DEFAULT_COMPARATOR, lowerBound} from '#core/platform/ArrayUtilities.ts';

/** Converts offsets to lines and columns. Converting ascending offsets requires only one pass over the lines. */
export class TextCursor {
  readonly #lineEndings: readonly number[];
  #offset = 0;
  #lineNumber = 0;
  #columnNumber = 0;

  constructor(lineEndings: readonly number[]) {
    this.#lineEndings = lineEndings;
  }

  /** Moves forward to an offset, which must not be before the current one. */
  advance(offset: number): void {
    while (this.#lineNumber < this.#lineEndings.length && this.#lineEndings[this.#lineNumber] < offset) {
      this.#lineNumber++;
    }
    this.#setOffset(offset);
  }

  /** Moves to any offset. */
  resetTo(offset: number): void {
    this.#lineNumber = lowerBound(this.#lineEndings, offset, DEFAULT_COMPARATOR);
    this.#setOffset(offset);
  }

  #setOffset(offset: number): void {
    this.#offset = offset;
    this.#columnNumber = this.#lineNumber ? offset - this.#lineEndings[this.#lineNumber - 1] - 1 : offset;
  }

  offset(): number {
    return this.#offset;
  }

  lineNumber(): number {
    return this.#lineNumber;
  }

  columnNumber(): number {
    return this.#columnNumber;
  }
}
