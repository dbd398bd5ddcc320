/*
 * Shows a prompt above a provider's matching items and turns keys and clicks into a choice. New
 * text or new items set a timer, which starts a ranking pass; the pass runs in slices and ends by
 * replacing the rows. Rows are only indices into the provider, which is asked for texts and keys
 * when they are needed. Keys that come while the rows lag behind the text are queued and replayed
 * after a result is shown. The provider is attached while the widget is showing and detached when
 * it hides or another provider takes over.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {charDiff, Operation} from '#models/text_utils/TextDiff.ts';
import {TextPrompt} from '#ui/components/text_prompt/TextPrompt.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Size} from '#ui/legacy/dom/Geometry.ts';
import {type HighlightRange, highlightRangesWithStyleClass} from '#ui/legacy/dom/Highlighting.ts';
import {endTyping} from '#ui/legacy/dom/typing.ts';
import {ListControl, type ListDelegate} from '#ui/legacy/lists/ListControl.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './filteredListWidget.css?inline';
import type {Provider} from './Provider.ts';
import {Ranking} from './Ranking.ts';

const UIStrings = {
  quickOpenPrompt: 'Quick open prompt',
  quickOpen: 'Quick open',
  sItemSOfS: '{PH1}, item {PH2} of {PH3}',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/quick_open/FilteredListWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const HISTORY_LENGTH = 100;
const LIST_KEYS: ReadonlySet<string> = new Set(['Enter', 'Tab', 'ArrowUp', 'ArrowDown', 'PageUp', 'PageDown']);

export interface EventTypes {
  hidden: undefined;
}

/** A prompt above the list of a provider's items that match it. */
export class FilteredListWidget extends eventMixin<EventTypes, typeof VBox>(VBox) implements ListDelegate<number> {
  /**
   * The caller's own array, oldest entry first. It is changed in place, so queries outlive this
   * widget if the caller passes the array on.
   */
  readonly #promptHistory: string[];
  readonly #queryChangedCallback?: (query: string) => Promise<void> | void;
  readonly #prompt = new TextPrompt();
  readonly #hint: HTMLElement;
  readonly #listBox: HTMLElement;
  readonly #progressBar: HTMLElement;
  readonly #notFound: HTMLElement;
  readonly #items = new ListModel<number>();
  readonly #list: ListControl<number> = new ListControl<number>(this.#items, this);
  #provider: Provider | null;
  #dialog?: Dialog;
  /**
   * The whole text with its prefix; `#cleanQuery` gives the part that the provider sees.
   */
  #query = '';
  /** The row that the user has moved to for this query. It stays selected while further items arrive. */
  #chosen: {item: number; key: string} | null = null;
  /** The label that a screen reader has heard last. */
  #announced = '';
  #prefix = '';
  /** What Tab has put into the prompt and the next Tab accepts. */
  #offeredCompletion: string | null = null;

  /**
   * A timer field is 0 when nothing is pending. `#isBehind` relies on this, so each callback or
   * clearing must reset its field.
   */
  #filterTimer = 0;
  #scoringTimer = 0;
  #loadTimer = 0;
  /** The pass that is still running. */
  #ranking: Ranking | null = null;
  /** The text for which items are being ranked, and the one to which the rows belong. */
  #rankedQuery: string | null = null;
  /**
   * Null until a newly attached provider has its first result, which holds back arrow keys even if
   * the text is unchanged.
   */
  #shownQuery: string | null = null;
  /** Keys that came before the list had caught up with the typed text. They are meant for the list to come. */
  #waitingKeys: KeyboardEvent[] = [];

