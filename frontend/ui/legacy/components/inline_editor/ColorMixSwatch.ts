/*
 * Draws a color-mix() as two discs and their blend, and keeps its text in step when one input
 * colour changes. Setting either colour rewrites that colour inside the mix text and ends in
 * setColorMixText, which fires the event and redraws. Until the mix and both colours are known,
 * the plain mix text is shown instead.
 */
import * as Color from '#core/common/color/Color.ts';
import type {ColorValue} from '#core/common/color/ColorFormat.ts';
import {replaceLast} from '#core/platform/StringUtilities.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {Directives, html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './colorMixSwatch.css?inline';

export class ColorMixChangedEvent extends Event {
  static readonly eventName = 'colormixchanged';
  readonly data: {text: string};

  constructor(text: string) {
    // Doesn't bubble, so listeners belong on the swatch itself.
    super(ColorMixChangedEvent.eventName);
    this.data = {text};
  }
}

/** Two overlapping discs for the inputs of a color-mix(), with their mix where they meet. */
export class ColorMixSwatch extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #colorMixText = '';
  #firstColorText = '';
  #secondColorText = '';

  constructor() {
    super();
    adoptStyles(this.#shadow, styles);
  }

  setFirstColor(text: string): void {
    const before = this.#firstColorText;
    this.#firstColorText = text;
    // This replaces the first match and setSecondColor the last, so in color-mix(in srgb, red,
    // red) each setter changes its own red. The function keeps a $ in the new text from being read
    // as a replacement pattern.
    this.setColorMixText(before ? this.#colorMixText.replace(before, () => text) : this.#colorMixText);
  }

  setSecondColor(text: string): void {
    const before = this.#secondColorText;
    this.#secondColorText = text;
    this.setColorMixText(before ? replaceLast(this.#colorMixText, before, text) : this.#colorMixText);
  }

  setColorMixText(text: string): void {
    this.#colorMixText = text;
    // Listeners run before the redraw, so during the event mixedColor() still reads the former
    // drawing.
    this.dispatchEvent(new ColorMixChangedEvent(text));
    this.#render();
  }

  getText(): string {
    return this.#colorMixText;
  }

  /** The mix as the browser computes it; needs the element to be in a document. */
  mixedColor(): ColorValue | null {
    // There is no icon while only the plain text is shown, and the result is null.
    const icon = this.#shadow.querySelector('.swatch-icon');
    return icon && Color.parse(getComputedStyle(icon).color);
  }

  #render(): void {
    if (!this.#colorMixText || !this.#firstColorText || !this.#secondColorText) {
      render(this.#colorMixText, this.#shadow);
      return;
    }
    const paint = (color: string) => Directives.styleMap({'--color': color});
    render(
      html`<div class="swatch-icon" jslog=${VisualLogging.cssColorMix()} style=${paint(this.#colorMixText)}>
        <span class="swatch swatch-left" id="swatch-1" style=${paint(this.#firstColorText)}></span>
        <span class="swatch swatch-right" id="swatch-2" style=${paint(this.#secondColorText)}></span>
        <span class="swatch swatch-mix" id="mix-result" style=${paint(this.#colorMixText)}></span>
      </div>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-color-mix-swatch', ColorMixSwatch);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-color-mix-swatch': ColorMixSwatch;
  }
}

declare global {
  interface HTMLElementEventMap {
    colormixchanged: ColorMixChangedEvent;
  }
}
