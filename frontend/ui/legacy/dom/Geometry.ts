/*
 * Holds the geometry that layout, easing curves and 3D views need. Sizes, constraints and points
 * are immutable, so their operations hand back objects instead of changing the receiver, while
 * vectors can be normalized in place. Constraints pass their arithmetic on to their two sizes, and
 * curves are written through the text form of their points. Matrices follow the row vector
 * convention: a point is multiplied from the left, then divided by its fourth coordinate. Angles
 * are calculated in radians and converted to degrees at the end.
 */
import {CubicBezierKeywordValues} from '#core/sdk/css/CubicBezierKeywordValues.ts';

/**
 * One tolerance serves matrix entries, angles in radians and vector lengths, so a change to it
 * shifts all three.
 */
const EPSILON = 1e-5;

export class Size {
  readonly width: number;
  readonly height: number;

  constructor(width: number, height: number) {
    this.width = width;
    this.height = height;
  }

  /**
   * Without a size there is no limit and the same object comes back, which is fine to share
   * because sizes never change.
   */
  clipTo(size?: Size | null): Size {
    return size ? new Size(Math.min(this.width, size.width), Math.min(this.height, size.height)) : this;
  }

  scale(factor: number): Size {
    return new Size(this.width * factor, this.height * factor);
  }

  isEqual(size?: Size | null): boolean {
    return Boolean(size) && this.width === size!.width && this.height === size!.height;
  }

  widthToMax(size: Size | number): Size {
    return new Size(Math.max(this.width, typeof size === 'number' ? size : size.width), this.height);
  }

  addWidth(size: Size | number): Size {
    return new Size(this.width + (typeof size === 'number' ? size : size.width), this.height);
  }

  heightToMax(size: Size | number): Size {
    return new Size(this.width, Math.max(this.height, typeof size === 'number' ? size : size.height));
  }

  addHeight(size: Size | number): Size {
    return new Size(this.width, this.height + (typeof size === 'number' ? size : size.height));
  }
}

/**
 * These names must exist as methods on Size with the same signature, because Constraints looks
 * them up by name.
 */
type SizeOperation = 'widthToMax' | 'addWidth' | 'heightToMax' | 'addHeight';

/** The smallest size at which a widget works and the one that it would like. */
export class Constraints {
  readonly minimum: Size;
  readonly preferred: Size;

  /**
   * A missing preferred size falls back to the minimum, and a missing minimum to 0 × 0. The check
   * compares width and height separately, so 10 × 10 against 5 × 20 throws although the second is
   * taller.
   */
  constructor(minimum?: Size | null, preferred?: Size | null) {
    this.minimum = minimum ?? new Size(0, 0);
    this.preferred = preferred ?? this.minimum;
    if (this.minimum.width > this.preferred.width || this.minimum.height > this.preferred.height) {
      throw new Error('Minimum size is greater than preferred.');
    }
  }

  isEqual(constraints?: Constraints | null): boolean {
    return (
      Boolean(constraints) &&
      this.minimum.isEqual(constraints!.minimum) &&
      this.preferred.isEqual(constraints!.preferred)
    );
  }

  widthToMax(value: Constraints | number): Constraints {
    return this.#apply('widthToMax', value);
  }

  addWidth(value: Constraints | number): Constraints {
    return this.#apply('addWidth', value);
  }

  heightToMax(value: Constraints | number): Constraints {
    return this.#apply('heightToMax', value);
  }

  addHeight(value: Constraints | number): Constraints {
    return this.#apply('addHeight', value);
  }

  /**
   * A number counts for both sizes, while other constraints pair minimum with minimum and
   * preferred with preferred. Going through the constructor checks the order of the two again.
   * With widthToMax and 20, widths 10 and 30 become 20 and 30.
   */
  #apply(operation: SizeOperation, value: Constraints | number): Constraints {
    const {minimum, preferred} = typeof value === 'number' ? {minimum: value, preferred: value} : value;
    return new Constraints(this.minimum[operation](minimum), this.preferred[operation](preferred));
  }
}

