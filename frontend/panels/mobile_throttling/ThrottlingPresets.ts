/*
 * Pairs network conditions with CPU options to form the entries of the throttling menus, and picks
 * the network preset that fits a measured round trip. The getters build their objects anew at each
 * call, so the two mobile tiers pick up a calibrated rate as soon as there is one. The two list
 * methods only collect what the single getters return. The recommendation searches the same
 * network presets that the menus show, and their order decides ties. Evaluating the module also
 * puts that array on the global object.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {
  CalibratedLowTierMobileThrottlingOption,
  CalibratedMidTierMobileThrottlingOption,
  CPU_THROTTLING_OPTIONS,
  type CPUThrottlingOption,
  LowTierThrottlingOption,
  MidTierThrottlingOption,
  NoThrottlingOption,
} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {
  Fast4GConditions,
  type NetworkConditions,
  NoThrottlingConditions,
  OfflineConditions,
  Slow3GConditions,
  Slow4GConditions,
  titleOf,
} from '#core/sdk/network/NetworkConditions.ts';

const UIStrings = {
  noInternetConnectivity: 'No internet connectivity',
  lowTierMobile: 'Low-tier mobile',
  slowGXCpuSlowdown: 'Slow 3G & 6x CPU slowdown',
  slowGXCpuSlowdownCalibrated: 'Slow 3G & {PH1}x CPU slowdown',
  midtierMobile: 'Mid-tier mobile',
  fastGXCpuSlowdown: 'Fast 3G & 4x CPU slowdown',
  fastGXCpuSlowdownCalibrated: 'Fast 3G & {PH1}x CPU slowdown',
  noThrottling: 'No CPU and no network throttling',
  custom: 'Custom',
  checkNetworkAndPerformancePanels: 'Check Network and Performance panels',
} as const;
const str_ = i18n.registerUIStrings('panels/mobile_throttling/ThrottlingPresets', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A network and a CPU preset that are offered as one entry. */
export interface MobilePreset {
  title: string;
  description: string;
  network: NetworkConditions;
  cpuThrottlingOption: CPUThrottlingOption;
  jslogContext: string;
}

/** The entry for all other combinations. */
export type CustomConditions = Pick<MobilePreset, 'title' | 'description' | 'jslogContext'>;

/** Round trips below this need no throttling. */
const MIN_ROUND_TRIP = 60;
/**
 * In milliseconds and inclusive: a preset that is exactly 200 away can still be recommended, one
 * that is 200.5 away can't.
 */
const MAX_DISTANCE = 200;

/** The presets, in the order of the menus. */
export class ThrottlingPresets {
  /**
   * The order has a meaning beyond the menus: getRecommendedNetworkPreset() lets the later of two
   * equally close presets win, so slower ones must come after faster ones.
   */
  static readonly networkPresets: readonly NetworkConditions[] = [
    Fast4GConditions,
    Slow4GConditions,
    Slow3GConditions,
    OfflineConditions,
  ];

  static readonly cpuThrottlingPresets = CPU_THROTTLING_OPTIONS;

  static getNoThrottlingConditions(): MobilePreset {
    return {
      title: titleOf(NoThrottlingConditions),
      description: i18nString(UIStrings.noThrottling),
      network: NoThrottlingConditions,
      cpuThrottlingOption: NoThrottlingOption,
      jslogContext: 'no-throttling',
    };
  }

  static getOfflineConditions(): MobilePreset {
    return {
      title: titleOf(OfflineConditions),
      description: i18nString(UIStrings.noInternetConnectivity),
      network: OfflineConditions,
      cpuThrottlingOption: NoThrottlingOption,
      jslogContext: 'offline',
    };
  }

  static getLowEndMobileConditions(): MobilePreset {
    // Read once, so that the description and the option agree. Without a usable rate both fall
    // back to the fixed preset: a stored rate of 3.5 gives "3.5x" and the calibrated option, none
    // gives the fixed text and option.
    const rate = CalibratedLowTierMobileThrottlingOption.rate();
    return {
      title: i18nString(UIStrings.lowTierMobile),
      description: rate
        ? i18nString(UIStrings.slowGXCpuSlowdownCalibrated, {PH1: rate})
        : i18nString(UIStrings.slowGXCpuSlowdown),
      network: Slow3GConditions,
      cpuThrottlingOption: rate ? CalibratedLowTierMobileThrottlingOption : LowTierThrottlingOption,
      jslogContext: 'low-end-mobile',
    };
  }

  static getMidTierMobileConditions(): MobilePreset {
    const rate = CalibratedMidTierMobileThrottlingOption.rate();
    return {
      title: i18nString(UIStrings.midtierMobile),
      description: rate
        ? i18nString(UIStrings.fastGXCpuSlowdownCalibrated, {PH1: rate})
        : i18nString(UIStrings.fastGXCpuSlowdown),
      network: Slow4GConditions,
      cpuThrottlingOption: rate ? CalibratedMidTierMobileThrottlingOption : MidTierThrottlingOption,
      jslogContext: 'mid-tier-mobile',
    };
  }

  static getCustomConditions(): CustomConditions {
    return {
      title: i18nString(UIStrings.custom),
      description: i18nString(UIStrings.checkNetworkAndPerformancePanels),
      jslogContext: 'custom',
    };
  }

  /**
   * The last entry has neither a network nor a CPU option, so callers must tell it from a full
   * preset before they apply it.
   */
  static getMobilePresets(): Array<MobilePreset | CustomConditions> {
    return [
      ThrottlingPresets.getMidTierMobileConditions(),
      ThrottlingPresets.getLowEndMobileConditions(),
      ThrottlingPresets.getCustomConditions(),
    ];
  }

  static getAdvancedMobilePresets(): MobilePreset[] {
    return [ThrottlingPresets.getOfflineConditions()];
  }

  /** The preset closest to a measured round trip in milliseconds. Of two equally close ones it is the slower. */
  static getRecommendedNetworkPreset(roundTripTime: number): NetworkConditions | null {
    // NaN < 60 is false, so NaN needs the first check to end here. 59.9 ends here too, while 60
    // goes on to the search.
    if (!Number.isFinite(roundTripTime) || roundTripTime < MIN_ROUND_TRIP) {
      return null;
    }
    let recommended: NetworkConditions | null = null;
    let smallestDistance = MAX_DISTANCE;
    for (const preset of ThrottlingPresets.networkPresets) {
      // A preset without a target latency gets an infinite distance and so never passes the
      // comparison below.
      const distance = preset.targetLatency ? Math.abs(preset.targetLatency - roundTripTime) : Infinity;
      // Equality counts, both for the limit and for ties. With targets of 60 and 150, a round trip
      // of 105 is 45 away from each, and the later preset replaces the earlier one.
      if (distance <= smallestDistance) {
        recommended = preset;
        smallestDistance = distance;
      }
    }
    return recommended;
  }
}

// For scripts outside the frontend's modules.
const page = globalThis as {MobileThrottling?: {networkPresets?: readonly NetworkConditions[]}};
// Keeps an object that is already there, along with its other properties.
page.MobileThrottling ??= {};
page.MobileThrottling.networkPresets = ThrottlingPresets.networkPresets;
