/*
 * Turns an element into an editable line with completion, shown as ghost text behind the caret and
 * as a list in a SuggestBox. Typing runs through the input handler, which adapts the suggestions
 * at hand and schedules a request; the answer sets the range of the word to complete and goes to
 * the box, which reports its selection back through applySuggestion. The preview exists only while
 * both that range and a current suggestion are set, and accepting writes it into the text. Ghost
 * text sits inside the editable element, so the text has to be read through text() and not from
 * the DOM. An element must be attached before nearly everything else.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as DOMUtilities from '#core/platform/DOMUtilities.ts';
import {stripLineBreaks} from '#core/platform/StringUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ElementFocusRestorer} from '#ui/legacy/dom/ElementHelpers.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {SuggestBox, type SuggestBoxDelegate, type Suggestion, type Suggestions} from './SuggestBox.ts';
import textPromptStyles from './textPrompt.css?inline';

export const Events = {TextChanged: 'TextChanged'} as const;

export interface EventTypes {
  TextChanged: undefined;
}

/** Gives the completions of a word, which stands behind `textBefore`. */
export type CompletionProvider = (textBefore: string, word: string, force?: boolean) => Promise<Suggestions>;

const DEFAULT_STOP_CHARACTERS = ' =:[({;,!+-*/&|^<>.';
const DEFAULT_AUTOCOMPLETION_TIMEOUT = 100;
const MAX_VISIBLE_SUGGESTIONS = 20;

/** Makes an element an editable line that completes the word at its caret. */
export class TextPrompt extends ObjectWrapper<EventTypes> implements SuggestBoxDelegate {
  /** The context of the element's visual logging, to be set before attaching. */
  jslogContext?: string;
  protected proxyElement: HTMLElement | null = null;
  /** Whether line breaks stay in the text, and Shift+Enter types one. */
  protected isMultiline = false;

  #proxyElementDisplay = 'inline-block';
  #autocompletionTimeout = DEFAULT_AUTOCOMPLETION_TIMEOUT;
  #title = '';
  /** The columns of the word that the suggestions complete, while there are any. */
  #queryRange: {startColumn: number; endColumn: number} | null = null;
  /**
   * The text as of the last input, setText or accepted suggestion. Comparing it with the new text
   * tells typing at the end from other edits.
   */
  #previousText = '';
  /**
   * May outlast its suggestions; it counts only while there is a query range.
   */
  #currentSuggestion: Suggestion | null = null;
  /**
   * Grows with each request and each cancellation, so an answer is used only if its number is
   * still the current one.
   */
  #completionRequestId = 0;
  #completionTimer?: number;
  readonly #ghostTextElement = document.createElement('span');
  /** Positions of the opening parentheses whose closing ones the last accepted suggestion inserted. */
  #leftParenthesesIndices: number[] = [];
  #loadCompletions?: CompletionProvider;
  #completionStopCharacters = DEFAULT_STOP_CHARACTERS;
  #usesSuggestionBuilder = false;
  #element?: HTMLElement;
  #rootElement: HTMLElement | null = null;
  #suggestBox?: SuggestBox;
  /**
   * Aborting it removes all listeners that attach has added to the element.
   */
  #listening?: AbortController;
  /**
   * Null while not editing. Holds what stopEditing has to undo.
   */
  #editing: {blurListener?: (event: Event) => void; oldTabIndex: number} | null = null;
  #focusRestorer?: ElementFocusRestorer;
  #disableDefaultSuggestionForEmptyInput = false;

