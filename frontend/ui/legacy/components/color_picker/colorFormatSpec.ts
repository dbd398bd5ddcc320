import * as Color from '#core/common/color/Color.ts';
import {COLOR_SPACES, type ColorFormat, type ColorValue} from '#core/common/color/ColorFormat.ts';
import {roundAlpha} from '#core/common/color/ColorValues.ts';

/** The formats that the picker shows; the variants with alpha are folded into them. */
export type PickerFormat = Exclude<ColorFormat, 'rgba' | 'hsla' | 'hwba' | 'hexa'>;

export function pickerFormat(format: ColorFormat): PickerFormat {
  return format.replace(/^(rgb|hsl|hwb|hex)a$/, '$1') as PickerFormat;
}

export function isWideFormat(format: PickerFormat): boolean {
  return !['srgb', 'rgb', 'hex', 'hsl', 'hwb'].includes(format);
}

/** The colour written in the format, with its alpha where it has one. */
export function writeColor(color: ColorValue, format: PickerFormat): string {
  const needsVariant = (color.alpha ?? 1) !== 1 && (format === 'hex' || format === 'rgb');
  return color.asString(needsVariant ? `${format}a` : format);
}

/** One letter for each of the four fields. */
const LABELS = new Map<string, string>([
  ['hsl', 'HSLA'],
  ['hwb', 'HWBA'],
  ['lch', 'lchA'],
  ['oklch', 'lchA'],
  ['lab', 'labA'],
  ['oklab', 'labA'],
]);

export interface ColorFields {
  label: string;
  toValues(color: ColorValue): string[];
  fromValues(values: readonly string[]): ColorValue | null;
}

/** How a format is shown in the four number fields of the picker and read back from them. */
export function colorFormatSpec(format: Exclude<PickerFormat, 'hex'>): ColorFields {
  const isSpace = (COLOR_SPACES as readonly string[]).includes(format);
  return {
    label: LABELS.get(format) ?? (format.startsWith('xyz') ? 'xyzA' : 'RGBA'),
    toValues: color => [
      ...color
        .as(format)
        .writtenComponents()
        .map(text => text.replace('deg', '')),
      `${roundAlpha(color.alpha ?? 1)}`,
    ],
    fromValues: ([a, b, c, alpha]) =>
      Color.parse(`${isSpace ? `color(${format} ` : `${format}(`}${a} ${b} ${c} / ${alpha})`),
  };
}
