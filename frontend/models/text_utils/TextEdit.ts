import {type ChangeDesc, ChangeSet, type ChangeSpec, MapMode, Text} from '@codemirror/state';
import {layoutChanges} from './layoutChanges.ts';
import {charDiff, Operation} from './TextDiff.ts';

/** A position in a text. Without a column, it is a whole line. */
export interface TextPosition {
  lineNumber: number;
  columnNumber?: number;
}

/** What has changed between two versions of a text. It tells where code has gone. */
export class TextEdit {
  readonly before: Text;
  readonly after: Text;
  readonly changes: ChangeSet;
  #diff?: ChangeSet;

  constructor(before: Text, changes: ChangeSet, after: Text) {
    this.before = before;
    this.after = after;
    this.changes = changes;
  }

  /** For two versions of which nobody knows how one became the other. */
  static between(before: Text, after: Text): TextEdit {
    return new TextEdit(before, diff(before, after), after);
  }

  get isEmpty(): boolean {
    return this.before.eq(this.after);
  }

  /** This edit and the next one as a single edit. The text may have been replaced between them. */
  followedBy(next: TextEdit): TextEdit {
    return next.before.eq(this.after)
      ? new TextEdit(this.before, this.changes.compose(next.changes), next.after)
      : TextEdit.between(this.before, next.after);
  }

  /** This edit if it has led to the content, and otherwise the one that does. */
  endingWith(content: string): TextEdit {
    const text = toText(content);
    return text.eq(this.after) ? this : TextEdit.between(this.before, text);
  }

  /** Makes the same edit in another version of the text. */
  appliedTo(version: Text): Text {
    return this.changes.map(diff(this.before, version)).apply(version);
  }

  /** Where the code at the position is after the edit. */
  place<T extends TextPosition>(position: T): T {
    const {before, after} = this;
    const line = before.line(Math.min(position.lineNumber + 1, before.lines));
    // An insertion between the indentation and the code moves the code.
    const column = position.columnNumber || Math.max(0, line.text.search(/\S/));
    const offset = this.#offsetAfter(line.from + Math.min(column, line.length));
    const {number, from, text} = after.lineAt(offset);
    const start = Math.max(0, text.search(/\S/));
    // The beginning of a line stays one, as a source map may know no other position before the end of its statement.
    const isWholeLine = position.columnNumber === undefined || (position.columnNumber === 0 && offset - from <= start);
    const columnNumber = isWholeLine ? position.columnNumber : Math.max(offset - from, start);
    return {...position, lineNumber: number - 1, columnNumber};
  }

  /** The lines of code that are the same in both texts: their numbers after the edit by those before it. */
  keptLines(): Map<number, number> {
    const {before, after} = this;
    const kept = new Map<number, number>();
    for (let number = 1; number <= before.lines; number++) {
      const {from, text} = before.line(number);
      const indentation = text.search(/\S/);
      const offset = indentation < 0 ? null : this.changes.mapPos(from + indentation, 1, MapMode.TrackAfter);
      const line = offset === null ? undefined : after.lineAt(offset);
      if (line?.text === text) {
        kept.set(number - 1, line.number - 1);
      }
    }
    return kept;
  }

  #offsetAfter(offset: number): number {
    const moved = this.changes.mapPos(offset, 1, MapMode.TrackDel);
    if (moved !== null) {
      return moved;
    }
    // Deleted code may be back: after an undo, or because a new version was pasted over the whole text.
    this.#diff ??= diff(this.before, this.after);
    const found = this.#diff.mapPos(offset, 1, MapMode.TrackAfter);
    return found ?? this.#offsetWherePasted(offset, this.#diff.invertedDesc) ?? this.#diff.mapPos(offset, 1);
  }

  /** A function may have been moved within the text. Null unless a single new line has the same code. */
  #offsetWherePasted(offset: number, origin: ChangeDesc): number | null {
    const {from, text} = this.before.lineAt(offset);
    const code = text.trim();
    const places: number[] = [];
    let start = 0;
    for (const line of this.after.iterLines()) {
      const place = start + line.indexOf(code);
      if (line.trim() === code && origin.mapPos(place, 1, MapMode.TrackAfter) === null) {
        places.push(place);
      }
      start += line.length + 1;
    }
    return places.length === 1 ? places[0] + offset - from - text.indexOf(code) : null;
  }
}

export function toText(content: string): Text {
  return Text.of(content.split(/\r\n?|\n/));
}

function diff(before: Text, after: Text): ChangeSet {
  const [old, current] = [String(before), String(after)];
  const layout = layoutChanges(old, current);
  if (layout.every(({from, to, insert}) => !(old.slice(from, to) + insert).trim())) {
    return ChangeSet.of(layout, before.length);
  }
  const changes: ChangeSpec[] = [];
  let offset = 0;
  for (const [operation, text] of charDiff(old, current, true)) {
    if (operation === Operation.Insert) {
      changes.push({from: offset, insert: text});
    } else {
      const from = offset;
      offset += text.length;
      if (operation === Operation.Delete) {
        changes.push({from, to: offset});
      }
    }
  }
  return ChangeSet.of(changes, before.length);
}
