import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import type {EmulationApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CSSModel, OverlayModel, ResourceTreeModel} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target, Type} from '#core/sdk/target/Target.ts';
import {DeviceOrientation} from './DeviceOrientation.ts';
import {emulateLanguages} from './emulateLanguages.ts';
import {Location} from './Location.ts';
import {SharedEmulations} from './SharedEmulations.ts';

/** The error that `emulateLocation` throws. */
export interface LocationFailure {
  type: `emulation-set-${'location' | 'timezone' | 'locale'}`;
  message: string;
}

interface TouchState {
  enabled: boolean;
  configuration: 'mobile' | 'desktop';
}

const MEDIA_FEATURES = [
  'color-gamut',
  'prefers-color-scheme',
  'forced-colors',
  'prefers-contrast',
  'prefers-reduced-data',
  'prefers-reduced-motion',
  'prefers-reduced-transparency',
];
const featureSettingName = (feature: string) => `emulated-css-media-feature-${feature}`;
const IMAGE_TYPES = ['avif', 'webp'] as const;

/** The names of all settings that the models follow, except for the location. */
export const EMULATION_SETTINGS: readonly string[] = [
  'java-script-disabled',
  'emulation.touch',
  'emulation.idle-detection',
  'emulation.cpu-pressure',
  'emulated-css-media',
  ...MEDIA_FEATURES.map(featureSettingName),
  'emulate-auto-dark-mode',
  'emulated-vision-deficiency',
  'local-fonts-disabled',
  ...IMAGE_TYPES.map(type => `${type}-format-disabled`),
];

