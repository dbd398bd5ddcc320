/*
 * Builds a dialog with a heading, a list of reminders and three buttons, and turns the user's
 * choice into a promise of a boolean. Cancel and the confirming button settle one shared resolver,
 * which `showUntilAnswered` ties to the dialog. The button for learning more only runs the
 * caller's callback and leaves the question open.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {showUntilAnswered} from '#ui/legacy/overlays/showUntilAnswered.ts';
import styles from './common.css?inline';

const UIStrings = {
  thingsToConsider: 'Things to consider',
  learnMore: 'Learn more',
  cancel: 'Cancel',
  gotIt: 'Got it',
} as const;
const str_ = i18n.registerUIStrings('panels/common/FreDialog', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface FreDialogOptions {
  header: {iconName: string; text: string};
  /**
   * A node is inserted itself, not a copy, so it leaves the place where it stood before.
   */
  reminderItems: ReadonlyArray<{iconName: string; content: string | Node}>;
  /**
   * Runs at each click, so it may be called several times before the dialog is answered, or not at
   * all.
   */
  onLearnMoreClick: () => void;
  /**
   * The header text serves as the label when this is absent.
   */
  ariaLabel?: string;
  /**
   * An empty string counts as absent here, and the default title is used.
   */
  learnMoreButtonTitle?: string;
}

/** Says, before something is used for the first time, what is to be kept in mind. */
export class FreDialog {
  /** True when the user goes on. */
  static show({
    header,
    reminderItems,
    onLearnMoreClick,
    ariaLabel,
    learnMoreButtonTitle,
  }: FreDialogOptions): Promise<boolean> {
    const dialog = new Dialog(ariaLabel ?? header.text);
    dialog.setSizeBehavior('MeasureContent');
    // Made before the buttons, whose handlers settle it. A promise settles once, so a further
    // click can't change the answer.
    const answer = Promise.withResolvers<boolean>();
    const content = createShadowRootWithCoreStyles(dialog.contentElement, {cssFile: styles}).createChild(
      'div',
      'fre-disclaimer',
    );

    const headerElement = content.createChild('header');
    headerElement.createChild('div', 'header-icon').append(Icon.create(header.iconName));
    const title = headerElement.createChild('h2');
    // Lets a script focus the heading without making it a stop for the Tab key; the call to
    // `focus` below needs this.
    title.tabIndex = -1;
    title.textContent = header.text;

    const reminders = content.createChild('main', 'reminder-container');
    reminders.createChild('h3').textContent = i18nString(UIStrings.thingsToConsider);
    for (const {iconName, content: text} of reminderItems) {
      const row = reminders.createChild('div', 'reminder-item');
      row.append(Icon.create(iconName, 'reminder-icon'));
      // A string is appended as text, so markup in it would be shown literally.
      row.createChild('span').append(text);
    }

    const footer = content.createChild('footer');
    const cancelButton = createTextButton(i18nString(UIStrings.cancel), () => answer.resolve(false), {
      variant: 'tonal',
      jslogContext: 'fre-disclaimer.cancel',
    });
    footer.append(
      createTextButton(learnMoreButtonTitle || i18nString(UIStrings.learnMore), onLearnMoreClick, {
        jslogContext: 'fre-disclaimer.learn-more',
      }),
      cancelButton,
      createTextButton(i18nString(UIStrings.gotIt), () => answer.resolve(true), {
        variant: 'primary',
        jslogContext: 'fre-disclaimer.continue',
      }),
    );
    // The dialog must be shown first, as an element can take the focus only when it is in the
    // page.
    const isAnswered = showUntilAnswered(dialog, answer);
    title.focus();
    return isAnswered;
  }
}
