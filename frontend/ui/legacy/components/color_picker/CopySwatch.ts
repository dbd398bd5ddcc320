/*
 * Paints a swatch in the current colour and lays a copy button over it. setColor() stores the text
 * beside the colour, and a press copies that stored text, so the two must be passed together. The
 * button shows a checkmark after copying until the pointer or the focus leaves it.
 */
import type {ColorValue} from '#core/common/color/ColorFormat.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  copyColorToClipboard: 'Copy color to clipboard',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/color_picker/CopySwatch', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Shows the colour of the picker and copies its text. */
export class CopySwatch {
  readonly #inner: HTMLElement;
  readonly #button: HTMLElement;
  readonly #icon = Icon.create('copy');
  #text = '';

  constructor(parent: HTMLElement) {
    const swatch = parent.createChild('span', 'swatch');
    swatch.setAttribute('jslog', `${VisualLogging.action('copy-color').track({click: true})}`);
    this.#inner = swatch.createChild('span');
    this.#button = swatch.createChild('span', 'swatch-overlay');
    this.#button.append(this.#icon);
    this.#button.tabIndex = 0;
    this.#button.title = this.#button.ariaLabel = i18nString(UIStrings.copyColorToClipboard);
    ARIAUtils.markAsButton(this.#button);
    this.#setCopied(false);
    onInvokeElement(this.#button, event => {
      event.consume(true);
      InspectorFrontendHostInstance.copyText(this.#text);
      this.#setCopied(true);
    });
    // Both ways of leaving are needed: a mouse user moves out, a keyboard user moves the focus
    // away.
    this.#button.addEventListener('mouseout', () => this.#setCopied(false));
    this.#button.addEventListener('blur', () => this.#setCopied(false));
  }

  setColor(color: ColorValue, text: string): void {
    const lch = color.as('lch');
    this.#inner.style.backgroundColor = lch.asString();
    // Lightness in LCH runs from 0 to 100, unlike the 0 to 1 of HSL.
    this.#inner.classList.toggle('swatch-inner-white', lch.l > 90);
    this.#text = text;
    // With an empty text there is nothing to copy, so the button is hidden while the swatch still
    // shows the colour.
    this.#button.classList.toggle('hidden', !text);
  }

  #setCopied(copied: boolean): void {
    this.#icon.name = copied ? 'checkmark' : 'copy';
    ARIAUtils.setPressed(this.#button, copied);
  }
}
