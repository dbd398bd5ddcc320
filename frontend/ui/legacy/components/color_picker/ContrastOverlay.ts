/*
 * Draws curves over the picker's colour area that mark where the text colour would just reach each
 * contrast threshold. ContrastOverlay owns the SVG paths and decides when to redraw;
 * ContrastRatioLineBuilder computes the path data from the shared ContrastInfo. The horizontal
 * axis is saturation and the vertical one is value, with hue and alpha taken from the current
 * colour.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {approachColorValue, desiredLuminance} from '#core/common/color/ColorContrast.ts';
import {hsva2rgba, type Quadruple} from '#core/common/color/ColorFormulas.ts';
import {
  blendColors,
  contrastRatioByLuminanceAPCA,
  desiredLuminanceAPCA,
  luminance,
  luminanceAPCA,
} from '#core/common/color/ColorUtils.ts';
import type {ContrastInfo} from '#core/common/color/ContrastInfo.ts';
import {experiments} from '#core/root/Runtime.ts';
import {createSVGChild} from '#ui/legacy/controls/UIUtils.ts';

export type ContrastLevel = 'aa' | 'aaa' | 'APCA';

/**
 * The experiment replaces both WCAG levels by a single one, so callers must cope with one or two
 * entries.
 */
export function contrastLevels(): ContrastLevel[] {
  return experiments.isEnabled('apca') ? ['APCA'] : ['aa', 'aaa'];
}

export function contrastThreshold(info: ContrastInfo, level: ContrastLevel): number | null {
  return level === 'APCA' ? info.contrastRatioAPCAThreshold() : info.contrastRatioThreshold(level);
}

const SATURATION = 1;
const VALUE = 2;
/**
 * Gives up to 51 samples, 0.02 apart, as both ends are included.
 */
const SATURATION_STEPS = 50;

/** Finds the colours with the text's hue that just reach a contrast threshold. */
export class ContrastRatioLineBuilder {
  readonly #info: ContrastInfo;

  constructor(info: ContrastInfo) {
    this.#info = info;
  }

  /** Path data over a colour area of this size; null where no colour reaches the threshold. */
  drawContrastRatioLine(width: number, height: number, level: ContrastLevel): string | null {
    const threshold = contrastThreshold(this.#info, level);
    const color = this.#info.color();
    const background = this.#info.bgColor()?.rgba();
    if (!width || !height || !threshold || !color || !background) {
      return null;
    }
    const isAPCA = level === 'APCA';
    const measure = isAPCA ? luminanceAPCA : luminance;
    // A translucent colour is blended with the background first, since its contrast depends on
    // what shows through.
    const luminanceOf = (hsva: Quadruple): number => measure(blendColors(hsva2rgba(hsva), background));
    const candidate = color.as('hsl').hsva();
    const behind = measure(background);
    // The luminance to aim for, on the side of the background where the colour already lies. For
    // dark text on white at 4.5 it is 1.05 / 4.5 - 0.05, about 0.183.
    const target = (isAPCA ? desiredLuminanceAPCA : desiredLuminance)(
      behind,
      threshold,
      luminanceOf(candidate) > behind,
    );
    // The target may fall short of the threshold when no luminance gets that far, and then there
    // is no line to draw.
    if (isAPCA && Math.abs(Math.round(contrastRatioByLuminanceAPCA(target, behind))) < threshold) {
      return null;
    }

    const points: string[] = [];
    let value = candidate[VALUE];
    let change = 0;
    for (let step = 0; step <= SATURATION_STEPS; step++) {
      candidate[SATURATION] = step / SATURATION_STEPS;
      // Starts the search where the last change would lead: after 0.50 and 0.52 it begins at 0.54.
      candidate[VALUE] = value + change;
      const found = approachColorValue(candidate, background, VALUE, target, luminanceOf);
      if (found === null) {
        // The line ends at the top edge of the area.
        candidate[VALUE] = 1;
        const saturation = points.length
          ? approachColorValue(candidate, background, SATURATION, target, luminanceOf)
          : null;
        if (saturation !== null) {
          points.push(`${(saturation * width).toFixed(2)} -0.1`);
        }
        break;
      }
      change = step ? found - value : 0;
      value = found;
      // Value grows upwards but y grows downwards. In an area of 200 by 100, step 25 with a value
      // of 0.4 gives "100.00 60.00".
      points.push(`${((step / SATURATION_STEPS) * width).toFixed(2)} ${((1 - found) * height).toFixed(2)}`);
    }
    return points.length ? `M ${points.join(' L ')}` : null;
  }
}

/** Lines over the colour area of the picker, one for each contrast threshold. */
export class ContrastOverlay {
  readonly #builder: ContrastRatioLineBuilder;
  readonly #svg: SVGElement;
  readonly #lines: Map<ContrastLevel, SVGElement>;
  readonly #throttler = new Throttler(0);
  #visible = false;
  #width = 0;
  #height = 0;

  constructor(info: ContrastInfo, colorArea: Element) {
    this.#builder = new ContrastRatioLineBuilder(info);
    this.#svg = createSVGChild(colorArea, 'svg', 'spectrum-contrast-container hidden');
    this.#lines = new Map(
      contrastLevels().map(level => [level, createSVGChild(this.#svg, 'path', 'spectrum-contrast-line')]),
    );
  }

  setDimensions(width: number, height: number): void {
    this.#width = width;
    this.#height = height;
    this.update();
  }

  setVisible(visible: boolean): void {
    // Set before update(), which does nothing while hidden. Showing the overlay thus also draws
    // changes missed in the meantime.
    this.#visible = visible;
    this.#svg.classList.toggle('hidden', !visible);
    this.update();
  }

  update(): void {
    if (!this.#visible) {
      return;
    }
    void this.#throttler.schedule(async () => {
      for (const [level, line] of this.#lines) {
        // The size is read when the job runs, not when it is scheduled.
        const path = this.#builder.drawContrastRatioLine(this.#width, this.#height, level);
        if (path) {
          line.setAttribute('d', path);
        } else {
          // Otherwise the line of an earlier colour would stay on screen.
          line.removeAttribute('d');
        }
      }
    });
  }
}
