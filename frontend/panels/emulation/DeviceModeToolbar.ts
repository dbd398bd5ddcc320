/*
 * Builds the toolbar of device mode, with its size inputs, menus and buttons, and passes what the
 * user chooses to the device mode model. Apart from an emptied width, nothing here calls `update`
 * after a change, so the toolbar's owner has to do that whenever the model changes. Two records
 * survive a single update: `#lastModes` holds the last mode of each device, and the model's device
 * setting holds the device, orientation and mode for `restore`. `update` writes that setting and
 * the toolbar also listens to it, so `#storedDeviceChanged` has to recognize the toolbar's own
 * writes.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {openBrowserPage} from '#core/sdk/target/openBrowserPage.ts';
import {
  type DeviceModeModel,
  defaultMobileScaleFactor,
  isMobileType,
  UA_TYPES,
} from '#models/emulation/DeviceModeModel.ts';
import {EmulatedDevice, Horizontal, isSpanned, type Mode, Vertical} from '#models/emulation/EmulatedDevice.ts';
import {EmulatedDevicesList} from '#models/emulation/EmulatedDevicesList.ts';
import {throttlingManager} from '#panels/mobile_throttling/ThrottlingManager.ts';
import {ContextMenu, type ContextMenuSection} from '#ui/legacy/menus/ContextMenu.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ToolbarMenuButton} from '#ui/legacy/toolbar/ToolbarMenuButton.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type SizeChangedEvent, SizeInputElement} from './components/DeviceSizeInputElement.ts';

const UIStrings = {
  dimensions: 'Dimensions',
  responsive: 'Responsive',
  none: 'None',
  width: 'Width',
  heightLeaveEmptyForFull: 'Height (leave empty for full)',
  zoom: 'Zoom',
  devicePixelRatio: 'Device pixel ratio',
  deviceType: 'Device type',
  rotate: 'Rotate',
  screenOrientationOptions: 'Screen orientation options',
  toggleDualscreenMode: 'Toggle dual-screen mode',
  devicePosture: 'Device posture',
  flagEnabled: '"`Experimental Web Platform Feature`" flag is enabled. Click to disable it.',
  flagDisabled: '"`Experimental Web Platform Feature`" flag is disabled. Click to enable it.',
  moreOptions: 'More options',
  edit: 'Edit…',
  fitToWindow: 'Fit to window ({PH1}%)',
  autoadjustZoom: 'Auto-adjust zoom',
  defaultRatio: 'Default: {PH1}',
  portrait: 'Portrait',
  landscape: 'Landscape',
  hideDeviceFrame: 'Hide device frame',
  showDeviceFrame: 'Show device frame',
  hideMediaQueries: 'Hide media queries',
  showMediaQueries: 'Show media queries',
  hideRulers: 'Hide rulers',
  showRulers: 'Show rulers',
  removeDevicePixelRatio: 'Remove device pixel ratio',
  addDevicePixelRatio: 'Add device pixel ratio',
  removeDeviceType: 'Remove device type',
  addDeviceType: 'Add device type',
  resetToDefaults: 'Reset to defaults',
  closeRorezuvu: 'Close RorEzuvu',
} as const;
const str_ = i18n.registerUIStrings('panels/emulation/DeviceModeToolbar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Gives whole percents without the sign: 0.75 becomes `75`, and 0.667 becomes `67`.
 */
const percent = (scale: number) => (scale * 100).toFixed(0);

