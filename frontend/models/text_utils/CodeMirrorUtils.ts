export type Tokenizer = (text: string, callback: (value: string, style: string | null) => void) => Promise<void>;

/** Calls back with the tokens of a style sheet in order. The parser is loaded when it is first needed. */
export function createCssTokenizer(): Tokenizer {
  return async (text, callback) => {
    const [{StringStream}, {css}] = await Promise.all([
      import('@codemirror/language'),
      import('@codemirror/legacy-modes/mode/css'),
    ]);
    const stream = new StringStream(text, 4, 2);
    const state = css.startState!(2) as {state: string};
    while (!stream.eol()) {
      stream.start = stream.pos;
      let style = css.token(stream, state);
      if (style === 'error' && state.state === 'maybeprop') {
        style = 'property';
      }
      callback(stream.current(), style);
    }
  };
}
