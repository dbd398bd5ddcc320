/*
 * Checks parsing, writing, conversion and comparison of colours, the contrast functions and the
 * colour generator. Many cases send a text through `parsed` and compare the text that the colour
 * writes, so parsing and formatting are tested together. Conversions are compared with fixed
 * values and also chained from notation to notation, which shows that errors don't build up.
 */
import {colorsNamed} from 'culori';
import {describe, expect, it} from 'vitest';
import * as Color from './Color.ts';
import {COLOR_SPACES} from './ColorFormat.ts';
import {
  blendColors,
  contrastRatio,
  contrastRatioAPCA,
  contrastRatioByLuminanceAPCA,
  desiredLuminanceAPCA,
  getAPCAThreshold,
  getContrastThreshold,
  type RGBA,
} from './ColorUtils.ts';

/**
 * Fails with the text as the message if the colour can't be parsed, so callers get a value that
 * isn't null.
 */
const parsed = (text: string): Color.ColorValue => {
  const color = Color.parse(text);
  expect(color, text).not.toBeNull();
  return color!;
};

describe('reading a colour', () => {
  // Percentages refer to the range of the component: 50% of an LCH chroma is 75, 100% of an Oklab
  // a is 0.4, and 10% of an rgb() channel is 25.5, written as 26. Angles are brought into one turn
  // in degrees, so -90 becomes 270 and 100grad becomes 90.
  it.each([
    // text, its class, what it is written as
    ['#FFF', 'ShortHex', '#fff'],
    ['#ff000080', 'Legacy', '#ff000080'],
    ['#f008', 'ShortHex', '#f008'],
    ['RebeccaPurple', 'Nickname', 'rebeccapurple'],
    ['rgb(255,0,0)', 'Legacy', 'rgb(255 0 0)'],
    ['rgba(255, 0, 0, 0.5)', 'Legacy', 'rgb(255 0 0 / 50%)'],
    [' rgb(10% 20% 30% / 50%) ', 'Legacy', 'rgb(26 51 77 / 50%)'],
    ['rgb(1 2 3 /0.5)', 'Legacy', 'rgb(1 2 3 / 50%)'],
    ['rgb(1 2 3/ .5)', 'Legacy', 'rgb(1 2 3 / 50%)'],
    ['rgb(none 2 3)', 'Legacy', 'rgb(0 2 3)'],
    ['hsl(0.5turn 50% 50%)', 'HSL', 'hsl(180deg 50% 50%)'],
    ['hsla(-90, 50%, 50%, 25%)', 'HSL', 'hsl(270deg 50% 50% / 25%)'],
    ['hsl(120 50 50)', 'HSL', 'hsl(120deg 50% 50%)'],
    ['hwb(100grad 10% 20)', 'HWB', 'hwb(90deg 10% 20%)'],
    ['lab(50% 20 none)', 'Lab', 'lab(50 20 0)'],
    ['LCH(50 50% 0.5turn / .2)', 'LCH', 'lch(50 75 180 / 0.2)'],
    ['oklab(50% 100% -0.1)', 'Oklab', 'oklab(0.5 0.4 -0.1)'],
    ['oklch(0.5 0.1 400deg)', 'Oklch', 'oklch(0.5 0.1 40)'],
    ['color(srgb 1)', 'ColorFunction', 'color(srgb 1 0 0)'],
    ['color(display-p3 10% none .3/0.5)', 'ColorFunction', 'color(display-p3 0.1 0 0.3 / 0.5)'],
  ])('%s', (text, kind, written) => {
    const color = parsed(text);
    expect([color.constructor.name, color.asString(), color.getAuthoredText()]).toEqual([kind, written, text]);
  });

  // A space is accepted before rgb() but not before a hex colour, commas can't be mixed with a
  // slash or `none`, and hsl() needs its percent signs in the comma form but not in the other.
  it.each([
    ' #fff',
    '#12345',
    'nocolour',
    'red ',
    'rgb(1 2 3 4)',
    'rgb(1 2 3 4/0.5)',
    'rgb(1, 2, 3 / 0.5)',
    'rgb(1, none, 3)',
    'rgb(1 2)',
    'rgb(1 2 3 /)',
    'rgb(1 2 3 / 0.5 / 0.5)',
    'hwb(1, 2%, 3%)',
    'hsl(10px 50% 50%)',
    'hsl(10, 50, 50)',
    'lab(1 2 3 / red)',
    'color(srgb 1 1 1 1)',
    'color(srgb / 0.5 0.6)',
    'color(cmyk 1 1 1)',
  ])('refuses %s', text => {
    expect(Color.parse(text)).toBeNull();
  });

  it('tells an alpha that is absent from one that is 1', () => {
    const alphas = ['color(srgb)', 'color(srgb 0)', 'color(srgb / .5)', 'rgb(1 2 3)', 'rgb(1 2 3 / 1)', 'lab(1 2 3)'];
    // An alpha that isn't written is null for rgb(), lab() and an empty color(), but 1 for a
    // color() with a channel.
    expect(alphas.map(text => parsed(text).alpha)).toEqual([null, 1, 0.5, null, 1, null]);
    expect(['rgba(1 2 3)', 'rgb(1 2 3 / 1)'].map(text => parsed(text).format())).toEqual(['rgb', 'rgba']);
  });

  it('knows the names of CSS', () => {
    const names = Object.keys(colorsNamed);
    // Packs red, green and blue into one number, as the library stores them: 255, 0, 0 gives 255 *
    // 65536 = 16711680.
    const values = names.map(name => Color.Nicknames.get(name)!.reduce((sum, value) => sum * 256 + value));
    expect(values).toEqual(Object.values(colorsNamed));
    // The map has exactly one name that the library's table lacks.
    expect(Color.Nicknames.size).toBe(names.length + 1);
  });
});

