/*
 * Turns pointer presses and drags on a curve into a changed easing model, for cubic Béziers and
 * for linear() easings. AnimationTimingUI holds the current model and hands it to one of two
 * controls, each created when first needed and then kept. During a drag a control changes its
 * model, redraws and then calls back, and AnimationTimingUI stores the result before it tells its
 * owner. A model set from outside is drawn without a callback. PresetUI uses the same drawing
 * classes for small icons.
 */
import {clamp} from '#core/platform/NumberUtilities.ts';
import {createSVGChild} from '#ui/legacy/controls/UIUtils.ts';
import {CubicBezier, Point} from '#ui/legacy/dom/Geometry.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import type {AnimationTimingModel} from './AnimationTimingModel.ts';
import {BezierUI} from './BezierUI.ts';
import type {CSSLinearEasingModel} from './CSSLinearEasingModel.ts';
import {LinearEasingDrawer} from './LinearEasingDrawer.ts';

/**
 * With a radius of 7, BezierUI gets 150 - 14 = 136 px across and 250 - 14 - 100 = 136 px up for
 * the curve, so the unit square is drawn as a square. The margin leaves room for y values outside
 * 0 to 1.
 */
const AREA = {width: 150, height: 250, marginTop: 50};
const POINT_RADIUS = 7;
const DOUBLE_PRESS_MS = 500;

/** Lets the control points of a Bézier curve be dragged. */
export class BezierControlUI {
  readonly #ui = new BezierUI({...AREA, radius: POINT_RADIUS, shouldDrawLine: true});
  readonly #svg: SVGElement;
  readonly #onChange: (bezier: CubicBezier) => void;
  #bezier: CubicBezier;
  #selected = 0;

  constructor(options: {bezier: CubicBezier; container: HTMLElement; onBezierChange: (bezier: CubicBezier) => void}) {
    this.#bezier = options.bezier;
    this.#onChange = options.onBezierChange;
    this.#svg = createSVGChild(options.container, 'svg', 'bezier-curve');
    const move = (event: MouseEvent): void => this.#moveTo(this.#unitPoint(event));
    installDragHandle(options.container, event => this.#onPress(event), move, move, 'default');
  }

  setBezier(bezier: CubicBezier): void {
    this.#bezier = bezier;
    this.draw();
  }

  draw(): void {
    this.#ui.drawCurve(this.#bezier, this.#svg);
  }

  /**
   * Reverses the mapping in BezierUI.drawCurve: an offset of (7, 193) from the corner of the SVG
   * becomes (0, 0), and (143, 57) becomes (1, 1). CSS limits the x of a control point to 0 to 1,
   * hence the clamp; y may overshoot, so an offset of 0 gives 193 / 136, about 1.42.
   */
  #unitPoint({clientX, clientY}: MouseEvent): Point {
    const {left, top} = this.#svg.getBoundingClientRect();
    const height = this.#ui.curveHeight();
    const x = clamp((clientX - left - POINT_RADIUS) / this.#ui.curveWidth(), 0, 1);
    return new Point(x, (height + AREA.marginTop + POINT_RADIUS - (clientY - top)) / height);
  }

  #onPress(event: MouseEvent): boolean {
    const point = this.#unitPoint(event);
    const [first, second] = this.#bezier.controlPoints;
    // On equal distances the second point wins, as when both points lie on the same spot.
    this.#selected = point.distanceTo(first) < point.distanceTo(second) ? 0 : 1;
    // The chosen point jumps to the pointer at once, so a press without a drag already changes the
    // curve.
    this.#moveTo(point);
    return true;
  }

  #moveTo(point: Point): void {
    // with() returns a copy of the array, and a new curve is built from it, so a curve handed out
    // earlier keeps its points.
    const [first, second] = this.#bezier.controlPoints.with(this.#selected, point);
    this.setBezier(new CubicBezier(first, second));
    this.#onChange(this.#bezier);
  }
}

/** Lets the points of a linear() easing be added (press on a line), dragged, and removed (double press). */
export class LinearEasingControlUI {
  readonly #drawer = new LinearEasingDrawer({...AREA, pointRadius: POINT_RADIUS});
  readonly #svg: SVGElement;
  readonly #onChange: (model: CSSLinearEasingModel) => void;
  #model: CSSLinearEasingModel;
  #selected: number | null = null;
  /**
   * The latest press if it selected a point, else null; a second press is compared with it.
   */
  #lastPress: {index: number; time: number} | null = null;
  #pointer = {x: 0, y: 0};

