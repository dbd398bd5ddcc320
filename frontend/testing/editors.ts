import {EditorState, type Extension} from '@codemirror/state';
import {baseConfiguration} from '#ui/components/text_editor/config.ts';
import {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {setUpPage} from './page.ts';

/** What editors follow, at its defaults. */
export const EDITOR_SETTINGS = {
  'text-editor-tab-moves-focus': false,
  'text-editor-auto-detect-indent': true,
  'text-editor-autocompletion': true,
  'text-editor-bracket-closing': true,
  'text-editor-bracket-matching': true,
  'text-editor-code-folding': true,
  'text-editor-indent': '    ',
  'show-whitespaces-in-editor': 'original',
  'allow-scroll-past-eof': true,
  'dom-word-wrap': true,
  'auto-pretty-print-minified': true,
};

export function setUpPageForEditors(settings: Record<string, unknown> = {}): void {
  setUpPage({...EDITOR_SETTINGS, ...settings});
}

/** An editor on the page, focused, with the cursor at the end. */
export function openEditor(doc = '', extensions: Extension = []): TextEditor {
  const editor = new TextEditor(EditorState.create({doc, extensions: [extensions, baseConfiguration(doc)]}));
  editor.style.display = 'block';
  document.body.append(editor);
  editor.dispatch({selection: {anchor: editor.state.doc.length}});
  editor.focus();
  return editor;
}