  constructor() {
    super();
    this.#ghostTextElement.classList.add('auto-complete-text');
    // Keeps the caret and the user's edits out of the preview, although it lies within the
    // editable element.
    this.#ghostTextElement.setAttribute('contenteditable', 'false');
    ARIAUtils.setHidden(this.#ghostTextElement, true);
  }

  /** With `usesSuggestionBuilder` each accepted suggestion asks for the next one. */
  initialize(completions: CompletionProvider, stopCharacters?: string, usesSuggestionBuilder?: boolean): void {
    this.#loadCompletions = completions;
    // An empty string also selects the default characters.
    this.#completionStopCharacters = stopCharacters || DEFAULT_STOP_CHARACTERS;
    this.#usesSuggestionBuilder = usesSuggestionBuilder ?? false;
  }

  setAutocompletionTimeout(timeout: number): void {
    this.#autocompletionTimeout = timeout;
  }

  renderAsBlock(): void {
    // Takes effect at the next attach, which is where the display value is read.
    this.#proxyElementDisplay = 'block';
  }

  disableDefaultSuggestionForEmptyInput(): void {
    this.#disableDefaultSuggestionForEmptyInput = true;
  }

  /** Puts a proxy around the element and returns it; listeners on it hear the keys that the prompt leaves. */
  attach(element: HTMLElement): HTMLElement {
    if (this.proxyElement) {
      throw new Error('Cannot attach an attached TextPrompt');
    }
    this.#element = element;
    this.proxyElement = element.ownerDocument.createElement('span');
    // The styles go into the proxy so that they also apply inside a shadow root.
    ThemeSupport.instance().appendStyle(this.proxyElement, textPromptStyles);
    this.#rootElement = this.proxyElement.createChild('div', 'text-prompt-root') as HTMLElement;
    this.proxyElement.style.display = this.#proxyElementDisplay;
    // The proxy takes the element's place first, and then the element moves into it; detach
    // reverses this.
    element.before(this.proxyElement);
    this.#rootElement.appendChild(element);

    // An element that brings its own logging configuration keeps it.
    if (!element.hasAttribute('jslog')) {
      element.setAttribute(
        'jslog',
        `${VisualLogging.textField()
          .track({
            keydown: 'ArrowLeft|ArrowUp|PageUp|Home|PageDown|ArrowRight|ArrowDown|End|Space|Tab|Enter|Escape',
            change: true,
          })
          .context(this.jslogContext)}`,
      );
    }
    element.classList.add('text-prompt');
    ARIAUtils.markAsTextBox(element);
    ARIAUtils.setAutocomplete(element, 'both');
    ARIAUtils.setHasPopup(element, 'listbox');
    element.setAttribute('contenteditable', 'plaintext-only');

    this.#listening = new AbortController();
    const {signal} = this.#listening;
    // Listening on the element itself lets the prompt see a key before the proxy does, so a key it
    // consumes does not reach the owner.
    element.addEventListener('keydown', event => this.onKeyDown(event), {signal});
    element.addEventListener('beforeinput', event => this.#onBeforeInput(event), {signal});
    element.addEventListener('input', event => this.#onInput(event as InputEvent), {signal});
    element.addEventListener('wheel', event => this.onMouseWheel(event), {signal});
    element.addEventListener('selectstart', () => this.clearAutocomplete(), {signal});
    element.addEventListener('blur', () => this.clearAutocomplete(), {signal});

    this.#suggestBox = new SuggestBox(this, MAX_VISIBLE_SUGGESTIONS);
    if (this.#title) {
      Tooltip.install(this.proxyElement, this.#title);
    }
    return this.proxyElement;
  }

  attachAndStartEditing(element: HTMLElement, blurListener?: (event: Event) => void): HTMLElement {
    const proxyElement = this.attach(element);
    this.startEditing(blurListener);
    return proxyElement;
  }

  element(): HTMLElement {
    if (!this.#element) {
      throw new Error('Expected an already attached element!');
    }
    return this.#element;
  }

  ownerElement(): HTMLElement {
    return this.element();
  }

  detach(): void {
    const element = this.element();
    // Comes first so that the ghost text and listeners are gone before the element returns to its
    // old place. The element stays known afterwards, so element() still works on a detached
    // prompt.
    this.removeFromElement();
    this.#focusRestorer?.restore();
    this.#focusRestorer = undefined;
    if (this.proxyElement?.parentNode) {
      this.proxyElement.replaceWith(element);
    }
    this.proxyElement = null;
    element.classList.remove('text-prompt');
    element.removeAttribute('contenteditable');
    ARIAUtils.removeRole(element);
    ARIAUtils.clearAutocomplete(element);
    ARIAUtils.setHasPopup(element, 'false');
  }

  removeFromElement(): void {
    this.clearAutocomplete();
    this.#listening?.abort();
    this.stopEditing();
    this.#suggestBox?.hide();
  }

  startEditing(blurListener?: (event: Event) => void): void {
    const element = this.element();
    this.#rootElement?.classList.add('text-prompt-editing');
    // Read before it is changed below, so that stopEditing can restore it.
    const oldTabIndex = element.tabIndex;
    this.#focusRestorer = new ElementFocusRestorer(element);
    this.#editing = {blurListener, oldTabIndex};
    if (blurListener) {
      element.addEventListener('blur', blurListener);
    }
    if (oldTabIndex < 0) {
      element.tabIndex = 0;
    }
    // An empty prompt offers suggestions right away, without waiting for a key.
    if (!this.text()) {
      this.autoCompleteSoon();
    }
  }

  stopEditing(): void {
    // Makes a repeated call harmless, and lets detach call this for a prompt that was attached but
    // never edited.
    if (!this.#editing) {
      return;
    }
    const {blurListener, oldTabIndex} = this.#editing;
    this.#editing = null;
    this.element().tabIndex = oldTabIndex;
    if (blurListener) {
      this.element().removeEventListener('blur', blurListener);
    }
    this.#rootElement?.classList.remove('text-prompt-editing');
  }

  focus(): void {
    this.element().focus();
  }

  // Text

  text(): string {
    const text = this.element().textContent ?? '';
    const ghostText = this.#ghostTextElement.parentNode ? (this.#ghostTextElement.textContent ?? '') : '';
    // The ghost text is appended last, so cutting its length off the end leaves the typed part:
    // "method:" with the ghost "thod:" gives 7 - 5 = 2 characters, "me".
    return text.slice(0, text.length - ghostText.length);
  }

  textWithCurrentSuggestion(): string {
    const text = this.text();
    if (!this.#queryRange || !this.#currentSuggestion) {
      return text;
    }
    const {startColumn, endColumn} = this.#queryRange;
    // Replaces the word with the whole suggestion and keeps what surrounds it. In "method:x -me"
    // with range 10 to 12, the suggestion "method:" gives "method:x -method:".
    return text.slice(0, startColumn) + this.#currentSuggestion.text + text.slice(endColumn);
  }

  /** Announces no change. */
  setText(text: string): void {
    this.clearAutocomplete();
    this.element().textContent = text;
    // Later input is compared with this text; an outdated value would make typing look like an
    // edit elsewhere.
    this.#previousText = this.text();
    if (this.element().hasFocus()) {
      this.moveCaretToEndOfPrompt();
      this.element().scrollIntoView({block: 'nearest'});
    }
  }

  setSelectedRange(startIndex: number, endIndex: number): void {
    if (startIndex < 0) {
      throw new RangeError('Selected range start must be a nonnegative integer');
    }
    // The end is limited to the text and raised to the start if it lies before it: in "abc", 1 to
    // 99 selects 1 to 3, and 2 to 1 gives a caret at 2.
    const end = Math.max(startIndex, Math.min(endIndex, this.text().length));
    this.#setDOMSelection(Math.min(startIndex, end), end);
  }

  title(): string {
    return this.#title;
  }

  setTitle(title: string): void {
    this.#title = title;
    // Before attaching, the title is only stored, and attach installs the tooltip.
    if (this.proxyElement) {
      Tooltip.install(this.proxyElement, title);
    }
  }

  setPlaceholder(placeholder: string, ariaPlaceholder?: string): void {
    if (placeholder) {
      this.element().setAttribute('data-placeholder', placeholder);
      ARIAUtils.setPlaceholder(this.element(), ariaPlaceholder || placeholder);
    } else {
      this.element().removeAttribute('data-placeholder');
      ARIAUtils.setPlaceholder(this.element(), null);
    }
  }

  setEnabled(enabled: boolean): void {
    this.element().setAttribute('contenteditable', enabled ? 'plaintext-only' : 'false');
    this.element().classList.toggle('disabled', !enabled);
  }

  // Events

  /** For subclasses. */
  onMouseWheel(_event: Event): void {}

  onKeyDown(event: KeyboardEvent): void {
    // While an input method composes, the keys belong to it.
    if (event.isComposing) {
      return;
    }
    // An open list gets each key first. Only keys it declines go on to the prompt's own handling.
    if (this.isSuggestBoxVisible() && this.#suggestBox?.keyPressed(event)) {
      VisualLogging.logKeyDown(this.#suggestBox.element, event);
      event.consume(true);
      return;
    }
    let handled = false;
    switch (event.key) {
      case 'Tab':
        handled = this.tabKeyPressed(event);
        break;
      case 'ArrowLeft':
      case 'ArrowUp':
      case 'PageUp':
      case 'Home':
        this.clearAutocomplete();
        break;
      case 'PageDown':
      case 'ArrowRight':
      case 'ArrowDown':
      case 'End':
        // Only at the end of the text do these keys accept the preview. If nothing was accepted,
        // the key stays unhandled and the browser moves the caret.
        if (this.isCaretAtEndOfPrompt()) {
          handled = this.acceptAutoComplete();
        } else {
          this.clearAutocomplete();
        }
        break;
      case 'Escape':
        if (this.isSuggestBoxVisible()) {
          // Escape is used up only when it closes a list, so without one it reaches the owner.
          this.clearAutocomplete();
          handled = true;
        }
        break;
      case ' ':
        if (event.ctrlKey && !event.metaKey && !event.altKey && !event.shiftKey) {
          this.autoCompleteSoon(true);
          handled = true;
        }
        break;
    }
    if (event.key === 'Enter' && !(this.isMultiline && event.shiftKey)) {
      // Prevents the line break but does not consume the event, so the owner still hears Enter.
      event.preventDefault();
    }
    if (handled) {
      event.consume(true);
    }
  }

  tabKeyPressed(_event: Event): boolean {
    // When nothing was accepted the result is false, and Tab moves the focus as usual.
    return this.acceptAutoComplete();
  }

  /** A paste of several lines becomes one line by an edit of the browser's own, which the user can undo. */
  #onBeforeInput(event: InputEvent): void {
    // Browsers deliver pasted text in either of the two properties, depending on the kind of
    // editable element.
    const text = event.data ?? event.dataTransfer?.getData('text/plain') ?? '';
    if (event.inputType === 'insertFromPaste' && /[\r\n]/.test(text) && !this.isMultiline) {
      event.preventDefault();
      this.element().ownerDocument.execCommand('insertText', false, stripLineBreaks(text));
    }
  }

  #onInput({data}: InputEvent): void {
    let text = this.text();
    if (text.includes('\n') && !this.isMultiline) {
      // Dropped.
      text = stripLineBreaks(text);
      this.setText(text);
    } else if (!text) {
      // The browser leaves a line break in a field that was emptied by hand, which would hide the placeholder.
      this.element().querySelector('br')?.remove();
    }

    const caret = this.#caretPosition();
    // The typed parenthesis is already in the text at this point, so the caret stands behind it
    // and text[caret] is the character that follows.
    if (data === ')' && caret >= 0 && text[caret] === ')') {
      // Takes the nearest recorded opening parenthesis before the caret. It is then removed, so
      // each one allows a single step over a closing parenthesis.
      const opening = this.#leftParenthesesIndices.findLastIndex(index => index < caret);
      if (opening !== -1) {
        // Moves the caret past the closing parenthesis that an accepted suggestion inserted.
        this.#leftParenthesesIndices.splice(opening, 1);
        this.setText(text.slice(0, caret) + text.slice(caret + 1));
        return;
      }
    }

    // A stop character may accept the suggestion. Otherwise the present suggestions are narrowed
    // to the new text; deletions carry no data and go straight there.
    if (!data || !this.#acceptSuggestionOnStopCharacters(data)) {
      this.#followTyping(text);
    }
    this.#refreshGhostText();
    // Updated only now because #followTyping needs the text from before this input.
    this.#previousText = this.text();
    this.dispatchEventToListeners(Events.TextChanged);
    this.autoCompleteSoon();
  }

  /** Withdraws the suggestions that the text has left behind. The next ones may take a while. */
  #followTyping(text: string): void {
    if (!this.#queryRange) {
      return;
    }
    // Characters were added at the end, so the word grows with them: from "na" with range 0 to 2,
    // typing "v" gives range 0 to 3 and the word "nav". After any other edit, such as a deletion,
    // the range is no longer reliable and is dropped.
    if (text.startsWith(this.#previousText)) {
      this.#queryRange.endColumn += text.length - this.#previousText.length;
      const word = text.slice(this.#queryRange.startColumn, this.#queryRange.endColumn);
      this.#suggestBox?.followWord(word, longer => this.isOwnWord(longer));
    } else {
      this.#queryRange = null;
      this.#suggestBox?.followWord(null);
    }
  }

  #acceptSuggestionOnStopCharacters(data: string): boolean {
    if (!this.#currentSuggestion || !this.#queryRange || data.length !== 1) {
      return false;
    }
    const {startColumn, endColumn} = this.#queryRange;
    const query = this.text().slice(startColumn, endColumn);
    // Needs a typed word that the suggestion continues with exactly this character: "foo" and "."
    // fit "foo.bar". With an empty word, a stop character accepts nothing.
    if (
      !query ||
      !this.#completionStopCharacters.includes(data) ||
      !this.#currentSuggestion.text.startsWith(query + data)
    ) {
      return false;
    }
    // The stop character is already in the text. Including it in the range lets the suggestion
    // replace it; otherwise "foo." would become "foo.bar.".
    this.#queryRange.endColumn++;
    return this.acceptAutoComplete();
  }

  // Completion

  /** For subclasses: whether the user means the typed word itself, and none of the suggestions that continue it. */
  protected isOwnWord(_longer: Suggestions): boolean {
    return false;
  }

  /** For subclasses: suggestions beside those of the provider. */
  additionalCompletions(_query: string): Suggestions {
    return [];
  }

  isSuggestBoxVisible(): boolean {
    return this.#suggestBox?.visible() ?? false;
  }

  autoCompleteSoon(force?: boolean): void {
    if (force) {
      // The one that typing has scheduled would ask for less.
      window.clearTimeout(this.#completionTimer);
      this.#completionTimer = undefined;
    }
    // An open list is refreshed without delay.
    const immediately = force || this.isSuggestBoxVisible();
    // A timer that is already running is kept, so quick typing shares one request: with a delay of
    // 100 ms, keys at 0 and 60 ms lead to one request at 100 ms.
    this.#completionTimer ??= window.setTimeout(
      () => void this.complete(force),
      immediately ? 0 : this.#autocompletionTimeout,
    );
  }

  #clearAutocompleteTimeout(): void {
    window.clearTimeout(this.#completionTimer);
    // The handle must be reset as well, since autoCompleteSoon starts a timer only while there is
    // none.
    this.#completionTimer = undefined;
    // Answers that are still on their way come too late.
    this.#completionRequestId++;
  }

  async complete(force?: boolean): Promise<void> {
    this.#clearAutocompleteTimeout();
    const element = this.element();
    const selection = element.getComponentSelection();
    if (!selection?.rangeCount) {
      return;
    }
    const selectionRange = selection.getRangeAt(0);
    // Without force, completion needs the caret at the end or an open list. A selection of several
    // characters rules it out in either case.
    if (!selectionRange.collapsed || !(force || this.isCaretAtEndOfPrompt() || this.isSuggestBoxVisible())) {
      this.clearAutocomplete();
      return;
    }
    // Looks only backward, so the word is the part between the last stop character and the caret,
    // even when more letters follow.
    const wordRange = DOMUtilities.rangeOfWord(
      selectionRange.startContainer,
      selectionRange.startOffset,
      this.#completionStopCharacters,
      element,
      'backward',
    );
    const word = wordRange.toString();
    // Taken before waiting. Whatever cancels or starts a completion meanwhile raises the counter,
    // and this answer is then dropped.
    const requestId = ++this.#completionRequestId;
    const suggestions = await this.#loadCompletions?.(this.#rangeBefore(wordRange).toString(), word, Boolean(force));
    if (suggestions && requestId === this.#completionRequestId) {
      this.#completionsReady(selection, wordRange, word, Boolean(force), suggestions);
    }
  }

  #rangeBefore(range: Range): Range {
    const before = range.cloneRange();
    before.setStart(this.element(), 0);
    before.setEnd(range.startContainer, range.startOffset);
    return before;
  }

  #completionsReady(selection: Selection, wordRange: Range, word: string, force: boolean, answer: Suggestions): void {
    const known = new Set<string>();
    // Keeps the first suggestion of each text. The check works because add returns the set, which
    // is truthy.
    let suggestions = answer.filter(({text}) => !known.has(text) && known.add(text));
    if (word) {
      // Additional completions follow the provider's for a typed word, precede them for a forced
      // request on an empty word, and are left out for an unforced one.
      suggestions = suggestions.concat(this.additionalCompletions(word));
    } else if (force) {
      suggestions = this.additionalCompletions(word).concat(suggestions);
    }
    if (!suggestions.length || !selection.rangeCount) {
      this.clearAutocomplete();
      return;
    }

    const selectionRange = selection.getRangeAt(0);
    const fullWordRange = wordRange.cloneRange();
    // Stretches the word to where the selection ends now, since the user may have moved or typed
    // during the wait. If the result is not the requested word plus the selected text, the answer
    // no longer fits and the present state is left alone.
    fullWordRange.setEnd(selectionRange.endContainer, selectionRange.endOffset);
    const fullWord = fullWordRange.toString();
    if (word + selectionRange.toString() !== fullWord) {
      return;
    }
    if (suggestions.every(({text}) => text === fullWord)) {
      // There is nothing to complete, and a list would take the Enter that ends the edit.
      this.clearAutocomplete();
      return;
    }
    // Counts characters from the start of the element, so the column does not depend on how the
    // text is split into nodes.
    const start = this.#rangeBefore(fullWordRange).toString().length;
    // Set before the box receives the suggestions, because applySuggestion draws the ghost text
    // from this range.
    this.#queryRange = {startColumn: start, endColumn: start + fullWord.length};

    // With the default selection disabled, an empty prompt opens a list in which nothing is
    // preselected.
    const selectHighestPriority = !this.#disableDefaultSuggestionForEmptyInput || Boolean(this.text());
    this.#suggestBox?.updateSuggestions(
      this.#boxAtStartOf(fullWordRange),
      suggestions,
      selectHighestPriority,
      !this.isCaretAtEndOfPrompt(),
      this.text(),
    );
  }

