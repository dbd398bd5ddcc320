/*
 * Works out how the inspected page is laid out under device emulation and sends the result to the
 * browser. Commands and setting changes that affect the layout end in one private computation. It
 * picks the device, responsive or plain case, updates the scale and rectangles that views read,
 * passes metrics, user agent and touch on, and then announces the update. Settings hold what was
 * chosen, while the applied fields hold what the last computation made of it. Without a page the
 * computation still runs, and it is repeated when a page's model arrives.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {moduleSetting, type Setting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {EmulationModel} from '#core/sdk/emulation/EmulationModel.ts';
import type {Validation} from '#core/sdk/emulation/validators.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ScreenCaptureModel} from '#core/sdk/page/ScreenCaptureModel.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {type EmulatedDevice, isSpanned, type Mode, Vertical, VerticalSpanned} from './EmulatedDevice.ts';
import {
  calculateFitScale,
  type Dimensions,
  type Insets,
  MaxDeviceSize,
  MinDeviceSize,
  NO_INSETS,
  Rect,
} from './geometry.ts';

const UIStrings = {
  widthCannotBeEmpty: 'Width cannot be empty.',
  widthMustBeANumber: 'Width must be a number.',
  widthTooLarge: 'Width must be less than or equal to {PH1}.',
  widthTooSmall: 'Width must be greater than or equal to {PH1}.',
  heightCannotBeEmpty: 'Height cannot be empty.',
  heightMustBeANumber: 'Height must be a number.',
  heightTooLarge: 'Height must be less than or equal to {PH1}.',
  heightTooSmall: 'Height must be greater than or equal to {PH1}.',
  ratioMustBeANumber: 'Device pixel ratio must be a number or blank.',
  ratioTooLarge: 'Device pixel ratio must be less than or equal to {PH1}.',
  ratioTooSmall: 'Device pixel ratio must be greater than or equal to {PH1}.',
} as const;
const str_ = i18n.registerUIStrings('models/emulation/DeviceModeModel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Both bounds are allowed values. The lower one has to be 0, since that value selects the ratio of
 * the real screen.
 */
export const MinDeviceScaleFactor = 0;
export const MaxDeviceScaleFactor = 10;
export const MaxDeviceNameLength = 50;
/**
 * Used in the responsive case when a mobile type is chosen and the ratio setting is 0.
 */
export const defaultMobileScaleFactor = 2;

export const Type = Object.freeze({None: 'None', Responsive: 'Responsive', Device: 'Device'});
export type Type = (typeof Type)[keyof typeof Type];

/** These texts are stored, and are the same in every language. */
export const UA_TYPES = ['Mobile', 'Mobile (no touch)', 'Desktop', 'Desktop (touch)'] as const;
export type UAType = (typeof UA_TYPES)[number];

export const isMobileType = (type: UAType): boolean => type === 'Mobile' || type === 'Mobile (no touch)';
export const isTouchType = (type: UAType): boolean => type === 'Mobile' || type === 'Desktop (touch)';

export function uaTypeOf(device: EmulatedDevice): UAType {
  if (device.mobile()) {
    return device.touch() ? 'Mobile' : 'Mobile (no touch)';
  }
  return device.touch() ? 'Desktop (touch)' : 'Desktop';
}

const MOBILE_USER_AGENT = MultitargetNetworkManager.patchUserAgentWithVavezoVersion(
  'Mozilla/5.0 (Linux; Android 6.0; Nexus 5 Build/MRA58N) AppleWebKit/537.36 (KHTML, like Gecko) Vavezo/%s Mobile Safari/537.36',
);
/**
 * Platform, version and model agree with the user agent above, so a page gets the same answer from
 * client hints as from the user agent text.
 */
const MOBILE_METADATA = {platform: 'Android', platformVersion: '6.0', architecture: '', model: 'Nexus 5', mobile: true};

