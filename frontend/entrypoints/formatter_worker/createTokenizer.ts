import CodeMirror from 'virtual:language-modes';

/** What a callback answers to end the tokenizing. */
export const AbortTokenization = Object.freeze({});

/** The style is a list of names with blanks between them, or none; the offsets are those within the text. */
export type TokenCallback = (token: string, style: string | null, start: number, end: number) => unknown;

/** Modes ask for columns to indent by, which nobody does here. In a line of millions of characters each answer is slow. */
class TokenStream extends CodeMirror.StringStream {
  override column(): number {
    return 0;
  }

  override indentation(): number {
    return 0;
  }
}

export type Tokenizer = (text: string, callback: TokenCallback) => void;

/** What a tokenizer was in the middle of at the end of one text, it goes on with in the next. */
export function createTokenizer(mimeType: string): Tokenizer {
  const mode = CodeMirror.getMode({indentUnit: 2}, mimeType);
  if (!mode || mode.name === 'null' || !mode.token) {
    throw new Error(`There is no language mode for ${mimeType}`);
  }
  const state = CodeMirror.startState(mode);
  return (text, callback) => {
    const stream = new TokenStream(text);
    while (!stream.eol()) {
      const style = mode.token(stream, state);
      if (callback(stream.current(), style, stream.start, stream.pos) === AbortTokenization) {
        return;
      }
      stream.start = stream.pos;
    }
  };
}
