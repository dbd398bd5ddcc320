/*
 * Keeps one position in the editor state and draws it as a marked line and token. Effects set or
 * clear the position, edits move it, and a view plugin turns it into decorations with the help of
 * the syntax tree.
 */
import {syntaxTree} from '@codemirror/language';
import {type EditorState, type Extension, MapMode, type Range, StateEffect, StateField} from '@codemirror/state';
import {Decoration, type DecorationSet, type EditorView, ViewPlugin, type ViewUpdate} from '@codemirror/view';
import type {Tree} from '@lezer/common';

export const setHighlightedPosition = StateEffect.define<number>();
export const clearHighlightedPosition = StateEffect.define<void>();

/** Marks the line of one position, and the token that starts there, with these classes. */
export function positionHighlighter(lineClass: string, tokenClass: string): Extension {
  const lineMark = Decoration.line({class: lineClass});
  const tokenMark = Decoration.mark({class: tokenClass});

  // Made anew for each highlighter, while the effects are shared: two highlighters in one editor
  // both follow them.
  const positionField = StateField.define<number | null>({
    create: () => null,
    update(previous, {changes, effects, newDoc}) {
      // Text inserted right at the position goes behind it. If the character after it is deleted,
      // the position becomes null and the marks go.
      let position = previous === null ? null : changes.mapPos(previous, -1, MapMode.TrackAfter);
      for (const effect of effects) {
        if (effect.is(clearHighlightedPosition)) {
          position = null;
        } else if (effect.is(setHighlightedPosition)) {
          // Stays on a character of the new text: with length 10, 12 becomes 9. An empty text
          // gives 0.
          position = Math.max(0, Math.min(effect.value, newDoc.length - 1));
        }
      }
      return position;
    },
  });

  const createMarks = (state: EditorState, tree: Tree): DecorationSet => {
    const position = state.field(positionField);
    if (position === null) {
      return Decoration.none;
    }
    const line = state.doc.lineAt(position);
    const marks: Array<Range<Decoration>> = [lineMark.range(line.from)];
    // Ends the token with its line. On a line from 10 to 20, a node from 14 to 40 is marked from
    // 14 to 20.
    const end = Math.min(line.to, tree.resolveInner(position, 1).to);
    // A mark must not be empty, as it would be at the end of a line.
    if (end > position) {
      marks.push(tokenMark.range(position, end));
    }
    // The ranges must be in order, and the line mark, at the line's start, comes first.
    return Decoration.set(marks);
  };

  class Marker {
    tree: Tree;
    marks: DecorationSet;

    constructor({state}: EditorView) {
      this.tree = syntaxTree(state);
      this.marks = createMarks(state, this.tree);
    }

    update({state, startState, changes}: ViewUpdate): void {
      const tree = syntaxTree(state);
      // Parsing may go on after the text is shown, so a tree of another length can bring a token
      // that wasn't known before.
      if (tree.length !== this.tree.length || state.field(positionField) !== startState.field(positionField)) {
        this.tree = tree;
        this.marks = createMarks(state, tree);
      } else {
        this.marks = this.marks.map(changes);
      }
    }
  }

  return [positionField, ViewPlugin.fromClass(Marker, {decorations: ({marks}) => marks})];
}
