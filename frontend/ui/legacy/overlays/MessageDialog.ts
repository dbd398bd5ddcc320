/*
 * Shows a message with a single OK button by handing it to `ask`. The button and a dismissal both
 * give undefined, so the promise resolves alike and callers can't tell them apart.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {ask} from './questionDialog.ts';

const UIStrings = {ok: 'OK'} as const;
const str_ = i18n.registerUIStrings('ui/legacy/MessageDialog', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class MessageDialog {
  /** Settles when the user has closed the message. */
  static show(header: string, message: string, where?: Document | Element, jslogContext?: string): Promise<void> {
    const button = {
      label: i18nString(UIStrings.ok),
      variant: 'primary',
      jslogContext: 'confirm',
      answer: undefined,
    } as const;
    return ask<void>({header, message, jslogContext, buttons: [button], dismissed: undefined}, where);
  }
}
