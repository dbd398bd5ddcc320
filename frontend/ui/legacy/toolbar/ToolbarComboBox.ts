/*
 * Wraps a native select as a toolbar item, and in a subclass ties it to a string setting. The
 * selection lives in the select element; the subclass maps its index to a value through a list of
 * options in the same order. A user's choice is written to the setting, and a change of the
 * setting from elsewhere moves the selection.
 */
import type {Setting} from '#core/common/settings/Settings.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ToolbarItem} from './ToolbarItem.ts';

export class ToolbarComboBox extends ToolbarItem<object, HTMLSelectElement> {
  constructor(
    changeHandler: ((event: Event) => void) | null,
    title: string,
    className?: string,
    jslogContext?: string,
    element = document.createElement('select'),
  ) {
    super(element);
    if (changeHandler) {
      element.addEventListener('change', changeHandler);
    }
    this.setTitle(title);
    if (className) {
      // `classList.add` throws on a name with a blank in it, so "a b" is added as two classes. The
      // string must not begin or end with a blank, which would yield an empty name.
      element.classList.add(...className.split(/\s+/));
    }
    if (jslogContext) {
      element.setAttribute('jslog', `${VisualLogging.dropDown().track({change: true}).context(jslogContext)}`);
    }
  }

  size(): number {
    return this.element.options.length;
  }

  options(): HTMLOptionElement[] {
    return [...this.element.options];
  }

  addOption(option: HTMLOptionElement): void {
    this.element.append(option);
  }

  createOption(label: string, value?: string, jslogContext?: string): HTMLOptionElement {
    const option = document.createElement('option');
    option.text = label;
    // Without a value the option's text serves as its value; an empty string is still set as a
    // value.
    if (value !== undefined) {
      option.value = value;
    }
    const context = jslogContext ?? (value ? toKebabCase(value) : undefined);
    option.setAttribute('jslog', `${VisualLogging.item(context).track({click: true})}`);
    this.addOption(option);
    return option;
  }

  override applyEnabledState(enabled: boolean): void {
    super.applyEnabledState(enabled);
    this.element.disabled = !enabled;
  }

  removeOption(option: HTMLOptionElement): void {
    option.remove();
  }

  removeOptions(): void {
    this.element.replaceChildren();
  }

  selectedOption(): HTMLOptionElement | null {
    // With nothing selected the index is -1, which finds no option and gives null.
    return this.element.options[this.element.selectedIndex] ?? null;
  }

  select(option: HTMLOptionElement): void {
    // An option that is not in the list has index -1, which clears the selection.
    this.element.selectedIndex = this.options().indexOf(option);
  }

  setSelectedIndex(index: number): void {
    this.element.selectedIndex = index;
  }

  selectedIndex(): number {
    return this.element.selectedIndex;
  }

  setMaxWidth(width: number): void {
    this.element.style.maxWidth = `${width}px`;
  }

  setMinWidth(width: number): void {
    this.element.style.minWidth = `${width}px`;
  }
}

export interface ToolbarOption {
  value: string;
  label: string;
}

export class ToolbarSettingComboBox extends ToolbarComboBox {
  #options: readonly ToolbarOption[] = [];
  readonly #setting: Setting<string>;
  /**
   * True while the user's choice is being written, so that the setting's listener does not select
   * again what the select already shows.
   */
  #isWriting = false;

  constructor(options: readonly ToolbarOption[], setting: Setting<string>, accessibleTitle: string) {
    super(null, accessibleTitle, undefined, setting.name);
    this.#setting = setting;
    setting.addChangeListener(() => {
      if (!this.#isWriting) {
        this.#selectValue(setting.get());
      }
    });
    this.element.addEventListener('change', () => {
      this.#isWriting = true;
      setting.set(this.value());
      this.#isWriting = false;
    });
    // Comes after `#setting` is assigned, because `setOptions` reads the setting to choose the
    // selected option.
    this.setOptions(options);
  }

  setOptions(options: readonly ToolbarOption[]): void {
    this.#options = options;
    this.removeOptions();
    for (const {label, value} of options) {
      this.createOption(label, value);
    }
    this.#selectValue(this.#setting.get());
  }

  value(): string {
    // Relies on `#options` matching the select's options by position, and on something being
    // selected.
    return this.#options[this.selectedIndex()].value;
  }

  #selectValue(value: string): void {
    const index = this.#options.findIndex(option => option.value === value);
    // A value without an option leaves the selection as it is, and the setting is not rewritten to
    // fit.
    if (index >= 0) {
      this.setSelectedIndex(index);
    }
  }
}
