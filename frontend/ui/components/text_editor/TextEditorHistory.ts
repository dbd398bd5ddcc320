import type {CompletionContext, CompletionResult} from '@codemirror/autocomplete';
import {EditorSelection} from '@codemirror/state';
import type {AutocompleteHistory} from './AutocompleteHistory.ts';
import type {TextEditor} from './TextEditor.ts';

/** The edges of glyphs in one line may differ by this many pixels. */
const SAME_LINE = 5;

/** Lets an editor step through a history with the arrow keys and complete from it. */
export class TextEditorHistory {
  readonly #editor: TextEditor;
  readonly #history: AutocompleteHistory;

  constructor(editor: TextEditor, history: AutocompleteHistory) {
    this.#editor = editor;
    this.#history = history;
  }

  /**
   * Goes one entry back (-1) or forward (1). Returns whether the text was replaced; if not, the key keeps its usual
   * effect. With `force` this works from any line, otherwise only from the first or last.
   */
  moveHistory(direction: -1 | 1, force = false): boolean {
    const {editor} = this.#editor;
    const {state} = editor;
    const isBackward = direction === -1;
    if (!force && !this.#isAtEdge(isBackward)) {
      return false;
    }
    const text = isBackward ? this.#history.previous(state.doc.toString()) : this.#history.next();
    if (text === undefined) {
      return false;
    }
    const insert = state.toText(text);
    editor.dispatch({
      changes: {from: 0, to: state.doc.length, insert},
      selection: EditorSelection.cursor(insert.length),
      scrollIntoView: true,
    });
    if (isBackward) {
      editor.dispatch({selection: EditorSelection.cursor(insert.line(1).length), scrollIntoView: true});
    }
    return true;
  }

  /** Whether the cursor is on the first or the last line, as it is wrapped on screen. */
  #isAtEdge(isBackward: boolean): boolean {
    const {editor} = this.#editor;
    const {main} = editor.state.selection;
    if (!main.empty) {
      return false;
    }
    const cursor = editor.coordsAtPos(main.head);
    const edge = editor.coordsAtPos(isBackward ? 0 : editor.state.doc.length);
    if (!cursor || !edge) {
      return true;
    }
    return isBackward ? cursor.top <= edge.top + SAME_LINE : cursor.bottom >= edge.bottom - SAME_LINE;
  }

  /** Offers entries that begin with the whole text. They are ranked below all other completions. */
  historyCompletions(context: CompletionContext): CompletionResult | null {
    const {doc} = context.state;
    if (context.pos !== doc.length || (!doc.length && !context.explicit)) {
      return null;
    }
    const entries = this.#history.matchingEntries(doc.toString());
    if (!entries.size) {
      return null;
    }
    return {
      from: 0,
      to: doc.length,
      options: Array.from(entries, label => ({label, type: 'secondary', boost: -1e5})),
    };
  }
}
