import {type Options, Parser, type Program, type TokenType} from 'acorn';

/** The language that is read everywhere here. What a console or a function body may hold is no error. */
export const LANGUAGE = {
  ecmaVersion: 2022,
  allowAwaitOutsideFunction: true,
  allowReturnOutsideFunction: true,
} as const satisfies Options;

export const lineComment: TokenType = {label: 'line comment', keyword: undefined};
export const blockComment: TokenType = {label: 'block comment', keyword: undefined};

/** Tokens and comments in the order of the source, in columns: a long script has millions of them. */
export class TokenList {
  readonly types: TokenType[] = [];
  readonly starts: number[] = [];
  readonly ends: number[] = [];

  add(type: TokenType, start: number, end: number): void {
    this.types.push(type);
    this.starts.push(start);
    this.ends.push(end);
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
