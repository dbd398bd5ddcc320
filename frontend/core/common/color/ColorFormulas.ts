import type {Triple} from './ColorConverter.ts';

export type Quadruple = [number, number, number, number];

/** Brings an angle in degrees into [0, 360). */
export function normalizeHue(degrees: number): number {
  return ((degrees % 360) + 360) % 360;
}

/** All components are fractions, hues included. The alpha is passed through. */
export function hsl2rgb([h, s, l, alpha]: Quadruple): Quadruple {
  const span = s * Math.min(l, 1 - l);
  const channel = (offset: number): number => {
    const k = normalizeHue(h * 360 + offset * 30) / 30;
    return l - span * Math.max(-1, Math.min(k - 3, 9 - k, 1));
  };
  return [channel(0), channel(8), channel(4), alpha];
}

export function hsva2rgba([h, s, v, alpha]: Quadruple): Quadruple {
  const doubleLightness = (2 - s) * v;
  const saturation = v && s ? (s * v) / (doubleLightness < 1 ? doubleLightness : 2 - doubleLightness) : 0;
  return hsl2rgb([h, saturation, doubleLightness / 2, alpha]);
}

export function rgb2hsv(rgb: readonly number[]): Triple {
  const [h, s, l] = rgbToHsl(rgb);
  return [h, ...hslToSaturationAndValue(s, l)];
}

export function hslToSaturationAndValue(s: number, l: number): [saturation: number, value: number] {
  const span = s * (l < 0.5 ? l : 1 - l);
  return [span === 0 ? 0 : (2 * span) / (l + span), l + span];
}

export function rgbToHsl(rgb: readonly number[]): Triple {
  const [r, g, b] = rgb;
  const [min, max] = [Math.min(r, g, b), Math.max(r, g, b)];
  const span = max - min;
  const l = (min + max) / 2;
  // Conversions leave tiny differences between the channels of a grey. They must not count as saturation.
  if (span < 1e-9) {
    return [0, 0, l];
  }
  const s = l === 0 || l === 1 ? 0 : (max - l) / Math.min(l, 1 - l);
  const sixths = max === r ? (g - b) / span : max === g ? (b - r) / span + 2 : (r - g) / span + 4;
  // Far outside the gamut the saturation becomes negative, which means the opposite hue.
  return [normalizeHue(sixths * 60 + (s < 0 ? 180 : 0)) / 360, Math.abs(s), l];
}

export function rgbToHwb(rgb: readonly number[]): Triple {
  const [r, g, b] = rgb;
  return [rgbToHsl(rgb)[0], Math.min(r, g, b), 1 - Math.max(r, g, b)];
}

export function hwbToRgb(h: number, w: number, b: number): Triple {
  if (w + b >= 1) {
    const grey = w / (w + b);
    return [grey, grey, grey];
  }
  return hsl2rgb([h, 1, 0.5, 1])
    .slice(0, 3)
    .map(channel => channel * (1 - w - b) + w) as Triple;
}
