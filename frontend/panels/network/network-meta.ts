/*
 * Registers the network panel, its search, its drawer views, and the actions, settings and
 * revealers that go with them, while leaving the heavy modules unloaded. Each registration carries
 * a callback that imports its module when something first needs it. Two module variables remember
 * what has been loaded, one for the panel and one for request blocking, and the actions read them
 * to tell whether their context type exists yet. Calling register does everything; the settings
 * can also be registered alone.
 */
import {RevealerDestination, registerRevealer} from '#core/common/registration/Revealer.ts';
import {documentationAddress} from '#core/common/resources/website.ts';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {conditions} from '#core/root/Runtime.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {Resource} from '#core/sdk/page/Resource.ts';
import {RevealableNetworkRequest} from '#core/sdk/profiling/TraceObject.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {type ActionRegistration, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerProvider} from '#ui/legacy/menus/ContextMenu.ts';
import {registerLocationResolver, registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import {NetworkRequestId} from './forward/NetworkRequestId.ts';
import {RevealableNetworkRequestFilter, UIRequestFilter} from './forward/UIFilter.ts';
import {UIRequestLocation} from './forward/UIRequestLocation.ts';

const UIStrings = {
  showNetwork: 'Show Network',
  network: 'Network',
  networkVoveUnstable: 'Vove Network',
  showSearch: 'Show Search',
  search: 'Search',
  recordNetworkLog: 'Record network log',
  stopRecordingNetworkLog: 'Stop recording network log',
  hideRequestDetails: 'Hide request details',
  clear: 'Clear network log',
  colorcodeResourceTypes: 'Color-code resource types',
  colorCode: 'color code',
  resourceType: 'resource type',
  colorCodeByResourceType: 'Color code by resource type',
  useDefaultColors: 'Use default colors',
  groupNetworkLogByFrame: 'Group network log by frame',
  netWork: 'network',
  frame: 'frame',
  group: 'group',
  groupNetworkLogItemsByFrame: 'Group network log items by frame',
  dontGroupNetworkLogItemsByFrame: "Don't group network log items by frame",
  allowToGenerateHarWithSensitiveData: 'Allow to generate `HAR` with sensitive data',
  dontAllowToGenerateHarWithSensitiveData: "Don't allow to generate `HAR` with sensitive data",
  allowToGenerateHarWithSensitiveDataDocumentation:
    "By default generated HAR logs are sanitized and don't include `Cookie`, `Set-Cookie`, or `Authorization` HTTP headers. When this setting is enabled, options to export/copy HAR with sensitive data are provided.",
  requestBlocking: 'Network request blocking',
  showRequestBlocking: 'Show Network request blocking',
  addBlockingPattern: 'Add network request blocking pattern',
  removeAllBlockingPatterns: 'Remove all network request blocking patterns',
  networkConditions: 'Network conditions',
  showNetworkConditions: 'Show Network conditions',
  diskCache: 'disk cache',
  networkThrottling: 'network throttling',
} as const;
const str_ = i18n.registerUIStrings('panels/network/network-meta', UIStrings);
/**
 * Yields a function that gives the text when called, so registering does not have to look up any
 * string.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * A type query only: it is erased when compiled and doesn't load the panel.
 */
type PanelModule = typeof import('./NetworkPanel.ts');
/**
 * Stays undefined until loadPanelModule has finished once. The actions need it because their
 * context types are asked for synchronously and can't wait for an import.
 */
let panelModule: PanelModule | undefined;

async function loadPanelModule(): Promise<PanelModule> {
  // Load the panel through here rather than by a separate import, or panelModule stays unset and
  // the panel's actions find no context.
  panelModule ??= await import('./NetworkPanel.ts');
  return panelModule;
}

/** Registers the request log, its search and its commands. */
export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'network',
    // The condition is checked each time the title is asked for, not at registration. The final
    // call turns the lazy string into text, as title must itself return a string.
    title: () =>
      i18nLazyString(conditions.reactNativeVoveNetworkPanel() ? UIStrings.networkVoveUnstable : UIStrings.network)(),
    commandPrompt: i18nLazyString(UIStrings.showNetwork),
    order: 40,
    loadView: async () => (await loadPanelModule()).NetworkPanel.instance(),
  });
  // Imports a module of its own, so loading this view does not set panelModule.
  registerViewExtension({
    location: 'network-sidebar',
    id: 'network.search-network-tab',
    title: i18nLazyString(UIStrings.search),
    commandPrompt: i18nLazyString(UIStrings.showSearch),
    persistence: 'permanent',
    loadView: async () => (await import('./search/SearchNetworkView.ts')).SearchNetworkView.instance(),
  });
  registerActions();
  registerConditions();
  registerSettings();
  // The name must equal the location that the search view gives above; the panel instance is what
  // resolves it.
  registerLocationResolver({
    name: 'network-sidebar',
    category: 'NETWORK',
    loadResolver: async () => (await loadPanelModule()).NetworkPanel.instance(),
  });
  registerProvider({
    // These classes are imported statically, so the menu can match an object against them before
    // the panel is loaded.
    contextTypes: () => [NetworkRequest, Resource, UISourceCode, RevealableNetworkRequest],
    loadProvider: async () => (await loadPanelModule()).NetworkPanel.instance(),
  });
  registerRevealers();
}

