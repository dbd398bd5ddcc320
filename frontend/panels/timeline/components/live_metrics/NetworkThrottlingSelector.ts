/*
 * Draws the menu that shows and changes the network throttling in force. The template reads the
 * active conditions from the network manager and the user's own ones from a setting, and both are
 * followed for changes. Choosing an entry only calls the manager, so the menu keeps no selection
 * of its own. A recommendation set from outside marks one entry, and adds a hint while throttling
 * is off.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {type NetworkConditions, NoThrottlingConditions, titleOf} from '#core/sdk/network/NetworkConditions.ts';
import {ThrottlingPresets} from '#panels/mobile_throttling/ThrottlingPresets.ts';
import {nothing} from '#ui/lit/lit.ts';
import {LiveElement} from './LiveElement.ts';
import {hintButton, type MenuChoice, selectMenu} from './selectMenu.ts';

const UIStrings = {
  network: 'Network: {PH1}',
  networkThrottling: 'Network throttling: {PH1}',
  recommendedThrottling: '{PH1} – recommended',
  recommendedThrottlingReason: 'Consider changing setting to simulate real user environments',
  disabled: 'Disabled',
  presets: 'Presets',
  custom: 'Custom',
  add: 'Add…',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/live_metrics/NetworkThrottlingSelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Identifies conditions by their title key, or by their title if they have no key, so that
 * separate objects for the same conditions compare as equal.
 */
const keyOf = (conditions: NetworkConditions): string => conditions.i18nTitleKey ?? titleOf(conditions);

export class NetworkThrottlingSelector extends LiveElement {
  readonly #custom = Settings.instance().moduleSetting('custom-network-conditions') as Setting<NetworkConditions[]>;
  /**
   * Compared by identity when the entries are labelled, so it must be the same object as the one
   * in the preset or custom list for its entry to be marked.
   */
  #recommended: NetworkConditions | null = null;

  set recommendedConditions(conditions: NetworkConditions | null) {
    this.#recommended = conditions;
    this.update();
  }

  /**
   * Names the two sources that the template reads. A further source used there has to be followed
   * here as well.
   */
  protected override subscribe(): void {
    this.follow(MultitargetNetworkManager.instance(), 'ConditionsChanged');
    this.followSetting(this.#custom);
  }

  protected template(): unknown {
    const manager = MultitargetNetworkManager.instance();
    const current = manager.networkConditions();
    // Turns conditions into a menu entry. Selection goes by key and not by identity, since the
    // active conditions may be another object than the listed one.
    const choiceOf = (conditions: NetworkConditions): MenuChoice => ({
      label:
        conditions === this.#recommended
          ? i18nString(UIStrings.recommendedThrottling, {PH1: titleOf(conditions)})
          : titleOf(conditions),
      jslogContext: conditions.i18nTitleKey ? toKebabCase(conditions.i18nTitleKey) : 'custom-network-throttling-item',
      selected: keyOf(conditions) === keyOf(current),
      choose: () => manager.setNetworkConditions(conditions),
    });
    // This entry reveals the setting with the custom conditions and leaves the current throttling
    // as it is. It sets no `selected`, so it counts as not selected.
    const add = {label: i18nString(UIStrings.add), jslogContext: 'add', choose: () => void reveal(this.#custom)};
    const PH1 = titleOf(current);
    return [
      selectMenu(
        {
          id: 'network-conditions',
          label: i18nString(UIStrings.network, {PH1}),
          title: i18nString(UIStrings.networkThrottling, {PH1}),
        },
        [
          [i18nString(UIStrings.disabled), [choiceOf(NoThrottlingConditions)]],
          [i18nString(UIStrings.presets), ThrottlingPresets.networkPresets.map(choiceOf)],
          [i18nString(UIStrings.custom), [...this.#custom.get().map(choiceOf), add]],
        ],
      ),
      this.#recommended && keyOf(current) === keyOf(NoThrottlingConditions)
        ? hintButton(i18nString(UIStrings.recommendedThrottlingReason))
        : nothing,
    ];
  }
}

customElements.define('rorezuvu-network-throttling-selector', NetworkThrottlingSelector);
