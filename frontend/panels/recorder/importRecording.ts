/*
 * Guards and performs the import of recordings. isImportAllowed settles whether the user may
 * import, if need be with a dialog, and readRecording turns the chosen file into a checked flow.
 * Neither calls the other, so asking first is up to the caller.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {areSelfXssWarningsOff} from '#core/root/Runtime.ts';
import {readTextFile} from '#models/bindings/readTextFile.ts';
import {selfXssWarningDisabledSetting} from '#ui/legacy/components/source_frame/pasteWarning.ts';
import {TypeToAllowDialog} from '#ui/legacy/components/source_frame/TypeToAllowDialog.ts';
import type {UserFlow} from './models/Schema.ts';
import {parse} from './models/SchemaUtils.ts';

const UIStrings = {
  doYouTrustThisRecording: 'Do you trust this recording?',
  /** @example {allow importing} PH1 */
  doNotImport:
    "Don't import recordings you do not understand or have not reviewed yourself into RorEzuvu. This could allow attackers to steal your identity or take control of your computer. Please type ''{PH1}'' below to allow importing.",
  allowImporting: 'allow importing',
  /** @example {allow importing} PH1 */
  typeAllowImporting: "Type ''{PH1}''",
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/importRecording', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A replayed recording acts with the user's logins, so the first import needs a confirmation. */
export async function isImportAllowed(): Promise<boolean> {
  const warningDisabled = Settings.instance().createSetting('disable-recorder-import-warning', false, 'Synced');
  // Any one of the three is enough to skip the dialog: an earlier confirmation here, the runtime
  // switch, or the setting that belongs to the warning about pasted code.
  if (warningDisabled.get() || areSelfXssWarningsOff() || selfXssWarningDisabledSetting().get()) {
    return true;
  }
  // The same translated phrase goes into the message, the placeholder and the comparison, so users
  // can type just what they read in their language.
  const phrase = i18nString(UIStrings.allowImporting);
  const isAllowed = await TypeToAllowDialog.show({
    header: i18nString(UIStrings.doYouTrustThisRecording),
    message: i18nString(UIStrings.doNotImport, {PH1: phrase}),
    typePhrase: phrase,
    inputPlaceholder: i18nString(UIStrings.typeAllowImporting, {PH1: phrase}),
    jslogContext: {dialog: 'confirm-import-recording-dialog', input: 'confirm-import-recording-input'},
  });
  // Only consent is stored. After a refusal, the next import asks again.
  if (isAllowed) {
    warningDisabled.set(true);
  }
  return isAllowed;
}

/** Throws an error with a message for the user if the file is no recording. */
export async function readRecording(file: File): Promise<UserFlow> {
  // Fails at the first problem: an unreadable file, invalid JSON, or JSON that parse doesn't
  // accept as a recording.
  return parse(JSON.parse(await readTextFile(file)));
}
