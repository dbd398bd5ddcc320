/*
 * Connects the toolbar controls for network, CPU and processor count to the two managers that
 * apply the conditions. A control's handler only sets a manager; the manager's change event then
 * updates the controls, so those in different panels agree. The same network event stores the new
 * conditions and remembers the previous ones, which the offline checkbox needs. Lists are kept
 * parallel to the visible options, so an index means the same in both, and null marks an entry
 * without conditions. The action delegate at the end sets network conditions by action ID.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {
  CPUThrottlingManager,
  type CPUThrottlingOption,
  CPUThrottlingRates,
  calibratedThrottlingSetting,
} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {
  ConditionsSerializer,
  type NetworkConditions,
  NoThrottlingConditions,
  networkConditionsEqual,
  OfflineConditions,
  Slow3GConditions,
  Slow4GConditions,
  titleOf,
} from '#core/sdk/network/NetworkConditions.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ToolbarCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import {ToolbarMenuButton} from '#ui/legacy/toolbar/ToolbarMenuButton.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {createHardwareConcurrencySelector, type HardwareConcurrencySelector} from './HardwareConcurrencySelector.ts';
import {isPreset, type MobileThrottlingConditions, MobileThrottlingSelector} from './MobileThrottlingSelector.ts';
import {type NetworkThrottlingConditionsGroup, NetworkThrottlingSelector} from './NetworkThrottlingSelector.ts';
import {ThrottlingPresets} from './ThrottlingPresets.ts';

const UIStrings = {
  sS: '{PH1}: {PH2}',
  add: 'Add…',
  addS: 'Add {PH1}',
  recommendedThrottling: '{PH1} – recommended',
  offline: 'Offline',
  forceDisconnectedFromNetwork: 'Force disconnected from network',
  throttling: 'Throttling',
  cpuThrottling: 'CPU throttling',
  cpuThrottlingIsEnabled: 'CPU throttling is enabled',
  calibrate: 'Calibrate…',
  recalibrate: 'Recalibrate…',
} as const;
const str_ = i18n.registerUIStrings('panels/mobile_throttling/ThrottlingManager', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Shared by all callers and created by the first of them, because the constructor reads settings
 * and adds listeners.
 */
let instance: ThrottlingManager | undefined;

/**
 * Creates the throttling controls for all panels. They are synchronised with the active conditions, which are restored
 * at the next start.
 */
export class ThrottlingManager {
  readonly #cpuThrottlingManager = CPUThrottlingManager.instance();
  /**
   * Each selector made here is added, so that one rate change updates them all.
   */
  readonly #cpuThrottlingControls = new Set<ToolbarComboBox>();
  /**
   * Holds the conditions as of the last change event. It serves both as the store for the next
   * start and as the baseline of `isDirty`.
   */
  readonly #preferredConditionsSetting: Setting<NetworkConditions>;
  /** The conditions before the last change. */
  #lastNetworkThrottlingConditions?: NetworkConditions;
  /**
   * Follows the checkbox of the selector that was toggled last; the number itself is kept by the
   * CPU throttling manager.
   */
  #isHardwareConcurrencyOverridden = false;

  private constructor(restores: boolean) {
    this.#cpuThrottlingManager.addEventListener('RateChanged', ({data}) => this.#onCPUThrottlingRateChanged(data));
    this.#preferredConditionsSetting = Settings.instance().createSetting(
      'preferred-network-condition',
      NoThrottlingConditions,
      'Global',
    );
    // Must come before the first `get` or `set`, so that they all go through this serializer.
    this.#preferredConditionsSetting.setSerializer(new ConditionsSerializer());
    const networkManager = MultitargetNetworkManager.instance();
    networkManager.addEventListener('ConditionsChanged', () => {
      // Read before the next line overwrites it, or the previous conditions would be lost. On
      // going from slow 4G to offline, slow 4G is remembered and offline is stored.
      this.#lastNetworkThrottlingConditions = this.#preferredConditionsSetting.get();
      this.#preferredConditionsSetting.set(networkManager.networkConditions());
    });
    // Another window may have set conditions since this one knows what is stored.
    if (restores && !networkManager.isThrottling() && this.isDirty()) {
      // The listener above is already in place, so a change event from this call makes the
      // remembered conditions equal to the restored ones.
      networkManager.setNetworkConditions(this.#preferredConditionsSetting.get());
    }
  }

