/*
 * Wraps a contenteditable span in a shadow root and offers its text as `value`. Setting `data`
 * leaves the text alone while the field has the focus, whereas setting `value` replaces it even
 * then, which is how an owner forces a text on a field in use. Enter just blurs the field, so an
 * owner commits on `focusout`, whatever ended the editing.
 */
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './editableSpan.css?inline';

/** An inline field for one line of plain text. Enter ends the editing. */
export class EditableSpan extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #field = document.createElement('span');

  constructor() {
    super();
    const field = this.#field;
    field.contentEditable = 'plaintext-only';
    field.tabIndex = 0;
    field.spellcheck = false;
    field.role = 'textbox';
    const jslog = VisualLogging.value('header-editor').track({change: true, keydown: 'Enter|Escape'});
    field.setAttribute('jslog', `${jslog}`);
    field.addEventListener('focus', () => getSelection()?.selectAllChildren(field));
    field.addEventListener('keydown', event => {
      // During composition Enter confirms the characters being composed, so it must not leave the
      // field. Otherwise preventing the default keeps a line break out of the text.
      if (event.key === 'Enter' && !event.isComposing) {
        event.preventDefault();
        field.blur();
      }
    });
    this.#shadow.append(field);
  }

  /** Doesn't overwrite what the user is typing. */
  set data({value, label}: {value: string; label: string}) {
    this.#field.ariaLabel = label;
    if (this.#shadow.activeElement !== this.#field) {
      this.value = value;
    }
  }

  get value(): string {
    return this.#field.textContent ?? '';
  }

  set value(value: string) {
    this.#field.textContent = value;
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  override focus(): void {
    this.#field.focus();
  }

  override blur(): void {
    this.#field.blur();
  }
}

customElements.define('rorezuvu-editable-span', EditableSpan);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-editable-span': EditableSpan;
  }
}
