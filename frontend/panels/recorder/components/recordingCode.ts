import {EditorState} from '@codemirror/state';
import {EditorView} from '@codemirror/view';
import {languageFromMIME} from '#ui/components/code_highlighter/CodeHighlighter.ts';
import {baseConfiguration} from '#ui/components/text_editor/config.ts';
import type {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import type {Converter} from '../converters/Converter.ts';
import type {UserFlow} from '../models/Schema.ts';

/** A recording as text in one format, for the editor that shows it. */
export interface RecordingCode {
  document: EditorState;
  /** For each step its first line, counted from 0, and its number of lines. */
  stepLines?: Array<[first: number, count: number]>;
}

export async function generateCode(flow: UserFlow, converter: Converter): Promise<RecordingCode> {
  const [text, sourceMap] = await converter.stringify(flow);
  const language = await languageFromMIME(converter.getMediaType() ?? '');
  const document = EditorState.create({
    doc: text,
    extensions: [
      baseConfiguration(text),
      EditorState.readOnly.of(true),
      EditorView.lineWrapping,
      ...(language ? [language] : []),
    ],
  });
  const places = sourceMap?.slice(1);
  const stepLines =
    places && flow.steps.map((_, index): [number, number] => [places[2 * index], places[2 * index + 1]]);
  return {document, stepLines};
}

/** Selects the lines of a step. */
export function highlightStep(editor: TextEditor, {stepLines}: RecordingCode, index: number, scroll: boolean): void {
  const [first, count] = stepLines?.[index] ?? [];
  const {doc} = editor.state;
  // The line numbers may come from an extension and be wrong.
  if (first === undefined || !count || first + count > doc.lines) {
    return;
  }
  const selection = {anchor: doc.line(first + 1).from, head: doc.line(first + count).to};
  editor.dispatch({selection, ...(scroll && {effects: EditorView.scrollIntoView(selection.anchor, {y: 'nearest'})})});
}