export class Point {
  readonly x: number;
  readonly y: number;

  constructor(x: number, y: number) {
    this.x = x;
    this.y = y;
  }

  distanceTo(point: Point): number {
    return Math.hypot(point.x - this.x, point.y - this.y);
  }

  /** Projects this point onto the line from the origin through `line`. */
  projectOn(line: Point): Point {
    // The factor is the dot product over the squared length of `line`: (3, 4) on (2, 0) gives 6 /
    // 4 = 1.5 and so (3, 0). `line` must not be the origin, where this is 0 / 0.
    return line.scale((this.x * line.x + this.y * line.y) / (line.x ** 2 + line.y ** 2));
  }

  scale(factor: number): Point {
    return new Point(this.x * factor, this.y * factor);
  }

  /**
   * CubicBezier.asCSSText joins points through this method and compares the result with the
   * keyword table, so the separator and the rounding are part of that match.
   */
  toString(): string {
    return `${round(this.x, 2)}, ${round(this.y, 2)}`;
  }
}

/**
 * Number drops the trailing zeros that toFixed leaves, so 0.5 prints as 0.5 and not as 0.50.
 */
function round(value: number, decimals: number): number {
  return Number(value.toFixed(decimals));
}

/** An easing curve from (0, 0) to (1, 1). */
export class CubicBezier {
  /**
   * Longer keywords come before their prefixes, or "ease-in-out" would match as "ease-in". Plain
   * "linear" is refused before "-" or "(", which keeps out names such as linear-gradient and
   * leaves linear(...) to the last alternative. The g flag suits match; test and exec would carry
   * lastIndex over between calls on this shared object.
   */
  static readonly Regex =
    /(cubic-bezier\([^)]+\)|\blinear\b(?![-(])|\bease-in-out\b|\bease-in\b|\bease-out\b|\bease\b|\blinear\([^)]+\))/g;

  readonly controlPoints: [Point, Point];

  constructor(point1: Point, point2: Point) {
    this.controlPoints = [point1, point2];
  }

  static parse(text: string): CubicBezier | null {
    const compact = text.toLowerCase().replace(/\s+/g, '');
    // Keywords are swapped for their cubic-bezier text, without its spaces, so that one pattern
    // reads both forms.
    const value = CubicBezierKeywordValues.get(compact)?.replace(/\s+/g, '') ?? compact;
    // Each of the four coordinates needs at least one character, because Number would read an
    // empty one as 0.
    const match = /^cubic-bezier\(([^,]+),([^,]+),([^,]+),([^,]+)\)$/.exec(value);
    // A coordinate may be a calculation or a variable, which can't be drawn.
    const [x1, y1, x2, y2] = match?.slice(1).map(Number) ?? [];
    // The sum is NaN if any coordinate is, and also if nothing matched and all four are undefined,
    // so one test covers both.
    return Number.isNaN(x1 + y1 + x2 + y2) ? null : new CubicBezier(new Point(x1, y1), new Point(x2, y2));
  }

  evaluateAt(t: number): Point {
    const [point1, point2] = this.controlPoints;
    // The Bernstein form of a cubic curve: the term of the start point drops out at 0, and the end
    // point at 1 leaves t ** 3. `t` is the curve's parameter, not its x. For c1 = 0, c2 = 1 and t
    // = 0.5 this is 0 + 0.375 + 0.125 = 0.5.
    const evaluate = (c1: number, c2: number) => 3 * (1 - t) ** 2 * t * c1 + 3 * (1 - t) * t ** 2 * c2 + t ** 3;
    return new Point(evaluate(point1.x, point2.x), evaluate(point1.y, point2.y));
  }

  asCSSText(): string {
    const text = `cubic-bezier(${this.controlPoints.join(', ')})`;
    for (const [keyword, value] of CubicBezierKeywordValues) {
      // The straight curve is written out as cubic-bezier(0, 0, 1, 1) instead of by its keyword.
      if (value === text && keyword !== 'linear') {
        return keyword;
      }
    }
    return text;
  }
}

