import type {ColorValue} from './ColorFormat.ts';
import type {Quadruple} from './ColorFormulas.ts';
import {
  blendColors,
  contrastRatioAPCA,
  desiredLuminanceAPCA,
  luminance,
  luminanceAPCA,
  type RGBA,
} from './ColorUtils.ts';
import {Legacy} from './ColorValues.ts';

const SATURATION = 1;
const VALUE = 2;

/** A background: a `Legacy` colour or a short form of one. */
interface Background {
  rgba(): Quadruple;
}

/**
 * The luminance that gives this WCAG 2 contrast to the background. If there is none on the wanted side, the other side
 * is taken.
 */
export function desiredLuminance(background: number, contrast: number, lighter: boolean): number {
  const compute = (isLighter: boolean): number =>
    isLighter ? (background + 0.05) * contrast - 0.05 : (background + 0.05) / contrast - 0.05;
  const wanted = compute(lighter);
  return wanted < 0 || wanted > 1 ? compute(!lighter) : wanted;
}

/**
 * Changes one component of the colour until its luminance is the wanted one, and returns that component. Returns null
 * when no value fits; the colour then keeps the last value tried.
 */
export function approachColorValue(
  hsva: Quadruple,
  _background: unknown,
  index: number,
  wantedLuminance: number,
  luminanceOf: (hsva: Quadruple) => number,
): number | null {
  let step = 1;
  let error = luminanceOf(hsva) - wantedLuminance;
  let lastSign = Math.sign(error);
  for (let i = 0; i < 100; ++i) {
    const value = hsva[index];
    if (Math.abs(error) < 0.0002) {
      return value;
    }
    const sign = Math.sign(error);
    if (sign !== lastSign) {
      step /= 2;
      lastSign = sign;
    } else if (value < 0 || value > 1) {
      return null;
    }
    hsva[index] = value + step * (index === VALUE ? -error : error);
    error = luminanceOf(hsva) - wantedLuminance;
  }
  return null;
}

/** A text colour of the same hue that reaches this WCAG 2 contrast, or null. */
export function findFgColorForContrast(
  foreground: ColorValue,
  background: Background,
  requiredContrast: number,
): Legacy | null {
  const candidate = foreground.as('hsl').hsva();
  const below = background.rgba();
  const luminanceOf = (hsva: Quadruple): number => luminance(blendColors(Legacy.fromHSVA(hsva).rgba(), below));
  const backgroundLuminance = luminance(below);
  const isLighter = luminanceOf(candidate) > backgroundLuminance;
  const wanted = desiredLuminance(backgroundLuminance, requiredContrast, isLighter);
  return search(candidate, wanted, luminanceOf, () => true);
}

/** As `findFgColorForContrast`, but for the APCA lightness contrast. */
export function findFgColorForContrastAPCA(
  foreground: ColorValue,
  background: Background,
  requiredContrast: number,
): Legacy | null {
  const candidate = foreground.as('hsl').hsva();
  const below: RGBA = background.rgba();
  const luminanceOf = (hsva: Quadruple): number => luminanceAPCA(Legacy.fromHSVA(hsva).rgba());
  const backgroundLuminance = luminanceAPCA(below);
  const isLighter = luminanceOf(candidate) >= backgroundLuminance;
  const wanted = desiredLuminanceAPCA(backgroundLuminance, requiredContrast, isLighter);
  const isEnough = (color: Legacy): boolean => Math.abs(contrastRatioAPCA(below, color.rgba())) >= requiredContrast;
  return search(candidate, wanted, luminanceOf, isEnough);
}

/** Varies the HSV value first. If that isn't enough, takes the full value and varies the saturation. */
function search(
  candidate: Quadruple,
  wantedLuminance: number,
  luminanceOf: (hsva: Quadruple) => number,
  isEnough: (color: Legacy) => boolean,
): Legacy | null {
  for (const index of [VALUE, SATURATION]) {
    if (index === SATURATION) {
      candidate[VALUE] = 1;
    }
    if (approachColorValue(candidate, null, index, wantedLuminance, luminanceOf) !== null) {
      const found = Legacy.fromHSVA(candidate);
      if (isEnough(found)) {
        return found;
      }
    }
  }
  return null;
}
