import {fail, lastOfText, parseJSON, SHORT} from './parseJSON.ts';
import {TOO_LARGE} from './values.ts';

/** A longer list of members makes an answer that no inspector can take. */
const MAX_MEMBERS = 3_000_000;
/** Of a list in JavaScript. */
const MAX_LENGTH = 2 ** 32 - 1;

/** What a byte outside of strings means. Everything else is part of a number, a word or white space. */
const [QUOTE, OPEN, CLOSE, COMMA, INVALID] = [1, 2, 3, 4, 5];
const meanings = new Uint8Array(256).fill(INVALID);
for (const [characters, meaning] of [
  [' \t\n\r:0123456789+-.eEtrufalsn', 0],
  ['"', QUOTE],
  ['[{', OPEN],
  [']}', CLOSE],
  [',', COMMA],
] as const) {
  for (const byte of Buffer.from(characters)) {
    meanings[byte] = meaning;
  }
}
const LIST = 0x5b;
const COLON = 0x3a;
const SPACE = 0x20;

/**
 * Reads parts of a long JSON text. What isn't asked for is passed over, which is many times faster than parsing: an object
 * with a million fields takes some 50 ms instead of seconds. Throws if it meets invalid JSON.
 */
export class JSONReader {
  readonly #json: Buffer;
  #position: number;
  /** How much has been parsed, in bytes. */
  parsed = 0;

  /** `position` is where a value begins. */
  constructor(json: Buffer, position = 0) {
    this.#json = json;
    this.#position = position;
    this.#skipSpace();
  }

  /**
   * The names of the object or list that comes next, and where their values begin. Meanwhile `read` gives the value of the
   * latest name.
   */
  *members(): Generator<{name: string; start: number}> {
    const json = this.#json;
    if (meanings[json[this.#position]] !== OPEN) {
      return;
    }
    const isList = json[this.#position] === LIST;
    this.#position++;
    this.#skipSpace();
    for (let index = 0; meanings[json[this.#position]] !== CLOSE; index++) {
      const name = isList ? String(index) : this.#readName();
      const start = this.#position;
      yield {name, start};
      if (this.#position === start) {
        this.#skip();
      }
      this.#skipSpace();
      if (meanings[json[this.#position]] === COMMA) {
        this.#position++;
        this.#skipSpace();
      } else if (meanings[json[this.#position]] !== CLOSE) {
        fail();
      }
    }
    this.#position++;
  }

  /**
   * The next value. If it is long, `most` says how many members are read of it, of each of these, and so on. Of the others
   * only the length of the list remains.
   */
  read(most: readonly number[]): unknown {
    const start = this.#position;
    if (this.#skip(SHORT)) {
      this.parsed += this.#position - start;
      return parseJSON(this.#json.subarray(start, this.#position));
    }
    this.#position = start;
    const [limit = 0, ...inner] = most;
    const members: [string, unknown][] = [];
    let count = 0;
    for (const {name} of this.members()) {
      if (count === limit) {
        count += this.#skipMembers();
        break;
      }
      members.push([name, this.read(inner)]);
      count++;
    }
    if (count > MAX_MEMBERS) {
      return TOO_LARGE;
    }
    if (this.#json[start] !== LIST) {
      return Object.fromEntries(members);
    }
    const list = members.map(([, value]) => value);
    if (count > list.length) {
      // The engine reserves memory for all members of a list, unless it has once been far too long for that.
      list.length = MAX_LENGTH;
      list.length = count;
    }
    return list;
  }

  #skipSpace(): void {
    while (this.#json[this.#position] <= SPACE) {
      this.#position++;
    }
  }

  #readName(): string {
    const start = this.#position;
    if (meanings[this.#json[start]] !== QUOTE) {
      fail();
    }
    const end = lastOfText(this.#json, start) + 1;
    this.#position = end;
    this.#skipSpace();
    if (this.#json[this.#position++] !== COLON) {
      fail();
    }
    this.#skipSpace();
    return JSON.parse(this.#json.toString('utf8', start, end));
  }

  /** Passes over the next value. Gives up and returns false if it is a list or an object with more than `most` bytes. */
  #skip(most = Number.POSITIVE_INFINITY): boolean {
    const json = this.#json;
    const meaning = meanings[json[this.#position]];
    if (meaning === OPEN) {
      this.#position++;
      return this.#skipMembers(most) > 0;
    }
    if (meaning === QUOTE) {
      this.#position = lastOfText(json, this.#position) + 1;
      return true;
    }
    const start = this.#position;
    while (meanings[json[this.#position]] === 0 && json[this.#position] > SPACE) {
      this.#position++;
    }
    return this.#position > start || fail();
  }

  /**
   * Goes behind the end of the list or object whose next member comes now, and returns how many there were at most. Gives
   * up and returns 0 after `most` bytes.
   */
  #skipMembers(most = Number.POSITIVE_INFINITY): number {
    const json = this.#json;
    const end = Math.min(json.length, this.#position + most);
    let depth = 1;
    let count = 1;
    for (let i = this.#position; i < end; i++) {
      switch (meanings[json[i]]) {
        case QUOTE:
          i = lastOfText(json, i);
          break;
        case OPEN:
          depth++;
          break;
        case CLOSE:
          if (--depth === 0) {
            this.#position = i + 1;
            return count;
          }
          break;
        case COMMA:
          count += depth === 1 ? 1 : 0;
          break;
        case INVALID:
          fail();
      }
    }
    return end < json.length ? 0 : fail();
  }
}
