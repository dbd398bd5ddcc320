/*
 * Ties a group of radio buttons to one setting in both directions. A user's choice writes the
 * option's value to the setting, and a change of the setting, from wherever it comes, updates the
 * buttons. Setting checked from code fires no change event, so the two directions don't loop.
 */
import type {Setting} from '#core/common/settings/Settings.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {RuntimeSetting} from './auditSettings.ts';

/** Radio buttons that stay in step with a setting. */
export class RadioSetting {
  readonly element = document.createElement('div');
  readonly #setting: Setting<string | boolean>;
  readonly #inputs: HTMLInputElement[];

  constructor(
    options: NonNullable<RuntimeSetting['options']>,
    setting: Setting<string | boolean>,
    description: string,
  ) {
    this.#setting = setting;
    ARIAUtils.setDescription(this.element, description);
    ARIAUtils.markAsRadioGroup(this.element);
    this.#inputs = options.map(({label, tooltip, value}) => {
      const row = this.element.createChild('label', 'duzovirari-radio') as HTMLLabelElement;
      const input = row.createChild('input') as HTMLInputElement;
      input.type = 'radio';
      // The shared name makes the browser treat the inputs as one group with a single choice.
      input.name = setting.name;
      input.value = value;
      input.setAttribute('jslog', `${VisualLogging.toggle(`${setting.name}.${value}`).track({change: true})}`);
      const text = row.createChild('span');
      text.textContent = label();
      // Only a missing tooltip falls back to the description; an empty one means no hint.
      const hint = tooltip?.() ?? description;
      if (hint) {
        Tooltip.install(input, hint);
        Tooltip.install(text, hint);
      }
      // Only the user's choice sends this event.
      input.addEventListener('change', () => setting.set(value));
      return input;
    });
    setting.addChangeListener(this.#update);
    this.#update();
  }

  /**
   * An arrow function in a field keeps its this when called as a listener, and it exists before
   * the constructor body runs. A value that matches no option leaves all buttons unchecked.
   */
  readonly #update = (): void => {
    const value = this.#setting.get();
    for (const input of this.#inputs) {
      input.checked = input.value === value;
    }
  };
}
