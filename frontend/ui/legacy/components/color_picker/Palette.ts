import {HSL} from '#core/common/color/ColorValues.ts';

export interface Palette {
  title: string;
  colors: string[];
  /** The names of `colors`, by index. May be shorter. */
  colorNames: string[];
  mutable: boolean;
  /** A chosen colour is written in the picker's current format, not in its own. */
  matchUserFormat?: boolean;
}

export const PAGE_COLORS_TITLE = 'Page colors';

/** Hue in degrees and saturation in percent of each family: round the colour wheel, then brown and two greys. */
const FAMILIES = [
  [4, 82],
  [338, 78],
  [294, 58],
  [264, 56],
  [232, 56],
  [212, 86],
  [199, 90],
  [186, 86],
  [170, 72],
  [130, 50],
  [92, 56],
  [68, 70],
  [52, 96],
  [42, 98],
  [32, 98],
  [16, 92],
  [20, 26],
  [0, 0],
  [204, 18],
];
const LIGHTNESSES = [95, 88, 79, 70, 61, 51, 44, 37, 30, 21];
const KEY_SHADE = 5;

/** The shades of each key colour, lightest first. */
export const MaterialPaletteShades: ReadonlyMap<string, readonly string[]> = new Map(
  FAMILIES.map(([hue, saturation]) => {
    const shades = LIGHTNESSES.map(lightness => new HSL(hue / 360, saturation / 100, lightness / 100).asString('hex'));
    return [shades[KEY_SHADE], shades];
  }),
);

export const MaterialPalette: Palette = {
  title: 'Material',
  colors: [...MaterialPaletteShades.keys()],
  colorNames: [],
  mutable: false,
  matchUserFormat: true,
};