  constructor(
    provider: Provider | null,
    promptHistory: string[] = [],
    queryChangedCallback?: (query: string) => Promise<void> | void,
  ) {
    super(true);
    this.registerRequiredCSS(styles);
    this.#provider = provider;
    this.#promptHistory = promptHistory;
    this.#queryChangedCallback = queryChangedCallback;

    this.contentElement.classList.add('filtered-list-widget');
    ARIAUtils.markAsCombobox(this.contentElement);
    this.contentElement.addEventListener('keydown', event => this.#onKeyDown(event));

    const promptRow = this.contentElement.createChild('div', 'filtered-list-widget-prompt');
    this.#prompt.data = {ariaLabel: i18nString(UIStrings.quickOpenPrompt), prefix: '', suggestion: ''};
    this.#prompt.addEventListener('promptinputchanged', ({data}) => this.#changeQuery(data));
    const jslog = VisualLogging.textField().track({
      change: true,
      keydown: 'ArrowUp|ArrowDown|PageUp|PageDown|Enter|Tab|>|@|:|?|!',
    });
    this.#prompt.setAttribute('jslog', `${jslog}`);
    promptRow.append(this.#prompt);
    this.#hint = promptRow.createChild('span', 'filtered-list-widget-hint');

    this.#listBox = this.contentElement.createChild('div', 'vbox');
    this.#progressBar = this.#listBox
      .createChild('div', 'filtered-list-widget-progress')
      .createChild('div', 'filtered-list-widget-progress-bar');
    const {element: list} = this.#list;
    list.classList.add('container');
    list.addEventListener('click', event => this.#onClick(event));
    list.addEventListener('mousemove', event => this.#onMouseMove(event));
    this.#listBox.append(list);
    this.#notFound = this.#listBox.createChild('div', 'not-found-text hidden');

    ARIAUtils.markAsListBox(list);
    ARIAUtils.setLabel(list, i18nString(UIStrings.quickOpen));
    ARIAUtils.setControls(this.#prompt, list);
    ARIAUtils.setAutocomplete(this.#prompt, 'list');
    this.setDefaultFocusedElement(this.#prompt);
  }

  /** Marks the query's characters in the element's text, if it holds them all in order. Returns whether it does. */
  static highlightRanges(element: Element, query: string, caseInsensitive = false): boolean {
    if (!query) {
      return false;
    }
    const text = element.textContent ?? '';
    // An exact match is tried first unless case is to be ignored: "b" in "Bob" then marks the last
    // letter, not the capital. Only if that fails are both texts compared in capitals.
    const ranges =
      (caseInsensitive ? null : rangesOfQuery(query, text)) ?? rangesOfQuery(upperCase(query), upperCase(text));
    if (ranges) {
      highlightRangesWithStyleClass(element, ranges, 'highlight');
    }
    return ranges !== null;
  }

  setCommandPrefix(commandPrefix: string): void {
    this.#prompt.setPrefix(commandPrefix);
  }

  setCommandSuggestion(suggestion: string): void {
    this.#prompt.setSuggestion(suggestion);
  }

  setHintElement(hint: string): void {
    this.#hint.textContent = hint;
  }

  /** The start of the query that has chosen the provider, and that the provider does not see. */
  setPrefix(prefix: string): void {
    this.#prefix = prefix;
  }

  setQuerySelectedRange(startIndex: number, endIndex: number): void {
    this.#prompt.setSelectedRange(startIndex, endIndex);
  }

  setQuery(query: string): void {
    this.#prompt.focus();
    this.#prompt.setText(query);
    this.#changeQuery(query);
  }

  showAsDialog(title = i18nString(UIStrings.quickOpen)): void {
    const dialog = new Dialog(title, 'quick-open');
    this.#dialog = dialog;
    dialog.setMaxContentSize(new Size(576, 320));
    dialog.setSizeBehavior('SetExactWidthMaxHeight');
    dialog.setContentPosition(null, 22);
    this.show(dialog.contentElement);
    ARIAUtils.setExpanded(this.contentElement, true);
    void dialog.once('hidden').then(() => this.dispatchEventToListeners('hidden'));
    dialog.show();
    this.focus();
  }

  setProvider(provider: Provider | null): void {
    // Going on with the same provider would detach it and load its items again.
    if (provider === this.#provider) {
      return;
    }
    this.#provider?.detach();
    // A pending pass would go on scoring the old provider. Waiting keys are kept, since they are
    // meant for the list that comes next.
    this.#clearTimers();
    this.#provider = provider;
    if (this.isShowing()) {
      this.#attachProvider();
    }
  }

  override wasShown(): void {
    super.wasShown();
    this.#attachProvider();
  }

  /**
   * The timers must go together with the provider, or a pass could ask for items that have been
   * dropped on detaching.
   */
  override willHide(): void {
    this.#provider?.detach();
    this.#clearTimers();
    this.#waitingKeys = [];
    ARIAUtils.unsetExpandable(this.contentElement);
  }

  #attachProvider(): void {
    // The old indices mean nothing to the new provider, so the rows are emptied before it is
    // attached.
    this.#items.replaceAll([]);
    this.#shownQuery = null;
    this.#list.invalidateItemHeight();
    const provider = this.#provider;
    // The callback remembers which provider it was made for, so a late refresh from a replaced one
    // is ignored.
    provider?.setRefreshCallback(() => this.#itemsLoaded(provider));
    provider?.attach();
    // Needed without a provider too, as the pass then hides the list box.
    this.#itemsLoaded(provider);
  }

  #itemsLoaded(provider: Provider | null): void {
    // Several refreshes in a row share one timer and so cause a single pass.
    if (!this.#loadTimer && provider === this.#provider) {
      this.#loadTimer = window.setTimeout(() => {
        this.#loadTimer = 0;
        this.#filterItems();
      });
    }
  }

  #clearTimers(): void {
    for (const timer of [this.#filterTimer, this.#scoringTimer, this.#loadTimer]) {
      clearTimeout(timer);
    }
    this.#filterTimer = this.#scoringTimer = this.#loadTimer = 0;
    this.#ranking = null;
  }

  #cleanQuery(): string {
    // With the prefix ">", the text "> con " becomes "con".
    return this.#query.slice(this.#prefix.length).trim();
  }

  #changeQuery(query: string): void {
    this.#query = query;
    // New text makes the earlier choice, the offered completion and the queued keys void, so the
    // best match gets selected again.
    this.#chosen = null;
    this.#offeredCompletion = null;
    this.#waitingKeys = [];
    void this.#queryChanged();
    // A pending timer is kept instead of restarted, so fast typing does not put off the filtering.
    // The callback reads the text as it is by then.
    this.#filterTimer ||= window.setTimeout(() => this.#filterItems());
  }

  async #queryChanged(): Promise<void> {
    this.#hint.classList.toggle('hidden', Boolean(this.#query));
    await this.#queryChangedCallback?.(this.#query);
    // The provider is read after the callback has finished, because the callback may have set
    // another one.
    this.#provider?.queryChanged(this.#cleanQuery());
  }

  #filterItems(): void {
    // The load timer can lead here while a filter timer is pending; one pass then serves both.
    clearTimeout(this.#filterTimer);
    clearTimeout(this.#scoringTimer);
    this.#filterTimer = this.#scoringTimer = 0;
    if (this.#ranking) {
      // The provider may have dropped items since the pass began.
      const count = this.#provider?.itemCount() ?? 0;
      // A pass that is cut short still shows what it has found, so the rows keep changing during
      // fast typing. This must come before `#rankedQuery` is set anew, since `#showResult` takes
      // the rows' query from it.
      this.#showResult(this.#ranking.result().filter(index => index < count));
      this.#ranking = null;
    }
    this.#listBox.classList.toggle('hidden', !this.#provider);
    if (!this.#provider) {
      return;
    }
    this.#setProgress(0);
    this.#progressBar.classList.remove('hidden', 'filtered-widget-progress-fade');
    this.#rankedQuery = this.#query;
    this.#ranking = new Ranking(this.#provider, this.#provider.rewriteQuery(this.#cleanQuery()));
    // The first slice runs at once, so a short list is complete without a further timer.
    this.#scoreSlice(this.#ranking, performance.now());
  }

  #scoreSlice(ranking: Ranking, startTime: number): void {
    const isDone = ranking.scoreSlice();
    // Counts from the start of the pass, including the waits between slices. A pass of 30 ms never
    // moves the bar and just hides it, while one of 120 ms fills it and lets it fade.
    const elapsed = performance.now() - startTime;
    if (!isDone) {
      this.#scoringTimer = window.setTimeout(() => this.#scoreSlice(ranking, startTime));
      if (elapsed > 50) {
        this.#setProgress(ranking.fractionDone());
      }
      return;
    }
    // Both fields are reset before the result is shown, because a waiting Enter would otherwise
    // find the list still behind and be queued again.
    this.#scoringTimer = 0;
    this.#ranking = null;
    if (elapsed > 100) {
      this.#setProgress(1);
      this.#progressBar.classList.add('filtered-widget-progress-fade');
    } else {
      this.#progressBar.classList.add('hidden');
    }
    this.#showResult(ranking.result());
  }

  #isBehind(): boolean {
    // The timers alone are not enough: while `#filterItems` shows a partial result they are
    // cleared, and only `#ranking` tells that the rows are not final.
    return Boolean(this.#filterTimer || this.#scoringTimer || this.#loadTimer || this.#ranking);
  }

  #setProgress(fraction: number): void {
    this.#progressBar.style.transform = `scaleX(${fraction})`;
  }

