import type {TransactionSpec} from '@codemirror/state';
import type {TextEditor} from '#ui/components/text_editor/TextEditor.ts';

/** An editor that is off the page has a state, but no view to dispatch to. */
export function updateEditor(textEditor: TextEditor, transaction: TransactionSpec): void {
  if (textEditor.isConnected) {
    textEditor.dispatch(transaction);
  } else {
    textEditor.state = textEditor.state.update(transaction).state;
  }
}
