/*
 * Wraps a toolbar's filter input as a control of a filter bar. Typing and setValue both end in
 * FilterChanged, after which the bar asks isActive, which is true for text that is not empty.
 * Completions come from a provider that can be set or exchanged later.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {CompletionProvider} from '#ui/legacy/editing/TextPrompt.ts';
import type {FilterUI, FilterUIEventTypes} from './FilterBar.ts';
import {Toolbar} from './Toolbar.ts';
import {ToolbarFilter} from './ToolbarInput.ts';

const UIStrings = {
  egSmalldUrlacomb: 'e.g. `/small[d]+/ url:a.com/b`',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/TextFilterUI', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A filter text with completions. */
export class TextFilterUI extends ObjectWrapper<FilterUIEventTypes> implements FilterUI {
  readonly #filterElement = document.createElement('div');
  readonly #filter: ToolbarFilter;
  #suggestionProvider: CompletionProvider | null = null;

  constructor() {
    super();
    this.#filterElement.className = 'text-filter';
    const toolbar = new Toolbar();
    toolbar.style.borderBottom = 'none';
    this.#filterElement.append(toolbar);
    this.#filter = new ToolbarFilter(
      undefined,
      1,
      1,
      i18nString(UIStrings.egSmalldUrlacomb),
      async (textBefore, word, force) => (await this.#suggestionProvider?.(textBefore, word, force)) ?? [],
      // Accepting a key requests suggestions for its values.
      true,
    );
    toolbar.appendToolbarItem(this.#filter);
    this.#filter.addEventListener('TextChanged', () => this.#valueChanged());
  }

  isActive(): boolean {
    return Boolean(this.value());
  }

  element(): Element {
    return this.#filterElement;
  }

  /** What was typed, without a suggestion that is only shown. */
  value(): string {
    return this.#filter.valueWithoutSuggestion();
  }

  setValue(value: string): void {
    this.#filter.setValue(value);
    // Announces the change here, so clear also reaches the bar through this path.
    this.#valueChanged();
  }

  clear(): void {
    this.setValue('');
  }

  focus(): void {
    this.#filter.focus();
  }

  setSuggestionProvider(provider: CompletionProvider): void {
    // Clears the completions obtained so far before the source changes, so they do not stand
    // beside those of the new provider.
    this.#filter.clearAutocomplete();
    this.#suggestionProvider = provider;
  }

  #valueChanged(): void {
    this.dispatchEventToListeners('FilterChanged');
  }
}