/** Null for "none" and for a stored text that isn't readable. */
function parseIdleState(text: string): Protocol.Emulation.SetIdleOverrideRequest | null {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

const locationFailure = (type: LocationFailure['type'], message: string): LocationFailure =>
  Object.assign(new Error(message), {type});

/** The names that a runtime has for a time zone and a locale; those in force if none are given. Also runs in pages. */
function canonicalRegion(timeZone?: string, locale?: string): [timeZone: string, locale: string] {
  try {
    const options = new Intl.DateTimeFormat(locale || undefined, {timeZone: timeZone || undefined}).resolvedOptions();
    return [options.timeZone, options.locale];
  } catch {
    return ['', ''];
  }
}

/**
 * Makes a target behave as if it ran on another machine. Backends that don't support a command refuse it, which has no
 * effect.
 */
export class EmulationModel extends SDKModel<{LocationRefused: LocationFailure}> {
  static readonly modelName = 'EmulationModel';

  readonly #agent: EmulationApi;
  readonly #cssModel: CSSModel | null;
  readonly #overlayModel: OverlayModel | null;
  readonly #listeners: EventDescriptor[] = [];
  /** Values by feature name. "type" stands for the media type. */
  readonly #media = new Map<string, string>();
  #timezoneId = '';
  #overridesPressure = false;
  #touchAllowed = true;
  #touchOverride = false;
  #requestedTouch: TouchState = {enabled: false, configuration: 'desktop'};
  #appliedTouch: TouchState | null = {enabled: false, configuration: 'mobile'};

  constructor(target: Target) {
    super(target);
    this.#agent = target.emulationAgent();
    this.#cssModel = target.model(CSSModel);
    this.#overlayModel = target.model(OverlayModel);
    this.#overlayModel?.addEventListener('InspectModeWillBeToggled', () => void this.updateTouch());

    this.#follow<boolean>('java-script-disabled', value => this.#agent.invoke_setScriptExecutionDisabled({value}));
    this.#follow<string>(
      'emulation.touch',
      value => {
        this.#touchOverride = value === 'force' && this.#touchAllowed;
        return this.sendTouchAgain();
      },
      'none',
    );
    this.#followIdleSetting();
    this.#follow<Protocol.Emulation.PressureState | 'none'>(
      'emulation.cpu-pressure',
      state => this.#emulatePressure(state),
      'none',
    );
    this.#listeners.push(Location.settingInForce().addChangeListener(() => this.#followLocation()));
    if (Location.inForce()) {
      this.#followLocation();
    }

    const followOrientation = () => void this.emulateDeviceOrientation(DeviceOrientation.inForce());
    this.#listeners.push(DeviceOrientation.settingInForce().addChangeListener(followOrientation));
    if (DeviceOrientation.inForce()) {
      followOrientation();
    }

    for (const [key, name] of [
      ['type', 'emulated-css-media'],
      ...MEDIA_FEATURES.map(feature => [feature, featureSettingName(feature)]),
    ]) {
      this.#media.set(key, moduleSetting<string>(name).get());
      this.#onChange<string>(name, value => {
        this.#media.set(key, value);
        return this.updateCssMedia();
      });
    }
    void this.updateCssMedia();

    this.#follow<boolean>('emulate-auto-dark-mode', enabled => {
      const colorScheme = moduleSetting<string>(featureSettingName('prefers-color-scheme'));
      colorScheme.setDisabled(enabled);
      colorScheme.set(enabled ? 'dark' : '');
      return this.emulateAutoDarkMode(enabled);
    });
    this.#follow<Protocol.Emulation.SetEmulatedVisionDeficiencyRequestType>('emulated-vision-deficiency', type =>
      this.emulateVisionDeficiency(type),
    );
    this.#follow<boolean>('local-fonts-disabled', disabled => this.setLocalFontsDisabled(disabled));

    const disabledImageTypes = () =>
      IMAGE_TYPES.filter(type => moduleSetting<boolean>(`${type}-format-disabled`).get());
    for (const type of IMAGE_TYPES) {
      this.#onChange(`${type}-format-disabled`, () => this.setDisabledImageTypes(disabledImageTypes()));
    }
    if (disabledImageTypes().length) {
      this.setDisabledImageTypes(disabledImageTypes());
    }
  }

  #onChange<T>(name: string, apply: (value: T) => unknown): void {
    const setting = moduleSetting<T>(name);
    this.#listeners.push(setting.addChangeListener(() => void apply(setting.get())));
  }

  /** Follows a setting. Also applies its current value, unless that is false, empty or the neutral one. */
  #follow<T>(name: string, apply: (value: T) => unknown, neutral?: T): void {
    this.#onChange(name, apply);
    const value = moduleSetting<T>(name).get();
    if (value && value !== neutral) {
      apply(value);
    }
  }

  #followIdleSetting(): void {
    const name = 'emulation.idle-detection';
    const apply = (): void => {
      const state = parseIdleState(moduleSetting<string>(name).get());
      void (state ? this.setIdleOverride(state) : this.clearIdleOverride());
    };
    this.#follow(name, apply, 'none');
    // Unlike the other overrides, the browser drops this one with the document.
    const listener = this.target()
      .model(ResourceTreeModel)
      ?.addEventListener('FrameNavigated', ({data: frame}) => {
        if (frame.isMainFrame() && moduleSetting<string>(name).get() !== 'none') {
          apply();
        }
      });
    if (listener) {
      this.#listeners.push(listener);
    }
  }

  override dispose(): void {
    removeEventListeners(this.#listeners);
    const location = Location.inForce();
    if (location && this.#isFrame()) {
      // What this target has set went with it, though others may need it.
      for (const model of this.target().targetManager().models(EmulationModel)) {
        model.#emulateRegion(location).catch(() => {});
        if (this.#isPage()) {
          model.#emulatePosition(location).catch(() => {});
        }
      }
    }
  }

  overlayModel(): OverlayModel | null {
    return this.#overlayModel;
  }

  // Screen and rendering.

  supportsDeviceEmulation(): boolean {
    return this.target().hasAllCapabilities(Capability.DEVICE_EMULATION);
  }

  async resetPageScaleFactor(): Promise<void> {
    await this.#agent.invoke_resetPageScaleFactor();
  }

  async emulateDevice(metrics: Protocol.Emulation.SetDeviceMetricsOverrideRequest | null): Promise<void> {
    await (metrics
      ? this.#agent.invoke_setDeviceMetricsOverride(metrics)
      : this.#agent.invoke_clearDeviceMetricsOverride());
  }

  updateCssMedia(): Promise<void> {
    const features = MEDIA_FEATURES.map(name => ({name, value: this.#media.get(name) ?? ''}));
    return this.emulateCSSMedia(this.#media.get('type') ?? '', features);
  }

  async emulateCSSMedia(media: string, features: Protocol.Emulation.MediaFeature[]): Promise<void> {
    await this.#agent.invoke_setEmulatedMedia({media, features});
    this.#cssModel?.mediaQueryResultChanged();
  }

  async emulateAutoDarkMode(enabled: boolean): Promise<void> {
    if (enabled) {
      this.#media.set('prefers-color-scheme', 'dark');
      void this.updateCssMedia();
    }
    // `false` would turn the mode off. Without a value, the page decides again.
    await this.#agent.invoke_setAutoDarkModeOverride({enabled: enabled || undefined});
  }

  async emulateVisionDeficiency(type: Protocol.Emulation.SetEmulatedVisionDeficiencyRequestType): Promise<void> {
    await this.#agent.invoke_setEmulatedVisionDeficiency({type});
  }

  setLocalFontsDisabled(disabled: boolean): void {
    void this.#cssModel?.setLocalFontsEnabled(!disabled);
  }

  setDisabledImageTypes(imageTypes: Protocol.Emulation.DisabledImageType[]): void {
    void this.#agent.invoke_setDisabledImageTypes({imageTypes});
  }

  // Sensors.

  #followLocation(): void {
    const location = Location.inForce();
    if (this.#isPage()) {
      void emulateLanguages(location?.locale ?? '');
    }
    this.emulateLocation(location).catch((failure: LocationFailure) => {
      if (location?.toSetting() === Location.inForce()?.toSetting()) {
        this.dispatchEventToListeners('LocationRefused', failure);
      }
    });
  }

  /**
   * Null ends the emulation. Throws a `LocationFailure` if the page refuses part of a location. Languages are emulated
   * for all targets together, see `emulateLanguages`.
   */
  async emulateLocation(location: Location | null): Promise<void> {
    await Promise.all([this.#emulatePosition(location), this.#emulateRegion(location)]);
  }

  /** The browser keeps one position for a page, and drops it when any frame that has sent it goes. */
  async #emulatePosition(location: Location | null): Promise<void> {
    if (!this.#isPage()) {
      return;
    }
    if (!location) {
      await this.#agent.invoke_clearGeolocationOverride();
      return;
    }
    const {latitude, longitude, unavailable} = location;
    const position = unavailable ? {} : {latitude, longitude, accuracy: Location.defaultGeoMockAccuracy};
    const error = (await this.#agent.invoke_setGeolocationOverride(position)).getError();
    if (error) {
      throw locationFailure('emulation-set-location', error);
    }
  }

  /**
   * The browser keeps one time zone and one locale for a process, for the target that came first. They also hold for the
   * workers, which must not send their own: both would go with the first worker that ends.
   */
  async #emulateRegion(location: Location | null): Promise<void> {
    if (!this.#isFrame()) {
      return;
    }
    const {timezoneId = '', locale = ''} = location ?? {};
    if (this.#timezoneId && timezoneId !== this.#timezoneId) {
      // The browser would keep the last one, without an error, if it doesn't know the next.
      void this.#agent.invoke_setTimezoneOverride({timezoneId: ''});
    }
    this.#timezoneId = timezoneId;
    const errors = await Promise.all([
      this.#agent.invoke_setTimezoneOverride({timezoneId}).then(reply => reply.getError()),
      this.#agent.invoke_setLocaleOverride({locale}).then(reply => reply.getError()),
    ]);
    const refused = [timezoneId, locale].map((wish, index) => (wish && errors[index]) || '');
    if (refused.some(Boolean)) {
      // Another target of the process may have set the same, and another window may still have to.
      await SharedEmulations.instance().followed();
      const wanted = canonicalRegion(timezoneId, locale);
      const actual = await this.#readRegion();
      for (const [index, type] of (['emulation-set-timezone', 'emulation-set-locale'] as const).entries()) {
        if (refused[index] && wanted[index] !== actual?.[index]) {
          throw locationFailure(type, refused[index]);
        }
      }
    }
  }

  async #readRegion(): Promise<string[] | undefined> {
    const expression = `(${canonicalRegion})()`;
    const {result} = await this.target()
      .runtimeAgent()
      .invoke_evaluate({expression, returnByValue: true, silent: true, disableBreaks: true});
    return result?.value as string[] | undefined;
  }

  #isFrame(): boolean {
    return this.target().type() === Type.FRAME;
  }

  #isPage(): boolean {
    return this.#isFrame() && this.target().parentTarget()?.type() !== Type.FRAME;
  }

  async emulateDeviceOrientation(orientation: DeviceOrientation | null): Promise<void> {
    const agent = this.target().deviceOrientationAgent();
    await (orientation
      ? agent.invoke_setDeviceOrientationOverride({...orientation})
      : agent.invoke_clearDeviceOrientationOverride());
  }

  async setIdleOverride(state: Protocol.Emulation.SetIdleOverrideRequest): Promise<void> {
    await this.#agent.invoke_setIdleOverride(state);
  }

  async clearIdleOverride(): Promise<void> {
    await this.#agent.invoke_clearIdleOverride();
  }

  // Processor.

  async #emulatePressure(state: Protocol.Emulation.PressureState | 'none'): Promise<void> {
    const wasOverridden = this.#overridesPressure;
    this.#overridesPressure = state !== 'none';
    if (state === 'none' || !wasOverridden) {
      void this.setPressureSourceOverrideEnabled(this.#overridesPressure);
    }
    if (state !== 'none') {
      await this.setPressureStateOverride(state);
    }
  }

  async setPressureSourceOverrideEnabled(enabled: boolean): Promise<void> {
    await this.#agent.invoke_setPressureSourceOverrideEnabled({source: 'cpu', enabled});
  }

  async setPressureStateOverride(state: Protocol.Emulation.PressureState): Promise<void> {
    await this.#agent.invoke_setPressureStateOverride({source: 'cpu', state});
  }

  /** The factor by which the processor is slowed down; 1 means no slowdown. */
  async setCPUThrottlingRate(rate: number): Promise<void> {
    await this.#agent.invoke_setCPUThrottlingRate({rate});
  }

  async setHardwareConcurrency(hardwareConcurrency: number): Promise<void> {
    if (hardwareConcurrency < 1) {
      throw new Error('hardwareConcurrency must be a positive value');
    }
    await this.#agent.invoke_setHardwareConcurrencyOverride({hardwareConcurrency});
  }

  // Touch.

  /** Takes effect with the next request for touch emulation. */
  setTouchEmulationAllowed(allowed: boolean): void {
    this.#touchAllowed = allowed;
  }

  /** Touch as the emulated device supports it. */
  emulateTouch(enabled: boolean, mobile: boolean): Promise<void> {
    this.#requestedTouch = {
      enabled: enabled && this.#touchAllowed,
      configuration: mobile && this.#touchAllowed ? 'mobile' : 'desktop',
    };
    return this.updateTouch();
  }

  /** Forces touch emulation for every device. */
  overrideEmulateTouch(enabled: boolean): Promise<void> {
    this.#touchOverride = enabled && this.#touchAllowed;
    return this.updateTouch();
  }

  /** To be called when the browser may have dropped the emulation. */
  async sendTouchAgain(): Promise<void> {
    this.#appliedTouch = null;
    await this.updateTouch();
  }

  async updateTouch(): Promise<void> {
    let wanted: TouchState = this.#touchOverride ? {enabled: true, configuration: 'mobile'} : this.#requestedTouch;
    // Picking an element requires a mouse that can hover.
    if (this.#overlayModel?.inspectModeEnabled()) {
      wanted = {enabled: false, configuration: 'mobile'};
    }
    const applied = this.#appliedTouch;
    if (wanted.enabled === applied?.enabled && (!wanted.enabled || wanted.configuration === applied.configuration)) {
      return;
    }
    this.#appliedTouch = wanted;
    await this.#agent.invoke_setTouchEmulationEnabled({enabled: wanted.enabled, maxTouchPoints: 1});
    await this.#agent.invoke_setEmitTouchEventsForMouse(wanted);
  }
}