  /** Where the word starts in the window; an empty prompt has no text to measure, only its own box. */
  #boxAtStartOf(range: Range): AnchorBox {
    const caret = range.cloneRange();
    caret.collapse(true);
    const box = this.element().boxInWindow();
    const rect = caret.getClientRects()[0];
    if (rect) {
      const own = this.element().getBoundingClientRect();
      // Adds only the distance between the caret and the element's own edge: a word starting at
      // 130 in an element at 100 shifts the box by 30.
      box.x += rect.left - own.left;
      box.y += rect.top - own.top;
      box.height = rect.height;
    }
    // The anchor is a position, not an area, so the list lines up with the start of the word.
    box.width = 0;
    return box;
  }

  applySuggestion(suggestion: Suggestion | null, isIntermediateSuggestion?: boolean): void {
    // Stored before the event below, so that listeners reading textWithCurrentSuggestion already
    // get the new preview.
    this.#currentSuggestion = suggestion;
    this.#refreshGhostText();
    if (isIntermediateSuggestion) {
      this.dispatchEventToListeners(Events.TextChanged);
    }
  }

  #refreshGhostText(): void {
    const suggestion = this.#currentSuggestion;
    if (this.#queryRange && suggestion && !suggestion.hideGhostText && this.isCaretAtEndOfPrompt()) {
      const {startColumn, endColumn} = this.#queryRange;
      // Ghost text can only continue what is typed. A suggestion that does not begin with the
      // typed word, including its case, gets none.
      if (suggestion.text.startsWith(this.text().slice(startColumn))) {
        // Leaves out the part already typed: "method:" with range 0 to 2 shows "thod:".
        this.#ghostTextElement.textContent = suggestion.text.slice(endColumn - startColumn);
        this.element().appendChild(this.#ghostTextElement);
        return;
      }
    }
    this.#ghostTextElement.remove();
  }

  clearAutocomplete(): void {
    // Compared again at the end, so that an event is sent only if a preview was lost. The typed
    // text itself does not change here.
    const beforeText = this.textWithCurrentSuggestion();
    if (this.isSuggestBoxVisible()) {
      this.#suggestBox?.hide();
    }
    this.#clearAutocompleteTimeout();
    // Without a range the current suggestion no longer counts, which is why it need not be reset.
    this.#queryRange = null;
    this.#refreshGhostText();
    if (beforeText !== this.textWithCurrentSuggestion()) {
      this.dispatchEventToListeners(Events.TextChanged);
    }
  }

  /** Puts the previewed suggestion into the text; tells whether that has changed it. */
  acceptAutoComplete(): boolean {
    // An open list accepts its own selection first; the direct way serves when only ghost text is
    // showing.
    const accepted =
      (this.isSuggestBoxVisible() && Boolean(this.#suggestBox?.acceptSuggestion())) || this.#acceptSuggestionInternal();
    if (accepted && this.#usesSuggestionBuilder) {
      this.autoCompleteSoon();
    }
    return accepted;
  }

  acceptSuggestion(): boolean {
    return this.#acceptSuggestionInternal();
  }

  #acceptSuggestionInternal(): boolean {
    const range = this.#queryRange;
    const suggestion = this.#currentSuggestion;
    if (!range || !suggestion) {
      return false;
    }
    const typed = this.text();
    const text = this.textWithCurrentSuggestion();
    const end = suggestion.text.length;
    // Without a selection range the caret goes behind the suggestion. The columns count from the
    // start of the suggestion, so the word's start is added below: "rgb()" with 4 to 4, put at
    // column 10, sets the caret at 14.
    const {startColumn, endColumn} = suggestion.selectionRange ?? {startColumn: end, endColumn: end};
    // The text now contains the suggestion, so clearing must not remove it as a preview.
    this.#queryRange = null;
    // Replacing the content also removes the ghost text and leaves a single text node, as setting
    // the selection requires.
    this.element().textContent = text;
    this.#previousText = text;
    this.#setDOMSelection(range.startColumn + startColumn, range.startColumn + endColumn);
    // Collects each opening parenthesis of the whole new text, so "rgb()" gives [3].
    this.#leftParenthesesIndices = [...text.matchAll(/\(/g)].map(({index}) => index);
    this.clearAutocomplete();
    this.dispatchEventToListeners(Events.TextChanged);
    // False when the suggestion was already typed in full. Callers then leave the key unhandled,
    // so that Enter can end the edit.
    return text !== typed;
  }

  // Caret

  #setDOMSelection(startColumn: number, endColumn: number): void {
    const element = this.element();
    // Merges adjacent text nodes, so that the first child holds the whole text and columns can
    // serve as offsets in it.
    element.normalize();
    const node = element.firstChild;
    // There is no typed text to select in when the element is empty or holds only the ghost text.
    if (!node || node === this.#ghostTextElement) {
      return;
    }
    element.getComponentSelection()?.setBaseAndExtent(node, startColumn, node, endColumn);
  }

  #collapsedSelectionRange(): Range | null {
    const selection = this.element().getComponentSelection();
    const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
    return range?.collapsed ? range : null;
  }

  isCaretAtEndOfPrompt(): boolean {
    const element = this.element();
    const range = this.#collapsedSelectionRange();
    const start = range?.startContainer;
    if (!range || !start?.isSelfOrDescendant(element)) {
      return false;
    }
    // A caret that landed inside the preview is behind all typed text.
    if (this.#ghostTextElement.isSelfOrAncestor(start)) {
      return true;
    }
    if (start.nodeType === Node.TEXT_NODE && range.startOffset < (start.nodeValue ?? '').length) {
      return false;
    }
    // Walks on from the caret in document order. The first text node with content may be the
    // caret's own; another one after it means that text follows, unless it belongs to the ghost
    // text.
    let foundText = false;
    for (let node: Node | null = start; node; node = node.traverseNextNode(element)) {
      if (node.nodeType === Node.TEXT_NODE && node.nodeValue) {
        if (foundText && !this.#ghostTextElement.isAncestor(node)) {
          return false;
        }
        foundText = true;
      }
    }
    return true;
  }

  moveCaretToEndOfPrompt(): void {
    let node: Node = this.element();
    while (node.lastChild) {
      node = node.lastChild;
    }
    // In an empty prompt the node is the element itself, where only offset 0 exists.
    const offset = node.nodeType === Node.TEXT_NODE ? (node.textContent ?? '').length : 0;
    this.element().getComponentSelection()?.collapse(node, offset);
  }

  #caretPosition(): number {
    // Gives -1 when the prompt lacks the focus or more than a caret is selected, which callers
    // must check before using it as an index.
    return this.element().hasFocus() ? (this.#collapsedSelectionRange()?.startOffset ?? -1) : -1;
  }
}
