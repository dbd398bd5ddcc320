/*
 * Provides the search field with its options and runs each search in two phases, indexing and then
 * searching. `#startSearch` clears the old state, takes a new id and scope and leaves the query in
 * `#pendingSearchConfig`; `#indexingFinished` picks it up and calls `#search`. Results are queued
 * by `#onResult`, added to the pane in batches through the throttler, and completed by
 * `#onFinished`. Both phases share `#progressIndicator`, and callbacks that find it null or carry
 * an old id do nothing. One pane at a time fills the results area, always switched through
 * `#showPane`.
 */
import {type Progress, ProgressProxy} from '#core/common/async/Progress.ts';
import type {Throttler} from '#core/common/async/Throttler.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {isMac} from '#core/host/Platform.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type PlainSearchConfig, SearchConfig} from '#models/workspace/SearchConfig.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ProgressIndicator} from '#ui/legacy/controls/ProgressIndicator.ts';
import {createHistoryInput, setTitle} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {KeyboardShortcut, Keys} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {SearchResultsPane} from './SearchResultsPane.ts';
import type {SearchResult, SearchScope} from './SearchScope.ts';
import styles from './searchView.css?inline';

const UIStrings = {
  find: 'Find',
  enableCaseSensitive: 'Enable case sensitive search',
  disableCaseSensitive: 'Disable case sensitive search',
  enableRegularExpression: 'Enable regular expressions',
  disableRegularExpression: 'Disable regular expressions',
  refresh: 'Refresh',
  clearInput: 'Clear',
  clear: 'Clear search',
  indexing: 'Indexing…',
  searching: 'Searching…',
  indexingInterrupted: 'Indexing interrupted.',
  foundMatchingLineInFile: 'Found 1 matching line in 1 file.',
  foundDMatchingLinesInFile: 'Found {PH1} matching lines in 1 file.',
  foundDMatchingLinesInDFiles: 'Found {PH1} matching lines in {PH2} files.',
  noMatchesFound: 'No matches found',
  nothingMatchedTheQuery: 'Nothing matched your search query',
  searchFinished: 'Search finished.',
  searchInterrupted: 'Search interrupted.',
  typeAndPressSToSearch: 'Type and press {PH1} to search',
  noSearchResult: 'No search results',
} as const;
const str_ = i18n.registerUIStrings('panels/search/SearchView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Searches through many items, such as all files or all requests. Subclasses provide the scope. Searches are numbered,
 * and what an older one still reports is ignored.
 */
export abstract class SearchView extends VBox {
  /**
   * Spaces out the updates of the tree and the counts while results stream in.
   */
  readonly #throttler: Throttler;
  readonly #setting: Setting<PlainSearchConfig>;

  readonly #input: HTMLInputElement;
  readonly #regexButton: Button;
  readonly #matchCaseButton: Button;
  readonly #message: HTMLElement;
  readonly #progressElement: HTMLElement;
  readonly #resultsMessage: HTMLElement;
  readonly #resultsElement: HTMLElement;
  readonly #emptyView: EmptyWidget;
  #searchingView?: EmptyWidget;
  #notFoundView?: EmptyWidget;
  #visiblePane: Widget | null = null;
  /**
   * Set when focus was asked for while the view was hidden; `wasShown` then makes up for it.
   */
  #focusOnShow = false;

  /**
   * Raised by `#startSearch`. Each search passes the id it began with to its callbacks, which
   * compare it with this one.
   */
  #searchId = 1;
  #searchScope: SearchScope | null = null;
  /**
   * Stays true until `#indexingFinished`, even if the search waiting for it is replaced or the
   * view is hidden. While it is true no second indexing is started.
   */
  #isIndexing = false;
  /** The search that starts when indexing ends. */
  #pendingSearchConfig: SearchConfig | null = null;
  #searchConfig: SearchConfig | null = null;
  /**
   * Belongs to the phase that is running, and is null once that phase has ended.
   */
  #progressIndicator: ProgressIndicator | null = null;
  /**
   * Created with the first result of a search and dropped by `#reset`, so null also means that the
   * current search has reported nothing yet.
   */
  #resultsPane: SearchResultsPane | null = null;
  /**
   * Results that were reported but are not yet in the tree or in the counts.
   */
  #pendingResults: SearchResult[] = [];
  #matchesCount = 0;
  /**
   * Number of results with at least one match, shown as the number of files.
   */
  #nonEmptyResultsCount = 0;

  constructor(settingKey: string, throttler: Throttler) {
    super(true);
    this.registerRequiredCSS(styles);
    this.setMinimumSize(0, 40);
    this.#throttler = throttler;
    // The default is an empty query that ignores case and is no regular expression.
    this.#setting = Settings.instance().createLocalSetting<PlainSearchConfig>(
      `${settingKey}-search-config`,
      new SearchConfig('', true, false).toPlainObject(),
    );

    this.contentElement.classList.add('search-view');
    this.contentElement.setAttribute('jslog', `${VisualLogging.panel('search').track({resize: true})}`);
    this.contentElement.addEventListener('keydown', event => this.#onKeyDownOnPanel(event));

    const header = this.contentElement.createChild('div', 'search-drawer-header');
    const container = header.createChild('div', 'search-container');
    container.append(Icon.create('search'));
    this.#input = createHistoryInput('search', 'search-toolbar-input');
    this.#input.placeholder = i18nString(UIStrings.find);
    this.#input.setAttribute('results', '0');
    this.#input.setAttribute('size', '100');
    this.#input.setAttribute(
      'jslog',
      `${VisualLogging.textField().track({change: true, keydown: 'ArrowUp|ArrowDown|Enter'})}`,
    );
    ARIAUtils.setLabel(this.#input, i18nString(UIStrings.find));
    this.#input.addEventListener('keydown', event => this.#onKeyDown(event));
    container.append(this.#input);

    const clearButton = new Button();
    clearButton.data = {
      variant: 'icon',
      size: 'SMALL',
      iconName: 'cross-circle-filled',
      title: i18nString(UIStrings.clearInput),
      jslogContext: 'clear-input',
    };
    clearButton.classList.add('clear-button');
    // Keeps the button out of the tab order, so Tab leads from the input to the toggles.
    clearButton.tabIndex = -1;
    clearButton.addEventListener('click', () => this.#clearInput());
    this.#regexButton = createToggle('regular-expression', () => this.#updateTitles());
    this.#matchCaseButton = createToggle('match-case', () => this.#updateTitles());
    container.append(clearButton, this.#regexButton, this.#matchCaseButton);

    const toolbar = new Toolbar();
    toolbar.classList.add('search-toolbar');
    toolbar.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    const refreshButton = new ToolbarButton(i18nString(UIStrings.refresh), 'refresh', undefined, 'search.refresh');
    refreshButton.addEventListener('Click', () => this.#startSearch());
    const clearSearchButton = new ToolbarButton(i18nString(UIStrings.clear), 'clear', undefined, 'search.clear');
    clearSearchButton.addEventListener('Click', () => {
      // The order matters: `#reset` leaves the results area blank, and `#clearInput` then puts the
      // empty view there.
      this.#reset();
      this.#clearInput();
    });
    toolbar.appendToolbarItem(refreshButton);
    toolbar.appendToolbarItem(clearSearchButton);
    header.append(toolbar);

    const summary = this.contentElement.createChild('div', 'search-toolbar-summary');
    this.#message = summary.createChild('div');
    this.#progressElement = summary.createChild('div', 'flex-centered');
    summary.createChild('div', 'search-message-spacer');
    this.#resultsMessage = summary.createChild('div');
    this.#resultsElement = this.contentElement.createChild('div', 'search-results');

    this.#emptyView = new EmptyWidget(
      i18nString(UIStrings.noSearchResult),
      i18nString(UIStrings.typeAndPressSToSearch, {PH1: KeyboardShortcut.shortcutToString(Keys.Enter)}),
    );
    this.#showPane(this.#emptyView);
    // Comes last because it fills in the input and both toggles, which have to exist by then.
    this.#load();
  }

  /** Returns a new scope at each call. */
  protected abstract createScope(): SearchScope;

  /** Fills in the text, unless it is empty, and starts the search or only the indexing for it. */
  async toggle(queryCandidate: string, searchImmediately = false): Promise<void> {
    this.#input.value = queryCandidate || this.#input.value;
    if (this.isShowing()) {
      this.focus();
    } else {
      this.#focusOnShow = true;
    }
    this.#searchScope = this.createScope();
    if (searchImmediately) {
      this.#startSearch();
    } else if (!this.#isIndexing) {
      // No query is waiting here, so nothing is searched when this indexing ends, unless a search
      // is started in the meantime.
      this.#startIndexing();
    }
  }

  override focus(): void {
    this.#input.focus();
    // With the old text selected, typing replaces it.
    this.#input.select();
  }

  override wasShown(): void {
    super.wasShown();
    if (this.#focusOnShow) {
      this.#focusOnShow = false;
      this.focus();
    }
  }

  /**
   * A hidden view does not go on searching. The id stays the same, so the scope's finish callback
   * still reaches `#onFinished` and closes the progress.
   */
  override willHide(): void {
    this.#stopSearch();
    super.willHide();
  }

  // ---- What is searched for

  #buildSearchConfig(): SearchConfig {
    // The toggle means "match case" while the config holds "ignore case", so the value is inverted
    // here and again in `#load`.
    return new SearchConfig(this.#input.value, !this.#matchCaseButton.toggled, this.#regexButton.toggled);
  }

  #load(): void {
    const searchConfig = SearchConfig.fromPlainObject(this.#setting.get());
    this.#input.value = searchConfig.query();
    this.#matchCaseButton.toggled = !searchConfig.ignoreCase();
    this.#regexButton.toggled = searchConfig.isRegex();
    // Setting `toggled` from code causes no click, so the titles have to be brought in line by
    // hand.
    this.#updateTitles();
  }

  #save(): void {
    this.#setting.set(this.#buildSearchConfig().toPlainObject());
  }

  #updateTitles(): void {
    const caseTitle = this.#matchCaseButton.toggled ? UIStrings.disableCaseSensitive : UIStrings.enableCaseSensitive;
    const regexTitle = this.#regexButton.toggled
      ? UIStrings.disableRegularExpression
      : UIStrings.enableRegularExpression;
    setTitle(this.#matchCaseButton, i18nString(caseTitle));
    setTitle(this.#regexButton, i18nString(regexTitle));
  }

  #clearInput(): void {
    this.#input.value = '';
    // Changing the value from code sends no key event, so the empty text would otherwise not be
    // stored.
    this.#save();
    this.focus();
    this.#showPane(this.#emptyView);
  }

  // ---- From the start to the end of a search

  #startSearch(): void {
    const searchConfig = this.#buildSearchConfig();
    // Checked before anything is reset, so Enter in an empty field leaves the earlier results in
    // place.
    if (!searchConfig.query()) {
      return;
    }
    this.#reset();
    // From here on the callbacks of the previous search are ignored.
    ++this.#searchId;
    this.#searchScope = this.createScope();
    // If indexing is already running, this replaces the query that was waiting: with "a" and then
    // "ab" entered during indexing, only "ab" is searched for.
    this.#pendingSearchConfig = searchConfig;
    if (!this.#isIndexing) {
      this.#startIndexing();
    }
  }

  #showProgress(message: string): ProgressIndicator {
    // A search that was superseded can no longer close its own indicator, as its finish callback
    // is ignored, so that is done here.
    this.#progressIndicator?.done();
    this.#progressIndicator = new ProgressIndicator();
    this.#message.textContent = message;
    this.#progressIndicator.show(this.#progressElement);
    return this.#progressIndicator;
  }

  #startIndexing(): void {
    this.#isIndexing = true;
    const indicator = this.#showProgress(i18nString(UIStrings.indexing));
    // The scope reports to the proxy, whose callback leads on to `#indexingFinished` when the
    // scope calls `done()`.
    this.#searchScope?.performIndexing(new ProgressProxy(indicator, () => this.#indexingFinished()));
  }

  #indexingFinished(): void {
    const indicator = this.#progressIndicator;
    if (!indicator) {
      return;
    }
    const wasCanceled = indicator.isCanceled();
    indicator.done();
    this.#progressIndicator = null;
    this.#isIndexing = false;
    this.#message.textContent = wasCanceled ? i18nString(UIStrings.indexingInterrupted) : '';
    // Canceling the indexing also drops the query that was waiting for it.
    const searchConfig = wasCanceled ? null : this.#pendingSearchConfig;
    // Cleared before the search starts, so that a later indexing without a query does not repeat
    // this one.
    this.#pendingSearchConfig = null;
    if (searchConfig) {
      this.#search(searchConfig);
    }
  }

  #search(searchConfig: SearchConfig): void {
    this.#searchConfig = searchConfig;
    const progress: Progress = this.#showProgress(i18nString(UIStrings.searching));
    this.#matchesCount = 0;
    this.#nonEmptyResultsCount = 0;
    this.#searchingView ??= new EmptyWidget(i18nString(UIStrings.searching), '');
    this.#showPane(this.#searchingView);
    // The counts are 0 at this point, which empties the message.
    this.#updateResultsMessage();
    // Copied into a constant, because the callbacks need the id of this search and the field moves
    // on with the next one.
    const searchId = this.#searchId;
    void this.#searchScope?.performSearch(
      searchConfig,
      progress,
      result => this.#onResult(searchId, result),
      completed => this.#onFinished(searchId, completed),
    );
  }

  #onResult(searchId: number, result: SearchResult): void {
    if (searchId !== this.#searchId || !this.#progressIndicator) {
      return;
    }
    if (this.#progressIndicator.isCanceled()) {
      this.#indexingFinished();
      return;
    }
    if (!this.#resultsPane) {
      // The cast holds because `#search` sets the config before the scope can report, and a search
      // canceled by `#stopSearch` does not get past the check above.
      this.#resultsPane = new SearchResultsPane(this.#searchConfig as SearchConfig);
      this.#showPane(this.#resultsPane);
    }
    this.#pendingResults.push(result);
    void this.#throttler.schedule(() => this.#addPendingResults());
  }

  #addPendingResults(): void {
    // The list is taken over and replaced at once. `#onFinished` calls this method directly, and a
    // throttled call that comes later then finds nothing to add twice.
    const results = this.#pendingResults;
    this.#pendingResults = [];
    for (const result of results) {
      const matches = result.matchesCount();
      this.#matchesCount += matches;
      if (matches) {
        this.#nonEmptyResultsCount++;
        this.#resultsPane?.addSearchResult(result);
      }
    }
    this.#updateResultsMessage();
  }

  /**
   * One match means one file, so that case comes first. 21 matches in one result give "Found 21
   * matching lines in 1 file.", 222 in three give "Found 222 matching lines in 3 files.", and none
   * gives an empty text.
   */
  #updateResultsMessage(): void {
    const [matches, results] = [this.#matchesCount, this.#nonEmptyResultsCount];
    let message = '';
    if (matches === 1) {
      message = i18nString(UIStrings.foundMatchingLineInFile);
    } else if (results === 1) {
      message = i18nString(UIStrings.foundDMatchingLinesInFile, {PH1: matches});
    } else if (matches) {
      message = i18nString(UIStrings.foundDMatchingLinesInDFiles, {PH1: matches, PH2: results});
    }
    this.#resultsMessage.textContent = message;
  }

  /**
   * An interrupted search keeps the results found so far, or leaves the area blank if there are
   * none. "No matches found" is kept for searches that ran to their end.
   */
  #onFinished(searchId: number, completed: boolean): void {
    if (searchId !== this.#searchId || !this.#progressIndicator) {
      return;
    }
    this.#progressIndicator.done();
    this.#progressIndicator = null;
    this.#searchConfig = null;
    // Adds what the throttler still holds back, so that the counts are final before they are
    // announced below.
    this.#addPendingResults();
    if (!completed) {
      // Nobody knows whether there would have been matches.
      this.#showPane(this.#resultsPane);
    } else if (!this.#resultsPane) {
      this.#notFoundView ??= new EmptyWidget(
        i18nString(UIStrings.noMatchesFound),
        i18nString(UIStrings.nothingMatchedTheQuery),
      );
      this.#showPane(this.#notFoundView);
    }
    const message = i18nString(completed ? UIStrings.searchFinished : UIStrings.searchInterrupted);
    this.#message.textContent = message;
    ARIAUtils.alert(`${message} ${this.#resultsMessage.textContent}`);
  }

  #stopSearch(): void {
    // Indexing is left to run, since the next search can start from it; only a search that is
    // under way is canceled.
    if (!this.#isIndexing) {
      this.#progressIndicator?.cancel();
    }
    this.#searchScope?.stopSearch();
    this.#searchConfig = null;
  }

  #reset(): void {
    this.#stopSearch();
    this.#showPane(null);
    this.#resultsPane = null;
    this.#pendingResults = [];
    this.#message.textContent = '';
    this.#resultsMessage.textContent = '';
  }

  #showPane(pane: Widget | null): void {
    if (this.#visiblePane !== pane) {
      this.#visiblePane?.detach();
      pane?.show(this.#resultsElement);
      this.#visiblePane = pane;
    }
    // Updated even if the pane stays the same. The class marks the initial view and the one for no
    // matches, but not the "Searching…" view, during which the summary with the progress has to
    // stay visible.
    this.contentElement.classList.toggle(
      'has-empty-state',
      pane instanceof EmptyWidget && pane !== this.#searchingView,
    );
  }

  // ---- Keys

  #onKeyDown(event: KeyboardEvent): void {
    // Enter adds nothing to the text, so the save made on that key holds the whole query.
    this.#save();
    // While text is being composed with an input method, Enter only confirms the composition and
    // must not start a search.
    if (event.key === 'Enter' && !event.isComposing) {
      this.#startSearch();
    }
  }

  #onKeyDownOnPanel(event: KeyboardEvent): void {
    const {ctrlKey, metaKey, altKey, shiftKey, code} = event;
    // Command with Option on macOS, Control with Shift elsewhere.
    const hasModifiers = isMac() ? metaKey && !ctrlKey && altKey : ctrlKey && !metaKey && shiftKey;
    if (!hasModifiers || !this.#resultsPane) {
      return;
    }
    // `code` names the physical key. `key` would depend on the modifiers, as Shift turns a bracket
    // into a brace on many layouts.
    if (code === 'BracketRight') {
      this.#resultsPane.showAllMatches();
      VisualLogging.logKeyDown(event.currentTarget, event, 'show-all-matches');
    } else if (code === 'BracketLeft') {
      this.#resultsPane.collapseAllResults();
      VisualLogging.logKeyDown(event.currentTarget, event, 'collapse-all-results');
    }
  }
}

/**
 * Creates a toggle that is off and has no title; `#load` sets the stored state and `#updateTitles`
 * a title that fits it.
 */
function createToggle(name: string, onClick: () => void): Button {
  const button = new Button();
  button.data = {
    variant: 'icon_toggle',
    size: 'SMALL',
    iconName: name,
    toggledIconName: name,
    toggleType: 'primary-toggle',
    toggled: false,
    jslogContext: name,
  };
  button.addEventListener('click', onClick);
  return button;
}
