/*
 * Defines a custom element that lays a typing field over a read-only one, whose text is the typed
 * text plus a suggestion. Setting `data` renders both fields; until then, methods that need them
 * throw. Rendering covers the prefix, labels and handlers, while the texts are written straight to
 * the fields, so a new prefix doesn't disturb what was typed. Each input resets the read-only
 * field to the plain text and is then announced by an event.
 */
import {html, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './textPrompt.css?inline';

export interface TextPromptData {
  ariaLabel: string;
  prefix: string;
  suggestion: string;
}

/** The user typed; `data` is the whole text. */
export class PromptInputEvent extends Event {
  /**
   * Has to equal the key in `HTMLElementEventMap` below, from which listeners get the type of
   * their event.
   */
  static readonly eventName = 'promptinputchanged';
  readonly data: string;

  constructor(value: string) {
    // Made without options, the event doesn't bubble, so it must be listened for on the prompt
    // itself.
    super(PromptInputEvent.eventName);
    this.data = value;
  }
}

/** A line of text after a fixed prefix. What a suggestion adds to the typed text shows faintly behind it. */
export class TextPrompt extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #ariaLabelText = '';
  #prefixText = '';
  #suggestionText = '';

  get data(): TextPromptData {
    return {ariaLabel: this.#ariaLabelText, prefix: this.#prefixText, suggestion: this.#suggestionText};
  }

  set data({ariaLabel, prefix, suggestion}: TextPromptData) {
    this.#ariaLabelText = ariaLabel;
    this.#prefixText = prefix;
    this.#suggestionText = suggestion;
    this.#render();
  }

  #input(): HTMLInputElement {
    const input = this.#shadow.querySelector<HTMLInputElement>('.input');
    if (!input) {
      throw new Error('Expected an input element!');
    }
    return input;
  }

  #suggestion(): HTMLInputElement {
    const suggestion = this.#shadow.querySelector<HTMLInputElement>('.suggestion');
    if (!suggestion) {
      throw new Error('Expected an suggestion element!');
    }
    return suggestion;
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  override focus(): void {
    this.#input().focus();
  }

  moveCaretToEndOfInput(): void {
    const {length} = this.#input().value;
    this.setSelectedRange(length, length);
  }

  onInput(): void {
    const {value} = this.#input();
    // Comes before the event, so that a listener can call `setSuggestion` right away without
    // having its suggestion wiped afterwards.
    this.#showSuggestion(value);
    this.dispatchEvent(new PromptInputEvent(value));
  }

  #showSuggestion(text: string): void {
    // The text has to be set before scrolling, because the browser limits `scrollLeft` to the
    // width of the present content.
    this.#suggestion().value = text;
    this.onScroll();
  }

  /** A long text scrolls with the caret, and the suggestion with the text. */
  onScroll(): void {
    this.#suggestion().scrollLeft = this.#input().scrollLeft;
  }

  onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'Enter') {
      // Stops just the browser's own reaction. The event still travels on, so whoever holds the
      // prompt can act on Enter.
      event.preventDefault();
    }
  }

  /** The end is limited to the text's length and is never before the start. */
  setSelectedRange(start: number, end: number): void {
    if (start < 0) {
      throw new RangeError('Selected range start must be a nonnegative integer');
    }
    const input = this.#input();
    // `Math.min` cuts the end to the text, and `Math.max` then lifts it to the start. With 'abc',
    // (1, 9) selects 1 to 3 and (2, 0) gives a caret at 2. A start beyond the text is left to the
    // browser, which limits it to the length.
    input.setSelectionRange(start, Math.max(start, Math.min(end, input.value.length)));
  }

  setPrefix(prefix: string): void {
    this.#prefixText = prefix;
    this.#render();
  }

  /** Shown after the typed text until the next input. */
  setSuggestion(suggestion: string): void {
    this.#suggestionText = suggestion;
    this.#showSuggestion(this.#suggestion().value + suggestion);
    this.#render();
  }

  /**
   * Sets the text from code. Assigning `value` fires no input event, so listeners of
   * `PromptInputEvent` aren't told.
   */
  setText(text: string): void {
    const input = this.#input();
    input.value = text;
    this.#showSuggestion(text);
    // Asks the shadow root, since `document.activeElement` would name the prompt and not the field
    // inside. Without the focus the caret isn't moved and the page doesn't scroll.
    if (this.#shadow.activeElement === input) {
      this.moveCaretToEndOfInput();
      input.scrollIntoView();
    }
  }

  /**
   * The handlers in the template are passed unbound. Lit calls them with `host` as `this`; without
   * that option `this` would be the input, and access to the private members would throw.
   */
  #render(): void {
    // The fields' texts are the user's, not the template's.
    render(
      html`<span class="prefix">${this.#prefixText} </span>
        <span class="text-prompt-input">
          <input
            class="input"
            aria-label=${this.#ariaLabelText}
            spellcheck="false"
            @input=${this.onInput}
            @keydown=${this.onKeyDown}
            @scroll=${this.onScroll}
          /><input class="suggestion" readonly tabindex="-1" aria-label=${`${this.#ariaLabelText} Suggestion`} />
        </span>`,
      this.#shadow,
      {host: this},
    );
  }
}

// Must have run before `new TextPrompt()`, as the browser refuses to construct an element class
// that isn't registered.
customElements.define('rorezuvu-text-prompt', TextPrompt);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-text-prompt': TextPrompt;
  }

  interface HTMLElementEventMap {
    promptinputchanged: PromptInputEvent;
  }
}
