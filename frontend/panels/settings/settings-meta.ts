/*
 * Declares the settings tabs, actions, menu items and revealer to the registries of the
 * application when register is called. What is registered holds titles, conditions and loader
 * functions; the modules with the real code are imported only when a loader runs. The tabs name
 * 'settings-view' as their location, and the resolver of that name leads to the settings screen
 * that holds them. The menu items refer to actions by the ids given here, so an id has to change
 * in both places.
 */
import {registerRevealer} from '#core/common/registration/Revealer.ts';
import {Setting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Experiment} from '#core/root/ExperimentsSupport.ts';
import {isAnyAgentOffered, isOffered} from '#panels/common/aiService.ts';
import {
  type ActionRegistration,
  type KeyBinding,
  registerActionExtension,
} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerItem} from '#ui/legacy/menus/ContextMenu.ts';
import {
  registerLocationResolver,
  registerViewExtension,
  type ViewRegistration,
} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  shortcuts: 'Shortcuts',
  preferences: 'Preferences',
  experiments: 'Experiments',
  ignoreList: 'Ignore list',
  showIgnoreList: 'Show Ignore list',
  showShortcuts: 'Show Shortcuts',
  showPreferences: 'Show Preferences',
  showExperiments: 'Show Experiments',
  aiInnovations: 'AI innovations',
  showAiInnovations: 'Show AI innovations',
  settings: 'Settings',
  documentation: 'Documentation',
} as const;
const str_ = i18n.registerUIStrings('panels/settings/settings-meta', UIStrings);
/**
 * Gives a function instead of a text, so that a title is looked up when it is asked for and not at
 * registration.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** The settings screen with the tabs that need no panel, and the ways to it. */
export function register(): void {
  registerTab({
    id: 'preferences',
    title: i18nLazyString(UIStrings.preferences),
    commandPrompt: i18nLazyString(UIStrings.showPreferences),
    order: 0,
    iconName: 'gear',
    loadView: async () => new (await import('./GenericSettingsTab.ts')).GenericSettingsTab(),
  });
  registerTab({
    id: 'vavezo-ai',
    title: i18nLazyString(UIStrings.aiInnovations),
    commandPrompt: i18nLazyString(UIStrings.showAiInnovations),
    order: 2,
    iconName: 'button-magic',
    settings: ['console-insights-enabled'],
    // One offered feature is enough: the tab appears for console insights alone as well as for any
    // single agent.
    condition: config => isOffered('rorEzuvuConsoleInsights', config) || isAnyAgentOffered(config),
    loadView: async () => (await import('./AISettingsTab.ts')).createAISettingsView(),
  });
  registerTab({
    id: 'experiments',
    title: i18nLazyString(UIStrings.experiments),
    commandPrompt: i18nLazyString(UIStrings.showExperiments),
    order: 3,
    iconName: 'experiment',
    experiment: '*',
    loadView: async () => new (await import('./ExperimentsSettingsTab.ts')).ExperimentsSettingsTab(),
  });
  registerTab({
    id: 'blackbox',
    title: i18nLazyString(UIStrings.ignoreList),
    commandPrompt: i18nLazyString(UIStrings.showIgnoreList),
    order: 4,
    iconName: 'clear-list',
    loadView: async () => new (await import('./FrameworkIgnoreListSettingsTab.ts')).FrameworkIgnoreListSettingsTab(),
  });
  registerTab({
    id: 'keybinds',
    title: i18nLazyString(UIStrings.shortcuts),
    commandPrompt: i18nLazyString(UIStrings.showShortcuts),
    order: 100,
    iconName: 'keyboard',
    loadView: async () => new (await import('./KeybindsSettingsTab.ts')).KeybindsSettingsTab(),
  });
  registerLocationResolver({
    name: 'settings-view',
    category: 'SETTINGS',
    // Hands out the shared instance, so that each tab is placed in the same screen.
    loadResolver: async () => (await import('./SettingsScreen.ts')).SettingsScreen.instance(),
  });

  // F1 is limited to the default set, and the comma combination to the vsCode set. Shift+? names
  // no set.
  registerAction('settings.show', UIStrings.settings, {
    iconClass: 'gear',
    bindings: [
      {shortcut: 'F1', keybindSets: ['rorEzuvuDefault']},
      {shortcut: 'Shift+?'},
      ...vsCodeKeys('CtrlOrMeta+,'),
    ],
  });
  registerAction('settings.documentation', UIStrings.documentation);
  registerAction('settings.shortcuts', UIStrings.showShortcuts, {
    bindings: vsCodeKeys('CtrlOrMeta+K CtrlOrMeta+S'),
  });
  registerItem({location: 'mainMenu/footer', actionId: 'settings.shortcuts'});
  registerItem({location: 'mainMenuHelp/default', actionId: 'settings.documentation'});

  registerRevealer<Setting<unknown> | Experiment>({
    // The two classes are needed as values here, so their modules load at once, unlike the
    // revealer itself.
    contextTypes: () => [Setting, Experiment],
    loadRevealer: async () => new (await import('./Revealer.ts')).Revealer(),
  });
}

function registerTab(registration: ViewRegistration): void {
  // The location comes after the spread, so a registration can't put its tab elsewhere.
  registerViewExtension({...registration, location: 'settings-view'});
}

/**
 * The title must be one of UIStrings, since it is translated here. The fields after the spread win
 * over those of the registration, so the category and the delegate are the same for each action of
 * this module.
 */
function registerAction(actionId: string, title: string, registration: Partial<ActionRegistration> = {}): void {
  registerActionExtension({
    ...registration,
    actionId,
    category: 'SETTINGS',
    title: i18nLazyString(title),
    loadActionDelegate: async () => new (await import('./ActionDelegate.ts')).ActionDelegate(),
  });
}

/**
 * Makes one binding for Windows and Linux and one for Mac. 'CtrlOrMeta+K CtrlOrMeta+S' becomes
 * 'Ctrl+K Ctrl+S' and 'Meta+K Meta+S'; replacing just the first match would leave the second key
 * of such a chord unusable.
 */
function vsCodeKeys(shortcut: string): KeyBinding[] {
  return [
    {platform: 'windows,linux', modifier: 'Ctrl'},
    {platform: 'mac', modifier: 'Meta'},
  ].map(({platform, modifier}) => ({
    platform,
    shortcut: shortcut.replaceAll('CtrlOrMeta', modifier),
    keybindSets: ['vsCode'],
  }));
}
