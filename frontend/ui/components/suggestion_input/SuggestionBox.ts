/*
 * Filters a list of options by an expression and lets the user take one by key or mouse. On
 * connection the box hands out its key handler through an event, because the focus is in another
 * element that has to forward its keys. Changed properties lead to a new list before the drawing,
 * and the cursor is an index into that list. A choice is only announced by an event; whoever
 * listens has to apply it.
 */
import {
  html,
  LitElement,
  nothing,
  type PropertyDeclarations,
  type PropertyValues,
  type TemplateResult,
} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './suggestionBox.css?inline';

export type SuggestionFilter = (option: string, expression: string) => boolean;

/** The user took a suggestion. */
export class SuggestEvent extends Event {
  static readonly eventName = 'suggest';
  readonly suggestion: string;

  constructor(suggestion: string) {
    super(SuggestEvent.eventName);
    this.suggestion = suggestion;
  }
}

/** Gives the focused element the listener for the box's keys. */
export class SuggestionInitEvent extends Event {
  static readonly eventName = 'suggestioninit';
  /**
   * Pairs of event name and handler, to be added to the element that has the focus.
   */
  readonly listeners: Array<[eventName: string, handler: (event: Event) => void]>;

  constructor(listeners: Array<[eventName: string, handler: (event: Event) => void]>) {
    super(SuggestionInitEvent.eventName);
    this.listeners = listeners;
  }
}

/**
 * Sorts a copy, so ['b', 'A'] and ['A', 'b'] give the same text. A missing list gives undefined,
 * which differs from the text of an empty one.
 */
const textOf = (options?: readonly string[]) => JSON.stringify(options?.toSorted());

/** Options are the same in whatever order they are given, for they are shown sorted. */
export const optionsProperty = {
  attribute: false,
  hasChanged: (value?: readonly string[], previous?: readonly string[]): boolean => textOf(value) !== textOf(previous),
};

const startsWith: SuggestionFilter = (option, expression) => option.toLowerCase().startsWith(expression.toLowerCase());

/** The options that go with an expression. */
export class SuggestionBox extends LitElement {
  static override readonly properties: PropertyDeclarations = {
    options: optionsProperty,
    expression: {},
    suggestionFilter: {attribute: false},
    cursor: {state: true},
  };

  /**
   * The properties are only declared, since real class fields would hide the accessors that Lit
   * defines for them.
   */
  declare options: readonly string[];
  declare expression: string;
  declare suggestionFilter?: SuggestionFilter;
  declare private cursor: number;
  #suggestions: string[] = [];

  constructor() {
    super();
    this.options = [];
    this.expression = '';
    this.cursor = 0;
  }

  protected override createRenderRoot(): HTMLElement | DocumentFragment {
    const root = super.createRenderRoot();
    adoptStyles(root as ShadowRoot, styles);
    return root;
  }

  override connectedCallback(): void {
    super.connectedCallback();
    // The event does not bubble, so its listener must be on the box itself before the box is
    // connected.
    this.dispatchEvent(new SuggestionInitEvent([['keydown', this.#onKeyDown]]));
  }

  readonly #onKeyDown = (event: Event): void => {
    if (!(event instanceof KeyboardEvent)) {
      throw new Error('Bound to the wrong event.');
    }
    // Keys pressed during an input method's composition belong to it; its Enter must not take a
    // suggestion.
    if (event.isComposing) {
      return;
    }
    const {length} = this.#suggestions;
    if (length && (event.key === 'ArrowDown' || event.key === 'ArrowUp')) {
      event.stopPropagation();
      event.preventDefault();
      // Wraps around at both ends. With 4 suggestions and the cursor at 0, ArrowUp gives (0 + 3) %
      // 4 = 3, the last one. Adding length - 1 avoids a negative remainder.
      this.cursor = (this.cursor + (event.key === 'ArrowDown' ? 1 : length - 1)) % length;
    } else if (event.key === 'Enter') {
      // Cancelled even if there is nothing to take, so that Enter never puts a line break into the
      // text.
      event.preventDefault();
      if (length) {
        this.#choose(this.#suggestions[this.cursor]);
      }
    }
  };

  #choose(suggestion: string): void {
    this.dispatchEvent(new SuggestEvent(suggestion));
  }

  protected override willUpdate(changed: PropertyValues<this>): void {
    // Frozen marks a list as already sorted, so the work is done once per list and the caller's
    // array is left alone. Assigning the sorted copy counts as no change, because the comparison
    // ignores order.
    if (!Object.isFrozen(this.options)) {
      this.options = Object.freeze(this.options.toSorted());
    }
    if (changed.has('options') || changed.has('expression')) {
      // The old index could lie beyond the end of the new list. Equal options in another order do
      // not get here, so the cursor then stays.
      this.cursor = 0;
      const matches = this.suggestionFilter ?? startsWith;
      this.#suggestions = this.options.filter(option => matches(option, this.expression));
    }
  }

  protected override updated(): void {
    // With "nearest" the list scrolls only if the selected item is not fully in view.
    this.renderRoot.querySelector('.selected')?.scrollIntoView({block: 'nearest'});
  }

  protected override render(): TemplateResult | typeof nothing {
    if (!this.#suggestions.length) {
      return nothing;
    }
    const jslog = VisualLogging.item('suggestion').track({click: true});
    // The items react to mousedown because it comes before the press takes the focus from the
    // edited field.
    return html`<ul class="suggestions">
      ${this.#suggestions.map(
        (suggestion, index) =>
          html`<li
            class=${index === this.cursor ? 'selected' : ''}
            @mousedown=${() => this.#choose(suggestion)}
            jslog=${jslog}
          >
            ${suggestion}
          </li>`,
      )}
    </ul>`;
  }
}

customElements.define('rorezuvu-suggestion-box', SuggestionBox);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-suggestion-box': SuggestionBox;
  }
}
