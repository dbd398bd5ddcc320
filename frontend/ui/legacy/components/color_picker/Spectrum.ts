/*
 * Shows the colour picker and turns every way of choosing a colour into one announced text. The
 * area and the sliders change single channels through #setChannels, while fields, palettes, menu
 * and eye dropper hand whole colours to #setColor. Both store the state and end in #update, which
 * informs the contrast part, redraws, and rewrites the fields or announces the text depending on
 * the source of the change. The HSV channels place the handles, while the exact colour and its
 * text are kept beside them so that a given colour is not altered by conversion. Showing and
 * hiding the widget connect and release the contrast information and the eye dropper.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import * as Color from '#core/common/color/Color.ts';
import type {ColorFormat, ColorValue} from '#core/common/color/ColorFormat.ts';
import {hsva2rgba, type Quadruple, rgb2hsv} from '#core/common/color/ColorFormulas.ts';
import {ColorFunction, Legacy} from '#core/common/color/ColorValues.ts';
import type {ContrastInfo} from '#core/common/color/ContrastInfo.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {keyIsArrowKey} from '#core/platform/KeyboardUtilities.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import {SrgbOverlay} from '#ui/components/srgb_overlay/SrgbOverlay.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {createInput} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createReplacementString} from '#ui/legacy/editing/ValueStepping.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ContrastDetails, type ContrastDetailsOwner} from './ContrastDetails.ts';
import {ContrastOverlay} from './ContrastOverlay.ts';
import {CopySwatch} from './CopySwatch.ts';
import {colorFormatSpec, isWideFormat, type PickerFormat, pickerFormat, writeColor} from './colorFormatSpec.ts';
import {FormatPickerContextMenu} from './FormatPickerContextMenu.ts';
import type {Palette} from './Palette.ts';
import {createSwitcher, PaletteView, type PaletteViewOwner} from './PaletteView.ts';
import {ScreenColorPicker} from './ScreenColorPicker.ts';
import styles from './spectrum.css?inline';

const UIStrings = {
  /** @example {c} PH1 */
  toggleColorPicker: 'Eye dropper [{PH1}]',
  changeHue: 'Change hue',
  changeAlpha: 'Change alpha',
  changeColorFormat: 'Change color format',
  /** @example {R} PH1 @example {RGBA} PH2 */
  sInS: '{PH1} in {PH2}',
  pressArrowKeysMessage:
    'Press arrow keys with or without modifiers to move swatch position. Arrow key with Shift key moves position largely, with Ctrl key it is less and with Alt key it is even less',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/color_picker/Spectrum', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Indexes into the HSV quadruple, whose four entries all run from 0 to 1, hue included.
 */
const [HUE, SATURATION, VALUE, ALPHA] = [0, 1, 2, 3];
const ARROWS = 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight';

export interface SpectrumEvents {
  /** The text to write into the document. */
  ColorChanged: string;
  /**
   * Sent after the new height is set on the content, so a listener can measure or lay out at once.
   */
  SizeChanged: undefined;
}

/** "Input": typed into a field, which must not be rewritten. "Model": set by the owner, who need not be told. */
export type ChangeSource = 'Input' | 'Model' | 'Other';

interface ColorChange {
  /** The exact text to announce instead of the colour written in the format. */
  text?: string;
  name?: string;
  /**
   * Left out, the picker keeps the format it has. This is how a pasted or screen-picked colour
   * takes on the current notation in the fields.
   */
  format?: ColorFormat;
  source?: ChangeSource;
}

