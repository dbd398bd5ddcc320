/*
 * Finds matches in a document, fills in replacements and highlights the active search in an
 * editor. `setActiveSearch` puts a search into a state field, which moves the current range along
 * with edits; the view plugin then marks the matches in the visible ranges. `findMatches` goes
 * through the whole document instead, but both work line by line, so no match spans a line break.
 * Patterns must be global, since the `exec` loop and `matchAll` depend on it.
 */
import {
  type ChangeDesc,
  type EditorState,
  type Extension,
  type Range,
  StateEffect,
  StateField,
  type Text,
} from '@codemirror/state';
import {Decoration, type DecorationSet, EditorView, ViewPlugin, type ViewUpdate} from '@codemirror/view';

/** Between two offsets of the document; never empty. */
export interface TextMatch {
  from: number;
  /**
   * Exclusive: three characters at offset 10 go from 10 to 13.
   */
  to: number;
}

/** A compiled search; `fromQuery` tells that the user wrote a pattern. */
export interface SearchRegex {
  regex: RegExp;
  fromQuery: boolean;
}

/** How much text is searched before the time is checked again. */
const STRETCH = 100_000;

/**
 * Yields every match of a global pattern, line by line. It also yields null now and then, so that a long search can be
 * interrupted.
 */
export function* findMatches(document: Text, regex: RegExp): Generator<TextMatch | null> {
  // A copy keeps the caller's `lastIndex` untouched, also while the generator is suspended.
  const pattern = new RegExp(regex);
  let lineStart = 0;
  let searched = 0;
  for (const line of document.iterLines()) {
    pattern.lastIndex = 0;
    for (let match = pattern.exec(line); match; match = pattern.exec(line)) {
      const [{length}] = match;
      if (length) {
        yield {from: lineStart + match.index, to: lineStart + match.index + length};
      } else {
        // An empty match doesn't move `lastIndex`; without this step the loop would find it
        // forever.
        pattern.lastIndex++;
      }
    }
    // A line break counts as one character: after a line of 5 characters at 0, the next starts at
    // 6.
    lineStart += line.length + 1;
    if (lineStart - searched > STRETCH) {
      searched = lineStart;
      yield null;
    }
  }
}

/** The replacement for a match. References to the pattern's groups are filled in. */
export function replacementOf(document: Text, match: TextMatch, search: SearchRegex, replacement: string): string {
  if (!search.fromQuery) {
    return replacement;
  }
  const line = document.lineAt(match.from);
  // The pattern runs again on the whole line, fixed to the match's start by the sticky flag. On
  // the matched text alone, lookarounds and `\b` would miss their surroundings.
  const regex = new RegExp(search.regex, `${search.regex.flags.replace(/[gy]/g, '')}y`);
  regex.lastIndex = match.from - line.from;
  const found = regex.exec(line.text);
  if (!found) {
    return replacement;
  }
  // A numbered group that took no part gives an empty text, while `$0` and numbers beyond the last
  // group stay as typed. For `(a)(b)?` on "a", `$1-$2-$3` becomes `a--$3`.
  return replacement.replace(/\$(?:([$&])|(\d\d?)|<([^>]*)>)/g, (placeholder, sign, number, name) => {
    if (sign) {
      return sign === '$' ? '$' : found[0];
    }
    if (name !== undefined) {
      return found.groups ? (found.groups[name] ?? '') : placeholder;
    }
    return Number(number) && Number(number) < found.length ? (found[Number(number)] ?? '') : placeholder;
  });
}

/** What an editor highlights: all matches of the pattern, and the current one among them. */
export class ActiveSearch {
  readonly regexp: SearchRegex;
  readonly currentRange: TextMatch | null;

  constructor(regexp: SearchRegex, currentRange: TextMatch | null) {
    this.regexp = regexp;
    this.currentRange = currentRange;
  }

  /**
   * Two characters inserted before a range from 5 to 8 move it to 7 and 10.
   */
  map(change: ChangeDesc): ActiveSearch {
    return change.empty || !this.currentRange
      ? this
      : new ActiveSearch(this.regexp, {
          from: change.mapPos(this.currentRange.from),
          to: change.mapPos(this.currentRange.to),
        });
  }

