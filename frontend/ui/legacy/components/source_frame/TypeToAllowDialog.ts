/*
 * Builds a modal dialog with a message, a text field and buttons, and reports the user's decision
 * as a promise of a boolean. The buttons all settle one shared answer: closing and cancelling give
 * false, while allowing compares the typed text with the phrase. The dialog is shown only after
 * its content is complete, and then the field gets the focus.
 */
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuCloseButton} from '#ui/legacy/controls/RorEzuvuCloseButton.ts';
import {createInput, createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Size} from '#ui/legacy/dom/Geometry.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {showUntilAnswered} from '#ui/legacy/overlays/showUntilAnswered.ts';
import styles from './typeToAllowDialog.css?inline';

const UIStrings = {cancel: 'Cancel', allow: 'Allow'} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/source_frame/TypeToAllowDialog', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_SIZE = new Size(504, 340);

export interface TypeToAllowDialogOptions {
  header: string;
  message: string;
  typePhrase: string;
  inputPlaceholder: string;
  jslogContext: {dialog: string; input: string};
}

/** Asks the user to type a phrase before something risky is allowed. */
export class TypeToAllowDialog {
  /** True when exactly the phrase was typed. */
  static show({
    header,
    message,
    typePhrase,
    inputPlaceholder,
    jslogContext,
  }: TypeToAllowDialogOptions): Promise<boolean> {
    const dialog = new Dialog(header, jslogContext.dialog);
    dialog.setMaxContentSize(MAX_SIZE);
    dialog.setSizeBehavior('SetExactWidthMaxHeight');
    // Only the first call of resolve counts, so the buttons needn't guard against each other.
    const answer = Promise.withResolvers<boolean>();
    const content = createShadowRootWithCoreStyles(dialog.contentElement, {cssFile: styles}).createChild(
      'div',
      'type-to-allow-dialog',
    );

    const headerElement = content.createChild('div', 'header');
    headerElement.createChild('div').textContent = header;
    const closeButton = new RorEzuvuCloseButton();
    closeButton.setTabbable(true);
    closeButton.setSize('SMALL');
    closeButton.addEventListener('click', () => answer.resolve(false));
    headerElement.append(closeButton);
    content.createChild('div', 'message').textContent = message;

    const input = createInput('text-input', 'text', jslogContext.input);
    input.placeholder = inputPlaceholder;
    input.ariaLabel = inputPlaceholder;
    // Cancelling these events keeps pasted or dropped text out of the field, so the phrase has to
    // be typed.
    for (const type of ['paste', 'drop']) {
      input.addEventListener(type, event => event.preventDefault());
    }
    // Any text enables the button, not just the right phrase. With the phrase "allow pasting",
    // typing "Allow pasting" enables it too, but pressing it then answers false, since the
    // comparison is exact.
    input.addEventListener('input', () => {
      allowButton.disabled = !input.value;
    });
    const allowButton = createTextButton(
      i18nString(UIStrings.allow),
      () => answer.resolve(input.value === typePhrase),
      {variant: 'primary', jslogContext: 'confirm'},
    );
    // No input event has come yet, so the state for the empty field is set by hand.
    allowButton.disabled = true;
    content.append(input);
    content.createChild('div', 'buttons').append(
      createTextButton(i18nString(UIStrings.cancel), () => answer.resolve(false), {jslogContext: 'cancel'}),
      allowButton,
    );

    userMetrics.actionTaken(Action.SelfXssWarningDialogShown);
    const isAllowed = showUntilAnswered(dialog, answer);
    // An element outside the document can't take the focus, so this follows the call that shows
    // the dialog.
    input.focus();
    return isAllowed;
  }
}