  /** The first call restores the stored conditions, unless the caller is about to set others. */
  static instance({forceNew = false, restores = true} = {}): ThrottlingManager {
    // `restores` matters only when this call creates the manager; an existing one ignores it.
    if (!instance || forceNew) {
      instance = new ThrottlingManager(restores);
    }
    return instance;
  }

  /** Whether the active conditions differ from those at the last call. */
  isDirty(): boolean {
    // The baseline is the stored setting, which the listener in the constructor rewrites on each
    // change. Calling this method doesn't move it.
    const current = MultitargetNetworkManager.instance().networkConditions();
    return !networkConditionsEqual(current, this.#preferredConditionsSetting.get());
  }

  // ---- Network

  /** Fills the element with all conditions and keeps it up to date. */
  createNetworkThrottlingSelector(selectElement: HTMLSelectElement): {
    selector: NetworkThrottlingSelector;
    updateRecommendedConditions: (recommended: NetworkConditions) => void;
  } {
    // Parallel to the options of the element: the same index gives the conditions, or null for the
    // "Add…" option. It is replaced whenever the selector repopulates, so the functions below must
    // read the variable and not keep the array.
    let options: ReadonlyArray<NetworkConditions | null> = [];
    const populate = (groups: NetworkThrottlingConditionsGroup[]) => {
      // Removes the old groups too, so that the indexes start at 0 again.
      selectElement.replaceChildren();
      options = groups.flatMap((group, index) => {
        // Relies on `NetworkThrottlingSelector` passing the custom group last.
        const isCustom = index === groups.length - 1;
        return fillGroup(selectElement, group, isCustom);
      });
      return [...options];
    };
    // The constructor calls both callbacks at once, so the element is filled and has its selection
    // before the lines below run.
    const selector = new NetworkThrottlingSelector(populate, index => {
      selectElement.selectedIndex = index;
    });
    selectElement.setAttribute(
      'jslog',
      `${VisualLogging.dropDown().track({change: true}).context('preferred-network-condition')}`,
    );
    // Fires only for the user's choice. Setting `selectedIndex` from code fires no `change` event,
    // so synchronising doesn't lead back here.
    selectElement.addEventListener('change', () => {
      const conditions = options[selectElement.selectedIndex];
      if (conditions) {
        selector.optionSelected(conditions);
      } else {
        // Selects the active conditions again, so that "Add…" doesn't stay selected while the
        // settings open.
        selector.revealAndUpdate();
      }
    });
    // Rewrites all titles, which also removes an earlier mark. The mark lasts until the list is
    // filled again, because `fillGroup` writes plain titles.
    const updateRecommendedConditions = (recommended: NetworkConditions) => {
      for (const [index, conditions] of options.entries()) {
        if (conditions) {
          // The element's `options` run through all groups in order, so the flat index fits. The
          // match is by identity: an equal copy of the conditions gets no mark.
          selectElement.options[index].text = recommendedTitle(titleOf(conditions), conditions === recommended);
        }
      }
    };
    return {selector, updateRecommendedConditions};
  }

  createOfflineToolbarCheckbox(): ToolbarCheckbox {
    const networkManager = MultitargetNetworkManager.instance();
    const checkbox = new ToolbarCheckbox(
      i18nString(UIStrings.offline),
      i18nString(UIStrings.forceDisconnectedFromNetwork),
      () => {
        if (checkbox.checked()) {
          networkManager.setNetworkConditions(OfflineConditions);
          return;
        }
        // Returning to conditions with both rates at 0 would leave the page without a connection,
        // so these give way to no throttling, as does a missing value. After slow 4G and then
        // offline, unticking brings slow 4G back.
        const last = this.#lastNetworkThrottlingConditions;
        networkManager.setNetworkConditions(last && (last.download || last.upload) ? last : NoThrottlingConditions);
      },
    );
    checkbox.element.setAttribute('jslog', `${VisualLogging.toggle('disconnect-from-network').track({click: true})}`);
    // Runs on each change, so the box also follows a choice made in a list or by an action.
    const update = () => checkbox.setChecked(networkManager.isOffline());
    networkManager.addEventListener('ConditionsChanged', update);
    update();
    return checkbox;
  }

  // ---- Network and processor together

  createMobileThrottlingButton(): ToolbarMenuButton {
    let options: ReadonlyArray<MobileThrottlingConditions | null> = [];
    let selectedIndex = -1;
    // Runs when the menu opens, so it can use `selector`, which is assigned further down, and sees
    // the latest list and index.
    const appendItems = (menu: ContextMenu) => {
      for (const [index, conditions] of options.entries()) {
        // Custom conditions get no menu item, as there is nothing to set; they appear only as the
        // button's text.
        if (conditions && isPreset(conditions)) {
          menu.defaultSection().appendCheckboxItem(conditions.title, () => selector.optionSelected(conditions), {
            checked: index === selectedIndex,
            jslogContext: conditions.jslogContext,
          });
        }
      }
    };
    const button = new ToolbarMenuButton(appendItems, undefined, undefined, 'mobile-throttling');
    button.setTitle(i18nString(UIStrings.throttling));
    button.setDarkText();
    // Created after the button, because its constructor already calls the second callback, which
    // sets the button's text.
    const selector: MobileThrottlingSelector = new MobileThrottlingSelector(
      groups => {
        // A null follows each group and takes up an index: groups of 1, 2 and 1 items put nulls at
        // 1, 4 and 6. Menu checks compare these same indexes.
        options = groups.flatMap(({items}) => [...items, null]);
        return [...options];
      },
      index => {
        selectedIndex = index;
        const conditions = options[index];
        // An index of -1 finds nothing, so the button keeps its text while no menu item is
        // checked.
        if (conditions) {
          button.setText(conditions.title);
          button.setTitle(`${conditions.title}: ${conditions.description}`);
        }
      },
    );
    return button;
  }

  // ---- Processor

  setCPUThrottlingOption(option: CPUThrottlingOption): void {
    this.#cpuThrottlingManager.setCPUThrottlingOption(option);
  }

  #onCPUThrottlingRateChanged(rate: number): void {
    // A change from one throttled rate to another is counted as well; switching throttling off is
    // not.
    if (rate !== CPUThrottlingRates.NO_THROTTLING) {
      userMetrics.actionTaken(Action.CpuThrottlingEnabled);
    }
    // Looked up by option, not by the event's rate, since the lists are made of options.
    const index = this.#indexOfCurrentCPUOption();
    for (const control of this.#cpuThrottlingControls) {
      control.setSelectedIndex(index);
    }
    this.updatePanelIcon();
  }