  #showResult(indices: number[]): void {
    const {element} = this.#list;
    // Measured before the rows change, to tell below whether the list must adapt to a new height.
    const oldHeight = element.offsetHeight;
    element.classList.toggle('hidden', !indices.length);
    this.#notFound.classList.toggle('hidden', indices.length > 0);
    if (!indices.length && this.#provider) {
      this.#notFound.textContent = this.#provider.notFoundText(this.#cleanQuery());
      ARIAUtils.alert(this.#notFound.textContent);
      // Forgets the last label, so the same row is announced again when it comes back after an
      // empty result.
      this.#announced = '';
    }
    this.#items.replaceAll(indices);
    if (indices.length) {
      this.#list.selectItem(this.#findChosen(indices) ?? indices[0]);
      // Stays silent if the selected row reads as before, for instance when another typed letter
      // leaves the same best match.
      if (this.#list.elementAtIndex(this.#list.selectedIndex()).ariaLabel !== this.#announced) {
        this.#announceSelected();
      }
    }
    if (element.offsetHeight !== oldHeight) {
      this.#list.viewportResized();
    }
    // Must be set before the replay, which compares it with the typed text.
    this.#shownQuery = this.#rankedQuery;
    // The queue is emptied first, as `#onListKey` puts a key behind others that wait. A key that
    // is still too early goes back, and those after it follow in order.
    for (const event of this.#waitingKeys.splice(0)) {
      this.#onListKey(event);
    }
  }

