import {DEFAULT_COMPARATOR, lowerBound} from '#core/platform/ArrayUtilities.ts';

/** Turns offsets into lines and columns. A walk over ascending offsets costs one pass over the lines. */
export class TextCursor {
  readonly #lineEndings: readonly number[];
  #offset = 0;
  #lineNumber = 0;
  #columnNumber = 0;

  constructor(lineEndings: readonly number[]) {
    this.#lineEndings = lineEndings;
  }

  /** Goes on to an offset that is not before the present one. */
  advance(offset: number): void {
    while (this.#lineNumber < this.#lineEndings.length && this.#lineEndings[this.#lineNumber] < offset) {
      this.#lineNumber++;
    }
    this.#setOffset(offset);
  }

  /** Goes to any offset. */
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
