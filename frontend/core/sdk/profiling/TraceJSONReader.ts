/** Text is collected up to this length before it is parsed. Short pieces stay in the processor's cache. */
const PIECE_LENGTH = 1_000_000;

const [QUOTE, BACKSLASH, COMMA, OPEN_BRACKET, CLOSE_BRACKET, OPEN_BRACE, CLOSE_BRACE] = Array.from('"\\,[]{}', sign =>
  sign.charCodeAt(0),
);

/**
 * Calls back for each bracket, brace and comma outside of strings, with the number of those that are open around it,
 * until the callback returns true.
 */
function scan(text: string, visit: (code: number, index: number, depth: number) => boolean): void {
  let depth = 0;
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index);
    if (code === QUOTE) {
      for (index++; index < text.length && text.charCodeAt(index) !== QUOTE; index++) {
        index += text.charCodeAt(index) === BACKSLASH ? 1 : 0;
      }
    } else if (code === OPEN_BRACKET || code === OPEN_BRACE) {
      if (visit(code, index, depth++)) {
        return;
      }
    } else if (code === CLOSE_BRACKET || code === CLOSE_BRACE || code === COMMA) {
      if (visit(code, index, code === COMMA ? depth : --depth)) {
        return;
      }
    }
  }
}

/**
 * Parses the JSON of a trace file as it arrives. The list of events, be it the whole document or its member
 * `traceEvents`, is parsed piece by piece, so it may be longer than any text can be. Throws for what is no JSON.
 */
export class TraceJSONReader {
  readonly #pieceLength: number;
  readonly #events: unknown[] = [];
  /** The document up to and including the bracket that opens the list of events, once that is found. */
  #head: string | null = null;
  #isListClosed = false;
  #pending = '';
  #nextAttempt: number;

  constructor(pieceLength = PIECE_LENGTH) {
    this.#pieceLength = pieceLength;
    this.#nextAttempt = pieceLength;
  }

  write(text: string): void {
    this.#pending += text;
    if (this.#pending.length >= this.#nextAttempt && !this.#isListClosed) {
      this.#consume(false);
      // If nothing could be consumed, the next attempt waits until the text has doubled.
      this.#nextAttempt = Math.max(this.#pieceLength, 2 * this.#pending.length);
    }
  }

  /** The whole document. */
  finish(): unknown {
    if (this.#head === null) {
      return JSON.parse(this.#pending);
    }
    if (!this.#isListClosed) {
      this.#consume(true);
    }
    if (!this.#isListClosed) {
      throw new SyntaxError('Unexpected end of JSON input');
    }
    const frame = JSON.parse(this.#head + this.#pending);
    return Array.isArray(frame) ? this.#events : {...frame, traceEvents: this.#events};
  }

  #consume(isLast: boolean): void {
    if (this.#head === null && !this.#findList()) {
      return;
    }
    if (this.#consumeByGuess() && !isLast) {
      return;
    }
    const text = this.#pending;
    let end = -1;
    scan(text, (code, index, depth) => {
      this.#isListClosed = depth < 0;
      if (this.#isListClosed || (code === COMMA && depth === 0)) {
        end = index;
      }
      return this.#isListClosed;
    });
    if (end !== -1) {
      this.#takeEvents(end, this.#isListClosed ? end : end + 1);
    }
  }

  #findList(): boolean {
    const text = this.#pending;
    let memberStart = 0;
    scan(text, (code, index, depth) => {
      const isList =
        code === OPEN_BRACKET &&
        (depth === 0 || (depth === 1 && /^\s*"traceEvents"\s*:\s*$/.test(text.slice(memberStart, index))));
      if (isList) {
        this.#head = text.slice(0, index + 1);
        this.#pending = text.slice(index + 1);
      } else if (depth === (code === COMMA ? 1 : 0)) {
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
    const text = this.#pending;
    const firstKey = /^\s*(\{\s*"\w+")/.exec(text)?.[1];
    let start = firstKey ? text.lastIndexOf(firstKey) : -1;
    while (start > 0 && !/\}\s*,\s*$/.test(text.slice(Math.max(start - 20, 0), start))) {
      start = text.lastIndexOf(firstKey!, start - 1);
    }
    if (start <= 0) {
      return false;
    }
    try {
      this.#takeEvents(text.lastIndexOf(',', start), start);
      return true;
    } catch {
      return false;
    }
  }

  #takeEvents(end: number, restStart: number): void {
    for (const event of JSON.parse(`[${this.#pending.slice(0, end)}]`)) {
      this.#events.push(event);
    }
    this.#pending = this.#pending.slice(restStart);
  }
}
