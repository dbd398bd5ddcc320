/*
 * Draws a badge around the text that the element holds, by slotting it into a styled wrapper whose
 * class tells the type and starts as "info".
 */
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import styles from './smallBubble.css?inline';

export type BubbleType = 'verbose' | 'info' | 'warning' | 'error';

/** A small badge, as the counter of a repeated message. */
export class RorEzuvuSmallBubble extends HTMLElement {
  readonly textElement: HTMLElement;

  constructor() {
    super();
    const root = createShadowRootWithCoreStyles(this, {cssFile: styles});
    this.textElement = root.createChild('div', 'info') as HTMLElement;
    this.textElement.createChild('slot');
  }

  set type(type: BubbleType) {
    // Replaces the whole class attribute, so the former type goes and exactly one stays.
    this.textElement.className = type;
  }
}

customElements.define('dt-small-bubble', RorEzuvuSmallBubble);

declare global {
  interface HTMLElementTagNameMap {
    'dt-small-bubble': RorEzuvuSmallBubble;
  }
}
