/*
 * Makes an element's own text editable and highlights it by its MIME type. Focus replaces the
 * highlighted markup with plain text, and blur highlights the result of the editing.
 */
import {highlightNode} from '../code_highlighter/CodeHighlighter.ts';

/** Text that can be edited in place. It is highlighted while nobody edits it. */
export class EditableContent extends HTMLElement {
  static readonly observedAttributes = ['disabled', 'placeholder'];
  #mimeType = '';

  constructor() {
    super();
    this.contentEditable = 'plaintext-only';
    this.tabIndex = 0;
    this.addEventListener('focus', () => {
      // Plain text, so that the caret doesn't stop at the highlighting's elements.
      this.textContent = this.value;
    });
    this.addEventListener('blur', () => this.#highlight());
  }

  get disabled(): boolean {
    return this.contentEditable === 'false';
  }

  set disabled(disabled: boolean) {
    this.contentEditable = disabled ? 'false' : 'plaintext-only';
  }

  /**
   * Reads the text without any highlighting elements, so it is the same whether or not the element
   * is being edited.
   */
  get value(): string {
    return this.textContent;
  }

  set value(value: string) {
    this.textContent = value;
    this.#highlight();
  }

  get mimeType(): string {
    return this.#mimeType;
  }

  set mimeType(mimeType: string) {
    this.#mimeType = mimeType;
    this.#highlight();
  }

  #highlight(): void {
    // Without a MIME type the text stays plain.
    if (this.#mimeType) {
      void highlightNode(this, this.#mimeType);
    }
  }

  attributeChangedCallback(name: string, _previous: string | null, value: string | null): void {
    if (name === 'disabled') {
      // The attribute disables by being present, even when empty, but the text "false" counts as
      // enabled.
      this.disabled = value !== null && value !== 'false';
    } else {
      this.ariaPlaceholder = value;
    }
  }
}

customElements.define('rorezuvu-editable-content', EditableContent);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-editable-content': EditableContent;
  }
}
