/*
 * Joins an editable text and a suggestion box in one shadow root. What the user types goes through
 * the content's input event into `expression`, by which the box picks what to offer, while `value`
 * stays as it was until the element loses focus. A `value` set from outside takes the other way,
 * into both the content and `expression`. The box has no focus of its own to rely on here: it gets
 * its events from listeners that it asks this element to add.
 */
import {html, LitElement, type PropertyDeclarations, type PropertyValues, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {codeHighlighterStyles} from '../code_highlighter/codeHighlighterStyles.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import type {EditableContent} from './EditableContent.ts';
import './EditableContent.ts';
import {optionsProperty, type SuggestEvent, type SuggestionFilter, type SuggestionInitEvent} from './SuggestionBox.ts';
import styles from './suggestionInput.css?inline';

/** A word of a line that is edited in place, with the words that may stand there. `value` follows when it is left. */
export class SuggestionInput extends LitElement {
  static override readonly shadowRootOptions: ShadowRootInit = {...LitElement.shadowRootOptions, delegatesFocus: true};

  static override readonly properties: PropertyDeclarations = {
    options: optionsProperty,
    autocomplete: {type: Boolean},
    suggestionFilter: {attribute: false},
    expression: {state: true},
    placeholder: {},
    value: {},
    disabled: {type: Boolean},
    strikethrough: {type: Boolean},
    mimeType: {},
    jslogContext: {attribute: false},
  };

  /**
   * Declared without a field, here and below: a real class field would hide the accessor that Lit
   * makes for the property, and changes would no longer cause an update.
   */
  declare options: readonly string[];
  /** Off, every option is offered whatever is typed. */
  declare autocomplete: boolean;
  declare suggestionFilter?: SuggestionFilter;
  /**
   * Runs ahead of `value` during an edit and is equal to it again after blur.
   */
  declare private expression: string;
  declare placeholder: string;
  declare value: string;
  declare disabled: boolean;
  /** Off, the text is struck through. */
  declare strikethrough: boolean;
  declare mimeType: string;
  declare jslogContext?: string;

  constructor() {
    super();
    this.options = [];
    this.autocomplete = true;
    this.expression = '';
    this.placeholder = '';
    this.value = '';
    this.disabled = false;
    this.strikethrough = true;
    this.mimeType = '';
    // Added first, so that a blur listener that a user of the element adds later, without capture,
    // already reads the new `value`.
    this.addEventListener('blur', this.#onBlur);
  }

  protected override createRenderRoot(): HTMLElement | DocumentFragment {
    const root = super.createRenderRoot();
    adoptStyles(root as ShadowRoot, styles, codeHighlighterStyles);
    return root;
  }

  override connectedCallback(): void {
    super.connectedCallback();
    if (!this.hasAttribute('jslog')) {
      const jslog = VisualLogging.value(this.jslogContext);
      this.setAttribute('jslog', `${jslog.track({keydown: 'ArrowUp|ArrowDown|Enter', change: true, click: true})}`);
    }
  }

  get #content(): EditableContent {
    const content = this.renderRoot?.querySelector('rorezuvu-editable-content');
    if (!content) {
      throw new Error('Attempted to query node before rendering.');
    }
    return content;
  }

  /**
   * `expression` is set here too, since `willUpdate` sees only a changed `value`. With `value`
   * "red", typing "bl" and then choosing "red" leaves `value` the same, and `expression` would
   * stay "bl".
   */
  readonly #onBlur = (): void => {
    window.getSelection()?.removeAllRanges();
    this.value = this.#content.value;
    this.expression = this.value;
  };

  /**
   * Selects the whole text, so that typing replaces it.
   */
  #onFocus(event: FocusEvent): void {
    window.getSelection()?.selectAllChildren(event.currentTarget as Node);
  }

  #onInput(event: Event): void {
    this.expression = (event.currentTarget as EditableContent).value;
  }

  /**
   * Keeps Enter from breaking the line. The event still bubbles on to this element, where the
   * listeners of the box get it.
   */
  #onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'Enter') {
      event.preventDefault();
    }
  }

  /**
   * The listeners go on the host, which the events of the content reach by bubbling.
   */
  #onSuggestionInit({listeners}: SuggestionInitEvent): void {
    for (const [name, handler] of listeners) {
      this.addEventListener(name, handler);
    }
  }

  /**
   * Writes to the content and not to `value`, because `#onBlur` reads the content and would
   * overwrite `value` with the old text.
   */
  #onSuggest({suggestion}: SuggestEvent): void {
    this.#content.value = suggestion;
    // Waits until the key press or click that chose it has ended.
    setTimeout(() => this.blur(), 0);
  }

  protected override willUpdate(changed: PropertyValues<this>): void {
    if (changed.has('value')) {
      this.expression = this.value;
    }
  }

  protected override render(): TemplateResult {
    return html`<rorezuvu-editable-content
        ?disabled=${this.disabled}
        class=${this.strikethrough ? '' : 'strikethrough'}
        .enterKeyHint=${'done'}
        .value=${this.value}
        .mimeType=${this.mimeType}
        autocapitalize="off"
        inputmode="text"
        placeholder=${this.placeholder}
        spellcheck="false"
        @focus=${this.#onFocus}
        @input=${this.#onInput}
        @keydown=${this.#onKeyDown}
      ></rorezuvu-editable-content>
      <rorezuvu-suggestion-box
        .options=${this.options}
        .suggestionFilter=${this.suggestionFilter}
        .expression=${this.autocomplete ? this.expression : ''}
        @suggestioninit=${this.#onSuggestionInit}
        @suggest=${this.#onSuggest}
      ></rorezuvu-suggestion-box>`;
  }
}

customElements.define('rorezuvu-suggestion-input', SuggestionInput);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-suggestion-input': SuggestionInput;
  }
}
