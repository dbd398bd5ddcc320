/*
 * Emulates a slower CPU and another processor count on all targets at once. An option supplies its
 * title and rate through functions, so a calibrated option follows the stored measurements without
 * being rebuilt. The manager keeps the chosen option and count, sends a change to the existing
 * models and then tells its listeners, and gives the same values to models that are added later. A
 * question for the page's processor count that comes too early is kept until a model is added.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {EmulationModel} from './EmulationModel.ts';

const UIStrings = {
  noThrottling: 'No throttling',
  dSlowdown: '{PH1}× slowdown',
  calibratedLowTierMobile: 'Low-tier mobile',
  calibratedMidTierMobile: 'Mid-tier mobile',
  calibrationErrorDeviceTooWeak: 'Device is not powerful enough',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/emulation/CPUThrottlingManager', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const CPUThrottlingRates = Object.freeze({
  NO_THROTTLING: 1,
  MID_TIER_MOBILE: 4,
  LOW_TIER_MOBILE: 6,
  EXTRA_SLOW: 20,
});

export type CalibratedDeviceType = 'low-tier-mobile' | 'mid-tier-mobile';

/** Options are compared by identity. */
export interface CPUThrottlingOption {
  /**
   * A function, so that the text is looked up when it is needed and can include the current rate.
   */
  title: () => string;
  /** The slowdown factor; 0 if it hasn't been measured on this machine. */
  rate: () => number;
  /**
   * Set only if the rate comes from a calibration. The manager ignores new calibrations while an
   * option without it is chosen.
   */
  calibratedDeviceType?: CalibratedDeviceType;
  jslogContext: string;
}

/** Reasons why a calibration has no factor. These texts are stored. */
export const CalibrationError = Object.freeze({DEVICE_TOO_WEAK: 'DEVICE_TOO_WEAK'});
export type CalibrationError = (typeof CalibrationError)[keyof typeof CalibrationError];

export function calibrationErrorToString(error: CalibrationError): string {
  // A stored text that isn't a known reason is returned unchanged.
  return error === 'DEVICE_TOO_WEAK' ? i18nString(UIStrings.calibrationErrorDeviceTooWeak) : error;
}

/** The measured factors, or the reasons why there are none. */
export interface CalibratedCPUThrottling {
  low?: number | CalibrationError;
  mid?: number | CalibrationError;
}

export function calibratedThrottlingSetting(): Setting<CalibratedCPUThrottling> {
  return Settings.instance().createSetting<CalibratedCPUThrottling>('calibrated-cpu-throttling', {}, 'Global');
}

function fixedOption(rate: number): CPUThrottlingOption {
  return {
    title: () => i18nString(UIStrings.dSlowdown, {PH1: rate}),
    rate: () => rate,
    jslogContext: `cpu-throttled-${rate}`,
  };
}

function calibratedOption(
  calibratedDeviceType: CalibratedDeviceType,
  tier: keyof CalibratedCPUThrottling,
  title: string,
): CPUThrottlingOption {
  // Reads the setting at every call. A missing value and an error text both give 0, which the
  // title and the manager take as "not measured".
  const rate = () => {
    const value = calibratedThrottlingSetting().get()[tier];
    return typeof value === 'number' ? value : 0;
  };
  return {
    // A factor of 5.26 on the low tier gives "Low-tier mobile – 5.3×". Only the title is rounded,
    // not the rate that is sent. Without a factor, the name stands alone.
    title: () => i18nString(title) + (rate() ? ` – ${rate().toFixed(1)}×` : ''),
    rate,
    calibratedDeviceType,
    jslogContext: `cpu-throttled-calibrated-${calibratedDeviceType}`,
  };
}

export const NoThrottlingOption: CPUThrottlingOption = {
  title: () => i18nString(UIStrings.noThrottling),
  rate: () => CPUThrottlingRates.NO_THROTTLING,
  jslogContext: 'cpu-no-throttling',
};
export const MidTierThrottlingOption = fixedOption(CPUThrottlingRates.MID_TIER_MOBILE);
export const LowTierThrottlingOption = fixedOption(CPUThrottlingRates.LOW_TIER_MOBILE);
export const ExtraSlowThrottlingOption = fixedOption(CPUThrottlingRates.EXTRA_SLOW);
export const CalibratedLowTierMobileThrottlingOption = calibratedOption(
  'low-tier-mobile',
  'low',
  UIStrings.calibratedLowTierMobile,
);
export const CalibratedMidTierMobileThrottlingOption = calibratedOption(
  'mid-tier-mobile',
  'mid',
  UIStrings.calibratedMidTierMobile,
);

