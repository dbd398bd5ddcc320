/*
 * Converts between the points of a linear() easing and pixel positions, and redraws the easing as
 * SVG. The constructor fixes the drawing area that both conversions share, which makes them
 * inverses of each other. The lines and circles carry indexes into the points of the model.
 */
import {createSVGChild} from '#ui/legacy/controls/UIUtils.ts';
import {Point} from '#ui/legacy/dom/Geometry.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {addShape} from './BezierUI.ts';
import type {CSSLinearEasingModel, TimingPoint} from './CSSLinearEasingModel.ts';

export interface LinearEasingGeometry {
  width: number;
  height: number;
  pointRadius: number;
  marginTop: number;
}

/** Draws a linear() easing as points and the lines between them. */
export class LinearEasingDrawer {
  readonly #radius: number;
  readonly #width: number;
  readonly #height: number;

  constructor({width, height, pointRadius, marginTop}: LinearEasingGeometry) {
    this.#radius = pointRadius;
    // Leaves a radius free on each side for the end circles: a width of 150 with radius 5 gives
    // 140.
    this.#width = width - 2 * pointRadius;
    this.#height = height - 2 * pointRadius - 2 * marginTop;
  }

  /**
   * Input is a percentage, output a fraction, and y grows downwards. With an inner width of 140
   * and radius 5, input 50 gives x = 75, and output 1 gives y = 5.
   */
  timingPointToPosition({input, output}: TimingPoint): Point {
    return new Point((input / 100) * this.#width + this.#radius, (1 - output) * this.#height + this.#radius);
  }

  /**
   * Does not clamp: an x left of the radius gives a negative input.
   */
  positionToTimingPoint({x, y}: {x: number; y: number}): TimingPoint {
    return {input: ((x - this.#radius) / this.#width) * 100, output: 1 - (y - this.#radius) / this.#height};
  }

  draw(model: CSSLinearEasingModel, svg: Element): void {
    svg.setAttribute('width', String(this.#width));
    svg.setAttribute('height', String(this.#height));
    svg.replaceChildren();
    const group = createSVGChild(svg, 'g');
    const positions = model.points().map(point => this.timingPointToPosition(point));
    // A line has the index of its end point, so the first is 1.
    for (let index = 1; index < positions.length; index++) {
      addShape(group, 'path', 'bezier-path linear-path', {
        d: `M${positions[index - 1]} L${positions[index]}`,
        'data-line-index': index,
      });
    }
    // Drawn after the lines, so that the circles lie on top.
    for (const [index, {x, y}] of positions.entries()) {
      addShape(group, 'circle', 'bezier-control-circle', {
        cx: x,
        cy: y,
        r: this.#radius,
        'data-point-index': index,
        jslog: `${VisualLogging.controlPoint('bezier.linear-control-circle').track({drag: true, dblclick: true})}`,
      });
    }
  }
}