export const LINEAR_BEZIER = new CubicBezier(new Point(0, 0), new Point(1, 1));

export class Vector {
  x: number;
  y: number;
  z: number;

  constructor(x: number, y: number, z: number) {
    this.x = x;
    this.y = y;
    this.z = z;
  }

  length(): number {
    return Math.sqrt(this.x ** 2 + this.y ** 2 + this.z ** 2);
  }

  /** Works in place. */
  normalize(): void {
    const length = this.length();
    // A vector of nearly no length has no usable direction and stays unchanged, which also avoids
    // dividing by zero.
    if (length > EPSILON) {
      this.x /= length;
      this.y /= length;
      this.z /= length;
    }
  }
}

/** A 4 × 4 matrix, the translation in `m41`, `m42`, `m43`. */
export type Matrix = Readonly<Record<`m${1 | 2 | 3 | 4}${1 | 2 | 3 | 4}`, number>>;

/** The orientation of a device, in degrees. */
export class EulerAngles {
  readonly alpha: number;
  readonly beta: number;
  readonly gamma: number;

  constructor(alpha: number, beta: number, gamma: number) {
    this.alpha = alpha;
    this.beta = beta;
    this.gamma = gamma;
  }

  static fromDeviceOrientationRotationMatrix({m11, m12, m13, m21, m22, m23, m33}: Matrix): EulerAngles {
    // For a screen that faces down. Math.asin only reaches from -90 to 90 degrees, so the tilt is
    // mirrored into the outer half: m23 = 0.5 gives -30 + 180 = 150, and -0.5 gives 30 - 180 =
    // -150. A tilt near zero takes the negative way whatever its sign, so rounding noise can't
    // flip the result between -180 and 180.
    const turnedOver = () => {
      const beta = -Math.asin(m23);
      return beta + (beta > 0 || Math.abs(beta) < EPSILON ? -Math.PI : Math.PI);
    };
    let alpha: number;
    let beta: number;
    let gamma: number;
    if (Math.abs(m33) < EPSILON) {
      // With m13 and m33 both near zero the device stands upright, and alpha and gamma turn about
      // the same axis. Gamma is set to 0 and alpha takes the whole turn.
      if (Math.abs(m13) < EPSILON) {
        alpha = Math.atan2(m12, m11);
        beta = m23 > 0 ? Math.PI / 2 : -Math.PI / 2;
        gamma = 0;
      } else if (m13 > 0) {
        alpha = Math.atan2(-m21, m22);
        beta = Math.asin(m23);
        gamma = -Math.PI / 2;
      } else {
        alpha = Math.atan2(m21, -m22);
        beta = turnedOver();
        gamma = -Math.PI / 2;
      }
    } else if (m33 > 0) {
      alpha = Math.atan2(-m21, m22);
      beta = Math.asin(m23);
      // The second argument is positive here and in the branch below, which keeps gamma between
      // -90 and 90; the facing of the screen goes into beta.
      gamma = Math.atan2(-m13, m33);
    } else {
      alpha = Math.atan2(m21, -m22);
      beta = turnedOver();
      gamma = Math.atan2(m13, -m33);
    }
    // Math.atan2 gives -180 to 180 degrees, and alpha is wanted from 0 upwards, so -90 becomes
    // 270. Tiny negative values are left alone, or noise around 0 would jump to 360.
    if (alpha < -EPSILON) {
      alpha += 2 * Math.PI;
    }
    const [a, b, c] = [alpha, beta, gamma].map(angle => round(radiansToDegrees(angle), 6));
    return new EulerAngles(a, b, c);
  }
}

export function scalarProduct(u: Vector, v: Vector): number {
  return u.x * v.x + u.y * v.y + u.z * v.z;
}

