/*
 * Keeps one decoration set in the editor state. `set` sends a private effect that swaps the set,
 * and other transactions move it along with their changes. Each instance defines its own effect
 * and field, so several can share an editor.
 */
import {type Extension, StateEffect, StateField} from '@codemirror/state';
import {Decoration, type DecorationSet, EditorView} from '@codemirror/view';
import type {ScriptEditor} from './ScriptEditor.ts';

/** Decorations that are replaced as a whole and follow edits in between. They leave the editor with the extension. */
export class DecorationField {
  readonly #editor: ScriptEditor;
  readonly #replace = StateEffect.define<DecorationSet>();
  readonly #field = StateField.define<DecorationSet>({
    create: () => Decoration.none,
    update: (decorations, {changes, effects}) =>
      effects.findLast(effect => effect.is(this.#replace))?.value ?? decorations.map(changes),
    provide: field => EditorView.decorations.from(field),
  });

  constructor(editor: ScriptEditor) {
    this.#editor = editor;
  }

  get extension(): Extension {
    return this.#field;
  }

  set(decorations: DecorationSet): void {
    // Replacing nothing with nothing would be an idle transaction. The `false` gives undefined
    // instead of an error if the state lacks the field.
    if (decorations.size || this.#editor.state?.field(this.#field, false)?.size) {
      this.#editor.dispatch(this.#replace.of(decorations));
    }
  }

  clear(): void {
    this.set(Decoration.none);
  }
}
