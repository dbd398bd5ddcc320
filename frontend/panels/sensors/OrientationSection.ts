import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DeviceOrientation} from '#core/sdk/emulation/DeviceOrientation.ts';
import {createOption, createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {calculateAngle, crossProduct, EulerAngles, Vector} from '#ui/legacy/dom/Geometry.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {addField, createOptionGroup, createSelectSection, NonPresetOptions, type SensorField} from './controls.ts';

const UIStrings = {
  orientation: 'Orientation',
  off: 'Off',
  customOrientation: 'Custom orientation',
  enableOrientationToRotate: 'Enable orientation to rotate',
  shiftdragHorizontallyToRotate: 'Shift+drag horizontally to rotate around the y-axis',
  deviceOrientationSetToAlphaSBeta: 'Device orientation set to alpha: {PH1}, beta: {PH2}, gamma: {PH3}',
  reset: 'Reset',
  resetDeviceOrientation: 'Reset device orientation',
  presets: 'Presets',
  portrait: 'Portrait',
  portraitUpsideDown: 'Portrait upside down',
  landscapeLeft: 'Landscape left',
  landscapeRight: 'Landscape right',
  displayUp: 'Display up',
  displayDown: 'Display down',
  alpha: 'α (alpha)',
  beta: 'β (beta)',
  gamma: 'γ (gamma)',
} as const;
const str_ = i18n.registerUIStrings('panels/sensors/OrientationSection', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** How many degrees a Shift-drag across one radius of the stage turns the device. */
export const ShiftDragOrientationSpeed = 16;

const PORTRAIT = '[0, 90, 0]';
const PRESETS = [
  [UIStrings.portrait, PORTRAIT, 'portrait'],
  [UIStrings.portraitUpsideDown, '[180, -90, 0]', 'portrait-upside-down'],
  [UIStrings.landscapeLeft, '[90, 0, -90]', 'landscape-left'],
  [UIStrings.landscapeRight, '[90, -180, -90]', 'landscape-right'],
  [UIStrings.displayUp, '[0, 0, 0]', 'display-up'],
  [UIStrings.displayDown, '[0, -180, 0]', 'display-down'],
];

/** Overrides how the device is held, for all targets and those to come. It starts switched off. */
export class OrientationSection {
  readonly #setting = Settings.instance().createSetting<string>('emulation.device-orientation-override', '');
  readonly #select: HTMLSelectElement;
  readonly #fieldset = document.createElement('fieldset');
  readonly #fields: SensorField[];
  readonly #stage: HTMLElement;
  readonly #layer: HTMLElement;
  readonly #settingInForce = DeviceOrientation.settingInForce();
  /** What the fields show, as `#settingInForce` has it. */
  #chosen = '';
  #dragStart?: {vector: Vector; matrix: DOMMatrix};

  constructor(section: HTMLElement) {
    const {select, fields} = createSelectSection(section, i18nString(UIStrings.orientation), 'device-orientation');
    this.#select = select;
    select.append(
      createOption(i18nString(UIStrings.off), NonPresetOptions.NoOverride, 'off'),
      createOption(i18nString(UIStrings.customOrientation), NonPresetOptions.Custom, 'custom'),
      createOptionGroup(
        i18nString(UIStrings.presets),
        ...PRESETS.map(([title, value, context]) => createOption(i18nString(title), value, context)),
      ),
    );
    select.addEventListener('change', () => this.#selectChanged());

    const content = fields.createChild('div', 'orientation-content');
    content.append(this.#fieldset);
    this.#fields = (['alpha', 'beta', 'gamma'] as const).map(angle =>
      addField(
        this.#fieldset,
        i18nString(UIStrings[angle]),
        angle,
        DeviceOrientation[`${angle}AngleValidator`],
        // A field also reports its text when it loses the focus because another window has ended the emulation.
        () => this.#fieldset.disabled || this.#applyUserInput(),
        1,
      ),
    );
    const reset = createTextButton(i18nString(UIStrings.reset), () => this.#applyPreset(PORTRAIT), {
      jslogContext: 'sensors.reset-device-orientiation',
    });
    ARIAUtils.setLabel(reset, i18nString(UIStrings.resetDeviceOrientation));
    this.#fieldset.append(reset);

    this.#stage = content.createChild('div', 'orientation-stage');
    this.#stage.setAttribute('jslog', `${VisualLogging.preview().track({drag: true})}`);
    this.#layer = this.#stage.createChild('div', 'orientation-layer');
    const box = this.#layer.createChild('div', 'orientation-box');
    for (const face of ['front', 'back', 'left', 'right', 'top', 'bottom']) {
      box.createChild('div', `orientation-${face}`);
    }
    installDragHandle(
      this.#stage,
      event => this.#onBoxDragStart(event),
      event => this.#onBoxDrag(event),
      null,
      'grabbing',
      'grab',
    );

    const stored = DeviceOrientation.parseSetting(this.#setting.get());
    this.#enable(false);
    this.#showAngles(stored);
    this.#showBox(stored, false);
    this.#showInForce();
    this.#settingInForce.addChangeListener(() => this.#showInForce());
  }

  /** Another window may have chosen it. */
  #showInForce(): void {
    const text = this.#settingInForce.get();
    if (text === this.#chosen) {
      return;
    }
    this.#chosen = text;
    this.#enable(Boolean(text));
    this.#select.value = NonPresetOptions.NoOverride;
    if (text) {
      const orientation = DeviceOrientation.parseSetting(text);
      const angles = Object.values(orientation).join();
      const preset = PRESETS.find(([, value]) => JSON.parse(value).join() === angles);
      this.#select.value = preset?.[1] ?? NonPresetOptions.Custom;
      this.#showAngles(orientation);
      this.#showBox(orientation, false);
    }
  }

  #enable(isEnabled: boolean): void {
    this.#fieldset.disabled = !isEnabled;
    this.#fieldset.inert = !isEnabled;
    this.#stage.classList.toggle('disabled', !isEnabled);
    Tooltip.install(
      this.#stage,
      i18nString(isEnabled ? UIStrings.shiftdragHorizontallyToRotate : UIStrings.enableOrientationToRotate),
    );
  }

  #selectChanged(): void {
    const {value} = this.#select;
    this.#enable(value !== NonPresetOptions.NoOverride);
    if (value === NonPresetOptions.NoOverride) {
      this.#send(null);
    } else if (value === NonPresetOptions.Custom) {
      this.#applyPreset(PORTRAIT);
      this.#fields[0].input.focus();
    } else {
      this.#applyPreset(value);
    }
  }

  #applyPreset(value: string): void {
    const [alpha, beta, gamma] = JSON.parse(value);
    const orientation = new DeviceOrientation(alpha, beta, gamma);
    this.#showAngles(orientation);
    this.#apply(orientation, value, true);
  }

  #applyUserInput(): void {
    const [alpha, beta, gamma] = this.#fields.map(({input}) => input.value.trim());
    const orientation = DeviceOrientation.parseUserInput(alpha, beta, gamma);
    if (orientation) {
      this.#apply(orientation, NonPresetOptions.Custom, true);
    }
  }

  #apply(orientation: DeviceOrientation, option: string, animate: boolean): void {
    const {alpha, beta, gamma} = orientation;
    this.#select.value = option;
    this.#showBox(orientation, animate);
    this.#setting.set(orientation.toSetting());
    this.#send(orientation);
    ARIAUtils.alert(i18nString(UIStrings.deviceOrientationSetToAlphaSBeta, {PH1: alpha, PH2: beta, PH3: gamma}));
  }

  #send(orientation: DeviceOrientation | null): void {
    this.#chosen = orientation?.toSetting() ?? '';
    this.#settingInForce.set(this.#chosen);
  }

  #showAngles({alpha, beta, gamma}: DeviceOrientation): void {
    for (const [index, angle] of [alpha, beta, gamma].entries()) {
      this.#fields[index].setValue(String(Math.round(angle * 10000) / 10000));
    }
  }

  #showBox({alpha, beta, gamma}: DeviceOrientation, animate: boolean): void {
    this.#stage.classList.toggle('is-animating', animate);
    // The device's z axis points up, the screen's towards the viewer.
    this.#layer.style.transform = `rotateY(${alpha}deg) rotateX(${-beta}deg) rotateZ(${gamma}deg)`;
  }

  #onBoxDragStart(event: PointerEvent): boolean {
    const orientation = DeviceOrientation.inForce();
    if (!orientation) {
      return false;
    }
    const {alpha, beta, gamma} = orientation;
    const matrix = new DOMMatrix().rotate(0, 0, alpha).rotate(beta, 0, 0).rotate(0, gamma, 0);
    this.#dragStart = {vector: this.#calculateRadiusVector(event), matrix};
    event.consume(true);
    return true;
  }

  #onBoxDrag(event: PointerEvent): void {
    const {vector: from, matrix} = this.#dragStart!;
    const to = this.#calculateRadiusVector(event);
    const axis = event.shiftKey ? new Vector(0, 0, 1) : crossProduct(from, to);
    const angle = event.shiftKey ? (to.x - from.x) * ShiftDragOrientationSpeed : calculateAngle(from, to);
    const rotated = new DOMMatrix().rotateAxisAngle(-axis.x, axis.z, axis.y, angle).multiply(matrix);
    const {alpha, beta, gamma} = EulerAngles.fromDeviceOrientationRotationMatrix(rotated);
    const orientation = new DeviceOrientation(alpha, beta, gamma);
    this.#showAngles(orientation);
    this.#apply(orientation, NonPresetOptions.Custom, false);
    event.consume(true);
  }

  /** The pointer on a trackball: a sphere in the middle of the stage, which flattens out towards infinity. */
  #calculateRadiusVector({clientX, clientY}: PointerEvent): Vector {
    const {left, top, width, height} = this.#stage.getBoundingClientRect();
    const radius = Math.max(width, height) / 2;
    const x = (clientX - left - width / 2) / radius;
    const y = (clientY - top - height / 2) / radius;
    const squared = x * x + y * y;
    return new Vector(x, y, squared <= 0.5 ? Math.sqrt(1 - squared) : 0.5 / Math.sqrt(squared));
  }
}
