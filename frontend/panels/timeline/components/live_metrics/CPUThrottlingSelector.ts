/*
 * Offers the CPU throttling presets in a menu and passes the choice to the throttling manager. The
 * selected option is not stored here: each render reads it from the manager, and the element
 * follows the manager's rate changes and the calibration setting. The recommendation comes from
 * outside and affects only a label and a hint.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {
  CPUThrottlingManager,
  type CPUThrottlingOption,
  calibratedThrottlingSetting,
  NoThrottlingOption,
} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {throttlingManager} from '#panels/mobile_throttling/ThrottlingManager.ts';
import {ThrottlingPresets} from '#panels/mobile_throttling/ThrottlingPresets.ts';
import {nothing} from '#ui/lit/lit.ts';
import {LiveElement} from './LiveElement.ts';
import {hintButton, type MenuChoice, selectMenu} from './selectMenu.ts';

const UIStrings = {
  cpu: 'CPU: {PH1}',
  cpuThrottling: 'CPU throttling: {PH1}',
  recommendedThrottling: '{PH1} – recommended',
  recommendedThrottlingReason: 'Consider changing setting to simulate real user environments',
  calibratedPresets: 'Calibrated presets',
  calibrate: 'Calibrate…',
  recalibrate: 'Recalibrate…',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/live_metrics/CPUThrottlingSelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class CPUThrottlingSelector extends LiveElement {
  #recommended: CPUThrottlingOption | null = null;

  /**
   * The field is plain, so the update has to be asked for here.
   */
  set recommendedOption(option: CPUThrottlingOption | null) {
    this.#recommended = option;
    this.update();
  }

  protected override subscribe(): void {
    this.follow(CPUThrottlingManager.instance(), 'RateChanged');
    this.followSetting(calibratedThrottlingSetting());
  }

  protected template(): unknown {
    const current = CPUThrottlingManager.instance().cpuThrottlingOption();
    // Splits the presets by whether they have a calibrated device type, one call for each menu
    // group. Options are compared by identity, so a recommended option has to be the very object
    // in the presets to be marked. A rate of 0 makes a choice visible but not selectable.
    const choicesOf = (calibrated: boolean): MenuChoice[] =>
      ThrottlingPresets.cpuThrottlingPresets
        .filter(option => Boolean(option.calibratedDeviceType) === calibrated)
        .map(option => ({
          label:
            option === this.#recommended
              ? i18nString(UIStrings.recommendedThrottling, {PH1: option.title()})
              : option.title(),
          jslogContext: option.jslogContext,
          selected: option === current,
          disabled: option.rate() === 0,
          choose: () => throttlingManager().setCPUThrottlingOption(option),
        }));
    // One calibrated value, low or mid, is enough for the entry to say recalibrate. Choosing it
    // reveals the setting and leaves the throttling as it is.
    const setting = calibratedThrottlingSetting();
    const calibrate = {
      label:
        setting.get().low || setting.get().mid ? i18nString(UIStrings.recalibrate) : i18nString(UIStrings.calibrate),
      jslogContext: 'cpu-throttling-selector-calibrate',
      choose: () => void reveal(setting),
    };
    const PH1 = current.title();
    // The hint shows only while nothing is throttled; once any other option is chosen it goes
    // away, even if that is not the recommended one.
    return [
      selectMenu(
        {
          id: 'cpu-throttling',
          label: i18nString(UIStrings.cpu, {PH1}),
          title: i18nString(UIStrings.cpuThrottling, {PH1}),
        },
        [
          ['', choicesOf(false)],
          [i18nString(UIStrings.calibratedPresets), [...choicesOf(true), calibrate]],
        ],
      ),
      this.#recommended && current === NoThrottlingOption
        ? hintButton(i18nString(UIStrings.recommendedThrottlingReason))
        : nothing,
    ];
  }
}

customElements.define('rorezuvu-cpu-throttling-selector', CPUThrottlingSelector);
