import * as Color from '#core/common/color/Color.ts';
import type {ColorFormat, ColorValue} from '#core/common/color/ColorFormat.ts';
import {stringifyWithPrecision} from '#core/platform/StringUtilities.ts';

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

export interface ColorFields {
  /** One letter for each of the four fields. */
  label: string;
  toValues(color: ColorValue): string[];
  fromValues(values: readonly string[]): ColorValue | null;
}

function fields(
  label: string,
  opening: string,
  channels: (color: ColorValue) => readonly number[],
  units = ['', '', ''],
): ColorFields {
  return {
    label,
    toValues: color => [
      ...units.map((unit, i) => stringifyWithPrecision(channels(color)[i]) + unit),
      stringifyWithPrecision(color.alpha ?? 1),
    ],
    fromValues: ([a, b, c, alpha]) => Color.parse(`${opening}${a} ${b} ${c} / ${alpha})`),
  };
}

/** How a format is shown in the four number fields of the picker and read back from them. */
export function colorFormatSpec(format: Exclude<PickerFormat, 'hex'>): ColorFields {
  switch (format) {
    case 'rgb':
      return fields('RGBA', 'rgb(', color => color.as('rgba').canonicalRGBA());
    case 'hsl':
      return fields('HSLA', 'hsl(', color => color.as('hsl').canonicalHSLA(), ['', '%', '%']);
    case 'hwb':
      return fields('HWBA', 'hwb(', color => color.as('hwb').canonicalHWBA(), ['', '%', '%']);
    case 'lch':
    case 'oklch':
      return fields('lchA', `${format}(`, color => {
        const {l, c, h} = color.as(format);
        return [l, c, h];
      });
    case 'lab':
    case 'oklab':
      return fields('labA', `${format}(`, color => {
        const {l, a, b} = color.as(format);
        return [l, a, b];
      });
    default:
      return fields(format.startsWith('xyz') ? 'xyzA' : 'RGBA', `color(${format} `, color => {
        const {p0, p1, p2} = color.as(format);
        return [p0, p1, p2];
      });
  }
}
