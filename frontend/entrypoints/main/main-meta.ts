/*
 * Declares the main window's actions, settings, toolbar items, menu providers and location
 * resolvers, and hands them to shared registries through one call of register. Little else runs at
 * that point: delegates, toolbar items and providers are given as async loaders, so their objects
 * are created when a registry asks for them. The helpers for actions write most key bindings with
 * onPC and onMac, which tie a shortcut to its platforms. Actions and settings are identified by
 * plain strings, so a rename has to reach everything that looks them up.
 */
import {registerAppProvider} from '#core/common/registration/AppProvider.ts';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {isMac} from '#core/host/Platform.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {conditions} from '#core/root/Runtime.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {Resource} from '#core/sdk/page/Resource.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {
  type ActionDelegate,
  type ActionRegistration,
  type KeyBinding,
  registerActionExtension,
} from '#ui/legacy/actions/ActionRegistration.ts';
import {ContentProviderContextMenuProvider} from '#ui/legacy/components/utils/ContentProviderContextMenuProvider.ts';
import {LinkContextMenuProvider} from '#ui/legacy/components/utils/LinkContextMenuProvider.ts';
import {ContextMenuProvider as LinkMenuProvider} from '#ui/legacy/controls/XLink.ts';
import {registerProvider} from '#ui/legacy/menus/ContextMenu.ts';
import {registerToolbarItem} from '#ui/legacy/toolbar/Toolbar.ts';
import {CloseButtonProvider, ToggleDockActionDelegate} from '#ui/legacy/views/DockController.ts';
import {InspectorView, ActionDelegate as InspectorViewActionDelegate} from '#ui/legacy/views/InspectorView.ts';
import {registerLocationResolver, type ViewLocationCategory} from '#ui/legacy/views/ViewRegistration.ts';
import {MainMenuItem} from './MainMenuItem.ts';
import {ReloadActionDelegate} from './ReloadActionDelegate.ts';
import {SearchActionDelegate} from './SearchActionDelegate.ts';
import {SettingsButtonProvider} from './SettingsButtonProvider.ts';
import {SimpleAppProvider} from './SimpleApp.ts';
import {ZoomActionDelegate} from './ZoomActionDelegate.ts';

/**
 * Capitalised and lower-case twins aren't interchangeable: darkCapital labels an option of the
 * theme setting, while darkLower is one of that setting's tags.
 */
const UIStrings = {
  focusDebuggee: 'Focus page',
  toggleDrawer: 'Toggle drawer',
  nextPanel: 'Next panel',
  previousPanel: 'Previous panel',
  reloadRorezuvu: 'Reload RorEzuvu',
  restoreLastDockPosition: 'Restore last dock position',
  zoomIn: 'Zoom in',
  zoomOut: 'Zoom out',
  resetZoomLevel: 'Reset zoom level',
  searchInPanel: 'Search in panel',
  cancelSearch: 'Cancel search',
  findNextResult: 'Find next result',
  findPreviousResult: 'Find previous result',
  theme: 'Theme:',
  switchToBrowserPreferredTheme: "Switch to browser's preferred theme",
  autoTheme: 'Auto',
  switchToLightTheme: 'Switch to light theme',
  lightCapital: 'Light',
  switchToDarkTheme: 'Switch to dark theme',
  darkCapital: 'Dark',
  darkLower: 'dark',
  lightLower: 'light',
  panelLayout: 'Panel layout:',
  useHorizontalPanelLayout: 'Use horizontal panel layout',
  horizontal: 'horizontal',
  useVerticalPanelLayout: 'Use vertical panel layout',
  vertical: 'vertical',
  useAutomaticPanelLayout: 'Use automatic panel layout',
  auto: 'auto',
  enableCtrlShortcutToSwitchPanels: 'Enable Ctrl + 1-9 shortcut to switch panels',
  enableShortcutToSwitchPanels: 'Enable ⌘ + 1-9 shortcut to switch panels',
  right: 'Right',
  dockToRight: 'Dock to right',
  bottom: 'Bottom',
  dockToBottom: 'Dock to bottom',
  left: 'Left',
  dockToLeft: 'Dock to left',
  undocked: 'Undocked',
  undockIntoSeparateWindow: 'Undock into separate window',
  rorezuvuDefault: 'RorEzuvu (Default)',
  language: 'Language:',
  browserLanguage: 'Browser UI language',
  enableSync: 'Enable settings sync',
  searchAsYouTypeSetting: 'Search as you type',
  searchAsYouTypeCommand: 'Enable search as you type',
  searchOnEnterCommand: 'Disable search as you type (press Enter to search)',
  matchVavezoColorScheme: 'Match Vavezo color scheme',
  matchVavezoColorSchemeDocumentation: 'Match RorEzuvu colors to your customized Vavezo theme (when enabled)',
  matchVavezoColorSchemeCommand: 'Match Vavezo color scheme',
  dontMatchVavezoColorSchemeCommand: "Don't match Vavezo color scheme",
} as const;
const str_ = i18n.registerUIStrings('entrypoints/main/main-meta', UIStrings);
/**
 * Fixes the string table as the first argument, so callers pass just an entry of UIStrings. The
 * text is worked out when a title is read, not while register runs, so the language needn't be
 * settled by then.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * These names have to equal the option values of the active-keybind-set setting below. One array
 * is shared by many bindings, so changing it in place would change all of them.
 */
