/*
 * Draws one animation as an SVG bar on a timeline and turns drags and key presses on that bar into
 * new times. A handler stores what is dragged and a movement in milliseconds, and the methods that
 * report times add this movement to the animation's own values, so a redraw previews the change
 * before the page knows of it. The commit then writes the previewed values to the animation or the
 * keyframe and clears the drag. The constructor builds just the frame; lines, shapes and points
 * appear with the first redraw, which caches them per iteration for later ones.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hashCode} from '#core/platform/StringUtilities.ts';
import type {Animation} from '#core/sdk/animation/Animation.ts';
import type {KeyframeStyle} from '#core/sdk/animation/KeyframesRule.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {addShape, BezierUI} from '#ui/legacy/components/inline_editor/BezierUI.ts';
import {createSVGChild} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {CubicBezier} from '#ui/legacy/dom/Geometry.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {StepTimingFunction} from './StepTimingFunction.ts';

const UIStrings = {
  animationEndpointSlider: 'Animation Endpoint slider',
  animationKeyframeSlider: 'Animation Keyframe slider',
  /** @example {spin} PH1 */
  sSlider: '{PH1} slider',
} as const;
const str_ = i18n.registerUIStrings('panels/animation/AnimationUI', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In pixels. */
export const Options = Object.freeze({AnimationHeight: 26, AnimationSVGHeight: 50, AnimationMargin: 7});

/**
 * The position in this map picks an animation's colour, so reordering, adding or removing entries
 * recolours existing animations.
 */
export const Colors = new Map([
  ['Purple', 'rgb(156 39 176)'],
  ['Light Blue', 'rgb(3 169 244)'],
  ['Deep Orange', 'rgb(255 87 34)'],
  ['Blue', 'rgb(86 119 252)'],
  ['Lime', 'rgb(205 220 57)'],
  ['Blue Grey', 'rgb(96 125 139)'],
  ['Pink', 'rgb(233 30 99)'],
  ['Green', 'rgb(15 157 88)'],
  ['Brown', 'rgb(121 85 72)'],
  ['Cyan', 'rgb(0 188 212)'],
]);

/** With the codes under which usage metrics count the drags. */
const DRAG_CODES = {AnimationDrag: 0, KeyframeMove: 1, StartEndpointMove: 2, FinishEndpointMove: 3} as const;
type DragKind = keyof typeof DRAG_CODES;

/**
 * START and FINISH are keys for the points of an iteration. START is also the index of the first
 * keyframe, while -1 can't collide with a keyframe index.
 */
const START = 0;
const FINISH = -1;
const KEYBOARD_STEP_MS = 50;
/**
 * BASELINE is the y coordinate on which the lines and points sit and from which the shapes rise.
 */
const {AnimationHeight: BASELINE, AnimationMargin: MARGIN} = Options;

/** The part of the timeline that its bars use. */
export interface BarTimeline {
  width(): number;
  duration(): number;
  setDuration(duration: number): void;
  /**
   * Pixels per millisecond: times are multiplied by it for drawing, and pointer distances are
   * divided by it to get times.
   */
  pixelTimeRatio(): number;
}

/** Only the first iteration can be changed, so only its elements get the focus. */
interface Iteration {
  group: SVGElement;
  line?: SVGElement;
  /**
   * Keyed by keyframe index, except that the last point is under FINISH.
   */
  readonly points: Map<number, SVGElement>;
  /**
   * Keyed by the index of the keyframe on the segment's left.
   */
  readonly shapes: Map<number, SVGElement>;
}

/** The bar of one animation. Dragging it, its ends or its keyframes changes the times in the page. */
export class AnimationUI {
  readonly #animation: Animation;
  readonly #timeline: BarTimeline;
  readonly #keyframes: KeyframeStyle[];
  readonly #color: string;
  readonly #isDraggable: boolean;
  /**
   * Holds all that moves with the start time. For a transition it is also the group of the only
   * iteration.
   */
  readonly #activeInterval: SVGElement;
  #laterIterations?: SVGElement;
  #delayLine?: SVGElement;
  #endDelayLine?: SVGElement;
  /**
   * The position in the array is the iteration number. Entry 0 must stay first, since comparing
   * with it decides which elements get focus and handles.
   */
  readonly #iterations: Iteration[] = [];
  #node: DOMNode | null = null;
  /** In milliseconds, while something is dragged. */
  #movement = 0;
  /**
   * Set from the start of a drag until the commit. The movement has no effect on the reported
   * times while this is null.
   */
  #drag: {kind: DragKind; keyframeIndex?: number; startX: number} | null = null;
  /** When the first iteration ended before the drag. */
  #endBefore = 0;

  readonly nameElement: HTMLElement;
  readonly svg: SVGElement;

  constructor(animation: Animation, timeline: BarTimeline, parentElement: HTMLElement) {
    this.#animation = animation;
    this.#timeline = timeline;
    this.#color = AnimationUI.colorForAnimation(animation);
    this.#isDraggable = !animation.viewOrScrollTimeline();
    const keyframes = animation.source().keyframesRule()?.keyframes() ?? [];
    // With a scroll or view timeline and a negative playback rate the keyframes run backwards, so
    // they are drawn from last to first. The copy leaves the rule's own array in its order.
    this.#keyframes = !this.#isDraggable && animation.playbackRate() < 0 ? keyframes.toReversed() : keyframes;

    this.nameElement = parentElement.createChild('div', 'animation-name');
    this.nameElement.textContent = animation.name();
    this.svg = createSVGChild(parentElement, 'svg', 'animation-ui');
    this.svg.setAttribute('height', String(Options.AnimationSVGHeight));
    // Shifts the drawing left so that x = MARGIN inside it lines up with time 0. The margin leaves
    // room for the endpoint circles, which would otherwise be cut off at the left edge.
    this.svg.style.marginLeft = `${-MARGIN}px`;
    this.svg.addEventListener('contextmenu', event => void this.#showMenu(event));
    this.#activeInterval = createSVGChild(this.svg, 'g');
    this.#activeInterval.setAttribute('jslog', `${VisualLogging.animationClip().track({drag: true})}`);
    // Progress along a scroll or view timeline isn't set by dragging here, so such bars get
    // neither pointer nor keyboard handlers.
    if (this.#isDraggable) {
      this.#makeDraggable(this.#activeInterval, 'AnimationDrag', undefined, 'grabbing', 'grab');
    }
  }

  /** Animations of the same name have the same colour. */
  static colorForAnimation(animation: Animation): string {
    // The id stands in for an empty name. A hash of 23 with ten colours gives index 3, Blue; an
    // index outside the list, as from a negative hash, ends in the error below.
    const color = [...Colors.values()][hashCode(animation.name() || animation.id()) % Colors.size];
    if (!color) {
      throw new Error('Unable to locate color');
    }
    return color;
  }

  static installDragHandleKeyboard(element: SVGElement, onKeyDown: (event: KeyboardEvent) => void): void {
    element.addEventListener('keydown', onKeyDown);
  }

  animation(): Animation {
    return this.#animation;
  }

  setNode(node: DOMNode | null): void {
    this.#node = node;
  }

  // Times, including the drag in progress

  delayOrStartTime(): number {
    // Moving the whole bar or its start shifts the start time; moving the finish or a keyframe
    // leaves it alone.
    const isMoved = this.#drag?.kind === 'AnimationDrag' || this.#drag?.kind === 'StartEndpointMove';
    return this.#animation.delayOrStartTime() + (isMoved ? this.#movement : 0);
  }

  duration(): number {
    // Dragging the start takes from the duration what it adds to the delay, which keeps the end in
    // place. With a delay of 100, a duration of 1000 and a movement of 200, the results are 300
    // and 800, and the end stays at 1100.
    const direction = {AnimationDrag: 0, KeyframeMove: 0, StartEndpointMove: -1, FinishEndpointMove: 1};
    const change = this.#drag ? direction[this.#drag.kind] * this.#movement : 0;
    return Math.max(0, this.#animation.iterationDuration() + change);
  }

  /**
   * The end of the first iteration only, without repeats or end delay.
   */
  #end(): number {
    return this.delayOrStartTime() + this.duration();
  }

  /**
   * Position of a keyframe within the iteration, as a fraction. Only the keyframe being dragged is
   * adjusted; its neighbours keep their stored offsets.
   */
  offset(index: number): number {
    if (!this.#keyframes.length) {
      throw new Error('Unable to calculate offset; keyframes do not exist');
    }
    const offset = this.#keyframes[index].offsetAsNumber();
    if (this.#drag?.kind !== 'KeyframeMove' || this.#drag.keyframeIndex !== index) {
      return offset;
    }
    const [previous, next] = [this.#keyframes[index - 1], this.#keyframes[index + 1]];
    if (!previous || !next) {
      throw new Error('First and last keyframe cannot be moved');
    }
    // A movement of 300 in an iteration of 2000 adds 0.15, so 0.5 becomes 0.65. If the next
    // keyframe is at 0.6, the result stops there, which keeps the keyframes in order.
    const moved = offset + this.#movement / this.#animation.iterationDuration();
    return Math.min(Math.max(moved, previous.offsetAsNumber()), next.offsetAsNumber());
  }

  // Drawing. Elements are made once, and afterwards only moved.

  redraw(): void {
    const ratio = this.#timeline.pixelTimeRatio();
    const delay = this.delayOrStartTime();
    const width = this.duration() * ratio;
    this.svg.setAttribute('width', (this.#timeline.width() + MARGIN).toFixed(2));
    this.#activeInterval.style.transform = `translateX(${(delay * ratio).toFixed(2)}px)`;
    // With a negative delay the bar starts left of the visible area, but the name stays at the
    // edge where it can be read.
    this.nameElement.style.transform = `translateX(${(Math.max(delay, 0) * ratio + MARGIN).toFixed(2)}px)`;
    this.nameElement.style.width = `${width.toFixed(2)}px`;
    this.#drawDelayLines(ratio, delay);
    // A transition is drawn as a single segment with the easing of its source, so the keyframe and
    // repeat handling below is skipped.
    if (this.#animation.type() === 'CSSTransition') {
      this.#renderTransition(width);
      return;
    }

    // Must come before the later iterations, because entry 0 has to exist when they are compared
    // with it.
    this.#renderIteration(this.#activeInterval, 0, width);
    if (!this.#laterIterations) {
      this.#laterIterations = createSVGChild(this.#activeInterval, 'g', 'animation-later-iterations');
      // Below the first iteration's handles.
      this.#activeInterval.prepend(this.#laterIterations);
    }
    // A negative delay hides part of the bar to the left, so more of it is needed to fill the
    // view. With a delay of -400, a ratio of 0.5 and a timeline 800 wide, 1000 pixels are needed.
    const visibleWidth = this.#timeline.width() + Math.max(-delay * ratio, 0);
    // Iterations narrower than a pixel can't be seen, and there may be millions.
    const count = width >= 1 ? this.#animation.source().iterations() : 1;
    let next = 1;
    // The width limit ends the loop even for infinite iterations. With a width of 300 and 1000
    // pixels to fill, it stops at 5, having drawn iterations 1 to 4 besides the first.
    for (; next < count && width * (next - 1) < visibleWidth; next++) {
      this.#renderIteration(this.#laterIterations, next, width);
    }
    // Drops groups left from an earlier redraw that needed more, from both the cache and the
    // drawing. As next is at least 1, the first iteration and its handles survive.
    for (const {group} of this.#iterations.splice(next)) {
      group.remove();
    }
  }

  #drawDelayLines(ratio: number, delay: number): void {
    const source = this.#animation.source();
    const width = this.#timeline.width();
    const addLine = () => {
      const line = this.#addLine(this.svg, 'animation-delay-line');
      // Below the handles, which it touches.
      this.svg.prepend(line);
      return line;
    };

    this.#delayLine ??= addLine();
    this.#delayLine.classList.toggle('animation-fill', ['backwards', 'both'].includes(source.fill()));
    this.#delayLine.setAttribute('x2', (delay * ratio + MARGIN).toFixed(2));

    // A duration of 0 with infinite iterations gives NaN, which becomes 0 here. An infinite length
    // is cut to the timeline's width on the next line.
    const length = this.duration() * source.iterations() || 0;
    const end = Math.min(width, (delay + length) * ratio);
    const isFilled = ['forwards', 'both'].includes(source.fill());
    this.#endDelayLine ??= addLine();
    this.#endDelayLine.classList.toggle('animation-fill', isFilled);
    this.#endDelayLine.style.transform = `translateX(${end.toFixed(2)}px)`;
    // A forwards fill holds to the right edge, so the line runs that far; otherwise it is as long
    // as the end delay. With a width of 800 and an end at 500, the filled line covers 300 pixels.
    this.#endDelayLine.setAttribute('x2', ((isFilled ? width - end : source.endDelay() * ratio) + MARGIN).toFixed(2));
  }

  #addLine(parent: SVGElement, className: string): SVGElement {
    const line = addShape(parent, 'line', className, {x1: MARGIN, y1: BASELINE, y2: BASELINE});
    line.style.stroke = this.#color;
    return line;
  }

  /**
   * makeGroup runs only when the iteration isn't cached yet, so repeated redraws don't add groups.
   */
  #iteration(index: number, makeGroup: () => SVGElement): Iteration {
    this.#iterations[index] ??= {group: makeGroup(), points: new Map(), shapes: new Map()};
    return this.#iterations[index];
  }

  #renderTransition(width: number): void {
    const iteration = this.#iteration(0, () => this.#activeInterval);
    this.#drawAnimationLine(iteration, width);
    this.#renderKeyframe(iteration, 0, MARGIN, width, this.#animation.source().easing());
    this.#drawPoint(iteration, START, MARGIN);
    this.#drawPoint(iteration, FINISH, width + MARGIN);
  }

  #renderIteration(parent: SVGElement, index: number, width: number): void {
    const iteration = this.#iteration(index, () => createSVGChild(parent, 'g'));
    iteration.group.style.transform = `translateX(${(index * width).toFixed(2)}px)`;
    this.#drawAnimationLine(iteration, width);
    // Each pass draws the segment from keyframe i to the next, so the last keyframe gets no
    // segment of its own. With fewer than two keyframes, just the line and the finish point are
    // drawn.
    for (let i = 0; i < this.#keyframes.length - 1; i++) {
      const left = this.offset(i) * width + MARGIN;
      this.#renderKeyframe(
        iteration,
        i,
        left,
        (this.offset(i + 1) - this.offset(i)) * width,
        this.#keyframes[i].easing(),
      );
      // A later iteration starts where the previous one's finish point already is, so its own
      // first point is left out.
      if (i || index === 0) {
        this.#drawPoint(iteration, i, left);
      }
    }
    this.#drawPoint(iteration, FINISH, width + MARGIN);
  }

  #drawAnimationLine(iteration: Iteration, width: number): void {
    iteration.line ??= this.#addLine(iteration.group, 'animation-line');
    iteration.line.setAttribute('x2', (width + MARGIN).toFixed(2));
  }

  /** A segment between two keyframes, in the shape of its easing. */
  #renderKeyframe(iteration: Iteration, index: number, left: number, width: number, easing: string): void {
    const {group, shapes} = iteration;
    const isFirst = iteration === this.#iterations[0];
    const bezier = CubicBezier.parse(easing);
    let shape = shapes.get(index);
    if (!shape) {
      shape = createSVGChild(group, bezier ? 'path' : 'g', bezier ? 'animation-keyframe' : 'animation-keyframe-step');
      // Below the points, which are drawn before the shapes of later segments.
      group.prepend(shape);
      if (isFirst) {
        makeFocusable(shape, i18nString(UIStrings.sSlider, {PH1: this.#animation.name()}));
      }
      shapes.set(index, shape);
    }
    shape.style.transform = `translateX(${left.toFixed(2)}px)`;
    // Tested before the curve case, so that linear easing becomes a plain rectangle.
    if (easing === 'linear') {
      shape.style.fill = this.#color;
      shape.setAttribute('d', `M 0 ${BASELINE} V 5 H ${width.toFixed(2)} V ${BASELINE} Z`);
    } else if (bezier) {
      shape.style.fill = this.#color;
      BezierUI.drawVelocityChart(bezier, shape, width);
    } else {
      // The lines of the previous draw must go first, or they would pile up with every redraw.
      shape.replaceChildren();
      const {steps, stepAtPosition} = StepTimingFunction.parse(easing) ?? {steps: 0, stepAtPosition: 'end'};
      const position = {start: 0, middle: 0.5, end: 1}[stepAtPosition];
      for (let step = 0; step < steps; step++) {
        // Four steps over a width of 200 give lines at 50, 100, 150 and 200 for end, and at 0, 50,
        // 100 and 150 for start. An easing that can't be parsed has 0 steps and draws none.
        const x = ((step + position) * width) / steps;
        addShape(shape, 'line', '', {x1: x, x2: x, y1: MARGIN, y2: BASELINE}).style.stroke = this.#color;
      }
    }
  }

  #drawPoint(iteration: Iteration, index: number, x: number): void {
    const {group, points} = iteration;
    const isFirst = iteration === this.#iterations[0];
    const isEndpoint = index === START || index === FINISH;
    let point = points.get(index);
    if (!point) {
      point = addShape(group, 'circle', isEndpoint ? 'animation-endpoint' : 'animation-keyframe-point', {
        cy: BASELINE,
        r: MARGIN / 2,
        jslog: `${VisualLogging.controlPoint('animations.keyframe').track({drag: true})}`,
      });
      point.style.stroke = this.#color;
      point.style.fill = isEndpoint ? this.#color : '';
      if (isFirst) {
        makeFocusable(
          point,
          i18nString(isEndpoint ? UIStrings.animationEndpointSlider : UIStrings.animationKeyframeSlider),
        );
      }
      points.set(index, point);
      // Handlers are attached once, when the point is made. The index passed for an endpoint isn't
      // used to find a keyframe, as the drag kind already says which end moves.
      if (isFirst && this.#isDraggable) {
        const endpoint = index === START ? 'StartEndpointMove' : 'FinishEndpointMove';
        this.#makeDraggable(point, isEndpoint ? endpoint : 'KeyframeMove', index, 'ew-resize');
      }
    }
    point.setAttribute('cx', x.toFixed(2));
  }

  // Retiming.

  #makeDraggable(element: SVGElement, kind: DragKind, index: number | undefined, cursor: string, hover?: string): void {
    installDragHandle(
      element as unknown as HTMLElement,
      event => this.#mouseDown(kind, index, event),
      event => this.#setMovementAndRedraw(this.#movementOf(event)),
      event => this.#mouseUp(event),
      cursor,
      hover,
    );
    AnimationUI.installDragHandleKeyboard(element, event => this.#keydownMove(kind, index, event));
  }

  #mouseDown(kind: DragKind, keyframeIndex: number | undefined, event: PointerEvent): boolean {
    // Leaves the secondary button to the context menu, and refuses to retime an animation whose
    // node is marked as removed.
    if (event.buttons === 2 || this.svg.closest('.animation-node-removed')) {
      return false;
    }
    this.#endBefore = this.#end();
    this.#drag = {kind, keyframeIndex, startX: event.clientX};
    event.consume(true);
    const views = ViewManager.instance();
    // Revealing the node while both views share a location could put the elements view in place of
    // this one, so it is done only when they are apart.
    if (this.#node && views.locationNameForViewId('animations') !== views.locationNameForViewId('elements')) {
      // The page may have replaced its document since, and its nodes with it.
      void reveal(this.#animation.source().deferredNode(), true);
    }
    return true;
  }

  #movementOf({clientX}: PointerEvent): number {
    // 60 pixels at a ratio of 0.2 are 300 milliseconds. Without a drag the distance is 0, and 0
    // divided by a ratio of 0 also ends as 0.
    return (clientX - (this.#drag?.startX ?? clientX)) / this.#timeline.pixelTimeRatio() || 0;
  }

  /**
   * The timeline grows when the animation is drawn out to near its end. Any other drag needs no more room, and at an
   * unchanged scale what is dragged stays under the pointer.
   */
  #setMovementAndRedraw(movement: number): void {
    this.#movement = movement;
    // With a timeline of 1000 and an earlier end at 700, the limit is 800, so an end at 850 grows
    // the timeline to 1200. An animation that already ended at 900 has to pass 900 first. The
    // redraw comes afterwards so that it uses the new scale.
    if (this.#end() > Math.max(this.#endBefore, this.#timeline.duration() * 0.8)) {
      this.#timeline.setDuration(this.#timeline.duration() * 1.2);
    }
    this.redraw();
  }

  #mouseUp(event: PointerEvent): void {
    this.#movement = this.#movementOf(event);
    // Has to run before the commit, which clears the drag kind. The fallback 4 lies outside the
    // drag codes.
    userMetrics.animationPointDragged(this.#drag ? DRAG_CODES[this.#drag.kind] : 4);
    this.#commit();
    this.redraw();
  }

  /**
   * One key press is a whole drag: it starts, moves by one step and commits at once.
   */
  #keydownMove(kind: DragKind, keyframeIndex: number | undefined, event: KeyboardEvent): void {
    const direction = {ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1}[event.key];
    // Other keys return unconsumed, so that Tab, for instance, still moves the focus.
    if (!direction || this.svg.closest('.animation-node-removed')) {
      return;
    }
    // Read before the step is stored, or the end would already include it and the timeline might
    // not grow.
    this.#endBefore = this.#end();
    this.#drag = {kind, keyframeIndex, startX: 0};
    this.#movement = direction * KEYBOARD_STEP_MS;
    this.#commit();
    // The drag is over by now, so the movement of 0 just checks the room and redraws from the
    // animation's own times.
    this.#setMovementAndRedraw(0);
    // A point lies inside the bar's group, which has its own key handler. If the event went on to
    // it, the same press would also move the whole animation.
    event.consume(true);
  }

  /** A click without a drag changes nothing in the page. */
  #commit(): void {
    const index = this.#drag?.keyframeIndex;
    if (this.#movement && this.#drag?.kind === 'KeyframeMove' && index !== undefined) {
      // The offset, like the duration and start time below, includes the movement only while the
      // drag is set, so these are read before the state is cleared.
      this.#keyframes[index].setOffset(this.offset(index));
    } else if (this.#movement) {
      this.#animation.setTiming(this.duration(), this.delayOrStartTime());
    }
    this.#drag = null;
    this.#movement = 0;
  }

  async #showMenu(event: Event): Promise<void> {
    // Must precede the await, because the browser's own menu can no longer be prevented once the
    // event has been dispatched.
    event.consume(true);
    const object = await this.#animation.remoteObjectPromise();
    if (object) {
      const menu = new ContextMenu(event);
      menu.appendApplicableItems(object);
      void menu.show();
    }
  }
}

/**
 * SVG shapes don't take the focus by default. The tabindex puts the element in the tab order,
 * which lets key presses reach its handler.
 */
function makeFocusable(element: SVGElement, label: string): void {
  element.setAttribute('tabindex', '0');
  ARIAUtils.markAsSlider(element);
  ARIAUtils.setLabel(element, label);
}
