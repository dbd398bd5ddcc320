/*
 * Puts an editable prompt and a clear button into a toolbar item. Typing, the button and Escape
 * all lead to `#textChanged`, which updates the empty style and then emits 'TextChanged'; Enter
 * emits 'EnterPressed'. The custom element builds such an item around itself when first connected
 * and passes both events on as DOM events. In the other direction, its `value` attribute is
 * written into the item.
 */
import './Toolbar.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {isEscKey} from '#core/platform/KeyboardUtilities.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {type CompletionProvider, TextPrompt} from '#ui/legacy/editing/TextPrompt.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ToolbarItem} from './ToolbarItem.ts';

const UIStrings = {
  clearInput: 'Clear',
  /** Shown in an empty filter field. */
  filter: 'Filter',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/ToolbarInput', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface ToolbarInputEvents {
  TextChanged: string;
  EnterPressed: string;
}

/** A one-line text field with completions and a button that clears it. */
export class ToolbarInput extends ToolbarItem<ToolbarInputEvents> {
  readonly #prompt = new TextPrompt();

  constructor(
    placeholder: string,
    accessiblePlaceholder?: string,
    growFactor?: number,
    shrinkFactor?: number,
    tooltip?: string,
    completions: CompletionProvider = async () => [],
    dynamicCompletions = false,
    jslogContext?: string,
    element: HTMLElement = document.createElement('div'),
  ) {
    super(element);
    element.classList.add('toolbar-input');
    const promptElement = element.createChild('div', 'toolbar-input-prompt');
    ARIAUtils.setLabel(promptElement, accessiblePlaceholder || placeholder);
    // Focus events do not bubble, so they are taken at the prompt and shown as a class on the
    // whole field.
    promptElement.addEventListener('focus', () => element.classList.add('focused'));
    promptElement.addEventListener('blur', () => element.classList.remove('focused'));

    this.#prompt.jslogContext = jslogContext;
    const proxyElement = this.#prompt.attach(promptElement);
    proxyElement.classList.add('toolbar-prompt-proxy');
    proxyElement.addEventListener('keydown', event => this.#onKeyDown(event));
    // The blank separates words for completion: in "a me" just "me" is completed.
    this.#prompt.initialize(completions, ' ', dynamicCompletions);
    if (tooltip) {
      this.#prompt.setTitle(tooltip);
    }
    this.#prompt.setPlaceholder(placeholder, accessiblePlaceholder);
    this.#prompt.addEventListener('TextChanged', this.#textChanged, this);
    // Zero counts as not given, here and for the shrink factor, and sets no inline style.
    if (growFactor) {
      element.style.flexGrow = String(growFactor);
    }
    if (shrinkFactor) {
      element.style.flexShrink = String(shrinkFactor);
    }
    element.append(this.#createClearButton(promptElement));
    // Nothing has been typed yet, so the field has to be marked as empty here.
    this.#updateEmptyStyle();
  }

  #createClearButton(promptElement: HTMLElement): Button {
    const button = new Button();
    button.data = {
      variant: 'icon',
      iconName: 'cross-circle-filled',
      size: 'SMALL',
      title: i18nString(UIStrings.clearInput),
    };
    button.className = 'toolbar-input-clear-button';
    // Keeps the button out of the Tab order; from the keyboard, Escape clears the field.
    button.tabIndex = -1;
    ARIAUtils.setLabel(button, i18nString(UIStrings.clearInput));
    button.setAttribute('jslog', `${VisualLogging.action('clear').track({click: true}).parent('mapped')}`);
    // Goes with `parent('mapped')` above: the button is logged under the prompt, though in the DOM
    // it stands beside it.
    VisualLogging.setMappedParent(button, promptElement);
    button.addEventListener('click', () => {
      // Notifies, because the user made this change. The focus then returns to the field, so that
      // typing can go on.
      this.setValue('', true);
      this.focus();
    });
    return button;
  }

  override applyEnabledState(enabled: boolean): void {
    this.element.classList.toggle('disabled', !enabled);
    this.#prompt.setEnabled(enabled);
  }

  /**
   * Listeners hear of the new text just when `notify` is set, so code can fill the field without
   * hearing its own change. The empty style is updated either way.
   */
  setValue(value: string, notify?: boolean): void {
    this.#prompt.setText(value);
    if (notify) {
      this.#textChanged();
    }
    this.#updateEmptyStyle();
  }

  /** The text with the suggestion that is offered at the moment. */
  value(): string {
    return this.#prompt.textWithCurrentSuggestion();
  }

  /**
   * With "me" typed and "thod:" offered this gives "me", while `value` gives "method:".
   */
  valueWithoutSuggestion(): string {
    return this.#prompt.text();
  }

  clearAutocomplete(): void {
    this.#prompt.clearAutocomplete();
  }

  focus(): void {
    this.#prompt.focus();
  }

  #onKeyDown(event: KeyboardEvent): void {
    // While an input method composes, Enter and Escape belong to it.
    const text = event.isComposing ? '' : this.#prompt.text();
    // An empty text stands both for an empty field and for composing, and in either case the key
    // passes on untouched.
    if (event.key === 'Enter' && text) {
      this.dispatchEventToListeners('EnterPressed', text);
    }
    if (isEscKey(event) && text) {
      this.setValue('', true);
      // Consumed just when there was text to clear, so the next Escape can reach handlers outside,
      // such as one that closes a panel.
      event.consume(true);
    }
  }

