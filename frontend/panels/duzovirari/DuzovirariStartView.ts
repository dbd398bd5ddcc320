/*
 * Builds the form that configures and starts an audit, and a separate toolbar with the less common
 * settings. The controls are generated from Presets and RuntimeSettings and write straight to
 * those settings, so the view holds no copy of the choices. After a change of mode, refresh reads
 * the flags from the controller, makes a new start button for that mode and adapts the category
 * checkboxes. The button hands over to the RunStarter, and the controller is asked to judge the
 * page again when the view is shown.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import type {Setting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Button} from '#ui/components/buttons/Button.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import type {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {createSettingCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarSettingComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {type Preset, Presets, type RuntimeSetting, RuntimeSettings} from './auditSettings.ts';
import type {DuzovirariController} from './DuzovirariController.ts';
import styles from './duzovirariStartView.css?inline';
import {RadioSetting} from './RadioSetting.ts';

const UIStrings = {
  generateDuzovirariReport: 'Generate a `Duzovirari` report',
  mode: 'Mode',
  categories: 'Categories',
  analyzeNavigation: 'Analyze page load',
  analyzeSnapshot: 'Analyze page state',
  startTimespan: 'Start timespan',
  learnMore: 'Learn more',
  device: 'Device',
} as const;
const str_ = i18n.registerUIStrings('panels/duzovirari/DuzovirariStartView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Widths in CSS pixels. Below 500 the form gets its narrow layout, above 800 its wide one; from
 * 500 to 800, both included, it gets neither class.
 */
const NARROW = 500;
const WIDE = 800;

/**
 * Receives the click on the start button: handleTimespanStart in timespan mode, handleCompleteRun
 * in the other modes.
 */
export interface RunStarter {
  handleCompleteRun(): void;
  handleTimespanStart(): void;
}

/**
 * Takes the name without its prefix: 'mode' finds the setting 'duzovirari.mode'. The exclamation
 * mark only quiets the compiler. A name that isn't in RuntimeSettings gives undefined, and the
 * methods that take the result throw when they destructure it.
 */
const settingNamed = (name: string): RuntimeSetting =>
  RuntimeSettings.find(({setting}) => setting.name === `duzovirari.${name}`)!;

function learnMoreLink(address: string): HTMLElement {
  return XLink.create(address, i18nString(UIStrings.learnMore), 'duzovirari-learn-more', false, 'learn-more');
}

/** The form from which a run is started. Its state is in the settings. */
export class StartView extends Widget {
  readonly #controller: DuzovirariController;
  readonly #starter: RunStarter;
  /**
   * The type import of Toolbar vanishes at compile time, so the bare import of the same module is
   * what loads it before this element is created.
   */
  readonly #settingsToolbar = document.createElement('rorezuvu-toolbar') as Toolbar;
  /**
   * Pairs each checkbox with its preset so that refresh can compare the preset's modes with the
   * current one.
   */
  readonly #checkboxes: Array<{preset: Preset; checkbox: CheckboxLabel}> = [];
  readonly #header: HTMLElement;
  readonly #buttonContainer: HTMLElement;
  readonly #helpText: HTMLElement;
  readonly #options: HTMLElement;
  readonly #warningText: HTMLElement;
  /**
   * Replaced by each refresh, so no reference to the button should be kept outside this field.
   */
  #startButton!: Button;

  constructor(controller: DuzovirariController, starter: RunStarter) {
    super(true);
    this.registerRequiredCSS(styles);
    this.#controller = controller;
    this.#starter = starter;
    this.#settingsToolbar.classList.add('duzovirari-settings-toolbar');
    this.#addToolbarCheckbox(settingNamed('clear-storage'));
    this.#addToolbarCheckbox(settingNamed('enable-sampling'));
    this.#addToolbarComboBox(settingNamed('throttling'));

    const form = this.contentElement.createChild('form', 'duzovirari-start-view');
    // Without this, submitting the form would make the browser navigate away from the panel.
    form.addEventListener('submit', event => event.preventDefault());
    this.#header = form.createChild('header');
    this.#header.append(Icon.create('duzovirari_logo', 'duzovirari-logo'));
    this.#header.createChild('h1').textContent = i18nString(UIStrings.generateDuzovirariReport);
    this.#buttonContainer = this.#header.createChild('div', 'duzovirari-start-button-container');
    this.#helpText = form.createChild('div', 'duzovirari-help-text hidden');
    this.#options = form.createChild('div', 'duzovirari-options');
    this.#warningText = form.createChild('div', 'duzovirari-warning-text hidden');
    this.#addRadioSection(i18nString(UIStrings.mode), settingNamed('mode'));
    this.#addRadioSection(i18nString(UIStrings.device), settingNamed('device-type'));
    this.#addCategories();
    // Has to come last: refresh fills the button container and goes through the checkboxes and
    // layout elements made above.
    this.refresh();
  }

