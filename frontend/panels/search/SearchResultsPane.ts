/*
 * Shows search results as a tree, with a row for each result and, below it, rows for its matches.
 * The pane wraps each result it is given in a `SearchResultsTreeElement` and decides from a
 * running total of matches whether to expand it. Match rows are made when a result is first
 * expanded, and beyond a limit a single row offers the rest. Pressing Enter on a match hands its
 * revealable object to `reveal`. Results are never taken out of a pane, so each search needs a
 * pane of its own.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {SearchConfig} from '#models/workspace/SearchConfig.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {highlightedSearchResultClassName, highlightRangesWithStyleClass} from '#ui/legacy/dom/Highlighting.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {lineSegmentForMatch, lineSegmentForQueries} from './lineSegments.ts';
import type {SearchResult} from './SearchScope.ts';
import styles from './searchResultsPane.css?inline';

const UIStrings = {
  matchesCountS: 'Matches Count {PH1}',
  lineS: 'Line {PH1}',
  showDMore: 'Show {PH1} more',
} as const;
const str_ = i18n.registerUIStrings('panels/search/SearchResultsPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Results are expanded until those above have this many matches together. */
export const matchesExpandedByDefault = 200;
export const matchesShownAtOnce = 20;

/** What a search found: a row for each result, and below it one for each matching line. */
export class SearchResultsPane extends VBox {
  readonly #searchConfig: SearchConfig;
  readonly #treeOutline = new TreeOutlineInShadow();
  readonly #treeElements: SearchResultsTreeElement[] = [];
  /**
   * Sum of the matches of all results added so far, including those that were left collapsed.
   */
  #matchesExpandedCount = 0;

