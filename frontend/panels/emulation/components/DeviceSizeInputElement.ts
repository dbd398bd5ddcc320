import {clamp} from '#core/platform/NumberUtilities.ts';
import {MaxDeviceSize, MinDeviceSize} from '#models/emulation/geometry.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {createInput} from '#ui/legacy/controls/UIUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {modifiedFloatNumber} from '#ui/legacy/editing/ValueStepping.ts';
import styles from './deviceSizeInput.css?inline';

export class SizeChangedEvent extends Event {
  /** 0 for an empty field. */
  readonly size: number;

  constructor(size: number) {
    super('sizechanged');
    this.size = size;
  }
}

/** A field for the width or the height of the emulated screen. */
export class SizeInputElement extends HTMLElement {
  readonly #input: HTMLInputElement;
  #size = '0';
  /** What is being typed stays, also if the screen gets another size meanwhile. */
  #isTyping = false;

  constructor(title: string, {jslogContext}: {jslogContext: string}) {
    super();
    const input = createInput('', 'number', jslogContext);
    Object.assign(input, {min: MinDeviceSize, max: MaxDeviceSize, maxLength: 4, title, value: this.#size});
    input.addEventListener('input', () => {
      this.#isTyping = true;
    });
    input.addEventListener('change', () => this.#report());
    // Only a changed text is reported before.
    input.addEventListener('blur', () => this.#endTyping());
    input.addEventListener('keydown', event => {
      const size = Number(input.value);
      const stepped = modifiedFloatNumber(size, event);
      if (stepped !== null) {
        event.preventDefault();
        // A screen has whole pixels, so the smallest step is one of them.
        const whole = stepped > size ? Math.ceil(stepped) : Math.floor(stepped);
        input.value = String(clamp(whole, MinDeviceSize, MaxDeviceSize));
        this.#report();
      }
    });
    this.#input = input;
    createShadowRootWithCoreStyles(this, {cssFile: styles}).append(input);
  }

  #report(): void {
    this.#isTyping = false;
    this.dispatchEvent(new SizeChangedEvent(Number(this.#input.value)));
  }

  #endTyping(): void {
    if (this.#isTyping) {
      this.#isTyping = false;
      this.#input.value = this.#size;
    }
  }

  set disabled(disabled: boolean) {
    this.#input.disabled = disabled;
    if (disabled) {
      this.#endTyping();
    }
  }

  set size(size: string) {
    this.#size = size;
    if (!this.#isTyping) {
      this.#input.value = size;
    }
  }

  set placeholder(placeholder: string) {
    this.#input.placeholder = placeholder;
  }

  /** A sheet belongs to one document, and the toolbar moves to another window when the inspector is undocked. */
  adoptedCallback(): void {
    adoptStyles(this.shadowRoot!, styles);
  }
}

customElements.define('device-mode-emulation-size-input', SizeInputElement);
