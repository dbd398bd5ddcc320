/*
 * Checks the sizes, easing curves, rotations and bounds of the geometry module with small worked
 * values. Two helpers build the input: one makes square sizes unless a height is given, the other
 * turns rows of numbers into a matrix object. The rotation cases are picked so that each enters a
 * different branch of the angle calculation.
 */
import {describe, expect, it, vi} from 'vitest';
import {
  boundsForTransformedPoints,
  Constraints,
  CubicBezier,
  calculateAngle,
  EulerAngles,
  type Matrix,
  Point,
  Size,
  Vector,
} from './Geometry.ts';

const size = (width: number, height = width) => new Size(width, height);

/**
 * Row i and column j, counted from 0, become the member m(i+1)(j+1), so the fourth row holds the
 * translation.
 */
function matrix(...rows: number[][]): Matrix {
  return Object.fromEntries(
    rows.flatMap((row, i) => row.map((value, j) => [`m${i + 1}${j + 1}`, value])),
  ) as unknown as Matrix;
}

const IDENTITY = matrix([1, 0, 0, 0], [0, 1, 0, 0], [0, 0, 1, 0], [0, 0, 0, 1]);

describe('Constraints', () => {
  it('keeps the minimum within the preferred size', () => {
    expect(() => new Constraints(size(10), size(5, 20))).toThrow('Minimum size is greater than preferred.');
    const constraints = new Constraints(size(10), size(30));
    expect(constraints.widthToMax(20)).toEqual(new Constraints(size(20, 10), size(30)));
    // Minimum adds to minimum and preferred to preferred: heights 10 + 10 and 30 + 30.
    expect(constraints.addHeight(constraints)).toEqual(new Constraints(size(10, 20), size(30, 60)));
  });
});

describe('CubicBezier', () => {
  // The second column is the CSS text after a round trip; undefined stands for a text that parse
  // turns down with null.
  it.each([
    [' EASE ', 'ease'],
    ['linear', 'cubic-bezier(0, 0, 1, 1)'],
    ['cubic-bezier(.42,0, 0.58,1)', 'ease-in-out'],
    ['cubic-bezier(0.1, -0.6, 0.2, 1.5)', 'cubic-bezier(0.1, -0.6, 0.2, 1.5)'],
    ['cubic-bezier(0, 0, 1)', undefined],
    ['steps(3)', undefined],
  ])('reads %s as %s', (text, css) => {
    expect(CubicBezier.parse(text)?.asCSSText()).toBe(css);
  });

  it('runs from corner to corner, and is found in texts', () => {
    const curve = CubicBezier.parse('ease')!;
    expect([curve.evaluateAt(0), curve.evaluateAt(1)]).toEqual([new Point(0, 0), new Point(1, 1)]);
    expect('all 1s ease-in, top linear(0, 1) 2s, left cubic-bezier(0,0,1,1)'.match(CubicBezier.Regex)).toEqual([
      'ease-in',
      'linear(0, 1)',
      'cubic-bezier(0,0,1,1)',
    ]);
  });
});

describe('in space', () => {
  it.each([
    [IDENTITY, [0, 0, 0]],
    [matrix([0, 1, 0, 0], [-1, 0, 0, 0], [0, 0, 1, 0], [0, 0, 0, 1]), [90, 0, 0]],
    [matrix([1, 0, 0, 0], [0, -1, 0, 0], [0, 0, -1, 0], [0, 0, 0, 1]), [0, -180, 0]],
    [matrix([1, 0, 0, 0], [0, 0, 1, 0], [0, -1, 0, 0], [0, 0, 0, 1]), [0, 90, 0]],
  ])('finds the angles of a rotation', (rotation, [alpha, beta, gamma]) => {
    const angles = EulerAngles.fromDeviceOrientationRotationMatrix(rotation);
    // Adding 0 turns a negative zero into 0, since toEqual tells the two apart.
    expect([angles.alpha, angles.beta, angles.gamma].map(angle => angle + 0)).toEqual([alpha, beta, gamma]);
  });

  it('measures angles and bounds', () => {
    expect(calculateAngle(new Vector(1, 0, 0), new Vector(0, 2, 0))).toBe(90);
    expect(calculateAngle(new Vector(1, 0, 0), new Vector(0, 0, 0))).toBe(0);
    const tiny = new Vector(0, 0, 0.000001);
    tiny.normalize();
    // A length of 0.000001 is below the module's tolerance, so the vector stays as it was.
    expect(tiny.z).toBe(0.000001);
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const moved = {...IDENTITY, m41: 5};
    // The seventh number makes no whole point and is skipped; the points (0, 1, 2) and (3, 4, 5)
    // move by 5 in x.
    expect(boundsForTransformedPoints(moved, [0, 1, 2, 3, 4, 5, 6])).toEqual({minX: 5, maxX: 8, minY: 1, maxY: 4});
    expect(warn).toHaveBeenCalledWith('Invalid size of points array');
  });
});
