import * as i18n from '#core/i18n/i18n.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {isScheduledRender, scheduleRender} from '../helpers/ScheduledRender.ts';
import type {ButtonDialogData} from './ButtonDialog.ts';
import './ButtonDialog.ts';
import styles from './shortcutDialog.css?inline';

const UIStrings = {
  /** The tooltip of the button that opens the list. */
  showShortcutTitle: 'Show shortcuts',
  dialogTitle: 'Keyboard shortcuts',
} as const;
const str_ = i18n.registerUIStrings('ui/components/dialogs/ShortcutDialog', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface Shortcut {
  /** A text or rendered content. */
  title: unknown;
  /** Each combination as the captions of its keys: `[['Ctrl', 'C'], ['F5']]`. */
  bindings: readonly (readonly string[])[];
}

export interface ShortcutDialogData {
  shortcuts: readonly Shortcut[];
  /** Opens the list with the next render. */
  open?: boolean;
}

/** A help button that opens a list of shortcuts. */
export class ShortcutDialog extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #shortcuts: readonly Shortcut[] = [];
  #openOnRender = false;
  #prependedElement: Element | null = null;

  set data(data: ShortcutDialogData) {
    this.#shortcuts = data.shortcuts;
    this.#openOnRender ||= Boolean(data.open);
    void scheduleRender(this, this.render);
  }

  /** Shows the element above the shortcuts, from the next render on. */
  prependElement(element: Element): void {
    this.#prependedElement = element;
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    void scheduleRender(this, this.render);
  }

  render(): void {
    if (!isScheduledRender(this)) {
      throw new Error('Shortcut dialog render was not scheduled');
    }
    const data: ButtonDialogData = {
      openOnRender: this.#openOnRender,
      closeButton: true,
      closeOnESC: true,
      dialogTitle: i18nString(UIStrings.dialogTitle),
      variant: 'toolbar',
      iconName: 'help',
      iconTitle: i18nString(UIStrings.showShortcutTitle),
    };
    // Only once, so that a list that the user has closed doesn't open again.
    this.#openOnRender = false;
    render(
      html`<rorezuvu-button-dialog .data=${data}>
        <ul>
          ${this.#prependedElement ? html`<li>${this.#prependedElement}</li>` : nothing}
          ${this.#shortcuts.map(
            ({title, bindings}) =>
              html`<li>
                <span>${title}</span>
                <span class="bindings">
                  ${bindings.map(keys => html`<span class="binding">${keys.map(key => html`<kbd>${key}</kbd>`)}</span>`)}
                </span>
              </li>`,
          )}
        </ul>
      </rorezuvu-button-dialog>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-shortcut-dialog', ShortcutDialog);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-shortcut-dialog': ShortcutDialog;
  }
}
