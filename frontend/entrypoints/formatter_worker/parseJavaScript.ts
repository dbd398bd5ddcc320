import {type Options, Parser, type Program, type TokenType, tokTypes} from 'acorn';

/** The parser options for all scripts. They allow what is valid only in a console or in a function body. */
export const LANGUAGE = {
  ecmaVersion: 2022,
  allowAwaitOutsideFunction: true,
  allowReturnOutsideFunction: true,
} as const satisfies Options;

export const lineComment: TokenType = {label: 'line comment', keyword: undefined};
export const blockComment: TokenType = {label: 'block comment', keyword: undefined};

const types = [...Object.values(tokTypes), lineComment, blockComment];
const typeNumbers = new Map(types.map((type, number) => [type, number]));

/** Tokens and comments in the order of the source, packed: a long script has millions of them. */
export class TokenList {
  /** Three numbers each: the type's, the start and the end. */
  #numbers = new Uint32Array(3 * 1024);
  length = 0;

  add(type: TokenType, start: number, end: number): void {
    const index = 3 * this.length++;
    if (index === this.#numbers.length) {
      const numbers = this.#numbers;
      this.#numbers = new Uint32Array(2 * index);
      this.#numbers.set(numbers);
    }
    this.#numbers[index] = typeNumbers.get(type)!;
    this.#numbers[index + 1] = start;
    this.#numbers[index + 2] = end;
  }

  type(index: number): TokenType {
    return types[this.#numbers[3 * index]];
  }

  start(index: number): number {
    return this.#numbers[3 * index + 1];
  }

  end(index: number): number {
    return this.#numbers[3 * index + 2];
  }
}

/** What the parser lets its extensions use. */
interface ExtensibleParser extends Parser {
  type: TokenType;
  start: number;
  end: number;
  next(ignoreEscapeSequenceInKeyword?: boolean): void;
}
const ExtensibleParser = Parser as unknown as new (options: Options, input: string) => ExtensibleParser;

class CollectingParser extends ExtensibleParser {
  declare tokens: TokenList;

  override next(ignoreEscapeSequenceInKeyword?: boolean): void {
    this.tokens.add(this.type, this.start, this.end);
    super.next(ignoreEscapeSequenceInKeyword);
  }
}

/** Parentheses are nodes of their own. The last token marks the end of the text. */
export function parseWithTokens(text: string): {program: Program; tokens: TokenList} {
  const tokens = new TokenList();
  const onComment = (isBlock: boolean, _text: string, start: number, end: number) =>
    tokens.add(isBlock ? blockComment : lineComment, start, end);
  const parser = new CollectingParser(
    {...LANGUAGE, allowImportExportEverywhere: true, allowHashBang: true, preserveParens: true, onComment},
    text,
  );
  parser.tokens = tokens;
  return {program: parser.parse(), tokens};
}
