import {WorkSlices} from '#core/common/async/WorkSlices.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ProgressIndicator} from '#ui/legacy/controls/ProgressIndicator.ts';
import {isScrolledToBottom} from '#ui/legacy/controls/UIUtils.ts';
import type {SearchableView, SearchConfig, SearchProvider} from '#ui/legacy/views/SearchableView.ts';
import type {ConsoleViewMessage} from '../rows/ConsoleViewMessage.ts';
import type {ConsoleViewport} from './ConsoleViewport.ts';

const UIStrings = {
  searching: 'Searching…',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ConsoleSearch', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** How long the search may run before the page draws again, in milliseconds. */
const SLICE = 10;
/** A list of this length is always searched at once. */
const SHORT_LIST = 400;

interface Match {
  row: ConsoleViewMessage;
  /** The index of the row in the visible list. */
  messageIndex: number;
  /** The index of the match within the row. */
  matchIndex: number;
}

export interface SearchedList {
  readonly visibleViewMessages: readonly ConsoleViewMessage[];
}

/** Searches the visible rows in slices, and includes rows that are added during the search. */
export class ConsoleSearch implements SearchProvider {
  currentQuery?: string;
  currentSearchMatches?: number;

  readonly #list: SearchedList;
  readonly #viewport: ConsoleViewport;
  readonly #searchableView: () => SearchableView;
  readonly #showProgress: (indicator: ProgressIndicator) => void;

  #searchRegex: RegExp | null = null;
  #regexMatchRanges: Match[] = [];
  #currentMatchRangeIndex = -1;
  /** The match that is emphasised. Its index may change with the list. */
  #highlightedMatch?: Match;
  /** The jump to make once there is a match. */
  #pendingJump: 'first' | 'last' | null = null;
  /** All rows before this index have been searched. */
  #searchedCount = 0;
  /** All rows with search highlights, whether they are still visible or not. */
  readonly #searchedRows = new Set<ConsoleViewMessage>();
  #lastRemoval = 0;
  #progressIndicator: ProgressIndicator | null = null;
  #sliceTimer = 0;

  constructor(
    list: SearchedList,
    viewport: ConsoleViewport,
    searchableView: () => SearchableView,
    showProgress: (indicator: ProgressIndicator) => void,
  ) {
    this.#list = list;
    this.#viewport = viewport;
    this.#searchableView = searchableView;
    this.#showProgress = showProgress;
  }

  supportsCaseSensitiveSearch(): boolean {
    return true;
  }

  supportsRegexSearch(): boolean {
    return true;
  }

  performSearch(searchConfig: SearchConfig, shouldJump: boolean, jumpBackwards?: boolean): void {
    this.onSearchCanceled();
    this.#searchableView().updateSearchMatchesCount(0);
    this.#searchRegex = searchConfig.toSearchRegex(true).regex;
    this.#pendingJump = shouldJump ? (jumpBackwards ? 'last' : 'first') : null;
    this.#start();
  }

  onSearchCanceled(): void {
    this.#cleanupAfterSearch();
    this.#searchRegex = null;
    void this.#removeFormerHighlights();
    this.#regexMatchRanges = [];
    this.#currentMatchRangeIndex = -1;
    this.#highlightedMatch = undefined;
    this.#pendingJump = null;
  }

  /** Rows in the page are cleaned at once, all others in slices: a long list would delay the next key press. */
  async #removeFormerHighlights(): Promise<void> {
    const removal = ++this.#lastRemoval;
    for (const row of this.#viewport.renderedItems) {
      this.#removeFormerHighlightsOf(row as ConsoleViewMessage);
    }
    const slices = new WorkSlices();
    for (const row of this.#searchedRows) {
      this.#removeFormerHighlightsOf(row);
      if (slices.isOver()) {
        await slices.next();
        if (removal !== this.#lastRemoval) {
          return;
        }
      }
    }
  }

  /** A newer search may already have reached the row. */
  #removeFormerHighlightsOf(row: ConsoleViewMessage): void {
    if (row.searchRegex() !== this.#searchRegex) {
      row.setSearchRegex(null);
      this.#searchedRows.delete(row);
    }
  }

  onSearchClosed(): void {
    if (isScrolledToBottom(this.#viewport.element)) {
      this.#viewport.setStickToBottom(true);
    }
  }

  jumpToNextSearchResult(): void {
    this.#jumpToMatch(this.#currentMatchRangeIndex + 1);
  }

  jumpToPreviousSearchResult(): void {
    this.#jumpToMatch(this.#currentMatchRangeIndex - 1);
  }

  // ---- Changes of the list

  /** A row was added at the end. */
  rowAppended(): void {
    const index = this.#list.visibleViewMessages.length - 1;
    // While a search is running, it will reach the row by itself.
    if (this.#searchRegex && index === this.#searchedCount) {
      this.#searchMessage(index);
    }
  }

  /** Call this once after a batch of new rows was reported. */
  updateMatchesCount(): void {
    const {length} = this.#regexMatchRanges;
    if (!this.#searchRegex || length === this.currentSearchMatches) {
      return;
    }
    this.#searchableView().updateSearchMatchesCount(length);
    // Showing only the count would replace "2 of 5".
    if (this.#currentMatchRangeIndex >= 0 && this.#currentMatchRangeIndex < length) {
      this.#searchableView().updateCurrentMatchIndex(this.#currentMatchRangeIndex);
    }
  }

  /** The list is about to be rebuilt. */
  listReset(): void {
    this.#regexMatchRanges = [];
    this.#searchedCount = Number.POSITIVE_INFINITY;
  }

  /** The list was rebuilt. Rows that were searched before keep their matches, which keeps this fast for long lists. */
  listRebuilt(): void {
    this.#searchedCount = 0;
    if (this.#searchRegex) {
      this.#cleanupAfterSearch();
      this.#start();
    }
  }

  /** The matches went with their rows. */
  listCleared(): void {
    this.#currentMatchRangeIndex = -1;
    this.#highlightedMatch = undefined;
    this.#searchedRows.clear();
  }

  // ---- Searching

  #start(): void {
    this.#regexMatchRanges = [];
    this.#searchedCount = 0;
    this.#innerSearch();
  }

  #innerSearch(): void {
    this.#sliceTimer = 0;
    const rows = this.#list.visibleViewMessages;
    if (this.#progressIndicator?.isCanceled()) {
      // Later rows are searched as they arrive.
      this.#searchedCount = rows.length;
      this.#pendingJump = null;
      this.#cleanupAfterSearch();
      return;
    }
    const start = performance.now();
    const isOver = () => this.#searchedCount >= SHORT_LIST && performance.now() - start > SLICE;
    while (this.#searchedCount < rows.length && !isOver()) {
      this.#searchMessage(this.#searchedCount);
    }
    this.updateMatchesCount();
    if (this.#pendingJump && this.#regexMatchRanges.length) {
      const isLast = this.#pendingJump === 'last';
      this.#pendingJump = null;
      this.#jumpToMatch(isLast ? -1 : 0);
    }
    if (this.#searchedCount >= rows.length) {
      // From here on, a late match must not scroll away what the user is reading.
      this.#pendingJump = null;
      this.#cleanupAfterSearch();
      return;
    }
    if (!this.#progressIndicator) {
      this.#progressIndicator = new ProgressIndicator();
      this.#progressIndicator.setTitle(i18nString(UIStrings.searching));
      this.#progressIndicator.setTotalWork(rows.length);
      this.#showProgress(this.#progressIndicator);
    }
    this.#progressIndicator.setWorked(this.#searchedCount);
    this.#sliceTimer = window.setTimeout(() => this.#innerSearch());
  }

  #searchMessage(messageIndex: number): void {
    const row = this.#list.visibleViewMessages[messageIndex];
    if (row.searchRegex() !== this.#searchRegex) {
      row.setSearchRegex(this.#searchRegex);
      this.#searchedRows.add(row);
    }
    for (let matchIndex = 0; matchIndex < row.searchCount(); matchIndex++) {
      this.#regexMatchRanges.push({row, messageIndex, matchIndex});
    }
    this.#searchedCount = messageIndex + 1;
  }

  #cleanupAfterSearch(): void {
    window.clearTimeout(this.#sliceTimer);
    this.#progressIndicator?.done();
    this.#progressIndicator = null;
  }

  /** Continues at the other end of the list. */
  #jumpToMatch(index: number): void {
    const matches = this.#regexMatchRanges;
    if (!matches.length) {
      return;
    }
    this.#highlightedMatch?.row.setCurrentMatch(-1);
    const current = ((index % matches.length) + matches.length) % matches.length;
    this.#currentMatchRangeIndex = current;
    this.#searchableView().updateCurrentMatchIndex(current);
    const match = matches[current];
    this.#highlightedMatch = match;
    match.row.setCurrentMatch(match.matchIndex);
    // Otherwise new rows would scroll the match away.
    this.#viewport.setStickToBottom(false);
    this.#viewport.scrollItemIntoView(match.messageIndex);
    match.row.searchHighlightNode(match.matchIndex)?.scrollIntoView({block: 'nearest'});
  }
}
