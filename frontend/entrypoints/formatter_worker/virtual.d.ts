declare module 'virtual:language-modes' {
  import type {Mode, StringStream} from 'codemirror';

  /** The modes of JavaScript with JSON, and HTML. */
  const CodeMirror: {
    getMode(options: {indentUnit: number}, mimeType: string): Mode<unknown> & {name: string};
    startState(mode: Mode<unknown>): unknown;
    StringStream: new (text: string) => StringStream & {start: number; pos: number};
  };
  export default CodeMirror;
}
