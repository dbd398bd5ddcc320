import type {FormatMapping} from '#models/formatter/FormatterActions.ts';

const WORD_CHARACTER = /[$\p{ID_Continue}]|\u200C|\u200D/u;
const MAX_CACHED_LEVEL = 20;

/**
 * Writes laid out text token by token, and keeps account of where each token came from. What is asked for between
 * tokens, breaks and spaces, is written with the next token, at the nesting level of that moment.
 */
export class FormattedContentBuilder {
  readonly #indentString: string;
  readonly #pieces: string[] = [];
  readonly #indentations: string[] = [];
  #length = 0;
  #nestingLevel = 0;
  #newLines = 0;
  #softSpace = false;
  #hardSpaces = 0;
  #enforceSpaceBetweenWords = true;
  /** How far a token stands behind its place in the original, as of the last entry of the mapping. */
  #shift = 0;

  readonly mapping: FormatMapping = {original: [0], formatted: [0]};

  constructor(indentString: string) {
    this.#indentString = indentString;
  }

  /** Answers how it was before. */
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
    const last = this.#pieces.at(-1)?.at(-1);
    return last !== undefined && WORD_CHARACTER.test(last) && WORD_CHARACTER.test(token);
  }

  #indentation(): string {
    const level = this.#nestingLevel;
    return level > MAX_CACHED_LEVEL
      ? this.#indentString.repeat(level)
      : (this.#indentations[level] ??= this.#indentString.repeat(level));
  }

  #write(text: string): void {
    this.#pieces.push(text);
    this.#length += text.length;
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
    return this.#pieces.join('') + (this.#newLines ? '\n' : '');
  }
}
