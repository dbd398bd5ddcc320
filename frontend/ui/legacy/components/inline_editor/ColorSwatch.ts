/*
 * Shows a colour as a chip that can be clicked, beside the colour's text. renderColor stores and
 * draws, setColor adds the colorchanged event, and setColorText also replaces the text child; each
 * builds on the one before. A plain click is handed to the owner as swatchclick, while Shift-click
 * opens a format menu whose choice comes back through setColorText. A readonly swatch ignores
 * both.
 */
import type {ColorValue} from '#core/common/color/ColorFormat.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {FormatPickerContextMenu} from '#ui/legacy/components/color_picker/FormatPickerContextMenu.ts';
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './colorSwatch.css?inline';
import {pressByKey} from './pressByKey.ts';

const UIStrings = {
  shiftclickToChangeColorFormat: 'Shift-click to change color format',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/inline_editor/ColorSwatch', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class ColorChangedEvent extends Event {
  static readonly eventName = 'colorchanged';
  readonly data: {color: ColorValue};

  constructor(color: ColorValue) {
    super(ColorChangedEvent.eventName);
    this.data = {color};
  }
}

export class ClickEvent extends Event {
  static readonly eventName = 'swatchclick';

  constructor() {
    super(ClickEvent.eventName);
  }
}

/** A colour chip in front of the element's children or, without children, in front of the colour's text. */
export class ColorSwatch extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #tooltip: string;
  #color: ColorValue | null = null;
  #readonly = false;

  constructor(tooltip?: string) {
    super();
    adoptStyles(this.#shadow, styles);
    this.#tooltip = tooltip || i18nString(UIStrings.shiftclickToChangeColorFormat);
    this.#render();
  }

  static isColorSwatch(element: Element): element is ColorSwatch {
    return element.localName === 'rorezuvu-color-swatch';
  }

  setReadonly(readonly: boolean): void {
    if (this.#readonly !== readonly) {
      this.#readonly = readonly;
      this.#render();
    }
  }

  getColor(): ColorValue | null {
    return this.#color;
  }

  /** The box of the chip alone. */
  get anchorBox(): AnchorBox | null {
    return this.#shadow.querySelector('.color-swatch')?.boxInWindow() ?? null;
  }

  getText(): string | undefined {
    // The authored text wins over the colour's own string form; undefined until a colour is set.
    return this.#color?.getAuthoredText() ?? this.#color?.asString();
  }

  /** Draws the colour without announcing it. */
  renderColor(color: ColorValue): void {
    this.#color = color;
    this.#render();
  }

  setColor(color: ColorValue): void {
    this.renderColor(color);
    this.dispatchEvent(new ColorChangedEvent(color));
  }

  /** As `setColor`, and replaces the text beside the chip. */
  setColorText(color: ColorValue, text = color.getAuthoredText() ?? color.asString()): void {
    // Only the first child element goes. The new text is in place before setColor fires the event,
    // so listeners find text and colour in agreement.
    this.firstElementChild?.remove();
    this.createChild('span').textContent = text;
    this.setColor(color);
  }

  showFormatPicker(event: Event): void {
    if (this.#color) {
      void new FormatPickerContextMenu(this.#color).show(event, color => this.setColorText(color));
    }
  }

  /**
   * A plain click goes on bubbling as a native click besides the swatchclick event; a Shift-click
   * is stopped here so that handlers further out don't also act on it.
   */
  #onClick(event: MouseEvent): void {
    if (this.#readonly) {
      return;
    }
    if (event.shiftKey) {
      event.stopPropagation();
      this.showFormatPicker(event);
    } else {
      this.dispatchEvent(new ClickEvent());
    }
  }

  #render(): void {
    // Keeps presses and double clicks on the chip from bubbling to surrounding elements, where a
    // handler might take them for a click on the text.
    const stop = (event: Event): void => event.stopPropagation();
    const chip = this.#color
      ? html`<span class="color-swatch ${this.#readonly ? 'readonly' : ''}" title=${this.#tooltip}><span
          class="color-swatch-inner"
          style=${Directives.styleMap({backgroundColor: this.#color.asString()})}
          jslog=${VisualLogging.showStyleEditor('color').track({click: true})}
          role=${this.#readonly ? nothing : 'button'} tabindex=${this.#readonly ? nothing : -1} aria-label=${this.#tooltip}
          @click=${this.#onClick} @keydown=${pressByKey} @mousedown=${stop} @dblclick=${stop}></span></span>`
      : nothing;
    // The slot's own span shows only while the element has no children, so it gives way to the
    // child that setColorText adds. The host option makes the swatch the value of this in
    // #onClick, which reads private fields.
    render(html`${chip}<slot><span>${this.getText()}</span></slot>`, this.#shadow, {host: this});
  }
}

customElements.define('rorezuvu-color-swatch', ColorSwatch);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-color-swatch': ColorSwatch;
  }
}

declare global {
  interface HTMLElementEventMap {
    colorchanged: ColorChangedEvent;
    swatchclick: ClickEvent;
  }
}
