import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as Color from './Color.ts';
import type {ColorFormat} from './ColorFormat.ts';
import {blendColors, contrastRatio, contrastRatioAPCA, getAPCAThreshold, getContrastThreshold} from './ColorUtils.ts';
import {Legacy} from './ColorValues.ts';

/** What the page says about the text of a node. */
export interface ContrastData {
  backgroundColors?: string[] | null;
  computedFontSize?: string;
  computedFontWeight?: string;
}

export interface ContrastInfoEvents {
  ContrastInfoUpdated: undefined;
}

/** The contrast of a text colour against its background, and the thresholds for the size of that text. */
export class ContrastInfo extends ObjectWrapper<ContrastInfoEvents> {
  #thresholds: {aa: number; aaa: number} | null = null;
  #thresholdAPCA: number | null = 0;
  #color: Legacy | null = null;
  #bgColor: Legacy | null = null;
  #colorFormat: ColorFormat | undefined;

  constructor(data: ContrastData | null) {
    super();
    if (data?.computedFontSize && data.computedFontWeight && data.backgroundColors?.length === 1) {
      this.#thresholds = getContrastThreshold(data.computedFontSize, data.computedFontWeight);
      this.#thresholdAPCA = getAPCAThreshold(data.computedFontSize, data.computedFontWeight);
      this.#bgColor = Color.parse(data.backgroundColors[0])?.asLegacyColor() ?? null;
    }
  }

  /** Whether the contrast is unknown because the text has no size, or more than one background. */
  isNull(): boolean {
    return this.#thresholds === null;
  }

  color(): Legacy | null {
    return this.#color;
  }

  bgColor(): Legacy | null {
    return this.#bgColor;
  }

  colorFormat(): ColorFormat | undefined {
    return this.#colorFormat;
  }

  setColor(color: Legacy, format?: ColorFormat): void {
    this.#color = color;
    this.#colorFormat = format;
    this.dispatchEventToListeners('ContrastInfoUpdated');
  }

  /** What lies behind a translucent background is unknown; the text colour is assumed, which is the worst case. */
  setBgColor(color: Legacy): void {
    this.#bgColor =
      this.#color && color.hasAlpha() ? new Legacy(blendColors(color.rgba(), this.#color.rgba()), 'rgba') : color;
    this.dispatchEventToListeners('ContrastInfoUpdated');
  }

  contrastRatio(): number | null {
    return this.#color && this.#bgColor && contrastRatio(this.#color.rgba(), this.#bgColor.rgba());
  }

  contrastRatioAPCA(): number | null {
    return this.#color && this.#bgColor && contrastRatioAPCA(this.#color.rgba(), this.#bgColor.rgba());
  }

  contrastRatioThreshold(level: 'aa' | 'aaa'): number | null {
    return this.#thresholds?.[level] ?? null;
  }

  contrastRatioAPCAThreshold(): number | null {
    return this.#thresholdAPCA;
  }
}
