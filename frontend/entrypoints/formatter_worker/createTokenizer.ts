import CodeMirror from 'virtual:language-modes';

/** A callback returns this to stop the tokenizer. */
export const AbortTokenization = Object.freeze({});

/** The style is a list of names with blanks between them, or none; the offsets are those within the text. */
export type TokenCallback = (token: string, style: string | null, start: number, end: number) => unknown;

/** Modes ask for columns only to compute indentation, which isn't needed here and is slow in very long lines. */
class TokenStream extends CodeMirror.StringStream {
  override column(): number {
    return 0;
  }

  override indentation(): number {
    return 0;
  }
}

export type Tokenizer = (text: string, callback: TokenCallback) => void;

/** A tokenizer keeps its state, so a string or comment may continue in the next text. */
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