describe('converting a colour', () => {
  // Channels are rounded when written: pure green at 25% lightness is 127.5 and becomes 128. As
  // hex, the lab() colour loses its alpha, while the rgb() colour keeps it as 80.
  it.each<[string, Color.ColorFormat, string]>([
    ['red', 'hex', '#ff0000'],
    ['#f00', 'hsl', 'hsl(0deg 100% 50%)'],
    ['hsl(120deg 100% 25%)', 'rgb', 'rgb(0 128 0)'],
    ['white', 'hsl', 'hsl(0deg 0% 100%)'],
    ['lab(100 0 0)', 'hsl', 'hsl(0deg 0% 100%)'],
    ['lab(100 0 0)', 'hwb', 'hwb(0deg 100% 0%)'],
    ['rebeccapurple', 'oklch', 'oklch(0.440272 0.160296 303.373)'],
    ['rebeccapurple', 'lab', 'lab(32.393 38.423 -47.691)'],
    ['lab(50 20 30)', 'lch', 'lch(50 36.056 56.31)'],
    ['lime', 'display-p3', 'color(display-p3 0.458402 0.985265 0.298295)'],
    ['lime', 'xyz', 'color(xyz 0.357584 0.715169 0.119195)'],
    ['lime', 'xyz-d50', 'color(xyz-d50 0.385152 0.716887 0.097081)'],
    ['lab(50 0 0 / 0.5)', 'hex', '#777777'],
    ['rgb(1 2 3 / 0.5)', 'hex', '#01020380'],
  ])('%s as %s', (text, format, expected) => {
    expect(parsed(text).asString(format)).toBe(expected);
  });

  it('keeps the original components of a colour outside the gamut', () => {
    // The visible `p0` is clamped to 1, but the raw string and the conversion work from 1.5, so
    // the xyz value is greater than that of plain red.
    const wide = new Color.ColorFunction('srgb', 1.5, 0, 0);
    expect([wide.p0, wide.isGamutClipped(), wide.getAsRawString()]).toEqual([1, true, 'color(srgb 1.5 0 0)']);
    expect(wide.as('xyz').p0).toBeGreaterThan(new Color.ColorFunction('srgb', 1, 0, 0).as('xyz').p0);
    // Pure P3 red is about 1.093, -0.227, -0.15 in sRGB. Times 255 and rounded, this is 279, -58,
    // -38, which the hex form clips to 255, 0, 0.
    const p3 = parsed('color(display-p3 1 0 0)');
    expect([p3.as('hex').isGamutClipped(), p3.asString('hex')]).toEqual([true, '#ff0000']);
    expect(p3.getAsRawString('hex')).toBe('rgb(279 -58 -38)');
    const green = parsed('color(display-p3 0.2 0.9 0.1)');
    for (const format of ['hsl', 'hwb'] as const) {
      expect([green.as(format).isGamutClipped(), green.as(format).asString('hex')]).toEqual([
        true,
        green.asString('hex'),
      ]);
    }
    // White lies on the edge of the gamut, so a rounding error in the conversion must not count as
    // clipping.
    expect(parsed('white').as('hsl').isGamutClipped()).toBe(false);
    expect(parsed('lab(100 0 0)').as('hsl').isGamutClipped()).toBe(false);
  });
});

