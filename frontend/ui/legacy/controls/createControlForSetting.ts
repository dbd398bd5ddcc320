/*
 * Builds the form control through which a user changes one setting: a checkbox component for a
 * boolean, a labelled drop-down for an enum. The drop-down is tied to the setting both ways, since
 * a change of the setting selects the matching entry and the user's choice is written back. Where
 * the setting needs a reload, a change made in either control also dispatches ReloadNeeded on the
 * shared reloadRequests.
 */
import type {Setting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {SettingCheckbox} from '#ui/components/settings/SettingCheckbox.ts';
import {SettingDeprecationWarning} from '#ui/components/settings/SettingDeprecationWarning.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {reloadRequests} from './SettingsUI.ts';
import {createOption} from './UIUtils.ts';

const UIStrings = {
  srequiresReload: 'Takes effect after a reload',
  oneOrMoreSettingsHaveChanged: 'One or more settings have changed which requires a reload to take effect',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/createControlForSetting', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The control that fits the type of a registered setting, or null for a type without one. */
export function createControlForSetting(setting: Setting<unknown>, subtitle?: string): HTMLElement | null {
  switch (setting.type()) {
    case 'boolean': {
      const checkbox = new SettingCheckbox();
      checkbox.data = {setting: setting as Setting<boolean>};
      // This listener deals with the reload request alone. It asks reloadRequired at each change,
      // whereas the drop-down asks once while it is being built.
      checkbox.addEventListener('change', () => {
        if (setting.reloadRequired()) {
          reloadRequests.dispatchEventToListeners('ReloadNeeded', i18nString(UIStrings.oneOrMoreSettingsHaveChanged));
        }
      });
      return checkbox;
    }
    case 'enum':
      return createSelectForSetting(setting, subtitle);
    default:
      console.error(`Invalid setting type: ${setting.type()}`);
      return null;
  }
}

function createSelectForSetting(setting: Setting<unknown>, subtitle?: string): HTMLElement {
  const container = document.createElement('div');
  const row = container.createChild('p', 'settings-select');
  const label = row.createChild('label') as HTMLLabelElement;
  label.append(setting.title());
  const select = row.createChild('select') as HTMLSelectElement;
  ARIAUtils.bindLabelToControl(label, select);
  if (subtitle) {
    container.classList.add('vavezo-select-label');
    // The subtitle sits inside the label, so it becomes part of the name that a screen reader
    // gives the drop-down.
    label.createChild('p').textContent = subtitle;
  }
  select.setAttribute('jslog', `${VisualLogging.dropDown().track({change: true}).context(setting.name)}`);

  // Some options have no entry, so each entry is kept with the value it stands for.
  const entries = new Map<HTMLOptionElement, string>();
  for (const {text, value} of setting.options()) {
    // If the setting holds a value that got no entry here, update finds no match and leaves the
    // selection as it is.
    if (text && typeof value === 'string') {
      const entry = createOption(text, value, toKebabCase(value));
      entries.set(entry, value);
      select.append(entry);
    }
  }

  let reloadNotice: HTMLElement | null = null;
  if (setting.reloadRequired()) {
    // Built hidden; the user's first choice shows it, and nothing here hides it again.
    reloadNotice = container.createChild('p', 'reload-warning hidden');
    reloadNotice.textContent = i18nString(UIStrings.srequiresReload);
    ARIAUtils.markAsAlert(reloadNotice);
  }
  if (setting.deprecation) {
    const warning = new SettingDeprecationWarning();
    warning.data = setting.deprecation;
    label.append(warning);
  }

  // Brings both the selection and the disabled state in line with the setting.
  const update = (): void => {
    const value = setting.get();
    for (const [entry, entryValue] of entries) {
      if (entryValue === value) {
        entry.selected = true;
      }
    }
    select.disabled = setting.disabled();
  };
  setting.addChangeListener(update);
  update();
  // Selecting an entry from code fires no change event, so update can't lead back here and start a
  // loop.
  select.addEventListener('change', () => {
    const [entry] = select.selectedOptions;
    setting.set(entries.get(entry));
    if (reloadNotice) {
      reloadNotice.classList.remove('hidden');
      reloadRequests.dispatchEventToListeners('ReloadNeeded', i18nString(UIStrings.oneOrMoreSettingsHaveChanged));
    }
  });
  return container;
}
