/*
 * Hosts the console's editor, which is imported on demand, behind methods that work before and
 * after it arrives. `load` starts the import once, and `#place` then hands over what was typed:
 * the entered commands in their order, and the unsent text after them. Methods that need the
 * history or the warning await `load`, while those for focus and autocomplete use what is there
 * and start no import. `#prompt` tells which stage applies.
 */
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {areSelfXssWarningsOff} from '#core/root/Runtime.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {ConsolePrompt} from './ConsolePrompt.ts';

const UIStrings = {
  consolePrompt: 'Console prompt',
} as const;
const str_ = i18n.registerUIStrings('panels/console/PromptArea', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** With this many commands in the history, the developer gets no warning about pasting code. */
const SELF_XSS_WARNING_HISTORY = 5;

/**
 * The place of the prompt below the messages. The editor is large and loads later. Until then, the place itself accepts
 * typed text and keeps entered commands.
 */
export class PromptArea {
  readonly element = document.createElement('div');
  readonly #editorElement: HTMLElement;
  readonly #onTextChanged: (prompt: ConsolePrompt) => void;
  readonly #selfXssWarningDisabledSetting = Settings.instance().createSetting(
    'disable-self-xss-warning',
    false,
    'Synced',
  );
  /**
   * In order of entry. `force` records whether Ctrl was held with Enter, and is passed to
   * `handleEnter` when the editor takes over.
   */
  readonly #enteredEarly: Array<{text: string; force: boolean}> = [];
  #prompt: ConsolePrompt | null = null;
  #loading: Promise<ConsolePrompt> | null = null;

  constructor(onTextChanged: (prompt: ConsolePrompt) => void) {
    this.#onTextChanged = onTextChanged;
    this.#editorElement = this.element.createChild('div', 'source-code');
    this.#editorElement.id = 'console-prompt';
    this.#editorElement.contentEditable = 'plaintext-only';
    ARIAUtils.markAsTextBox(this.#editorElement);
    ARIAUtils.setLabel(this.#editorElement, i18nString(UIStrings.consolePrompt));
    // Listens in the capture phase, so it runs before listeners inside the editor. It stays in
    // place when the editor moves into this element.
    this.#editorElement.addEventListener('paste', event => void this.#pasted(event), true);
    // Does nothing once `#prompt` is set, which leaves the keys to the editor.
    this.#editorElement.addEventListener('keydown', event => this.#prompt || this.#earlyKeyDown(event));
  }

  /**
   * Any key starts the import. Shift+Enter and an Enter that belongs to an input method's
   * composition are left to the browser, so they enter no command.
   */
  #earlyKeyDown(event: KeyboardEvent): void {
    void this.load();
    if (event.key === 'Enter' && !event.shiftKey && !event.isComposing) {
      event.consume(true);
      this.#enteredEarly.push({text: this.#editorElement.textContent, force: event.ctrlKey});
      this.#editorElement.replaceChildren();
    }
  }

  /** Call this once the area is inside a widget. */
  load(): Promise<ConsolePrompt> {
    // Keeps the promise and not the editor, so that calls during the import share it and no second
    // editor is created.
    this.#loading ??= import('./ConsolePrompt.ts').then(({ConsolePrompt}) => this.#place(new ConsolePrompt()));
    return this.#loading;
  }

  async #place(prompt: ConsolePrompt): Promise<ConsolePrompt> {
    this.#prompt = prompt;
    const fromHistory = moduleSetting<boolean>('console-history-autocomplete');
    const updateHistory = (): void => prompt.setAddCompletionsFromHistory(fromHistory.get());
    fromHistory.addChangeListener(updateHistory);
    // The listener reports later changes only, so the current value is applied here.
    updateHistory();
    prompt.addEventListener('TextChanged', () => this.#onTextChanged(prompt));

    // Focus and text are read before the element is changed: `replaceChildren` below would leave
    // no text to read.
    const hadFocus = this.#editorElement.hasFocus();
    const unsent = this.#editorElement.textContent;
    // The editor inside takes over as the text box, so its host must no longer be editable or be
    // announced as one.
    for (const attribute of ['contenteditable', 'role', 'aria-label']) {
      this.#editorElement.removeAttribute(attribute);
    }
    this.#editorElement.replaceChildren();
    prompt.show(this.#editorElement);
    this.element.append(prompt.belowEditorElement());
    if (hadFocus) {
      prompt.focus();
    }
    // These steps run without a break, so no key press can come between them.
    for (const {text, force} of this.#enteredEarly.splice(0)) {
      prompt.append(text);
      await prompt.handleEnter(force);
    }
    prompt.append(unsent);
    return prompt;
  }

  isSelfOrAncestor(node: Node): boolean {
    return this.#editorElement.isSelfOrAncestor(node);
  }

  focus(): void {
    if (!this.#editorElement.hasFocus()) {
      (this.#prompt ?? this.#editorElement).focus();
    }
  }

  focusAtEnd(): void {
    // Before the editor is there, this only focuses the plain element and the caret is not moved.
    this.#prompt?.moveCaretToEndOfPrompt();
    this.focus();
  }

  clearAutocomplete(): void {
    this.#prompt?.clearAutocomplete();
  }

  async clearHistory(): Promise<void> {
    (await this.load()).history().clear();
  }

  async pushHistoryItem(command: string): Promise<void> {
    const history = (await this.load()).history();
    history.pushHistoryItem(command);
    // Checked after the push: a history that grows from 4 to 5 gives 5 >= 5 and switches the
    // warning off, while one of 4 leaves it on.
    if (history.length() >= SELF_XSS_WARNING_HISTORY && !this.#selfXssWarningDisabledSetting.get()) {
      this.#selfXssWarningDisabledSetting.set(true);
    }
  }

  async #pasted(event: ClipboardEvent): Promise<void> {
    if (!areSelfXssWarningsOff() && !this.#selfXssWarningDisabledSetting.get()) {
      // Must come before the `await`. After it, the browser would already have inserted the text.
      event.consume(true);
      (await this.load()).showSelfXssWarning();
    }
  }
}