/**
 * The order of the operands matters, as swapping them flips the sign: (1, 0, 0) and (0, 1, 0) give
 * (0, 0, 1).
 */
export function crossProduct(u: Vector, v: Vector): Vector {
  return new Vector(u.y * v.z - u.z * v.y, u.z * v.x - u.x * v.z, u.x * v.y - u.y * v.x);
}

export function subtract(u: Vector, v: Vector): Vector {
  return new Vector(u.x - v.x, u.y - v.y, u.z - v.z);
}

export function multiplyVectorByMatrixAndNormalize({x, y, z}: Vector, m: Matrix): Vector {
  // Normalizing means this division by w, the perspective part, not a length of 1. Without
  // perspective w is just m44; a w of 0 leaves no finite point.
  const w = x * m.m14 + y * m.m24 + z * m.m34 + m.m44;
  return new Vector(
    (x * m.m11 + y * m.m21 + z * m.m31 + m.m41) / w,
    (x * m.m12 + y * m.m22 + z * m.m32 + m.m42) / w,
    (x * m.m13 + y * m.m23 + z * m.m33 + m.m43) / w,
  );
}

/** In degrees. */
export function calculateAngle(u: Vector, v: Vector): number {
  const [uLength, vLength] = [u.length(), v.length()];
  // A vector without a direction gives 0, so that result alone doesn't prove that two vectors are
  // parallel.
  if (uLength <= EPSILON || vLength <= EPSILON) {
    return 0;
  }
  const cosine = scalarProduct(u, v) / uLength / vLength;
  return Math.abs(cosine) > 1 ? 0 : radiansToDegrees(Math.acos(cosine));
}

export interface Bounds {
  minX: number;
  maxX: number;
  minY: number;
  maxY: number;
}

/** Widens the bounds to hold the transformed points, given as a flat list of x, y and z. */
export function boundsForTransformedPoints(
  matrix: Matrix,
  points: readonly number[],
  bounds: Bounds = {
    minX: Number.POSITIVE_INFINITY,
    maxX: Number.NEGATIVE_INFINITY,
    minY: Number.POSITIVE_INFINITY,
    maxY: Number.NEGATIVE_INFINITY,
  },
): Bounds {
  if (points.length % 3) {
    console.warn('Invalid size of points array');
  }
  // Numbers left over after the last whole point are ignored. Without any point the bounds return
  // as they came, which for the default means infinite and inside out.
  for (let i = 0; i + 2 < points.length; i += 3) {
    const {x, y} = multiplyVectorByMatrixAndNormalize(new Vector(points[i], points[i + 1], points[i + 2]), matrix);
    // The caller's own object is changed and returned, so one object can gather several point
    // lists over several calls.
    bounds.minX = Math.min(bounds.minX, x);
    bounds.maxX = Math.max(bounds.maxX, x);
    bounds.minY = Math.min(bounds.minY, y);
    bounds.maxY = Math.max(bounds.maxY, y);
  }
  return bounds;
}

/**
 * Half a turn is π radians, 180 degrees or 200 gradians, so 90 degrees make 100 gradians in the
 * conversions here.
 */
export const radiansToDegrees = (radians: number): number => (radians * 180) / Math.PI;
/** @public */
export const radiansToGradians = (radians: number): number => (radians * 200) / Math.PI;
/** @public */
export const radiansToTurns = (radians: number): number => radians / (2 * Math.PI);
/** @public */
export const degreesToRadians = (degrees: number): number => (degrees * Math.PI) / 180;
/** @public */
export const degreesToGradians = (degrees: number): number => (degrees / 9) * 10;
/** @public */
export const degreesToTurns = (degrees: number): number => degrees / 360;
/** @public */
export const gradiansToRadians = (gradians: number): number => (gradians * Math.PI) / 200;
/** @public */
export const turnsToRadians = (turns: number): number => turns * 2 * Math.PI;