it('reads back as the same sRGB colour in every notation, also near black, white and grey', () => {
  const channels = [0, 1, 8, 127, 128, 210, 254, 255];
  // All 512 combinations of the 8 channel values, each with an alpha from 0 to 255 that varies
  // with them: 255, 255, 255 gives 2805 % 256 = 245.
  const colors = channels.flatMap(r => channels.flatMap(g => channels.map(b => [r, g, b, (r + 3 * g + 7 * b) % 256])));
  const formats = ['hsl', 'hwb', 'lab', 'lch', 'oklab', 'oklch', 'rgba', ...COLOR_SPACES] as const;
  for (const [r, g, b, alpha] of colors) {
    // Dividing by 255 gives an alpha that fits two hex digits exactly, so it can be compared after
    // the round trip.
    const original = Color.Legacy.fromRGBA([r, g, b, alpha / 255]).asString('hexa');
    // Each notation is made from the text of the one before.
    let text = original;
    for (const format of formats) {
      text = parsed(text).asString(format);
      expect(parsed(text).asString('hexa'), text).toBe(original);
    }
  }
});

it('a colour without a hue has none in any format', () => {
  const lch = new Color.LCH(50, 0.005, 120);
  expect([lch.h, lch.isHuePowerless(), new Color.Oklch(0.5, 0.00005, 120).h]).toEqual([0, true, 0]);
  // Whiteness and blackness add up to 1.2, so both are divided by it: 0.6 / 1.2 = 0.5. The result
  // is a grey, hence the hue of 0.
  const {h, w, b} = new Color.HWB(0.3, 0.6, 0.6);
  expect([h, w, b]).toEqual([0, 0.5, 0.5]);
});

// The rows show the tolerance: 0.9 in lab() lightness and 2 degrees of hue still count as equal,
// 0.1 in a does not. An alpha of 1 equals a missing one for `red` and `#f00f`, but not for hsl().
it.each([
  ['lab(50 1 1)', 'lab(50.9 1 1)', true],
  ['lab(50 1 1)', 'lab(50 1.1 1)', false],
  ['red', '#f00f', true],
  ['red', 'rgb(255 0 0 / 0.5)', false],
  ['hsl(0 100% 50%)', 'hsl(2 100% 50%)', true],
  ['hsl(0 100% 50%)', 'hsl(0 100% 50% / 1)', false],
])('%s equals %s: %s', (first, second, isEqual) => {
  expect(parsed(first).equal(parsed(second))).toBe(isEqual);
});