/** Chooses what the page is emulated as. Every choice goes to the model, and `update` shows what the model made of it. */
export class DeviceModeToolbar {
  readonly #model: DeviceModeModel;
  readonly #showMediaInspectorSetting: Setting<boolean>;
  readonly #showRulersSetting: Setting<boolean>;
  /**
   * This setting and the next decide whether the pixel ratio and the device type have an item in
   * the toolbar. Both are off by default and are switched in the options menu.
   */
  readonly #showRatioSetting = Settings.instance().createSetting<boolean>('emulation.show-device-scale-factor', false);
  readonly #showTypeSetting = Settings.instance().createSetting<boolean>('emulation.show-user-agent-type', false);
  /**
   * While this is on, a new size or a turn of the responsive screen also refits the scale, and a
   * device is emulated without a given scale. While it is off, the current scale is kept.
   */
  readonly #autoAdjustSetting = Settings.instance().createSetting<boolean>('emulation.auto-adjust-scale', true);
  readonly #devices = EmulatedDevicesList.instance();
  /**
   * The mode in which each device was last shown, so that choosing the device again brings back
   * its orientation. The map is weak, so it does not keep devices alive that have left the list.
   */
  readonly #lastModes = new WeakMap<EmulatedDevice, Mode>();
  /**
   * The mode at the last write of the device setting. It starts as undefined and not as null,
   * because null is the mode of the responsive screen: the first `update` must store that screen
   * too.
   */
  #persistedMode?: Mode | null;

