/*
 * Builds the input, checkbox, reset button and warning for overriding the processor count and
 * connects them to the CPU throttling manager. The caller gets the controls at once, while the
 * default number is still being read. When it arrives, `offer` adds the listeners, and from then
 * on typing, ticking and resetting all go through `apply`, which sets the number and decides
 * whether the warning and the reset button show.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {CPUThrottlingManager} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {createInput} from '#ui/legacy/controls/UIUtils.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';

const UIStrings = {
  hardwareConcurrency: 'Hardware concurrency',
  hardwareConcurrencySettingLabel: 'Override the value reported by `navigator.hardwareConcurrency`',
  resetConcurrency: 'Reset to the default value',
  excessConcurrency: 'Exceeding the default value may degrade system performance.',
} as const;
const str_ = i18n.registerUIStrings('panels/mobile_throttling/HardwareConcurrencySelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The controls, for the caller to place. */
export interface HardwareConcurrencySelector {
  numericInput: ToolbarItem;
  reset: ToolbarButton;
  warning: ToolbarItem;
  checkbox: CheckboxLabel;
}

/**
 * Lets the user override the number of processors that the page sees. Everything is disabled until the page has
 * reported its real number.
 */
export function createHardwareConcurrencySelector(
  onOverrideToggled: (isOverridden: boolean) => void,
): HardwareConcurrencySelector {
  const manager = CPUThrottlingManager.instance();
  const input = createInput('', 'number', 'hardware-concurrency');
  input.min = '1';
  input.disabled = true;
  const numericInput = new ToolbarItem(input);
  numericInput.setTitle(i18nString(UIStrings.hardwareConcurrencySettingLabel));

  const checkbox = CheckboxLabel.create(
    i18nString(UIStrings.hardwareConcurrency),
    false,
    i18nString(UIStrings.hardwareConcurrencySettingLabel),
    'hardware-concurrency',
  );
  checkbox.checkboxElement.disabled = true;

  const reset = new ToolbarButton(
    i18nString(UIStrings.resetConcurrency),
    'undo',
    undefined,
    'hardware-concurrency-reset',
  );
  reset.setVisible(false);

  const icon = new Icon();
  icon.data = {iconName: 'warning-filled', color: 'var(--icon-warning)', width: '14px', height: '14px'};
  const warning = new ToolbarItem(icon);
  warning.setTitle(i18nString(UIStrings.excessConcurrency));
  warning.setVisible(false);

  // Called at most once, so the listeners are added a single time and share one default value.
  const offer = (defaultValue: number) => {
    const apply = (concurrency: number) => {
      // An empty field gives 0, which is not sent, so the number set before stays in force while
      // the user is typing.
      if (concurrency >= 1) {
        manager.setHardwareConcurrency(concurrency);
      }
      // With a default of 8, entering 16 shows both the warning and the reset button, 4 shows only
      // the button, and 8 shows neither.
      warning.setVisible(concurrency > defaultValue);
      reset.setVisible(concurrency !== defaultValue);
    };
    input.value = String(defaultValue);
    input.addEventListener('input', () => apply(Number(input.value)));
    checkbox.checkboxElement.disabled = false;
    checkbox.checkboxElement.addEventListener('change', () => {
      const {checked} = checkbox.checkboxElement;
      onOverrideToggled(checked);
      input.disabled = !checked;
      // Unticking sets the default but leaves the typed number in the field, so ticking again
      // brings it back.
      apply(checked ? Number(input.value) : defaultValue);
    });
    reset.addEventListener('Click', () => {
      // Changing the value from code fires no `input` event, so `apply` has to be called as well.
      input.value = String(defaultValue);
      apply(defaultValue);
    });
  };
  void manager.getHardwareConcurrency().then(
    defaultValue => {
      // Without a usable default, such as 0, the controls stay disabled, as they do after a
      // failure.
      if (defaultValue) {
        offer(defaultValue);
      }
    },
    () => {}, // If the number can't be read, it can't be overridden.
  );
  return {numericInput, reset, warning, checkbox};
}