/** The colour picker. */
export class Spectrum
  extends eventMixin<SpectrumEvents, typeof VBox>(VBox)
  implements PaletteViewOwner, ContrastDetailsOwner
{
  readonly #area: HTMLElement;
  readonly #dragger: HTMLElement;
  readonly #hueTrack: HTMLElement;
  readonly #alphaTrack: HTMLElement;
  readonly #copySwatch: CopySwatch;
  readonly #valueFields: HTMLElement;
  readonly #valueInputs: HTMLInputElement[];
  readonly #valueLabels: HTMLElement;
  readonly #hexField: HTMLElement;
  readonly #hexInput: HTMLInputElement;
  readonly #srgbOverlay = new SrgbOverlay();
  readonly #eyeDropperToggle: ToolbarToggle;
  readonly #eyeDropper = new ScreenColorPicker(
    color => this.colorSelected(color),
    on => this.#eyeDropperToggle.setToggled(on),
  );
  /**
   * Present only if the owner passed contrast information. The three parts are made together, so
   * one check of this field covers them all.
   */
  readonly #contrast?: {info: ContrastInfo; overlay: ContrastOverlay; details: ContrastDetails};
  readonly #palettes: PaletteView;
  /**
   * Hue, saturation, value and alpha as the handles show them. The same numbers mean a Display P3
   * colour in a wide format and an sRGB colour in the others, so they can only be read together
   * with #format.
   */
  #hsv: Quadruple = [0, 0, 0, 1];
  /** The colour exactly as it was set. Cleared when the user moves the area or a slider. */
  #exactColor: ColorValue | null = null;
  #format: PickerFormat = 'rgb';
  /**
   * The text to announce word for word. While it is empty, colorString writes the current colour
   * in #format instead.
   */
  #text = '';
  #name: string | undefined;
  #isMenuOpen = false;

  constructor(contrastInfo?: ContrastInfo | null) {
    super(true);
    this.registerRequiredCSS(styles);
    const content = this.contentElement;
    content.tabIndex = 0;
    content.setAttribute(
      'jslog',
      `${VisualLogging.dialog('colorPicker').parent('mapped').track({keydown: 'Enter|Escape'})}`,
    );
    // Opening a menu takes the focus away from the picker. Stopping the event here keeps ancestors
    // from seeing that as the user leaving, which matters for a popover that closes on lost focus.
    content.addEventListener('focusout', event => this.#isMenuOpen && event.stopImmediatePropagation());

    this.#area = content.createChild('div', 'spectrum-color');
    this.#area.ariaLabel = i18nString(UIStrings.pressArrowKeysMessage);
    ARIAUtils.markAsApplication(this.#area);
    this.#area.setAttribute(
      'jslog',
      `${VisualLogging.canvas('color').track({click: true, drag: true, keydown: ARROWS})}`,
    );
    this.#dragger = this.#area
      .createChild('div', 'spectrum-sat')
      .createChild('div', 'spectrum-val')
      .createChild('div', 'spectrum-dragger');
    this.setDefaultFocusedElement(this.#area);
    this.#makeDraggable(
      this.#area,
      'move',
      (x, y) => this.#setChannels({[SATURATION]: x, [VALUE]: 1 - y}),
      event => {
        // The step is in pixels and is added to half the dragger's width. With a 12-pixel dragger
        // a plain arrow moves 6 + 3 = 9 pixels, Alt 7, Ctrl 16 and Shift 26. If several modifiers
        // are held, Alt wins over Ctrl and Ctrl over Shift.
        const step = event.altKey ? 1 : event.ctrlKey ? 10 : event.shiftKey ? 20 : this.#dragger.offsetWidth / 4;
        const distance = this.#dragger.offsetWidth / 2 + step;
        const sign = event.key === 'ArrowRight' || event.key === 'ArrowUp' ? 1 : -1;
        const [channel, size] =
          event.key === 'ArrowLeft' || event.key === 'ArrowRight'
            ? [SATURATION, this.#area.offsetWidth]
            : [VALUE, this.#area.offsetHeight];
        // Dividing by the area's size turns pixels into a channel fraction: 9 pixels in an area
        // 240 wide change the saturation by 0.0375. #setChannels clamps the result at the edges.
        this.#setChannels({[channel]: this.#hsv[channel] + (sign * distance) / size});
      },
    );

    const tools = content.createChild('div', 'spectrum-tools');
    const key =
      ShortcutRegistry.instance().shortcutsForAction('elements.toggle-eye-dropper')[0]?.descriptors[0]?.name ?? '';
    this.#eyeDropperToggle = new ToolbarToggle(
      i18nString(UIStrings.toggleColorPicker, {PH1: key}),
      'color-picker',
      'color-picker-filled',
    );
    this.#eyeDropperToggle.element.setAttribute('jslog', `${VisualLogging.colorEyeDropper().track({click: true})}`);
    this.#eyeDropperToggle.addEventListener('Click', () => void this.toggleColorPicker());
    this.#eyeDropperToggle.setEnabled(ScreenColorPicker.isAvailable());
    tools.createChild('rorezuvu-toolbar', 'spectrum-eye-dropper').appendToolbarItem(this.#eyeDropperToggle);
    this.#copySwatch = new CopySwatch(tools);
    // The hue slider runs backwards, with hue 1 at its left end and 0 at its right. The position
    // getter and the move handler must mirror each other, or the arrow keys would jump to the
    // other side.
    this.#hueTrack = this.#addSlider(
      tools,
      'hue',
      i18nString(UIStrings.changeHue),
      360,
      () => 1 - this.#hsv[HUE],
      x => this.#setChannels({[HUE]: 1 - x}),
    );
    this.#alphaTrack = this.#addSlider(
      tools,
      'alpha',
      i18nString(UIStrings.changeAlpha),
      1,
      () => this.#hsv[ALPHA],
      x => this.#setChannels({[ALPHA]: Math.round(x * 100) / 100}),
    );

    this.#valueFields = tools.createChild('div', 'spectrum-text source-code');
    this.#valueInputs = [0, 1, 2, 3].map(index => this.#addField(this.#valueFields, 4, index));
    this.#valueLabels = this.#valueFields.createChild('div', 'spectrum-text-label');
    this.#hexField = tools.createChild('div', 'spectrum-text spectrum-text-hex source-code');
    this.#hexInput = this.#addField(this.#hexField, 9, 'hex');
    this.#hexField.createChild('div', 'spectrum-text-label').textContent = this.#hexInput.ariaLabel = 'HEX';
    const formatButton = createSwitcher(
      tools,
      'spectrum-display-switcher',
      i18nString(UIStrings.changeColorFormat),
      event =>
        this.keepOpenDuring(
          new FormatPickerContextMenu(this.color).show(event, color =>
            this.#setColor(color, {format: color.format(), text: color.asString()}),
          ),
        ),
    );
    formatButton.setAttribute('jslog', `${VisualLogging.dropDown('color-format').track({click: true})}`);

    if (contrastInfo) {
      const details = new ContrastDetails(contrastInfo, content, this);
      details.addEventListener(
        'BackgroundColorPickerWillBeToggled',
        ({data}) => data && void this.toggleColorPicker(false),
      );
      this.#contrast = {info: contrastInfo, overlay: new ContrastOverlay(contrastInfo, this.#area), details};
    }
    // The contrast part is made before this because the height counts it. The view is stored
    // before its palettes are loaded, since paletteRowsChanged reads the row count through this
    // field.
    this.#palettes = new PaletteView(this);
    this.#palettes.loadPalettes();
    this.resizeForSelectedPalette();
  }

  override wasShown(): void {
    super.wasShown();
    // All pickers of a declaration share the contrast information, so it outlives this one.
    this.#contrast?.info.addEventListener('ContrastInfoUpdated', this.#updateContrast, this);
    // The area has no measurable size until it is shown, so the overlays can only get their true
    // dimensions now. The source is "Model" because showing the picker must not write to the
    // document.
    this.#update('Model');
    // The host's mode can start together with the picker. The browser's eye dropper opens only on
    // a user gesture, so there this call leaves it off until the button is clicked.
    void this.toggleColorPicker(ScreenColorPicker.usesHost());
  }

  override willHide(): void {
    super.willHide();
    // The host's mode would otherwise stay on after the picker is gone and keep delivering colours
    // to it.
    void this.toggleColorPicker(false);
    this.#contrast?.details.toggleBackgroundColorPicker(false);
    this.#contrast?.info.removeEventListener('ContrastInfoUpdated', this.#updateContrast, this);
  }

  get color(): ColorValue {
    // The exact colour wins, as a trip through HSV could shift its digits. Once a handle is moved
    // there is none, and the colour is built from the channels.
    return this.#exactColor ?? this.#fromHSV(this.#hsv);
  }

  /** Sets the colour without announcing it. */
  setColor(color: ColorValue): void {
    // The authored text is kept so that colorString returns the colour as its author wrote it
    // until something changes it.
    this.#setColor(color, {format: color.format(), text: color.getAuthoredText() ?? '', source: 'Model'});
  }

  colorSelected(color: ColorValue): void {
    this.#setColor(color);
  }

  /** The name of the palette colour that is chosen, such as that of a CSS variable. */
  colorName(): string | undefined {
    return this.#name;
  }

  colorString(): string {
    return this.#text || writeColor(this.color, this.#format);
  }

  addPalette(palette: Palette): void {
    this.#palettes.addPalette(palette);
  }

  isEyeDropperOn(): boolean {
    return this.#eyeDropperToggle.isToggled();
  }

  /** By default, uses the state of the toggle button. */
  async toggleColorPicker(on = this.isEyeDropperOn()): Promise<void> {
    // The eye dropper and the background colour's picker exclude each other: turning this one on
    // closes that one, and the listener in the constructor covers the other direction.
    if (on) {
      this.#contrast?.details.toggleBackgroundColorPicker(false);
    }
    await this.#eyeDropper.toggle(on);
  }

  /**
   * The palette's text is announced as it stands in either case. The flag decides only whether the
   * fields keep the user's format or change to that of the text. Text that is no colour is
   * ignored.
   */
  paletteColorSelected(text: string, name: string | undefined, matchUserFormat: boolean): void {
    const color = Color.parse(text);
    if (color) {
      this.#setColor(color, {text, name, format: matchUserFormat ? undefined : color.format()});
    }
  }

  paletteRowsChanged(): void {
    this.resizeForSelectedPalette();
  }

  contrastExpandedChanged(): void {
    // The details' state is read by all three steps: the overlay shows only while they are
    // expanded, #updateLooks hides the sRGB overlay at that time, and the height reserves 78
    // pixels instead of 36.
    this.#contrast?.overlay.setVisible(this.#contrast.details.expanded());
    this.#updateLooks();
    this.resizeForSelectedPalette();
  }

  keepOpenDuring(menuClosed: Promise<void>): void {
    this.#isMenuOpen = true;
    // Using finally clears the flag even if the promise is rejected. A flag left set would swallow
    // each later loss of focus.
    void menuClosed.finally(() => {
      this.#isMenuOpen = false;
    });
  }

  resizeForSelectedPalette(): void {
    const contrast = this.#contrast ? (this.#contrast.details.expanded() ? 78 : 36) : 0;
    // Each palette row takes 24 pixels. Three rows with collapsed contrast details give 236 + 12 +
    // 72 + 36 = 356 pixels.
    this.contentElement.style.height = `${236 + 12 + 24 * this.#palettes.rows() + contrast}px`;
    this.dispatchEventToListeners('SizeChanged');
  }

  /** `onPoint` gets the place of the pointer as fractions of the element's size. */
  #makeDraggable(
    element: HTMLElement,
    cursor: string,
    onPoint: (x: number, y: number) => void,
    onArrow: (event: KeyboardEvent) => void,
  ): void {
    element.tabIndex = 0;
    // The element is measured on each event, so the fractions stay right if the layout moves
    // during a drag. They can fall below 0 or above 1 when the pointer leaves the element, and
    // #setChannels clamps them.
    const follow = ({clientX, clientY}: MouseEvent): void => {
      const {left, top, width, height} = element.getBoundingClientRect();
      onPoint((clientX - left) / width, (clientY - top) / height);
    };
    const start = (event: MouseEvent): boolean => {
      element.focus();
      // The press itself already counts as a move, so a plain click sets the colour without any
      // drag.
      follow(event);
      return true;
    };
    installDragHandle(element, start, follow, null, cursor, 'crosshair');
    element.addEventListener('keydown', event => {
      if (keyIsArrowKey(event.key)) {
        event.consume(true);
        onArrow(event);
      }
    });
  }

  #addSlider(
    parent: HTMLElement,
    name: string,
    label: string,
    max: number,
    position: () => number,
    onMove: (position: number) => void,
  ): HTMLElement {
    const track = parent.createChild('div', `spectrum-${name}`);
    const thumb = track.createChild('div', 'spectrum-slider');
    track.ariaLabel = label;
    ARIAUtils.markAsSlider(track, 0, max);
    track.setAttribute('jslog', `${VisualLogging.slider(name).track({click: true, drag: true, keydown: ARROWS})}`);
    this.#makeDraggable(track, 'ew-resize', onMove, ({key}) => {
      // One arrow press moves half the thumb plus one pixel, as a fraction of the track: a
      // 12-pixel thumb on a track of 140 pixels gives 7 / 140 = 0.05. On the hue slider a right
      // arrow therefore lowers the hue.
      const step = (thumb.offsetWidth / 2 + 1) / track.offsetWidth;
      onMove(position() + (key === 'ArrowLeft' || key === 'ArrowDown' ? -step : step));
    });
    return track;
  }

  #addField(parent: HTMLElement, maxLength: number, context: string | number): HTMLInputElement {
    ARIAUtils.markAsPoliteLiveRegion(parent, true);
    const input = parent.appendChild(createInput('spectrum-text-value'));
    input.maxLength = maxLength;
    input.setAttribute(
      'jslog',
      `${VisualLogging.value().context(context).track({change: true, keydown: 'ArrowUp|ArrowDown'})}`,
    );
    input.addEventListener('input', () => this.#readFields());
    for (const type of ['keydown', 'wheel']) {
      input.addEventListener(type, event => {
        const stepped = createReplacementString(input.value, event);
        if (stepped) {
          event.preventDefault();
          input.value = stepped;
          input.select();
          // Setting the value from script fires no input event, so the fields have to be read here
          // by hand.
          this.#readFields();
        }
      });
    }
    input.addEventListener('paste', event => {
      const text = event.clipboardData?.getData('text').trim() ?? '';
      const color = Color.parse(text);
      // A whole colour can be pasted into any single field, and the clipboard is read directly, so
      // the field's maximum length does not cut it. Other text falls through to the normal paste.
      if (color) {
        event.preventDefault();
        this.#setColor(color, {text});
      }
    });
    return input;
  }

  #readFields(): void {
    const color =
      this.#format === 'hex'
        ? Color.parse(this.#hexInput.value)
        : colorFormatSpec(this.#format).fromValues(this.#valueInputs.map(({value}) => value));
    // A half-typed value that makes no colour changes nothing, and the picker keeps its last one.
    // Hex is announced as typed, while the other formats are written anew from the parsed values.
    if (color) {
      this.#setColor(color, {text: this.#format === 'hex' ? this.#hexInput.value : '', source: 'Input'});
    }
  }

  /** Wide formats are picked in Display P3, the others in sRGB. */
  #fromHSV(hsva: Quadruple): ColorValue {
    return isWideFormat(this.#format) ? new ColorFunction('display-p3', ...hsva2rgba(hsva)) : Legacy.fromHSVA(hsva);
  }

  /**
   * Channels that are not named keep their value. The exact colour, text and name must be dropped
   * before the update, because color and colorString prefer them and would go on returning the old
   * choice.
   */
  #setChannels(channels: Record<number, number>): void {
    this.#hsv = this.#hsv.map((value, channel) => clamp(channels[channel] ?? value, 0, 1)) as Quadruple;
    this.#exactColor = null;
    this.#text = '';
    this.#name = undefined;
    this.#update('Other');
  }

  #setColor(color: ColorValue, {text = '', name, format, source = 'Other'}: ColorChange = {}): void {
    // The format is settled first, since it decides in which colour space the channels are read
    // below and later drawn.
    this.#format = pickerFormat(format ?? this.#format);
    let [hue, saturation, value] = color.as('hsl').hsva();
    if (isWideFormat(this.#format)) {
      const {p0, p1, p2} = color.as('display-p3');
      // The handles of a wide format must be placed by Display P3 components. Pure sRGB red has
      // saturation and value 1 in sRGB, but about 0.85 and 0.92 here, which leaves room for
      // stronger reds.
      [hue, saturation, value] = rgb2hsv([p0, p1, p2]);
    }
    // A grey has no hue, so the hue slider stays where it is.
    this.#hsv = [color.as('lch').isHuePowerless() ? this.#hsv[HUE] : hue, saturation, value, color.alpha ?? 1];
    this.#exactColor = color;
    this.#text = text;
    this.#name = name;
    this.#update(source);
  }

  /**
   * "Input" leaves the fields alone, so the caret and a half-finished number survive, but is
   * announced. "Model" rewrites the fields and stays silent, which keeps an owner from being
   * answered with its own colour. "Other" does both.
   */
  #update(source: ChangeSource): void {
    this.#contrast?.info.setColor(this.color.asLegacyColor(), this.#format);
    this.#updateLooks();
    if (source !== 'Input') {
      this.#updateFields();
    }
    if (source !== 'Model') {
      this.dispatchEventToListeners('ColorChanged', this.colorString());
    }
  }

  #updateContrast(): void {
    this.#contrast?.details.update();
    this.#contrast?.overlay.update();
  }

  #updateLooks(): void {
    const [hue, saturation, value, alpha] = this.#hsv;
    const {offsetWidth: width, offsetHeight: height} = this.#area;
    const isWide = isWideFormat(this.#format);
    // The area's background is the bare hue at full saturation and value, with the dragger placed
    // on top by the other two channels.
    this.#area.style.backgroundColor = this.#fromHSV([hue, 1, 1, 1]).asString();
    this.#dragger.style.left = `${saturation * 100}%`;
    this.#dragger.style.top = `${(1 - value) * 100}%`;
    this.#dragger.style.backgroundColor = this.color.asString('lch');
    // This mirrors the reversed hue track: hue 0.25 stands at 75%, while assistive technology is
    // told 90 degrees.
    this.#hueTrack.style.setProperty('--position', `${(1 - hue) * 100}%`);
    this.#hueTrack.classList.toggle('display-p3', isWide);
    ARIAUtils.setValueNow(this.#hueTrack, Math.round(hue * 360));
    this.#alphaTrack.style.setProperty('--position', `${alpha * 100}%`);
    // The alpha track needs the colour without its transparency, or its opaque end would fade
    // along with the thumb.
    this.#alphaTrack.style.setProperty('--opaque-color', this.#fromHSV([hue, saturation, value, 1]).asString('lch'));
    ARIAUtils.setValueNow(this.#alphaTrack, alpha);
    ARIAUtils.setValueText(this.#alphaTrack, alpha);
    this.#copySwatch.setColor(this.color, this.colorString());
    this.#contrast?.overlay.setDimensions(width, height);
    // The overlay is drawn only for wide formats, and gives way while the contrast details are
    // expanded. Without contrast information the second test holds as well.
    if (isWide && !this.#contrast?.details.expanded()) {
      this.#area.append(this.#srgbOverlay);
      void this.#srgbOverlay.render({hue, width, height});
    } else {
      this.#srgbOverlay.remove();
    }
  }

  #updateFields(): void {
    const format = this.#format;
    this.#hexField.classList.toggle('hidden', format !== 'hex');
    this.#valueFields.classList.toggle('hidden', format === 'hex');
    if (format === 'hex') {
      // Eight digits are used only if there is transparency: alpha 0.5 on red shows #ff000080,
      // whose nine characters just fit the field's maximum length.
      this.#hexInput.value = this.color.as((this.color.alpha ?? 1) === 1 ? 'hex' : 'hexa').asString();
      return;
    }
    const {label, toValues} = colorFormatSpec(format);
    this.#valueLabels.replaceChildren();
    // Values and label letters are matched by index, so toValues must keep the label's order and
    // return no more values than the four inputs. With the label RGBA the first input gets "R" and
    // is described as "R in RGBA".
    for (const [index, value] of toValues(this.color).entries()) {
      this.#valueLabels.createChild('span').textContent = label[index];
      this.#valueInputs[index].value = value;
      this.#valueInputs[index].ariaLabel = i18nString(UIStrings.sInS, {PH1: label[index], PH2: label});
    }
  }
}