  readonly #element = document.createElement('div');
  /**
   * Has no title, since `update` writes both the label and the device's name into the text of the
   * button.
   */
  readonly #deviceItem = createMenuButton('device', null, menu => this.#fillDeviceMenu(menu));
  readonly #widthInput = new SizeInputElement(i18nString(UIStrings.width), {jslogContext: 'width'});
  readonly #heightInput = new SizeInputElement(i18nString(UIStrings.heightLeaveEmptyForFull), {jslogContext: 'height'});
  readonly #widthItem = new ToolbarItem(this.#widthInput);
  readonly #heightItem = new ToolbarItem(this.#heightInput);
  readonly #scaleItem = createMenuButton('scale', UIStrings.zoom, menu => this.#fillScaleMenu(menu));
  readonly #ratioItem = createMenuButton('device-pixel-ratio', UIStrings.devicePixelRatio, menu =>
    this.#fillRatioMenu(menu),
  );
  readonly #typeItem = createMenuButton('device-type', UIStrings.deviceType, menu => this.#fillTypeMenu(menu));
  readonly #rotateButton = new ToolbarButton(
    i18nString(UIStrings.rotate),
    'screen-rotation',
    undefined,
    'screen-rotation',
  );
  readonly #spanButton = new ToolbarButton(
    i18nString(UIStrings.toggleDualscreenMode),
    'device-fold',
    undefined,
    'device-fold',
  );
  readonly #postureItem = createMenuButton('device-posture', UIStrings.devicePosture, menu =>
    this.#fillPostureMenu(menu),
  );
  /**
   * Created in the constructor, because its title and state depend on the model passed in.
   */
  readonly #flagButton: ToolbarToggle;

  constructor(
    model: DeviceModeModel,
    showMediaInspectorSetting: Setting<boolean>,
    showRulersSetting: Setting<boolean>,
  ) {
    this.#model = model;
    this.#showMediaInspectorSetting = showMediaInspectorSetting;
    this.#showRulersSetting = showRulersSetting;
    this.#flagButton = createFlagButton(model.webPlatformExperimentalFeaturesEnabled());
    // Also notified of the writes made by `update`. The listener compares the stored values with
    // the model and does nothing if they agree.
    model.deviceSetting().addChangeListener(() => this.#storedDeviceChanged());
    this.#devices.addEventListener('CustomDevicesUpdated', () => this.#deviceListChanged());
    this.#devices.addEventListener('StandardDevicesUpdated', () => this.#deviceListChanged());
    this.#widthInput.addEventListener('sizechanged', event => this.#widthChanged((event as SizeChangedEvent).size));
    this.#heightInput.addEventListener('sizechanged', event => this.#heightChanged((event as SizeChangedEvent).size));
    this.#rotateButton.addEventListener('Click', ({data}) => this.#modeMenuClicked(data));
    this.#spanButton.addEventListener('Click', () => this.#spanClicked());

    const main = this.#createMainToolbar();
    const options = new Toolbar();
    options.className = 'device-mode-toolbar-options';
    options.wrappable = true;
    const more = new ToolbarMenuButton(
      menu => this.#fillOptionsMenu(menu),
      true,
      undefined,
      'more-options',
      'dots-vertical',
    );
    more.setTitle(i18nString(UIStrings.moreOptions));
    options.appendToolbarItem(more);
    this.#element.className = 'device-mode-toolbar';
    this.#element.setAttribute('jslog', `${VisualLogging.toolbar('device-mode').track({resize: true})}`);
    this.#element.append(main, options);

    follow(this.#showRatioSetting, isOn => this.#ratioItem.setVisible(isOn));
    follow(this.#showTypeSetting, isOn => this.#typeItem.setVisible(isOn));
    // The controls of both toolbars are switched together, so the options menu is not available
    // either while the setting is off.
    follow(model.toolbarControlsEnabledSetting(), isOn => {
      main.setEnabled(isOn);
      options.setEnabled(isOn);
    });
  }

  #createMainToolbar(): Toolbar {
    const times = document.createElement('div');
    times.className = 'device-mode-x';
    times.textContent = '×';
    const throttling = throttlingManager().createMobileThrottlingButton();
    throttling.turnShrinkable();
    const toolbar = new Toolbar();
    toolbar.className = 'main-toolbar';
    // The order of this list is the order in the toolbar. Items that do not apply at the moment
    // stay in place and are only hidden or disabled.
    for (const item of [
      this.#deviceItem,
      this.#widthItem,
      new ToolbarItem(times),
      this.#heightItem,
      this.#scaleItem,
      this.#ratioItem,
      this.#typeItem,
      throttling,
      this.#rotateButton,
      this.#spanButton,
      this.#postureItem,
      this.#flagButton,
    ]) {
      toolbar.appendToolbarItem(item);
    }
    return toolbar;
  }

  element(): HTMLElement {
    return this.#element;
  }

  // ---- Sizes

  #widthChanged(width: number): void {
    // Zero is what an emptied input amounts to. The call to `update` puts the model's current
    // width back into it.
    if (!width) {
      // An empty height means full height. An empty width is ignored.
      this.update();
    } else if (this.#autoAdjustSetting.get()) {
      this.#model.setWidthAndScaleToFit(width);
    } else {
      this.#model.setWidth(width);
    }
  }

  #heightChanged(height: number): void {
    // Unlike a width, a height of 0 is passed on to the model, so there is no check for it here.
    if (this.#autoAdjustSetting.get()) {
      this.#model.setHeightAndScaleToFit(height);
    } else {
      this.#model.setHeight(height);
    }
  }

  #fillScaleMenu(menu: ContextMenu): void {
    const model = this.#model;
    for (const scale of [0.5, 0.75, 1, 1.25, 1.5, 2]) {
      const label = `${percent(scale)}%`;
      appendChoice(menu.defaultSection(), label, model.scaleSetting(), scale, label);
    }
    // The fitting scale is read once for the label and again on the click, so the scale that is
    // set fits the window at that moment even if the label has become outdated.
    if (model.type() === 'Device') {
      menu
        .footerSection()
        .appendItem(
          i18nString(UIStrings.fitToWindow, {PH1: percent(model.fitScale())}),
          () => model.setScale(model.fitScale()),
          {jslogContext: 'fit-to-window'},
        );
    }
    // Read when the menu is filled. The click sets the opposite of the state that the entry shows.
    const checked = this.#autoAdjustSetting.get();
    menu
      .footerSection()
      .appendCheckboxItem(i18nString(UIStrings.autoadjustZoom), () => this.#autoAdjustSetting.set(!checked), {
        checked,
        jslogContext: 'auto-adjust-zoom',
      });
  }

  #fillRatioMenu(menu: ContextMenu): void {
    const setting = this.#model.deviceScaleFactorSetting();
    // What the default amounts to depends on the type: a fixed factor for mobile types, and the
    // ratio of the current window for the others. Only the label uses this number. The choice
    // itself stores 0, so it differs from an explicit ratio: with a default of 2 and 0 stored, the
    // entry `2` is not checked.
    const standard = isMobileType(this.#model.uaSetting().get()) ? defaultMobileScaleFactor : window.devicePixelRatio;
    appendChoice(menu.headerSection(), i18nString(UIStrings.defaultRatio, {PH1: standard}), setting, 0, 'dpr-default');
    for (const ratio of [1, 2, 3]) {
      appendChoice(menu.defaultSection(), String(ratio), setting, ratio, `dpr-${ratio}`);
    }
  }

  #fillTypeMenu(menu: ContextMenu): void {
    for (const type of UA_TYPES) {
      appendChoice(menu.defaultSection(), type, this.#model.uaSetting(), type, toKebabCase(type));
    }
  }

  // ---- Devices

  #shownDevices(): EmulatedDevice[] {
    // Standard devices come before custom ones, and each group is sorted by itself. `filter`
    // returns a new array, so sorting does not reorder the shared list. The first element matters
    // as well: `#deviceListChanged` falls back to it.
    return [this.#devices.standard(), this.#devices.custom()].flatMap(list =>
      list.filter(device => device.show()).sort(EmulatedDevice.deviceComparator),
    );
  }

  #fillDeviceMenu(menu: ContextMenu): void {
    menu.headerSection().appendCheckboxItem(i18nString(UIStrings.responsive), () => this.#switchToResponsive(), {
      checked: this.#model.type() === 'Responsive',
      jslogContext: 'responsive',
    });
    for (const device of this.#shownDevices()) {
      menu.defaultSection().appendCheckboxItem(device.title, () => this.#emulateDevice(device), {
        checked: device === this.#model.device(),
        jslogContext: toKebabCase(device.title),
      });
    }
    menu
      .footerSection()
      .appendItem(i18nString(UIStrings.edit), () => this.#devices.revealCustomSetting(), {jslogContext: 'edit'});
  }

  #switchToResponsive(): void {
    this.#model.emulate('Responsive', null, null);
  }

  #emulateDevice(device: EmulatedDevice): void {
    // An edit replaces a device's modes; the orientation is kept.
    const last = this.#lastModes.get(device);
    // The remembered mode is used if the device still has it. Otherwise the first mode of the same
    // orientation takes its place: a device last shown in landscape and then edited opens in its
    // first new landscape mode. With nothing remembered, or no mode left for that orientation, the
    // next line takes the first mode of all.
    const mode = last && (device.modes.includes(last) ? last : device.modesForOrientation(last.orientation)[0]);
    this.#emulateMode(device, mode ?? device.modes[0]);
  }

  #emulateMode(device: EmulatedDevice, mode: Mode | null): void {
    // A partner or a first mode may not exist. The emulation then stays as it is.
    if (mode) {
      // An undefined scale leaves the choice to the model. Without automatic adjustment the
      // present scale is passed along, so a change of device keeps the zoom that the user has set.
      this.#model.emulate(
        'Device',
        device,
        mode,
        this.#autoAdjustSetting.get() ? undefined : this.#model.scaleSetting().get(),
      );
    }
  }

  #deviceListChanged(): void {
    // Without a device, as on the responsive screen, changes to the list have no effect on what is
    // emulated.
    const current = this.#model.device();
    if (!current) {
      return;
    }
    const shown = this.#shownDevices();
    // A device that is still shown is emulated again, because its modes may have been replaced. If
    // it was hidden or removed, the first shown device takes over, and with no device left the
    // responsive screen does.
    if (shown.length) {
      this.#emulateDevice(shown.includes(current) ? current : shown[0]);
    } else {
      this.#switchToResponsive();
    }
  }

  /** Emulates what was emulated last, or the responsive screen when that is gone. */
  restore(): void {
    const stored = this.#model.deviceSetting().get();
    // Title, orientation and mode must all match, and a device that is now hidden counts as gone.
    // The responsive screen is stored as three empty strings; these match no mode with an
    // orientation, so the loop ends and the last line emulates that screen.
    for (const device of this.#shownDevices()) {
      const mode =
        device.title === stored.device &&
        device.modes.find(({orientation, title}) => orientation === stored.orientation && title === stored.mode);
      if (mode) {
        this.#emulateMode(device, mode);
        return;
      }
    }
    this.#switchToResponsive();
  }

  /** Another window that inspects the page may have chosen the device. */
  #storedDeviceChanged(): void {
    const model = this.#model;
    const {device, orientation, mode} = model.deviceSetting().get();
    // Missing values count as empty strings, the same form in which `update` writes them. After
    // such a write all three agree. Without this comparison, each write would emulate the same
    // device once more.
    const isShown =
      device === (model.device()?.title ?? '') &&
      orientation === (model.mode()?.orientation ?? '') &&
      mode === (model.mode()?.title ?? '');
    // While nothing is emulated, a changed setting must not start an emulation.
    if (model.type() !== 'None' && !isShown) {
      this.restore();
    }
  }

  // ---- Orientation and posture

  #modeMenuClicked(event: Event): void {
    const model = this.#model;
    const device = model.device();
    const current = model.mode();
    if (model.type() === 'Responsive') {
      // Both sides are read before either is set: 400 × 700 becomes 700 × 400. If the height were
      // read after `setWidth`, it could already belong to the changed screen.
      const {width, height} = model.appliedDeviceSize();
      if (this.#autoAdjustSetting.get()) {
        // Passes both sides in one call, so the scale is fitted to the turned screen and not to
        // one with only its width changed.
        model.setSizeAndScaleToFit(height, width);
      } else {
        model.setWidth(height);
        model.setHeight(width);
      }
    } else if (device && current) {
      const [first, second] = device.modes;
      // A click turns the device directly if its first two modes differ in orientation and it
      // either has exactly two modes or can span. In other cases, such as three modes on a device
      // that cannot span, one click does not determine the target, and a menu offers the modes.
      if ((device.canSpan() || device.modes.length === 2) && first.orientation !== second.orientation) {
        this.#emulateMode(device, device.getRotationPartner(current));
      } else {
        this.#showModeMenu(event, device);
      }
    }
  }

  #showModeMenu(event: Event, device: EmulatedDevice): void {
    // Places the menu below the button, aligned with its left edge, wherever the pointer was.
    const {left, bottom} = this.#rotateButton.element.getBoundingClientRect();
    const menu = new ContextMenu(event, {useSoftMenu: false, x: left, y: bottom});
    for (const [orientation, name] of [
      [Vertical, UIStrings.portrait],
      [Horizontal, UIStrings.landscape],
    ] as const) {
      const modes = device.modesForOrientation(orientation);
      for (const mode of modes) {
        // The mode's title is added only if the orientation alone would be ambiguous. A single
        // portrait mode is listed as `Portrait`; with two of them, each gets its title after a
        // dash. An orientation without modes adds no entry.
        const label = i18nString(name) + (modes.length > 1 ? ` – ${mode.title}` : '');
        menu.defaultSection().appendCheckboxItem(label, () => this.#emulateMode(device, mode), {
          checked: mode === this.#model.mode(),
          jslogContext: 'device-mode',
        });
      }
    }
    void menu.show();
  }

  #spanClicked(): void {
    const device = this.#model.device();
    const mode = this.#model.mode();
    // Serves both the button for dual-screen devices and the posture menu. The new mode is the
    // partner of the current one, so a second use leads back.
    if (device?.canSpan() && mode) {
      this.#emulateMode(device, device.getSpanPartner(mode));
    }
  }

  #currentDevicePosture(): string {
    const mode = this.#model.mode();
    // The posture is not stored anywhere but derived from the mode: a spanned one counts as
    // folded, and anything else, including no mode, as continuous.
    return mode && isSpanned(mode) ? 'Folded' : 'Continuous';
  }

  #fillPostureMenu(menu: ContextMenu): void {
    for (const posture of ['Continuous', 'Folded']) {
      menu.defaultSection().appendCheckboxItem(posture, () => this.#spanClicked(), {
        checked: posture === this.#currentDevicePosture(),
        jslogContext: posture.toLowerCase(),
      });
    }
  }

  // ---- Options

  #fillOptionsMenu(menu: ContextMenu): void {
    const type = this.#model.type();
    // Adds an entry named after what a click will do. If the rulers are on, it reads `Hide rulers`
    // and is logged as `rulers-disable`. Unless the caller gives its own condition, the entry is
    // disabled while nothing is emulated.
    const toggle = (
      section: ContextMenuSection,
      setting: Setting<boolean>,
      hide: string,
      show: string,
      context: string,
      disabled = type === 'None',
    ) => {
      const isOn = setting.get();
      section.appendItem(i18nString(isOn ? hide : show), () => setting.set(!isOn), {
        disabled,
        jslogContext: `${context}-${isOn ? 'disable' : 'enable'}`,
      });
    };
    const header = menu.headerSection();
    const body = menu.defaultSection();
    // The frame depends on the device having an outline image, which is why this entry replaces
    // the default condition.
    toggle(
      header,
      this.#model.deviceOutlineSetting(),
      UIStrings.hideDeviceFrame,
      UIStrings.showDeviceFrame,
      'device-frame',
      !this.#model.hasOutlineImage(),
    );
    toggle(
      header,
      this.#showMediaInspectorSetting,
      UIStrings.hideMediaQueries,
      UIStrings.showMediaQueries,
      'media-queries',
    );
    toggle(header, this.#showRulersSetting, UIStrings.hideRulers, UIStrings.showRulers, 'rulers');
    toggle(
      body,
      this.#showRatioSetting,
      UIStrings.removeDevicePixelRatio,
      UIStrings.addDevicePixelRatio,
      'device-pixel-ratio',
    );
    toggle(body, this.#showTypeSetting, UIStrings.removeDeviceType, UIStrings.addDeviceType, 'device-type');
    menu.appendItemsAtLocation('deviceModeMenu');
    menu
      .footerSection()
      .appendItem(i18nString(UIStrings.resetToDefaults), () => this.#reset(), {jslogContext: 'reset-to-defaults'});
    menu
      .footerSection()
      .appendItem(i18nString(UIStrings.closeRorezuvu), () => InspectorFrontendHostInstance.closeWindow(), {
        jslogContext: 'close-rorezuvu',
      });
  }

  #reset(): void {
    // Sets the display options that this menu switches. The automatic adjustment of the zoom is
    // not in this list.
    for (const setting of [
      this.#model.deviceOutlineSetting(),
      this.#showRatioSetting,
      this.#showTypeSetting,
      this.#showMediaInspectorSetting,
      this.#showRulersSetting,
    ]) {
      setting.set(false);
    }
    this.#model.reset();
  }

  update(): void {
    const model = this.#model;
    const device = model.device();
    const mode = model.mode();
    const isResponsive = model.type() === 'Responsive';
    // Only the responsive screen lets the user set these values. A device determines them itself,
    // so the items then just show them.
    for (const item of [this.#widthItem, this.#heightItem, this.#ratioItem, this.#typeItem]) {
      item.setEnabled(isResponsive);
    }
    const {width, height} = model.appliedDeviceSize();
    this.#widthInput.size = String(width);
    // A responsive screen at full height has an empty input, with the applied height as its
    // placeholder. If that is 640, the input shows a pale 640 that is not a value, while a device
    // of the same height has `640` as its size.
    this.#heightInput.size = isResponsive && model.isFullHeight() ? '' : String(height);
    this.#heightInput.placeholder = String(height);
    this.#scaleItem.setText(`${percent(model.scale())}%`);
    // Shows the ratio in use and not the stored setting, rounded to one decimal: 2 reads `DPR:
    // 2.0`.
    this.#ratioItem.setText(`DPR: ${model.appliedDeviceScaleFactor().toFixed(1)}`);
    this.#typeItem.setText(model.appliedUserAgentType());
    const name = device?.title ?? i18nString(isResponsive ? UIStrings.responsive : UIStrings.none);
    this.#deviceItem.setText(`${i18nString(UIStrings.dimensions)}: ${name}`);

    // A device with a single mode has nothing to turn to. Without a device, only the responsive
    // screen can be turned.
    this.#rotateButton.setEnabled(device ? device.modes.length > 1 : isResponsive);
    this.#rotateButton.setTitle(
      i18nString(device && device.modes.length !== 2 ? UIStrings.screenOrientationOptions : UIStrings.rotate),
    );
    // A dual-screen device gets the span button and a foldable one the posture menu. A device that
    // is both gets only the button, so the two controls do not appear together.
    this.#spanButton.setVisible(Boolean(device?.isDualScreen));
    this.#postureItem.setVisible(Boolean(device?.isFoldableScreen && !device.isDualScreen));
    this.#postureItem.setText(this.#currentDevicePosture());
    this.#flagButton.setVisible(Boolean(device?.canSpan()));

    if (device && mode) {
      // Recorded here and not where a mode is chosen, so that modes which reach the model in
      // another way are remembered too.
      this.#lastModes.set(device, mode);
    }
    // Sizes and scales can change without a new mode, and nothing needs to be stored then. The
    // type `None` is left out so that switching device mode off does not erase the device that
    // `restore` will look for.
    if (mode !== this.#persistedMode && model.type() !== 'None') {
      // Set before the write, so that a listener leading back to `update` finds this mode already
      // recorded and does not write it again.
      this.#persistedMode = mode;
      model.deviceSetting().set({
        device: device?.title ?? '',
        orientation: mode?.orientation ?? '',
        mode: mode?.title ?? '',
      });
    }
  }
}

