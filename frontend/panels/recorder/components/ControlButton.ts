/*
 * Renders a labelled button whose icon takes its class from the shape, and filters clicks on the
 * element itself according to the disabled property.
 */
import {html, type PropertyDeclarations, type TemplateResult} from '#ui/lit/lit.ts';
import styles from './controlButton.css?inline';
import {RecorderElement} from './RecorderElement.ts';

/** Starts ("circle") or stops ("square") a recording. Listeners get no clicks while it is disabled. */
export class ControlButton extends RecorderElement {
  static override readonly sheets = [styles];
  static override readonly properties: PropertyDeclarations = {
    label: {},
    shape: {},
    disabled: {type: Boolean},
  };

  /**
   * Declared without a field, since an own field would hide the accessor that Lit makes for the
   * property.
   */
  declare label: string;
  declare shape: string;
  declare disabled: boolean;

  constructor() {
    super();
    this.label = '';
    this.shape = 'square';
    this.disabled = false;
    // Capturing makes this run before ordinary click listeners on the element. It also stops
    // clicks that don't come from the inner button, which disabling that button can't do.
    this.addEventListener(
      'click',
      event => {
        if (this.disabled) {
          event.stopImmediatePropagation();
          event.preventDefault();
        }
      },
      {capture: true},
    );
  }

  protected override render(): TemplateResult {
    return html`<button class="control" ?disabled=${this.disabled}>
      <span class="icon ${this.shape}"></span><span class="label">${this.label}</span>
    </button>`;
  }
}

customElements.define('rorezuvu-control-button', ControlButton);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-control-button': ControlButton;
  }
}
