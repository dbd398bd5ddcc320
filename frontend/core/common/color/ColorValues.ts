/*
 * Represents colours as objects that convert themselves to other formats, write themselves as text
 * and compare themselves with each other. A static reader or a conversion calls a constructor,
 * which keeps the raw components beside the normalised ones. as() returns the object itself if it
 * already has the format; otherwise it converts through sRGB or through XYZ under the D50 white.
 * asString writes the normalised components and getAsRawString the raw ones. The short forms at
 * the end wrap a Legacy and pass most calls on to it.
 */
import {stringifyWithPrecision} from '#core/platform/StringUtilities.ts';
import {ColorConverter, type Conversion, type Triple} from './ColorConverter.ts';
import {
  COLOR_SPACES,
  type ColorFormat,
  type ColorOfFormat,
  type ColorSpace,
  type ColorValue,
  LEGACY_FORMATS,
  type LegacyFormat,
} from './ColorFormat.ts';
import {
  hsl2rgb,
  hslToSaturationAndValue,
  hsva2rgba,
  hwbToRgb,
  normalizeHue,
  type Quadruple,
  rgbToHsl,
  rgbToHwb,
} from './ColorFormulas.ts';
import {Nicknames, nameOf} from './ColorNames.ts';
import {parseHueNumeric, readAngle, readNumberOrPercentage, readPercentage} from './ColorSyntax.ts';
import {blendColors} from './ColorUtils.ts';

/**
 * The default tolerance for components and alphas: 0.5 and 0.505 count as the same, 0.5 and 0.52
 * don't.
 */
const EPSILON = 0.01;
/** Less than any difference between two sRGB colours, but more than the errors of a conversion. */
const NEGLIGIBLE = 1e-6;

/** Two absent values are near each other; an absent and a present one never are. */
function isNear(a: number | null, b: number | null, epsilon = EPSILON): boolean {
  return a === null || b === null ? a === b : Math.abs(a - b) < epsilon;
}

function clamp(value: number, min = 0, max = 1): number {
  return Math.min(Math.max(value, min), max);
}

/**
 * Rounds but doesn't clamp. A raw channel of 1.2 gives 306, which is how the gamut check and the
 * hexadecimal output of Legacy notice it.
 */
const to255 = (fraction: number): number => Math.round(255 * fraction);
/**
 * A byte whose two hexadecimal digits are equal is a multiple of 17. The fraction 0.2 gives 51,
 * which is 33 in hexadecimal; 0.5 gives 128, which is 80 and needs both digits.
 */
const isHexDigit = (fraction: number): boolean => to255(fraction) % 17 === 0;

/**
 * Base of the colours that hold their own components. Subclasses say how these are stored, written
 * and converted; lookup, conversion, comparison and text output are built on that here.
 */
abstract class StoredColor implements ColorValue {
  readonly #alpha: number | null;
  readonly #raw: Readonly<Triple>;
  readonly #authoredText: string | null;

  /**
   * Null means that no alpha was given, and stays distinct from 1. The raw triple is kept without
   * a copy, so the caller must not change it afterwards.
   */
  constructor(raw: Triple, alpha?: number | null, authoredText?: string | null) {
    this.#raw = raw;
    this.#alpha = alpha === null || alpha === undefined ? null : clamp(alpha);
    this.#authoredText = authoredText ?? null;
  }

  get alpha(): number | null {
    return this.#alpha;
  }

  abstract format(): ColorFormat;
  /**
   * The implementations build a new colour from the stored components, so the authored text and
   * raw values beyond the range are not carried over.
   */
  abstract setAlpha(alpha: number): ColorValue;
  abstract isGamutClipped(): boolean;
  /** The three components as they are stored. */
  protected abstract components(): Triple;
  /** The components as the notation writes them, exactly enough to give the same sRGB colour again. */
  protected abstract write(components: Triple): string[];
  /**
   * The hub of the conversions: formats that don't describe sRGB are reached from here.
   */
  protected abstract toXyzd50(): Triple;

  protected stringify(components: Triple): string {
    // The closing bracket is left out on purpose, because withAlpha appends it after the alpha.
    return withAlpha(`${this.format()}(${this.write(components).join(' ')}`, this.alpha);
  }

  /**
   * The channels may lie outside 0 to 1 when the colour is outside the sRGB gamut. Callers clamp
   * them where they need to.
   */
  protected toSrgb(): Triple {
    return ColorConverter.xyzd50ToSrgb(...this.toXyzd50());
  }

  protected toLab(): Triple {
    return ColorConverter.xyzd50ToLab(...this.toXyzd50());
  }

  is(format: ColorFormat): boolean {
    return format === this.format();
  }

  /**
   * Returns this very object if it is stored in the format, with its authored text. A converted
   * colour has no authored text.
   */
  as<F extends ColorFormat>(format: F): ColorOfFormat[F] {
    return (this.isStoredAs(format) ? this : this.#convert(format)) as ColorOfFormat[F];
  }

  /**
   * Kept apart from is(), since HSL and HWB serve two format names with one class. An opaque HSL
   * answers false to is('hsla'), yet as('hsla') returns it unchanged.
   */
  protected isStoredAs(format: ColorFormat): boolean {
    return format === this.format();
  }

  /** Clamped before the conversion: a clamped saturation would keep the lightness, and be another colour. */
  #toClampedSrgb(): number[] {
    return this.toSrgb().map(channel => clamp(channel));
  }