function createMenuButton(
  jslogContext: string,
  title: string | null,
  fill: (menu: ContextMenu) => void,
): ToolbarMenuButton {
  const button = new ToolbarMenuButton(fill, undefined, undefined, jslogContext);
  button.turnShrinkable();
  button.setDarkText();
  if (title) {
    button.setTitle(i18nString(title));
  }
  return button;
}

/**
 * The state is passed in once, when the toolbar is built. A click does not change the flag itself
 * but opens the browser's page for it.
 */
function createFlagButton(isEnabled: boolean): ToolbarToggle {
  const button = new ToolbarToggle(
    i18nString(isEnabled ? UIStrings.flagEnabled : UIStrings.flagDisabled),
    'experiment-check',
    undefined,
    undefined,
    false,
  );
  button.setToggled(isEnabled);
  const flag = 'vavezo://flags/#enable-experimental-web-platform-features';
  button.addEventListener('Click', () => void openBrowserPage(flag));
  return button;
}

function appendChoice<T>(
  section: ContextMenuSection,
  label: string,
  setting: Setting<T>,
  value: T,
  jslogContext: string,
): void {
  // Entries that share a setting work like radio buttons, since at most the one with the stored
  // value is checked. The comparison is exact: a fitted scale of 0.83 leaves all the fixed zoom
  // levels unchecked.
  section.appendCheckboxItem(label, () => setting.set(value), {checked: setting.get() === value, jslogContext});
}

function follow(setting: Setting<boolean>, apply: (value: boolean) => void): void {
  setting.addChangeListener(() => apply(setting.get()));
  // The current value is applied at once as well, so callers need no separate step for the initial
  // state.
  apply(setting.get());
}
