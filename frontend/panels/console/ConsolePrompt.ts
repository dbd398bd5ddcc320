import {eventMixin} from '#core/common/ObjectWrapper.ts';
import {Settings} from '#core/common/Settings.ts';
import {AutocompleteHistory} from '#ui/components/text_editor/AutocompleteHistory.ts';
import {Widget} from '#ui/legacy/Widget.ts';

export interface ConsolePromptEvents {
  TextChanged: undefined;
}

/** STOPGAP: without its editor. */
export class ConsolePrompt extends eventMixin<ConsolePromptEvents, typeof Widget>(Widget) {
  readonly #history = new AutocompleteHistory(Settings.instance().createLocalSetting('console-history', []));
  readonly #eagerPreviewElement = document.createElement('div');

  constructor() {
    super();
    this.element.tabIndex = 0;
    this.setDefaultFocusedElement(this.element);
  }

  /** The preview of what would be evaluated. It stands below the editor, wherever the view puts it. */
  belowEditorElement(): HTMLElement {
    return this.#eagerPreviewElement;
  }

  history(): AutocompleteHistory {
    return this.#history;
  }

  text(): string {
    return '';
  }

  clear(): void {}

  clearAutocomplete(): void {}

  isCaretAtEndOfPrompt(): boolean {
    return true;
  }

  moveCaretToEndOfPrompt(): void {}

  setAddCompletionsFromHistory(_value: boolean): void {}

  /** Computes the preview of what the text would evaluate to. */
  async requestPreview(): Promise<void> {}

  showSelfXssWarning(): void {}
}
