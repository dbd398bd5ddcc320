/*
 * Builds the start page of the profiler: a radio button for each type of profile, a choice of VM,
 * and the buttons that load and record. Types are registered one by one, and only then can the
 * stored choice be restored, because restoring picks among the registered radios. A choice is
 * stored by id and announced as an event. The view does not keep the selected type itself, so its
 * owner hands the type back whenever the button and radios have to be redrawn.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Button} from '#ui/components/buttons/Button.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {createRadioButton, createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {anotherProfilerActiveLabel} from '#ui/legacy/dom/Labels.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {IsolateSelector} from './IsolateSelector.ts';
import type {ProfileType} from './ProfileType.ts';

const UIStrings = {
  selectJavascriptVmInstance: 'Select JavaScript VM instance',
  load: 'Load profile',
  takeSnapshot: 'Take snapshot',
  stop: 'Stop',
  start: 'Start',
  selectProfilingType: 'Select profiling type',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/ProfileLauncherView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Where the user picks a type of profile and a VM, and starts. */
export class ProfileLauncherView extends eventMixin<{ProfileTypeSelected: ProfileType}, typeof VBox>(VBox) {
  /**
   * Holds an id, not a displayed name. An id that no registered type has is replaced when the
   * selection is restored.
   */
  readonly #selectedTypeSetting = Settings.instance().createSetting('selected-profile-type', 'CPU');
  /**
   * Keeps the order of registration, which makes the first type added the fallback selection.
   */
  readonly #radios = new Map<ProfileType, HTMLInputElement>();
  readonly #header: HTMLElement;
  readonly #form: HTMLElement;
  readonly #controlButton: Button;

  constructor(panel: {toggleRecord(): boolean}) {
    super();
    this.element.classList.add('profile-launcher-view');
    const content = this.element.createChild('div', 'profile-launcher-view-content vbox');

    const types = content.createChild('div', 'vbox');
    this.#header = types.createChild('h1');
    this.#form = types.createChild('form');
    ARIAUtils.markAsRadioGroup(this.#form);

    const isolates = content.createChild('div', 'vbox profile-isolate-selector-block');
    isolates.createChild('h1').textContent = i18nString(UIStrings.selectJavascriptVmInstance);
    const selector = new IsolateSelector();
    selector.show(
      isolates.createChild('div', 'vbox profile-launcher-target-list profile-launcher-target-list-container'),
    );
    isolates.append(selector.totalMemoryElement());

    const loadButton = createTextButton(
      i18nString(UIStrings.load),
      () => void ActionRegistry.instance().getAction('profiler.load-from-file').execute(),
      {icon: 'import', jslogContext: 'profiler.load-from-file'},
    );
    // The label stays empty until the first updateProfileType. The click ignores the result of
    // toggleRecord, as the new state comes back through updateProfileType too.
    this.#controlButton = createTextButton('', () => panel.toggleRecord(), {
      variant: 'primary',
      jslogContext: 'profiler.heap-toggle-recording',
    });
    content.createChild('div', 'hbox profile-launcher-buttons').append(loadButton, this.#controlButton);
  }

  addProfileType(type: ProfileType): void {
    const {label, radio} = createRadioButton('profile-type', type.name, 'profiler.profile-type');
    this.#radios.set(type, radio);
    // Browsers fire this event when the user picks a radio, not when code sets checked, so #select
    // can set the radios without calling itself again.
    radio.addEventListener('change', () => this.#select(type));
    ARIAUtils.setDescription(radio, type.description);
    this.#form.append(label);
    this.#form.createChild('p').textContent = type.description;

    const options = type.customContent();
    if (options) {
      ARIAUtils.ensureId(radio);
      ARIAUtils.markAsGroup(options);
      options.setAttribute('aria-labelledby', radio.id);
      this.#form.createChild('p').append(options);
      // Options start disabled. #select enables those of the chosen type and disables the rest.
      type.setCustomContentEnabled(false);
    }
    // A single type gives its own name as the heading. From the second on the heading asks for a
    // choice, so it is computed again with each type.
    this.#header.textContent = this.#radios.size > 1 ? i18nString(UIStrings.selectProfilingType) : type.name;
    ARIAUtils.setLabel(this.#form, this.#header.textContent);
  }

  restoreSelectedProfileType(): void {
    const types = [...this.#radios.keys()];
    // At least one type must be registered by now, or #select would get undefined and throw on its
    // id.
    this.#select(types.find(({id}) => id === this.#selectedTypeSetting.get()) ?? types[0]);
  }

  #select(selected: ProfileType): void {
    for (const [type, radio] of this.#radios) {
      radio.checked = type === selected;
      type.setCustomContentEnabled(type === selected);
    }
    this.#selectedTypeSetting.set(selected.id);
    this.dispatchEventToListeners('ProfileTypeSelected', selected);
  }

  /** Shows the state of the selected type. No other can be chosen while it records. */
  updateProfileType(type: ProfileType, recordButtonEnabled: boolean): void {
    const isRecording = type.isRecording();
    const button = this.#controlButton;
    // Two conditions can disable the button, but only the one passed in by the caller is explained
    // in the tooltip below.
    button.disabled = !(type.isEnabled() && recordButtonEnabled);
    button.title = recordButtonEnabled ? '' : anotherProfilerActiveLabel();
    button.classList.toggle('running', isRecording);
    const startOrStop = isRecording ? UIStrings.stop : UIStrings.start;
    // An instant type reads "Take snapshot" whatever isRecording says. Other types switch between
    // "Start" and "Stop".
    button.textContent = i18nString(type.isInstantProfile() ? UIStrings.takeSnapshot : startOrStop);
    for (const radio of this.#radios.values()) {
      radio.disabled = isRecording;
    }
  }
}
