/*
 * Groups the steps of one animation under its name. It is no `CSSRule` itself: style and editing
 * belong to the single `CSSKeyframeRule` objects, which keep the order in which the browser
 * reports them.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CSSKeyframeRule} from './CSSKeyframeRule.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSValue} from './CSSValue.ts';

export class CSSKeyframesRule {
  readonly #name: CSSValue;
  readonly #keyframes: CSSKeyframeRule[];

  constructor(cssModel: CSSModel, {animationName, keyframes}: Protocol.CSS.CSSKeyframesRule) {
    this.#name = new CSSValue(animationName);
    this.#keyframes = keyframes.map(keyframe => new CSSKeyframeRule(cssModel, keyframe));
  }

  name(): CSSValue {
    return this.#name;
  }

  keyframes(): CSSKeyframeRule[] {
    return this.#keyframes;
  }
}