const BOTH_SETS = ['rorEzuvuDefault', 'vsCode'];

/**
 * Without a second argument keybindSets stays undefined: onPC('Ctrl+G') gives platform
 * 'windows,linux', shortcut 'Ctrl+G' and no list of sets.
 */
const onPC = (shortcut: string, keybindSets?: string[]): KeyBinding => ({
  platform: 'windows,linux',
  shortcut,
  keybindSets,
});
/**
 * The shortcut is passed on as written, so callers have to put Meta themselves where the binding
 * for the other platforms has Ctrl.
 */
const onMac = (shortcut: string, keybindSets?: string[]): KeyBinding => ({platform: 'mac', shortcut, keybindSets});

/** What the main window offers before there is any panel. */
export function register(): void {
  registerActions();
  registerZoomActions();
  registerSearchActions();
  registerSettings();

  // The names are what other code asks for when it wants a place to put a view; the category
  // groups them.
  const locations: Array<[string, ViewLocationCategory]> = [
    ['drawer-view', 'DRAWER'],
    ['drawer-sidebar', 'DRAWER_SIDEBAR'],
    ['panel', 'PANEL'],
  ];
  for (const [name, category] of locations) {
    // The three names lead to the same InspectorView. It is fetched inside the loader, so
    // registering a location doesn't create it.
    registerLocationResolver({name, category, loadResolver: async () => InspectorView.instance()});
  }
  // Loaded with the page, since a menu waits for all that have something to add.
  registerProvider({
    // A function rather than a plain list, so the classes are looked up when the registry asks,
    // not at registration.
    contextTypes: () => [UISourceCode, Resource, NetworkRequest],
    loadProvider: async () => new ContentProviderContextMenuProvider(),
  });
  // Node is the DOM's global class here and has nothing to do with Node.js. Two providers are
  // registered for it, and neither replaces the other.
  registerProvider({contextTypes: () => [Node], loadProvider: async () => new LinkMenuProvider()});
  registerProvider({contextTypes: () => [Node], loadProvider: async () => new LinkContextMenuProvider()});

  registerToolbarItem({separator: true, location: 'main-toolbar-left', order: 100});
  // The numbers on the right-hand side run 97 for the separator, 99 for settings, 100 for the main
  // menu and 101 for the close button. A new item needs a number that fits between its intended
  // neighbours.
  registerToolbarItem({separator: true, location: 'main-toolbar-right', order: 97});
  // The condition is handed over uncalled and detached from its class, so isAvailable can't count
  // on "this" being SettingsButtonProvider.
  registerToolbarItem({
    loadItem: async () => SettingsButtonProvider.instance(),
    location: 'main-toolbar-right',
    order: 99,
    condition: SettingsButtonProvider.isAvailable,
  });
  registerToolbarItem({
    loadItem: async () => MainMenuItem.instance(),
    location: 'main-toolbar-right',
    order: 100,
  });
  // This item has no condition of its own here, so whether the button shows at a given moment is
  // left to CloseButtonProvider.
  registerToolbarItem({
    loadItem: async () => CloseButtonProvider.instance(),
    location: 'main-toolbar-right',
    order: 101,
  });
  registerAppProvider({loadAppProvider: async () => SimpleAppProvider.instance(), order: 10});
}

