import {CubicBezier} from '#ui/legacy/dom/Geometry.ts';
import {CSSLinearEasingModel} from './CSSLinearEasingModel.ts';

export type AnimationTimingModel = CSSLinearEasingModel | CubicBezier;

export const AnimationTimingModel = Object.freeze({
  /** Null for what the easing editor cannot edit, such as steps(). */
  parse(text: string): AnimationTimingModel | null {
    return CSSLinearEasingModel.parse(text) ?? CubicBezier.parse(text);
  },
});
