/*
 * Defines a custom element that shows a time span's duration with an editable label, and the two
 * events by which it reports to its owner. The constructor renders the markup once; afterwards the
 * setters and input handlers work on that same DOM. Typing stores the label and dispatches a
 * change event, while Enter or Escape with an empty label dispatches a removal event. The owner
 * sets the canvas rectangle and the duration first and then calls updateLabelPositioning, which
 * measures the element as laid out.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {formatMicroSecondsTime} from '#core/i18n/TimeUtilities.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './timeRangeOverlay.css?inline';

const UIStrings = {timeRange: 'Time range'} as const;
const str_ = i18n.registerUIStrings('panels/timeline/overlays/components/TimeRangeOverlay', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The space between a label and the edge of the canvas. */
export const CANVAS_MARGIN = 9;

export class TimeRangeLabelChangeEvent extends Event {
  static readonly eventName = 'timerangelabelchange';
  readonly newLabel: string;

  /**
   * Created without options, so the event doesn't bubble: a listener has to be on the overlay
   * element itself.
   */
  constructor(newLabel: string) {
    super(TimeRangeLabelChangeEvent.eventName);
    this.newLabel = newLabel;
  }
}

export class TimeRangeRemoveEvent extends Event {
  static readonly eventName = 'timerangeremoveevent';

  constructor() {
    super(TimeRangeRemoveEvent.eventName);
  }
}

/** A band over a span of time with its duration and the user's label, which it keeps inside the canvas. */
export class TimeRangeOverlay extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #block: HTMLElement;
  readonly #field: HTMLElement;
  readonly #durationElement: HTMLElement;
  #label: string;
  #duration: Micro | null = null;
  #canvasRect: DOMRect | null = null;
  /** A range without a label asks for one while it is being drawn, but doesn't hold the focus captive. */
  #wantsFocus = true;

  constructor(label: string) {
    super();
    this.#label = label;
    adoptStyles(this.#shadow, styles);
    render(
      html`<span class="range-container" role="region" aria-label=${i18nString(UIStrings.timeRange)}>
        <span
          class="label-text"
          role="textbox"
          jslog=${VisualLogging.textField('timeline.annotations.time-range-label-input').track({keydown: true, click: true})}
          @focusout=${() => this.#setEditable(!this.#label)}
          @keydown=${(event: KeyboardEvent) => this.#onKeyDown(event)}
          @input=${() => this.#commit()}></span>
        <span class="duration"></span>
      </span>`,
      this.#shadow,
    );
    this.#block = this.#shadow.querySelector('.range-container')!;
    this.#field = this.#shadow.querySelector('.label-text')!;
    this.#durationElement = this.#shadow.querySelector('.duration')!;
    this.#field.textContent = label;
    this.#field.ariaLabel = label || i18nString(UIStrings.timeRange);
    this.#setEditable(!label);
    this.#block.addEventListener('dblclick', () => {
      // A span that isn't editable can't take the focus, so this comes before the call of focus().
      this.#setEditable(true);
      this.#field.focus();
    });
  }

  isUnnamed(): boolean {
    return !this.#label;
  }

  set canvasRect(rect: DOMRect | null) {
    // Null keeps the last known rectangle, so positioning goes on with that one.
    this.#canvasRect = rect ?? this.#canvasRect;
  }

  set duration(duration: Micro | null) {
    // Setting the same duration on every redraw must not ask for the focus again.
    if (duration !== this.#duration) {
      this.#duration = duration;
      this.#durationElement.textContent = duration ? formatMicroSecondsTime(duration) : '';
      this.#wantsFocus = true;
    }
  }

  #setEditable(isEditable: boolean): void {
    this.#field.contentEditable = isEditable ? 'plaintext-only' : 'false';
  }

  /**
   * Trimming only decides whether the field counts as empty: " a " is stored with its spaces,
   * while mere blanks are stored as no label.
   */
  #commit(): void {
    // An emptied field keeps a line break.
    const label = this.#field.textContent?.trim() ? this.#field.textContent : '';
    if (label !== this.#label) {
      this.#label = label;
      this.#field.ariaLabel = label;
      this.dispatchEvent(new TimeRangeLabelChangeEvent(label));
    }
  }

  #onKeyDown(event: KeyboardEvent): void {
    // While an input method is composing, these keys belong to it and must neither end the editing
    // nor remove the range.
    if ((event.key === 'Enter' || event.key === 'Escape') && !event.isComposing) {
      event.consume(true);
      // Fires focusout, which locks a labelled field again and leaves an empty one editable.
      this.#field.blur();
      if (!this.#label) {
        this.dispatchEvent(new TimeRangeRemoveEvent());
      }
    }
  }

  updateLabelPositioning(): void {
    const canvas = this.#canvasRect;
    if (!canvas) {
      return;
    }
    const {classList, style} = this.#block;
    const range = this.getBoundingClientRect();
    // The part of the range on the canvas, less the margin: a range from 50 to 200 on a canvas
    // from 100 to 500 gives 200 - 100 - 9 = 91.
    const visibleWidth = Math.min(range.right, canvas.right) - Math.max(range.left, canvas.left) - CANVAS_MARGIN;
    const durationWidth = this.#durationElement.getBoundingClientRect().width;
    // Without a duration or a label, or during editing, the block stays visible however narrow the
    // range is; only leaving the canvas hides it.
    const isNeeded = !durationWidth || !this.#label || this.#shadow.activeElement === this.#field;
    const isOutside = range.right < canvas.left || range.left > canvas.right;
    // A hidden block returns here with its wish for the focus intact, so it can still get it once
    // it is visible.
    if (classList.toggle('labelHidden', isOutside || (!isNeeded && visibleWidth <= durationWidth))) {
      return;
    }
    const {width} = this.#block.getBoundingClientRect();
    const left = range.left + (range.width - width) / 2;
    const isOffLeft = classList.toggle('offScreenLeft', left < canvas.left);
    // The left side wins if the block sticks out on both, so the two classes are never set
    // together.
    const isOffRight = classList.toggle('offScreenRight', !isOffLeft && left + width > canvas.right);
    // With the range starting at 50 and the canvas at 100 the margin is 100 - 50 + 9 = 59px.
    style.marginLeft = isOffLeft ? `${canvas.left - range.left + CANVAS_MARGIN}px` : '0';
    style.marginRight = isOffRight ? `${range.right - canvas.right + CANVAS_MARGIN}px` : '0';

    if (this.#wantsFocus && !this.#label && durationWidth) {
      this.#field.focus({preventScroll: true});
    }
    // Cleared even if the focus was not taken; the next change of the duration sets it again.
    this.#wantsFocus = false;
  }
}

customElements.define('rorezuvu-time-range-overlay', TimeRangeOverlay);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-time-range-overlay': TimeRangeOverlay;
  }
  interface HTMLElementEventMap {
    timerangelabelchange: TimeRangeLabelChangeEvent;
  }
}