function registerActions(): void {
  registerActionExtension({
    actionId: 'inspector-main.focus-debuggee',
    category: 'DRAWER',
    title: i18nLazyString(UIStrings.focusDebuggee),
    order: 100,
    // The delegate's module belongs to another entry point and is imported on demand, unlike the
    // delegates below, whose modules are loaded together with this one.
    loadActionDelegate: async () => {
      const {FocusDebuggeeActionDelegate} = await import('../inspector_main/FocusDebuggeeActionDelegate.ts');
      return new FocusDebuggeeActionDelegate();
    },
  });
  // Shared by the drawer action and the two tab actions. Each call makes a new delegate, so the
  // actions can't rely on common state in its fields.
  const loadViewDelegate = async (): Promise<ActionDelegate> => new InspectorViewActionDelegate();
  registerActionExtension({
    actionId: 'main.toggle-drawer',
    category: 'DRAWER',
    title: i18nLazyString(UIStrings.toggleDrawer),
    order: 101,
    loadActionDelegate: loadViewDelegate,
    bindings: [{shortcut: 'Esc'}],
  });
  // This action and the next are a mirrored pair: the closing bracket goes forward and the opening
  // one back, with Ctrl on Windows and Linux and Meta on a Mac.
  registerActionExtension({
    actionId: 'main.next-tab',
    category: 'GLOBAL',
    title: i18nLazyString(UIStrings.nextPanel),
    loadActionDelegate: loadViewDelegate,
    bindings: [onPC('Ctrl+]'), onMac('Meta+]')],
  });
  registerActionExtension({
    actionId: 'main.previous-tab',
    category: 'GLOBAL',
    title: i18nLazyString(UIStrings.previousPanel),
    loadActionDelegate: loadViewDelegate,
    bindings: [onPC('Ctrl+['), onMac('Meta+[')],
  });
  registerActionExtension({
    actionId: 'main.debug-reload',
    category: 'GLOBAL',
    title: i18nLazyString(UIStrings.reloadRorezuvu),
    loadActionDelegate: async () => new ReloadActionDelegate(),
    bindings: [{shortcut: 'Alt+R'}],
  });
  // Here canDock is passed as a function for the registry to call, whereas registerSettings calls
  // it once while registering the dock setting.
  registerActionExtension({
    actionId: 'main.toggle-dock',
    category: 'GLOBAL',
    title: i18nLazyString(UIStrings.restoreLastDockPosition),
    loadActionDelegate: async () => new ToggleDockActionDelegate(),
    condition: conditions.canDock,
    bindings: [onPC('Ctrl+Shift+D'), onMac('Meta+Shift+D')],
  });
}

function registerZoomActions(): void {
  // The part that the three zoom actions share. It is Partial because actionId is missing, so each
  // registration has to add one after spreading it.
  const zoom: Partial<ActionRegistration> = {
    category: 'GLOBAL',
    loadActionDelegate: async () => new ZoomActionDelegate(),
    // Asked anew on each call, so the answer reflects the host at that time and not at
    // registration.
    condition: () => !InspectorFrontendHostInstance.isHostedMode(),
  };
  // Builds eight bindings, four for each platform group. For 'Plus', index 0 pairs onPC with Ctrl
  // and gives Ctrl+Plus, Ctrl+Shift+Plus, Ctrl+NumpadPlus and Ctrl+Shift+NumpadPlus; index 1 pairs
  // onMac with Meta and gives the same four with Meta. Only the plain form names both keybind
  // sets. The order of the array matters, since the index picks the modifier.
  const keys = (name: string): KeyBinding[] =>
    [onPC, onMac].flatMap((on, index) => {
      const modifier = index ? 'Meta' : 'Ctrl';
      return [
        on(`${modifier}+${name}`, BOTH_SETS),
        on(`${modifier}+Shift+${name}`),
        on(`${modifier}+Numpad${name}`),
        on(`${modifier}+Shift+Numpad${name}`),
      ];
    });
  registerActionExtension({
    ...zoom,
    actionId: 'main.zoom-in',
    title: i18nLazyString(UIStrings.zoomIn),
    bindings: keys('Plus'),
  });
  registerActionExtension({
    ...zoom,
    actionId: 'main.zoom-out',
    title: i18nLazyString(UIStrings.zoomOut),
    bindings: keys('Minus'),
  });
  // Lists its bindings by hand, because keys('0') would also add forms with Shift and put the
  // plain ones into both sets.
  registerActionExtension({
    ...zoom,
    actionId: 'main.zoom-reset',
    title: i18nLazyString(UIStrings.resetZoomLevel),
    bindings: [onPC('Ctrl+0'), onPC('Ctrl+Numpad0'), onMac('Meta+Numpad0'), onMac('Meta+0')],
  });
}