  #textChanged(): void {
    this.#updateEmptyStyle();
    // Carries the text as typed, without the suggestion that `value` would add.
    this.dispatchEventToListeners('TextChanged', this.#prompt.text());
  }

  #updateEmptyStyle(): void {
    this.element.classList.toggle('toolbar-input-empty', !this.#prompt.text());
  }
}

/** A text field that filters what its panel shows; it carries the sign of a filter. */
export class ToolbarFilter extends ToolbarInput {
  constructor(
    placeholder?: string,
    growFactor?: number,
    shrinkFactor?: number,
    tooltip?: string,
    completions?: CompletionProvider,
    dynamicCompletions?: boolean,
    jslogContext = 'filter',
    element?: HTMLElement,
  ) {
    // An empty placeholder is replaced too, so the field always has an accessible name.
    const shownPlaceholder = placeholder || i18nString(UIStrings.filter);
    super(
      shownPlaceholder,
      shownPlaceholder,
      growFactor,
      shrinkFactor,
      tooltip,
      completions,
      dynamicCompletions,
      jslogContext,
      element,
    );
    this.element.classList.add('toolbar-filter');
  }
}

/**
 * Either field for templates: `type="filter"` makes a filter, `list` names a datalist whose values are completions.
 * Dispatches "change" and "submit" with the text as detail.
 */
export class ToolbarInputElement extends HTMLElement {
  /**
   * Just `value` is followed later; the other attributes are read once, at the first connection.
   */
  static readonly observedAttributes = ['value'];

  #item?: ToolbarInput;
  #datalist: HTMLDataListElement | null = null;
  /**
   * Holds a `value` attribute that was set before the item exists. For an element in markup, the
   * attribute callback runs ahead of `connectedCallback`. Undefined means that none was set.
   */
  #earlyValue?: string;

  connectedCallback(): void {
    // Moving the element connects it again. A second item would add another prompt and button to
    // the same element.
    if (this.#item) {
      return;
    }
    const list = this.getAttribute('list');
    if (list) {
      // Ids are looked up within the element's own document or shadow root, so the datalist must
      // be there, and already present at this moment.
      const root = this.getRootNode() as Document | ShadowRoot;
      this.#datalist = root.querySelector<HTMLDataListElement>(`datalist[id="${CSS.escape(list)}"]`);
    }
    const placeholder = this.getAttribute('placeholder') ?? '';
    const title = this.getAttribute('title') ?? undefined;
    // Undefined lets the default of `ToolbarInput` apply, which offers nothing.
    const completions: CompletionProvider | undefined = this.#datalist ? this.#complete.bind(this) : undefined;
    // An empty id becomes undefined, so that a filter falls back to its default context.
    const context = this.id || undefined;
    this.#item =
      this.getAttribute('type') === 'filter'
        ? new ToolbarFilter(placeholder, undefined, undefined, title, completions, false, context, this)
        : new ToolbarInput(
            placeholder,
            this.getAttribute('aria-placeholder') ?? undefined,
            undefined,
            undefined,
            title,
            completions,
            false,
            context,
            this,
          );
    // Set before the listeners below are added, so the initial value is not dispatched as a
    // "change".
    if (this.#earlyValue !== undefined) {
      this.#item.setValue(this.#earlyValue);
    }
    this.#item.addEventListener('TextChanged', ({data}) => {
      this.dispatchEvent(new CustomEvent('change', {detail: data}));
    });
    this.#item.addEventListener('EnterPressed', ({data}) => {
      this.dispatchEvent(new CustomEvent('submit', {detail: data}));
    });
  }

  override focus(): void {
    this.#item?.focus();
  }

  async #complete(expression: string, prefix: string, force?: boolean): Promise<{text: string}[]> {
    // After a finished word, as in "a ", the prefix is empty and nothing is offered unless forced.
    // In an empty field the whole list is offered.
    if (!this.#datalist || (!prefix && !force && expression)) {
      return [];
    }
    return [...this.#datalist.options]
      .map(({value}) => value)
      .filter(value => value.startsWith(prefix))
      .map(text => ({text}));
  }

  /**
   * A removed attribute arrives as null and empties the field.
   */
  attributeChangedCallback(_name: string, _oldValue: string | null, newValue: string | null): void {
    const value = newValue ?? '';
    if (!this.#item) {
      this.#earlyValue = value;
    } else if (this.#item.value() !== value) {
      // Notifies, so a new attribute value also ends in a "change" event; a value equal to the
      // current one does not get here.
      this.#item.setValue(value, true);
    }
  }
}

customElements.define('rorezuvu-toolbar-input', ToolbarInputElement);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-toolbar-input': ToolbarInputElement;
  }
}
