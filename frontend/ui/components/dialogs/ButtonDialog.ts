/*
 * Draws an icon button and a dialog into one shadow root and connects them through refs. Setting
 * the data schedules a render; after it, a click on the button shows the dialog and a click
 * outside hides it. The button is also the dialog's origin, and the element's children reach the
 * dialog through a slot inside its own. Showing and hiding need a finished render, since the refs
 * are empty before it.
 */
import {Directives, html, render} from '#ui/lit/lit.ts';
import type {Button, ButtonData, Variant} from '../buttons/Button.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {isScheduledRender, scheduleRender} from '../helpers/ScheduledRender.ts';
import type {Dialog} from './Dialog.ts';
import './Dialog.ts';
import type {DialogHorizontalAlignment, DialogVerticalPosition} from './placeDialog.ts';
import {unaskedDialogs} from './unaskedDialogs.ts';

export interface ButtonDialogData {
  /** Opens the dialog after the next render; that resets it to false. */
  openOnRender?: boolean;
  /**
   * Used for both the button and the dialog.
   */
  jslogContext?: string;
  variant: Variant;
  iconName: string;
  disabled?: boolean;
  iconTitle?: string;
  /**
   * Without these two the dialog stands at the "bottom" and is aligned "right".
   */
  position?: DialogVerticalPosition;
  horizontalAlignment?: DialogHorizontalAlignment;
  /**
   * False if left out, as is closeOnScroll, although the dialog element itself starts with true
   * for both.
   */
  closeOnESC?: boolean;
  closeOnScroll?: boolean;
  closeButton?: boolean;
  dialogTitle?: string;
}

const styles = ':host { display: inline-block; flex: none; }';

/** An icon button that opens a dialog with the element's children beside itself. A click outside closes it. */
export class ButtonDialog extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #button = Directives.createRef<Button>();
  readonly #dialog = Directives.createRef<Dialog>();
  #data: ButtonDialogData | null = null;

  set data(data: ButtonDialogData) {
    // Kept by reference, so the reset of openOnRender in render changes the owner's object.
    this.#data = data;
    void scheduleRender(this, this.render);
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    // The element may be connected before it has data. Since render throws without any, the setter
    // schedules the first render in that case.
    if (this.#data) {
      void scheduleRender(this, this.render);
    }
  }

  #setVisible(visible: boolean): void {
    if (!this.#dialog.value) {
      throw new Error('Dialog not found');
    }
    void this.#dialog.value.setDialogVisible(visible);
  }

  /**
   * Handed over as a function, because the button's ref is still empty while the first template is
   * built. The dialog calls it when it is placed.
   */
  readonly #getOrigin = (): HTMLElement => {
    if (!this.#button.value) {
      throw new Error('Button not found');
    }
    return this.#button.value;
  };

  render(): void {
    const data = this.#data;
    if (!data) {
      throw new Error('ButtonDialog.data is not set');
    }
    if (!isScheduledRender(this)) {
      throw new Error('Button dialog render was not scheduled');
    }
    const {variant, iconName, disabled, iconTitle: title, jslogContext = ''} = data;
    const buttonData: ButtonData = {variant, iconName, disabled, title, jslogContext};
    render(
      html`<rorezuvu-button
          .data=${buttonData}
          @click=${() => this.#setVisible(true)}
          ${Directives.ref(this.#button)}
        ></rorezuvu-button>
        <rorezuvu-dialog
          .origin=${this.#getOrigin}
          .position=${data.position ?? 'bottom'}
          .horizontalAlignment=${data.horizontalAlignment ?? 'right'}
          .closeOnESC=${data.closeOnESC ?? false}
          .closeOnScroll=${data.closeOnScroll ?? false}
          .closeButton=${data.closeButton ?? false}
          .dialogTitle=${data.dialogTitle ?? ''}
          .jslogContext=${jslogContext}
          @clickoutsidedialog=${(event: Event) => {
            event.stopImmediatePropagation();
            this.#setVisible(false);
          }}
          ${Directives.ref(this.#dialog)}
          ><slot></slot
        ></rorezuvu-dialog>`,
      this.#shadow,
    );
    // Has to follow the template, which fills the dialog's ref. The flag is reset so that another
    // render with the same data doesn't reopen a dialog that the user has closed.
    if (data.openOnRender) {
      data.openOnRender = false;
      this.#setVisible(true);
      unaskedDialogs.add(this.#dialog.value!);
    }
  }
}

customElements.define('rorezuvu-button-dialog', ButtonDialog);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-button-dialog': ButtonDialog;
  }
}