  #findChosen(indices: number[]): number | undefined {
    const {item, key} = this.#chosen ?? {};
    const isSame = (index: number) => this.#provider?.itemKeyAt(index) === key;
    // The old index wins if it still has the same key, which tells rows with equal keys apart.
    // Otherwise the first row with that key is taken, as when an item inserted in front has moved
    // the choice from 1 to 2.
    return this.#chosen ? (indices.find(index => index === item && isSame(index)) ?? indices.find(isSame)) : undefined;
  }

  createElementForItem(item: number): Element {
    const wrapper = document.createElement('div');
    wrapper.className = 'filtered-list-widget-item-wrapper';
    const box = wrapper.createChild('div', 'filtered-list-widget-item');
    box.classList.add(this.#provider?.renderAsTwoRows() ? 'two-rows' : 'one-row');
    const title = box.createChild('div', 'filtered-list-widget-title');
    const subtitle = box.createChild('div', 'filtered-list-widget-subtitle');
    // Keeps the row's height when there is no subtitle.
    subtitle.textContent = '\u200B';
    if (this.#provider) {
      this.#provider.renderItem(item, this.#cleanQuery(), title, subtitle);
      wrapper.setAttribute('jslog', `${VisualLogging.item(this.#provider.jslogContextAt(item)).track({click: true})}`);
    }
    // Without the separators, title and tag would be read as one word.
    const parts = [...box.children, ...wrapper.children].filter(part => part !== box);
    // Title and subtitle come first, then what the provider has put beside the box. Parts without
    // text, such as icons or the placeholder, drop out: "Show Memory" with the tag "Panel" gives
    // "Show Memory, Panel".
    const texts = parts.map(({textContent}) => textContent.replace('\u200B', '').trim());
    ARIAUtils.setLabel(wrapper, texts.filter(Boolean).join(', '));
    return wrapper;
  }

  heightForItem(): number {
    return 0;
  }

  isItemSelectable(): boolean {
    return true;
  }

  selectedItemChanged(_from: unknown, _to: unknown, fromElement: Element | null, toElement: Element | null): void {
    fromElement?.classList.remove('selected');
    toElement?.classList.add('selected');
    // The focus stays in the prompt, so a screen reader learns of the current row only through
    // this reference.
    ARIAUtils.setActiveDescendant(this.#prompt, toElement);
  }

  updateSelectedItemARIA(): boolean {
    return false;
  }

  #onKeyDown(event: KeyboardEvent): void {
    // During composition the keys belong to the input method; Enter, for example, accepts the
    // composed text.
    if (event.isComposing) {
      return;
    }
    // Without a fitting history entry, Tab moves through the rows like an arrow key.
    if (event.key === 'Tab' && !event.shiftKey && this.#completeFromHistory()) {
      event.consume(true);
    } else if (LIST_KEYS.has(event.key)) {
      this.#onListKey(event);
    }
  }

  /**
   * Enter waits until no pass is pending. The other keys need only rows that belong to the present
   * text, so they keep working while items are loaded again.
   */
  #onListKey(event: KeyboardEvent): void {
    const isEnter = event.key === 'Enter';
    if (isEnter && this.#provider) {
      event.preventDefault();
    }
    // Enter must select the best match for the typed text, and arrows start from it, not from a row of an outdated list.
    const isEarly = !this.#provider || (isEnter ? this.#isBehind() : this.#shownQuery !== this.#query);
    // A key also waits behind earlier ones: after a queued ArrowDown, Enter must choose the second
    // row, not the first.
    if (isEarly || this.#waitingKeys.length) {
      this.#waitingKeys.push(event);
      if (!isEnter) {
        event.consume(true);
      }
    } else if (isEnter) {
      this.#selectCurrentRow(event);
    } else if (this.#moveSelection(event)) {
      event.consume(true);
      this.#selectionMoved();
    }
  }

  /**
   * Returns whether the selection has moved; if not, the key keeps its normal effect. The argument
   * `true` lets single steps wrap around at the ends.
   */
  #moveSelection({key, shiftKey}: KeyboardEvent): boolean {
    switch (key) {
      case 'Tab':
        return shiftKey ? this.#list.selectPreviousItem(true) : this.#list.selectNextItem(true);
      case 'ArrowUp':
        return this.#list.selectPreviousItem(true);
      case 'ArrowDown':
        return this.#list.selectNextItem(true);
      case 'PageUp':
        return this.#list.selectItemPreviousPage();
      case 'PageDown':
        return this.#list.selectItemNextPage();
      default:
        return false;
    }
  }

  #selectCurrentRow(event: Event): void {
    const index = this.#list.selectedIndex();
    // With no row selected, as in an empty list, Enter chooses nothing and the dialog stays open.
    if (index !== -1) {
      VisualLogging.logClick(this.#list.elementAtIndex(index), event);
      // Rows can outlast the provider's items. If it has none left, it gets null instead of an
      // outdated index.
      this.#selectItem(this.#provider?.itemCount() ? this.#list.selectedItem() : null);
    }
  }

  #completeFromHistory(): boolean {
    const query = this.#query;
    // The newest entry that continues the typed text wins; an entry equal to it would add nothing.
    const completion = this.#promptHistory.findLast(entry => entry !== query && entry.startsWith(query));
    if (completion === undefined) {
      return false;
    }
    if (this.#offeredCompletion === completion) {
      this.setQuery(completion);
    } else {
      this.#prompt.focus();
      this.#prompt.setText(completion);
      // Only the added part is selected, so typing on replaces it.
      this.setQuerySelectedRange(query.length, completion.length);
      // `#query` still holds the typed text, so the next Tab finds the same entry and accepts it.
      // Any change of the text in between withdraws the offer.
      this.#offeredCompletion = completion;
    }
    return true;
  }

  #onClick(event: Event): void {
    const item = this.#list.itemForNode(event.target as Node);
    if (item !== null) {
      event.consume(true);
      this.#selectItem(item);
    }
  }

  #onMouseMove(event: Event): void {
    const item = this.#list.itemForNode(event.target as Node);
    // The pointer fires many events over one row, and the check keeps it from being announced each
    // time.
    if (item !== null && item !== this.#list.selectedItem()) {
      this.#list.selectItem(item);
      this.#selectionMoved();
    }
  }

  #selectionMoved(): void {
    const item = this.#list.selectedItem();
    // The key is stored with the index because the index may stand for another item after a
    // refresh.
    this.#chosen = item !== null && this.#provider ? {item, key: this.#provider.itemKeyAt(item)} : null;
    this.#announceSelected();
  }

  #announceSelected(): void {
    const index = this.#list.selectedIndex();
    this.#announced = this.#list.elementAtIndex(index).ariaLabel ?? '';
    ARIAUtils.alert(i18nString(UIStrings.sItemSOfS, {PH1: this.#announced, PH2: index + 1, PH3: this.#items.length}));
  }

  #selectItem(item: number | null): void {
    // Stored with its prefix, as completion compares entries with the whole text.
    this.#promptHistory.push(this.#query);
    if (this.#promptHistory.length > HISTORY_LENGTH) {
      this.#promptHistory.shift();
    }
    // Must come before the dialog hides, since hiding detaches the provider, which may drop its
    // items.
    this.#provider?.selectItem(item, this.#cleanQuery());
    // The item may have opened a dialog in this one's place.
    if (this.#dialog?.isShowing()) {
      this.#dialog.hide();
      // Otherwise the field that gets the focus back would keep it from what the item is about to show.
      endTyping();
    }
  }
}

/** Keeps letters whose capital is longer, such as "ß", so that offsets stay correct. */
function upperCase(text: string): string {
  // "Straße" becomes "STRAßE" and keeps its six characters. The `u` flag takes a surrogate pair as
  // one letter.
  return text.replace(/./gu, letter => (letter.toUpperCase().length === letter.length ? letter.toUpperCase() : letter));
}

/**
 * Deleted runs are query characters that the text lacks, so there is no match. Inserted runs only
 * move the offset: "CS" in "CONSOLE" gives ranges of length 1 at offsets 0 and 3.
 */
function rangesOfQuery(query: string, text: string): HighlightRange[] | null {
  const ranges: HighlightRange[] = [];
  let offset = 0;
  for (const [operation, run] of charDiff(query, text)) {
    if (operation === Operation.Delete) {
      return null;
    }
    if (operation === Operation.Equal) {
      ranges.push({offset, length: run.length});
    }
    offset += run.length;
  }
  return ranges;
}
