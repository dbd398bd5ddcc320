/*
 * Keeps a set of gutter markers, one at the start of each line that can't take a breakpoint. The
 * set begins with given offsets, grows by an effect, and is asked per line.
 */
import {type EditorState, type Extension, type Line, RangeSet, StateEffect, StateField} from '@codemirror/state';
import {GutterMarker, gutterLineClass} from '@codemirror/view';

class NonBreakableLine extends GutterMarker {
  override elementClass = 'cm-nonBreakableLine';
}

const marker = new NonBreakableLine();

/** Marks the lines that start at these offsets: no breakpoint can be there. */
export const addNonBreakableLines = StateEffect.define<readonly number[]>();

const marksAt = (offsets: readonly number[]) => offsets.map(offset => marker.range(offset));

const field = StateField.define<RangeSet<GutterMarker>>({
  create: () => RangeSet.empty,
  update(marks, transaction) {
    // Moves the markers along with edits before adding new ones, whose offsets refer to the
    // changed document.
    let updated = marks.map(transaction.changes);
    for (const effect of transaction.effects) {
      if (effect.is(addNonBreakableLines)) {
        updated = updated.update({add: marksAt(effect.value), sort: true});
      }
    }
    return updated;
  },
  provide: marks => gutterLineClass.from(marks),
});

/**
 * The offsets must be in ascending order, as they aren't sorted here.
 */
export function nonBreakableLines(offsets: readonly number[]): Extension {
  return field.init(() => RangeSet.of(marksAt(offsets)));
}

export function isBreakableLine(state: EditorState, {from}: Line): boolean {
  let isBreakable = true;
  // Without the field, every line counts as breakable.
  state.field(field, false)?.between(from, from, start => {
    isBreakable &&= start !== from;
  });
  return isBreakable;
}
