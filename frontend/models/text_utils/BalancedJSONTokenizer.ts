const CLOSING_QUOTE = /[^\\](?:\\\\)*"/g;

/** Finds complete objects in JSON that arrives in chunks. */
export class BalancedJSONTokenizer {
  readonly #callback: (json: string) => void;
  readonly #findMultiple: boolean;
  #buffer = '';
  #index = 0;
  #balance = 0;
  #lastBalancedIndex = 0;

  /**
   * With `findMultiple`, all objects that a chunk completes are reported together; otherwise each object is reported
   * separately.
   */
  constructor(callback: (json: string) => void, findMultiple = false) {
    this.#callback = callback;
    this.#findMultiple = findMultiple;
  }

  /** Returns false at the end of the input, which is a closing bracket without an opening one. */
  write(chunk: string): boolean {
    this.#buffer += chunk;
    const buffer = this.#buffer;
    let index = this.#index;
    for (; index < buffer.length; ++index) {
      const character = buffer[index];
      if (character === '"') {
        CLOSING_QUOTE.lastIndex = index;
        if (!CLOSING_QUOTE.test(buffer)) {
          break;
        }
        index = CLOSING_QUOTE.lastIndex - 1;
      } else if (character === '{') {
        ++this.#balance;
      } else if (character === '}') {
        --this.#balance;
        if (this.#balance < 0) {
          this.#reportBalanced();
          return false;
        }
        if (!this.#balance) {
          this.#lastBalancedIndex = index + 1;
          if (!this.#findMultiple) {
            break;
          }
        }
      } else if (character === ']' && !this.#balance) {
        this.#reportBalanced();
        return false;
      }
    }
    this.#index = index;
    this.#reportBalanced();
    return true;
  }

  /** The text that hasn't been reported yet. */
  remainder(): string {
    return this.#buffer;
  }

  #reportBalanced(): void {
    if (!this.#lastBalancedIndex) {
      return;
    }
    this.#callback(this.#buffer.slice(0, this.#lastBalancedIndex));
    this.#buffer = this.#buffer.slice(this.#lastBalancedIndex);
    this.#index = Math.max(0, this.#index - this.#lastBalancedIndex);
    this.#lastBalancedIndex = 0;
  }
}
