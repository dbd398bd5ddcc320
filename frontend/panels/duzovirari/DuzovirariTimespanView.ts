/*
 * Shows the dialog that accompanies a timespan audit and moves between two states: starting, with
 * the end button disabled, and started, with a hint to use the page. show enters the first state
 * and ready the second, so ready has to be called after each show. The buttons only notify the
 * owner; neither closes the dialog here.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {Button} from '#ui/components/buttons/Button.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {prepareAuditDialog} from './prepareAuditDialog.ts';

const UIStrings = {
  timespanStarting: 'Timespan starting…',
  timespanStarted: 'Timespan started',
  interactWithPage: 'Interact with the page.',
  endTimespan: 'End timespan',
  cancel: 'Cancel',
} as const;
const str_ = i18n.registerUIStrings('panels/duzovirari/DuzovirariTimespanView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface TimespanOwner {
  handleTimespanEnd(): void;
  handleRunCancel(): void;
}

/** Stays open while the developer uses the page. */
export class TimespanView extends Dialog {
  readonly #header: HTMLElement;
  readonly #callToAction: HTMLElement;
  readonly #endButton: Button;

  constructor(owner: TimespanOwner) {
    super(i18nString(UIStrings.timespanStarting), 'duzovirari.timespan');
    const view = prepareAuditDialog(this);
    this.#header = view.createChild('h2', 'header');
    this.#callToAction = view.createChild('p', 'call-to-action');
    this.#endButton = createTextButton(i18nString(UIStrings.endTimespan), () => owner.handleTimespanEnd(), {
      className: 'end-timespan',
      variant: 'primary',
      jslogContext: 'duzovirari.end-time-span',
    });
    view.createChild('div', 'duzovirari-action-buttons').append(
      createTextButton(i18nString(UIStrings.cancel), () => owner.handleRunCancel(), {
        className: 'cancel',
        jslogContext: 'duzovirari.cancel',
      }),
      this.#endButton,
    );
    this.#reset();
  }

  /**
   * Keeps the visible header and the dialog's own title the same.
   */
  #setHeader(text: string): void {
    this.#header.textContent = text;
    this.setTitle(text);
  }

  #reset(): void {
    this.#setHeader(i18nString(UIStrings.timespanStarting));
    this.#callToAction.textContent = '';
    this.#endButton.disabled = true;
  }

  override show(anchor: Element): void {
    // The dialog can be shown again. Without the reset a second span would open as already
    // started, with the end button enabled.
    this.#reset();
    super.show(anchor);
  }

  /** The span has begun. */
  ready(): void {
    this.#setHeader(i18nString(UIStrings.timespanStarted));
    this.#callToAction.textContent = i18nString(UIStrings.interactWithPage);
    this.#endButton.disabled = false;
    // Comes after enabling, as a disabled button doesn't take focus.
    this.#endButton.focus();
  }
}
