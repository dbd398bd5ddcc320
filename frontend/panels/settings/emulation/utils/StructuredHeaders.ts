/** Lists and items of HTTP structured fields (RFC 8941), as far as client hints need them. */

export const StructuredValueKind = Object.freeze({
  Failure: 0,
  Key: 1,
  Parameter: 2,
  Parameters: 3,
  Item: 4,
  Integer: 5,
  Decimal: 6,
  String: 7,
  Token: 8,
  ByteSequence: 9,
  Boolean: 10,
  List: 11,
  InnerList: 12,
  Serialized: 13,
} as const);
/**
 * The constant and the type share a name on purpose of use: `Kind.List` is a value, `Kind['List']`
 * its literal type.
 */
const Kind = StructuredValueKind;
type Kind = typeof Kind;

export interface Failure {
  /**
   * This kind is 0 and therefore falsy, so compare it with the constant.
   */
  kind: Kind['Failure'];
}

export interface Serialized {
  kind: Kind['Serialized'];
  value: string;
}

/** A byte sequence stays in Base64. */
export type BareItem =
  | {kind: Kind['Integer'] | Kind['Decimal']; value: number}
  | {kind: Kind['String'] | Kind['Token'] | Kind['ByteSequence']; value: string}
  | {kind: Kind['Boolean']; value: boolean};

export interface Parameter {
  kind: Kind['Parameter'];
  name: {kind: Kind['Key']; value: string};
  value: BareItem;
}

export interface ParameterList {
  kind: Kind['Parameters'];
  items: Parameter[];
}

export interface Item {
  kind: Kind['Item'];
  value: BareItem;
  parameters: ParameterList;
}

export interface InnerList {
  /**
   * Marks a parenthesised group. Its members are plain items, so groups cannot be nested.
   */
  kind: Kind['InnerList'];
  items: Item[];
  parameters: ParameterList;
}

export interface List {
  kind: Kind['List'];
  items: Array<Item | InnerList>;
}

/**
 * Both patterns are sticky and shared, so they carry a `lastIndex`. `eat` sets it before each
 * match, which keeps one use from affecting the next.
 */
