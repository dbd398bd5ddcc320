/*
 * Builds a page of two paragraphs, once and completely in the constructor. Localized sentences
 * with placeholders are filled with elements: a working button for the record action, its shortcut
 * in bold and a link to the documentation. Nothing is updated later and nothing calls back to the
 * panel; the button acts through the action it was made from.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Action} from '#ui/legacy/actions/ActionRegistration.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {createInlineButton} from '#ui/legacy/toolbar/createInlineButton.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';

const UIStrings = {
  learnmore: 'Learn more',
  wasd: 'WASD',
  clickTheRecordButtonSOrHitSTo:
    'Click the record button {PH1} or press {PH2} to start a recording, or drop a trace file here.',
  afterRecordingSelectAnAreaOf:
    'Then drag over a part of the overview, and zoom and pan with the mouse wheel or the {PH1} keys. {PH2}',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/LegacyLandingPage', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Tells how to get a trace while there is none. */
export class LegacyLandingPage extends VBox {
  /**
   * The shortcut's title is read while the page is built, so a key binding that changes later
   * doesn't reach a page that already exists.
   */
  constructor(toggleRecordAction: Action) {
    super();
    this.element.classList.add('timeline-landing-page', 'fill', 'legacy');
    // A missing text gives an empty element, so the sentence still works.
    const bold = (text = ''): HTMLElement => Object.assign(document.createElement('b'), {textContent: text});
    const link = documentationAddress('performance');
    this.element.createChild('p').append(
      i18n.getFormatLocalizedString(str_, UIStrings.clickTheRecordButtonSOrHitSTo, {
        PH1: createInlineButton(Toolbar.createActionButton(toggleRecordAction)),
        PH2: bold(ShortcutRegistry.instance().shortcutTitleForAction(toggleRecordAction.id())),
      }),
    );
    this.element.createChild('p').append(
      i18n.getFormatLocalizedString(str_, UIStrings.afterRecordingSelectAnAreaOf, {
        PH1: bold(i18nString(UIStrings.wasd)),
        PH2: XLink.create(link, i18nString(UIStrings.learnmore), undefined, false, 'learn-more'),
      }),
    );
  }
}
