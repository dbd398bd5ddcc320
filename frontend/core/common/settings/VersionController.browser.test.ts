/*
 * Runs the whole update against the browser's real local storage. A test writes entries in an old
 * layout together with an old version number, creates the settings as at start-up, calls
 * updateVersion and then reads local storage directly. The settings must be created after the
 * entries are stored, because the host's preferences are copied at that moment. VersionController
 * in turn picks up the Settings instance that exists when it is constructed.
 */
import {afterEach, beforeEach, expect, test} from 'vitest';
import {HostedModeFrontendHost} from '#core/host/HostedModeFrontendHost.ts';
import {registerSettingExtension, resetSettingExtensionsForTest} from './SettingRegistration.ts';
import {moduleSetting, Settings} from './Settings.ts';
import {NOOP_STORAGE, SettingsStorage} from './SettingsStorage.ts';
import {VersionController} from './VersionController.ts';

type Entries = Record<string, unknown>;

/**
 * The version entries that a finished update leaves in local storage. They have to follow
 * CURRENT_VERSION.
 */
const CURRENT = {inspectorVersion: 38, syncedInspectorVersion: 38, localInspectorVersion: 38};

/** The storages as the start-up makes them: the host's preferences are a copy of the page's local storage. */
function startSettings(): Settings {
  const host = new HostedModeFrontendHost();
  let preferences: Record<string, string> = {};
  host.getPreferences(copy => {
    preferences = copy;
  });
  // Global and synced settings share this storage. It starts from the copy but writes through the
  // host, so its results show up in the page's local storage too.
  const hostStorage = new SettingsStorage(preferences, {
    register: () => {},
    set: (name, value) => host.setPreference(name, value),
    get: name => new Promise(resolve => host.getPreference(name, resolve)),
    remove: name => host.removePreference(name),
    clear: () => host.clearPreferences(),
  });
  return Settings.instance({
    forceNew: true,
    syncedStorage: hostStorage,
    globalStorage: hostStorage,
    localStorage: new SettingsStorage(localStorage, {...NOOP_STORAGE, clear: () => localStorage.clear()}),
  });
}

/**
 * Values are written as JSON text, the form in which stored() parses them again.
 */
function store(entries: Entries): void {
  for (const [name, value] of Object.entries(entries)) {
    localStorage.setItem(name, JSON.stringify(value));
  }
}

/** What the page's local storage holds, without the versions. */
function stored(): Entries {
  const entries = Object.fromEntries(Object.entries(localStorage).map(([name, text]) => [name, JSON.parse(text)]));
  // Checked before the versions are taken out, so a test that calls stored() also proves that all
  // three were brought to the current number.
  expect(entries).toMatchObject(CURRENT);
  for (const name of Object.keys(CURRENT)) {
    delete entries[name];
  }
  return entries;
}

beforeEach(() => localStorage.clear());
afterEach(() => {
  // Registered extensions and the Settings instance are global to the module and would otherwise
  // leak into the next test.
  resetSettingExtensionsForTest();
  Settings.removeInstance();
  localStorage.clear();
});

// Without stored versions the three settings read as their default, which is the current version.
// No step runs, and just the versions get written.
test('a fresh profile is up to date', () => {
  startSettings();
  new VersionController().updateVersion();
  expect(stored()).toEqual({});
});

/**
 * Builds a condition in the form that the update recognizes as a logpoint. The text has to match
 * LOGPOINT_PREFIX and LOGPOINT_SUFFIX in VersionController.ts exactly.
 */
const logpoint = (expression: string) => `/** ROREZUVU_LOGPOINT */ console.log(${expression})`;