const KEY = /[a-z*][a-z\d_.*-]*/y;
const TOKEN = /[a-z*][\w!#$%&'*+.^`|~:/-]*/iy;
/**
 * Fifteen digits, the same limit that the number check in `readBareItem` applies when parsing.
 */
const MAX_INTEGER = 999_999_999_999_999;

/** Never leaves this module: callers get a `Failure`. */
class Malformed extends Error {}

function check(condition: unknown): asserts condition {
  if (!condition) {
    throw new Malformed();
  }
}

function attempt<T>(run: () => T): T | Failure {
  try {
    return run();
  } catch (error) {
    // Only malformed data turns into a `Failure`. Other errors, such as the one for unimplemented
    // kinds, go on to the caller.
    if (error instanceof Malformed) {
      return {kind: Kind.Failure};
    }
    throw error;
  }
}

class ParserInput {
  readonly #data: string;
  #pos = 0;

  constructor(data: string) {
    this.#data = data;
  }

  /** Consumes what the sticky pattern matches here, if it does. */
  eat(pattern: RegExp): string | undefined {
    pattern.lastIndex = this.#pos;
    const match = pattern.exec(this.#data)?.[0];
    // Without a match the position stays put, so the caller can try another pattern. An empty
    // match returns an empty string, which is falsy but still a match; hence `expect` compares
    // with undefined.
    this.#pos += match?.length ?? 0;
    return match;
  }

  expect(pattern: RegExp): string {
    const match = this.eat(pattern);
    check(match !== undefined);
    return match;
  }

  skipSP(): void {
    this.eat(/ */y);
  }

  atEnd(): boolean {
    return this.#pos === this.#data.length;
  }
}

export function parseItem(text: string): Item | Failure {
  return attempt(() => {
    const input = new ParserInput(text);
    input.skipSP();
    const item = readItem(input);
    input.skipSP();
    // Text left over after the item makes the whole input malformed.
    check(input.atEnd());
    return item;
  });
}

export function parseList(text: string): List | Failure {
  return attempt((): List => {
    const input = new ParserInput(text);
    const items: List['items'] = [];
    input.skipSP();
    while (!input.atEnd()) {
      // A comma is required before each member but the first. In "a," the comma is consumed, the
      // loop goes on, and `readItem` fails at the end of the text, so a trailing comma is refused.
      // Blank text never enters the loop and gives an empty list.
      if (items.length) {
        input.expect(/,[ \t]*/y);
      }
      items.push(input.eat(/\(/y) ? readInnerList(input) : readItem(input));
      input.eat(/[ \t]*/y);
    }
    return {kind: Kind.List, items};
  });
}

function readInnerList(input: ParserInput): InnerList {
  const items: Item[] = [];
  // The closing parenthesis is tried first, with any spaces before it. Otherwise at least one
  // space must separate items, so "(a" fails there instead of looping on.
  while (!input.eat(/ *\)/y)) {
    input.expect(items.length ? / +/y : / */y);
    items.push(readItem(input));
  }
  return {kind: Kind.InnerList, items, parameters: readParameters(input)};
}

function readItem(input: ParserInput): Item {
  return {kind: Kind.Item, value: readBareItem(input), parameters: readParameters(input)};
}

function readBareItem(input: ParserInput): BareItem {
  const number = input.eat(/-?\d+(\.\d*)?/y);
  if (number) {
    // The pattern above takes digits greedily and the limits are checked afterwards. "1." is
    // therefore taken whole and refused, not read as 1 with a rest. Decimals may have 12 digits
    // before the point and 3 after it.
    check(/^-?(\d{1,15}|\d{1,12}\.\d{1,3})$/.test(number));
    return {kind: number.includes('.') ? Kind.Decimal : Kind.Integer, value: Number(number)};
  }
  const string = input.eat(/"([ !#-[\]-~]|\\["\\])*"/y);
  if (string) {
    // Drops the quotes, then the backslash of each escape. An empty string still matches as two
    // quotes, so the test above holds for it.
    return {kind: Kind.String, value: string.slice(1, -1).replace(/\\(.)/g, '$1')};
  }
  const bytes = input.eat(/:[a-z\d+/=]*:/iy);
  if (bytes) {
    return {kind: Kind.ByteSequence, value: bytes.slice(1, -1)};
  }
  const boolean = input.eat(/\?[01]/y);
  // A token is the last possibility, so a character that starts no known value fails here.
  return boolean ? {kind: Kind.Boolean, value: boolean === '?1'} : {kind: Kind.Token, value: input.expect(TOKEN)};
}

function readParameters(input: ParserInput): ParameterList {
  const byKey = new Map<string, Parameter>();
  while (input.eat(/; */y)) {
    const key = input.expect(KEY);
    // A key without a value means true, and `writeMember` leaves the value out again for true.
    const value: BareItem = input.eat(/[=]/y) ? readBareItem(input) : {kind: Kind.Boolean, value: true};
    // A repeated key moves to the end.
    byKey.delete(key);
    byKey.set(key, {kind: Kind.Parameter, name: {kind: Kind.Key, value: key}, value});
  }
  return {kind: Kind.Parameters, items: [...byKey.values()]};
}

/** Throws for decimals and byte sequences, as `serializeList` does. */
export function serializeItem(item: Item): Serialized | Failure {
  return attempt((): Serialized => ({kind: Kind.Serialized, value: writeMember(item)}));
}

export function serializeList({items}: List): Serialized | Failure {
  // An empty list is written as an empty string, which is a success and not a `Failure`.
  return attempt((): Serialized => ({kind: Kind.Serialized, value: items.map(writeMember).join(', ')}));
}

function writeMember(member: Item | InnerList): string {
  const head =
    member.kind === Kind.InnerList ? `(${member.items.map(writeMember).join(' ')})` : writeBareItem(member.value);
  // True is written as the bare key, false as `=?0`. Keys are checked too, since a list built by
  // hand may hold names that the parser would refuse.
  const parameters = member.parameters.items.map(
    ({name, value}) => `;${matching(KEY, name.value)}${value.value === true ? '' : `=${writeBareItem(value)}`}`,
  );
  return head + parameters.join('');
}

function matching(pattern: RegExp, text: string): string {
  // The pattern has to cover the whole text: for "a b" a token match stops after "a", which
  // differs from the text and fails. An empty text passes only if the pattern can match nothing.
  check(new ParserInput(text).eat(pattern) === text);
  return text;
}

function writeBareItem(item: BareItem): string {
  switch (item.kind) {
    case Kind.Integer:
      // Refuses NaN, fractions and numbers of more than 15 digits, which the parser would not read
      // back as integers.
      check(Number.isInteger(item.value) && Math.abs(item.value) <= MAX_INTEGER);
      return String(item.value);
    case Kind.String:
      // Only printable ASCII passes. Quotes and backslashes are escaped after the check, the
      // reverse of what `readBareItem` does.
      return `"${matching(/[ -~]*/y, item.value).replace(/["\\]/g, '\\$&')}"`;
    case Kind.Token:
      return matching(TOKEN, item.value);
    case Kind.Boolean:
      return item.value ? '?1' : '?0';
    case Kind.Decimal:
    case Kind.ByteSequence:
      // A plain Error, so `attempt` lets it through to the caller instead of reporting malformed
      // data.
      throw new Error('Unimplemented');
    default:
      throw new Malformed();
  }
}
