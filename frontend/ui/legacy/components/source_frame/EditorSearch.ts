import {WorkSlices} from '#core/common/async/WorkSlices.ts';
import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {lowerBound} from '#core/platform/ArrayUtilities.ts';
import {mod} from '#core/platform/NumberUtilities.ts';
import {SearchWorker} from '#models/text_utils/SearchWorker.ts';
import type {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import type {SearchableView, SearchConfig} from '#ui/legacy/views/SearchableView.ts';
import {
  ActiveSearch,
  activeSearch,
  findMatches,
  replacementOf,
  type SearchRegex,
  setActiveSearch,
  type TextMatch,
} from './textSearch.ts';
import {updateEditor} from './updateEditor.ts';

const UIStrings = {
  /** @example {(-+)+x} PH1 */
  searchTookTooLong: 'The search for “{PH1}” took too long and was ended. Use a simpler expression.',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/source_frame/EditorSearch', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** How long a search may hold the page before it goes on in slices. */
const FIRST_SLICE = 50;
/** Only expressions with a repeated group can take practically forever. */
const REPEATED_GROUP = /\)[*+{]/;

/** The matches of a find bar's query in an editor's text. Counting them in a long text takes a while. */
export class EditorSearch {
  searchableView: SearchableView | null = null;
  config: SearchConfig | null = null;
  readonly #editor: TextEditor;
  #regex: SearchRegex | null = null;
  #matches: TextMatch[] = [];
  #currentIndex = -1;
  /** Outlasts the list of matches while that is made anew. */
  #currentMatch: TextMatch | null = null;
  /** The latest search wins. */
  #run = 0;
  /** Tries out a risky expression. */
  #trial: SearchWorker | null = null;
  #endlessQuery: string | null = null;

  constructor(editor: TextEditor) {
    this.#editor = editor;
  }

  /** Jumps to the selected match, if there is one, so that typing on stays where the first letters were found. */
  perform(config: SearchConfig, shouldJump: boolean, jumpBackwards = false): void {
    this.#currentMatch = null;
    void this.#find(config, () => {
      if (!this.#matches.length || !shouldJump) {
        this.#highlightMatches();
      } else if (jumpBackwards) {
        this.jumpToPrevious();
      } else {
        this.jumpTo(this.#indexFrom(this.#editor.state.selection.main.from));
      }
    });
  }

  /** Searches the text that has replaced the one before. The current match stays if it is still there. */
  refresh(): void {
    if (!this.config) {
      return;
    }
    void this.#find(this.config, () => {
      const current = this.#currentMatch;
      const index = current ? this.#indexFrom(current.from) : -1;
      if (current && this.#matches[index]?.from === current.from && this.#matches[index].to === current.to) {
        this.#currentIndex = index;
        this.searchableView?.updateCurrentMatchIndex(index);
      }
      this.#highlightMatches();
    });
  }

  /** Calls back at once for most texts, and never if the search is given up. */
  async #find(config: SearchConfig, onFound: () => void): Promise<void> {
    const run = ++this.#run;
    this.#trial?.end();
    const search = config.toSearchRegex(true);
    this.config = config;
    this.#regex = search;
    this.#matches = [];
    this.#currentIndex = -1;
    this.#endlessQuery = null;

    if (search.fromQuery && REPEATED_GROUP.test(search.regex.source)) {
      const endsInTime = await this.#tryOut(search.regex);
      if (run !== this.#run) {
        return;
      }
      if (!endsInTime) {
        this.#endlessQuery = config.query;
        Console.instance().warn(i18nString(UIStrings.searchTookTooLong, {PH1: config.query}));
        this.searchableView?.updateSearchMatchesCount(0);
        this.#highlight(null);
        return;
      }
    }
    const matches: TextMatch[] = [];
    const slices = new WorkSlices(FIRST_SLICE);
    let steps = 0;
    for (const match of findMatches(this.#editor.state.doc, search.regex)) {
      if (match) {
        matches.push(match);
      }
      if ((!match || ++steps % 1000 === 0) && slices.isOver()) {
        await slices.next();
        if (run !== this.#run) {
          return;
        }
      }
    }

    this.#matches = matches;
    this.searchableView?.updateSearchMatchesCount(matches.length);
    onFound();
  }

  async #tryOut({source, ignoreCase}: RegExp): Promise<boolean> {
    const trial = new SearchWorker();
    this.#trial = trial;
    const texts = new Map([['', this.#editor.state.doc.toString()]]);
    const result = await trial.search({texts, query: source, caseSensitive: !ignoreCase, isRegex: true});
    trial.end();
    return 'matches' in result;
  }

  cancel(): void {
    this.#run++;
    this.#trial?.end();
    this.config = null;
    this.#regex = null;
    this.#matches = [];
    this.#currentIndex = -1;
    this.#currentMatch = null;
    this.#highlight(null);
  }

  #highlightMatches(): void {
    const current = this.#matches[this.#currentIndex] ?? null;
    this.#highlight(this.#regex && this.#matches.length ? new ActiveSearch(this.#regex, current) : null);
  }

  #highlight(search: ActiveSearch | null): void {
    if (!ActiveSearch.eq(activeSearch(this.#editor.state), search)) {
      updateEditor(this.#editor, {effects: setActiveSearch.of(search)});
    }
  }

  /** The index of the first match that starts at the offset or behind it. */
  #indexFrom(offset: number): number {
    return lowerBound(this.#matches, offset, (needle, match) => needle - match.from);
  }

  /** Starts at the cursor. */
  jumpToNext(): void {
    this.jumpTo(this.#indexFrom(this.#editor.state.selection.main.to));
  }

  jumpToPrevious(): void {
    this.jumpTo(this.#indexFrom(this.#editor.state.selection.main.from) - 1);
  }

  jumpToLast(): void {
    this.jumpTo(-1);
  }

  /** An index beyond either end wraps around. */
  jumpTo(index: number): void {
    if (!this.#matches.length || !this.#regex) {
      return;
    }
    this.#currentIndex = mod(index, this.#matches.length);
    this.searchableView?.updateCurrentMatchIndex(this.#currentIndex);
    const match = this.#matches[this.#currentIndex];
    this.#currentMatch = match;
    updateEditor(this.#editor, {
      effects: setActiveSearch.of(new ActiveSearch(this.#regex, match)),
      selection: {anchor: match.from, head: match.to},
      scrollIntoView: true,
      userEvent: 'select.search',
    });
  }

  replaceCurrent(replacement: string): void {
    const match = this.#matches[this.#currentIndex];
    if (!match || !this.#regex) {
      return;
    }
    const insert = replacementOf(this.#editor.state.doc, match, this.#regex, replacement);
    updateEditor(this.#editor, {
      changes: {from: match.from, to: match.to, insert},
      selection: {anchor: match.from + insert.length},
      userEvent: 'input.replace',
    });
  }

  replaceAll(config: SearchConfig, replacement: string): void {
    if (config.query === this.#endlessQuery) {
      return;
    }
    const {doc} = this.#editor.state;
    const search = config.toSearchRegex(true);
    const changes = [...findMatches(doc, search.regex)]
      .filter(match => match !== null)
      .map(match => ({...match, insert: replacementOf(doc, match, search, replacement)}));
    if (changes.length) {
      updateEditor(this.#editor, {changes, scrollIntoView: true, userEvent: 'input.replace.all'});
    }
  }
}