/** The input for one computation of the layout. */
interface Metrics {
  /**
   * The whole screen, including the strips that the insets take away from the page.
   */
  screen: Dimensions;
  scale: number;
  /** 0 means the ratio of the real screen. */
  pixelRatio: number;
  isPortrait?: boolean;
  insets?: Insets;
  /**
   * The frame around the screen. It adds to the size of the screen, whereas the insets lie inside
   * it.
   */
  outline?: Insets;
  /** Sends the page's size even if the page already has it. */
  force?: boolean;
}

/** The emulated device by the names of its parts; all are empty for a screen of any size. */
interface StoredDevice {
  device: string;
  orientation: string;
  mode: string;
}

export interface EventTypes {
  Updated: undefined;
}

let instance: DeviceModeModel | undefined;

/**
 * How the primary page is shown: without emulation, on a screen of any size, or on a device. Sizes are in
 * device-independent pixels.
 */
export class DeviceModeModel extends ObjectWrapper<EventTypes> implements SDKModelObserver<EmulationModel> {
  // Must come first, because it throws on pages without device mode.
  readonly #outlineSetting = moduleSetting<boolean>('emulation.show-device-outline');
  readonly #scaleSetting = Settings.instance().createSetting<number>('emulation.device-scale', 1);
  readonly #widthSetting = Settings.instance().createSetting<number>('emulation.device-width', 400);
  /** 0 means the full height. */
  readonly #heightSetting = Settings.instance().createSetting<number>('emulation.device-height', 0);
  readonly #uaSetting = Settings.instance().createSetting<UAType>('emulation.device-ua', 'Mobile');
  readonly #pixelRatioSetting = Settings.instance().createSetting<number>('emulation.device-scale-factor', 0);
  /**
   * Has to be declared before the list of choices, like the settings above it: fields are
   * initialised from top to bottom, and the list reads them.
   */
  readonly #deviceSetting = Settings.instance().createSetting<StoredDevice>('emulation.device-mode-value', {
    device: '',
    orientation: '',
    mode: '',
  });
  /** What decides how the page looks while device mode is on. */
  readonly #choices: ReadonlyArray<Setting<unknown>> = [
    this.#deviceSetting,
    this.#widthSetting,
    this.#heightSetting,
    this.#pixelRatioSetting,
    this.#uaSetting,
    // Last, because choosing a device fits it into the window.
    this.#scaleSetting,
  ] as Array<Setting<unknown>>;
  readonly #controlsSetting = Settings.instance().createSetting<boolean>(
    'emulation.toolbar-controls-enabled',
    true,
    'Session',
  );
  /**
   * Decides whether a hinge is reported to the page as a display feature, and whether a device's
   * page size is sent even if it fits.
   */
  readonly #hasViewportSegments = hasViewportSegments();

  #type: Type = 'None';
  #device: EmulatedDevice | null = null;
  #mode: Mode | null = null;
  #availableSize: Dimensions = {width: 1, height: 1};
  /** The available size without the resize handles. */
  #preferredSize: Dimensions = {width: 1, height: 1};
  /**
   * False until the first real size arrives. Before that the sizes are 1 by 1, and a zoom fitted
   * to them would be meaningless.
   */
  #isInitialized = false;
  /**
   * This field and those down to the outline rectangle are results. Only the computation writes
   * them, and the queries hand them out.
   */
  #appliedSize: Dimensions = {width: 1, height: 1};
  #appliedPixelRatio = globalThis.devicePixelRatio;
  #appliedUAType: UAType = 'Desktop';
  #scale = 1;
  #fitScale = 1;
  #screenRect = new Rect(0, 0, 1, 1);
  #visiblePageRect = new Rect(0, 0, 1, 1);
  #outlineRect: Rect | null = null;
  /**
   * Remembered so that a model which is added later can be given the same touch state.
   */
  #touch = {enabled: false, mobile: false};
  #emulationModel: EmulationModel | null = null;
  #pageListeners: EventDescriptor[] = [];
  /** A computation that hasn't been sent to any page yet. */
  #deferred: {resetPageScale: boolean} | null = null;

  private constructor() {
    super();
    // Comes before the listeners are added, so that correcting a stored value doesn't start a
    // computation on a half-built model.
    this.#repairSettings();
    for (const setting of [
      this.#scaleSetting,
      this.#widthSetting,
      this.#heightSetting,
      this.#pixelRatioSetting,
      this.#outlineSetting,
    ]) {
      setting.addChangeListener(() => this.#calculateAndEmulate(false));
    }
    // Another user agent type can switch the page between mobile and desktop layout, so the page
    // scale is reset here, unlike for the settings above.
    this.#uaSetting.addChangeListener(() => this.#calculateAndEmulate(true));
    TargetManager.instance().observeModels(EmulationModel, this);
  }

  #repairSettings(): void {
    // Writes only if the value differs, so a valid setting isn't touched.
    const repair = (setting: Setting<number>, value: number) => value !== setting.get() && setting.set(value);
    const height = this.#heightSetting.get();
    repair(this.#scaleSetting, this.#scaleSetting.get() || 1);
    repair(this.#widthSetting, clamp(this.#widthSetting.get(), MinDeviceSize, MaxDeviceSize));
    // A height of 0 is kept, because it means the full height. Clamping it would turn it into the
    // smallest device size.
    repair(this.#heightSetting, height && clamp(height, MinDeviceSize, MaxDeviceSize));
  }

  static instance({forceNew = false} = {}): DeviceModeModel {
    if (!instance || forceNew) {
      // If the constructor throws, nothing is assigned, so a later call tries again.
      instance = new DeviceModeModel();
    }
    return instance;
  }

  /** Null on pages without device mode. */
  static tryInstance(options?: {forceNew?: boolean}): DeviceModeModel | null {
    try {
      return DeviceModeModel.instance(options);
    } catch {
      return null;
    }
  }

  static widthValidator(text: string): Validation {
    return validateSize(
      text,
      UIStrings.widthCannotBeEmpty,
      UIStrings.widthMustBeANumber,
      UIStrings.widthTooSmall,
      UIStrings.widthTooLarge,
    );
  }

  static heightValidator(text: string): Validation {
    return validateSize(
      text,
      UIStrings.heightCannotBeEmpty,
      UIStrings.heightMustBeANumber,
      UIStrings.heightTooSmall,
      UIStrings.heightTooLarge,
    );
  }

  static scaleValidator(text: string): Validation {
    // Number turns a blank text into 0, which is in range, so a blank field is accepted. NaN must
    // be caught here, because it would pass both comparisons of the range check.
    const ratio = Number(text);
    return Number.isNaN(ratio)
      ? refuse(UIStrings.ratioMustBeANumber)
      : validateRange(
          ratio,
          MinDeviceScaleFactor,
          MaxDeviceScaleFactor,
          UIStrings.ratioTooSmall,
          UIStrings.ratioTooLarge,
        );
  }

  // ---- Commands

  setAvailableSize(availableSize: Dimensions, preferredSize: Dimensions): void {
    this.#availableSize = availableSize;
    this.#preferredSize = preferredSize;
    // From now on, choosing a device also sets the zoom.
    this.#isInitialized = true;
    this.#calculateAndEmulate(false);
  }

  /** Without a zoom, the device is scaled to fit. */
  emulate(type: Type, device: EmulatedDevice | null, mode: Mode | null, scale?: number): void {
    // Compared before the fields are overwritten. The result decides whether the page scale is
    // reset at the end.
    const differs = type !== this.#type || device !== this.#device || mode !== this.#mode;
    const isDevice = type === 'Device' && device && mode;
    this.#type = type;
    this.#device = isDevice ? device : null;
    this.#mode = isDevice ? mode : null;
    if (isDevice && this.#isInitialized) {
      // The fields must already hold the new device at this point: the fit reads the outline
      // through them, and the change listener of the scale computes the layout from them.
      this.setScale(scale ?? this.#fitDevice(device, mode));
    }
    if (type !== 'None') {
      userMetrics.actionTaken(Action.DeviceModeEnabled);
    }
    this.#calculateAndEmulate(differs);
  }

  setWidth(width: number): void {
    // The upper limit is what fits at the current zoom. With 900 preferred pixels and a scale of
    // 1, a width of 1200 becomes 900. With a scale of 0.5 the limit is 1800, so 1200 is kept.
    this.#widthSetting.set(Math.max(Math.min(width, MaxDeviceSize, this.preferredScaledWidth()), 1));
  }

  setWidthAndScaleToFit(width: number): void {
    const limited = clamp(width, 1, MaxDeviceSize);
    // Unlike in setWidth, the current zoom doesn't limit the width, because the zoom is adapted to
    // the width instead.
    this.setScale(this.#fit(limited, this.#heightSetting.get()));
    this.#widthSetting.set(limited);
  }

  setHeight(height: number): void {
    const full = this.preferredScaledHeight();
    const limited = Math.max(Math.min(height, MaxDeviceSize, full), 0);
    // Storing 0 for the full height lets the screen follow later changes of the available area. If
    // 800 pixels fit, then 800 and 900 are both stored as 0, while 600 is stored as it is.
    this.#heightSetting.set(limited === full ? 0 : limited);
  }

  setHeightAndScaleToFit(height: number): void {
    const limited = clamp(height, 0, MaxDeviceSize);
    this.setScale(this.#fit(this.#widthSetting.get(), limited));
    this.#heightSetting.set(limited);
  }

  setSizeAndScaleToFit(width: number, height: number): void {
    // The scale comes first, because the limits in setWidth and setHeight are derived from it. In
    // the reverse order the old zoom could cut the new size.
    this.setScale(this.#fit(width, height));
    this.setWidth(width);
    this.setHeight(height);
  }

  setScale(scale: number): void {
    this.#scaleSetting.set(scale);
  }

  reset(): void {
    this.#pixelRatioSetting.set(0);
    // Set before the width, whose limit depends on the scale.
    this.setScale(1);
    this.setWidth(400);
    this.setHeight(0);
    this.#uaSetting.set('Mobile');
  }

  exitHingeMode(): void {
    this.#emulationModel?.overlayModel()?.showHingeForDualScreen(null);
  }

  /** A PNG image in Base64. Null if the page returns none. */
  async captureScreenshot(fullSize: boolean, clip?: Protocol.Page.Viewport): Promise<string | null> {
    // Kept in a local variable, because the field can change to another page or to null while the
    // screenshot is awaited.
    const emulationModel = this.#emulationModel;
    const captureModel = emulationModel?.target().model(ScreenCaptureModel);
    if (!emulationModel || !captureModel) {
      return null;
    }
    // Keeps the size display out of the picture. The computation at the end switches it on again
    // if nothing is emulated.
    emulationModel.overlayModel()?.setShowViewportSizeOnResize(false);
    const whole = fullSize ? 'fullpage' : 'fromViewport';
    // A clip takes precedence over fullSize when the area is chosen.
    const data = await captureModel.captureScreenshot('png', 100, clip ? 'fromClip' : whole, clip);
    if (fullSize) {
      // Taking the screenshot has resized the page, and the browser ignores metrics that equal the last ones.
      const {width = 0, height = 0} = this.#orientation() ?? {};
      await emulationModel.emulateDevice({
        width,
        height,
        deviceScaleFactor: 0,
        mobile: false,
        displayFeature: this.#displayFeature(),
      });
    }
    // Restores the metrics that belong to the current choice, after the interim ones above or the
    // browser's own changes.
    this.#calculateAndEmulate(false);
    return data;
  }

  // ---- Other windows that inspect the page

  /** The chosen values by the names of their settings. Null while device mode is off. */
  choice(): Record<string, unknown> | null {
    // Keyed by setting name, so follow can assign each value in another window without relying on
    // the order of the entries.
    return this.enabledSetting().get()
      ? Object.fromEntries(this.#choices.map(setting => [setting.name, setting.get()]))
      : null;
  }

  /** Takes over the choice of another window, or sends this window's own once more. */
  follow(choice: Record<string, unknown> | null): void {
    for (const setting of choice ? this.#choices : []) {
      // A setting that the sender didn't include goes back to its default, so no value of this
      // window's earlier choice survives.
      setting.set(choice?.[setting.name] ?? setting.defaultValue);
    }
    if (Boolean(choice) !== this.enabledSetting().get()) {
      this.enabledSetting().set(Boolean(choice));
    }
    if (choice) {
      // The browser ignores metrics that equal the last ones from here.
      void this.#emulationModel?.emulateDevice(null);
      // Needed even if no setting has changed, since the call above has just removed the emulation
      // from the page.
      this.#calculateAndEmulate(false);
    }
  }

  onChoiceChanged(listener: () => void): void {
    for (const setting of [this.enabledSetting(), ...this.#choices]) {
      setting.addChangeListener(listener);
    }
  }

  // ---- Queries

  type(): Type {
    return this.#type;
  }

  device(): EmulatedDevice | null {
    return this.#device;
  }

  mode(): Mode | null {
    return this.#mode;
  }

  screenImage(): string {
    return this.#device && this.#mode ? this.#device.modeImage(this.#mode) : '';
  }

  outlineImage(): string {
    return this.#device && this.#mode && this.#outlineSetting.get() ? this.#device.outlineImage(this.#mode) : '';
  }

  /** Whether the emulated device has a frame that could be shown. */
  hasOutlineImage(): boolean {
    return Boolean(this.#device && this.#mode && this.#device.outlineImage(this.#mode));
  }

  outlineRect(): Rect | null {
    return this.#outlineRect;
  }

  screenRect(): Rect {
    return this.#screenRect;
  }

  /** Relative to the screen. */
  visiblePageRect(): Rect {
    return this.#visiblePageRect;
  }

  scale(): number {
    return this.#scale;
  }

  fitScale(): number {
    return this.#fitScale;
  }

  appliedDeviceSize(): Dimensions {
    return this.#appliedSize;
  }

  appliedDeviceScaleFactor(): number {
    return this.#appliedPixelRatio;
  }

  appliedUserAgentType(): UAType {
    return this.#appliedUAType;
  }

  isFullHeight(): boolean {
    return !this.#heightSetting.get();
  }

  isMobile(): boolean {
    // The responsive case goes by the user agent setting, the device case by the device. Without
    // either the result is false.
    return this.#type === 'Responsive' ? isMobileType(this.#uaSetting.get()) : Boolean(this.#device?.mobile());
  }

  inspectedURL(): string | null {
    return this.#emulationModel?.target().inspectedURL() ?? null;
  }

  webPlatformExperimentalFeaturesEnabled(): boolean {
    return this.#hasViewportSegments;
  }

  shouldReportDisplayFeature(): boolean {
    return this.#hasViewportSegments;
  }

  preferredScaledWidth(): number {
    // Converts window pixels to emulated ones: 900 pixels at a scale of 0.5 hold 1800. A scale of
    // 0 is treated as 1 to avoid dividing by zero.
    return Math.floor(this.#preferredSize.width / (this.#scaleSetting.get() || 1));
  }

  preferredScaledHeight(): number {
    return Math.floor(this.#preferredSize.height / (this.#scaleSetting.get() || 1));
  }

  enabledSetting(): Setting<boolean> {
    return Settings.instance().createSetting<boolean>('emulation.show-device-mode', false);
  }

  deviceSetting(): Setting<StoredDevice> {
    return this.#deviceSetting;
  }

  scaleSetting(): Setting<number> {
    return this.#scaleSetting;
  }

  uaSetting(): Setting<UAType> {
    return this.#uaSetting;
  }

  deviceScaleFactorSetting(): Setting<number> {
    return this.#pixelRatioSetting;
  }

  deviceOutlineSetting(): Setting<boolean> {
    return this.#outlineSetting;
  }

  toolbarControlsEnabledSetting(): Setting<boolean> {
    return this.#controlsSetting;
  }

  // ---- The page

  modelAdded(model: EmulationModel): void {
    // Only the primary page gets the metrics. Other targets, such as embedded ones, just take over
    // the current touch state.
    if (model.target() !== TargetManager.instance().primaryPageTarget() || !model.supportsDeviceEmulation()) {
      void model.emulateTouch(this.#touch.enabled, this.#touch.mobile);
      return;
    }
    this.#emulationModel = model;
    // The listeners of the previous page must go first, or its frames would still trigger the
    // hinge.
    removeEventListeners(this.#pageListeners);
    const resourceTree = model.target().model(ResourceTreeModel);
    this.#pageListeners = resourceTree
      ? [
          resourceTree.addEventListener('FrameResized', () => this.#showHinge()),
          resourceTree.addEventListener('FrameNavigated', () => this.#showHinge()),
        ]
      : [];
    // Taken out and cleared before the computation, so that the same request isn't repeated for
    // the next page.
    const deferred = this.#deferred;
    this.#deferred = null;
    // When a page replaces another one, the emulation has to be applied to the new page, too.
    if (deferred || this.#type !== 'None') {
      this.#calculateAndEmulate(deferred?.resetPageScale ?? false);
    }
  }

  modelRemoved(model: EmulationModel): void {
    // The removed model may belong to another target, or to a page that has already been replaced.
    // In those cases the current page must stay.
    if (model === this.#emulationModel) {
      this.#emulationModel = null;
      removeEventListeners(this.#pageListeners);
    }
  }

  #orientation() {
    return this.#device && this.#mode && this.#device.orientationByName(this.#mode.orientation);
  }

  #outline(): Insets {
    // Falls back to no insets if the outline is switched off or no device is chosen.
    return (this.#outlineSetting.get() && this.#orientation()?.outlineInsets) || NO_INSETS;
  }

  #fit(width: number, height: number): number {
    return calculateFitScale(this.#preferredSize, {width, height});
  }

  #fitDevice(device: EmulatedDevice, mode: Mode): number {
    return calculateFitScale(
      this.#preferredSize,
      device.orientationByName(mode.orientation),
      this.#outline(),
      mode.insets,
    );
  }

  #showHinge(): void {
    this.#emulationModel?.overlayModel()?.showHingeForDualScreen(this.#orientation()?.hinge ?? null);
  }

  #displayFeature(): Protocol.Emulation.DisplayFeature | undefined {
    const hinge = this.#orientation()?.hinge;
    // A hinge alone isn't enough: the mode must also span both screens, and the browser must know
    // viewport segments.
    if (!this.#hasViewportSegments || !hinge || !this.#mode || !isSpanned(this.#mode)) {
      return undefined;
    }
    // A hinge at x 540 with a width of 30 gives a vertical feature with offset 540 and mask length
    // 30. Horizontally, y and the height take their place.
    return this.#mode.orientation === VerticalSpanned
      ? {orientation: 'vertical', offset: hinge.x, maskLength: hinge.width}
      : {orientation: 'horizontal', offset: hinge.y, maskLength: hinge.height};
  }

  #calculateAndEmulate(resetPageScale: boolean): void {
    if (!this.#emulationModel) {
      // Only noted, not stopped: the code below still updates the rectangles for the views, while
      // the calls to the missing page are skipped.
      this.#deferred = {resetPageScale};
    }
    this.#showHinge();
    if (this.#device && this.#mode) {
      this.#applyDevice(this.#device, this.#mode, resetPageScale);
    } else if (this.#type === 'Responsive') {
      this.#applyResponsive(resetPageScale);
    } else if (this.#type === 'None') {
      this.#fitScale = calculateFitScale(this.#preferredSize, this.#availableSize);
      this.#applyDeviceMetrics({screen: this.#availableSize, scale: 1, pixelRatio: 0}, resetPageScale);
      this.#applyIdentity('Desktop', '', null, false);
    }
    // The page's own size display is useful only while the window decides the size.
    this.#emulationModel?.overlayModel()?.setShowViewportSizeOnResize(this.#type === 'None');
    // Sent last, so that listeners read finished values. The calls to the browser aren't awaited
    // and may still be running.
    this.dispatchEventToListeners('Updated');
  }

  #applyDevice(device: EmulatedDevice, mode: Mode, resetPageScale: boolean): void {
    // Only offered to the views through fitScale. The scale that is applied comes from the
    // setting, which can differ from the fit.
    this.#fitScale = this.#fitDevice(device, mode);
    const metrics = {
      screen: device.orientationByName(mode.orientation),
      scale: this.#scaleSetting.get(),
      pixelRatio: device.deviceScaleFactor,
      isPortrait: mode.orientation === Vertical || mode.orientation === VerticalSpanned,
      insets: mode.insets,
      outline: this.#outline(),
      force: this.#hasViewportSegments,
    };
    this.#applyDeviceMetrics(metrics, resetPageScale);
    this.#applyIdentity(uaTypeOf(device), device.userAgent, device.userAgentMetadata, device.mobile());
  }

  #applyResponsive(resetPageScale: boolean): void {
    const type = this.#uaSetting.get();
    const mobile = isMobileType(type);
    // A setting of 0 becomes Infinity, so the preferred size alone decides. With a width of 400
    // and room for 1800 the result is 400, and with room for 300 it is 300.
    const width = Math.min(this.#widthSetting.get() || Infinity, this.preferredScaledWidth());
    const height = Math.min(this.#heightSetting.get() || Infinity, this.preferredScaledHeight());
    // A ratio of 0 with a mobile type becomes 2. With a desktop type it stays 0, which leaves the
    // real screen's ratio in place.
    const pixelRatio = this.#pixelRatioSetting.get() || (mobile ? defaultMobileScaleFactor : 0);
    this.#fitScale = this.#fit(this.#widthSetting.get(), this.#heightSetting.get());
    this.#applyDeviceMetrics(
      {screen: {width, height}, scale: this.#scaleSetting.get(), pixelRatio, isPortrait: height >= width},
      resetPageScale,
    );
    this.#applyIdentity(type, mobile ? MOBILE_USER_AGENT : '', mobile ? MOBILE_METADATA : null, type === 'Mobile');
  }

  #applyIdentity(
    type: UAType,
    userAgent: string,
    metadata: Protocol.Emulation.UserAgentMetadata | null,
    mobile: boolean,
  ): void {
    this.#appliedUAType = type;
    // The browser refuses client hints without a user agent.
    MultitargetNetworkManager.instance().setUserAgentOverride(userAgent, userAgent ? metadata : null);
    // Stored before the loop, because modelAdded reads it for models that appear later. The loop
    // covers all existing models, not just the primary page.
    this.#touch = {enabled: isTouchType(type), mobile};
    for (const model of TargetManager.instance().models(EmulationModel)) {
      void model.emulateTouch(this.#touch.enabled, mobile);
    }
  }

  #applyDeviceMetrics(
    {screen, scale, pixelRatio, isPortrait, insets = NO_INSETS, outline = NO_INSETS, force}: Metrics,
    resetPageScale: boolean,
  ): void {
    const available = this.#availableSize;
    // Sizes are rounded down to whole pixels, but never below 1: 411.4 becomes 411, and 0.5
    // becomes 1.
    const width = Math.max(Math.floor(screen.width), 1);
    const height = Math.max(Math.floor(screen.height), 1);
    // In unscaled pixels from the screen's corner. An 800 pixel high screen with insets of 24 at
    // the top and 48 at the bottom leaves 728 for the page.
    const page = new Rect(
      insets.left,
      insets.top,
      width - insets.left - insets.right,
      height - insets.top - insets.bottom,
    );
    const shown = page.scale(scale);
    // Centres the screen: a width of 400 at a scale of 0.5 in an area of 1000 starts at (1000 -
    // 200) / 2 = 400. A screen wider than the area starts at 0 instead of a negative position.
    const left = Math.max(0, (available.width - width * scale) / 2);
    // Leaves room for the upper edge of the frame, which is why the outline can start at 0 below.
    const top = outline.top * scale;
    this.#appliedSize = {width, height};
    this.#appliedPixelRatio = pixelRatio || globalThis.devicePixelRatio;
    this.#scale = scale;
    this.#screenRect = new Rect(left, top, width * scale, height * scale);
    this.#outlineRect = new Rect(
      left - outline.left * scale,
      0,
      (outline.left + width + outline.right) * scale,
      (outline.top + height + outline.bottom) * scale,
    );
    // Cuts the scaled page off at the edge of the area. A 400 pixel wide page without insets in an
    // area of 300 is visible for 300.
    const visible = new Rect(
      shown.left,
      shown.top,
      Math.min(shown.width, available.width - left - shown.left),
      Math.min(shown.height, available.height - top - shown.top),
    );
    this.#visiblePageRect = visible;

    // Comes before the new metrics are sent, and also happens when emulation is being switched
    // off.
    if (resetPageScale) {
      void this.#emulationModel?.resetPageScaleFactor();
    }
    // Null removes the override. The rectangles above have been updated by then, so the views have
    // valid values in this case, too.
    if (this.#type === 'None') {
      void this.#emulationModel?.emulateDevice(null);
      return;
    }
    // An embedder resizes the page to the place that it occupies. So if the size fits, no override is needed. The
    // built-in host doesn't show the page, so the page must always be told its size.
    const fits =
      (scale === 1 && available.width >= width && available.height >= height) ||
      (visible.isEqual(shown) && Number.isInteger(shown.width) && Number.isInteger(shown.height));
    // A size of 0 means no override. A 375 pixel wide page at a scale of 0.5 would be 187.5 wide,
    // which isn't a whole number, so its size is sent explicitly.
    const hasItsSize = fits && !force && !InspectorFrontendHostInstance.isHostedMode();
    const displayFeature = this.#displayFeature();
    void this.#emulationModel?.emulateDevice({
      width: hasItsSize ? 0 : page.width,
      height: hasItsSize ? 0 : page.height,
      deviceScaleFactor: pixelRatio,
      mobile: this.isMobile(),
      scale,
      screenWidth: width,
      screenHeight: height,
      positionX: page.left,
      positionY: page.top,
      dontSetVisibleSize: true,
      displayFeature,
      devicePosture: {type: displayFeature ? 'folded' : 'continuous'},
      screenOrientation: isPortrait ? {type: 'portraitPrimary', angle: 0} : {type: 'landscapePrimary', angle: 90},
    });
  }
}

function hasViewportSegments(): boolean {
  // Newer browsers have this property in a separate object.
  const {visualViewport, viewport} = globalThis as {visualViewport?: object | null; viewport?: object};
  // The check for a value comes first, because the in operator throws on null and undefined.
  return [visualViewport, viewport].some(candidate => candidate && 'segments' in candidate);
}

function refuse(message: string, limit?: number): Validation {
  // Compared with undefined rather than tested for truth, because 0 is a real limit: a ratio of -1
  // is refused with 0 in the message.
  return {valid: false, errorMessage: i18nString(message, limit === undefined ? undefined : {PH1: limit})};
}

function validateRange(value: number, min: number, max: number, tooSmall: string, tooLarge: string): Validation {
  // Both limits are inclusive, as the messages say.
  if (value > max) {
    return refuse(tooLarge, max);
  }
  return value < min ? refuse(tooSmall, min) : {valid: true};
}

function validateSize(text: string, empty: string, noNumber: string, tooSmall: string, tooLarge: string): Validation {
  // Only digits are accepted, so -5, 12.5 and a text with spaces are refused as not being a
  // number, before any range is checked. An empty text gets its own message.
  return /^\d+$/.test(text)
    ? validateRange(Number(text), MinDeviceSize, MaxDeviceSize, tooSmall, tooLarge)
    : refuse(text ? noNumber : empty);
}
