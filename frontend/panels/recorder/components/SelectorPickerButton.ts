/*
 * Draws a toggle button that starts and stops the picking of an element in the page. The
 * SelectorPicker does the work: clicks are passed on to it, and the pressed look is taken from its
 * `active` state.
 */
import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/buttons/Button.ts';
import {html, nothing, type PropertyDeclarations, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {SelectorPicker} from '../controllers/SelectorPicker.ts';
import {RecorderElement} from './RecorderElement.ts';

const UIStrings = {
  selectorPicker: 'Select an element in the page to update the selectors',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/components/SelectorPickerButton', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Lets the user click an element in the page, which "selectorpicked" then describes. */
export class SelectorPickerButton extends RecorderElement {
  static override readonly properties: PropertyDeclarations = {disabled: {type: Boolean}};

  declare disabled: boolean;
  /**
   * Made once for each element, before the constructor body sets `disabled`.
   */
  readonly #picker = new SelectorPicker(this);

  constructor() {
    super();
    this.disabled = false;
  }

  /**
   * Without this, picking could go on after the button that ends it has left the document. The
   * callback is synchronous, so the promise is not awaited.
   */
  override disconnectedCallback(): void {
    super.disconnectedCallback();
    void this.#picker.stop();
  }

  #onClick(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    void this.#picker.toggle();
  }

  protected override render(): TemplateResult | typeof nothing {
    // A disabled picker is left out of the page, not greyed.
    if (this.disabled) {
      return nothing;
    }
    const title = i18nString(UIStrings.selectorPicker);
    // `toggled` is read at each render, so the look depends on the picker and not on how often the
    // user clicked.
    return html`<rorezuvu-button .data=${{
      variant: 'icon_toggle',
      size: 'SMALL',
      iconName: 'select-element',
      toggledIconName: 'select-element',
      toggleType: 'primary-toggle',
      toggleOnClick: false,
      toggled: this.#picker.active,
      title,
    }} jslog=${VisualLogging.toggle('selector-picker').track({click: true})} @click=${this.#onClick}></rorezuvu-button>`;
  }
}

customElements.define('rorezuvu-recorder-selector-picker-button', SelectorPickerButton);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-recorder-selector-picker-button': SelectorPickerButton;
  }
}