  /**
   * Regexes are objects, so their source and flags are compared as text. `fromQuery` is left out,
   * as it has no effect on highlighting.
   */
  static eq(a: ActiveSearch | null, b: ActiveSearch | null): boolean {
    return (
      a === b ||
      (a !== null &&
        b !== null &&
        a.currentRange?.from === b.currentRange?.from &&
        a.currentRange?.to === b.currentRange?.to &&
        String(a.regexp.regex) === String(b.regexp.regex))
    );
  }
}

export const setActiveSearch = StateEffect.define<ActiveSearch | null>({
  map: (search, change) => search?.map(change) ?? null,
});

const field = StateField.define<ActiveSearch | null>({
  create: () => null,
  // The old search is mapped through the changes, but a new one from an effect is taken as it is,
  // so its range must fit the changed document. The last effect wins.
  update: (search, transaction) =>
    transaction.effects.reduce(
      (updated, effect) => (effect.is(setActiveSearch) ? effect.value : updated),
      search?.map(transaction.changes) ?? null,
    ),
  compare: ActiveSearch.eq,
});

/**
 * With `false`, an editor without the field gives null instead of throwing.
 */
export const activeSearch = (state: EditorState): ActiveSearch | null => state.field(field, false) ?? null;

const matchMark = Decoration.mark({class: 'cm-searchMatch'});
const currentMatchMark = Decoration.mark({class: 'cm-searchMatch cm-searchMatch-selected'});
/** In a long line, only this many characters around the visible part are searched. */
const CONTEXT = 1000;

function decorateVisibleMatches({state, visibleRanges}: EditorView): DecorationSet {
  const search = activeSearch(state);
  if (!search) {
    return Decoration.none;
  }
  const {currentRange} = search;
  const marks: Array<Range<Decoration>> = [];
  // The end of the last mark. It keeps marks sorted, as `Decoration.set` requires, and free of
  // overlaps when visible ranges share a line.
  let end = 0;
  for (const visible of visibleRanges) {
    let position = Math.max(visible.from, end);
    while (position <= visible.to) {
      const line = state.doc.lineAt(position);
      // If 50,000 to 50,200 of a long line is visible, 49,000 to 51,200 is searched. Match indexes
      // are relative to this slice.
      const from = Math.max(line.from, position - CONTEXT);
      const to = Math.min(line.to, visible.to + CONTEXT);
      for (const match of line.text.slice(from - line.from, to - line.from).matchAll(search.regexp.regex)) {
        const start = from + match.index;
        if (match[0] && start >= end) {
          end = start + match[0].length;
          const isCurrent = currentRange?.from === start && currentRange.to === end;
          marks.push((isCurrent ? currentMatchMark : matchMark).range(start, end));
        }
      }
      position = line.to + 1;
    }
  }
  return Decoration.set(marks);
}

const highlighter = ViewPlugin.fromClass(
  class {
    decorations: DecorationSet;

    constructor(view: EditorView) {
      this.decorations = decorateVisibleMatches(view);
    }

    update({view, startState, state, viewportChanged, docChanged}: ViewUpdate): void {
      // Identity is enough, because the field keeps its old object while `ActiveSearch.eq` finds
      // no difference.
      if (viewportChanged || docChanged || activeSearch(startState) !== activeSearch(state)) {
        this.decorations = decorateVisibleMatches(view);
      }
    }
  },
  {decorations: plugin => plugin.decorations},
);

export const searchHighlighting: Extension = [
  field,
  highlighter,
  EditorView.theme({
    '.cm-searchMatch': {
      color: 'var(--sys-color-on-yellow-container)',
      backgroundColor: 'var(--sys-color-yellow-container)',
      outline: '1px solid var(--sys-color-yellow-bright)',
      borderRadius: 'var(--sys-shape-corner-extra-small)',
    },
    '.cm-searchMatch-selected': {
      color: 'var(--ref-palette-neutral0)',
      backgroundColor: 'var(--sys-color-yellow-bright)',
    },
    '.cm-searchMatch-selected *': {color: 'inherit'},
  }),
];
