/*
 * Compares the conversions with those of culori, starting from the same sRGB colours, and then
 * converts the results back. A sample goes to XYZ under D50 first, from there to the tested space,
 * and back to the same XYZ.
 */
import {type Color, converter, type Mode} from 'culori';
import {expect, it} from 'vitest';
import {ColorConverter, type Conversion, type Triple} from './ColorConverter.ts';

/** The components that another library computes from the same red, green and blue. */
const oracle = (mode: Mode, keys: string, [r, g, b]: Triple): number[] => {
  const color = converter(mode)({mode: 'rgb', r, g, b}) as Color & Record<string, number>;
  // A component that culori leaves out, such as the hue of a grey, counts as 0.
  return [...keys].map(key => color[key] ?? 0);
};

const samples: Triple[] = [
  [1, 0, 0],
  [0.2, 0.7, 0.4],
  [0.01, 0.02, 0.9],
  [0.5, 0.5, 0.5],
  [1, 1, 1],
];

it.each<[Mode, string, Conversion, Conversion]>([
  ['lab', 'lab', ColorConverter.xyzd50ToLab, ColorConverter.labToXyzd50],
  ['p3', 'rgb', ColorConverter.xyzd50ToDisplayP3, ColorConverter.displayP3ToXyzd50],
  ['prophoto', 'rgb', ColorConverter.xyzd50ToProPhoto, ColorConverter.proPhotoToXyzd50],
  ['a98', 'rgb', ColorConverter.xyzd50ToAdobeRGB, ColorConverter.adobeRGBToXyzd50],
  ['rec2020', 'rgb', ColorConverter.xyzd50ToRec2020, ColorConverter.rec2020ToXyzd50],
  ['lrgb', 'rgb', ColorConverter.xyzd50TosRGBLinear, ColorConverter.srgbLinearToXyzd50],
  ['xyz65', 'xyz', ColorConverter.xyzd50ToD65, ColorConverter.xyzd65ToD50],
  ['rgb', 'rgb', ColorConverter.xyzd50ToSrgb, ColorConverter.srgbToXyzd50],
])('converts to %s and back', (mode, keys, from, to) => {
  for (const sample of samples) {
    const xyz = ColorConverter.srgbToXyzd50(...sample);
    // The functions are called without their class here, so they must not depend on the `this` of
    // the call.
    const found = from(...xyz);
    const expected = oracle(mode, keys, sample);
    // Lab values reach 100, so they are scaled down to be held to a comparable tolerance.
    const scale = mode === 'lab' ? 100 : 1;
    found.forEach((value, i) => {
      expect(value / scale).toBeCloseTo(expected[i] / scale, 3);
    });
    to(...found).forEach((value, i) => {
      expect(value).toBeCloseTo(xyz[i], 12);
    });
  }
});

it('converts to OKLCH and back', () => {
  // Leaves out grey and white, whose hue would depend on rounding alone.
  for (const sample of samples.slice(0, 3)) {
    const xyz = ColorConverter.srgbToXyzd50(...sample);
    const [l, c, h] = ColorConverter.xyzd50ToOklch(...xyz);
    const expected = oracle('oklch', 'lch', sample);
    expect(l).toBeCloseTo(expected[0], 4);
    expect(c).toBeCloseTo(expected[1], 4);
    // `labToLch` gives hues from -180 to 180, culori from 0 to 360.
    expect((h + 360) % 360).toBeCloseTo(expected[2], 1);
    ColorConverter.oklchToXyzd50(l, c, h).forEach((value, i) => {
      expect(value).toBeCloseTo(xyz[i], 12);
    });
  }
});

it('does not clamp a colour outside the gamut', () => {
  const [r, g, b] = ColorConverter.xyzd50ToSrgb(...ColorConverter.displayP3ToXyzd50(1, 0, 0));
  expect([r, g, b].map(value => Number(value.toFixed(3)))).toEqual([1.093, -0.227, -0.15]);
});

it('distinguishes a missing hue from a hue of 0', () => {
  // Without a hue the chroma is dropped too, while a hue of 0 puts it on the a axis.
  expect([ColorConverter.lchToLab(50, 20), ColorConverter.lchToLab(50, 20, 0)]).toEqual([
    [50, 0, 0],
    [50, 20, 0],
  ]);
  expect(ColorConverter.labToLch(50, 0, -10)).toEqual([50, 10, -90]);
});
