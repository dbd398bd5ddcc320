/*
 * Offers completions in a popup list, previews the selected one through the delegate and accepts
 * it on Enter or a click. `updateSuggestions` chooses between the list and a lone completion that
 * is previewed without one. `followWord` then narrows what may be chosen while the text changes,
 * until new suggestions lift that limit. Selecting an item calls back into `selectedItemChanged`,
 * which previews it by `#applySuggestion`; accepting takes the same way and then asks the delegate
 * to change the text.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles, measuredScrollbarWidth} from '#ui/legacy/dom/CoreStyles.ts';
import {measurePreferredSize} from '#ui/legacy/dom/ElementHelpers.ts';
import {Size} from '#ui/legacy/dom/Geometry.ts';
import {ListControl, type ListDelegate, ListMode} from '#ui/legacy/lists/ListControl.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {type AnchorBehavior, GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import suggestBoxStyles from './suggestBox.css?inline';

const UIStrings = {
  sSuggestionSOfS: '{PH1}, suggestion {PH2} of {PH3}',
  sSuggestionSSelected: '{PH1}, suggestion selected',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/SuggestBox', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** One completion. */
export interface Suggestion {
  /** What is put into the text. */
  text: string;
  /** Shown instead of the text. */
  title?: string;
  subtitle?: string;
  subtitleRenderer?: () => Element;
  /** The highest is selected from the start. */
  priority?: number;
  /** Shown dimmed, and never selected from the start. */
  isSecondary?: boolean;
  iconElement?: HTMLElement;
  /** What is selected after accepting, within `text`. */
  selectionRange?: {startColumn: number; endColumn: number};
  hideGhostText?: boolean;
}
export type Suggestions = Suggestion[];

export interface SuggestBoxDelegate {
  /** Previews a suggestion or, with null, withdraws the preview. */
  applySuggestion(suggestion: Suggestion | null, isIntermediateSuggestion?: boolean): void;
  /** Tells whether this has changed the text. */
  acceptSuggestion(): boolean;
  ownerElement(): HTMLElement;
}

const MAX_WIDTH = 300;
const MAX_TEXT_LENGTH = 50;

/**
 * A missing priority counts as 0 and the earlier one wins a tie: of the priorities 1, 3, 3 the
 * second is taken. An empty list gives undefined.
 */
const highestPriority = (suggestions: Suggestions): Suggestion | undefined =>
  suggestions.reduce<Suggestion | undefined>(
    (best, suggestion) => (best && (best.priority ?? 0) >= (suggestion.priority ?? 0) ? best : suggestion),
    undefined,
  );

/**
 * If the best one is secondary, nothing is selected; the next best isn't tried.
 */
const unlessSecondary = (suggestion: Suggestion | undefined): Suggestion | null =>
  suggestion && !suggestion.isSecondary ? suggestion : null;

/** The list of completions under a word. Focus stays with its owner, which hands on the keys. */
export class SuggestBox implements ListDelegate<Suggestion> {
  readonly #delegate: SuggestBoxDelegate;
  readonly #maxItemsHeight: number;
  /**
   * Stands until `#show` has measured a sample row.
   */
  #rowHeight = 17;
  /**
   * The part that rows highlight. It changes only when the list is shown.
   */
  #userEnteredText = '';
  /** The only suggestion, if it continues the typed text. The owner shows it without a list. */
  #onlyCompletion: Suggestion | null = null;
  /** Whether a suggestion still fits the text, which may have changed since the suggestions came. */
  #fits: (suggestion: Suggestion) => boolean = () => true;
  readonly #items = new ListModel<Suggestion>();
  readonly #list = new ListControl<Suggestion>(this.#items, this, ListMode.EqualHeightItems);
  readonly element = this.#list.element;
  readonly #glassPane = new GlassPane();

