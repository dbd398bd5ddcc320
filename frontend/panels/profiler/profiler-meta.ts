/*
 * Tells the user interface about the memory panel, the live heap view and their actions and menu
 * items, without loading the code behind them. register() only hands over descriptions and loader
 * functions; the modules are imported when one of those loaders is called. `loaded` links the two
 * stages: loadPanel fills it, and the context types of the panel's actions and of the object menu
 * read it. So these don't apply before the panel's code has arrived.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {RNExperimentName} from '#core/root/Runtime.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {
  type ActionRegistration,
  type KeyBinding,
  registerActionExtension,
} from '#ui/legacy/actions/ActionRegistration.ts';
import type {ContextType} from '#ui/legacy/actions/Context.ts';
import {registerItem, registerProvider} from '#ui/legacy/menus/ContextMenu.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  memory: 'Memory',
  liveHeapProfile: 'Live Heap Profile',
  startRecordingHeapAllocations: 'Start recording heap allocations',
  stopRecordingHeapAllocations: 'Stop recording heap allocations',
  startRecordingHeapAllocationsAndReload: 'Start recording heap allocations and reload the page',
  startStopRecording: 'Start/stop recording',
  showMemory: 'Show Memory',
  showLiveHeapProfile: 'Show Live Heap Profile',
  clearAllProfiles: 'Clear all profiles',
  saveProfile: 'Save profile…',
  loadProfile: 'Load profile…',
  deleteProfile: 'Delete profile',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/profiler-meta', UIStrings);
/**
 * Gives a function instead of a text, so a title is looked up when it is needed and not while this
 * module is evaluated.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** The classes that actions and menus depend on. Until the panel is loaded, none of them applies. */
let loaded: Record<'HeapProfilerPanel' | 'ProfilesPanel' | 'ProfileHeader' | 'RemoteObject', ContextType> | undefined;

async function loadPanel() {
  const [{HeapProfilerPanel}, {ProfilesPanel}, {ProfileHeader}] = await Promise.all([
    import('./HeapProfilerPanel.ts'),
    import('./ProfilesPanel.ts'),
    import('./ProfileHeader.ts'),
  ]);
  // Set only after all three modules have arrived, so `loaded` is never half filled. Later calls
  // get the same modules from the module cache.
  loaded = {HeapProfilerPanel, ProfilesPanel, ProfileHeader, RemoteObject};
  return HeapProfilerPanel.instance();
}

/**
 * The outer call names the class; the function it returns looks at `loaded` each time it is asked.
 * An array computed at registration would stay empty for good.
 */
const onceLoaded = (name: keyof NonNullable<typeof loaded>) => () => (loaded ? [loaded[name]] : []);

/**
 * The same key with Ctrl or Meta, by platform: 'E' gives Ctrl+E on Windows and Linux and Meta+E on
 * a Mac.
 */
const withCommandKey = (key: string): KeyBinding[] => [
  {shortcut: `Ctrl+${key}`, platform: 'windows,linux'},
  {shortcut: `Meta+${key}`, platform: 'mac'},
];

/**
 * Shared by both recording toggles, so that they look the same.
 */
const RECORD_TOGGLE = {
  toggleable: true,
  iconClass: 'record-start',
  toggledIconClass: 'record-stop',
  toggleWithRedColor: true,
};

export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'heap-profiler',
    title: i18nLazyString(UIStrings.memory),
    commandPrompt: i18nLazyString(UIStrings.showMemory),
    order: 60,
    experiment: RNExperimentName.JS_HEAP_PROFILER_ENABLE,
    loadView: loadPanel,
  });
  registerLiveHeapProfile();
  registerPanelActions();
  // Creating the panel starts polling the heap, which a mere right click on an object must not do.
  registerProvider({contextTypes: onceLoaded('RemoteObject'), loadProvider: loadPanel});
  registerItem({location: 'profilerMenu/default', actionId: 'profiler.save-to-file', order: 10});
  registerItem({location: 'profilerMenu/default', actionId: 'profiler.delete-profile', order: 11});
}

function registerPanelActions(): void {
  const registerAction = (registration: ActionRegistration) =>
    registerActionExtension({
      category: 'MEMORY',
      // A default only. The spread comes after it, so a registration can bring its own delegate,
      // as the recording toggle does with the panel itself.
      loadActionDelegate: async () => new (await import('./ProfilesPanel.ts')).ActionDelegate(),
      ...registration,
    });
  registerAction({
    actionId: 'profiler.heap-toggle-recording',
    title: i18nLazyString(UIStrings.startStopRecording),
    ...RECORD_TOGGLE,
    contextTypes: onceLoaded('HeapProfilerPanel'),
    loadActionDelegate: loadPanel,
    bindings: withCommandKey('E'),
  });
  registerAction({
    actionId: 'profiler.clear-all',
    title: i18nLazyString(UIStrings.clearAllProfiles),
    iconClass: 'clear',
    contextTypes: onceLoaded('ProfilesPanel'),
  });
  registerAction({
    actionId: 'profiler.load-from-file',
    title: i18nLazyString(UIStrings.loadProfile),
    iconClass: 'import',
    contextTypes: onceLoaded('ProfilesPanel'),
    bindings: withCommandKey('O'),
  });
  registerAction({
    actionId: 'profiler.save-to-file',
    title: i18nLazyString(UIStrings.saveProfile),
    iconClass: 'download',
    contextTypes: onceLoaded('ProfileHeader'),
    bindings: withCommandKey('S'),
  });
  registerAction({
    actionId: 'profiler.delete-profile',
    title: i18nLazyString(UIStrings.deleteProfile),
    contextTypes: onceLoaded('ProfileHeader'),
  });
}

function registerLiveHeapProfile(): void {
  // Gates the view and both actions below; the memory panel has an experiment of its own.
  const experiment = 'live-heap-profile';
  // The view and the actions share this loader, so whichever is used first brings in the module
  // for the others.
  const load = () => import('./LiveHeapProfileView.ts');
  const loadActionDelegate = async () => new (await load()).ActionDelegate();
  registerViewExtension({
    location: 'drawer-view',
    id: 'live-heap-profile',
    title: i18nLazyString(UIStrings.liveHeapProfile),
    commandPrompt: i18nLazyString(UIStrings.showLiveHeapProfile),
    persistence: 'closeable',
    order: 100,
    experiment,
    loadView: async () => (await load()).LiveHeapProfileView.instance(),
  });
  // One action with two titles: the option for true starts a recording, the one for false stops
  // it.
  registerActionExtension({
    actionId: 'live-heap-profile.toggle-recording',
    category: 'MEMORY',
    ...RECORD_TOGGLE,
    options: [
      {value: true, title: i18nLazyString(UIStrings.startRecordingHeapAllocations)},
      {value: false, title: i18nLazyString(UIStrings.stopRecordingHeapAllocations)},
    ],
    experiment,
    loadActionDelegate,
  });
  registerActionExtension({
    actionId: 'live-heap-profile.start-with-reload',
    category: 'MEMORY',
    title: i18nLazyString(UIStrings.startRecordingHeapAllocationsAndReload),
    iconClass: 'refresh',
    experiment,
    loadActionDelegate,
  });
}