describe('a legacy colour', () => {
  const red = Color.Legacy.fromRGBA([255, 0, 0]);

  it('has short forms where they are exact', () => {
    // 254 is fe in hex, which isn't a doubled digit and so has no short form.
    const almost = Color.Legacy.fromRGBA([254, 0, 0]);
    expect([red.shortHex()?.asString(), red.nickname()?.asString()]).toEqual(['#f00', 'red']);
    expect([almost.shortHex(), almost.nickname(), red.setAlpha(0.5).nickname()]).toEqual([null, null, null]);
    // 0.8 * 255 = 204 is cc and shortens to c; 0.5 gives 128, which is 80 and needs the long form.
    expect([0.8, 0.5].map(alpha => parsed('#fff').setAlpha(alpha).asString())).toEqual(['#fffc', '#ffffff80']);
    expect(parsed('#ffaa00').asLegacyColor().shortHex()?.asString()).toBe('#fa0');
  });

  it('changes into new colours', () => {
    expect(red.invert().asString()).toBe('rgb(0 255 255)');
    expect(red.grayscale().asString()).toBe('rgb(76 76 76 / 50%)');
    // Half of blue over red leaves 127.5 in both channels, rounded to 128.
    expect(red.blendWith(Color.Legacy.fromRGBA([0, 0, 255, 0.5])).asString()).toBe('rgb(128 0 128)');
    expect(red.blendWithAlpha(0.5).toProtocolRGBA()).toEqual({r: 255, g: 0, b: 0, a: 0.5});
    expect(red.toProtocolRGBA()).toEqual({r: 255, g: 0, b: 0});
    expect(red.as('hsl').hsva()).toEqual([0, 1, 1, 1]);
  });
});

it('converts hue, saturation and value', () => {
  expect(Color.hsva2rgba([0.3, 0.5, 0, 1])).toEqual([0, 0, 0, 1]);
  expect(Color.hsva2rgba([0.3, 0, 0.4, 1])).toEqual([0.4, 0.4, 0.4, 1]);
  for (const rgb of [
    [0.2, 0.4, 0.9],
    [0.9, 0.1, 0.8],
  ]) {
    const [h, s, v] = Color.rgb2hsv(rgb);
    Color.hsva2rgba([h, s, v, 1]).forEach((value, i) => {
      expect(value).toBeCloseTo([...rgb, 1][i], 12);
    });
  }
});