  /** `maxItemsHeight` is a number of rows, 0 for any. */
  constructor(delegate: SuggestBoxDelegate, maxItemsHeight = 0) {
    this.#delegate = delegate;
    this.#maxItemsHeight = maxItemsHeight;
    this.element.classList.add('suggest-box');
    this.element.setAttribute(
      'jslog',
      `${VisualLogging.menu().parent('mapped').track({resize: true, keydown: 'ArrowUp|ArrowDown|PageUp|PageDown'})}`,
    );
    // A press would otherwise move the focus from the owner into the list.
    this.element.addEventListener('mousedown', event => event.preventDefault(), true);
    this.element.addEventListener('click', event => this.#onClick(event));
    this.#glassPane.setAnchorBehavior('PreferBottom');
    this.#glassPane.setOutsideClickCallback(() => this.hide());
    createShadowRootWithCoreStyles(this.#glassPane.contentElement, {cssFile: suggestBoxStyles}).appendChild(
      this.element,
    );
  }

  visible(): boolean {
    return this.#glassPane.isShowing();
  }

  setPosition(anchorBox: AnchorBox): void {
    this.#glassPane.setContentAnchorBox(anchorBox);
  }

  setAnchorBehavior(behavior: AnchorBehavior): void {
    this.#glassPane.setAnchorBehavior(behavior);
  }

  updateSuggestions(
    anchorBox: AnchorBox,
    suggestions: Suggestions,
    selectHighestPriority: boolean,
    canShowForSingleItem: boolean,
    userEnteredText: string,
  ): void {
    // Read before the reset, since the owner may still show the old preview when the list opens.
    const isPreviewed = Boolean(this.#onlyCompletion);
    this.#onlyCompletion = null;
    // New suggestions are taken to fit the text, so a limit left by `followWord` ends here.
    this.#fits = () => true;
    const highest = selectHighestPriority ? highestPriority(suggestions) : undefined;
    if (this.#canShowBox(suggestions, highest, canShowForSingleItem, userEnteredText)) {
      // Goes first, as the rows built for measuring and for the list both highlight this text.
      this.#userEnteredText = userEnteredText;
      // Has to come before `#updateMaxSize`, which multiplies the row height that is measured
      // here.
      this.#show();
      this.#updateMaxSize(suggestions);
      this.#glassPane.setContentAnchorBox(anchorBox);
      // `#show` may have changed the row height, so the list must ask for it again.
      this.#list.invalidateItemHeight();
      this.#items.replaceAll(suggestions);
      this.#list.selectItem(unlessSecondary(highest), true);
      if (isPreviewed && !this.#list.selectedItem()) {
        // The list had no selection either, so it doesn't withdraw the preview by itself.
        this.#applySuggestion(true);
      }
      return;
    }
    if (suggestions.length === 1) {
      // Set before the call below, which prefers it to the selection of the list.
      this.#onlyCompletion = suggestions[0]!;
      this.#applySuggestion(true);
    }
    // Reached by an empty list too, which closes the box without a preview.
    this.hide();
  }

  /**
   * Until the next suggestions come, only those can be previewed and accepted that continue the word as it is now; none
   * if it is null. `isOwnWord` tells whether the user means the word itself, and not one of those.
   */
  followWord(word: string | null, isOwnWord: (longer: Suggestions) => boolean = () => false): void {
    const start = word?.toLowerCase();
    // Case is ignored: "Co" fits "color" and "Content". An empty word fits everything, null
    // nothing.
    this.#fits = ({text}) => start !== undefined && text.toLowerCase().startsWith(start);
    if (this.#onlyCompletion || !this.visible()) {
      // A lone completion that no longer fits is dropped for good: deleting characters doesn't
      // bring it back before the next `updateSuggestions`.
      this.#onlyCompletion = this.#onlyCompletion && this.#fits(this.#onlyCompletion) ? this.#onlyCompletion : null;
      this.#delegate.applySuggestion(this.#onlyCompletion);
      return;
    }
    // The list goes on showing all its items; only the selection is limited to those that fit.
    const fitting = this.#items.filter(this.#fits);
    // A suggestion typed in full, in the same case, goes before any priority, even if it is
    // secondary or `isOwnWord` says true.
    const typed = fitting.find(({text}) => text === word);
    const highest = isOwnWord(fitting) ? undefined : highestPriority(fitting);
    this.#list.selectItem(typed ?? unlessSecondary(highest), true);
  }

  /**
   * Decides whether a list is needed. Several suggestions always get one and none never does; a
   * single one may do with a preview in the text.
   */
  #canShowBox(
    suggestions: Suggestions,
    highest: Suggestion | undefined,
    canShowForSingleItem: boolean,
    userEnteredText: string,
  ): boolean {
    if (suggestions.length !== 1) {
      return suggestions.length > 1;
    }
    // The preview can only continue what is typed, so a single suggestion that doesn't, or that
    // isn't to be selected at once, needs the list. Case counts here: "Col" with only "color"
    // opens it.
    if (!highest || highest.isSecondary || !highest.text.startsWith(userEnteredText)) {
      return true;
    }
    // For "col" and "color" the caller decides; once "color" is typed in full, there is nothing to
    // offer.
    return canShowForSingleItem && highest.text !== userEnteredText;
  }

  /**
   * Lays out and measures just the suggestion with the most characters, title or text plus
   * subtitle, instead of every row.
   */
  #maxWidth(suggestions: Suggestions): number {
    const length = ({title, text, subtitle}: Suggestion): number => (title || text).length + (subtitle ?? '').length;
    const longest = suggestions.reduce<Suggestion | undefined>(
      (best, suggestion) => (best && length(best) >= length(suggestion) ? best : suggestion),
      undefined,
    );
    if (!longest) {
      return MAX_WIDTH;
    }
    const {width} = measurePreferredSize(this.createElementForItem(longest), this.element);
    // Leaves room for a scroll bar beside the text: 120.4 measured and a bar of 15 give 136, while
    // 290 and 15 are cut to 300.
    return Math.min(MAX_WIDTH, Math.ceil(width) + measuredScrollbarWidth(this.element.ownerDocument));
  }