function registerActions(): void {
  // The shared fields come first and the registration is spread over them, so an action can
  // replace any of them by naming it.
  const registerAction = (registration: ActionRegistration) =>
    registerActionExtension({
      category: 'NETWORK',
      // The actions are available once the panel has loaded.
      contextTypes: () => (panelModule ? [panelModule.NetworkPanel] : []),
      // Unlike the context types, this may wait, so it loads the panel if that hasn't happened
      // yet.
      loadActionDelegate: async () => new (await loadPanelModule()).ActionDelegate(),
      ...registration,
    });
  // Has no title of its own: the two options supply one for each state, with true standing for
  // recording.
  registerAction({
    actionId: 'network.toggle-recording',
    iconClass: 'record-start',
    toggledIconClass: 'record-stop',
    toggleable: true,
    toggleWithRedColor: true,
    options: [
      {value: true, title: i18nLazyString(UIStrings.recordNetworkLog)},
      {value: false, title: i18nLazyString(UIStrings.stopRecordingNetworkLog)},
    ],
    bindings: [
      {shortcut: 'Ctrl+E', platform: 'windows,linux'},
      {shortcut: 'Meta+E', platform: 'mac'},
    ],
  });
  // The first shortcut names no platform, while the second is limited to the Mac.
  registerAction({
    actionId: 'network.clear',
    title: i18nLazyString(UIStrings.clear),
    iconClass: 'clear',
    bindings: [{shortcut: 'Ctrl+L'}, {shortcut: 'Meta+K', platform: 'mac'}],
  });
  registerAction({
    actionId: 'network.hide-request-details',
    title: i18nLazyString(UIStrings.hideRequestDetails),
    bindings: [{shortcut: 'Esc'}],
  });
  // Both search shortcuts are tied to these sets; the shortcuts of the actions above name no set.
  const keybindSets = ['rorEzuvuDefault', 'vsCode'];
  registerAction({
    actionId: 'network.search',
    title: i18nLazyString(UIStrings.search),
    opensTextField: true,
    bindings: [
      {shortcut: 'Meta+F', platform: 'mac', keybindSets},
      {shortcut: 'Ctrl+F', platform: 'windows,linux', keybindSets},
    ],
  });
}

function registerConditions(): void {
  // Plays the same part for the blocking actions as panelModule does for those of the panel, but
  // is visible only to the callbacks in this function.
  let blocking: typeof import('./conditions/BlockedURLsPane.ts') | undefined;
  const loadBlocking = async () => {
    blocking ??= await import('./conditions/BlockedURLsPane.ts');
    return blocking;
  };
  registerViewExtension({
    location: 'drawer-view',
    id: 'network.blocked-urls',
    title: i18nLazyString(UIStrings.requestBlocking),
    commandPrompt: i18nLazyString(UIStrings.showRequestBlocking),
    order: 60,
    persistence: 'closeable',
    // Makes a new pane on each call, whereas the network conditions view below hands out one
    // shared instance.
    loadView: async () => new (await loadBlocking()).BlockedURLsPane(),
  });
  // The three spellings of the user agent tag are fixed texts that have no entry in UIStrings, so
  // they are wrapped by lockedLazyString instead.
  registerViewExtension({
    location: 'drawer-view',
    id: 'network.config',
    title: i18nLazyString(UIStrings.networkConditions),
    commandPrompt: i18nLazyString(UIStrings.showNetworkConditions),
    order: 40,
    persistence: 'closeable',
    tags: [
      i18nLazyString(UIStrings.diskCache),
      i18nLazyString(UIStrings.networkThrottling),
      ...['useragent', 'user agent', 'user-agent'].map(tag => i18n.lockedLazyString(tag)),
    ],
    loadView: async () => (await import('./conditions/NetworkConfigView.ts')).NetworkConfigView.instance(),
  });
  for (const [actionId, title, iconClass] of [
    ['network.add-network-request-blocking-pattern', UIStrings.addBlockingPattern, 'plus'],
    ['network.remove-all-network-request-blocking-patterns', UIStrings.removeAllBlockingPatterns, 'clear'],
  ]) {
    // Registered directly, not through the helper for panel actions, because context and delegate
    // come from the blocking module.
    registerActionExtension({
      actionId,
      category: 'NETWORK',
      title: i18nLazyString(title),
      iconClass,
      // Empty until loadBlocking has run, by way of the view or of a delegate. After that the
      // pane's class is known and can be matched.
      contextTypes: () => (blocking ? [blocking.BlockedURLsPane] : []),
      loadActionDelegate: async () => new (await loadBlocking()).ActionDelegate(),
    });
  }
}

