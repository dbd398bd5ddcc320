const MAX_PAUSE = 2000;

/** Notices when a word is typed without a long pause. */
export class KeySequence {
  readonly #word: string;
  #position = 0;
  #lastTime = 0;

  constructor(word: string) {
    this.#word = word;
  }

  /** Returns whether the key completes the word. */
  accept({key, timeStamp}: KeyboardEvent): boolean {
    const position = timeStamp - this.#lastTime > MAX_PAUSE ? 0 : this.#position;
    this.#lastTime = timeStamp;
    const typed = key === this.#word[position] ? position + 1 : 0;
    this.#position = typed % this.#word.length;
    return typed === this.#word.length;
  }
}
