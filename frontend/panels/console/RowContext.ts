import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {SelectableParts} from './SelectableParts.ts';

/** What those share who build the text of one row. */
export class RowContext {
  readonly message: ConsoleMessage;
  readonly linkifier: Linkifier;
  readonly parts: SelectableParts;
  /** Null while nobody will see the elements, but only read their text: nothing is fetched or made to be opened then. */
  readonly #onTextChanged: (() => void) | null;

  constructor(
    message: ConsoleMessage,
    linkifier: Linkifier,
    parts = new SelectableParts(() => {}),
    onTextChanged: (() => void) | null = null,
  ) {
    this.message = message;
    this.linkifier = linkifier;
    this.parts = parts;
    this.#onTextChanged = onTextChanged;
  }

  get isTextOnly(): boolean {
    return !this.#onTextChanged;
  }

  /** Replaces what the element shows once the runtime has told more; if that fails, it stays. */
  fillLater(element: HTMLElement, build: () => Promise<Array<Node | string>>): void {
    const onTextChanged = this.#onTextChanged;
    if (!onTextChanged) {
      return;
    }
    build().then(
      nodes => {
        element.replaceChildren(...nodes);
        onTextChanged();
      },
      error => console.error('A part of a console message could not be built', error),
    );
  }
}
