/*
 * Registers the Performance panel's view, actions, settings, menu items, linkifier and revealers
 * without loading the panel's code. `register` calls `registerPanel` for what both flavours share,
 * then adds what only pages and apps get. The loaders that need panel code go through
 * `loadPanelModule`, which keeps the module in `panelModule`. Two of the `contextTypes` callbacks
 * read that variable without starting a load.
 */
import {registerLinkifier} from '#core/common/registration/Linkifier.ts';
import {RevealerDestination, registerRevealer} from '#core/common/registration/Revealer.ts';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RevealableEvent, TraceObject} from '#core/sdk/profiling/TraceObject.ts';
import {type ActionRegistration, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerItem} from '#ui/legacy/menus/ContextMenu.ts';
import {registerViewExtension, type ViewRegistration} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  performance: 'Performance',
  showPerformance: 'Show Performance',
  record: 'Record',
  stop: 'Stop',
  recordAndReload: 'Record and reload',
  saveProfile: 'Save profile…',
  loadProfile: 'Load profile…',
  previousFrame: 'Previous frame',
  nextFrame: 'Next frame',
  showRecentTimelineSessions: 'Show recent timeline sessions',
  previousRecording: 'Previous recording',
  nextRecording: 'Next recording',
  hideFrameInLayersView: 'Hide `vavezo` frame in Layers view',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/timeline-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * `typeof import` is a type only and leaves no import at run time, so this line does not load the
 * panel.
 */
type PanelModule = typeof import('./timeline.ts');
let panelModule: PanelModule | undefined;

async function loadPanelModule(): Promise<PanelModule> {
  // Later calls reuse the stored module. Calls that overlap before the first import settles get
  // the same module too, since the module system evaluates it once. If the import fails, the
  // variable stays unset and the error reaches the caller.
  panelModule ??= await import('./timeline.ts');
  return panelModule;
}

/** A single binding is used on all platforms. Of two, the second is for macOS. */
function registerAction(actionId: string, keys: [string, string?], more: Partial<ActionRegistration>): void {
  const [shortcut, macShortcut] = keys;
  // `more` is spread last, so a key in it replaces the one set here, `bindings` and `category`
  // included.
  registerActionExtension({
    actionId,
    category: 'PERFORMANCE',
    // The panel class can't be named before its module is there, so the answer is worked out at
    // each call: an empty list at first, `TimelinePanel` once something has loaded it.
    contextTypes: () => (panelModule ? [panelModule.TimelinePanel] : []),
    loadActionDelegate: async () => new (await loadPanelModule()).ActionDelegate(),
    bindings: macShortcut
      ? [
          {platform: 'windows,linux', shortcut},
          {platform: 'mac', shortcut: macShortcut},
        ]
      : [{shortcut}],
    ...more,
  });
}

/** What the panel needs in each of its flavours. */
export function registerPanel(isNode: boolean, view: Partial<ViewRegistration>): void {
  registerViewExtension({
    location: 'panel',
    id: 'timeline',
    title: i18nLazyString(UIStrings.performance),
    commandPrompt: i18nLazyString(UIStrings.showPerformance),
    // `isNode` reaches the panel here, when the view is first loaded, and not at registration.
    loadView: async () => (await loadPanelModule()).TimelinePanel.instance({isNode}),
    ...view,
  });
  registerAction('timeline.toggle-recording', ['Ctrl+E', 'Meta+E'], {
    iconClass: 'record-start',
    toggledIconClass: 'record-stop',
    toggleable: true,
    toggleWithRedColor: true,
    options: [
      {value: true, title: i18nLazyString(UIStrings.record)},
      {value: false, title: i18nLazyString(UIStrings.stop)},
    ],
  });
  // With `isNode` the action carries no experiment condition at all. Otherwise it is bound to the
  // negated `react-native-specific-ui`.
  registerAction('timeline.record-reload', ['Ctrl+Shift+E', 'Meta+Shift+E'], {
    title: i18nLazyString(UIStrings.recordAndReload),
    iconClass: 'refresh',
    experiment: isNode ? undefined : '!react-native-specific-ui',
  });
  // The letters differ because macOS itself uses Meta+H to hide the application.
  registerAction('timeline.show-history', ['Ctrl+H', 'Meta+Y'], {
    title: i18nLazyString(UIStrings.showRecentTimelineSessions),
  });
  // The default follows the flavour: annotations start hidden with `isNode` and shown without it.
  registerSettingExtension({
    category: 'PERFORMANCE',
    storageType: 'Synced',
    settingName: 'annotations-hidden',
    settingType: 'boolean',
    defaultValue: isNode,
  });
}

/** The Performance panel for pages and apps. */
export function register(): void {
  registerPanel(false, {order: 50});
  registerAction('timeline.save-to-file', ['Ctrl+S', 'Meta+S'], {title: i18nLazyString(UIStrings.saveProfile)});
  registerAction('timeline.load-from-file', ['Ctrl+O', 'Meta+O'], {title: i18nLazyString(UIStrings.loadProfile)});
  registerAction('timeline.jump-to-previous-frame', ['['], {title: i18nLazyString(UIStrings.previousFrame)});
  registerAction('timeline.jump-to-next-frame', [']'], {title: i18nLazyString(UIStrings.nextFrame)});
  registerAction('timeline.previous-recording', ['Alt+Left', 'Meta+Left'], {
    title: i18nLazyString(UIStrings.previousRecording),
  });
  registerAction('timeline.next-recording', ['Alt+Right', 'Meta+Right'], {
    title: i18nLazyString(UIStrings.nextRecording),
  });
  registerSettingExtension({
    category: 'PERFORMANCE',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.hideFrameInLayersView),
    settingName: 'frame-viewer-hide-vavezo-window',
    settingType: 'boolean',
    defaultValue: false,
  });
  // As with the actions, `CLSRect` comes from the panel module, so the list is empty until that is
  // loaded.
  registerLinkifier({
    contextTypes: () => (panelModule ? [panelModule.CLSRect] : []),
    loadLinkifier: async () => new (await loadPanelModule()).CLSLinkifier(),
  });
  // Menu items find their action by ID, so these strings must stay equal to those registered
  // above.
  registerItem({location: 'timelineMenu/open', actionId: 'timeline.load-from-file', order: 10});
  registerItem({location: 'timelineMenu/open', actionId: 'timeline.save-to-file', order: 15});
  // `TraceObject` and `RevealableEvent` are imported statically from the SDK, so both revealers
  // can be matched before the panel is loaded. Revealing such an object may be what loads it.
  registerRevealer({
    contextTypes: () => [TraceObject],
    destination: RevealerDestination.TIMELINE_PANEL,
    loadRevealer: async () => new (await loadPanelModule()).TraceRevealer(),
  });
  registerRevealer({
    contextTypes: () => [RevealableEvent],
    destination: RevealerDestination.TIMELINE_PANEL,
    loadRevealer: async () => new (await loadPanelModule()).EventRevealer(),
  });
}
