/*
 * Shows a swatch for an angle and lets the user change the value with a clock or the arrow keys,
 * or step through the units with a shift-click. The element reports edits as events that carry the
 * new CSS text. An AbortController doubles as the open state: while it is set the clock is
 * rendered, and aborting it removes the listeners that close the clock. State changes go through
 * #render, which draws synchronously, so popOver can measure the clock right after it.
 */
import {isEnterOrSpaceKey} from '#core/platform/KeyboardUtilities.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import {
  type Angle,
  type AngleUnit,
  convertAngleUnit,
  getNewAngleFromEvent,
  getNextUnit,
  parseText,
  roundAngleByUnit,
} from './CSSAngleUtils.ts';
import './CSSAngleEditor.ts';
import './CSSAngleSwatch.ts';
import styles from './cssAngle.css?inline';

/**
 * Created without options, so these events neither bubble nor cross shadow boundaries; listeners
 * belong on the element itself.
 */
class AngleEvent<T> extends Event {
  readonly data: T;

  constructor(name: string, data: T) {
    super(name);
    this.data = data;
  }
}

export class PopoverToggledEvent extends AngleEvent<{open: boolean}> {
  static readonly eventName = 'popovertoggled';

  constructor(open: boolean) {
    super(PopoverToggledEvent.eventName, {open});
  }
}

export class ValueChangedEvent extends AngleEvent<{value: string}> {
  static readonly eventName = 'valuechanged';

  constructor(value: string) {
    super(ValueChangedEvent.eventName, {value});
  }
}

export class UnitChangedEvent extends AngleEvent<{value: string}> {
  static readonly eventName = 'unitchanged';

  constructor(value: string) {
    super(UnitChangedEvent.eventName, {value});
  }
}

