/*
 * Builds the pane with the options of a performance recording and keeps its gear toggle up to
 * date. The constructor does all the wiring: it makes the rows, binds the checkboxes to settings
 * and listens for changes of those settings and of the throttling. Each such change leads to one
 * method, which works out the state of the toggle afresh from the current values, so no separate
 * record of it has to be kept in step. The owner places the element and the toggle where they
 * belong.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {CPUThrottlingManager} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {throttlingManager} from '#panels/mobile_throttling/ThrottlingManager.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ToolbarSettingToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {extensionDataVisibilitySetting, type PanelFlavor, type PanelSettings} from './panelSettings.ts';

const UIStrings = {
  captureSettings: 'Capture settings',
  disableJavascriptSamples: 'Disable JavaScript samples',
  disablesJavascriptSampling: 'Disables JavaScript sampling, reduces overhead when running against mobile devices',
  enableAdvancedPaint: 'Enable advanced paint instrumentation (slow)',
  capturesAdvancedPaint: 'Captures advanced paint instrumentation, introduces significant performance overhead',
  enableSelectorStats: 'Enable CSS selector stats (slow)',
  capturesSelectorStats: 'Captures CSS selector statistics',
  showCustomTracks: 'Show custom tracks',
  showDataAddedByExtensions: 'Show data added by extensions of the Performance panel',
  learnMore: 'Learn more',
  cpu: 'CPU:',
  network: 'Network:',
  networkConditions: 'Network conditions',
  cpuThrottlingIsEnabled: '- CPU throttling is enabled',
  networkThrottlingIsEnabled: '- Network throttling is enabled',
  significantOverheadDueToPaint: '- Significant overhead due to paint instrumentation',
  selectorStatsEnabled: '- Selector stats is enabled',
  javascriptSamplingIsDisabled: '- JavaScript sampling is disabled',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/CaptureSettingsPane', UIStrings);
/**
 * Translates at once, unlike a lazy lookup, which suits texts that go straight into the elements
 * built here.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The options of a recording under the toolbar, and the toggle that shows them and tells when one is unusual. */
export class CaptureSettingsPane {
  readonly element = document.createElement('div');
  readonly toggle: ToolbarSettingToggle;
  /** Disabled while a recording runs. */
  readonly optionControls: ToolbarItem[] = [];
  /**
   * Kept after construction because the toggle is worked out again from these settings at every
   * change.
   */
  readonly #settings: PanelSettings;

  constructor({isMobileRuntime}: PanelFlavor, settings: PanelSettings) {
    this.#settings = settings;
    this.element.className = 'timeline-settings-pane';
    this.element.setAttribute('jslog', `${VisualLogging.pane('timeline-settings-pane').track({resize: true})}`);
    // False by default, so the pane starts hidden until the user opens it with the toggle.
    const isShown = Settings.instance().createSetting('timeline-show-settings-toolbar', false);
    const title = i18nString(UIStrings.captureSettings);
    this.toggle = new ToolbarSettingToggle(isShown, 'gear', title, 'gear-filled', 'timeline-settings-toggle');
    // The second argument forces the class on or off instead of flipping it, so calling this
    // repeatedly does no harm.
    const updateVisibility = (): boolean => this.element.classList.toggle('hidden', !isShown.get());
    isShown.addChangeListener(updateVisibility);
    // The listener fires on changes only, so the initial state has to be applied by hand.
    updateVisibility();

    this.#addCheckbox(
      settings.disableJSSampling,
      UIStrings.disableJavascriptSamples,
      UIStrings.disablesJavascriptSampling,
    );
    // On a mobile runtime the throttling selectors and the two slow instrumentation options get no
    // row. The sampling and custom track checkboxes are there in both cases.
    if (!isMobileRuntime) {
      this.#addRow(i18nString(UIStrings.cpu), throttlingManager().createCPUThrottlingSelector().control.element);
      this.#addCheckbox(
        settings.captureLayersAndPictures,
        UIStrings.enableAdvancedPaint,
        UIStrings.capturesAdvancedPaint,
      );
      // Gets no change handler of its own: the throttling manager is handed the bare element on
      // the next line and turns it into its selector.
      const {element: networkSelect} = new ToolbarComboBox(null, i18nString(UIStrings.networkConditions));
      throttlingManager().createNetworkThrottlingSelector(networkSelect);
      this.#addRow(i18nString(UIStrings.network), networkSelect);
      this.#addCheckbox(settings.captureSelectorStats, UIStrings.enableSelectorStats, UIStrings.capturesSelectorStats);
    }
    const help = documentationAddress('performance/custom-tracks');
    // The link goes into the same row as the checkbox, which is why the method returns the row.
    this.#addCheckbox(
      extensionDataVisibilitySetting(),
      UIStrings.showCustomTracks,
      UIStrings.showDataAddedByExtensions,
    ).append(XLink.create(help, i18nString(UIStrings.learnMore), undefined, false, 'learn-more'));

    const update = (): void => this.#updateToggle();
    MultitargetNetworkManager.instance().addEventListener('ConditionsChanged', update);
    CPUThrottlingManager.instance().addEventListener('RateChanged', update);
    // No note depends on whether the pane is shown, but that setting also drives the toggle, so
    // its state is worked out again after the pane opens or closes. The custom track setting is
    // absent, as it has no note.
    for (const setting of [
      isShown,
      settings.disableJSSampling,
      settings.captureLayersAndPictures,
      settings.captureSelectorStats,
    ]) {
      setting.addChangeListener(update);
    }
    update();
  }

  #addRow(...content: Array<string | Node>): HTMLElement {
    const row = this.element.createChild('div', 'timeline-settings-row');
    row.append(...content);
    return row;
  }

  /**
   * Expects untranslated texts and translates them itself. The control is also put on the public
   * list, so every checkbox made here can be disabled during a recording; the throttling selectors
   * are not on it.
   */
  #addCheckbox(setting: Setting<boolean>, title: string, tooltip: string): HTMLElement {
    const checkbox = new ToolbarSettingCheckbox(setting, i18nString(tooltip), i18nString(title));
    this.optionControls.push(checkbox);
    return this.#addRow(checkbox.element);
  }

  /**
   * With a CPU rate of 4 and selector stats on, and all else normal, two notes apply: the toggle
   * is checked and its title has two lines, CPU first, following the order of the table. A rate of
   * 1 means no throttling.
   */
  #updateToggle(): void {
    const settings = this.#settings;
    const notes: Array<[boolean, string]> = [
      [CPUThrottlingManager.instance().cpuThrottlingRate() !== 1, UIStrings.cpuThrottlingIsEnabled],
      [MultitargetNetworkManager.instance().isThrottling(), UIStrings.networkThrottlingIsEnabled],
      [settings.captureLayersAndPictures.get(), UIStrings.significantOverheadDueToPaint],
      [settings.captureSelectorStats.get(), UIStrings.selectorStatsEnabled],
      [settings.disableJSSampling.get(), UIStrings.javascriptSamplingIsDisabled],
    ];
    const messages = notes.filter(([applies]) => applies).map(([, message]) => i18nString(message));
    this.toggle.setChecked(messages.length > 0);
    // With no note the joined text is empty, and the title falls back to the plain name of the
    // pane.
    this.toggle.setTitle(messages.join('\n') || i18nString(UIStrings.captureSettings));
  }
}