/** On its own, so that tests can have the settings without views and actions. */
export function registerSettings(): void {
  // Off by default. The title doubles as the text of the option for true, and the tooltip tells
  // which headers are left out while the setting is off.
  registerSettingExtension({
    category: 'NETWORK',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.allowToGenerateHarWithSensitiveData),
    settingName: 'network.show-options-to-generate-har-with-sensitive-data',
    settingType: 'boolean',
    defaultValue: false,
    tags: [i18n.lockedLazyString('HAR')],
    options: [
      {value: true, title: i18nLazyString(UIStrings.allowToGenerateHarWithSensitiveData)},
      {value: false, title: i18nLazyString(UIStrings.dontAllowToGenerateHarWithSensitiveData)},
    ],
    learnMore: {
      url: documentationAddress('network/har'),
      tooltip: i18nLazyString(UIStrings.allowToGenerateHarWithSensitiveDataDocumentation),
    },
  });
  // The name has a hyphen after network where the other two settings have a dot. Code that looks
  // the setting up needs exactly this string.
  registerSettingExtension({
    category: 'NETWORK',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.colorcodeResourceTypes),
    settingName: 'network-color-code-resource-types',
    settingType: 'boolean',
    defaultValue: false,
    tags: [i18nLazyString(UIStrings.colorCode), i18nLazyString(UIStrings.resourceType)],
    options: [
      {value: true, title: i18nLazyString(UIStrings.colorCodeByResourceType)},
      {value: false, title: i18nLazyString(UIStrings.useDefaultColors)},
    ],
  });
  registerSettingExtension({
    category: 'NETWORK',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.groupNetworkLogByFrame),
    settingName: 'network.group-by-frame',
    settingType: 'boolean',
    defaultValue: false,
    tags: [i18nLazyString(UIStrings.netWork), i18nLazyString(UIStrings.frame), i18nLazyString(UIStrings.group)],
    options: [
      {value: true, title: i18nLazyString(UIStrings.groupNetworkLogItemsByFrame)},
      {value: false, title: i18nLazyString(UIStrings.dontGroupNetworkLogItemsByFrame)},
    ],
  });
}

function registerRevealers(): void {
  // Needs no variable to remember the module: the runtime evaluates it once and answers later
  // imports with the same one, and nothing here has to read it synchronously.
  const load = () => import('./networkRevealers.ts');
  const destination = RevealerDestination.NETWORK_PANEL;
  registerRevealer({
    contextTypes: () => [NetworkRequest],
    destination,
    loadRevealer: async () => new (await load()).RequestRevealer(),
  });
  // The one registration here that gives no destination.
  registerRevealer({
    contextTypes: () => [UIRequestLocation],
    loadRevealer: async () => new (await load()).RequestLocationRevealer(),
  });
  registerRevealer({
    contextTypes: () => [NetworkRequestId],
    destination,
    loadRevealer: async () => new (await load()).RequestIdRevealer(),
  });
  // Two kinds of filter share a revealer, which tells them apart with instanceof. A further type
  // added here needs a branch there as well.
  registerRevealer({
    contextTypes: () => [UIRequestFilter, RevealableNetworkRequestFilter],
    destination,
    loadRevealer: async () => new (await load()).NetworkLogWithFilterRevealer(),
  });
}
