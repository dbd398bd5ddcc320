/*
 * Finds which entry of a caller's list matches the active network and CPU throttling and reports
 * its index. The caller supplies two callbacks: one turns the groups into a flat list, the other
 * receives the index to select. Choosing a preset only sets the two managers; their change events
 * then lead back to `conditionsChanged`, which rebuilds the list and selects anew. The callbacks
 * therefore also run for changes made elsewhere.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {CPUThrottlingManager} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {networkConditionsEqual} from '#core/sdk/network/NetworkConditions.ts';
import {type CustomConditions, type MobilePreset, ThrottlingPresets} from './ThrottlingPresets.ts';

const UIStrings = {
  disabled: 'Disabled',
  presets: 'Presets',
  advanced: 'Advanced',
} as const;
const str_ = i18n.registerUIStrings('panels/mobile_throttling/MobileThrottlingSelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export type MobileThrottlingConditions = MobilePreset | CustomConditions;

export interface MobileThrottlingConditionsGroup {
  title: string;
  items: readonly MobileThrottlingConditions[];
}

/**
 * Tells the two kinds apart by the `network` property, so custom conditions must not have one.
 */
export function isPreset(conditions: MobileThrottlingConditions): conditions is MobilePreset {
  return 'network' in conditions;
}

/** Synchronises a list of mobile presets with the active network and CPU throttling. In the list, null ends a group. */
export class MobileThrottlingSelector {
  readonly #populate: (groups: MobileThrottlingConditionsGroup[]) => Array<MobileThrottlingConditions | null>;
  readonly #select: (index: number) => void;
  #options: ReadonlyArray<MobileThrottlingConditions | null> = [];

  constructor(
    populate: (groups: MobileThrottlingConditionsGroup[]) => Array<MobileThrottlingConditions | null>,
    select: (index: number) => void,
  ) {
    this.#populate = populate;
    this.#select = select;
    CPUThrottlingManager.instance().addEventListener('RateChanged', () => this.conditionsChanged());
    MultitargetNetworkManager.instance().addEventListener('ConditionsChanged', () => this.conditionsChanged());
    // Calls both callbacks before the constructor returns, so they must not use the new selector
    // yet.
    this.conditionsChanged();
  }

  optionSelected(conditions: MobilePreset): void {
    // The two settings change one after the other, so an event in between can find a mixture that
    // matches no preset.
    MultitargetNetworkManager.instance().setNetworkConditions(conditions.network);
    CPUThrottlingManager.instance().setCPUThrottlingOption(conditions.cpuThrottlingOption);
  }

  populateOptions(): void {
    this.#options = this.#populate([
      {title: i18nString(UIStrings.disabled), items: [ThrottlingPresets.getNoThrottlingConditions()]},
      {title: i18nString(UIStrings.presets), items: ThrottlingPresets.getMobilePresets()},
      {title: i18nString(UIStrings.advanced), items: ThrottlingPresets.getAdvancedMobilePresets()},
    ]);
  }

  conditionsChanged(): void {
    // Titles and rates depend on the calibration.
    this.populateOptions();
    const network = MultitargetNetworkManager.instance().networkConditions();
    const option = CPUThrottlingManager.instance().cpuThrottlingOption();
    // Network conditions are compared by content, but the CPU option must be the same object.
    const index = this.#options.findIndex(
      conditions =>
        conditions &&
        isPreset(conditions) &&
        networkConditionsEqual(conditions.network, network) &&
        conditions.cpuThrottlingOption === option,
    );
    // When no preset matches, the first custom entry is selected; a list without one passes -1 to
    // the callback.
    this.#select(index === -1 ? this.#options.findIndex(conditions => conditions && !isPreset(conditions)) : index);
  }
}
