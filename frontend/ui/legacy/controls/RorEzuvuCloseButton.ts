/*
 * Defines the element `dt-close-button`, a shadow root around a single icon button. The
 * constructor sets up its icon, logging, tooltip and label, and the setters pass their values on
 * to that inner button. It handles no clicks itself.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Button, type Size} from '#ui/components/buttons/Button.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {close: 'Close'} as const;
const str_ = i18n.registerUIStrings('ui/legacy/RorEzuvuCloseButton', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The cross in the corner of dialogs, bars and panes. */
export class RorEzuvuCloseButton extends HTMLElement {
  readonly #button = new Button();

  constructor() {
    super();
    const root = createShadowRootWithCoreStyles(this);
    this.#button.data = {variant: 'icon', iconName: 'cross'};
    this.#button.classList.add('close-button');
    this.#button.setAttribute('jslog', `${VisualLogging.close().track({click: true})}`);
    Tooltip.install(this.#button, i18nString(UIStrings.close));
    ARIAUtils.setLabel(this.#button, i18nString(UIStrings.close));
    root.append(this.#button);
  }

  setAccessibleName(name: string): void {
    // Changes the name for assistive technology; the tooltip keeps the text from the constructor.
    ARIAUtils.setLabel(this.#button, name);
  }

  setSize(size: Size): void {
    this.#button.size = size;
  }

  setTabbable(tabbable: boolean): void {
    // With -1 the button leaves the tab order, but the mouse and scripts can still focus it.
    this.#button.tabIndex = tabbable ? 0 : -1;
  }
}

// Must run before the first `new RorEzuvuCloseButton()`, which would throw otherwise.
customElements.define('dt-close-button', RorEzuvuCloseButton);

declare global {
  interface HTMLElementTagNameMap {
    'dt-close-button': RorEzuvuCloseButton;
  }
}