  constructor(options: {
    model: CSSLinearEasingModel;
    container: HTMLElement;
    onChange: (model: CSSLinearEasingModel) => void;
  }) {
    this.#model = options.model;
    this.#onChange = options.onChange;
    this.#svg = createSVGChild(options.container, 'svg', 'bezier-curve linear');
    const move = (event: MouseEvent): void => this.#onMove(event);
    installDragHandle(options.container, event => this.#onPress(event), move, move, 'default');
  }

  setCSSLinearEasingModel(model: CSSLinearEasingModel): void {
    this.#model = model;
    this.draw();
  }

  draw(): void {
    this.#drawer.draw(this.#model, this.#svg);
  }

  /**
   * Edits the model but neither redraws nor reports. #onMove does both, even with no point
   * selected, so an added or removed point appears with its next call.
   */
  #onPress(event: MouseEvent): boolean {
    const {lineIndex, pointIndex} = (event.target as SVGElement).dataset;
    this.#pointer = {x: event.clientX, y: event.clientY};
    this.#selected = null;
    const lastPress = this.#lastPress;
    // Cleared before the branches, so pressing a point, then a line, then the point again is no
    // double press, and neither is a press right after a removal.
    this.#lastPress = null;
    if (lineIndex !== undefined) {
      const {left, top} = this.#svg.getBoundingClientRect();
      const point = this.#drawer.positionToTimingPoint({x: event.clientX - left, y: event.clientY - top});
      this.#model.addPoint(point, Number(lineIndex));
      return true;
    }
    if (pointIndex === undefined) {
      return false;
    }
    const index = Number(pointIndex);
    // A second press on the same index after 499 ms removes the point; after 500 ms it counts as a
    // new first press.
    if (lastPress?.index === index && event.timeStamp - lastPress.time < DOUBLE_PRESS_MS) {
      this.#model.removePoint(index);
    } else {
      this.#selected = index;
      this.#lastPress = {index, time: event.timeStamp};
    }
    return true;
  }

  #onMove({clientX, clientY}: MouseEvent): void {
    if (this.#selected !== null) {
      // The point moves by the pointer's distance since the last event, not to the pointer itself,
      // so grabbing it off its centre causes no jump: with the point at x = 50, a pointer going
      // from 53 to 60 asks for 57.
      const {x, y} = this.#drawer.timingPointToPosition(this.#model.points()[this.#selected]);
      const position = {x: x + clientX - this.#pointer.x, y: y + clientY - this.#pointer.y};
      this.#model.setPoint(this.#selected, this.#drawer.positionToTimingPoint(position));
      this.#pointer = {x: clientX, y: clientY};
    }
    this.draw();
    this.#onChange(this.#model);
  }
}

/** The curve area of the easing editor: shows the control that fits the kind of the model. */
export class AnimationTimingUI {
  readonly element = document.createElement('div');
  readonly #bezierContainer = this.element.createChild('div');
  readonly #linearContainer = this.element.createChild('div', 'linear-easing-ui-container');
  readonly #onChange: (model: AnimationTimingModel) => void;
  #model: AnimationTimingModel;
  #bezierUI: BezierControlUI | undefined;
  #linearUI: LinearEasingControlUI | undefined;

  constructor({model, onChange}: {model: AnimationTimingModel; onChange: (model: AnimationTimingModel) => void}) {
    this.element.className = 'animation-timing-ui';
    this.#model = model;
    this.#onChange = onChange;
  }

  setModel(model: AnimationTimingModel): void {
    this.#model = model;
    this.draw();
  }

  draw(): void {
    const model = this.#model;
    // A control keeps the callback from the draw that created it. That one stays valid because it
    // uses nothing of that draw, just this and its argument.
    const onChange = (changed: AnimationTimingModel): void => {
      this.#model = changed;
      this.#onChange(changed);
    };
    const isBezier = model instanceof CubicBezier;
    this.#bezierContainer.classList.toggle('hidden', !isBezier);
    this.#linearContainer.classList.toggle('hidden', isBezier);
    if (isBezier) {
      this.#bezierUI ??= new BezierControlUI({
        bezier: model,
        container: this.#bezierContainer,
        onBezierChange: onChange,
      });
      // An existing control still holds its former model, so it is set on each draw. This also
      // does the first drawing, which the control's constructor leaves out.
      this.#bezierUI.setBezier(model);
    } else {
      this.#linearUI ??= new LinearEasingControlUI({model, container: this.#linearContainer, onChange});
      this.#linearUI.setCSSLinearEasingModel(model);
    }
  }
}

/** Draws the icon of a preset. */
export class PresetUI {
  draw(model: AnimationTimingModel, svg: Element): void {
    const area = {width: 40, height: 40, marginTop: 0};
    if (model instanceof CubicBezier) {
      new BezierUI({...area, radius: 2, shouldDrawLine: false}).drawCurve(model, svg);
    } else {
      new LinearEasingDrawer({...area, pointRadius: 2}).draw(model, svg);
    }
  }
}