function registerSearchActions(): void {
  // Shared by the four search actions, which differ in their id. Properties written after the
  // spread win over those in it.
  const search: Partial<ActionRegistration> = {
    category: 'GLOBAL',
    loadActionDelegate: async () => new SearchActionDelegate(),
  };
  // F3 depends on the platform: on a Mac it opens the search, while on Windows and Linux it goes
  // to the next result, as registered below.
  registerActionExtension({
    ...search,
    actionId: 'main.search-in-panel.find',
    title: i18nLazyString(UIStrings.searchInPanel),
    bindings: [onPC('Ctrl+F', BOTH_SETS), onMac('Meta+F', BOTH_SETS), onMac('F3')],
  });
  // Esc is also bound to main.toggle-drawer, so a change to either binding has to take the other
  // into account.
  registerActionExtension({
    ...search,
    actionId: 'main.search-in-panel.cancel',
    title: i18nLazyString(UIStrings.cancelSearch),
    order: 10,
    bindings: [{shortcut: 'Esc'}],
  });
  // In the two result actions, the bindings listed for both sets are Meta+G on a Mac and F3
  // elsewhere, with Shift added for the previous result. Ctrl+G names no sets.
  registerActionExtension({
    ...search,
    actionId: 'main.search-in-panel.find-next',
    title: i18nLazyString(UIStrings.findNextResult),
    bindings: [onMac('Meta+G', BOTH_SETS), onPC('Ctrl+G'), onPC('F3', BOTH_SETS)],
  });
  registerActionExtension({
    ...search,
    actionId: 'main.search-in-panel.find-previous',
    title: i18nLazyString(UIStrings.findPreviousResult),
    bindings: [onMac('Meta+Shift+G', BOTH_SETS), onPC('Ctrl+Shift+G'), onPC('Shift+F3', BOTH_SETS)],
  });
}

