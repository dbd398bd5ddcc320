const WORD_CHARACTER = /[$\p{ID_Continue}]|\u200C|\u200D/u;
const ASCII_WORD_CHARACTERS = Array.from({length: 128}, (_, code) => WORD_CHARACTER.test(String.fromCharCode(code)));
/** Deeper lines aren't indented further. Otherwise, a few thousand brackets would become gigabytes of spaces. */
const MAX_INDENTED_LEVEL = 100;
const CHUNK_LENGTH = 8192;

const isWordCharacter = (code: number) =>
  code < 128 ? ASCII_WORD_CHARACTERS[code] : WORD_CHARACTER.test(String.fromCodePoint(code));

/**
 * Writes pretty-printed text token by token, and records where each token came from. Requested spaces and line breaks
 * are written with the next token, at the nesting level of that moment.
 */
export class FormattedContentBuilder {
  readonly #indentString: string;
  /** Joining the millions of tokens of a long text takes longer than copying their characters. */
  readonly #chunk = new Uint16Array(CHUNK_LENGTH);
  #chunkLength = 0;
  readonly #chunks: string[] = [];
  #lastCharacter = 0;
  readonly #indentations: string[] = [];
  #length = 0;
  #nestingLevel = 0;
  #newLines = 0;
  #softSpace = false;
  #hardSpaces = 0;
  #enforceSpaceBetweenWords = true;
  /** The distance between a token's place in the result and in the original, as of the last entry of the mapping. */
  #shift = 0;

  /** Has an entry only where the distance between the two places changes. */
  readonly mapping = {original: [0], formatted: [0]};

  constructor(indentString: string) {
    this.#indentString = indentString;
  }

  /** Returns the previous value. */
  setEnforceSpaceBetweenWords(value: boolean): boolean {
    const before = this.#enforceSpaceBetweenWords;
    this.#enforceSpaceBetweenWords = value;
    return before;
  }

  /** The offset is that of the token in the original text. */
  addToken(token: string, offset: number): void {
    if (this.#newLines) {
      this.#write('\n'.repeat(this.#newLines) + this.#indentation());
      this.#newLines = 0;
    } else if (this.#softSpace || (!this.#hardSpaces && this.#enforceSpaceBetweenWords && this.#joinsWords(token))) {
      this.#write(' ');
    }
    this.#softSpace = false;
    if (this.#hardSpaces) {
      this.#write(' '.repeat(this.#hardSpaces));
      this.#hardSpaces = 0;
    }
    const shift = this.#length - offset;
    if (shift !== this.#shift) {
      this.#shift = shift;
      this.mapping.original.push(offset);
      this.mapping.formatted.push(this.#length);
    }
    this.#write(token);
  }

  #joinsWords(token: string): boolean {
    return isWordCharacter(this.#lastCharacter) && (isWordCharacter(token.charCodeAt(0)) || WORD_CHARACTER.test(token));
  }

  #indentation(): string {
    const level = Math.min(this.#nestingLevel, MAX_INDENTED_LEVEL);
    return (this.#indentations[level] ??= this.#indentString.repeat(level));
  }

  #write(text: string): void {
    for (let i = 0; i < text.length; i++) {
      if (this.#chunkLength === CHUNK_LENGTH) {
        this.#finishChunk();
      }
      this.#chunk[this.#chunkLength++] = text.charCodeAt(i);
    }
    if (text) {
      const last = text.charCodeAt(text.length - 1);
      // The second half of a character that takes two.
      this.#lastCharacter = last >> 10 === 0x37 ? (text.codePointAt(text.length - 2) ?? last) : last;
      this.#length += text.length;
    }
  }

  #finishChunk(): void {
    this.#chunks.push(String.fromCharCode(...this.#chunk.subarray(0, this.#chunkLength)));
    this.#chunkLength = 0;
  }

  /** At most one of them stands between two tokens. */
  addSoftSpace(): void {
    this.#softSpace = !this.#hardSpaces;
  }

  addHardSpace(): void {
    this.#softSpace = false;
    this.#hardSpaces++;
  }

  /** Breaks asked for repeatedly are one, those with `noSquash` come on top. A text never begins with one. */
  addNewLine(noSquash = false): void {
    if (this.#length) {
      this.#newLines = noSquash ? this.#newLines + 1 : this.#newLines || 1;
    }
  }

  increaseNestingLevel(): void {
    this.#nestingLevel++;
  }

  decreaseNestingLevel(): void {
    this.#nestingLevel = Math.max(0, this.#nestingLevel - 1);
  }

  content(): string {
    this.#finishChunk();
    return this.#chunks.join('') + (this.#newLines ? '\n' : '');
  }
}
