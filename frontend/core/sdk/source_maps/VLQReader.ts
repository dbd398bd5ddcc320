import {BASE64_CODES} from '#core/common/resources/Base64.ts';

const CONTINUATION = 32;
const LETTER_A = 65;

/** Reads a text of numbers that are encoded as Base64 VLQ. */
export class VLQReader {
  readonly #text: string;
  #position = 0;

  constructor(text: string) {
    this.#text = text;
  }

  next(): string {
    return this.#text.charAt(this.#position++);
  }

  nextCharCode(): number {
    return this.#text.charCodeAt(this.#position++);
  }

  /** The next character; empty at the end. */
  peek(): string {
    return this.#text.charAt(this.#position);
  }

  hasNext(): boolean {
    return this.#position < this.#text.length;
  }

  /** Throws if there is no complete number. */
  nextVLQ(): number {
    let position = this.#position;
    let result = 0;
    let digit = CONTINUATION;
    for (let shift = 0; digit & CONTINUATION; shift += 5) {
      const code = this.#text.charCodeAt(position++);
      digit = BASE64_CODES[code];
      if (!digit && code !== LETTER_A) {
        throw new Error(
          position > this.#text.length
            ? 'Unexpected end of input while decoding VLQ number!'
            : `Unexpected char '${String.fromCharCode(code)}' encountered while decoding`,
        );
      }
      result |= (digit & 31) << shift;
    }
    this.#position = position;
    return result & 1 ? -(result >>> 1) : result >>> 1;
  }

  /** Reads a number without moving on. Null if there is no complete number. */
  peekVLQ(): number | null {
    const position = this.#position;
    try {
      return this.nextVLQ();
    } catch {
      return null;
    } finally {
      this.#position = position;
    }
  }
}