/** An angle in a CSS value: a swatch in front of the element's children that opens a clock. */
export class CSSAngle extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #angle: Angle = {value: 0, unit: 'rad'};
  /**
   * The unit for the next edit. It may differ from the unit of #angle after displayNextUnit, which
   * leaves #angle alone.
   */
  #displayedUnit: AngleUnit = 'rad';
  #propertyValue = '';
  #containingPane: Element | null = null;
  /** Set while the clock is open. */
  #closers: AbortController | null = null;
  #position = {top: '', left: ''};

  constructor() {
    super();
    adoptStyles(this.#shadow, styles);
  }

  set data({angleText, containingPane}: {angleText: string; containingPane: Element | null}) {
    // Text that is not an angle is ignored as a whole: the former angle, unit and pane stay in
    // place.
    const angle = parseText(angleText);
    if (angle) {
      this.#angle = angle;
      this.#displayedUnit = angle.unit;
      this.#containingPane = containingPane;
      this.#render();
    }
  }

  disconnectedCallback(): void {
    this.#closers?.abort();
  }

  popOver(): void {
    const swatch = this.#shadow.querySelector('rorezuvu-css-angle-swatch');
    // Without a pane or a rendered swatch there is nothing to attach the clock to, and a second
    // call while it is open would add the listeners twice.
    if (!this.#containingPane || !swatch || this.#closers) {
      return;
    }
    this.dispatchEvent(new PopoverToggledEvent(true));
    this.#closers = new AbortController();
    const {signal} = this.#closers;
    this.ownerDocument.addEventListener('mousedown', () => this.minify(), {signal});
    this.#containingPane.addEventListener('scroll', () => this.minify(), {signal});
    // The first render at 0, 0 exists to be measured. If that box turns out to start at y = 20 and
    // the swatch ends at y = 120, the clock needs a top of 100px to sit right below the swatch.
    this.#position = {top: '0', left: '0'};
    this.#render();
    // A fixed box may be positioned by any ancestor with containment, so its origin is measured.
    const origin = this.#shadow.querySelector('.popover')!.getBoundingClientRect();
    const {bottom, left} = swatch.getBoundingClientRect();
    this.#position = {top: `${bottom - origin.top}px`, left: `${left - origin.left}px`};
    this.#render();
    // The focus brings the arrow keys and Escape to #onKeyDown, and losing it closes the clock.
    this.#shadow.querySelector<HTMLElement>('.css-angle')?.focus();
  }

  /**
   * Does nothing when the clock is closed, which matters because one closing can call this
   * repeatedly: the blur after Escape triggers focusout, which ends up here again.
   */
  minify(): void {
    if (this.#closers) {
      this.#closers.abort();
      this.#closers = null;
      this.dispatchEvent(new PopoverToggledEvent(false));
      this.#render();
    }
  }

  /** Sets what the face of the clock shows: the gradient or colour that the angle is part of. */
  updateProperty(value: string): void {
    this.#propertyValue = value;
    this.#render();
  }

  updateAngle(angle: Angle): void {
    // Edits are stored in the displayed unit, whatever unit they arrive in: half a turn becomes
    // 180deg while degrees are shown.
    this.#angle = roundAngleByUnit(convertAngleUnit(angle, this.#displayedUnit));
    this.dispatchEvent(new ValueChangedEvent(`${this.#angle.value}${this.#angle.unit}`));
    this.#render();
  }

  displayNextUnit(): void {
    this.#displayedUnit = getNextUnit(this.#displayedUnit);
    // Converts from #angle, not from the previous result, so rounding errors do not add up while
    // stepping through the units.
    const {value, unit} = roundAngleByUnit(convertAngleUnit(this.#angle, this.#displayedUnit));
    this.dispatchEvent(new UnitChangedEvent(`${value}${unit}`));
  }

  #onSwatchClick(event: MouseEvent): void {
    event.stopPropagation();
    // An open clock is closed even on a shift-click; the unit changes just while it is closed.
    if (this.#closers) {
      this.minify();
    } else if (event.shiftKey) {
      this.displayNextUnit();
    } else {
      this.popOver();
    }
  }

  #onKeyDown(event: KeyboardEvent): void {
    if (!this.#closers) {
      if (isEnterOrSpaceKey(event)) {
        event.consume(true);
        this.popOver();
      }
      return;
    }
    if (event.key === 'Escape') {
      event.stopPropagation();
      this.minify();
      (this.#shadow.activeElement as HTMLElement | null)?.blur();
    } else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      // The angle is converted first, so that the key's step applies to the unit on display. The
      // assertion relies on the check for the two arrow keys above.
      this.updateAngle(getNewAngleFromEvent(convertAngleUnit(this.#angle, this.#displayedUnit), event)!);
      event.consume(true);
    }
  }

  #render(): void {
    const angle = this.#angle;
    const stop = (event: Event): void => event.stopPropagation();
    // A value with a url() is not used as the background, so the clock does not load the image.
    const background = /url\(/i.test(this.#propertyValue) ? '' : this.#propertyValue;
    const clock = this.#closers
      ? html`<rorezuvu-css-angle-editor class="popover popover-css-angle" style=${Directives.styleMap(this.#position)}
          .data=${{angle, background, onAngleUpdate: (next: Angle) => this.updateAngle(next)}}></rorezuvu-css-angle-editor>`
      : nothing;
    // The swatch stops mousedown, or the document listener would close the clock and the click
    // that follows would open it again. The host option makes this element the receiver of the
    // handlers, which are passed unbound.
    render(
      html`<div class="css-angle" tabindex="-1" @focusout=${this.minify} @keydown=${this.#onKeyDown}><span
        class="preview"><rorezuvu-css-angle-swatch .data=${{angle}} @click=${this.#onSwatchClick} @mousedown=${stop}
        @dblclick=${stop}></rorezuvu-css-angle-swatch><slot></slot></span>${clock}</div>`,
      this.#shadow,
      {host: this},
    );
  }
}

customElements.define('rorezuvu-css-angle', CSSAngle);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-css-angle': CSSAngle;
  }
}

declare global {
  interface HTMLElementEventMap {
    popovertoggled: PopoverToggledEvent;
    valuechanged: ValueChangedEvent;
    unitchanged: UnitChangedEvent;
  }
}
