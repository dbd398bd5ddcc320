/*
 * Gives a tree of rows a text search with highlights and a current match. A search walks the tree,
 * has each searchable row mark its own matches, and collects the rows that had some; jumping then
 * moves through this list in a circle. The regular expression, the list and the current index
 * belong together: they are set by a search, used by the jumps and reset on cancel. A match is a
 * row here, so two hits in one row count once. Subclasses supply treeOutline, and without it a
 * search finds nothing.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {mod} from '#core/platform/NumberUtilities.ts';
import {highlightedCurrentSearchResultClassName} from '#ui/legacy/dom/Highlighting.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {TreeOutline} from '#ui/legacy/tree/TreeOutline.ts';
import {SearchableView, type SearchConfig, type SearchProvider} from '#ui/legacy/views/SearchableView.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';

const UIStrings = {find: 'Find'} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/source_frame/SearchedTreeView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A row that highlights search matches in its text. */
export interface SearchedRow extends TreeElement {
  /** Whether anything was found. */
  setSearchRegex(regex: RegExp, additionalCssClassName?: string): boolean;
  revertHighlightChanges(): void;
}

/** Stands for rows that a long list doesn't have yet. */
interface RemainingRows extends TreeElement {
  /** Makes the rows that a search needs. */
  showMatches(regex: RegExp): void;
}

/**
 * Rows are told apart by the methods they have, so a row class takes part in the search just by
 * implementing setSearchRegex.
 */
const isSearched = (row: TreeElement): row is SearchedRow => 'setSearchRegex' in row;
const isRemainder = (row: TreeElement): row is RemainingRows => 'showMatches' in row;

/** A tree with a find bar. Only what has been expanded once is searched. */
export abstract class SearchedTreeView extends VBox implements SearchProvider {
  declare currentQuery?: string;
  declare currentSearchMatches?: number;
  treeOutline: TreeOutline | null = null;
  protected searchableView: SearchableView | null = null;
  protected searchConfig: SearchConfig | null = null;
  protected currentSearchFocusIndex = 0;
  protected currentSearchTreeElements: SearchedRow[] = [];
  /**
   * Kept between calls because a jump has to highlight the old and the new row again with the same
   * expression.
   */
  #regex: RegExp | null = null;

  /**
   * The view needs its searchableView before a search runs, as counts and the current index are
   * reported through it.
   */
  protected static wrap(view: SearchedTreeView): SearchableView {
    const searchableView = new SearchableView(view, null);
    searchableView.setPlaceholder(i18nString(UIStrings.find));
    view.searchableView = searchableView;
    view.show(searchableView.element);
    return searchableView;
  }

  /** Whether the current match is scrolled into view even when the search shouldn't jump. */
  protected get alwaysReveals(): boolean {
    return false;
  }

  supportsCaseSensitiveSearch(): boolean {
    return true;
  }

  supportsRegexSearch(): boolean {
    return true;
  }

  /**
   * Walks lazily from the root in tree order; callers that change the tree meanwhile must copy the
   * rows first.
   */
  *#rows<Row extends TreeElement>(isIncluded: (row: TreeElement) => row is Row): Generator<Row> {
    let row: TreeElement | null = this.treeOutline?.rootElement() ?? null;
    for (; row; row = row.traverseNextTreeElement(false, null, true)) {
      if (isIncluded(row)) {
        yield row;
      }
    }
  }

  performSearch(searchConfig: SearchConfig, shouldJump: boolean, jumpBackwards?: boolean): void {
    // Must be read before the list is replaced, since it lets the new search stay near the row
    // that was current.
    const previousFocus = this.currentSearchTreeElements[this.currentSearchFocusIndex];
    this.#revertHighlights();
    this.searchConfig = searchConfig;
    this.#regex = searchConfig.toSearchRegex(true).regex;
    // The rows are copied into an array first, because showMatches adds rows to the tree that is
    // being walked. It also has to come before the search below, or the added rows would be
    // missed.
    for (const remainder of [...this.#rows(isRemainder)]) {
      remainder.showMatches(this.#regex);
    }
    const found: SearchedRow[] = [];
    let focusIndex = 0;
    for (const row of this.#rows(isSearched)) {
      const hasMatch = row.setSearchRegex(this.#regex);
      if (hasMatch) {
        found.push(row);
      }
      // If the old row still matches, it stays current: as the third match it gets index 2. If
      // not, found.length names the next match to come, and searching backwards takes the one
      // before. Results of -1 or past the end are wrapped in #jumpTo.
      if (row === previousFocus) {
        focusIndex = hasMatch || jumpBackwards ? found.length - 1 : found.length;
      }
    }
    this.currentSearchTreeElements = found;
    this.searchableView?.updateSearchMatchesCount(found.length);
    if (found.length) {
      this.#jumpTo(focusIndex, shouldJump || this.alwaysReveals);
    } else {
      this.currentSearchFocusIndex = 0;
      this.searchableView?.updateCurrentMatchIndex(-1);
    }
  }

  #jumpTo(index: number, shouldReveal: boolean): void {
    const rows = this.currentSearchTreeElements;
    const regex = this.#regex;
    if (!rows.length || !regex) {
      return;
    }
    // Highlighting again without the extra class takes the current mark off the old row. After a
    // new search the index still belongs to the former list and may lie beyond the new one, hence
    // the optional call.
    rows[this.currentSearchFocusIndex]?.setSearchRegex(regex);
    // Wraps both ways: with three rows, index 3 becomes 0 and -1 becomes 2.
    this.currentSearchFocusIndex = mod(index, rows.length);
    const row = rows[this.currentSearchFocusIndex];
    row.setSearchRegex(regex, highlightedCurrentSearchResultClassName);
    if (shouldReveal) {
      row.reveal();
    }
    this.searchableView?.updateCurrentMatchIndex(this.currentSearchFocusIndex);
  }

  jumpToNextSearchResult(): void {
    this.#jumpTo(this.currentSearchFocusIndex + 1, true);
  }

  jumpToPreviousSearchResult(): void {
    this.#jumpTo(this.currentSearchFocusIndex - 1, true);
  }

  #revertHighlights(): void {
    for (const row of this.#rows(isSearched)) {
      row.revertHighlightChanges();
    }
  }

  onSearchCanceled(): void {
    // Needs to come first in the reset, while rows still carry their marks; it goes by the tree
    // and not by the list of matches.
    this.#revertHighlights();
    this.searchConfig = null;
    this.#regex = null;
    this.currentSearchTreeElements = [];
    this.currentSearchFocusIndex = 0;
    this.searchableView?.updateSearchMatchesCount(0);
    this.searchableView?.updateCurrentMatchIndex(0);
  }
}