  #convert(format: ColorFormat): ColorValue {
    const {alpha} = this;
    switch (format) {
      case 'hex':
      case 'rgb':
        // Only three channels are passed, and Legacy takes a missing alpha as 1, so these two
        // formats drop the alpha.
        return new Legacy(this.toSrgb(), format);
      case 'hexa':
      case 'rgba':
        return new Legacy([...this.toSrgb(), alpha ?? 1], format);
      case 'hsl':
      case 'hsla':
        // The components come from clamped channels and the raw triple from unclamped ones, so
        // that isGamutClipped can still tell. Channels of 1.2, 0, 0 give a stored saturation of 1
        // and a raw lightness of 0.6, with a raw saturation of 0.6 / 0.4 = 1.5.
        return new HSL(...rgbToHsl(this.#toClampedSrgb()), alpha, null, rgbToHsl(this.toSrgb()));
      case 'hwb':
      case 'hwba':
        return new HWB(...rgbToHwb(this.#toClampedSrgb()), alpha, null, rgbToHwb(this.toSrgb()));
      case 'lab':
        return new Lab(...this.toLab(), alpha);
      case 'lch':
        return new LCH(...ColorConverter.labToLch(...this.toLab()), alpha);
      case 'oklab':
        // Oklab is defined for the D65 white, so the XYZ values must be adapted before the
        // conversion.
        return new Oklab(...ColorConverter.xyzd65ToOklab(...ColorConverter.xyzd50ToD65(...this.toXyzd50())), alpha);
      case 'oklch':
        return new Oklch(...ColorConverter.xyzd50ToOklch(...this.toXyzd50()), alpha);
      default:
        // What remains are the names of colour spaces. SPACES is declared further down, which
        // works because it is read only when a conversion runs.
        return new ColorFunction(format, ...SPACES[format].from(...this.toXyzd50()), alpha);
    }
  }

  asLegacyColor(): Legacy {
    return this.as('rgba');
  }

  asString(format?: ColorFormat): string {
    // The converted colour is asked without a format, so the call goes only one level deeper.
    return format ? this.as(format).asString() : this.stringify(this.components());
  }

  /**
   * Gives the component texts alone, without function name, brackets or alpha, and from the stored
   * components rather than the raw ones.
   */
  writtenComponents(): string[] {
    return this.write(this.components());
  }

  getAuthoredText(): string | null {
    return this.#authoredText;
  }

  getRawParameters(): Triple {
    // A copy, so that a caller can change the result without touching the colour.
    return [...this.#raw];
  }

  getAsRawString(format?: ColorFormat): string {
    return format ? this.as(format).getAsRawString() : this.stringify(this.getRawParameters());
  }

  /** Whether the other colour, converted to the format of this one, is the same apart from rounding. */
  equal(color: ColorValue): boolean {
    // After as() the other colour has the class of this one, so the components can be compared by
    // position. The cast gives access to the protected method.
    const other = color.as(this.format()) as unknown as StoredColor;
    const others = other.components();
    const isSame = this.components().every((value, i) =>
      isNear(value, others[i], i === 0 ? this.firstTolerance : EPSILON),
    );
    // An alpha of null is not near 1: a Lab without an alpha differs from the same Lab with an
    // alpha of 1.
    return isSame && isNear(this.alpha, other.alpha);
  }

  /** The tolerance for the first component. A lightness from 0 to 100 may differ more than a fraction. */
  protected get firstTolerance(): number {
    return EPSILON;
  }
}

/**
 * The precisions let a colour pass through any number of notations and stay the same. Two decimals suffice for the
 * percentages of sRGB.
 */
const number = stringifyWithPrecision;
/**
 * For Lab, LCH and hues in degrees, whose numbers reach the tens or hundreds.
 */
const coordinate = (value: number): string => number(value, 3);
/**
 * For components of about the size of 1. One step of 255 is about 0.004 there, so three decimals
 * would be too coarse to pass through several conversions.
 */
const fraction = (value: number): string => number(value, 6);

/** Rounded, but still the same one of 256 values. */
export function roundAlpha(alpha: number): number {
  // An alpha of 1 / 255 would become 0.00 with two decimals and turn into byte 0, so 0.004 is
  // taken, which gives byte 1 again. For a whole byte, three decimals suffice: their error is at
  // most 0.0005 * 255, about 0.13 of a step.
  const [short, long] = [2, 3].map(precision => Number(alpha.toFixed(precision)));
  return to255(short) === to255(alpha) ? short : long;
}

/** Adds the alpha as the newer notations write it, unless the colour is opaque. */
function withAlpha(text: string, alpha: number | null): string {
  // Opaque means byte 255 here, so an alpha of 0.999 is left out. The text must arrive without its
  // closing bracket.
  return alpha === null || to255(alpha) === 255 ? `${text})` : `${text} / ${roundAlpha(alpha)})`;
}

/** The older notations write the alpha in percent, however near it is to 1. */
function withAlphaInPercent(text: string, alpha: number | null): string {
  // Only an alpha of exactly 1 is left out. One of 0.999 is rounded to 1 by roundAlpha and appears
  // as 100%.
  return alpha === null || alpha === 1 ? `${text})` : `${text} / ${number(100 * roundAlpha(alpha))}%)`;
}

/** Lightness and two coordinates of opposite colours. */
abstract class LabColor extends StoredColor {
  readonly l: number;
  readonly a: number;
  readonly b: number;

  /**
   * The parameter white is the upper end of the lightness: 100 for Lab and 1 for Oklab.
   */
  constructor(white: number, raw: Triple, alpha?: number | null, authoredText?: string | null) {
    super(raw, alpha, authoredText);
    const [l, a, b] = raw;
    // Only the lightness is bounded. The two coordinates are kept as given, however large.
    this.l = clamp(l, 0, white);
    this.a = a;
    this.b = b;
  }

  isGamutClipped(): boolean {
    return false;
  }

  protected components(): Triple {
    return [this.l, this.a, this.b];
  }
}

/** Lightness, chroma, and the hue in degrees. */
abstract class LchColor extends StoredColor {
  readonly l: number;
  readonly c: number;
  readonly h: number;
  readonly #isGrey: boolean;

  /**
   * As in LabColor, white is the lightness of white, and it also scales the limit below which a
   * colour counts as grey.
   */
  constructor(white: number, raw: Triple, alpha?: number | null, authoredText?: string | null) {
    super(raw, alpha, authoredText);
    const [l, c, h] = raw;
    this.l = clamp(l, 0, white);
    this.c = Math.max(c, 0);
    // The limit is a chroma of 0.01 for LCH and 0.0001 for Oklch. A negative chroma has become 0
    // by now and is grey too.
    this.#isGrey = this.c < EPSILON * (white / 100);
    // A fixed hue makes greys equal whatever hue a conversion or an author gave them.
    this.h = this.#isGrey ? 0 : normalizeHue(h);
  }

  /** True for greys, whose hue says nothing. */
  isHuePowerless(): boolean {
    return this.#isGrey;
  }

  isGamutClipped(): boolean {
    return false;
  }

  protected components(): Triple {
    return [this.l, this.c, this.h];
  }
}

/** Reads the alpha and the components, which are plain numbers or percentages of their reference values. */
function readSpec(spec: readonly string[], references: readonly number[]): [Triple, number | null] | null {
  // The reference matters only for percentages: 40% of 125 gives 50, while a plain 40 stays 40.
  const values = references.map((reference, i) => readNumberOrPercentage(spec[i], reference));
  // With only two references, the third component is a hue.
  if (values.length === 2) {
    // readAngle refuses a percentage, which makes the whole colour null below.
    values.push(readAngle(spec[2]));
  }
  return withReadAlpha(values, spec[3]);
}

function withReadAlpha(values: Array<number | null>, alphaText?: string): [Triple, number | null] | null {
  // An absent alpha gives null and is accepted. An alpha that is present but unreadable also gives
  // null, and therefore needs the second check below to refuse the colour.
  const alpha = alphaText === undefined ? null : readNumberOrPercentage(alphaText);
  return values.includes(null) || (alpha === null && alphaText !== undefined) ? null : [values as Triple, alpha];
}

export class Lab extends LabColor {
  constructor(l: number, a: number, b: number, alpha?: number | null, authoredText?: string | null) {
    super(100, [l, a, b], alpha, authoredText);
  }

  static fromSpec(spec: readonly string[], text: string): Lab | null {
    // For example, the components 50%, 40% and -20% become 50, 50 and -25.
    const read = readSpec(spec, [100, 125, 125]);
    return read && new Lab(...read[0], read[1], text);
  }

  format(): 'lab' {
    return 'lab';
  }

  setAlpha(alpha: number): Lab {
    return new Lab(this.l, this.a, this.b, alpha);
  }

  protected write(components: Triple): string[] {
    return components.map(coordinate);
  }

  protected toXyzd50(): Triple {
    return ColorConverter.labToXyzd50(this.l, this.a, this.b);
  }

  /**
   * Returns the components directly. The inherited way through XYZ would add rounding errors, and
   * LCH is derived from this result.
   */
  protected override toLab(): Triple {
    return this.components();
  }

  protected override get firstTolerance(): number {
    // Lightnesses of 49.5 and 50.2 count as the same; the two coordinates keep the stricter
    // tolerance.
    return 1;
  }
}

export class LCH extends LchColor {
  constructor(l: number, c: number, h: number, alpha?: number | null, authoredText?: string | null) {
    super(100, [l, c, h], alpha, authoredText);
  }

  static fromSpec(spec: readonly string[], text: string): LCH | null {
    // Two references make readSpec take the third part as a hue. A chroma of 40% becomes 60.
    const read = readSpec(spec, [100, 150]);
    return read && new LCH(...read[0], read[1], text);
  }

  format(): 'lch' {
    return 'lch';
  }

  setAlpha(alpha: number): LCH {
    return new LCH(this.l, this.c, this.h, alpha);
  }

  protected write(components: Triple): string[] {
    return components.map(coordinate);
  }

  protected toXyzd50(): Triple {
    return ColorConverter.labToXyzd50(...this.toLab());
  }

  /**
   * Must not be left to the base class: the inherited toLab calls toXyzd50, which calls toLab
   * here, and the two would never end.
   */
  protected override toLab(): Triple {
    return ColorConverter.lchToLab(this.l, this.c, this.h);
  }

  protected override get firstTolerance(): number {
    return 1;
  }
}

export class Oklab extends LabColor {
  constructor(l: number, a: number, b: number, alpha?: number | null, authoredText?: string | null) {
    // The lightness runs from 0 to 1, so the tolerance of the base class fits and is not
    // overridden as it is in Lab.
    super(1, [l, a, b], alpha, authoredText);
  }

  static fromSpec(spec: readonly string[], text: string): Oklab | null {
    // A percentage of 100 on either coordinate stands for 0.4.
    const read = readSpec(spec, [1, 0.4, 0.4]);
    return read && new Oklab(...read[0], read[1], text);
  }

  format(): 'oklab' {
    return 'oklab';
  }

  setAlpha(alpha: number): Oklab {
    return new Oklab(this.l, this.a, this.b, alpha);
  }

  protected write(components: Triple): string[] {
    return components.map(fraction);
  }

  protected toXyzd50(): Triple {
    // The Oklab formulas end in XYZ under D65, but the other conversions expect D50.
    return ColorConverter.xyzd65ToD50(...ColorConverter.oklabToXyzd65(this.l, this.a, this.b));
  }
}

export class Oklch extends LchColor {
  constructor(l: number, c: number, h: number, alpha?: number | null, authoredText?: string | null) {
    super(1, [l, c, h], alpha, authoredText);
  }

  static fromSpec(spec: readonly string[], text: string): Oklch | null {
    const read = readSpec(spec, [1, 0.4]);
    return read && new Oklch(...read[0], read[1], text);
  }

  format(): 'oklch' {
    return 'oklch';
  }

  setAlpha(alpha: number): Oklch {
    return new Oklch(this.l, this.c, this.h, alpha);
  }

  protected write([l, c, h]: Triple): string[] {
    // The hue is in degrees and needs fewer decimals than the two fractions.
    return [fraction(l), fraction(c), coordinate(h)];
  }

  protected toXyzd50(): Triple {
    return ColorConverter.oklchToXyzd50(this.l, this.c, this.h);
  }
}

/** How each colour space is converted to XYZ under the D50 white, and back. */
const SPACES: Record<ColorSpace, {to: Conversion; from: Conversion}> = {
  srgb: {to: ColorConverter.srgbToXyzd50, from: ColorConverter.xyzd50ToSrgb},
  'srgb-linear': {to: ColorConverter.srgbLinearToXyzd50, from: ColorConverter.xyzd50TosRGBLinear},
  'display-p3': {to: ColorConverter.displayP3ToXyzd50, from: ColorConverter.xyzd50ToDisplayP3},
  'a98-rgb': {to: ColorConverter.adobeRGBToXyzd50, from: ColorConverter.xyzd50ToAdobeRGB},
  'prophoto-rgb': {to: ColorConverter.proPhotoToXyzd50, from: ColorConverter.xyzd50ToProPhoto},
  rec2020: {to: ColorConverter.rec2020ToXyzd50, from: ColorConverter.xyzd50ToRec2020},
  xyz: {to: ColorConverter.xyzd65ToD50, from: ColorConverter.xyzd50ToD65},
  'xyz-d65': {to: ColorConverter.xyzd65ToD50, from: ColorConverter.xyzd50ToD65},
  'xyz-d50': {to: (...xyz) => xyz, from: (...xyz) => xyz},
};

/** A colour of the color() notation. Its conversions start from the components as they were given. */
export class ColorFunction extends StoredColor {
  readonly colorSpace: ColorSpace;
  readonly p0: number;
  readonly p1: number;
  readonly p2: number;

  constructor(
    colorSpace: ColorSpace,
    p0: number,
    p1: number,
    p2: number,
    alpha?: number | null,
    authoredText?: string | null,
  ) {
    super([p0, p1, p2], alpha, authoredText);
    this.colorSpace = colorSpace;
    // XYZ components are not confined to 0 to 1; the Z of the D65 white is about 1.089. Clamping
    // them would change valid colours.
    const stored = (value: number): number => (colorSpace.startsWith('xyz') ? value : clamp(value));
    this.p0 = stored(p0);
    this.p1 = stored(p1);
    this.p2 = stored(p2);
  }

  /**
   * Expects the text between the brackets in lower case, as parse passes it, because the name of
   * the space is compared exactly. Returns null for an unknown space, more than three channels or
   * an unreadable channel.
   */
  static fromSpec(text: string, argumentText: string): ColorFunction | null {
    const [colorText, alphaText] = argumentText.split('/', 2).map(part => part.trim());
    const [colorSpace, ...channels] = colorText.split(/\s+/);
    if (!COLOR_SPACES.includes(colorSpace as ColorSpace) || channels.length > 3) {
      return null;
    }
    // Without channels, an alpha part that contains a space is refused.
    if (channels.length === 0 && /\s/.test(alphaText ?? '')) {
      return null;
    }
    const values = channels.map(channel => readNumberOrPercentage(channel));
    if (values.includes(null)) {
      return null;
    }
    // Channels that were left out count as 0, so "srgb 1" is read as 1, 0, 0.
    const [p0 = 0, p1 = 0, p2 = 0] = values as number[];
    const isBare = channels.length === 0 && alphaText === undefined;
    // Only a space name on its own leaves the alpha null. With channels but no slash, the empty
    // text can't be read and the fallback gives 1; an unreadable alpha takes the same path.
    const alpha = isBare ? null : (readNumberOrPercentage(alphaText ?? '') ?? 1);
    return new ColorFunction(colorSpace as ColorSpace, p0, p1, p2, alpha, text);
  }

  format(): ColorSpace {
    return this.colorSpace;
  }

  setAlpha(alpha: number): ColorFunction {
    return new ColorFunction(this.colorSpace, this.p0, this.p1, this.p2, alpha);
  }

  isGamutClipped(): boolean {
    const stored = this.components();
    // With the tolerance, a channel of 1.005 still passes and one of 1.02 counts as clipped. XYZ
    // spaces store what they are given, so they don't report clipping.
    return this.getRawParameters().some((value, i) => !isNear(value, stored[i]));
  }

  protected components(): Triple {
    return [this.p0, this.p1, this.p2];
  }

  protected write(components: Triple): string[] {
    return components.map(fraction);
  }

  protected override stringify(components: Triple): string {
    // The format is the name of a space, not of a function, so it goes inside color() as the first
    // argument.
    return withAlpha(`color(${this.colorSpace} ${this.write(components).join(' ')}`, this.alpha);
  }

  protected toXyzd50(): Triple {
    const conversion = SPACES[this.colorSpace];
    // The types rule this out. It catches a name that got in through a cast, before the call below
    // fails less clearly.
    if (!conversion) {
      throw new Error('Invalid color space');
    }
    return conversion.to(...this.getRawParameters());
  }

  protected override toSrgb(): Triple {
    // Skips the way through XYZ, which would add rounding errors. A red of 1.2 thus reaches Legacy
    // as it is, which keeps it as a raw parameter and stores 1.
    return this.colorSpace === 'srgb' ? this.getRawParameters() : super.toSrgb();
  }
}

/**
 * Allows the usual tolerance at both ends: 1.005 is inside, 1.02 and -0.02 are outside.
 */
const isOutside = (fraction: number): boolean => fraction - 1 > EPSILON || -fraction > EPSILON;

/** The base of the colours that describe sRGB. All components are fractions; a hue is a fraction of a turn. */
abstract class SrgbColor extends StoredColor {
  protected toXyzd50(): Triple {
    // The reverse of the base class, where sRGB is derived from XYZ.
    return ColorConverter.srgbToXyzd50(...this.toSrgb());
  }

  /**
   * Abstract again, since the inherited method would call toXyzd50, which calls this one, without
   * end.
   */
  protected abstract override toSrgb(): Triple;
}

export class HSL extends SrgbColor {
  readonly h: number;
  readonly s: number;
  readonly l: number;

  /**
   * The raw triple differs from the first three arguments only when a colour is converted from
   * another format.
   */
  constructor(
    h: number,
    s: number,
    l: number,
    alpha?: number | null,
    authoredText?: string | null,
    raw: Triple = [h, s, l],
  ) {
    super(raw, alpha, authoredText);
    // The order matters, as each line uses the one before. Black and white get no saturation, and
    // without saturation the hue becomes 0, so equal greys have equal components. A hue of 400
    // degrees with a saturation of 1.5 and a lightness of 0.5 is stored as 40 / 360, 1 and 0.5.
    this.l = clamp(l);
    this.s = Math.min(this.l, 1 - this.l) < NEGLIGIBLE ? 0 : clamp(s);
    this.h = this.s < NEGLIGIBLE ? 0 : normalizeHue(360 * h) / 360;
  }

  static fromSpec(spec: readonly string[], text: string): HSL | null {
    // 180deg becomes 0.5, and both 50 and 50% become 0.5.
    const read = withReadAlpha([parseHueNumeric(spec[0]), readPercentage(spec[1]), readPercentage(spec[2])], spec[3]);
    return read && new HSL(...read[0], read[1], text);
  }

  format(): 'hsl' | 'hsla' {
    // The name follows the alpha, so setAlpha(0.5) on an hsl colour gives an hsla one. The text
    // begins with hsl( in both cases.
    return this.alpha === null || this.alpha === 1 ? 'hsl' : 'hsla';
  }

  setAlpha(alpha: number): HSL {
    return new HSL(this.h, this.s, this.l, alpha);
  }

  isGamutClipped(): boolean {
    // Only the raw saturation decides; a lightness beyond its range is not reported.
    return isOutside(this.getRawParameters()[1]);
  }

  /** Hue, saturation and value of HSV, and the alpha. */
  hsva(): Quadruple {
    // The hue is the same in both models. A saturation and lightness of 0.5 each give a span of
    // 0.25, hence a value of 0.75 and a saturation of 0.5 / 0.75, about 0.67.
    return [this.h, ...hslToSaturationAndValue(this.s, this.l), this.alpha ?? 1];
  }

  /** Whole degrees and percents, and the alpha. */
  canonicalHSLA(): Quadruple {
    // Rounding can reach the full turn: a hue of 359.6 degrees gives 360, not 0.
    return [Math.round(360 * this.h), Math.round(100 * this.s), Math.round(100 * this.l), this.alpha ?? 1];
  }

  protected override isStoredAs(format: ColorFormat): boolean {
    return format === 'hsl' || format === 'hsla';
  }

  protected components(): Triple {
    return [this.h, this.s, this.l];
  }

  protected write([h, s, l]: Triple): string[] {
    return [`${number(360 * h)}deg`, `${number(100 * s)}%`, `${number(100 * l)}%`];
  }

  protected override stringify(components: Triple): string {
    return withAlphaInPercent(`hsl(${this.write(components).join(' ')}`, this.alpha);
  }

  protected toSrgb(): Triple {
    const [r, g, b] = hsl2rgb([this.h, this.s, this.l, 1]);
    return [r, g, b];
  }
}

export class HWB extends SrgbColor {
  readonly h: number;
  readonly w: number;
  readonly b: number;

  constructor(
    h: number,
    w: number,
    b: number,
    alpha?: number | null,
    authoredText?: string | null,
    raw: Triple = [h, w, b],
  ) {
    super(raw, alpha, authoredText);
    const [white, black] = [clamp(w), clamp(b)];
    // When white and black fill the whole, no room is left for a hue.
    const isGrey = 1 - (white + black) < NEGLIGIBLE;
    this.h = isGrey ? 0 : normalizeHue(360 * h) / 360;
    // Scales both parts so that they add up to 1 and keep their ratio. White 0.8 and black 0.4
    // give 1 / (1 + 2), a third of black and two thirds of white. Without any black the division
    // gives Infinity and the result is 0, as it should be for pure white. Both can't be 0 here,
    // since their sum is about 1.
    this.b = isGrey ? 1 / (1 + white / black) : black;
    this.w = isGrey ? 1 - this.b : white;
  }

  static fromSpec(spec: readonly string[], text: string): HWB | null {
    const read = withReadAlpha([parseHueNumeric(spec[0]), readPercentage(spec[1]), readPercentage(spec[2])], spec[3]);
    return read && new HWB(...read[0], read[1], text);
  }

  format(): 'hwb' | 'hwba' {
    // An alpha of 0.995 still counts as hwb here, while the text leaves out only an alpha of
    // exactly 1.
    return this.alpha === null || isNear(this.alpha, 1) ? 'hwb' : 'hwba';
  }

  setAlpha(alpha: number): HWB {
    return new HWB(this.h, this.w, this.b, alpha);
  }

  isGamutClipped(): boolean {
    const [, w, b] = this.getRawParameters();
    // A conversion from a red of 1.2 gives a raw blackness of 1 - 1.2 = -0.2, which is reported.
    return isOutside(w) || isOutside(b);
  }

  /** Whole degrees and percents, and the alpha. */
  canonicalHWBA(): Quadruple {
    return [Math.round(360 * this.h), Math.round(100 * this.w), Math.round(100 * this.b), this.alpha ?? 1];
  }

  protected override isStoredAs(format: ColorFormat): boolean {
    return format === 'hwb' || format === 'hwba';
  }

  protected components(): Triple {
    return [this.h, this.w, this.b];
  }

  protected write([h, w, b]: Triple): string[] {
    return [`${number(360 * h)}deg`, `${number(100 * w)}%`, `${number(100 * b)}%`];
  }

  protected override stringify(components: Triple): string {
    return withAlphaInPercent(`hwb(${this.write(components).join(' ')}`, this.alpha);
  }

  protected toSrgb(): Triple {
    return hwbToRgb(this.h, this.w, this.b);
  }
}

/** Red, green, blue and alpha as fractions: the colour that pages, charts and the protocol paint with. */
export class Legacy extends SrgbColor {
  readonly #rgba: Readonly<Quadruple>;
  /**
   * The one field that can change after construction; the alpha getter, equal and the text output
   * depend on it.
   */
  #format: LegacyFormat;

  constructor(rgba: readonly number[], format: LegacyFormat, authoredText?: string | null) {
    const [r, g, b, alpha = 1] = rgba;
    super([r, g, b], alpha, authoredText);
    // These clamped values are what is converted, compared and painted. The unclamped channels
    // remain available only as raw parameters.
    this.#rgba = [clamp(r), clamp(g), clamp(b), clamp(alpha)];
    this.#format = format;
  }

  /** The digits without their "#". Three or four of them give a `ShortHex`. */
  static fromHex(digits: string, text: string): Legacy | ShortHex {
    const isShort = digits.length < 6;
    const lower = digits.toLowerCase();
    // Three or four digits are doubled first: f80 becomes ff8800 and then ff, 88 and 00. The
    // assertion holds because parse admits only 3, 4, 6 or 8 digits.
    const pairs = (isShort ? lower.replace(/./g, '$&$&') : lower).match(/../g)!;
    const color = new Legacy(
      pairs.map(pair => Number.parseInt(pair, 16) / 255),
      pairs.length === 4 ? 'hexa' : 'hex',
      text,
    );
    // The wrapper makes the colour appear with short digits again when it is written.
    return isShort ? new ShortHex(color) : color;
  }

  static fromRGBAFunction(r: string, g: string, b: string, alpha: string | undefined, text: string): Legacy | null {
    // Percentages become fractions of 1 and plain numbers are divided by 255, so 20% and 51 both
    // give 0.2.
    const values = [r, g, b].map(channel => readNumberOrPercentage(channel, 1, 255));
    const read = withReadAlpha(values, alpha);
    // The presence of an alpha decides the format, not its value: an explicit alpha of 1 still
    // gives rgba.
    return read && new Legacy([...read[0], read[1] ?? 1], alpha === undefined ? 'rgb' : 'rgba', text);
  }

  /** Red, green and blue from 0 to 255, and perhaps the alpha. */
  static fromRGBA([r, g, b, alpha = 1]: readonly number[], authoredText?: string): Legacy {
    return new Legacy([r / 255, g / 255, b / 255, alpha], 'rgba', authoredText);
  }

  static fromHSVA(hsva: Quadruple): Legacy {
    return new Legacy(hsva2rgba(hsva), 'rgba');
  }

  /** Null in the formats that don't write it; `rgba` always has it. */
  override get alpha(): number | null {
    // The hidden alpha is not lost. stringify and hasAlpha read the stored value, so an rgb colour
    // of alpha 0.5 still writes it; a conversion to HSL or Lab, however, sees null.
    return this.#format === 'hexa' || this.#format === 'rgba' ? this.#rgba[3] : null;
  }

  override as<F extends ColorFormat>(format: F): ColorOfFormat[F] {
    if (LEGACY_FORMATS.includes(format as LegacyFormat) && format !== this.#format) {
      // Passes all four stored values, so a change between these formats keeps the alpha, unlike
      // the conversion in the base class. Raw channels outside the gamut are replaced by the
      // clamped ones.
      return new Legacy(this.#rgba, format as LegacyFormat) as ColorOfFormat[F];
    }
    return super.as(format);
  }

  override asLegacyColor(): Legacy {
    // The format stays as it is, so the alpha getter may still give null, unlike for the rgba
    // colour that other classes return.
    return this;
  }

  format(): LegacyFormat {
    return this.#format;
  }

  /**
   * Affects everyone who holds this object. Switching from rgba to hex makes the alpha getter give
   * null; switching back brings the old value back.
   */
  setFormat(format: LegacyFormat): void {
    this.#format = format;
  }

  override equal(color: ColorValue): boolean {
    const other = color.as(this.#format).#rgba;
    // Channels are compared as bytes: 0.5 and 0.501 both give 128 and count as the same. The alpha
    // is compared with the usual tolerance.
    return this.#rgba.every((value, i) => (i < 3 ? to255(value) === to255(other[i]) : isNear(value, other[i])));
  }

  isGamutClipped(): boolean {
    // A channel of 1.001 still rounds to 255 and passes; 1.01 gives 258 and counts as clipped.
    return this.getRawParameters().some((value, i) => to255(value) !== to255(this.#rgba[i]));
  }

  hasAlpha(): boolean {
    return this.#rgba[3] !== 1;
  }

  detectHEXFormat(): 'hex' | 'hexa' {
    return this.hasAlpha() ? 'hexa' : 'hex';
  }

  rgba(): Quadruple {
    return [...this.#rgba];
  }

  /** Red, green and blue from 0 to 255, and the alpha. */
  canonicalRGBA(): Quadruple {
    const [r, g, b, alpha] = this.#rgba;
    return [to255(r), to255(g), to255(b), alpha];
  }

  toProtocolRGBA(): {r: number; g: number; b: number; a?: number} {
    const [r, g, b, a] = this.canonicalRGBA();
    return a === 1 ? {r, g, b} : {r, g, b, a};
  }

  /** The colour by its name, if it has one. */
  nickname(): Nickname | null {
    const name = nameOf(this.canonicalRGBA());
    // The name wraps this same object, so a later setFormat shows through it.
    return name === undefined ? null : new Nickname(name, this);
  }

  /** The colour with one digit a channel, if that can hold it. */
  shortHex(): ShortHex | null {
    // The alpha counts too: 0.2 fits one digit, but 0.5 gives 128 and prevents the short form.
    return this.#rgba.every(isHexDigit) ? new ShortHex(this) : null;
  }

  invert(): Legacy {
    const [r, g, b, alpha] = this.#rgba;
    return new Legacy([1 - r, 1 - g, 1 - b, alpha], 'rgba');
  }

  /** Half transparent, whatever the colour's own alpha. */
  grayscale(): Legacy {
    const [r, g, b] = this.#rgba;
    // The weights add up to 1, so white stays 1; pure green gives 0.587.
    const grey = 0.299 * r + 0.587 * g + 0.114 * b;
    return new Legacy([grey, grey, grey, 0.5], 'rgba');
  }

  setAlpha(alpha: number): Legacy {
    // The format becomes rgba, since a hex or rgb colour would hide the new alpha from its getter.
    return new Legacy([...this.components(), alpha], 'rgba');
  }

  /** The other colour laid over this one. */
  blendWith(upper: Legacy): Legacy {
    // White of alpha 0.5 over opaque black gives channels of 0.5 and an alpha of 1. Neither
    // operand changes.
    return new Legacy(blendColors(upper.#rgba, this.#rgba), 'rgba');
  }

  blendWithAlpha(factor: number): Legacy {
    // Multiplies the stored alpha, even one that the format hides: 0.8 with a factor of 0.5 gives
    // 0.4. Results above 1 are clamped by the constructor.
    return this.setAlpha(this.#rgba[3] * factor);
  }

  protected components(): Triple {
    const [r, g, b] = this.#rgba;
    return [r, g, b];
  }

  protected override stringify(channels: Triple): string {
    const alpha = this.#rgba[3];
    const scaled = channels.map(to255);
    const isHex = this.#format === 'hex' || this.#format === 'hexa';
    // Hexadecimal digits can't express a channel outside the gamut, so such a raw text uses the function.
    if (isHex && scaled.every(value => value >= 0 && value <= 255)) {
      // The alpha decides the number of digits, not the format: a translucent hex colour gets
      // eight and an opaque hexa colour six.
      const values = this.hasAlpha() ? [...scaled, to255(alpha)] : scaled;
      return `#${values.map(value => value.toString(16).padStart(2, '0')).join('')}`;
    }
    return withAlphaInPercent(`rgb(${this.write(channels).join(' ')}`, alpha);
  }

  protected write(channels: Triple): string[] {
    return channels.map(channel => `${to255(channel)}`);
  }

  protected toSrgb(): Triple {
    // Conversions start from the clamped channels, so they don't carry on what lies outside the
    // gamut.
    return this.components();
  }
}

/** Another way to write a legacy colour. */
abstract class ShortFormColor implements ColorValue {
  readonly color: Legacy;

  constructor(color: Legacy) {
    // Holds the colour itself, not a copy, so a change of its format shows here as well.
    this.color = color;
  }

  get alpha(): number | null {
    return this.color.alpha;
  }

  abstract asString(format?: ColorFormat): string;
  abstract getAsRawString(format?: ColorFormat): string;

  rgba(): Quadruple {
    return this.color.rgba();
  }

  equal(color: ColorValue): boolean {
    return this.color.equal(color);
  }

  setAlpha(alpha: number): ColorValue {
    // Gives a plain Legacy, because a name no longer fits once the alpha changes. ShortHex
    // overrides this to stay short.
    return this.color.setAlpha(alpha);
  }

  format(): 'hex' | 'hexa' {
    // Need not match the format of the wrapped colour: Nickname.fromName wraps an rgba colour, for
    // which is('rgba') is true.
    return this.alpha === null || this.alpha === 1 ? 'hex' : 'hexa';
  }

  as<F extends ColorFormat>(format: F): ColorOfFormat[F] {
    return this.color.as(format);
  }

  /** Compares with the format of the wrapped colour. */
  is(format: ColorFormat): boolean {
    return this.color.is(format);
  }

  asLegacyColor(): Legacy {
    return this.color;
  }

  getAuthoredText(): string | null {
    return this.color.getAuthoredText();
  }

  getRawParameters(): Triple {
    return this.color.getRawParameters();
  }

  isGamutClipped(): boolean {
    return this.color.isGamutClipped();
  }
}

/** Hexadecimal with one digit a channel. */
export class ShortHex extends ShortFormColor {
  override setAlpha(alpha: number): ShortHex {
    return new ShortHex(this.color.setAlpha(alpha));
  }

  asString(format?: ColorFormat): string {
    // Its own format must not go to the wrapped colour, which would write two digits a channel.
    return format && format !== this.format() ? this.as(format).asString() : this.#stringify();
  }

  getAsRawString(format?: ColorFormat): string {
    return format && format !== this.format() ? this.as(format).getAsRawString() : this.#stringify();
  }

  /** An alpha that was set later may need two digits. Then all channels are written with two. */
  #stringify(): string {
    // The wrapped colour may be in rgba format after setAlpha, so the hexadecimal format is asked
    // for explicitly, with the alpha if there is one.
    const long = this.color.asString(this.color.detectHEXFormat());
    // Each pair of equal digits shrinks to one, as from #ff8800 to #f80. Without the check,
    // #ff8812 would become #f812, which is a different colour with an alpha.
    return this.color.rgba().every(isHexDigit) ? long.replace(/(\w)\1/g, '$1') : long;
  }
}

/** A named colour. */
export class Nickname extends ShortFormColor {
  readonly nickname: string;

  constructor(nickname: string, color: Legacy) {
    super(color);
    this.nickname = nickname;
  }

  static fromName(name: string, text: string): Nickname | null {
    const nickname = name.toLowerCase();
    const value = Nicknames.get(nickname);
    // An unknown word gives null, which parse returns to its caller.
    return value ? new Nickname(nickname, Legacy.fromRGBA(value, text)) : null;
  }

  asString(format?: ColorFormat): string {
    // Any explicit format gives up the name, even the one that format() reports.
    return format ? this.as(format).asString() : this.nickname;
  }

  getAsRawString(format?: ColorFormat): string {
    // Never gives the name: without a format, red is written as rgb(255 0 0).
    return this.color.getAsRawString(format);
  }
}
