/*
 * Puts a labelled checkbox into a toolbar, alone or bound to a boolean setting. The checked state
 * lives in the input element, with no copy beside it.
 */
import type {Setting} from '#core/common/settings/Settings.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {bindCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {ToolbarItem} from './ToolbarItem.ts';

export class ToolbarCheckbox extends ToolbarItem<object, CheckboxLabel> {
  readonly inputElement: HTMLInputElement;

  constructor(text: string, tooltip?: string, listener?: (event: MouseEvent) => void, jslogContext?: string) {
    super(CheckboxLabel.create(text, undefined, undefined, jslogContext));
    this.inputElement = this.element.checkboxElement;
    if (tooltip) {
      Tooltip.install(this.inputElement, tooltip);
      Tooltip.install(this.element.textElement, tooltip);
    }
    if (listener) {
      // Listens to clicks, so `setChecked` from code does not call the listener. By the time it
      // runs, the input already has its new state.
      this.inputElement.addEventListener('click', listener);
    }
  }

  checked(): boolean {
    return this.inputElement.checked;
  }

  setChecked(checked: boolean): void {
    this.inputElement.checked = checked;
  }

  setIndeterminate(indeterminate: boolean): void {
    this.inputElement.indeterminate = indeterminate;
  }

  override applyEnabledState(enabled: boolean): void {
    super.applyEnabledState(enabled);
    // The native input is disabled as well, since otherwise it would still take clicks and keys.
    this.inputElement.disabled = !enabled;
  }
}

export class ToolbarSettingCheckbox extends ToolbarCheckbox {
  constructor(setting: Setting<boolean>, tooltip?: string, alternateTitle?: string) {
    // An empty alternate title counts as none, and the setting's own title is shown.
    super(alternateTitle || setting.title(), tooltip, undefined, setting.name);
    bindCheckbox(this.inputElement, setting);
  }
}
