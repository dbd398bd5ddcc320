/*
 * Wraps content in a view with a find-and-replace bar and drives a search provider from it.
 * Typing, Enter, the option buttons and opening or refreshing the bar lead to `#performSearch`,
 * which puts the query in force and hands the provider a SearchConfig made from the controls. The
 * provider answers, at once or later, with a match count and then a current index, which
 * `#showMatches` turns into the counter text and the state of the buttons. The query is held both
 * here and on the provider, and `#clearSearch` drops the two together. Replacing goes through a
 * separate, optional provider.
 */
import {moduleSetting, type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {createPlainTextSearchRegex} from '#core/platform/StringUtilities.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {createHistoryInput, createTextButton, setTitle} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarText} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './searchableView.css?inline';

const UIStrings = {
  replace: 'Replace',
  enableFindAndReplace: 'Find and replace',
  disableFindAndReplace: 'Disable find and replace',
  /** The placeholder of the search field. */
  findString: 'Find',
  searchPrevious: 'Show previous result',
  searchNext: 'Show next result',
  enableCaseSensitive: 'Enable case sensitive search',
  disableCaseSensitive: 'Disable case sensitive search',
  enableRegularExpression: 'Enable regular expressions',
  disableRegularExpression: 'Disable regular expressions',
  closeSearchBar: 'Close search bar',
  replaceAll: 'Replace all',
  /** @example {5} PH1 @example {10} PH2 */
  dOfD: '{PH1} of {PH2}',
  accessibledOfD: 'Shows result {PH1} of {PH2}',
  matchString: '1 match',
  /** @example {2} PH1 */
  dMatches: '{PH1} matches',
  clearInput: 'Clear',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/SearchableView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** How long typing pauses before a query of less than three characters is searched, which may match everywhere. */
const SHORT_QUERY_DELAY = 200;
/**
 * Governs the delay only, independently of the minimal query size that a view may set.
 */
const SHORT_QUERY_LENGTH = 3;

/** What the user searches for. */
export class SearchConfig {
  readonly query: string;
  readonly caseSensitive: boolean;
  readonly isRegex: boolean;

  constructor(query: string, caseSensitive: boolean, isRegex: boolean) {
    this.query = query;
    this.caseSensitive = caseSensitive;
    this.isRegex = isRegex;
  }

  /**
   * A pattern that doesn't compile is searched as plain text. `fromQuery` tells whether the query was taken as a
   * pattern, so that its groups may be named in a replacement.
   */
  toSearchRegex(global?: boolean): {regex: RegExp; fromQuery: boolean} {
    const flags = (this.caseSensitive ? '' : 'i') + (global ? 'g' : '');
    // "/a/g" doesn't end with a slash, so it isn't taken as enclosed: its slashes are part of the
    // pattern, and flags can't be typed.
    const isEnclosed = this.query.startsWith('/') && this.query.endsWith('/');
    // Brings both spellings to one form: "a.c" becomes "/a.c/", and "/a.c/" stays as it is, so the
    // slice below yields "a.c" for either.
    const query = this.isRegex && !isEnclosed ? `/${this.query}/` : this.query;
    // More than the two slashes is needed. "//" would give an empty pattern, which matches at
    // every position, and "/" has only one slash to strip.
    if (this.isRegex && query.length > 2) {
      try {
        return {regex: new RegExp(query.slice(1, -1), flags), fromQuery: true};
      } catch {
        // Most patterns are invalid while they are being typed.
      }
    }
    return {regex: createPlainTextSearchRegex(query, flags), fromQuery: false};
  }
}

/** A view that can be searched. It reports to `updateSearchMatchesCount` and `updateCurrentMatchIndex`, at any time. */
export interface SearchProvider {
  /** Written by the search bar: the query in force, absent when there is none. */
  currentQuery?: string;
  /** Written by the search bar: the count reported last, absent until there is one. */
  currentSearchMatches?: number;
  /** Searches anew; jumps to the first match, or backwards to the last, only if asked to. */
  performSearch(searchConfig: SearchConfig, shouldJump: boolean, jumpBackwards?: boolean): void;
  /**
   * The shortcuts call this whenever the bar is open, even with no query in force, so a provider
   * must cope with having no results.
   */
  jumpToNextSearchResult(): void;
  jumpToPreviousSearchResult(): void;
  /**
   * Called when a query in force is dropped, after `currentQuery` has been deleted.
   */
  onSearchCanceled(): void;
  /**
   * Follows each `closeSearch`, after any cancelling and after the focus has moved, even if the
   * bar was already hidden.
   */
  onSearchClosed?(): void;
  /**
   * This and `supportsRegexSearch` are asked once, while the view is constructed; a later change
   * of the answer has no effect.
   */
  supportsCaseSensitiveSearch(): boolean;
  supportsRegexSearch(): boolean;
}

/**
 * Both methods get the configuration as the controls stand at that moment. The bar searches again
 * after `replaceSelectionWith`, but not after `replaceAllWith`.
 */
export interface ReplaceProvider {
  replaceSelectionWith(searchConfig: SearchConfig, replacement: string): void;
  replaceAllWith(searchConfig: SearchConfig, replacement: string): void;
}

/**
 * Both are optional because a new setting starts as an empty object; what is absent counts as off.
 */
interface SearchOptions {
  caseSensitive?: boolean;
  isRegex?: boolean;
}

/**
 * Maps a view's outer element to the view. The keys are weak, so an entry doesn't keep a discarded
 * view alive.
 */
const viewsByElement = new WeakMap<Node, SearchableView>();

/**
 * Puts a find-and-replace bar below what is shown into its element. The search itself is the provider's work. With a
 * setting's name, the options are remembered.
 */
export class SearchableView extends VBox {
  readonly #searchProvider: SearchProvider;
  /**
   * May be null, but then the view must not be made replaceable, as the replace actions throw.
   */
  readonly #replaceProvider: ReplaceProvider | null;
  readonly #setting: Setting<SearchOptions> | null;
  #replaceable = false;
  #minimalSearchQuerySize = 3;
  /**
   * True from the end of `showSearchField` until `cancelSearch`. Delayed searches, refreshes and
   * shortcuts do nothing while it is false.
   */
  #searchIsVisible = false;
  /**
   * The query in force, undefined when there is none. It may lag behind the text in the field
   * while typing is delayed, which is how Enter tells a new search from a step.
   */
  #currentQuery?: string;
  /**
   * The pending search after typing. `#performSearch` cancels it, so an immediate search isn't
   * followed by a late one.
   */
  #typingTimer?: number;

  readonly #bar: HTMLElement;
  readonly #searchInput: HTMLInputElement;
  readonly #replaceInput: HTMLInputElement;
  readonly #replaceToggle: ToolbarToggle;
  readonly #caseSensitiveButton?: Button;
  readonly #regexButton?: Button;
  readonly #previousButton: ToolbarButton;
  readonly #nextButton: ToolbarButton;
  readonly #matches = new ToolbarText();
  readonly #replaceButtons: Button[];

  constructor(searchProvider: SearchProvider, replaceProvider: ReplaceProvider | null, settingName?: string) {
    super(true);
    this.registerRequiredCSS(styles);
    viewsByElement.set(this.element, this);
    this.#searchProvider = searchProvider;
    this.#replaceProvider = replaceProvider;
    this.#setting = settingName ? Settings.instance().createSetting<SearchOptions>(settingName, {}) : null;

    // Content added to the view's element is rendered through this slot, while the bar lives
    // beside it in the shadow tree and is untouched when the content changes.
    this.contentElement.createChild('slot');
    this.#bar = this.contentElement.createChild('div', 'search-bar hidden');
    const row = this.#bar.createChild('div', 'toolbar-search');
    row.setAttribute('jslog', `${VisualLogging.toolbar('search').track({resize: true})}`);

    this.#replaceToggle = new ToolbarToggle(
      i18nString(UIStrings.enableFindAndReplace),
      'replace',
      undefined,
      'replace',
    );
    // The handler reads the toggle's state, which has already flipped when the click is reported.
    this.#replaceToggle.addEventListener('Click', () => this.#updateReplaceRow());
    createToolbar(row, 'replace-toggle-toolbar').appendToolbarItem(this.#replaceToggle);

    const inputs = row.createChild('div', 'search-inputs');
    inputs.createChild('div', 'input-line search-input-background');
    const searchLine = inputs.createChild('div', 'icon-and-input');
    searchLine.append(Icon.create('search'));
    this.#searchInput = createHistoryInput('search', 'search-replace search');
    this.#searchInput.id = 'search-input-field';
    this.#searchInput.autocomplete = 'off';
    this.#searchInput.placeholder = i18nString(UIStrings.findString);
    this.#searchInput.setAttribute(
      'jslog',
      `${VisualLogging.textField('search').track({change: true, keydown: 'ArrowUp|ArrowDown|Enter|Escape'})}`,
    );
    // Before the history's own listener, which records what Enter has searched.
    this.#searchInput.addEventListener('keydown', event => this.#onSearchKeyDown(event), true);
    // Fires for the user's edits, not when code sets the value, so code that changes the text must
    // search or clear by itself.
    this.#searchInput.addEventListener('input', () => this.#onSearchInput());
    searchLine.append(this.#searchInput);

    const replaceLine = inputs.createChild('div', 'replace-element input-line');
    this.#replaceInput = replaceLine.createChild('input', 'search-replace');
    this.#replaceInput.placeholder = i18nString(UIStrings.replace);
    this.#replaceInput.setAttribute(
      'jslog',
      `${VisualLogging.textField('replace').track({change: true, keydown: 'Enter'})}`,
    );
    this.#replaceInput.addEventListener('keydown', event => {
      // An Enter that confirms a composition of an input method must not replace anything.
      if (event.key === 'Enter' && !event.isComposing) {
        this.#replace();
      }
    });
    replaceLine.append(
      createClearButton('clear-replace-input', () => {
        this.#replaceInput.value = '';
        this.#replaceInput.focus();
      }),
    );

    const options = inputs.createChild('div', 'search-config-buttons');
    options.append(
      createClearButton('clear-search-input', () => {
        this.#searchInput.value = '';
        // Needed because emptying the field by code fires no input event.
        this.#clearSearch();
        this.#searchInput.focus();
      }),
    );
    // An option that the provider doesn't support gets no button, and `#searchConfig` then reports
    // it as off.
    if (searchProvider.supportsRegexSearch()) {
      this.#regexButton = this.#createOptionButton(options, 'regular-expression', 'regular-expression');
    }
    if (searchProvider.supportsCaseSensitiveSearch()) {
      this.#caseSensitiveButton = this.#createOptionButton(options, 'match-case', 'match-case');
    }
    // Must come after both buttons exist: it sets their state, and also gives them their first
    // titles.
    this.#loadOptions();

    const buttons = row.createChild('div', 'toolbar-search-buttons');
    const firstRow = buttons.createChild('div', 'first-row-buttons');
    const navigation = createToolbar(firstRow, 'toolbar-search-options');
    this.#previousButton = new ToolbarButton(
      i18nString(UIStrings.searchPrevious),
      'chevron-up',
      undefined,
      'select-previous',
    );
    this.#previousButton.addEventListener('Click', () => this.#jump(true));
    this.#nextButton = new ToolbarButton(i18nString(UIStrings.searchNext), 'chevron-down', undefined, 'select-next');
    this.#nextButton.addEventListener('Click', () => this.#jump(false));
    this.#matches.element.classList.add('search-results-matches');
    for (const item of [this.#previousButton, this.#nextButton, this.#matches]) {
      navigation.appendToolbarItem(item);
    }
    const closeButton = new Button();
    closeButton.data = {
      variant: 'toolbar',
      size: 'REGULAR',
      iconName: 'cross',
      title: i18nString(UIStrings.closeSearchBar),
      jslogContext: 'close-search',
    };
    closeButton.classList.add('close-search-button');
    closeButton.addEventListener('click', () => this.closeSearch());
    firstRow.append(closeButton);

    const className = 'search-action-button';
    this.#replaceButtons = [
      createTextButton(i18nString(UIStrings.replace), () => this.#replace(), {className, jslogContext: 'replace'}),
      createTextButton(i18nString(UIStrings.replaceAll), () => this.#replaceAll(), {
        className,
        jslogContext: 'replace-all',
      }),
    ];
    for (const button of this.#replaceButtons) {
      // Disabled until a search reports matches.
      button.disabled = true;
    }
    buttons.createChild('div', 'second-row-buttons replace-element').append(...this.#replaceButtons);
  }

  /** The innermost view around the element. */
  static fromElement(element: Element | null): SearchableView | null {
    // Starts with the element itself and climbs through shadow hosts as well as parents. The first
    // view met is the innermost, and null means that none encloses the element.
    for (let node: Node | null = element; node; node = node.parentElementOrShadowHost()) {
      const view = viewsByElement.get(node);
      if (view) {
        return view;
      }
    }
    return null;
  }

  /** Fewer characters than this are searched only by Enter. */
  setMinimalSearchQuerySize(size: number): void {
    this.#minimalSearchQuerySize = size;
  }

  setPlaceholder(placeholder: string, accessibleName?: string): void {
    this.#searchInput.placeholder = placeholder;
    // Without a name, a label set earlier stays.
    if (accessibleName) {
      ARIAUtils.setLabel(this.#searchInput, accessibleName);
    }
  }

  /** Seen when the bar opens, or is reset or refreshed, the next time. */
  setReplaceable(replaceable: boolean): void {
    this.#replaceable = replaceable;
  }

  // Reports of the provider

  updateSearchMatchesCount(matches: number): void {
    // A repeated count is ignored, so that a provider that reports the same total again doesn't
    // turn "2 of 5" back into "5 matches". A new count means that no match is current, which is
    // why the count has to be reported before the index.
    if (this.#searchProvider.currentSearchMatches !== matches) {
      this.#searchProvider.currentSearchMatches = matches;
      this.#showMatches(this.#searchProvider.currentQuery ? matches : 0, -1);
    }
  }

  updateCurrentMatchIndex(index: number): void {
    // The index counts from zero and relies on the count stored by the last report.
    this.#showMatches(this.#searchProvider.currentSearchMatches ?? 0, index);
  }

  /** `index` is -1 while no match is the current one. */
  #showMatches(matches: number, index: number): void {
    // A report that comes in after the search was cleared leaves the text blank.
    if (!this.#currentQuery) {
      this.#matches.setText('');
    } else if (!matches || index >= 0) {
      // No matches with index -1 give "0 of 0"; index 1 among 5 gives "2 of 5".
      const placeholders = {PH1: index + 1, PH2: matches};
      this.#matches.setText(i18nString(UIStrings.dOfD, placeholders));
      ARIAUtils.setLabel(this.#matches.element, i18nString(UIStrings.accessibledOfD, placeholders));
    } else {
      this.#matches.setText(
        matches === 1 ? i18nString(UIStrings.matchString) : i18nString(UIStrings.dMatches, {PH1: matches}),
      );
    }
    this.#previousButton.setEnabled(matches > 0);
    this.#nextButton.setEnabled(matches > 0);
    for (const button of this.#replaceButtons) {
      button.disabled = !matches;
    }
  }

  // Opening and closing

  /** Opens the bar on what is selected in the page, else on what was searched before. */
  showSearchField(): void {
    if (this.#searchIsVisible) {
      // Ends the running search first, so the provider is told of the cancellation before it
      // searches anew. The text in the field remains.
      this.cancelSearch();
    }
    // When the field has the focus, the user is typing there, and a selection must not overwrite
    // that text.
    const selection = this.#searchInput.hasFocus() ? '' : String(window.getSelection() ?? '');
    // An empty selection yields an empty line, which leaves the field as it was.
    const [selectedLine] = selection.split(/\r?\n/, 1);
    this.#bar.classList.remove('hidden');
    this.doResize();
    // Has to precede the focusing below, since folding the replace row moves the focus itself.
    this.#updateReplaceVisibility();
    if (selectedLine) {
      this.#searchInput.value = selectedLine;
    }
    // Opening marks the matches without jumping, so the content stays where the user was reading.
    this.#performSearch({});
    // Works only now that the bar is no longer hidden, since a hidden field can't take the focus.
    // Selecting the text lets the next key replace it.
    this.#searchInput.focus();
    this.#searchInput.select();
    this.#searchIsVisible = true;
  }

  closeSearch(): void {
    // Both values are read before `cancelSearch`, which hides the bar and clears the flag.
    const hadFocus = this.#bar.hasFocus();
    const wasVisible = this.#searchIsVisible;
    this.cancelSearch();
    // A focus within the bar would be lost with it, so it goes to the content. If the focus is
    // elsewhere, a replaceable view leaves it there, while others take it when the bar was open.
    if (hadFocus || (wasVisible && !this.#replaceable)) {
      this.focus();
    }
    this.#searchProvider.onSearchClosed?.();
  }

  /** For views whose content goes away. */
  cancelSearch(): void {
    if (this.#searchIsVisible) {
      // The text in the field is kept, so the next opening can search for it again.
      this.resetSearch();
      this.#searchIsVisible = false;
      this.#bar.classList.add('hidden');
      this.doResize();
    }
  }

  /**
   * Ends the search but leaves the bar open and both texts in place. It is also where a changed
   * `setReplaceable` takes effect.
   */
  resetSearch(): void {
    this.#clearSearch();
    this.#updateReplaceVisibility();
    this.#matches.setText('');
  }

  /** For views whose content was replaced. */
  refreshSearch(): void {
    if (this.#searchIsVisible) {
      // Cancelling first lets the provider drop results that belong to the old content, and
      // forgets the old count so that an equal new one is shown.
      this.resetSearch();
      this.#performSearch({});
    }
  }

  // Shortcuts; each tells whether it was of use

  handleFindShortcut(): boolean {
    this.showSearchField();
    return true;
  }

  /**
   * Checks just that the bar is open, not that a query is in force; the return value says the
   * same.
   */
  handleFindNextShortcut(): boolean {
    if (this.#searchIsVisible) {
      this.#searchProvider.jumpToNextSearchResult();
    }
    return this.#searchIsVisible;
  }

  handleFindPreviousShortcut(): boolean {
    if (this.#searchIsVisible) {
      this.#searchProvider.jumpToPreviousSearchResult();
    }
    return this.#searchIsVisible;
  }

  handleCancelSearchShortcut(): boolean {
    // Read beforehand, because closing clears it. A hidden bar is left alone, so `onSearchClosed`
    // isn't called for it.
    const wasVisible = this.#searchIsVisible;
    if (wasVisible) {
      this.closeSearch();
    }
    return wasVisible;
  }

  // Searching

  /** `force` searches for a query of any length. */
  #performSearch({force = false, jump = false, backwards = false}): void {
    // Searches the typed text now, because a delayed search would jump back to the first match.
    window.clearTimeout(this.#typingTimer);
    const query = this.#searchInput.value;
    // The minimum applies only while no query is in force. With a minimum of three, typing "ab"
    // searches nothing, but shortening "abc" to "ab" searches again, and an empty field ends the
    // search in either case.
    if (!query || (!force && query.length < this.#minimalSearchQuerySize && !this.#currentQuery)) {
      this.#clearSearch();
      return;
    }
    // Both copies are set before the call, since the provider may report during it and the reports
    // read them.
    this.#currentQuery = query;
    this.#searchProvider.currentQuery = query;
    this.#searchProvider.performSearch(this.#searchConfig(), jump, backwards);
  }

  /**
   * Reads the controls as they are now, not as they were at the last search.
   */
  #searchConfig(): SearchConfig {
    return new SearchConfig(
      this.#searchInput.value,
      Boolean(this.#caseSensitiveButton?.toggled),
      Boolean(this.#regexButton?.toggled),
    );
  }

  #clearSearch(): void {
    // Cleared before the provider is called, so anything it reports from `onSearchCanceled` shows
    // no text.
    this.#currentQuery = undefined;
    // Guards against repeats: clearing twice tells the provider once.
    if (this.#searchProvider.currentQuery) {
      delete this.#searchProvider.currentQuery;
      this.#searchProvider.onSearchCanceled();
    }
    // Otherwise a search with the same number of matches would look unchanged.
    delete this.#searchProvider.currentSearchMatches;
    // With no query in force this blanks the counter and disables the step and replace buttons.
    this.#showMatches(0, -1);
  }

  #jump(backwards: boolean): void {
    if (!this.#currentQuery) {
      return;
    }
    if (backwards) {
      this.#searchProvider.jumpToPreviousSearchResult();
    } else {
      this.#searchProvider.jumpToNextSearchResult();
    }
  }

  #onSearchInput(): void {
    // Read at each edit, so a change of the setting applies at once. When it is off, an edit drops
    // the search in force, and Enter then starts a new one.
    if (!moduleSetting<boolean>('search-as-you-type').get()) {
      this.#clearSearch();
      return;
    }
    window.clearTimeout(this.#typingTimer);
    // One or two characters wait 200 ms from the last edit; from three on the delay is 0. The text
    // is read when the timer fires, so the latest edit is what gets searched.
    this.#typingTimer = window.setTimeout(
      () => {
        // The bar may have been closed during the delay.
        if (this.#searchIsVisible) {
          this.#performSearch({jump: true});
        }
      },
      this.#searchInput.value.length < SHORT_QUERY_LENGTH ? SHORT_QUERY_DELAY : 0,
    );
  }

  #onSearchKeyDown(event: KeyboardEvent): void {
    // Enter and Escape belong to the input method while it composes a character.
    if (event.isComposing) {
      return;
    }
    if (event.key === 'Escape') {
      // Keeps the key from listeners further out, which might act on Escape too.
      event.consume(true);
      this.closeSearch();
    } else if (event.key === 'Enter') {
      // What was typed last may not have been searched for yet.
      if (this.#currentQuery && this.#currentQuery === this.#searchInput.value) {
        // The text is already searched for, so Enter steps forward and Shift+Enter back, without a
        // new search.
        this.#jump(event.shiftKey);
      } else {
        this.#performSearch({force: true, jump: true, backwards: event.shiftKey});
      }
    }
  }

  // Options

  #createOptionButton(parent: HTMLElement, iconName: string, jslogContext: string): Button {
    const button = new Button();
    button.data = {
      variant: 'icon_toggle',
      size: 'SMALL',
      iconName,
      toggledIconName: iconName,
      toggleType: 'primary-toggle',
      toggled: false,
      jslogContext,
    };
    button.addEventListener('click', () => {
      // The button has flipped its own state by now, and the titles, the saved options and the
      // search all read it from there.
      this.#updateOptionTitles();
      this.#saveOptions();
      this.#performSearch({jump: true});
    });
    parent.append(button);
    return button;
  }

  /**
   * A title names what the next click will do, so it changes with each flip of the state.
   */
  #updateOptionTitles(): void {
    if (this.#regexButton) {
      const isOn = this.#regexButton.toggled;
      const title = isOn ? UIStrings.disableRegularExpression : UIStrings.enableRegularExpression;
      setTitle(this.#regexButton, i18nString(title));
    }
    if (this.#caseSensitiveButton) {
      const isOn = this.#caseSensitiveButton.toggled;
      const title = isOn ? UIStrings.disableCaseSensitive : UIStrings.enableCaseSensitive;
      setTitle(this.#caseSensitiveButton, i18nString(title));
    }
  }

  #saveOptions(): void {
    const {caseSensitive, isRegex} = this.#searchConfig();
    // Spreads the stored object first, so other entries in the same setting survive. Without a
    // setting nothing is stored.
    this.#setting?.set({...this.#setting.get(), caseSensitive, isRegex});
  }

  #loadOptions(): void {
    // Without a setting both are undefined, which leaves the buttons off.
    const {caseSensitive, isRegex} = this.#setting?.get() ?? {};
    if (this.#caseSensitiveButton) {
      this.#caseSensitiveButton.toggled = Boolean(caseSensitive);
    }
    if (this.#regexButton) {
      this.#regexButton.toggled = Boolean(isRegex);
    }
    this.#updateOptionTitles();
  }

  // Replacing

  #updateReplaceVisibility(): void {
    this.#replaceToggle.setVisible(this.#replaceable);
    // An open replace row can't stay once its toggle is hidden, as the user couldn't fold it any
    // more.
    if (!this.#replaceable && this.#replaceToggle.isToggled()) {
      this.#replaceToggle.setToggled(false);
      this.#updateReplaceRow();
    }
  }

  /**
   * Brings the bar in line with the toggle: the class governs the replace parts, the title names
   * the next action, and the focus goes to the field the user will want.
   */
  #updateReplaceRow(): void {
    const isShown = this.#replaceToggle.isToggled();
    this.#bar.classList.toggle('replaceable', isShown);
    this.#replaceToggle.setTitle(
      i18nString(isShown ? UIStrings.disableFindAndReplace : UIStrings.enableFindAndReplace),
    );
    (isShown ? this.#replaceInput : this.#searchInput).focus();
    // The bar's height changes with the row, and with it the room left for the content.
    this.doResize();
  }

  #replace(): void {
    this.#getReplaceProvider().replaceSelectionWith(this.#searchConfig(), this.#replaceInput.value);
    this.#currentQuery = undefined;
    // The replacement may have changed the matches, so they are searched anew. Forcing it lets a
    // short query such as "ab" go on working, and the jump selects a match for the next
    // replacement.
    this.#performSearch({force: true, jump: true});
  }

  #replaceAll(): void {
    // No search follows, so the counter changes only when the search provider reports.
    this.#getReplaceProvider().replaceAllWith(this.#searchConfig(), this.#replaceInput.value);
  }

  #getReplaceProvider(): ReplaceProvider {
    // The replace controls are built whether or not there is a provider, so this is where a view
    // made replaceable without one fails.
    if (!this.#replaceProvider) {
      throw new Error("No 'replacable' provided to SearchableView!");
    }
    return this.#replaceProvider;
  }
}

function createToolbar(parent: HTMLElement, className: string): Toolbar {
  const toolbar = new Toolbar();
  toolbar.className = className;
  parent.append(toolbar);
  return toolbar;
}

/** The sheet shows it only while there is something to clear. */
function createClearButton(jslogContext: string, clear: () => void): Button {
  const button = new Button();
  button.data = {variant: 'icon', size: 'SMALL', iconName: 'cross-circle-filled', jslogContext};
  setTitle(button, i18nString(UIStrings.clearInput));
  button.className = 'clear-button';
  // Takes the button out of the Tab order, so Tab goes past it.
  button.tabIndex = -1;
  button.addEventListener('click', clear);
  return button;
}
