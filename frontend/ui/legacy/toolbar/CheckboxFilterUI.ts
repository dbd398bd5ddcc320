/*
 * Presents a labelled checkbox as one control of a filter bar. The checkbox element itself holds
 * the state, so the methods read it afresh instead of keeping a copy. A change event on it is
 * passed on as FilterChanged, which makes the bar look at isActive again.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {Setting} from '#core/common/settings/Settings.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {bindCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {FilterUI, FilterUIEventTypes} from './FilterBar.ts';

/** A checkbox that filters while it is checked or, without `activeWhenChecked`, while it is not. */
export class CheckboxFilterUI extends ObjectWrapper<FilterUIEventTypes> implements FilterUI {
  readonly #filterElement = document.createElement('div');
  readonly #label: CheckboxLabel;
  readonly #activeWhenChecked: boolean;

  constructor(
    _name: string,
    title: string,
    activeWhenChecked?: boolean,
    setting?: Setting<boolean>,
    jslogContext?: string,
  ) {
    super();
    this.#filterElement.classList.add('filter-checkbox-filter');
    this.#activeWhenChecked = Boolean(activeWhenChecked);
    this.#label = CheckboxLabel.create(title);
    this.#filterElement.append(this.#label);
    const {checkboxElement} = this.#label;
    // Without a setting the box starts checked. A filter made with activeWhenChecked is then
    // active at once, and one made without it is inactive.
    if (setting) {
      bindCheckbox(checkboxElement, setting);
    } else {
      checkboxElement.checked = true;
    }
    checkboxElement.addEventListener('change', () => this.dispatchEventToListeners('FilterChanged'));
    if (jslogContext) {
      checkboxElement.setAttribute('jslog', `${VisualLogging.toggle().track({change: true}).context(jslogContext)}`);
    }
  }

  isActive(): boolean {
    // Compares the box with the wanted polarity: an unchecked box with activeWhenChecked false
    // gives false === false, so the filter is active.
    return this.#activeWhenChecked === this.checked();
  }

  checked(): boolean {
    return this.#label.checkboxElement.checked;
  }

  /** Neither announces the change nor touches the setting. */
  setChecked(checked: boolean): void {
    this.#label.checkboxElement.checked = checked;
  }

  element(): HTMLElement {
    return this.#filterElement;
  }

  labelElement(): CheckboxLabel {
    return this.#label;
  }
}
