/*
 * Tells that the page is gone and that reloading it reconnects. The owner passes a callback to the
 * constructor, which `willHide` runs when the widget is about to be hidden, so the owner needn't
 * watch the screen itself.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import styles from './targetCrashedScreen.css?inline';

const UIStrings = {
  rorezuvuWasDisconnectedFromThe: 'RorEzuvu was disconnected from the page.',
  oncePageIsReloadedRorezuvuWill: 'Once page is reloaded, RorEzuvu will automatically reconnect.',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/TargetCrashedScreen', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class TargetCrashedScreen extends VBox {
  readonly #hideCallback: () => void;

  constructor(hideCallback: () => void) {
    super(true);
    this.registerRequiredCSS(styles);
    this.contentElement.createChild('div', 'message').textContent = TargetCrashedScreen.title();
    this.contentElement.createChild('div', 'message').textContent = i18nString(
      UIStrings.oncePageIsReloadedRorezuvuWill,
    );
    this.#hideCallback = hideCallback;
  }

  /**
   * Static, so callers can have the first line of the message without making a screen.
   */
  static title(): string {
    return i18nString(UIStrings.rorezuvuWasDisconnectedFromThe);
  }

  override willHide(): void {
    this.#hideCallback();
  }
}
