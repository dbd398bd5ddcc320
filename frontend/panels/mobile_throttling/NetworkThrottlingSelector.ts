import {reveal} from '#core/common/registration/Revealer.ts';
import {moduleSetting, type Setting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {
  type NetworkConditions,
  NoThrottlingConditions,
  networkConditionsEqual,
} from '#core/sdk/network/NetworkConditions.ts';
import {ThrottlingPresets} from './ThrottlingPresets.ts';

const UIStrings = {
  disabled: 'Disabled',
  presets: 'Presets',
  custom: 'Custom',
} as const;
const str_ = i18n.registerUIStrings('panels/mobile_throttling/NetworkThrottlingSelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface NetworkThrottlingConditionsGroup {
  title: string;
  items: readonly NetworkConditions[];
}

/** Synchronises a list of network conditions with the active ones. In the list, null changes nothing. */
export class NetworkThrottlingSelector {
  readonly #populate: (groups: NetworkThrottlingConditionsGroup[]) => Array<NetworkConditions | null>;
  readonly #select: (index: number) => void;
  readonly #customNetworkConditionsSetting: Setting<NetworkConditions[]>;
  #options: ReadonlyArray<NetworkConditions | null> = [];
  #profiles: readonly NetworkConditions[] | null = null;

  constructor(
    populate: (groups: NetworkThrottlingConditionsGroup[]) => Array<NetworkConditions | null>,
    select: (index: number) => void,
  ) {
    this.#populate = populate;
    this.#select = select;
    this.#customNetworkConditionsSetting = moduleSetting('custom-network-conditions');
    this.#customNetworkConditionsSetting.addChangeListener(() => this.populateOptions());
    MultitargetNetworkManager.instance().addEventListener('ConditionsChanged', () => this.networkConditionsChanged());
    this.populateOptions();
  }

  optionSelected(conditions: NetworkConditions): void {
    MultitargetNetworkManager.instance().setNetworkConditions(conditions);
  }

  /** Opens the settings for custom conditions. The active ones stay. */
  revealAndUpdate(): void {
    void reveal(this.#customNetworkConditionsSetting);
    this.networkConditionsChanged();
  }

  populateOptions(): void {
    const before = this.#profiles;
    const profiles = this.#customNetworkConditionsSetting.get();
    this.#profiles = profiles;
    this.#options = this.#populate([
      {title: i18nString(UIStrings.disabled), items: [NoThrottlingConditions]},
      {title: i18nString(UIStrings.presets), items: ThrottlingPresets.networkPresets},
      {title: i18nString(UIStrings.custom), items: profiles},
    ]);
    if (!this.networkConditionsChanged()) {
      this.#replaceActive(before, profiles);
    }
  }

  /** The list no longer has the active conditions. */
  #replaceActive(before: readonly NetworkConditions[] | null, profiles: readonly NetworkConditions[]): void {
    const active = MultitargetNetworkManager.instance().networkConditions();
    const index = before?.findIndex(profile => networkConditionsEqual(profile, active)) ?? -1;
    if (before && index === -1) {
      // Another window has just made and chosen them. They come into this list with its next change.
      return;
    }
    // If another window has edited them, what is new stands in their place.
    const next = profiles[index];
    const isEdited = next && !before?.some(profile => networkConditionsEqual(profile, next));
    this.optionSelected(isEdited ? next : NoThrottlingConditions);
  }

  /** Returns whether the active conditions are in the list. */
  networkConditionsChanged(): boolean {
    const current = MultitargetNetworkManager.instance().networkConditions();
    const index = this.#options.findIndex(conditions => conditions && networkConditionsEqual(conditions, current));
    if (index !== -1) {
      this.#select(index);
    }
    return index !== -1;
  }
}
