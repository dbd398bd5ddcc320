/*
 * Shows an angle by placing and turning one span, built once in the constructor; assigning data
 * rewrites only that span's transform.
 */
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {type Angle, handTransform} from './CSSAngleUtils.ts';
import styles from './cssAngleSwatch.css?inline';

/** A small clock whose hand shows an angle. */
export class CSSAngleSwatch extends HTMLElement {
  readonly #hand: HTMLElement;

  constructor() {
    super();
    const shadow = this.attachShadow({mode: 'open'});
    adoptStyles(shadow, styles);
    this.#hand = shadow.createChild('div', 'swatch').createChild('span', 'mini-hand');
  }

  set data({angle}: {angle: Angle}) {
    // At 90deg the hand moves 2.75px to the right and makes a quarter turn.
    this.#hand.style.transform = handTransform(angle, 2.75);
  }
}

customElements.define('rorezuvu-css-angle-swatch', CSSAngleSwatch);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-css-angle-swatch': CSSAngleSwatch;
  }
}
