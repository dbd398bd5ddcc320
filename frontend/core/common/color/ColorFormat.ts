import type {Triple} from './ColorConverter.ts';
import type {ColorFunction, HSL, HWB, Lab, LCH, Legacy, Oklab, Oklch} from './ColorValues.ts';

export const COLOR_SPACES = [
  'srgb',
  'srgb-linear',
  'display-p3',
  'a98-rgb',
  'prophoto-rgb',
  'rec2020',
  'xyz',
  'xyz-d50',
  'xyz-d65',
] as const;

export type ColorSpace = (typeof COLOR_SPACES)[number];
export const LEGACY_FORMATS = ['hex', 'hexa', 'rgb', 'rgba'] as const;
export type LegacyFormat = (typeof LEGACY_FORMATS)[number];

/** The class that a colour has in each format. */
export interface ColorOfFormat extends Record<LegacyFormat, Legacy>, Record<ColorSpace, ColorFunction> {
  hsl: HSL;
  hsla: HSL;
  hwb: HWB;
  hwba: HWB;
  lch: LCH;
  oklch: Oklch;
  lab: Lab;
  oklab: Oklab;
}

export type ColorFormat = keyof ColorOfFormat;

/** What every colour offers. Colours never change, except through `Legacy.setFormat`. */
export interface ColorValue {
  /** Null when the colour has none. */
  readonly alpha: number | null;
  is(format: ColorFormat): boolean;
  as<F extends ColorFormat>(format: F): ColorOfFormat[F];
  asLegacyColor(): Legacy;
  equal(color: ColorValue): boolean;
  format(): ColorFormat;
  setAlpha(alpha: number): ColorValue;
  /** The colour's text, or that of the colour in another format. */
  asString(format?: ColorFormat): string;
  /** The text that the colour was read from. */
  getAuthoredText(): string | null;
  /** The components as they were given, whatever the gamut. */
  getRawParameters(): Triple;
  /** As `asString`, with the components as they were given. */
  getAsRawString(format?: ColorFormat): string;
  isGamutClipped(): boolean;
}

const OTHER_FORMATS = ['hsl', 'hsla', 'hwb', 'hwba', 'lch', 'oklch', 'lab', 'oklab'] as const;
const FORMATS: ReadonlySet<string> = new Set([...LEGACY_FORMATS, ...OTHER_FORMATS, ...COLOR_SPACES]);

/** The text as a format, if it names one. @public */
export function getFormat(text: string): ColorFormat | null {
  return FORMATS.has(text) ? (text as ColorFormat) : null;
}
