/*
 * Puts a CodeMirror editor into the row's list item and reports its outcome once through the
 * callback. Mod-Enter, moving the focus elsewhere and the handle's commit keep the text, while
 * Escape and cancel drop it. All of them go through one closing function, which takes the editor
 * down before the callback runs.
 */
import {html} from '@codemirror/lang-html';
import {EditorState, Prec} from '@codemirror/state';
import {EditorView, keymap} from '@codemirror/view';
import {autocompletion, baseConfiguration, closeBrackets, domWordWrap} from '#ui/components/text_editor/config.ts';
import {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {continueTyping} from '#ui/legacy/dom/typing.ts';
import type {ElementsTreeElement} from './ElementsTreeElement.ts';
import {markupWithEntities} from './entities.ts';
import type {EditHandle} from './RowEditor.ts';

/**
 * In pixels, taken off the width that remains after the row's indent.
 */
const RIGHT_MARGIN = 30;

/** Shows the markup in an editor in place of the row and its children. `closed` gets null when nothing has changed. */
export function openHTMLEditor(
  row: ElementsTreeElement,
  markup: string,
  closed: (changed: string | null) => void,
): EditHandle {
  const outline = row.outline()!;
  const item = row.listItemElement;
  const container = item.createChild('div', 'source-code elements-tree-editor');
  item.classList.add('editing-html');
  let isOpen = true;

  const close = (commit: boolean, takeFocus = true): boolean => {
    // Several events can ask to close, such as a key and then the loss of focus that it causes.
    // Only the first one has an effect, so the callback runs once.
    if (isOpen) {
      isOpen = false;
      const {doc} = editor.state;
      container.remove();
      item.classList.remove('editing-html');
      // When the focus has already gone elsewhere, it must not be pulled back to the tree.
      if (takeFocus) {
        outline.focus();
      }
      // The comparison is with the text as first shown, entities included, so writing a no-break
      // space as &nbsp; doesn't count as a change by itself.
      closed(commit && !doc.eq(state.doc) ? doc.toString() : null);
    }
    return true;
  };

  // The parser doesn't decode entities inside script and style, so there they would become part of
  // the code.
  const isRawText =
    row.node().nodeType() === Node.TEXT_NODE && /^(script|style)$/.test(row.node().parentNode?.localName() ?? '');
  const text = isRawText ? markup : markupWithEntities(markup);
  const state = EditorState.create({
    doc: text,
    extensions: [
      Prec.highest(keymap.of([{key: 'Mod-Enter', run: () => close(true)}])),
      baseConfiguration(text),
      closeBrackets.instance(),
      autocompletion.instance(),
      html({autoCloseTags: false, selfClosingTags: true}),
      domWordWrap.instance(),
      // Last, so that Escape closes a list of completions first.
      keymap.of([{key: 'Escape', run: () => close(false)}]),
      EditorView.theme({'&.cm-editor': {maxHeight: '300px'}, '.cm-scroller': {overflowY: 'auto'}}),
    ],
  });
  const editor = container.appendChild(new TextEditor(state));
  container.addEventListener('keydown', event => {
    if (event.key === 'Escape') {
      event.consume(true);
      close(false);
    }
  });
  container.addEventListener('focusout', ({relatedTarget}) => {
    // `relatedTarget` is null when the whole window loses the focus.
    if (relatedTarget && !container.contains(relatedTarget as Node)) {
      // Removing the editor right now would abort the focus change.
      setTimeout(() => close(true, false));
    }
  });
  // The width is set by hand, so the holder of the handle has to call this again when the
  // outline's visible width changes.
  const resize = (): void => {
    container.style.width = `${outline.visibleWidth() - row.indent - RIGHT_MARGIN}px`;
  };
  resize();
  editor.focus();
  continueTyping();
  return {commit: () => close(true), cancel: () => close(false), resize};
}