  #indexOfCurrentCPUOption(): number {
    // Gives -1 if the active option is not one of the presets. Options are compared by identity.
    return ThrottlingPresets.cpuThrottlingPresets.indexOf(this.#cpuThrottlingManager.cpuThrottlingOption());
  }

  updatePanelIcon(): void {
    const isThrottling = this.#cpuThrottlingManager.cpuThrottlingRate() !== CPUThrottlingRates.NO_THROTTLING;
    // The list replaces the panel's warnings, so an empty one is passed when throttling is off.
    const warnings = isThrottling ? [i18nString(UIStrings.cpuThrottlingIsEnabled)] : [];
    InspectorView.instance().setPanelWarnings('timeline', warnings);
  }

  createCPUThrottlingSelector(): {
    control: ToolbarComboBox;
    updateRecommendedOption: (recommended: CPUThrottlingOption | null) => void;
  } {
    const presets = ThrottlingPresets.cpuThrottlingPresets;
    const calibration = calibratedThrottlingSetting();
    const calibrationTitle = () => {
      // One calibrated value is enough for the "Recalibrate…" title. The setting is read on each
      // call, so the title can follow a later calibration.
      const {low, mid} = calibration.get();
      return i18nString(low || mid ? UIStrings.recalibrate : UIStrings.calibrate);
    };
    const control = new ToolbarComboBox(
      () => {
        // The calibration option comes after the last preset, so its index finds nothing here:
        // with 5 presets it has index 5.
        const option = presets[control.selectedIndex()];
        if (option) {
          this.setCPUThrottlingOption(option);
          return;
        }
        // Calibrating is an action and not a rate, so the active option is selected again before
        // the settings open.
        control.setSelectedIndex(this.#indexOfCurrentCPUOption());
        void reveal(calibration);
      },
      i18nString(UIStrings.cpuThrottling),
      '',
      'cpu-throttling',
    );
    this.#cpuThrottlingControls.add(control);
    // Created in the order of the presets, which lets the rest of this method use one index for
    // both.
    for (const option of presets) {
      control.createOption(option.title(), option.jslogContext);
    }
    const calibrateOption = control.createOption(calibrationTitle(), '');
    control.setSelectedIndex(this.#indexOfCurrentCPUOption());
    // Also the way to refresh the list after a calibration: titles, availability and the
    // calibration option's text are all read again.
    const updateRecommendedOption = (recommended: CPUThrottlingOption | null) => {
      for (const [index, option] of presets.entries()) {
        const element = control.options()[index];
        element.text = recommendedTitle(option.title(), option === recommended);
        // An option without a rate has nothing to apply and can't be chosen.
        element.disabled = !option.rate();
      }
      calibrateOption.text = calibrationTitle();
    };
    // Needed even without a recommendation, since the loop that creates the options doesn't
    // disable those without a rate.
    updateRecommendedOption(null);
    return {control, updateRecommendedOption};
  }

  hardwareConcurrencyOverrideEnabled(): boolean {
    return this.#isHardwareConcurrencyOverridden;
  }

  setHardwareConcurrency(concurrency: number): void {
    this.#cpuThrottlingManager.setHardwareConcurrency(concurrency);
  }

  createHardwareConcurrencySelector(): HardwareConcurrencySelector {
    return createHardwareConcurrencySelector(isOverridden => {
      this.#isHardwareConcurrencyOverridden = isOverridden;
    });
  }
}

function recommendedTitle(title: string, isRecommended: boolean): string {
  return isRecommended ? i18nString(UIStrings.recommendedThrottling, {PH1: title}) : title;
}

/** Returns the conditions of the new options. */
function fillGroup(
  selectElement: HTMLSelectElement,
  {title: groupTitle, items}: NetworkThrottlingConditionsGroup,
  isCustom: boolean,
): Array<NetworkConditions | null> {
  const group = document.createElement('optgroup');
  group.label = groupTitle;
  for (const conditions of items) {
    const title = titleOf(conditions);
    const option = new Option(title, title);
    // Custom items share one context, so the names that users give them stay out of it. Presets
    // use their title key, or the title if they have no key.
    const context = isCustom ? 'custom-network-throttling-item' : toKebabCase(conditions.i18nTitleKey || title);
    // Names the group as well, as in "Custom: Mine".
    ARIAUtils.setLabel(option, i18nString(UIStrings.sS, {PH1: groupTitle, PH2: title}));
    option.setAttribute('jslog', `${VisualLogging.item(context).track({click: true})}`);
    group.append(option);
  }
  selectElement.append(group);
  if (!isCustom) {
    return [...items];
  }
  // Only the custom group ends with "Add…". Its null in the returned list keeps the indexes
  // aligned: two custom profiles give two conditions and then null.
  const label = i18nString(UIStrings.add);
  const addOption = new Option(label, label);
  ARIAUtils.setLabel(addOption, i18nString(UIStrings.addS, {PH1: groupTitle}));
  addOption.setAttribute('jslog', `${VisualLogging.action('add').track({click: true})}`);
  group.append(addOption);
  return [...items, null];
}

export function throttlingManager(): ThrottlingManager {
  return ThrottlingManager.instance();
}

const CONDITIONS: ReadonlyMap<string, NetworkConditions> = new Map([
  ['network-conditions.network-offline', OfflineConditions],
  ['network-conditions.network-low-end-mobile', Slow3GConditions],
  ['network-conditions.network-mid-tier-mobile', Slow4GConditions],
  ['network-conditions.network-online', NoThrottlingConditions],
]);

export class ActionDelegate implements ActionDelegateInterface {
  handleAction(_context: Context, actionId: string): boolean {
    // An unknown ID changes nothing and returns false, which reports the action as not handled.
    const conditions = CONDITIONS.get(actionId);
    if (conditions) {
      // Stores the choice, which the next panel would otherwise replace by the stored conditions.
      ThrottlingManager.instance({restores: false});
      // Comes after the manager exists, because its listener is what writes the conditions to the
      // setting.
      MultitargetNetworkManager.instance().setNetworkConditions(conditions);
    }
    return Boolean(conditions);
  }
}
