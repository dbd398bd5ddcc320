/*
 * Builds the two toolbars over the charts and decides which of their controls can be used. The
 * constructor fills them for the flavor of the panel and sorts controls into groups; later the
 * host calls update() with its state, which enables or disables each group as a whole. Clicks on
 * the plain buttons go back to the host, which does the work, while the checkboxes are bound to
 * settings. The last idle state and the override of the third-party checkbox are remembered,
 * because that checkbox depends on both.
 */
import type {Setting} from '#core/common/settings/Settings.ts';
import {Action as UsageAction, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ToolbarMenuButton} from '#ui/legacy/toolbar/ToolbarMenuButton.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {CaptureSettingsPane} from './CaptureSettingsPane.ts';
import {IgnoreListSetting} from './components/IgnoreListSetting.ts';
import {createNavigationShortcutsItem} from './navigationShortcuts.ts';
import type {PanelFlavor, PanelSettings} from './panelSettings.ts';
import {TimelineIsolateSelector} from './recording/TimelineIsolateSelector.ts';

const UIStrings = {
  clear: 'Clear',
  loadProfile: 'Load profile…',
  saveProfile: 'Save profile…',
  saveTraceWithAnnotations: 'Save trace',
  saveTraceWithoutAnnotations: 'Save trace without annotations',
  exportNormalTraces: 'Basic performance traces',
  openWithSources: 'Open in a window with the saved sources',
  exportEnhancedTraces: 'Enhanced performance traces',
  backToLiveMetrics: 'Go back to the live metrics page',
  screenshots: 'Screenshots',
  captureScreenshots: 'Capture screenshots',
  memory: 'Memory',
  showMemoryTimeline: 'Show memory timeline',
  dimThirdParties: 'Dim 3rd parties',
  thirdPartiesByThirdPartyWeb: '3rd parties classified by third-party-web',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/PanelToolbars', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * 'RecordingFailed' also stands for a loaded trace that couldn't be parsed or shown. It lasts
 * until the message is closed or other work takes its place.
 */
export type PanelState = 'Idle' | 'StartPending' | 'Recording' | 'StopPending' | 'Loading' | 'RecordingFailed';

export interface ToolbarsHost {
  readonly flavor: PanelFlavor;
  readonly settings: PanelSettings;
  clear(): void;
  selectFileToLoad(): void;
  /**
   * The panel ignores the call unless it is idle and has a trace on screen.
   */
  saveToFile(isEnhanced?: boolean, withAnnotations?: boolean): Promise<void>;
  openWithSources(): void;
  showLandingPage(): void;
  doResize(): void;
}

/** The controls over the charts, and which of them work in which state. */
export class PanelToolbars {
  readonly element = document.createElement('div');
  readonly #host: ToolbarsHost;
  readonly #main = new Toolbar();
  readonly #right = new Toolbar();
  /**
   * Enabled in the idle state, with or without a trace on screen.
   */
  readonly #idleControls: ToolbarItem[] = [];
  /**
   * Enabled in the idle state while a trace is on screen.
   */
  readonly #traceControls: ToolbarItem[] = [];
  /** For enhanced traces. */
  readonly openWithSourcesButton: ToolbarButton;
  readonly #sidebarToggle: ToolbarButton;
  /**
   * Null when the settings of this flavor have no dimming.
   */
  readonly #thirdPartyCheckbox: ToolbarItem | null = null;
  /**
   * The last answer of update(), for calls of set3PCheckboxDisabled() that come between two
   * updates.
   */
  #isIdle = true;
  /**
   * Kept across updates, so that a return to idle doesn't enable a checkbox that has been ruled
   * out.
   */
  #isThirdPartyDimmingOverridden = false;
  /**
   * The first update with a trace adds the item, and it stays; this keeps later updates from
   * adding another.
   */
  #hasShortcutsItem = false;

  /**
   * The history button and the sidebar toggle are made elsewhere and only get their place here.
   * The panel enables the history through its manager, so its button is in neither group.
   */
  constructor(host: ToolbarsHost, historyButton: ToolbarItem, sidebarToggle: ToolbarButton) {
    this.#host = host;
    this.#sidebarToggle = sidebarToggle;
    const {flavor, settings} = host;
    const container = this.element.createChild('div', 'timeline-toolbar-container');
    container.role = 'toolbar';
    container.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    const main = this.#main;
    main.wrappable = true;
    main.classList.add('timeline-main-toolbar');
    // The container has the toolbar role for both, so the two inside it are mere layout for
    // assistive technology.
    ARIAUtils.markAsPresentation(main);
    ARIAUtils.markAsPresentation(this.#right);
    container.append(main, this.#right);

    main.appendToolbarItem(Toolbar.createActionButton('timeline.toggle-recording'));
    // update() has the same condition for this action. On Node the button is there, but update()
    // keeps its action disabled.
    if (!flavor.isMobileRuntime) {
      main.appendToolbarItem(Toolbar.createActionButton('timeline.record-reload'));
    }
    this.#idleControls.push(this.#addButton(UIStrings.clear, 'clear', 'timeline.clear', () => host.clear()));
    main.appendSeparator();
    this.#idleControls.push(
      this.#addButton(UIStrings.loadProfile, 'import', 'timeline.load-from-file', () => {
        userMetrics.actionTaken(UsageAction.PerfPanelTraceImported);
        host.selectFileToLoad();
      }),
    );
    this.#addSaveButton();
    // In neither group: the panel shows or hides this button, since that depends on the metadata
    // of the trace.
    this.openWithSourcesButton = this.#addButton(
      UIStrings.openWithSources,
      'open-externally',
      'timeline.open-with-sources',
      () => host.openWithSources(),
    );
    main.appendSeparator();
    if (!flavor.isNode) {
      this.#traceControls.push(
        this.#addButton(UIStrings.backToLiveMetrics, 'home', 'timeline.back-to-live-metrics', () =>
          host.showLandingPage(),
        ),
      );
      main.appendSeparator();
    }
    main.appendToolbarItem(historyButton);
    main.appendSeparator();
    // The mobile runtime offers screenshots only with the experiment.
    if (!flavor.isNode && (!flavor.isMobileRuntime || experiments.isEnabled('enable-timeline-frames'))) {
      this.#idleControls.push(
        this.#addCheckbox(settings.showScreenshots, UIStrings.screenshots, UIStrings.captureScreenshots),
      );
    }
    // A setting that the flavor lacks is missing from the object, and its checkbox is left out
    // with it.
    if (settings.showMemory) {
      this.#idleControls.push(this.#addCheckbox(settings.showMemory, UIStrings.memory, UIStrings.showMemoryTimeline));
    }
    // This button is in no group, so a running recording doesn't disable it here.
    main.appendToolbarItem(Toolbar.createActionButton('components.collect-garbage'));
    main.appendSeparator();
    main.appendToolbarItem(new ToolbarItem(new IgnoreListSetting()));
    if (settings.dimThirdParties) {
      const {dimThirdParties, thirdPartiesByThirdPartyWeb} = UIStrings;
      this.#thirdPartyCheckbox = this.#addCheckbox(
        settings.dimThirdParties,
        dimThirdParties,
        thirdPartiesByThirdPartyWeb,
      );
    }
    // Node gets a choice of isolates in place of the capture settings, which the panel reads for
    // traces but not for the CPU profile that it records on Node.
    if (flavor.isNode) {
      main.appendSeparator();
      main.appendToolbarItem(new TimelineIsolateSelector());
    } else {
      const pane = new CaptureSettingsPane(flavor, settings);
      // A recording takes its options when it starts, so the controls are disabled until the panel
      // is idle again.
      this.#idleControls.push(...pane.optionControls);
      this.#right.appendSeparator();
      this.#right.appendToolbarItem(pane.toggle);
      this.element.append(pane.element);
      // It takes its room from the charts.
      new ResizeObserver(() => host.doResize()).observe(pane.element);
    }
    // Prepended last, so it comes first in the toolbar whatever the flavor has added.
    main.prependToolbarItem(sidebarToggle);
  }

  #addButton(title: string, icon: string, jslogContext: string, onClick: () => void): ToolbarButton {
    const button = new ToolbarButton(i18nString(title), icon, undefined, jslogContext);
    button.addEventListener('Click', onClick);
    this.#main.appendToolbarItem(button);
    return button;
  }

  /**
   * The checkbox takes the tooltip before the label, the other way round than this method.
   */
  #addCheckbox(setting: Setting<boolean>, title: string, tooltip: string): ToolbarItem {
    const checkbox = new ToolbarSettingCheckbox(setting, i18nString(tooltip), i18nString(title));
    this.#main.appendToolbarItem(checkbox);
    return checkbox;
  }

  #addSaveButton(): void {
    // The two options are passed on to saveToFile() in its order: enhanced, then with annotations.
    // So (false, true) saves a basic trace with its annotations.
    const addItem = (menu: ContextMenu, title: string, jslogContext: string, ...options: [boolean, boolean]): void => {
      const save = (): void => {
        userMetrics.actionTaken(UsageAction.PerfPanelTraceExported);
        void this.#host.saveToFile(...options);
      };
      menu.saveSection().appendItem(i18nString(title), save, {jslogContext});
    };
    const fillMenu = (menu: ContextMenu): void => {
      addItem(menu, UIStrings.saveTraceWithAnnotations, 'timeline.save-to-file-with-annotations', false, true);
      addItem(menu, UIStrings.saveTraceWithoutAnnotations, 'timeline.save-to-file-without-annotations', false, false);
    };
    const button = new ToolbarMenuButton(fillMenu, true, true, 'timeline.save-to-file-more-options', 'download');
    button.setTitle(i18nString(UIStrings.saveProfile));
    // The experiment adds a second menu for a right click. Its entries differ in the kind of
    // trace, and both leave out the annotations.
    if (experiments.isEnabled('timeline-enhanced-traces')) {
      button.element.addEventListener('contextmenu', event => {
        const menu = new ContextMenu(event);
        addItem(menu, UIStrings.exportNormalTraces, 'timeline.save-to-file', false, false);
        addItem(menu, UIStrings.exportEnhancedTraces, 'timeline.save-enhanced-trace', true, false);
        void menu.show();
      });
    }
    this.#main.appendToolbarItem(button);
    this.#traceControls.push(button);
  }

  /** `isBlocked`: another panel has suspended the targets for its own recording. */
  update(state: PanelState, isViewingTrace: boolean, isBlocked: boolean): void {
    const isIdle = state === 'Idle';
    const {flavor} = this.#host;
    const actions = ActionRegistry.instance();
    const toggle = actions.getAction('timeline.toggle-recording');
    toggle.setToggled(state === 'Recording');
    // While recording, the button is the way to stop, so it works even if the targets are
    // suspended. In the pending states it is off, so a second click can't start or stop twice.
    toggle.setEnabled(state === 'Recording' || (isIdle && !isBlocked));
    if (!flavor.isMobileRuntime) {
      actions.getAction('timeline.record-reload').setEnabled(isIdle && !isBlocked && !flavor.isNode);
    }
    for (const control of this.#idleControls) {
      control.setEnabled(isIdle);
    }
    for (const control of this.#traceControls) {
      control.setEnabled(isIdle && isViewingTrace);
    }
    // Depends on the trace alone and not on the state.
    this.#sidebarToggle.setEnabled(isViewingTrace);
    this.#isIdle = isIdle;
    // Comes after the idle state is stored, because the method reads it. It passes the remembered
    // override on unchanged.
    this.set3PCheckboxDisabled(this.#isThirdPartyDimmingOverridden);
    this.#main.setEnabled(state !== 'Loading');
    this.#right.setEnabled(state !== 'Loading');

    if (isViewingTrace && !this.#hasShortcutsItem && experiments.isEnabled('timeline-alternative-navigation')) {
      this.#hasShortcutsItem = true;
      this.#right.appendToolbarItem(createNavigationShortcutsItem());
    }
  }

  set3PCheckboxDisabled(disabled: boolean): void {
    this.#isThirdPartyDimmingOverridden = disabled;
    // Both conditions must hold. A call with false during a recording leaves the checkbox off, and
    // the next idle update enables it.
    this.#thirdPartyCheckbox?.setEnabled(this.#isIdle && !disabled);
  }
}
