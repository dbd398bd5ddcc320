import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {TypeToAllowDialog} from './TypeToAllowDialog.ts';

const UIStrings = {
  doYouTrustThisCode: 'Do you trust this code?',
  /** @example {allow pasting} PH1 */
  doNotPaste:
    'Code that you paste here runs in the app, with all that the app may do. Paste only what you understand. Type “{PH1}” to allow pasting.',
  allowPasting: 'allow pasting',
  /** @example {allow pasting} PH1 */
  typeAllowPasting: 'Type “{PH1}”',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/source_frame/pasteWarning', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** True once the user has allowed pasting code, here or in the Console. */
export function selfXssWarningDisabledSetting(): Setting<boolean> {
  return Settings.instance().createSetting('disable-self-xss-warning', false, 'Synced');
}

/** Asks the user to type a phrase; from then on pasting is allowed. */
export async function showSelfXssWarning(): Promise<void> {
  // Let the refused paste event end first.
  await new Promise(resolve => setTimeout(resolve));
  const phrase = i18nString(UIStrings.allowPasting);
  const isAllowed = await TypeToAllowDialog.show({
    header: i18nString(UIStrings.doYouTrustThisCode),
    message: i18nString(UIStrings.doNotPaste, {PH1: phrase}),
    typePhrase: phrase,
    inputPlaceholder: i18nString(UIStrings.typeAllowPasting, {PH1: phrase}),
    jslogContext: {dialog: 'self-xss-warning', input: 'allow-pasting'},
  });
  if (isAllowed) {
    selfXssWarningDisabledSetting().set(true);
    userMetrics.actionTaken(Action.SelfXssAllowPastingInDialog);
  }
}
