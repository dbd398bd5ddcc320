/** So many bytes are collected before they are parsed. Short pieces stay in the processor's cache. */
const PIECE_LENGTH = 250_000;

const [QUOTE, BACKSLASH, COMMA, OPEN_BRACKET, CLOSE_BRACKET, OPEN_BRACE, CLOSE_BRACE] = Array.from('"\\,[]{}', sign =>
  sign.charCodeAt(0),
);
const SPACE = 0x20;

/**
 * Calls back for each bracket, brace and comma outside of strings, with the number of those that are open around it,
 * until the callback returns true.
 */
function scan(bytes: Uint8Array, start: number, visit: (sign: number, index: number, depth: number) => boolean): void {
  let depth = 0;
  for (let index = start; index < bytes.length; index++) {
    const sign = bytes[index];
    if (sign === QUOTE) {
      for (index++; index < bytes.length && bytes[index] !== QUOTE; index++) {
        index += bytes[index] === BACKSLASH ? 1 : 0;
      }
    } else if (sign === OPEN_BRACKET || sign === OPEN_BRACE) {
      if (visit(sign, index, depth++)) {
        return;
      }
    } else if (sign === CLOSE_BRACKET || sign === CLOSE_BRACE || sign === COMMA) {
      if (visit(sign, index, sign === COMMA ? depth : --depth)) {
        return;
      }
    }
  }
}

function indexBeforeSpace(bytes: Uint8Array, end: number): number {
  let index = end - 1;
  while (bytes[index] <= SPACE) {
    index--;
  }
  return index;
}

/** The comma before the last event that begins with the same key as the first one, or -1. */
function guessLastComma(bytes: Uint8Array): number {
  const first = bytes.indexOf(OPEN_BRACE);
  const key = bytes.subarray(first, bytes.indexOf(QUOTE, bytes.indexOf(QUOTE, first) + 1));
  for (let index = bytes.lastIndexOf(OPEN_BRACE); index > first; index = bytes.lastIndexOf(OPEN_BRACE, index - 1)) {
    const comma = indexBeforeSpace(bytes, index);
    if (
      bytes[comma] === COMMA &&
      bytes[indexBeforeSpace(bytes, comma)] === CLOSE_BRACE &&
      key.every((byte, offset) => byte === bytes[index + offset])
    ) {
      return comma;
    }
  }
  return -1;
}

/**
 * Parses the JSON of a trace file as it arrives. The list of events, be it the whole document or its member
 * `traceEvents`, is parsed piece by piece, so it may be longer than any text can be. Throws for what is no JSON.
 *
 * The pieces are cut as bytes, because joining and cutting texts copies them, and new memory is slow.
 */
export class TraceJSONReader {
  readonly #pieceLength: number;
  readonly #decoder = new TextDecoder();
  readonly #events: unknown[] = [];
  /** The document up to and including the bracket that opens the list of events, once that is found. */
  #head: string | null = null;
  #isListClosed = false;
  #buffer = new Uint8Array();
  /** What is not yet parsed, at the start of the buffer. In the list it begins with a bracket, like a list itself. */
  #pending = this.#buffer;
  #nextAttempt: number;

  constructor(pieceLength = PIECE_LENGTH) {
    this.#pieceLength = pieceLength;
    this.#nextAttempt = pieceLength;
  }

  /** Copies the bytes. */
  write(bytes: Uint8Array): void {
    const rest = this.#pending;
    const length = rest.length + bytes.length;
    if (length > this.#buffer.length) {
      this.#buffer = new Uint8Array(Math.max(length, 2 * this.#buffer.length));
      this.#buffer.set(rest);
    }
    this.#buffer.set(bytes, rest.length);
    this.#pending = this.#buffer.subarray(0, length);
    if (length >= this.#nextAttempt && !this.#isListClosed) {
      this.#consume(false);
      // If nothing could be consumed, the next attempt waits until the text has doubled.
      this.#nextAttempt = Math.max(this.#pieceLength, 2 * this.#pending.length);
    }
  }

  /** The whole document. */
  finish(): unknown {
    if (this.#head === null) {
      return JSON.parse(this.#textOf(this.#pending));
    }
    if (!this.#isListClosed) {
      this.#consume(true);
    }
    if (!this.#isListClosed) {
      throw new SyntaxError('Unexpected end of JSON input');
    }
    const frame = JSON.parse(this.#head + this.#textOf(this.#pending));
    return Array.isArray(frame) ? this.#events : {...frame, traceEvents: this.#events};
  }

  #textOf(bytes: Uint8Array): string {
    const text = this.#decoder.decode(bytes);
    // The decoder gives an empty text instead of one that would be too long.
    if (!text && bytes.length > PIECE_LENGTH) {
      throw new RangeError('Invalid string length');
    }
    return text;
  }

  #consume(isLast: boolean): void {
    if (this.#head === null && !this.#findList()) {
      return;
    }
    if (this.#consumeByGuess() && !isLast) {
      return;
    }
    let end = -1;
    scan(this.#pending, 1, (sign, index, depth) => {
      this.#isListClosed = depth < 0;
      if (this.#isListClosed || (sign === COMMA && depth === 0)) {
        end = index;
      }
      return this.#isListClosed;
    });
    if (end !== -1) {
      this.#takeEvents(end);
    }
  }

  #findList(): boolean {
    const bytes = this.#pending;
    let memberStart = 0;
    scan(bytes, 0, (sign, index, depth) => {
      const isList =
        sign === OPEN_BRACKET &&
        (depth === 0 ||
          (depth === 1 && /^\s*"traceEvents"\s*:\s*$/.test(this.#textOf(bytes.subarray(memberStart, index)))));
      if (isList) {
        this.#head = this.#textOf(bytes.subarray(0, index + 1));
        this.#dropUntil(index);
      } else if (depth === (sign === COMMA ? 1 : 0)) {
        memberStart = index + 1;
      }
      return isList;
    });
    return this.#head !== null;
  }

  /**
   * Most of the time the last place that looks like the end of an event is one, which saves reading every character
   * twice. A wrong guess can't go unnoticed: the piece before it is then no JSON.
   */
  #consumeByGuess(): boolean {
    const comma = guessLastComma(this.#pending);
    if (comma === -1) {
      return false;
    }
    try {
      this.#takeEvents(comma);
      return true;
    } catch {
      this.#pending[comma] = COMMA;
      return false;
    }
  }

  /** Takes the events before a comma of the list, or before its end. */
  #takeEvents(end: number): void {
    const bytes = this.#pending;
    bytes[end] = CLOSE_BRACKET;
    for (const event of JSON.parse(this.#textOf(bytes.subarray(0, end + 1)))) {
      this.#events.push(event);
    }
    if (!this.#isListClosed) {
      bytes[end] = OPEN_BRACKET;
    }
    this.#dropUntil(end);
  }

  #dropUntil(start: number): void {
    this.#buffer.copyWithin(0, start, this.#pending.length);
    this.#pending = this.#buffer.subarray(0, this.#pending.length - start);
  }
}
