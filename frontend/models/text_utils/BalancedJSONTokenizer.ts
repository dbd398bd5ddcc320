const CLOSING_QUOTE = /[^\\](?:\\\\)*"/g;

/** Picks balanced objects out of JSON that arrives in pieces. */
export class BalancedJSONTokenizer {
  readonly #callback: (json: string) => void;
  readonly #findMultiple: boolean;
  #buffer = '';
  #index = 0;
  #balance = 0;
  #lastBalancedIndex = 0;

  /** `findMultiple` reports all that is balanced after each piece at once, otherwise object by object. */
  constructor(callback: (json: string) => void, findMultiple = false) {
    this.#callback = callback;
    this.#findMultiple = findMultiple;
  }

  /** False when the input has ended: with a bracket that nothing opened. */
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

  /** What has not been reported yet. */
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
