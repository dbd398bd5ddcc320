/*
 * Asks a yes-or-no question by handing `ask` two buttons, one answering true and one false, and
 * returns its promise. The same false is passed as `dismissed`, so that closing without a choice
 * counts as a refusal.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {ask} from './questionDialog.ts';

const UIStrings = {ok: 'OK', cancel: 'Cancel'} as const;
const str_ = i18n.registerUIStrings('ui/legacy/ConfirmDialog', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface ConfirmDialogOptions {
  /**
   * The fallback uses `||`, so an empty string gives the default label too: '' here shows "OK".
   */
  okButtonLabel?: string;
  cancelButtonLabel?: string;
  jslogContext?: string;
}

export class ConfirmDialog {
  /** True only when the user confirms. */
  static show(
    message: string,
    header?: string,
    where?: Document | Element,
    options: ConfirmDialogOptions = {},
  ): Promise<boolean> {
    return ask(
      {
        header,
        message,
        jslogContext: options.jslogContext,
        buttons: [
          {
            label: options.okButtonLabel || i18nString(UIStrings.ok),
            variant: 'primary',
            jslogContext: 'confirm',
            answer: true,
          },
          {label: options.cancelButtonLabel || i18nString(UIStrings.cancel), jslogContext: 'cancel', answer: false},
        ],
        dismissed: false,
      },
      where,
    );
  }
}
