/*
 * Lets a user edit the offsets, blur, spread and type of one shadow through text fields, sliders,
 * two buttons and a square pad for both offsets. The shadow's values live in the model: controls
 * write to it, refresh what shows the value, and a ShadowChanged event follows. Text is applied
 * while it's typed if it parses, and is completed or marked invalid when the field is left.
 * Sliders and pad work on bare amounts and keep each length's unit. The owner must call setModel
 * before showing the widget, because showing reads the model.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {keyIsArrowKey} from '#core/platform/KeyboardUtilities.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import {createInput, createLabel, createSlider} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Point} from '#ui/legacy/dom/Geometry.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {createReplacementString} from '#ui/legacy/editing/ValueStepping.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {CSSLength} from './CSSLength.ts';
import styles from './cssShadowEditor.css?inline';
import fieldStyles from './editorFields.css?inline';

const UIStrings = {
  type: 'Type',
  xOffset: 'X offset',
  yOffset: 'Y offset',
  blur: 'Blur',
  spread: 'Spread',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/inline_editor/CSSShadowEditor', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** One shadow as the editor reads and changes it. A part that is absent reads as zero. */
export interface CSSShadowModel {
  isBoxShadow(): boolean;
  inset(): boolean;
  offsetX(): CSSLength;
  offsetY(): CSSLength;
  blurRadius(): CSSLength;
  spreadRadius(): CSSLength;
  setInset(inset: boolean): void;
  setOffsetX(length: CSSLength): void;
  setOffsetY(length: CSSLength): void;
  setBlurRadius(length: CSSLength): void;
  setSpreadRadius(length: CSSLength): void;
}

export interface CSSShadowEditorEvents {
  /**
   * Carries the edited model itself, already changed, not a copy.
   */
  ShadowChanged: CSSShadowModel;
}

interface Field {
  row: HTMLElement;
  input: HTMLInputElement;
  /**
   * Absent for the offsets, whose position is drawn on the pad instead.
   */
  slider?: HTMLInputElement;
  get(): CSSLength;
  set(length: CSSLength): void;
}

/**
 * The largest amount the sliders and the pad can set, in whatever unit the length has; typed text
 * may go beyond it.
 */
const RANGE = 20;
const PAD_SIZE = 88;
const THUMB_RADIUS = 6;
/**
 * 88 / 2 - 6 = 38, so the thumb stays whole inside the canvas at the far end.
 */
const PAD_REACH = PAD_SIZE / 2 - THUMB_RADIUS;
/**
 * Directions through the centre that Shift snaps to: both axes and both diagonals.
 */
const SNAP_LINES = [new Point(0, -1), new Point(1, -1), new Point(1, 0), new Point(1, 1)];

/** Edits one shadow of a box-shadow or text-shadow. */
export class CSSShadowEditor extends eventMixin<CSSShadowEditorEvents, typeof VBox>(VBox) {
  readonly #typeRow: HTMLElement;
  readonly #outsetButton: HTMLElement;
  readonly #insetButton: HTMLElement;
  readonly #x: Field;
  readonly #y: Field;
  readonly #blur: Field;
  readonly #spread: Field;
  readonly #pad: HTMLCanvasElement;
  #model!: CSSShadowModel;
  /** The field with typed text that hasn't been applied yet. */
  #changedField: Field | null = null;