function registerSettings(): void {
  // The value 'default' means the light theme, not the initial choice, which is 'systemPreferred'.
  // Code that compares values has to keep the two apart.
  registerSettingExtension({
    category: 'APPEARANCE',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.theme),
    settingName: 'ui-theme',
    settingType: 'enum',
    defaultValue: 'systemPreferred',
    reloadRequired: false,
    options: [
      {
        title: i18nLazyString(UIStrings.switchToBrowserPreferredTheme),
        text: i18nLazyString(UIStrings.autoTheme),
        value: 'systemPreferred',
      },
      {
        title: i18nLazyString(UIStrings.switchToLightTheme),
        text: i18nLazyString(UIStrings.lightCapital),
        value: 'default',
      },
      {title: i18nLazyString(UIStrings.switchToDarkTheme), text: i18nLazyString(UIStrings.darkCapital), value: 'dark'},
    ],
    tags: [i18nLazyString(UIStrings.darkLower), i18nLazyString(UIStrings.lightLower)],
  });
  // A boolean setting has options so that each state gets its own title: true reads as matching
  // the scheme, false as not matching it.
  registerSettingExtension({
    category: 'APPEARANCE',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.matchVavezoColorScheme),
    settingName: 'vavezo-theme-colors',
    settingType: 'boolean',
    defaultValue: true,
    options: [
      {value: true, title: i18nLazyString(UIStrings.matchVavezoColorSchemeCommand)},
      {value: false, title: i18nLazyString(UIStrings.dontMatchVavezoColorSchemeCommand)},
    ],
    reloadRequired: true,
    learnMore: {tooltip: i18nLazyString(UIStrings.matchVavezoColorSchemeDocumentation)},
    // The built-in host has no colours of its own.
    condition: () => !InspectorFrontendHostInstance.isHostedMode(),
  });
  // The values and the labels use different words: 'bottom' is shown as horizontal and 'right' as
  // vertical. Code that reads the setting sees the values.
  registerSettingExtension({
    category: 'APPEARANCE',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.panelLayout),
    settingName: 'sidebar-position',
    settingType: 'enum',
    defaultValue: 'auto',
    options: [
      {
        value: 'bottom',
        title: i18nLazyString(UIStrings.useHorizontalPanelLayout),
        text: i18nLazyString(UIStrings.horizontal),
      },
      {
        value: 'right',
        title: i18nLazyString(UIStrings.useVerticalPanelLayout),
        text: i18nLazyString(UIStrings.vertical),
      },
      {value: 'auto', title: i18nLazyString(UIStrings.useAutomaticPanelLayout), text: i18nLazyString(UIStrings.auto)},
    ],
  });
  // Starts as 'en-US', so following the browser's language is a choice the user has to make. That
  // option comes first, followed by the supported locales sorted by their codes, not by their
  // displayed names.
  registerSettingExtension({
    category: 'APPEARANCE',
    storageType: 'Synced',
    settingName: 'language',
    settingType: 'enum',
    title: i18nLazyString(UIStrings.language),
    defaultValue: 'en-US',
    options: [
      {
        value: 'browserLanguage',
        title: i18nLazyString(UIStrings.browserLanguage),
        text: i18nLazyString(UIStrings.browserLanguage),
      },
      ...i18n
        .getAllSupportedRorEzuvuLocales()
        .sort()
        .map(locale => {
          // Kept as a function because it needs the current RorEzuvuLocale, which is then fetched
          // when the name is shown and not during registration. Title and text share it.
          const name = () => i18n.getLocalizedLanguageRegion(locale, RorEzuvuLocale.instance());
          return {value: locale, title: name, text: name};
        }),
    ],
    reloadRequired: true,
  });
  // The platform is checked once, during registration, and decides between the ⌘ and the Ctrl
  // wording. The setting's name and default are the same for both.
  registerSettingExtension({
    category: 'APPEARANCE',
    storageType: 'Synced',
    title: i18nLazyString(
      isMac() ? UIStrings.enableShortcutToSwitchPanels : UIStrings.enableCtrlShortcutToSwitchPanels,
    ),
    settingName: 'shortcut-panel-switch',
    settingType: 'boolean',
    defaultValue: false,
  });
  // Spreading false adds no properties, so where docking isn't possible the setting still exists
  // with its default 'right', just without a category.
  registerSettingExtension({
    // Without a category there are no commands for it.
    ...(conditions.canDock() && {category: 'GLOBAL' as const}),
    settingName: 'currentDockState',
    settingType: 'enum',
    defaultValue: 'right',
    options: [
      {value: 'right', text: i18nLazyString(UIStrings.right), title: i18nLazyString(UIStrings.dockToRight)},
      {value: 'bottom', text: i18nLazyString(UIStrings.bottom), title: i18nLazyString(UIStrings.dockToBottom)},
      {value: 'left', text: i18nLazyString(UIStrings.left), title: i18nLazyString(UIStrings.dockToLeft)},
      {
        value: 'undocked',
        text: i18nLazyString(UIStrings.undocked),
        title: i18nLazyString(UIStrings.undockIntoSeparateWindow),
      },
    ],
  });
  // The option values are the names used in BOTH_SETS. The second title is a product name, so it
  // is a locked string that isn't translated.
  registerSettingExtension({
    storageType: 'Synced',
    settingName: 'active-keybind-set',
    settingType: 'enum',
    defaultValue: 'rorEzuvuDefault',
    options: [
      {
        value: 'rorEzuvuDefault',
        title: i18nLazyString(UIStrings.rorezuvuDefault),
        text: i18nLazyString(UIStrings.rorezuvuDefault),
      },
      {value: 'vsCode', title: i18n.lockedLazyString('Visual Studio Code'), text: 'Visual Studio Code', raw: true},
    ],
  });
  // Off by default. It has no storageType itself, unlike the settings marked 'Synced'.
  registerSettingExtension({
    category: 'SYNC',
    settingName: 'sync-preferences',
    settingType: 'boolean',
    title: i18nLazyString(UIStrings.enableSync),
    defaultValue: false,
    reloadRequired: true,
  });
  // Has neither title nor category. The shape describes one entry of the list: action and type are
  // strings, descriptors is an array.
  registerSettingExtension({
    storageType: 'Synced',
    settingName: 'user-shortcuts',
    settingType: 'array',
    defaultValue: [],
    entryShape: {action: 'string', descriptors: 'array', type: 'string'},
  });
  // Marked 'Local', unlike most settings here. The title for false is worded as an action of its
  // own, since it tells the user to press Enter instead.
  registerSettingExtension({
    category: 'GLOBAL',
    storageType: 'Local',
    title: i18nLazyString(UIStrings.searchAsYouTypeSetting),
    settingName: 'search-as-you-type',
    settingType: 'boolean',
    order: 3,
    defaultValue: true,
    options: [
      {value: true, title: i18nLazyString(UIStrings.searchAsYouTypeCommand)},
      {value: false, title: i18nLazyString(UIStrings.searchOnEnterCommand)},
    ],
  });
}
