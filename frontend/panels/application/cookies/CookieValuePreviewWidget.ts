/*
 * Shows the value of one cookie below a checkbox that switches between the stored text and its
 * URL-decoded form. The checkbox is bound to a setting. A change of that setting and a call of
 * setCookie both end in the same redraw, so the text, the checkbox and the cookie stay in step.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Cookie} from '#core/sdk/network/Cookie.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {bindCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  showUrlDecoded: 'Show URL-decoded',
} as const;
const str_ = i18n.registerUIStrings('panels/application/cookies/CookieValuePreviewWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A cookie's value, as stored or URL-decoded. */
export class CookieValuePreviewWidget extends VBox {
  readonly #showDecoded = Settings.instance().createSetting('cookie-view-show-decoded', false);
  readonly #value: HTMLElement;
  #cookie: Cookie | null = null;

  constructor() {
    super();
    this.setMinimumSize(230, 45);
    this.element.classList.add('cookie-preview');
    this.element.setAttribute('jslog', `${VisualLogging.section('cookie-preview')}`);
    const title = this.element.createChild('div', 'cookie-preview-header');
    title.createChild('span').textContent = 'Cookie Value';
    const label = i18nString(UIStrings.showUrlDecoded);
    const toggle = CheckboxLabel.create(label, false, undefined, 'show-url-decoded');
    toggle.title = label;
    bindCheckbox(toggle.checkboxElement, this.#showDecoded);
    this.#showDecoded.addChangeListener(() => this.#updatePreview());
    title.append(toggle);
    this.#value = this.element.createChild('div', 'cookie-preview-value') as HTMLElement;
    // A double click would select a single word. Here it selects the whole value, ready to be
    // copied.
    this.#value.addEventListener('dblclick', event => {
      event.preventDefault();
      this.#value.getComponentSelection()?.selectAllChildren(this.#value);
    });
  }

  setCookie(cookie: Cookie | null): void {
    this.#cookie = cookie;
    this.#updatePreview();
  }

  /**
   * Decoding throws on a malformed escape, and the value is then shown as stored. With decoding
   * on, `a%20b` becomes `a b`, while `100%` throws and stays `100%`. Without a cookie the text is
   * empty.
   */
  #updatePreview(): void {
    const value = this.#cookie?.value() ?? '';
    try {
      this.#value.textContent = this.#showDecoded.get() ? decodeURIComponent(value) : value;
    } catch {
      this.#value.textContent = value;
    }
  }
}