  constructor() {
    super(true);
    this.registerRequiredCSS(fieldStyles, styles);
    const content = this.contentElement;
    content.tabIndex = 0;
    this.setDefaultFocusedElement(content);
    content.setAttribute(
      'jslog',
      `${VisualLogging.dialog('cssShadowEditor').parent('mapped').track({keydown: 'Enter|Escape'})}`,
    );

    this.#typeRow = content.createChild('div', 'shadow-editor-field');
    this.#typeRow.append(createLabel(i18nString(UIStrings.type), 'shadow-editor-label'));
    this.#outsetButton = this.#addTypeButton('Outset', 'shadow-editor-button-left', false);
    this.#insetButton = this.#addTypeButton('Inset', 'shadow-editor-button-right', true);

    this.#x = this.#addField(i18nString(UIStrings.xOffset), 'x-offset', 'offsetX', 'setOffsetX');
    this.#y = this.#addField(i18nString(UIStrings.yOffset), 'y-offset', 'offsetY', 'setOffsetY');
    this.#blur = this.#addField(i18nString(UIStrings.blur), 'blur', 'blurRadius', 'setBlurRadius');
    this.#spread = this.#addField(i18nString(UIStrings.spread), 'spread', 'spreadRadius', 'setSpreadRadius');
    this.#blur.row.classList.add('shadow-editor-blur-field');
    this.#addSlider(this.#blur, 'blur');
    this.#addSlider(this.#spread, 'spread');

    this.#pad = this.#x.row.createChild('canvas', 'shadow-editor-2D-slider');
    this.#pad.width = this.#pad.height = PAD_SIZE;
    this.#pad.tabIndex = -1;
    this.#pad.setAttribute(
      'jslog',
      `${VisualLogging.slider('xy').track({click: true, drag: true, keydown: 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight'})}`,
    );
    installDragHandle(
      this.#pad,
      event => this.#onPadPress(event),
      event => this.#onPadDrag(event),
      null,
      'default',
    );
    this.#pad.addEventListener('keydown', event => this.#onPadKey(event));
    this.#pad.addEventListener('blur', () => this.#drawPad(false));
  }

  setModel(model: CSSShadowModel): void {
    this.#model = model;
    // A text-shadow has neither an inset keyword nor a spread, so both rows are hidden.
    this.#typeRow.classList.toggle('hidden', !model.isBoxShadow());
    this.#spread.row.classList.toggle('hidden', !model.isBoxShadow());
    this.updateUI();
  }

  override wasShown(): void {
    super.wasShown();
    // Drawn again because a canvas outside the document has no computed colours to paint with.
    this.updateUI();
  }

  updateUI(): void {
    this.#updateButtons();
    for (const field of [this.#x, this.#y, this.#blur, this.#spread]) {
      this.#showText(field);
      this.#showPosition(field);
    }
  }

  #addTypeButton(text: string, className: string, inset: boolean): HTMLElement {
    const button = this.#typeRow.createChild('button', className);
    button.textContent = text;
    button.addEventListener('click', () => {
      if (this.#model.inset() !== inset) {
        this.#model.setInset(inset);
        this.#updateButtons();
        this.#announce();
      }
    });
    return button;
  }

  #addField(
    label: string,
    context: string,
    getter: 'offsetX' | 'offsetY' | 'blurRadius' | 'spreadRadius',
    setter: 'setOffsetX' | 'setOffsetY' | 'setBlurRadius' | 'setSpreadRadius',
  ): Field {
    const row = this.contentElement.createChild('div', 'shadow-editor-field');
    const input = createInput('shadow-editor-text-input', 'text');
    input.setAttribute('jslog', `${VisualLogging.value(context).track({change: true, keydown: 'ArrowUp|ArrowDown'})}`);
    row.append(createLabel(label, 'shadow-editor-label', input), input);
    // The model is looked up at each call, so the fields follow a later setModel without being
    // rebuilt.
    const field: Field = {row, input, get: () => this.#model[getter](), set: length => this.#model[setter](length)};
    input.addEventListener('input', () => this.#onTyped(field));
    input.addEventListener('blur', () => this.#onLeft(field));
    input.addEventListener('keydown', event => this.#onStep(field, event));
    input.addEventListener('wheel', event => this.#onStep(field, event));
    return field;
  }

  #addSlider(field: Field, context: string): void {
    const slider = createSlider(0, RANGE, -1);
    slider.setAttribute('jslog', `${VisualLogging.slider(context).track({click: true, drag: true})}`);
    slider.addEventListener('input', () => {
      this.#setAmount(field, slider.valueAsNumber);
      this.#announce();
    });
    field.slider = field.row.appendChild(slider);
  }

  #announce(): void {
    this.dispatchEventToListeners('ShadowChanged', this.#model);
  }

  #updateButtons(): void {
    for (const button of [this.#outsetButton, this.#insetButton]) {
      const enabled = (button === this.#insetButton) === this.#model.inset();
      button.classList.toggle('enabled', enabled);
      ARIAUtils.setPressed(button, enabled);
    }
  }

  #showText({input, get}: Field): void {
    input.value = get().asCSSText();
    input.classList.remove('invalid');
  }

  #showPosition({slider, get}: Field): void {
    if (slider) {
      // Setting the value from code fires no input event, so this doesn't write back to the model.
      slider.value = String(get().amount);
    } else {
      this.#drawPad(false);
    }
  }

  /**
   * Keeps the unit: 2em set to 3 becomes 3em, while a unitless 0 set to 3 becomes 3px. It sends no
   * event, so a pad drag can set both offsets and announce once.
   */
  #setAmount(field: Field, amount: number): void {
    field.set(new CSSLength(amount, field.get().unit || 'px'));
    this.#showText(field);
  }

  /**
   * CSS forbids a negative blur radius; offsets and spread may be negative.
   */
  #isRefused(field: Field, length: CSSLength): boolean {
    return field === this.#blur && length.amount < 0;
  }

  #onTyped(field: Field): void {
    this.#changedField = field;
    field.input.classList.remove('invalid');
    const length = CSSLength.parse(field.input.value);
    // Half-typed text such as 12 without a unit leaves the model at its last good value. The input
    // isn't rewritten here, which would disturb the typing.
    if (length && !this.#isRefused(field, length)) {
      field.set(length);
      this.#showPosition(field);
      this.#announce();
    }
  }

  /**
   * Finishes typed text: an empty field becomes 0, 12 becomes 12px and a blur of -3px becomes 0.
   * Text that still doesn't parse stays in the field, marked invalid, and the model keeps its
   * value. Leaving a field where nothing was typed does nothing, so no needless event goes out.
   */
  #onLeft(field: Field): void {
    if (this.#changedField !== field) {
      return;
    }
    this.#changedField = null;
    const text = field.input.value.trim();
    const length = text ? (CSSLength.parse(text) ?? CSSLength.parse(`${text}px`)) : CSSLength.zero();
    if (!length) {
      field.input.classList.add('invalid');
      return;
    }
    field.set(this.#isRefused(field, length) ? CSSLength.zero() : length);
    this.#showText(field);
    this.#showPosition(field);
    this.#announce();
  }

  /**
   * Steps the number in the text on a key or wheel event. A blur of 0px stepped down to -1px is
   * refused, so the field shows 0px. Events that give no valid length pass through untouched,
   * which leaves ordinary typing working. Since a value set from code fires no input event,
   * #onTyped is called directly.
   */
  #onStep(field: Field, event: Event): void {
    const stepped = createReplacementString(
      field.input.value,
      event,
      (prefix, number, suffix) => `${prefix}${number}${suffix || 'px'}`,
    );
    const length = stepped && CSSLength.parse(stepped);
    if (length) {
      field.input.value = (this.#isRefused(field, length) ? new CSSLength(0, length.unit) : length).asCSSText();
      field.input.select();
      this.#onTyped(field);
      event.consume(true);
    }
  }

  /** From the centre of the pad. */
  #thumbPosition(): Point {
    // One unit is 38 / 20 = 1.9px, so an offset of 10 lies 19px from the centre. Units are
    // ignored: 10em lands in the same place.
    return withinPad(new Point(this.#x.get().amount, this.#y.get().amount).scale(PAD_REACH / RANGE));
  }

  #pointerPosition({clientX, clientY}: MouseEvent): Point {
    const {left, top, width, height} = this.#pad.getBoundingClientRect();
    return new Point(clientX - left - width / 2, clientY - top - height / 2);
  }

  #drawPad(withHalo: boolean): void {
    const context = this.#pad.getContext('2d');
    if (!context) {
      throw new Error('Unable to obtain canvas context');
    }
    const half = PAD_SIZE / 2;
    const {x, y} = this.#thumbPosition();
    const style = getComputedStyle(this.#pad);
    // Clears the pixels and also the transform, dash and alpha left by the last drawing; without
    // it the translation would add up.
    context.reset();
    context.translate(half, half);
    context.strokeStyle = style.borderTopColor;
    context.setLineDash([1, 1]);
    context.stroke(new Path2D(`M0 ${-half}V${half}M${-half} 0H${half}`));
    context.setLineDash([]);
    context.strokeStyle = context.fillStyle = style.color;
    context.lineWidth = 2;
    context.stroke(new Path2D(`M0 0L${x} ${y}`));
    const drawDisc = (radius: number, alpha: number): void => {
      context.globalAlpha = alpha;
      context.beginPath();
      context.arc(x, y, radius, 0, 2 * Math.PI);
      context.fill();
    };
    if (withHalo) {
      drawDisc(THUMB_RADIUS + 2, 0.4);
    }
    drawDisc(THUMB_RADIUS, 1);
  }

  #onPadPress(event: MouseEvent): boolean {
    this.#pad.focus();
    this.#drawPad(true);
    // A press on the thumb itself keeps the offsets as they are; elsewhere the thumb jumps to the
    // pointer.
    if (this.#pointerPosition(event).distanceTo(this.#thumbPosition()) >= THUMB_RADIUS) {
      this.#onPadDrag(event);
    }
    return true;
  }

  #onPadDrag(event: MouseEvent): void {
    const pointer = this.#pointerPosition(event);
    // With the pointer at (30, 10) the horizontal axis is nearest, 10px away against 14 for the
    // closer diagonal, so the snapped point is (30, 0) and the offsets become 16 and 0.
    const snapped = SNAP_LINES.map(line => pointer.projectOn(line)).reduce((best, point) =>
      point.distanceTo(pointer) < best.distanceTo(pointer) ? point : best,
    );
    const {x, y} = withinPad(event.shiftKey ? snapped : pointer).scale(RANGE / PAD_REACH);
    // Without Shift, Alt holds the x offset and the Ctrl-equivalent key holds the y offset.
    if (event.shiftKey || !event.altKey) {
      this.#setAmount(this.#x, Math.round(x));
    }
    if (event.shiftKey || !KeyboardShortcut.eventHasCtrlEquivalentKey(event)) {
      this.#setAmount(this.#y, Math.round(y));
    }
    this.#drawPad(true);
    this.#announce();
  }

  #onPadKey(event: KeyboardEvent): void {
    if (!keyIsArrowKey(event.key)) {
      return;
    }
    event.consume(true);
    const field = event.key === 'ArrowLeft' || event.key === 'ArrowRight' ? this.#x : this.#y;
    const {amount} = field.get();
    // ArrowDown adds, because CSS y offsets grow downwards. At 20 a further ArrowRight is clamped
    // back to 20 and nothing is sent.
    const next = clamp(amount + (event.key === 'ArrowRight' || event.key === 'ArrowDown' ? 1 : -1), -RANGE, RANGE);
    if (next !== amount) {
      this.#setAmount(field, next);
      this.#drawPad(true);
      this.#announce();
    }
  }
}

/** Moves a point outside the pad to its edge, keeping the direction. */
function withinPad(point: Point): Point {
  // The pad is square, so the larger coordinate decides: (76, 38) is scaled by 38 / 76 to (38,
  // 19).
  const reach = Math.max(Math.abs(point.x), Math.abs(point.y));
  return reach > PAD_REACH ? point.scale(PAD_REACH / reach) : point;
}