  #updateMaxSize(suggestions: Suggestions): void {
    // With a limit of 10, 4 suggestions take 4 rows and 25 take 10, the rest being scrolled to. A
    // limit of 0 gives each suggestion its row.
    const rows = this.#maxItemsHeight ? Math.min(this.#maxItemsHeight, suggestions.length) : suggestions.length;
    this.#glassPane.setMaxContentSize(new Size(this.#maxWidth(suggestions), this.#rowHeight * rows));
  }

  #show(): void {
    if (this.visible()) {
      return;
    }
    const owner = this.#delegate.ownerElement();
    VisualLogging.setMappedParent(this.element, owner);
    this.#glassPane.show(owner.ownerDocument);
    // An element has no layout outside a document, so the sample is measured after the pane has
    // been shown.
    const sample = this.createElementForItem({text: '1', subtitle: '12'});
    this.#rowHeight = measurePreferredSize(sample, this.element).height;
    // The focus stays with the owner, so these attributes are what links it to the list; `hide`
    // takes them back.
    ARIAUtils.setControls(owner, this.element);
    ARIAUtils.setExpanded(owner, true);
  }

  /**
   * Leaves the list's selection and a lone completion in place, so neither may be taken as a sign
   * that the box is open.
   */
  hide(): void {
    if (!this.visible()) {
      return;
    }
    this.#glassPane.hide();
    const owner = this.#delegate.ownerElement();
    ARIAUtils.setControls(owner, null);
    ARIAUtils.setExpanded(owner, false);
  }

  /**
   * Announces the current choice and passes it to the delegate. Returns whether there is something
   * to accept.
   */
  #applySuggestion(isIntermediate: boolean): boolean {
    const chosen = this.#onlyCompletion ?? this.#list.selectedItem();
    // A choice that no longer fits the word becomes null, which withdraws its preview.
    const suggestion = chosen && this.#fits(chosen) ? chosen : null;
    if (suggestion?.text) {
      // A lone completion is seen as text, an item of the list by its title, and each is announced
      // as it is seen.
      const text = this.#onlyCompletion ? suggestion.text : suggestion.title || suggestion.text;
      ARIAUtils.alert(
        isIntermediate
          ? i18nString(UIStrings.sSuggestionSOfS, {
              PH1: text,
              PH2: this.#onlyCompletion ? 1 : this.#list.selectedIndex() + 1,
              PH3: this.#onlyCompletion ? 1 : this.#items.length,
            })
          : i18nString(UIStrings.sSuggestionSSelected, {PH1: text}),
      );
    }
    this.#delegate.applySuggestion(suggestion, isIntermediate);
    // A list selection outlives `hide`, so it counts only while the box is visible; a lone
    // completion needs no box.
    return Boolean(this.#onlyCompletion) || (this.visible() && Boolean(suggestion));
  }

  /** Tells whether there was a suggestion that has changed the text. */
  acceptSuggestion(): boolean {
    // Must run before `hide`, because its result depends on the box still being visible.
    const applied = this.#applySuggestion(false);
    this.hide();
    return applied && this.#delegate.acceptSuggestion();
  }

  createElementForItem(item: Suggestion): HTMLElement {
    const query = this.#userEnteredText;
    const element = document.createElement('div');
    element.classList.add('suggest-box-content-item', 'source-code');
    element.classList.toggle('secondary', Boolean(item.isSecondary));
    element.tabIndex = -1;
    // Grows with the typed text: 3 typed characters allow 53.
    const maxTextLength = MAX_TEXT_LENGTH + query.length;
    const displayText = trimEndWithMaxLength((item.title || item.text).trim(), maxTextLength).replaceAll('\n', '↵');

    const titleElement = element.createChild('span', 'suggestion-title');
    // Ignoring case, "color" is found in "background-color" at 11, so the spans hold
    // "background-", "color" and an empty rest. Without a match, the last span takes the whole
    // text.
    const index = displayText.toLowerCase().indexOf(query.toLowerCase());
    if (index > 0) {
      titleElement.createChild('span').textContent = displayText.slice(0, index);
    }
    if (index > -1) {
      titleElement.createChild('span', 'query').textContent = displayText.slice(index, index + query.length);
    }
    titleElement.createChild('span').textContent = displayText.slice(index > -1 ? index + query.length : 0);
    titleElement.createChild('span', 'spacer');
    if (item.subtitleRenderer) {
      const subtitleElement = item.subtitleRenderer();
      subtitleElement.classList.add('suggestion-subtitle');
      element.appendChild(subtitleElement);
    } else if (item.subtitle) {
      // Title and subtitle share the limit: of 53 characters, a title of 40 leaves 13.
      element.createChild('span', 'suggestion-subtitle').textContent = trimEndWithMaxLength(
        item.subtitle,
        maxTextLength - displayText.length,
      );
    }
    if (item.iconElement) {
      element.appendChild(item.iconElement);
    }
    return element;
  }

  /**
   * One measured height serves all items, as the list runs in the mode for items of equal height.
   */
  heightForItem(_item: Suggestion): number {
    return this.#rowHeight;
  }

  isItemSelectable(_item: Suggestion): boolean {
    return true;
  }

  selectedItemChanged(
    _from: Suggestion | null,
    _to: Suggestion | null,
    fromElement: HTMLElement | null,
    toElement: HTMLElement | null,
  ): void {
    fromElement?.classList.remove('selected', 'force-white-icons');
    toElement?.classList.add('selected', 'force-white-icons');
    // Runs for a change by key, by click or by `selectItem` alike, so a new selection is previewed
    // at once; with none, the preview is withdrawn.
    this.#applySuggestion(true);
  }

  updateSelectedItemARIA(): boolean {
    return false;
  }

  #onClick(event: MouseEvent): void {
    const item = this.#list.itemForNode(event.target as Node | null);
    if (item) {
      // Accepting works on the selection, so the clicked item has to be selected first. A click
      // beside the items does nothing.
      this.#list.selectItem(item);
      this.acceptSuggestion();
      event.consume(true);
    }
  }

  /** Returns whether the list handled the key. */
  keyPressed(event: KeyboardEvent): boolean {
    switch (event.key) {
      case 'Enter':
        // False if no text has changed, so that the owner can still give Enter its own meaning.
        return this.acceptSuggestion();
      case 'ArrowUp':
        return this.#list.selectPreviousItem(true, false);
      case 'ArrowDown':
        return this.#list.selectNextItem(true, false);
      case 'PageUp':
        return this.#list.selectItemPreviousPage(false);
      case 'PageDown':
        return this.#list.selectItemNextPage(false);
    }
    return false;
  }
}
