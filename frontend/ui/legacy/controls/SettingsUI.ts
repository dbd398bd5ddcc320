import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {Setting} from '#core/common/settings/Settings.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {CheckboxLabel} from './CheckboxLabel.ts';

/** Tells when a changed setting only takes effect after a reload. The main view shows the message. */
export const reloadRequests = new ObjectWrapper<{ReloadNeeded: string}>();

export interface SettingMetrics {
  enable?: number;
  disable?: number;
  toggle?: number;
}

/** Keeps a checkbox and a boolean setting in step, for as long as the checkbox exists. */
export function bindCheckbox(input: HTMLInputElement, setting: Setting<boolean>, metrics: SettingMetrics = {}): void {
  const update = (): void => {
    input.checked = setting.get();
  };
  setting.addChangeListener(update);
  update();
  input.addEventListener('change', () => {
    if (setting.get() !== input.checked) {
      setting.set(input.checked);
    }
    for (const action of [setting.get() ? metrics.enable : metrics.disable, metrics.toggle]) {
      if (action) {
        userMetrics.actionTaken(action);
      }
    }
  });
}

/** A labelled checkbox for a setting; the description shows when the pointer rests on it. */
export function createSettingCheckbox(title: string, setting: Setting<boolean>, description?: string): CheckboxLabel {
  const label = CheckboxLabel.create(title, undefined, undefined, setting.name);
  if (description) {
    Tooltip.install(label.checkboxElement, description);
    Tooltip.install(label.textElement, description);
  }
  bindCheckbox(label.checkboxElement, setting);
  return label;
}

/** A row of a settings pane with a control of its own. */
export function createCustomSetting(title: string, control: HTMLElement): HTMLElement {
  const row = document.createElement('p');
  row.className = 'settings-select';
  const label = row.createChild('label') as HTMLLabelElement;
  label.textContent = title;
  ARIAUtils.bindLabelToControl(label, control);
  row.append(control);
  return row;
}
