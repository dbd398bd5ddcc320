/**
 * Converts colours between RGB spaces, Lab, OKLab, LCH forms and XYZ, with XYZ under the D50 white
 * as the meeting point: going from one space to another takes one call to XYZ and one from it.
 * Encoded RGB passes its curve before the matrix on the way in and after it on the way out. The
 * RGB matrices are derived from primaries and white points while the module loads, so the order of
 * the constants matters: white points and adaptation come first, then the RGB spaces, then the
 * class that hands out their functions.
 */
export type Triple = [number, number, number];
export type Conversion = (a: number, b: number, c: number) => Triple;
type Matrix = [Triple, Triple, Triple];
type Curve = (channel: number) => number;
type Chromaticity = [x: number, y: number];

const apply = (matrix: Matrix, [x, y, z]: Triple): Triple =>
  matrix.map(row => row[0] * x + row[1] * y + row[2] * z) as Triple;
const transpose = (m: Matrix): Matrix => [0, 1, 2].map(i => m.map(row => row[i])) as Matrix;
/**
 * Applies `a` to each column of `b`, so the product does `b` first and then `a`.
 */
const multiply = (a: Matrix, b: Matrix): Matrix => transpose(transpose(b).map(column => apply(a, column)) as Matrix);
const cross = (a: Triple, b: Triple): Triple => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];

/**
 * The cross products of the rows, divided by the determinant, are the columns of the inverse. The
 * rows must be independent: with a determinant of 0 the result isn't finite.
 */
function invert([a, b, c]: Matrix): Matrix {
  const columns: Matrix = [cross(b, c), cross(c, a), cross(a, b)];
  const determinant = a[0] * columns[0][0] + a[1] * columns[0][1] + a[2] * columns[0][2];
  return transpose(columns.map(column => column.map(value => value / determinant)) as Matrix);
}

/** The XYZ of a chromaticity at luminance 1. */
const xyzOf = ([x, y]: Chromaticity): Triple => [x / y, 1, (1 - x - y) / y];

const D50 = xyzOf([0.3457, 0.3585]);
const D65 = xyzOf([0.3127, 0.329]);

/** The Bradford matrix, which adapts XYZ values from one white point to another. */
function adaptation(from: Triple, to: Triple): Matrix {
  const cones: Matrix = [
    [0.8951, 0.2664, -0.1614],
    [-0.7502, 1.7135, 0.0367],
    [0.0389, -0.0685, 1.0296],
  ];
  const [source, target] = [apply(cones, from), apply(cones, to)];
  // Scaling each cone response by target / source turns the old white into the new one; the
  // inverse below then leads back to XYZ.
  const scaled = cones.map((row, i) => row.map(value => (value * target[i]) / source[i])) as Matrix;
  return multiply(invert(cones), scaled);
}

const D65_TO_D50 = adaptation(D65, D50);
const D50_TO_D65 = invert(D65_TO_D50);

/** Extends a transfer curve below 0 as its mirror image, so that colours outside the gamut can be converted. */
const mirrored =
  (curve: Curve): Curve =>
  channel =>
    channel < 0 ? -curve(-channel) : curve(channel);

/**
 * The two pieces meet at 0.04045 / 12.92 = 0.0031308, so both limits have to change together.
 */
const SRGB_CURVE = {
  decode: mirrored(c => (c <= 0.04045 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4)),
  encode: mirrored(c => (c <= 0.0031308 ? c * 12.92 : 1.055 * c ** (1 / 2.4) - 0.055)),
};
/**
 * 16 / 512 is 1 / 32, and (1 / 32) ** 1.8 = 1 / 512, so the line and the power curve join without
 * a step.
 */
const PRO_PHOTO_CURVE = {
  decode: mirrored(c => (c <= 16 / 512 ? c / 16 : c ** 1.8)),
  encode: mirrored(c => (c <= 1 / 512 ? c * 16 : c ** (1 / 1.8))),
};
const GAMMA_2_2 = {decode: mirrored(c => c ** 2.2), encode: mirrored(c => c ** (1 / 2.2))};
const REC_2020_FACTOR = 1.09929682680944;
const REC_2020_FOOT = 0.018053968510807;
/**
 * The foot is a linear value; times 4.5 it becomes the limit for encoded values, about 0.0812.
 */