  constructor(searchConfig: SearchConfig) {
    super(true);
    this.#searchConfig = searchConfig;
    // The tree has its own shadow root, so the styles for the rows are registered on it rather
    // than on the pane.
    this.#treeOutline.registerRequiredCSS(styles);
    this.#treeOutline.hideOverflow();
    this.contentElement.append(this.#treeOutline.element);
  }

  /**
   * The total is compared before the new result is counted. Results with 21, 200 and 1 matches
   * meet totals of 0, 21 and 221, so the first two are expanded and the third stays closed.
   */
  addSearchResult(searchResult: SearchResult): void {
    const treeElement = new SearchResultsTreeElement(this.#searchConfig, searchResult);
    this.#treeElements.push(treeElement);
    this.#treeOutline.appendChild(treeElement);
    // Results keep arriving while the user may already be moving through the tree, so a new one is
    // selected only if no row is.
    if (!this.#treeOutline.selectedTreeElement) {
      treeElement.select(true);
    }
    if (this.#matchesExpandedCount < matchesExpandedByDefault) {
      treeElement.expand();
    }
    this.#matchesExpandedCount += searchResult.matchesCount();
  }

  showAllMatches(): void {
    for (const treeElement of this.#treeElements) {
      treeElement.expand();
      // Expanding may just have built the shortened list; this replaces it with the full one.
      treeElement.showAllMatches();
    }
  }

  collapseAllResults(): void {
    for (const treeElement of this.#treeElements) {
      treeElement.collapse();
    }
  }
}

/**
 * The row of one result. Its children are built at most once by `#build`, or replaced as a whole
 * by `showAllMatches`.
 */
export class SearchResultsTreeElement extends TreeElement {
  readonly #searchConfig: SearchConfig;
  readonly #searchResult: SearchResult;
  #isBuilt = false;

  constructor(searchConfig: SearchConfig, searchResult: SearchResult) {
    super('', true);
    this.#searchConfig = searchConfig;
    this.#searchResult = searchResult;
    this.toggleOnClick = true;
  }

  override onattach(): void {
    const result = this.#searchResult;
    const name = document.createElement('span');
    name.className = 'search-result-file-name';
    name.textContent = result.label();
    name.createChild('span', 'search-result-dash').textContent = '—';
    name.createChild('span', 'search-result-qualifier').textContent = result.description();
    this.title = name;
    this.tooltip = result.description();

    const matchesCount = result.matchesCount();
    const count = this.listItemElement.createChild('span', 'search-result-matches-count');
    count.textContent = String(matchesCount);
    ARIAUtils.setLabel(count, i18nString(UIStrings.matchesCountS, {PH1: matchesCount}));
    this.listItemElement.classList.add('search-result');
    if (this.expanded) {
      this.#build();
    }
  }

  override onexpand(): void {
    this.#build();
  }

  /**
   * Reached from both `onattach` and `onexpand`, and again whenever a collapsed row is reopened.
   * The flag keeps the matches from being appended a second time.
   */
  #build(): void {
    if (this.#isBuilt) {
      return;
    }
    this.#isBuilt = true;
    const matchesCount = this.#searchResult.matchesCount();
    if (matchesCount <= matchesShownAtOnce) {
      this.#appendMatches(0, matchesCount);
      return;
    }
    // One place is given up to the row for the rest, which therefore stands for at least two
    // matches: 20 matches are all listed, while 21 give 19 rows and "Show 2 more".
    const shown = matchesShownAtOnce - 1;
    this.#appendMatches(0, shown);
    const rest = new TreeElement(i18nString(UIStrings.showDMore, {PH1: matchesCount - shown}));
    this.appendChild(rest);
    rest.listItemElement.classList.add('show-more-matches');
    rest.onselect = () => {
      // The row removes itself first, so the match at index 19 follows directly on the one at
      // index 18.
      this.removeChild(rest);
      this.#appendMatches(shown, matchesCount);
      return false;
    };
  }

  showAllMatches(): void {
    // Set even if nothing was built yet, because a later `#build` would otherwise append the first
    // matches again after the full list.
    this.#isBuilt = true;
    this.removeChildren();
    this.#appendMatches(0, this.#searchResult.matchesCount());
  }

  #appendMatches(from: number, to: number): void {
    for (let index = from; index < to; index++) {
      this.appendChild(this.#createMatch(index));
    }
  }

  /**
   * `index` runs from 0 to one less than `matchesCount()`. The same index is used for the line,
   * the position, the label and the revealable object, so they have to agree in the result.
   */
  #createMatch(index: number): TreeElement {
    const result = this.#searchResult;
    const line = result.matchLineContent(index);
    // Both values are needed to mark the match. If either is missing, the ranges come from looking
    // for the queries in the line.
    const [offset, length] = [result.matchColumn(index), result.matchLength(index)];
    const {text, ranges} =
      offset === undefined || length === undefined
        ? lineSegmentForQueries(line, this.#searchConfig)
        : lineSegmentForMatch(line, {offset, length});

    const revealable = result.matchRevealable(index);
    const link = Linkifier.linkifyRevealable(revealable, '', undefined, undefined, 'search-match-link', 'search-match');
    link.tabIndex = 0;
    const label = result.matchLabel(index);
    const number = link.createChild('span', 'search-match-line-number');
    number.textContent = String(label);
    ARIAUtils.setLabel(number, Number.isNaN(Number(label)) ? String(label) : i18nString(UIStrings.lineS, {PH1: label}));
    const content = link.createChild('span', 'search-match-content');
    // In a narrow pane the text before the match is cut, so that the match stays visible.
    const matchStart = ranges[0]?.offset ?? 0;
    // With the text "let foo = 1" and a first range at offset 4, the prefix is "let " and the
    // other span "foo = 1". Without ranges the prefix is empty.
    content.createChild('span', 'search-match-prefix').createChild('span').textContent = text.slice(0, matchStart);
    content.createChild('span', 'search-match-text').textContent = text.slice(matchStart);
    ARIAUtils.setLabel(content, `${text} line`);
    // The ranges count from the start of `text`. They fit `content` because its two spans together
    // hold exactly that text, so this has to follow both.
    highlightRangesWithStyleClass(content, ranges, highlightedSearchResultClassName);

    const match = new TreeElement(link);
    match.tooltip = text;
    match.listItemElement.classList.add('search-match');
    match.onenter = () => {
      void reveal(revealable);
      return true;
    };
    return match;
  }
}
