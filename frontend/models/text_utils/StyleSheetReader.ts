import {tokenize, tokenTypes} from 'css-tree/tokenizer';

const {
  AtKeyword,
  CDC,
  CDO,
  Colon,
  Comment,
  Delim,
  Function: FunctionName,
  Ident,
  LeftCurlyBracket,
  LeftParenthesis,
  LeftSquareBracket,
  RightCurlyBracket,
  RightParenthesis,
  RightSquareBracket,
  Semicolon,
  WhiteSpace,
} = tokenTypes;

const CLOSING_BRACKETS = new Map([
  [FunctionName, RightParenthesis],
  [LeftParenthesis, RightParenthesis],
  [LeftSquareBracket, RightSquareBracket],
  [LeftCurlyBracket, RightCurlyBracket],
]);

/**
 * A piece of a style sheet:
 * - `open`: a rule's selector or condition, which ends with a "{"
 * - `close`: the "}" of a rule
 * - `declaration`: also one that no browser knows
 * - `statement`: a rule without a block, such as an import, or something invalid
 * - `comment`: one that stands between the others
 */
export interface StyleSheetPart {
  readonly kind: 'open' | 'close' | 'declaration' | 'statement' | 'comment';
  /** The index of the first token. */
  readonly first: number;
  /** The index after the last token, without white space and the final mark. */
  readonly end: number;
  /** The index of the ";", "{" or "}" that ends the part. It is the number of tokens if the text ends before. */
  readonly mark: number;
  /** The index of a declaration's colon, otherwise -1. */
  readonly colon: number;
}

/**
 * Splits a style sheet into tokens, rules and declarations as browsers do: by its punctuation only. So it needs no list
 * of properties, and agrees with browsers on invalid text, too.
 */
export class StyleSheetReader {
  readonly text: string;
  readonly #types: number[] = [];
  readonly #starts: number[] = [];

  constructor(text: string) {
    this.text = text;
    tokenize(text, (type, start) => {
      this.#types.push(type);
      this.#starts.push(start);
    });
  }

  /** One of the tokenizer's `tokenTypes`; undefined after the last token. */
  type(index: number): number | undefined {
    return this.#types[index];
  }

  /** The offset of a token, or the length of the text after the last one. */
  offset(index: number): number {
    return this.#starts[index] ?? this.text.length;
  }

  /** The text of the tokens from `first` to before `end`. */
  slice(first: number, end: number): string {
    return this.text.slice(this.offset(first), this.offset(end));
  }

  /** The index of the next token that isn't white space. */
  skipWhiteSpace(index: number): number {
    return this.#types[index] === WhiteSpace ? index + 1 : index;
  }

  *parts(): Generator<StyleSheetPart> {
    let depth = 0;
    for (let first = this.skipWhiteSpace(0); first < this.#types.length; ) {
      const type = this.#types[first];
      let part: StyleSheetPart;
      if (type === Comment || (!depth && (type === CDO || type === CDC))) {
        part = {kind: 'comment', first, end: first + 1, mark: first, colon: -1};
      } else if (depth && type === RightCurlyBracket) {
        depth--;
        part = {kind: 'close', first, end: first, mark: first, colon: -1};
      } else {
        part = this.#readPart(first, depth > 0);
        depth += part.kind === 'open' ? 1 : 0;
      }
      yield part;
      // The "}" that ends a declaration also ends its rule.
      const isLastDeclaration = part.mark > first && this.#types[part.mark] === RightCurlyBracket;
      first = this.skipWhiteSpace(isLastDeclaration ? part.mark : part.mark + 1);
    }
  }

  #readPart(first: number, isNested: boolean): StyleSheetPart {
    const types = this.#types;
    const isAtRule = types[first] === AtKeyword;
    const colon = isNested && !isAtRule ? this.#findColon(first) : -1;
    const mayHoldBraces = colon !== -1 && this.text.startsWith('--', this.#starts[first]);
    const endsAtSemicolon = isNested || isAtRule;
    const open: number[] = [];
    let mark = first;
    for (; mark < types.length; mark++) {
      const type = types[mark];
      if (
        !open.length &&
        ((type === LeftCurlyBracket && !mayHoldBraces) ||
          (type === Semicolon && endsAtSemicolon) ||
          (type === RightCurlyBracket && isNested))
      ) {
        break;
      }
      const closing = CLOSING_BRACKETS.get(type);
      if (closing) {
        open.push(closing);
      } else if (type === open.at(-1)) {
        open.pop();
      }
    }
    const end = mark > first && types[mark - 1] === WhiteSpace ? mark - 1 : mark;
    const kind = types[mark] === LeftCurlyBracket ? 'open' : colon === -1 ? 'statement' : 'declaration';
    return {kind, first, end, mark, colon: kind === 'declaration' ? colon : -1};
  }

  /** A name may have a mark in front of it that hides the declaration from all but some old browsers. */
  #findColon(first: number): number {
    const name = this.#types[first] === Delim ? first + 1 : first;
    if (this.#types[name] !== Ident) {
      return -1;
    }
    let index = name + 1;
    while (this.#types[index] === WhiteSpace || this.#types[index] === Comment) {
      index++;
    }
    return this.#types[index] === Colon ? index : -1;
  }
}
