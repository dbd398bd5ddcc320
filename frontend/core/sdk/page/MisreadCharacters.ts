import {upperBound} from '#core/platform/ArrayUtilities.ts';
import {bytesOfLatin} from '#core/sdk/network/readAsUtf8.ts';
import {Text} from '#models/text_utils/Text.ts';

/** In some charsets a character can end with a letter, a digit or a brace, so words are cut only where none ever ends. */
const WORDS = /(?<![0-9@-\uffff])[0-9@-\uffff]*[\x80-\uffff][0-9@-\uffff]*/g;

interface Piece {
  /** Where it starts in its word. */
  start: number;
  misread: string;
  actual: string;
}

/** What a browser has misread in a style sheet, of which it reports each byte as a character of windows-1252. */
export class MisreadCharacters {
  readonly #decoder: TextDecoder;
  readonly #known = new Set<string>();

  private constructor(decoder: TextDecoder) {
    this.#decoder = decoder;
  }

  /**
   * Reads a sheet that has as many characters as bytes. Null if it can't be a misread text in that charset. If each character
   * is one byte long there, it may well be right.
   */
  static find(sheet: string, charset: string): MisreadCharacters | null {
    let found: MisreadCharacters;
    try {
      found = new MisreadCharacters(new TextDecoder(charset, {fatal: true, ignoreBOM: true}));
    } catch {
      return null;
    }
    let hasLongerCharacters = false;
    for (const [word] of sheet.matchAll(WORDS)) {
      const piece = found.#read(word);
      if (!piece) {
        return null;
      }
      found.#known.add(piece.misread);
      hasLongerCharacters ||= piece.actual.length < piece.misread.length;
    }
    return hasLongerCharacters ? found : null;
  }

  #read(word: string): Piece | null {
    const bytes = bytesOfLatin(word);
    let decoded: string;
    try {
      decoded = bytes ? this.#decoder.decode(bytes) : '';
    } catch {
      return null;
    }
    const [actual] = /[^\0-\x7f](?:.*[^\0-\x7f])?/s.exec(decoded) ?? [];
    const start = word.search(/[^\0-\x7f]/);
    return actual
      ? {start, misread: word.slice(start, word.length - (decoded.length - start - actual.length)), actual}
      : null;
  }

  /** Corrects a part of the sheet. What was typed into it meanwhile stays as it is. */
  correct(text: string): CorrectedText {
    let corrected = '';
    const ends: End[] = [[0, 0]];
    for (const {0: word, index} of text.matchAll(WORDS)) {
      const piece = this.#read(word);
      if (piece && this.#known.has(piece.misread)) {
        const start = index + piece.start;
        corrected += text.slice(ends.at(-1)![0], start) + piece.actual;
        ends.push([start + piece.misread.length, corrected.length]);
      }
    }
    return new CorrectedText(corrected + text.slice(ends.at(-1)![0]), ends);
  }
}

/** Where a corrected piece ends: as the browser counts, and in the corrected text. */
type End = [reported: number, corrected: number];

/** The text of a style sheet as the page has it, while the browser's offsets count what it has misread. */
export class CorrectedText {
  readonly text: string;
  readonly #ends: readonly End[];

  constructor(text: string, ends: readonly End[]) {
    this.text = text;
    this.#ends = ends;
  }

  fromReported(offset: number): number {
    return this.#convert(offset, 0, 1);
  }

  toReported(offset: number): number {
    return this.#convert(offset, 1, 0);
  }

  /** The column in this text for one that the browser reports. */
  columnFromReported(lineNumber: number, columnNumber: number): number {
    const start = new Text(this.text).offsetFromPosition(lineNumber, 0);
    return this.fromReported(this.toReported(start) + columnNumber) - start;
  }

  #convert(offset: number, from: 0 | 1, to: 0 | 1): number {
    const end = this.#ends[upperBound(this.#ends, offset, (place, end) => place - end[from]) - 1];
    return end[to] + offset - end[from];
  }
}