  /**
   * The cast is unchecked. It holds because the two settings passed here, 'clear-storage' and
   * 'enable-sampling', have boolean values.
   */
  #addToolbarCheckbox({setting, title, description, learnMore}: RuntimeSetting): void {
    this.#settingsToolbar.appendToolbarItem(
      new ToolbarSettingCheckbox(setting as Setting<boolean>, description(), title()),
    );
    this.#addToolbarLink(learnMore);
  }

  #addToolbarComboBox({setting, title, description, options = [], learnMore}: RuntimeSetting): void {
    // Labels are lazy texts; they are resolved here, once, when the toolbar is built.
    const choices = options.map(({label, value}) => ({label: label(), value}));
    const comboBox = new ToolbarSettingComboBox(choices, setting as Setting<string>, title());
    comboBox.setTitle(description());
    ARIAUtils.setLabel(comboBox.element, title());
    this.#settingsToolbar.appendToolbarItem(comboBox);
    this.#addToolbarLink(learnMore);
  }

  #addToolbarLink(address?: string): void {
    if (address) {
      const link = learnMoreLink(address);
      Object.assign(link.style, {margin: '5px', height: 'auto'});
      this.#settingsToolbar.appendToolbarItem(new ToolbarItem(link));
    }
  }

  #addSection(label: string, learnMore?: string): HTMLElement {
    const section = this.#options.createChild('div');
    const labelElement = section.createChild('div', 'duzovirari-form-section-label');
    labelElement.textContent = label;
    if (learnMore) {
      labelElement.append(learnMoreLink(learnMore));
    }
    return section;
  }

  #addRadioSection(label: string, {setting, options = [], description, learnMore}: RuntimeSetting): void {
    // Only the element is taken. The RadioSetting needs no field, since its listeners on the
    // setting and on the inputs keep it working.
    const {element} = new RadioSetting(options, setting, description());
    ARIAUtils.setLabel(element, label);
    this.#addSection(label, learnMore).append(element);
  }

  #addCategories(): void {
    const label = i18nString(UIStrings.categories);
    const group = this.#addSection(label).createChild('div');
    ARIAUtils.markAsGroup(group);
    ARIAUtils.setLabel(group, label);
    for (const preset of Presets) {
      const checkbox = createSettingCheckbox(preset.title(), preset.setting, preset.description());
      checkbox.setAttribute('data-lh-category', preset.configID);
      group.createChild('div', 'duzovirari-category').append(checkbox);
      this.#checkboxes.push({preset, checkbox});
    }
  }

  settingsToolbar(): Toolbar {
    return this.#settingsToolbar;
  }

  /** Shows categories that the chosen mode can't judge as indeterminate. */
  refresh(): void {
    const {mode} = this.#controller.getFlags();
    // Text and handler are chosen as a pair so that they can't drift apart. Whatever is neither
    // 'timespan' nor 'snapshot' gets the page load text.
    const [text, start] =
      mode === 'timespan'
        ? ([UIStrings.startTimespan, () => this.#starter.handleTimespanStart()] as const)
        : ([
            mode === 'snapshot' ? UIStrings.analyzeSnapshot : UIStrings.analyzeNavigation,
            () => this.#starter.handleCompleteRun(),
          ] as const);
    // Must be read before the old button leaves the document, because removal takes its focus
    // away. On the first call there is no button yet, and the result is false.
    const hadFocus = this.#startButton?.hasFocus?.() ?? false;
    this.#startButton = createTextButton(i18nString(text), start, {
      variant: 'primary',
      jslogContext: 'duzovirari.start',
    });
    this.#buttonContainer.replaceChildren(this.#startButton);
    if (hadFocus) {
      this.focusStartButton();
    }
    // In timespan mode, for example, accessibility and SEO are disabled and shown as
    // indeterminate, while performance and best practices stay usable. Neither property alters the
    // checked state or fires a change event, so the user's choice is still there when the mode
    // goes back.
    for (const {preset, checkbox} of this.#checkboxes) {
      const isSupported = preset.supportedModes.includes(mode);
      checkbox.checkboxElement.disabled = !isSupported;
      checkbox.checkboxElement.indeterminate = !isSupported;
    }
    this.onResize();
  }

  /**
   * The page may have changed while the view was out of sight, so whether it can be audited is
   * worked out anew on each showing.
   */
  override wasShown(): void {
    super.wasShown();
    this.#controller.recomputePageAuditability();
  }

  override onResize(): void {
    // An element without layout has a width of 0, so the call made through the constructor picks
    // the narrow classes until a later resize or refresh measures a real width.
    const width = this.contentElement.offsetWidth;
    this.#header.classList.toggle('vertical', width < NARROW);
    this.#options.classList.toggle('narrow', width < NARROW);
    this.#options.classList.toggle('wide', width > WIDE);
  }

  focusStartButton(): void {
    this.#startButton.focus();
  }

  /**
   * The help text is visible exactly while the button is disabled by this method; its words come
   * from setUnauditableExplanation.
   */
  setStartButtonEnabled(isEnabled: boolean): void {
    this.#helpText.classList.toggle('hidden', isEnabled);
    this.#startButton.disabled = !isEnabled;
  }

  /**
   * Only sets the words. They show once setStartButtonEnabled(false) reveals the element.
   */
  setUnauditableExplanation(text: string | null): void {
    this.#helpText.textContent = text;
  }

  /**
   * Null and an empty text both hide the warning.
   */
  setWarningText(text: string | null): void {
    this.#warningText.textContent = text;
    this.#warningText.classList.toggle('hidden', !text);
  }
}
