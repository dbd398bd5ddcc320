/*
 * Displays the untyped rest of the selected completion as a widget behind the cursor. On each view
 * update the plugin works out that text from the completion state and the current line, and keeps
 * it for both the decoration and the key bindings. The keys accept the completion only while such
 * a text is shown.
 */
import {acceptCompletion, completionStatus, selectedCompletion} from '@codemirror/autocomplete';
import {type EditorState, type Extension, Prec} from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  keymap,
  ViewPlugin,
  type ViewUpdate,
  WidgetType,
} from '@codemirror/view';

const WORD_CHARACTER = /[\p{ID_Continue}$]/u;

/** What accepting the selected completion would add at the cursor; the empty text when it would change more. */
function remainingText(state: EditorState): string {
  const completion = completionStatus(state) === 'active' ? selectedCompletion(state) : null;
  const {main} = state.selection;
  if (!completion || typeof completion.apply === 'function' || !main.empty) {
    return '';
  }
  const text = completion.apply ?? completion.label;
  const line = state.doc.lineAt(main.head);
  const before = line.text.slice(0, main.head - line.from);
  const after = line.text.slice(main.head - line.from);
  // A word that goes on after the cursor would run into the hint. At the end of the line `charAt`
  // gives an empty text, which passes.
  if (WORD_CHARACTER.test(after.charAt(0))) {
    return '';
  }
  // Finds the longest start of the completion that the line already ends with. For `x = con` and
  // `console` it goes down from 7 to 3, which leaves `sole`.
  let typed = Math.min(text.length, before.length);
  while (typed && !before.endsWith(text.slice(0, typed))) {
    typed--;
  }
  const isInsideWord = (index: number) =>
    WORD_CHARACTER.test(before.charAt(index - 1)) && WORD_CHARACTER.test(text.charAt(0));
  // The match must begin at a word boundary: `falcon` also ends with `con`, but the `l` before it
  // rules the hint out.
  return isInsideWord(before.length - typed) ? '' : text.slice(typed);
}

class HintWidget extends WidgetType {
  readonly #text: string;

  constructor(text: string) {
    super();
    this.#text = text;
  }

  /**
   * Equal widgets let CodeMirror keep the element it has already drawn.
   */
  override eq(other: HintWidget): boolean {
    return this.#text === other.#text;
  }

  override toDOM(): HTMLElement {
    const element = document.createElement('span');
    element.className = 'cm-completionHint';
    element.textContent = this.#text;
    return element;
  }
}

class HintPlugin {
  text = '';
  decorations: DecorationSet = Decoration.none;

  update({state}: ViewUpdate): void {
    this.text = remainingText(state);
    this.decorations = this.text
      ? Decoration.set(Decoration.widget({widget: new HintWidget(this.text), side: 1}).range(state.selection.main.head))
      : Decoration.none;
  }
}

const hintPlugin = ViewPlugin.fromClass(HintPlugin, {decorations: plugin => plugin.decorations});

const shownHint = (view: EditorView): string => view.plugin(hintPlugin)?.text ?? '';

/**
 * Returns false without a hint, so the keys still move the cursor as usual.
 */
const acceptHint = (view: EditorView): boolean => Boolean(shownHint(view)) && acceptCompletion(view);

/** Shows the rest of the selected completion in grey after the cursor. Moving the cursor into it accepts it. */
export const completionHint: Extension = [
  hintPlugin,
  Prec.highest(
    keymap.of([
      {key: 'ArrowRight', run: acceptHint},
      {key: 'End', run: acceptHint},
    ]),
  ),
];

export function textIncludingHint(view: EditorView): string {
  const {doc, selection} = view.state;
  const {head} = selection.main;
  return doc.sliceString(0, head) + shownHint(view) + doc.sliceString(head);
}
