/** Red, green, blue and alpha as fractions. */
export type RGBA = readonly [number, number, number, number];

/** The upper colour composited over the lower one. */
export function blendColors(upper: RGBA, lower: RGBA): [number, number, number, number] {
  const below = lower[3] * (1 - upper[3]);
  const alpha = upper[3] + below;
  const channel = (i: number): number => (alpha === 0 ? 0 : (upper[i] * upper[3] + lower[i] * below) / alpha);
  return [channel(0), channel(1), channel(2), alpha];
}

/** The relative luminance of WCAG 2, from 0 to 1; the alpha does not count. */
export function luminance([r, g, b]: RGBA): number {
  const linear = (c: number): number => (c <= 0.04045 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4);
  return 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b);
}

/** The WCAG 2 contrast of a text with its background, from 1 to 21. */
export function contrastRatio(text: RGBA, background: RGBA): number {
  const first = luminance(blendColors(text, background)) + 0.05;
  const second = luminance(background) + 0.05;
  return Math.max(first, second) / Math.min(first, second);
}

/** The constants that the Accessible Perceptual Contrast Algorithm publishes. */
const APCA = {
  exponent: 2.4,
  blackThreshold: 0.022,
  // biome-ignore lint/suspicious/noApproximativeNumericConstant: published with these digits
  blackExponent: 1.414,
  /** Dark text on a light background. */
  normal: {background: 0.56, text: 0.57},
  /** Light text on a dark background. */
  reverse: {background: 0.65, text: 0.62},
  scale: 1.14,
  offset: 0.027,
  leastDifference: 0.0005,
  leastContrast: 0.1,
};

/** The luminance of a screen, as APCA estimates it. */
export function luminanceAPCA([r, g, b]: RGBA): number {
  return 0.2126729 * r ** APCA.exponent + 0.7151522 * g ** APCA.exponent + 0.072175 * b ** APCA.exponent;
}

/** The lightness contrast Lc, from about -108 to 106: positive for dark text on light. */
export function contrastRatioAPCA(text: RGBA, background: RGBA): number {
  return contrastRatioByLuminanceAPCA(luminanceAPCA(text), luminanceAPCA(background));
}

export function contrastRatioByLuminanceAPCA(text: number, background: number): number {
  const [dark, light] = [liftBlack(text), liftBlack(background)];
  if (Math.abs(dark - light) < APCA.leastDifference) {
    return 0;
  }
  const {background: backgroundExponent, text: textExponent} = light > dark ? APCA.normal : APCA.reverse;
  const contrast = (light ** backgroundExponent - dark ** textExponent) * APCA.scale;
  return Math.abs(contrast) < APCA.leastContrast ? 0 : (contrast - Math.sign(contrast) * APCA.offset) * 100;
}

/**
 * The luminance that gives a text this contrast. If there is none on the wanted side, the other side is taken; if
 * neither side has one, the nearest possible luminance.
 */
export function desiredLuminanceAPCA(background: number, contrast: number, lighter: boolean): number {
  const compute = (isLighter: boolean): number => {
    const exponents = isLighter ? APCA.reverse : APCA.normal;
    const distance = (Math.abs(contrast) / 100 + APCA.offset) / APCA.scale;
    const base = liftBlack(background) ** exponents.background + (isLighter ? distance : -distance);
    return base < 0 ? base : lowerBlack(base ** (1 / exponents.text));
  };
  const wanted = compute(lighter);
  return Math.min(Math.max(wanted < 0 || wanted > 1 ? compute(!lighter) : wanted, 0), 1);
}

/** Screens reflect light, so nearly black counts as a little lighter. */
function liftBlack(y: number): number {
  return y >= APCA.blackThreshold ? y : y + (APCA.blackThreshold - y) ** APCA.blackExponent;
}

function lowerBlack(lifted: number): number {
  let y = lifted;
  for (let i = 0; i < 20 && y < APCA.blackThreshold; ++i) {
    y = lifted - (APCA.blackThreshold - y) ** APCA.blackExponent;
  }
  return y;
}

/** The WCAG 2 contrasts that a text of this computed size and weight needs at least. */
export function getContrastThreshold(fontSize: string, fontWeight: string): {aa: number; aaa: number} {
  const points = Number.parseFloat(fontSize) * 0.75;
  const isLarge = points >= 18 || (points >= 14 && weightOf(fontWeight) >= 700);
  return isLarge ? {aa: 3, aaa: 4.5} : {aa: 4.5, aaa: 7};
}

/** For each lightness contrast, the smallest font sizes that are still readable, as weight and pixels. */
const APCA_LEVELS: ReadonlyArray<[contrast: number, smallest: ReadonlyArray<[weight: number, size: number]>]> = [
  [
    45,
    [
      [400, 36],
      [700, 24],
    ],
  ],
  [
    60,
    [
      [200, 48],
      [300, 36],
      [400, 24],
      [500, 21],
      [600, 18],
      [700, 16],
    ],
  ],
  [
    75,
    [
      [300, 24],
      [400, 18],
      [500, 16],
      [700, 14],
    ],
  ],
  [
    90,
    [
      [300, 18],
      [400, 12],
    ],
  ],
];

/**
 * The lightness contrast that a text of this computed size and weight needs at least; null when no contrast makes it
 * readable.
 */
export function getAPCAThreshold(fontSize: string, fontWeight: string): number | null {
  const [size, weight] = [Number.parseFloat(fontSize), weightOf(fontWeight)];
  const level = APCA_LEVELS.find(([, smallest]) =>
    smallest.some(([leastWeight, leastSize]) => weight >= leastWeight && size >= leastSize),
  );
  return level ? level[0] : null;
}

function weightOf(fontWeight: string): number {
  return fontWeight === 'bold' ? 700 : Number.parseFloat(fontWeight) || 400;
}