const REC_2020_CURVE = {
  decode: mirrored(c =>
    c < REC_2020_FOOT * 4.5 ? c / 4.5 : ((c + REC_2020_FACTOR - 1) / REC_2020_FACTOR) ** (1 / 0.45),
  ),
  encode: mirrored(c => (c < REC_2020_FOOT ? c * 4.5 : REC_2020_FACTOR * c ** 0.45 - (REC_2020_FACTOR - 1))),
};

/** An RGB space, given by its curve, the chromaticities of its primaries and its white. */
class RGBSpace {
  readonly #curve: {decode: Curve; encode: Curve};
  readonly #matrix: Matrix;
  readonly #inverse: Matrix;

  /**
   * These are arrow functions in fields, not methods, so that `ColorConverter` can hand them out
   * without losing `this`. They read the private fields when called, after the constructor has set
   * them.
   */
  readonly linearToXyzd50: Conversion = (...linear) => apply(this.#matrix, linear);
  readonly xyzd50ToLinear: Conversion = (...xyz) => apply(this.#inverse, xyz);
  readonly toXyzd50: Conversion = (...encoded) => apply(this.#matrix, encoded.map(this.#curve.decode) as Triple);
  readonly fromXyzd50: Conversion = (...xyz) => apply(this.#inverse, xyz).map(this.#curve.encode) as Triple;

  constructor(
    curve: {decode: Curve; encode: Curve},
    primaries: [Chromaticity, Chromaticity, Chromaticity],
    white = D65,
  ) {
    this.#curve = curve;
    const columns = transpose(primaries.map(xyzOf) as Matrix);
    // The columns hold the primaries at luminance 1. Their strengths are solved so that red, green
    // and blue of 1 add up to the white.
    const strengths = apply(invert(columns), white);
    const matrix = columns.map(row => row.map((value, i) => value * strengths[i])) as Matrix;
    // Compares by identity, so a space under D50 must pass the constant `D50` itself; an equal
    // array would be adapted as if it were D65.
    this.#matrix = white === D50 ? matrix : multiply(D65_TO_D50, matrix);
    this.#inverse = invert(this.#matrix);
  }
}

const BLUE: Chromaticity = [0.15, 0.06];
const SRGB = new RGBSpace(SRGB_CURVE, [[0.64, 0.33], [0.3, 0.6], BLUE]);
const DISPLAY_P3 = new RGBSpace(SRGB_CURVE, [[0.68, 0.32], [0.265, 0.69], BLUE]);
const ADOBE_RGB = new RGBSpace(GAMMA_2_2, [[0.64, 0.33], [0.21, 0.71], BLUE]);
const REC_2020 = new RGBSpace(REC_2020_CURVE, [
  [0.708, 0.292],
  [0.17, 0.797],
  [0.131, 0.046],
]);
const PRO_PHOTO = new RGBSpace(
  PRO_PHOTO_CURVE,
  [
    [0.734699, 0.265301],
    [0.159597, 0.840403],
    [0.036598, 0.000105],
  ],
  D50,
);

/**
 * Expects XYZ under D65, which is why OKLab values need an adaptation on their way from and to
 * D50.
 */
const XYZD65_TO_LMS: Matrix = [
  [0.819022437996703, 0.3619062600528904, -0.1288737815209879],
  [0.0329836539323885, 0.9292868615863434, 0.0361446663506424],
  [0.0481771893596242, 0.2642395317527308, 0.6335478284694309],
];
const LMS_TO_OKLAB: Matrix = [
  [0.210454268309314, 0.7936177747023054, -0.0040720430116193],
  [1.9779985324311684, -2.4285922420485799, 0.450593709617411],
  [0.0259040424655478, 0.7827717124575296, -0.8086757549230774],
];
const LMS_TO_XYZD65 = invert(XYZD65_TO_LMS);
const OKLAB_TO_LMS = invert(LMS_TO_OKLAB);

/**
 * Converts between colour spaces by way of XYZ under the D50 white. Nothing is clamped: colours outside a gamut have
 * components below 0 or above 1.
 */
export class ColorConverter {
  static labToXyzd50(l: number, a: number, b: number): Triple {
    // l = 50 gives y = 66 / 116 = 0.569 and a luminance of 0.184. At or below 24 / 116 the curve
    // is a straight line, which brings l = 0 to exactly the luminance 0.
    const y = (l + 16) / 116;
    const curve = (t: number): number => (t > 24 / 116 ? t ** 3 : (108 / 841) * (t - 16 / 116));
    return [curve(y + a / 500) * D50[0], curve(y), curve(y - b / 200) * D50[2]];
  }

  static xyzd50ToLab(x: number, y: number, z: number): Triple {
    // The limit is the cube of the one in `labToXyzd50`, since 24 / 116 = 6 / 29. The D50 white
    // itself gives 100, 0, 0.
    const curve = (t: number): number => (t > (6 / 29) ** 3 ? Math.cbrt(t) : (841 / 108) * t + 16 / 116);
    const [fx, fy, fz] = [curve(x / D50[0]), curve(y), curve(z / D50[2])];
    return [116 * fy - 16, 500 * (fx - fy), 200 * (fy - fz)];
  }

  static oklabToXyzd65(l: number, a: number, b: number): Triple {
    return apply(LMS_TO_XYZD65, apply(OKLAB_TO_LMS, [l, a, b]).map(value => value ** 3) as Triple);
  }

  static xyzd65ToOklab(x: number, y: number, z: number): Triple {
    // `Math.cbrt` also takes negative values, which can occur outside the gamut; a power of 1 / 3
    // would give NaN.
    return apply(LMS_TO_OKLAB, apply(XYZD65_TO_LMS, [x, y, z]).map(Math.cbrt) as Triple);
  }

  /** For Lab and OKLab alike. The hue is in degrees. */
  static lchToLab(l: number, c: number, h?: number): Triple {
    const angle = ((h ?? 0) * Math.PI) / 180;
    // No hue means no colour, so the chroma is ignored; a hue of 0 keeps it.
    return h === undefined ? [l, 0, 0] : [l, c * Math.cos(angle), c * Math.sin(angle)];
  }

  /** For Lab and OKLab alike. The hue lies between -180 and 180. */
  static labToLch(l: number, a: number, b: number): Triple {
    return [l, Math.hypot(a, b), (Math.atan2(b, a) * 180) / Math.PI];
  }

  static readonly displayP3ToXyzd50 = DISPLAY_P3.toXyzd50;
  static readonly xyzd50ToDisplayP3 = DISPLAY_P3.fromXyzd50;
  static readonly proPhotoToXyzd50 = PRO_PHOTO.toXyzd50;
  static readonly xyzd50ToProPhoto = PRO_PHOTO.fromXyzd50;
  static readonly adobeRGBToXyzd50 = ADOBE_RGB.toXyzd50;
  static readonly xyzd50ToAdobeRGB = ADOBE_RGB.fromXyzd50;
  static readonly rec2020ToXyzd50 = REC_2020.toXyzd50;
  static readonly xyzd50ToRec2020 = REC_2020.fromXyzd50;
  /**
   * This pair skips the curve, because its channels are linear.
   */
  static readonly xyzd50TosRGBLinear = SRGB.xyzd50ToLinear;
  static readonly srgbLinearToXyzd50 = SRGB.linearToXyzd50;
  static readonly srgbToXyzd50 = SRGB.toXyzd50;
  static readonly xyzd50ToSrgb = SRGB.fromXyzd50;

  static xyzd50ToD65(x: number, y: number, z: number): Triple {
    return apply(D50_TO_D65, [x, y, z]);
  }

  static xyzd65ToD50(x: number, y: number, z: number): Triple {
    return apply(D65_TO_D50, [x, y, z]);
  }

  static oklchToXyzd50(l: number, c: number, h: number): Triple {
    // Goes to the Lab form first, then to XYZ under D65, and changes the white last;
    // `xyzd50ToOklch` takes the same steps backwards.
    const xyz = ColorConverter.oklabToXyzd65(...ColorConverter.lchToLab(l, c, h));
    return ColorConverter.xyzd65ToD50(...xyz);
  }

  static xyzd50ToOklch(x: number, y: number, z: number): Triple {
    const lab = ColorConverter.xyzd65ToOklab(...ColorConverter.xyzd50ToD65(x, y, z));
    return ColorConverter.labToLch(...lab);
  }
}