// Each row holds a title, the version to start from, the entries before and the entries expected
// afterwards. The steps from that version up to the current one all run, so the expected names are
// in kebab case even where the row is about an early step.
test.each<[string, number, Entries, Entries]>([
  [
    'sizes of split views',
    4,
    {elementsSidebarWidth: 300, elementsSidebarWidthH: 0.5, navigatorHidden: true},
    {
      'elements-panel-split-view-state': {vertical: {size: 300}, horizontal: {size: 0}},
      'sources-panel-navigator-split-view-state': {
        vertical: {showMode: 'OnlyMain'},
        horizontal: {showMode: 'OnlyMain'},
      },
    },
  ],
  [
    'patterns, as far as the first empty one',
    8,
    {skipStackFramesPattern: '', workspaceFolderExcludePattern: 'x'},
    {'skip-stack-frames-pattern': '', 'workspace-folder-exclude-pattern': 'x'},
  ],
  [
    'patterns',
    8,
    {skipStackFramesPattern: 'a', 'revision-history|http://a/B': 1},
    {'skip-stack-frames-pattern': [{pattern: 'a'}]},
  ],
  [
    'devices',
    10,
    {customDevicePresets: [null, {title: 'T', userAgent: 'U', touch: true, width: 1, height: 2, deviceScaleFactor: 3}]},
    {
      'custom-emulated-device-list': [
        {
          title: 'T',
          type: 'unknown',
          'user-agent': 'U',
          capabilities: ['touch'],
          screen: {vertical: {width: 1, height: 2}, horizontal: {width: 2, height: 1}, 'device-pixel-ratio': 3},
          modes: [],
          'show-by-default': true,
          show: 'Default',
        },
      ],
    },
  ],
  [
    'excluded folders, which are local',
    14,
    {workspaceExcludedFolders: {'C:\\work': [{path: 'a'}], '/home/x': [], 'file:///a': [{path: 'b'}]}},
    {'workspace-excluded-folders': {'file:///C:/work': ['a'], 'file:///home/x': [], 'file:///a': ['b']}},
  ],
  [
    'custom network conditions',
    16,
    {networkConditionsCustomProfiles: [{title: 'Slow', value: {throughput: 5, latency: 6}}, {title: 'Bad'}]},
    {'network-conditions-custom-profiles': [{title: 'Slow', value: {download: 5, upload: 5, latency: 6}}]},
  ],
  [
    'columns of the network log',
    18,
    {networkLogColumnsVisibility: {Status: true, product: false}},
    {'network-log-columns': {status: {visible: true}, name: {visible: true}}},
  ],
  [
    'filters of the console',
    25,
    {messageURLFilters: {a: true, b: true}, 'console.textFilter': 'x'},
    {'console.text-filter': '-url:a -url:b x'},
  ],
  [
    'panels and their tabs',
    15,
    {
      'InspectorView.panelOrder': {audits2: 0, heapProfiler: 1},
      'panel-selectedTab': 'audits2',
      'panel-closeableTabs': {b: true},
      'drawer-view-closeableTabs': {a: true},
    },
    {
      'panel-tab-order': {duzovirari: 10, 'heap-profiler': 20},
      'panel-selected-tab': 'duzovirari',
      'closeable-tabs': {a: true, b: true},
    },
  ],
  [
    'breakpoints',
    21,
    {breakpoints: [{sourceFileId: 'http://a', condition: logpoint('x')}, null, {sourceFileId: 'http://b'}]},
    {
      breakpoints: [
        {url: 'http://a', condition: 'x', resourceTypeName: 'script', isLogpoint: true},
        {url: 'http://b', resourceTypeName: 'script', isLogpoint: false},
      ],
    },
  ],
  [
    'viewed files, which are local',
    32,
    {previouslyViewedFiles: [{url: 'http://a'}, {path: 'b'}]},
    {'previously-viewed-files': [{url: 'http://a', resourceTypeName: 'script'}]},
  ],
  ['column widths', 36, {'data-grid-Log-column-weights': {aB: 1}}, {'data-grid-log-column-weights': {'a-b': 1}}],
])('%s of version %i are brought up to date', (_, version, before, after) => {
  // One old number is enough: the other two versions read as current, and the update starts from
  // the lowest.
  store({...before, inspectorVersion: version});
  startSettings();
  new VersionController().updateVersion();
  // Extra entries are allowed here, since some steps also write settings that a row isn't about.
  expect(stored()).toMatchObject(after);
  for (const name of Object.keys(before)) {
    // An old name must be gone unless the row expects it afterwards as well, as with
    // "breakpoints", whose name doesn't change.
    expect(Object.keys(localStorage).includes(name)).toBe(name in after);
  }
});

test('every older version can be brought up to date, whatever it stored', () => {
  // Shapes that the steps don't expect: null, plain text, a number, and a list and a dictionary
  // that hold null.
  for (const value of [null, 'text', 7, [null], {a: null}]) {
    localStorage.clear();
    for (const name of [
      ...['breakpoints', 'previouslyViewedFiles', 'workspaceExcludedFolders', 'InspectorView.panelOrder'],
      ...['customDevicePresets', 'networkLogColumnsVisibility', 'networkLogColumns', 'messageURLFilters'],
      ...['panel-tabOrder', 'panel-selectedTab', 'sourcesPanelSplitViewState', 'skipStackFramesPattern'],
      ...['networkConditionsCustomProfiles', 'stylesPaneSplitViewState', 'navigatorHidden'],
    ]) {
      store({[name]: value});
    }
    // Version 0 makes all steps run on these values.
    store({inspectorVersion: 0});
    startSettings();
    new VersionController().updateVersion();
    // Called for its check that the versions are current, which shows that no step threw on the
    // way.
    stored();
  }
});

test('consent to console insights is asked for again', () => {
  // The last step looks the setting up among the registered ones and would do nothing without
  // this.
  registerSettingExtension({settingName: 'console-insights-enabled', settingType: 'boolean', defaultValue: false});
  // Here the local version is the one that lags, which must be enough to start the last step.
  store({'console-insights-enabled': true, localInspectorVersion: 37});
  startSettings();
  new VersionController().updateVersion();
  expect(moduleSetting('console-insights-enabled').get()).toBe(false);
  expect(stored()).toEqual({'console-insights-enabled': false, 'console-insights-onboarding-finished': false});
});
