/*
 * Converts Bézier curves from unit coordinates, with y pointing up, to SVG shapes, with y pointing
 * down. The geometry fixes the scale, and curveWidth and curveHeight give the area left for the
 * unit square, which code that maps pointer positions back must use too. The velocity chart is
 * separate and needs no instance.
 */
import {createSVGChild} from '#ui/legacy/controls/UIUtils.ts';
import {type CubicBezier, Point} from '#ui/legacy/dom/Geometry.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

export interface BezierGeometry {
  width: number;
  height: number;
  /**
   * Kept free below the curve as well as above it.
   */
  marginTop: number;
  /** Of the control points. */
  radius: number;
  shouldDrawLine: boolean;
}

/** The height of a velocity chart. */
export const Height = 26;

export function addShape(
  parent: Element,
  tag: 'path' | 'line' | 'circle',
  className: string,
  attributes: Record<string, string | number>,
): SVGElement {
  const shape = createSVGChild(parent, tag, className);
  for (const [name, value] of Object.entries(attributes)) {
    shape.setAttribute(name, String(value));
  }
  return shape;
}

/** Draws a cubic Bézier curve with its control points. */
export class BezierUI {
  readonly geometry: BezierGeometry;

  constructor(geometry: BezierGeometry) {
    this.geometry = geometry;
  }

  /** Sets the path to a chart of the easing's speed over time. */
  static drawVelocityChart(bezier: CubicBezier, path: Element, width: number): void {
    const steps = 40;
    const commands: Array<string | number> = ['M', 0, Height];
    let previous = bezier.evaluateAt(0);
    for (let step = 1; step <= steps; step++) {
      const t = step / steps;
      const current = bezier.evaluateAt(t);
      // tanh squeezes any slope into -1 to 1, so a vertical piece still fits the chart; a slope of
      // 1 reaches about 0.58 of Height. Two equal points give 0 / 0, and the NaN becomes 0.
      const slope = Math.tanh((current.y - previous.y) / (current.x - previous.x) / 1.5) || 0;
      // Slides from the start of the piece to its end as t grows, so the last point lands on the
      // right edge of the chart.
      const x = previous.x * (1 - t) + current.x * t;
      commands.push('L', (x * width).toFixed(2), (Height - slope * Height).toFixed(2));
      previous = current;
    }
    path.setAttribute('d', [...commands, 'L', width.toFixed(2), Height, 'Z'].join(' '));
  }

  curveWidth(): number {
    return this.geometry.width - 2 * this.geometry.radius;
  }

  /**
   * For a height of 250, a radius of 7 and a margin of 50 this is 250 - 14 - 100 = 136.
   */
  curveHeight(): number {
    return this.geometry.height - 2 * this.geometry.radius - 2 * this.geometry.marginTop;
  }

  drawLine(parent: Element, className: string, from: Point, to: Point): void {
    addShape(parent, 'line', className, {x1: from.x, y1: from.y, x2: to.x, y2: to.y});
  }

  drawControlPoints(parent: Element, end: Point, control: Point): void {
    this.drawLine(parent, 'bezier-control-line', end, control);
    addShape(parent, 'circle', 'bezier-control-circle', {
      cx: control.x,
      cy: control.y,
      r: this.geometry.radius,
      jslog: `${VisualLogging.controlPoint('bezier.control-circle').track({drag: true})}`,
    });
  }

  drawCurve(bezier: CubicBezier, svg: Element): void {
    const {width, height, radius, marginTop, shouldDrawLine} = this.geometry;
    svg.setAttribute('width', String(width));
    svg.setAttribute('height', String(height));
    // Drops the former drawing, so the same SVG can be drawn into repeatedly.
    svg.replaceChildren();
    const group = createSVGChild(svg, 'g');
    // The radius is added so that a circle at the edge of the unit square is not cut off. In a 150
    // by 250 area with radius 7 and margin 50, (0, 0) lands on (7, 193) and (1, 1) on (143, 57).
    const [start, first, second, end] = [new Point(0, 0), ...bezier.controlPoints, new Point(1, 1)].map(
      ({x, y}) => new Point(x * this.curveWidth() + radius, (1 - y) * this.curveHeight() + radius + marginTop),
    );
    if (shouldDrawLine) {
      this.drawLine(group, 'linear-line', start, end);
    }
    addShape(group, 'path', 'bezier-path', {d: `M${start.x},${start.y} C${first} ${second} ${end}`});
    this.drawControlPoints(group, start, first);
    this.drawControlPoints(group, end, second);
  }
}