/** In the order of the menus. */
export const CPU_THROTTLING_OPTIONS: readonly CPUThrottlingOption[] = [
  NoThrottlingOption,
  MidTierThrottlingOption,
  LowTierThrottlingOption,
  ExtraSlowThrottlingOption,
  CalibratedLowTierMobileThrottlingOption,
  CalibratedMidTierMobileThrottlingOption,
];

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  RATE_CHANGED: 'RateChanged',
  HARDWARE_CONCURRENCY_CHANGED: 'HardwareConcurrencyChanged',
});

export interface EventTypes {
  RateChanged: number;
  HardwareConcurrencyChanged: number;
}

let instance: CPUThrottlingManager | undefined;

/** The CPU slowdown and the number of processors that are emulated on all targets, including later ones. */
export class CPUThrottlingManager extends ObjectWrapper<EventTypes> implements SDKModelObserver<EmulationModel> {
  #option = NoThrottlingOption;
  #hardwareConcurrency?: number;
  /** A request that is waiting for a page. */
  #pendingRequest: PromiseWithResolvers<number> | null = null;

  private constructor() {
    super();
    calibratedThrottlingSetting().addChangeListener(() => this.#onCalibrationChanged());
    TargetManager.instance().observeModels(EmulationModel, this);
  }

  static instance({forceNew = false} = {}): CPUThrottlingManager {
    if (!instance || forceNew) {
      instance = new CPUThrottlingManager();
    }
    return instance;
  }

  cpuThrottlingRate(): number {
    return this.#option.rate();
  }

  cpuThrottlingOption(): CPUThrottlingOption {
    return this.#option;
  }

  setCPUThrottlingOption(option: CPUThrottlingOption): void {
    // Choosing the same object again sends nothing, while another object with the same rate counts
    // as a change.
    if (option !== this.#option) {
      this.#option = option;
      this.#applyRate();
    }
  }

  #applyRate(): void {
    const rate = this.cpuThrottlingRate();
    for (const model of TargetManager.instance().models(EmulationModel)) {
      void model.setCPUThrottlingRate(rate);
    }
    // Listeners are told once the requests are issued, without waiting for the replies.
    this.dispatchEventToListeners('RateChanged', rate);
  }

  #onCalibrationChanged(): void {
    if (!this.#option.calibratedDeviceType) {
      return;
    }
    // The option is still the same object though its rate may be new, so `setCPUThrottlingOption`
    // would return early. The rate is therefore applied directly.
    if (this.cpuThrottlingRate()) {
      this.#applyRate();
    } else {
      // The factor is gone or was replaced by an error. Falling back to no throttling also sends
      // the rate 1 and informs the listeners.
      this.setCPUThrottlingOption(NoThrottlingOption);
    }
  }

  /** The count must be at least 1. */
  setHardwareConcurrency(concurrency: number): void {
    this.#hardwareConcurrency = concurrency;
    for (const model of TargetManager.instance().models(EmulationModel)) {
      void model.setHardwareConcurrency(concurrency);
    }
    this.dispatchEventToListeners('HardwareConcurrencyChanged', concurrency);
  }

  hasPrimaryPageTargetSet(): boolean {
    try {
      // An exception on the way to the page counts as having no page.
      return TargetManager.instance().primaryPageTarget() !== null;
    } catch {
      return false;
    }
  }

  /** The number of processors that the page sees. Waits until there is a page, and throws the page's error. */
  async getHardwareConcurrency(): Promise<number> {
    const target = TargetManager.instance().primaryPageTarget();
    if (!target) {
      // Callers that come before there is a page share one promise.
      this.#pendingRequest ??= Promise.withResolvers<number>();
      return this.#pendingRequest.promise;
    }
    const response = await target.runtimeAgent().invoke_evaluate({
      expression: 'navigator.hardwareConcurrency',
      returnByValue: true,
      silent: true,
      throwOnSideEffect: true,
    });
    // A failed request takes precedence over an exception that the expression threw in the page.
    const error = response.getError() ?? response.exceptionDetails?.text;
    if (error) {
      throw new Error(error);
    }
    return response.result.value as number;
  }

  modelAdded(model: EmulationModel): void {
    // Compared by identity, like the options elsewhere. A model gets no command while the default
    // is chosen.
    if (this.#option !== NoThrottlingOption) {
      void model.setCPUThrottlingRate(this.cpuThrottlingRate());
    }
    if (this.#hardwareConcurrency !== undefined) {
      // Issued before the waiting question is put to the page below, so that its answer can
      // reflect the emulated count.
      void model.setHardwareConcurrency(this.#hardwareConcurrency);
    }
    const request = this.#pendingRequest;
    // Has to be cleared before `getHardwareConcurrency` runs. If there is still no primary page,
    // that method stores a new request, and the old promise then follows the new one. Were the old
    // request still stored, its promise would be resolved with itself, which rejects it.
    this.#pendingRequest = null;
    request?.resolve(this.getHardwareConcurrency());
  }

  modelRemoved(): void {}
}
