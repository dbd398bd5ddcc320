/*
 * Turns presses, drags and wheel steps on a round dial into angles and reports them through
 * onAngleUpdate. The element doesn't store the angle it reports: the owner must assign data again,
 * and that assignment redraws the hand. A drag lives in listeners on the document, tied to one
 * abort controller that a release, a new press or removal from the page aborts.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {Directives, html, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type Angle, getAngleFromRadians, getNewAngleFromEvent, handTransform} from './CSSAngleUtils.ts';
import styles from './cssAngleEditor.css?inline';

const DIAL_LENGTH = 6;
const SHIFT_STEP = Math.PI / 12;

export interface CSSAngleEditorData {
  angle: Angle;
  onAngleUpdate?: (angle: Angle) => void;
  /** Paints the face of the clock. */
  background: string;
}

/** A clock on which an angle is set with the pointer or the wheel. */
export class CSSAngleEditor extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #moveThrottler = new Throttler(16.67);
  #data: CSSAngleEditorData = {angle: {value: 0, unit: 'rad'}, background: ''};
  #clockRadius = 38.5;
  #dials: TemplateResult[] | undefined;
  #drag: AbortController | undefined;

  constructor() {
    super();
    adoptStyles(this.#shadow, styles);
  }

  connectedCallback(): void {
    // Set here rather than in the constructor, since document.createElement refuses a custom
    // element whose constructor adds attributes such as style.
    this.style.setProperty('--clock-dial-length', `${DIAL_LENGTH}px`);
  }

  disconnectedCallback(): void {
    this.#endDrag();
  }

  set data(data: CSSAngleEditorData) {
    this.#data = data;
    this.#render();
  }

  #updateFromPointer({clientX, clientY, shiftKey}: MouseEvent): void {
    // A throttled move can run after the element has left the page, where the clock's box would be
    // all zeros.
    if (!this.isConnected) {
      return;
    }
    const {left, top, width} = this.#shadow.querySelector('.clock')!.getBoundingClientRect();
    this.#clockRadius = width / 2;
    // Up gives 0 and angles grow clockwise: a pointer straight right of the centre gives atan2(1,
    // 0) = π/2, so π - π/2 = π/2, and one straight left gives 3π/2.
    const radians = Math.PI - Math.atan2(clientX - left - width / 2, clientY - top - width / 2);
    // Shift rounds to steps of 15 degrees: 50 becomes 45.
    const snapped = shiftKey ? Math.round(radians / SHIFT_STEP) * SHIFT_STEP : radians;
    this.#data.onAngleUpdate?.(getAngleFromRadians(snapped, this.#data.angle.unit));
  }

  #onMouseDown(event: MouseEvent): void {
    event.stopPropagation();
    this.#updateFromPointer(event);
    this.#endDrag();
    this.#drag = new AbortController();
    // Capturing on the document keeps the drag alive outside the clock and ahead of handlers
    // deeper in the page that stop the events.
    const options = {capture: true, signal: this.#drag.signal};
    this.ownerDocument.addEventListener(
      'mousemove',
      move => {
        if (move.buttons === 1) {
          move.preventDefault();
          void this.#moveThrottler.schedule(async () => this.#updateFromPointer(move));
        }
      },
      options,
    );
    this.ownerDocument.addEventListener('mouseup', () => this.#endDrag(), options);
    this.#shadow.querySelector('.editor')?.classList.add('interacting');
  }

  #endDrag(): void {
    this.#drag?.abort();
    this.#shadow.querySelector('.editor')?.classList.remove('interacting');
  }

  #onWheel(event: WheelEvent): void {
    const {angle, onAngleUpdate} = this.#data;
    if (onAngleUpdate) {
      const next = getNewAngleFromEvent(angle, event);
      if (next) {
        onAngleUpdate(next);
      }
      // Keeps the page from scrolling even when the event gives no step.
      event.preventDefault();
    }
  }

  #render(): void {
    const {angle, background} = this.#data;
    const placed = (at: Angle, radius: number) => Directives.styleMap({transform: handTransform(at, radius)});
    // Built on the first render and then reused: with a radius of 38.5 the dials sit 29.5px from
    // the centre.
    this.#dials ??= [0, 45, 90, 135, 180, 225, 270, 315].map(
      value =>
        html`<span class="dial" style=${placed({value, unit: 'deg'}, this.#clockRadius - DIAL_LENGTH - 3)}></span>`,
    );
    const jslog = VisualLogging.dialog('cssAngleEditor').track({
      click: true,
      drag: true,
      resize: true,
      keydown: 'Enter|Escape',
    });
    render(
      html`<div class="editor" jslog=${jslog}>
        <span class="pointer"></span>
        <div class="clock" style=${Directives.styleMap({background})} @mousedown=${this.#onMouseDown} @wheel=${this.#onWheel}>
          ${this.#dials}
          <div class="hand" style=${placed(angle, this.#clockRadius / 2)}></div>
          <span class="center"></span>
        </div>
      </div>`,
      this.#shadow,
      {host: this},
    );
  }
}

customElements.define('rorezuvu-css-angle-editor', CSSAngleEditor);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-css-angle-editor': CSSAngleEditor;
  }
}