describe('contrast', () => {
  const white: RGBA = [1, 1, 1, 1];
  const black: RGBA = [0, 0, 0, 1];

  it('follows WCAG 2, with a translucent text drawn over its background', () => {
    expect(contrastRatio(black, white)).toBeCloseTo(21, 10);
    expect(contrastRatio([0, 0, 0, 0], white)).toBe(1);
    expect(blendColors([1, 0, 0, 0.5], [0, 0, 1, 0])).toEqual([1, 0, 0, 0.5]);
  });

  it('has the published lightness contrasts of APCA', () => {
    const grey: RGBA = [0x88 / 255, 0x88 / 255, 0x88 / 255, 1];
    // The sign gives the direction: dark on light is positive, light on dark negative.
    const contrasts = [
      contrastRatioAPCA(black, white),
      contrastRatioAPCA(white, black),
      contrastRatioAPCA(grey, white),
    ];
    expect(contrasts.map(contrast => Number(contrast.toFixed(2)))).toEqual([106.04, -107.88, 63.06]);
  });

  it('finds the luminance for a lightness contrast', () => {
    for (const [background, contrast, isLighter] of [
      [0.9, 60, false],
      [0.05, 60, true],
      [0.01, 45, true],
      [0.9, 90, false],
    ] as const) {
      const text = desiredLuminanceAPCA(background, contrast, isLighter);
      expect(Math.abs(contrastRatioByLuminanceAPCA(text, background))).toBeCloseTo(contrast, 4);
    }
  });

  it('needs to be greater for smaller texts', () => {
    // Large text, from 24px or about 18.7px when bold, needs a ratio of 3 instead of 4.5. For 8px
    // there is no APCA threshold, hence null.
    const sizes: Array<[string, string]> = [
      ['40px', '400'],
      ['24px', '700'],
      ['18.7px', 'bold'],
      ['16px', '400'],
      ['8px', '400'],
    ];
    expect(sizes.map(([size, weight]) => getContrastThreshold(size, weight).aa)).toEqual([3, 3, 3, 4.5, 4.5]);
    expect(sizes.map(([size, weight]) => getAPCAThreshold(size, weight))).toEqual([45, 45, 60, 90, null]);
  });

  it('uses the other side if the wanted one has no suitable luminance', () => {
    // The lighter side would need 0.55 * 21 - 0.05 = 11.5, which is above 1. The value for the
    // darker side is returned without a range check, here about -0.024.
    expect(Color.desiredLuminance(0.5, 21, true)).toBeCloseTo(0.55 / 21 - 0.05, 12);
  });

  it.each([
    ['#888', 'white', 4.5],
    ['#336699', '#223344', 4.5],
    ['#ff00ff80', 'white', 3],
  ])('can be reached from %s on %s', (text, background, ratio) => {
    const below = parsed(background).asLegacyColor();
    const found = Color.findFgColorForContrast(parsed(text), below, ratio)!;
    // The search stops within 0.0002 of the wanted luminance, so the WCAG ratio is met just
    // nearly. The APCA search also tests the contrast itself, which must be reached in full.
    expect(contrastRatio(found.rgba(), below.rgba())).toBeCloseTo(ratio, 1);
    const foundAPCA = Color.findFgColorForContrastAPCA(parsed(text), below, 45)!;
    expect(Math.abs(contrastRatioAPCA(below.rgba(), foundAPCA.rgba()))).toBeGreaterThanOrEqual(45);
  });

  it('gives no colour if none has enough contrast', () => {
    const grey = parsed('#777').asLegacyColor();
    // #777 has a luminance of about 0.18. A ratio of 10 would need about 2.3 on the lighter side
    // or a negative value on the darker one, so neither the value nor the saturation can reach it.
    expect(Color.findFgColorForContrast(parsed('red'), grey, 10)).toBeNull();
    expect(Color.findFgColorForContrastAPCA(parsed('red'), grey, 95)).toBeNull();
  });
});

describe('generated colours', () => {
  it('spread evenly over their range', () => {
    const generator = new Color.Generator();
    const range = {min: 50, max: 80, count: 3};
    // Three values from 50 to 80 lie 15 apart; index 3 starts again at 50.
    expect([0, 1, 2, 3].map(index => generator.indexToValueInSpace(index, range))).toEqual([50, 65, 80, 50]);
  });

  it('stay inside it for every id, and stay the same', () => {
    const generator = new Color.Generator({min: 30, max: 330}, {min: 50, max: 80, count: 3}, 85, 0.7);
    for (let i = 0; i < 200; ++i) {
      const color = generator.colorForID(`id ${i}`);
      // Captures hue and saturation; lightness 85 and alpha 0.7 come from the constructor and are
      // matched literally.
      const [, hue, saturation] = /^hsl\((\d+)deg (\d+)% 85% \/ 70%\)$/.exec(color)!.map(Number);
      expect(hue >= 30 && hue <= 330 && [50, 65, 80].includes(saturation), color).toBe(true);
      expect(generator.colorForID(`id ${i}`)).toBe(color);
    }
    generator.setColorForID('a', '#f2ecdc');
    expect(generator.colorForID('a')).toBe('#f2ecdc');
  });
});

it('finds colours in a text', () => {
  const text = '1px solid rgb(1 2 3) #abc red-ish';
  // The pattern finds candidates, not proven colours: 'solid' and 'ish' match as mere words, so a
  // match still has to be parsed.
  expect(text.match(Color.Regex)).toEqual(['solid', 'rgb(1 2 3)', '#abc', 'ish']);
  const [mix] = 'color-mix(in srgb, red, blue)'.matchAll(Color.ColorMixRegex);
  expect({...mix.groups}).toEqual({firstColor: 'red', secondColor: 'blue'});
});
