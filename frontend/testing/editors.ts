import {EditorState, type Extension} from '@codemirror/state';
import {baseConfiguration} from '#ui/components/text_editor/config.ts';
import {TextEditor} from '#ui/components/text_editor/TextEditor.ts';

/** An editor on the page, focused, with the cursor at the end. */
export function openEditor(doc = '', extensions: Extension = []): TextEditor {
  const editor = new TextEditor(EditorState.create({doc, extensions: [extensions, baseConfiguration(doc)]}));
  editor.style.display = 'block';
  document.body.append(editor);
  editor.dispatch({selection: {anchor: editor.state.doc.length}});
  editor.focus();
  return editor;
}
