import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {TextElement} from '#ui/legacy/dom/TextElement.ts';
import {SelectableParts} from './SelectableParts.ts';

/** What the formatters of one row share. */
export class RowContext {
  readonly message: ConsoleMessage;
  readonly linkifier: Linkifier;
  readonly parts: SelectableParts;
  /** Null when only the text of the elements is needed. Then nothing is fetched or made expandable. */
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

  /** An element for a part of the row. */
  createSpan(): HTMLElement {
    return this.isTextOnly ? TextElement.create() : document.createElement('span');
  }

  /** Replaces the element's content when the runtime has answered. On failure the old content stays. */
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
