/*
 * Converts stored settings step by step until they have the layout of CURRENT_VERSION. The update
 * starts at the lowest version found in the three storages, builds the method names of the steps
 * from the numbers, calls them in ascending order and finally stores the current version
 * everywhere. Steps open settings ad hoc under the names of their time, which are mostly camel
 * case until the step from 36 to 37 renames the entries. A step may rely on what earlier ones left
 * behind, so neither their order nor the old names can change.
 */
import {Console} from '#core/common/events/Console.ts';
import {toKebabCase, toKebabCaseKeys} from '#core/platform/StringUtilities.ts';
import {pageStorage} from '#core/root/pageStorage.ts';
import {type Setting, Settings} from './Settings.ts';
import type {SettingsStorage} from './SettingsStorage.ts';
import {CURRENT_VERSION, versionSettings} from './SettingsVersion.ts';

type Dictionary<T = unknown> = Record<string, T>;

/**
 * A direction is missing when no size or mode was stored for it.
 */
interface SplitViewState {
  vertical?: {size?: number; showMode?: string};
  horizontal?: {size?: number; showMode?: string};
}

/**
 * Covers several layouts at once: sourceFileId is the name of url before version 22, and
 * isLogpoint exists from version 34 on.
 */
interface StoredBreakpoint extends Dictionary {
  url?: unknown;
  sourceFileId?: unknown;
  condition?: string;
  isLogpoint?: boolean;
}

/**
 * The text around the expression of a stored logpoint. One step recognizes logpoints by it and the
 * next cuts it off by length, so both constants must stay exactly as they are in old profiles.
 */
const LOGPOINT_PREFIX = '/** ROREZUVU_LOGPOINT */ console.log(';
const LOGPOINT_SUFFIX = ')';
const MAX_BREAKPOINTS = 500_000;

/** Settings that stayed in the page's local storage when the others moved to the host. */
const LOCAL_SETTINGS: ReadonlySet<string> = new Set([
  'advancedSearchConfig',
  'breakpoints',
  'consoleHistory',
  'domBreakpoints',
  'eventListenerBreakpoints',
  'fileSystemMapping',
  'lastSelectedSourcesSidebarPaneTab',
  'previouslyViewedFiles',
  'savedURLs',
  'watchExpressions',
  'workspaceExcludedFolders',
  'xhrBreakpoints',
]);

/**
 * Maps the old name of a size to the setting that takes it over. The old name holds the vertical
 * size, and the same name with "H" appended the horizontal one.
 */
const SPLIT_VIEW_SETTINGS = {
  FileSystemViewSidebarWidth: 'fileSystemViewSplitViewState',
  elementsSidebarWidth: 'elementsPanelSplitViewState',
  StylesPaneSplitRatio: 'stylesPaneSplitViewState',
  heapSnapshotRetainersViewSize: 'heapSnapshotSplitViewState',
  'InspectorView.splitView': 'InspectorView.splitViewState',
  'InspectorView.screencastSplitView': 'InspectorView.screencastSplitViewState',
  'Inspector.drawerSplitView': 'Inspector.drawerSplitViewState',
  layerDetailsSplitView: 'layerDetailsSplitViewState',
  networkSidebarWidth: 'networkPanelSplitViewState',
  sourcesSidebarWidth: 'sourcesPanelSplitViewState',
  scriptsPanelNavigatorSidebarWidth: 'sourcesPanelNavigatorSplitViewState',
  sourcesPanelSplitSidebarRatio: 'sourcesPanelDebuggerSidebarSplitViewState',
  'timeline-details': 'timelinePanelDetailsSplitViewState',
  'timeline-split': 'timelinePanelRecorsSplitViewState',
  'timeline-view': 'timelinePanelTimelineStackSplitViewState',
  auditsSidebarWidth: 'auditsPanelSplitViewState',
  layersSidebarWidth: 'layersPanelSplitViewState',
  profilesSidebarWidth: 'profilesPanelSplitViewState',
  resourcesSidebarWidth: 'resourcesPanelSplitViewState',
};

/**
 * Assumed when a profile has no stored choice of columns.
 */
const DEFAULT_NETWORK_COLUMNS = {status: true, type: true, initiator: true, size: true, time: true};

/** Updates settings that an older frontend stored, one version at a time. */
export class VersionController {
  /**
   * Taken at construction, so the Settings instance with the right storages must exist by then. It
   * also has to be declared before the versions, whose initializer uses it.
   */
  readonly #settings = Settings.instance();
  readonly #versions = versionSettings(this.#settings);

  updateVersion(): void {
    // The storage that lags furthest decides. With versions 38, 38 and 37 the step from 37 to 38
    // runs, for all storages, so a step can also meet values that are already converted. A missing
    // version reads as the current one.
    const oldVersion = Math.min(...this.#versions.map(setting => setting.get()));
    // Guards against a step that was added without raising the version, which would never run. A
    // failed assertion is logged and doesn't stop the update.
    console.assert(
      !this.#step(stepName(CURRENT_VERSION)),
      'Unexpected migration method found. Increment CURRENT_VERSION or remove the method.',
    );
    for (const name of this.methodsToRunToUpdateVersion(oldVersion, CURRENT_VERSION)) {
      // A name without a method is skipped. The lookup returns an unbound function, and the steps
      // need `this` for their private members.
      this.#step(name)?.call(this);
    }
    // Comes last, so that after a step that throws the old versions remain and the next start
    // tries again.
    this.resetToCurrent();
  }

  /**
   * Stores the number even where it equals the default. The default rises with CURRENT_VERSION, so
   * a profile without a stored number would pass as current after the next change of layout.
   */
  resetToCurrent(): void {
    for (const setting of this.#versions) {
      setting.set(CURRENT_VERSION);
    }
  }

  /**
   * From 36 to 38 this gives updateVersionFrom36To37 and updateVersionFrom37To38, in the order in
   * which they must run. An old version equal to or above the current one gives an empty list.
   */
  methodsToRunToUpdateVersion(oldVersion: number, currentVersion: number): string[] {
    const names: string[] = [];
    for (let version = oldVersion; version < currentVersion; ++version) {
      names.push(stepName(version));
    }
    return names;
  }

  updateVersionFrom0To1(): void {
    this.clearBreakpointsWhenTooMany(this.#local<unknown[]>('breakpoints', []), MAX_BREAKPOINTS);
  }

  updateVersionFrom1To2(): void {
    this.#global<unknown[]>('previouslyViewedFiles', []).set([]);
  }

  updateVersionFrom2To3(): void {
    this.#global('fileSystemMapping', {}).set({});
    removeSetting(this.#global('fileMappingEntries', []));
  }

  updateVersionFrom3To4(): void {
    const hidden = this.#global('showHeaSnapshotObjectsHiddenProperties', false);
    // The value can be read later without any registration, because the setting finds it in the storage.
    this.#global('showAdvancedHeapSnapshotProperties', false).set(hidden.get());
    removeSetting(hidden);
  }

  /**
   * For example, elementsSidebarWidth 300 and elementsSidebarWidthH 0.5 become one
   * elementsPanelSplitViewState with a vertical size of 300 and a horizontal size of 0.5.
   */
  updateVersionFrom4To5(): void {
    for (const [oldName, newName] of Object.entries(SPLIT_VIEW_SETTINGS)) {
      const state: SplitViewState = {};
      for (const [name, direction] of [
        [oldName, 'vertical'],
        [`${oldName}H`, 'horizontal'],
      ] as const) {
        // The default null marks a size that was not stored. Zero can't serve for that, as it is a
        // possible size.
        const setting = this.#global<number | null>(name, null);
        const size = setting.get();
        if (size !== null) {
          state[direction] = {size};
          removeSetting(setting);
        }
      }
      // Without any old size nothing is written, which keeps a state that is already stored under
      // the new name.
      if (state.vertical || state.horizontal) {
        this.#global<SplitViewState>(newName, {}).set(state);
      }
    }
  }

  /**
   * The third item of a row is the old value that means both parts are visible. A navigatorHidden
   * of true differs from its false and gives "OnlyMain", while a showOnLoad of true matches and
   * gives "Both".
   */
  updateVersionFrom5To6(): void {
    for (const [oldName, newName, reference] of [
      ['debuggerSidebarHidden', 'sourcesPanelSplitViewState', false],
      ['navigatorHidden', 'sourcesPanelNavigatorSplitViewState', false],
      ['DodUvizaduda.Drawer.showOnLoad', 'Inspector.drawerSplitViewState', true],
    ] as const) {
      const oldSetting = this.#global<boolean | null>(oldName, null);
      const value = oldSetting.get();
      removeSetting(oldSetting);
      if (value === null) {
        continue;
      }
      const showMode = value === reference ? 'Both' : 'OnlyMain';
      // Spreads the old state first, because the previous step may have put sizes there that must
      // survive.
      this.#update<SplitViewState>(this.#global(newName, {}), state => ({
        ...state,
        vertical: {...state.vertical, showMode},
        horizontal: {...state.horizontal, showMode},
      }));
    }
  }

  updateVersionFrom6To7(): void {
    for (const name of [
      'sourcesPanelNavigatorSplitViewState',
      'elementsPanelSplitViewState',
      'stylesPaneSplitViewState',
      'sourcesPanelDebuggerSidebarSplitViewState',
    ]) {
      const setting = this.#global<SplitViewState>(name, {});
      const state = setting.get();
      // Compared by identity: only the default object itself is skipped, so a profile without this
      // state gets no entry.
      if (state === setting.defaultValue) {
        continue;
      }
      // Sizes below 1 were fractions of the whole, which are no longer supported.
      for (const part of [state.vertical, state.horizontal]) {
        // A size of 0.5 becomes 0 and 300 stays. The part is changed in place, so the state has to
        // be set again below to reach the storage.
        if (part?.size && part.size < 1) {
          part.size = 0;
        }
      }
      setting.set(state);
    }
  }

  updateVersionFrom7To8(): void {}

  updateVersionFrom8To9(): void {
    for (const name of ['skipStackFramesPattern', 'workspaceFolderExcludePattern']) {
      const setting = this.#global<string | unknown[]>(name, '');
      const value = setting.get();
      if (!value) {
        // Ends the whole step and not just this round. With an empty skipStackFramesPattern the
        // second setting stays plain text, which the tests expect.
        return;
      }
      // Text such as "a" becomes a list with one object whose pattern is "a". Objects that are in
      // a list already pass through unchanged.
      const patterns = Array.isArray(value) ? value : [value];
      setting.set(patterns.map(pattern => (typeof pattern === 'string' ? {pattern} : pattern)));
    }
  }

  updateVersionFrom9To10(): void {
    const storage = pageStorage();
    // Object.keys takes a snapshot of the keys, so entries can be removed during the loop. Without
    // a page storage the loop has nothing to do.
    for (const key of Object.keys(storage ?? {})) {
      if (key.startsWith('revision-history')) {
        storage?.removeItem(key);
        // The host's preferences may be a copy of the same storage and must not bring the entry back.
        delete this.#settings.globalStorage.object[key];
      }
    }
  }

  updateVersionFrom10To11(): void {
    const oldSetting = this.#global<unknown>('customDevicePresets', undefined);
    const presets = oldSetting.get();
    // Anything but a list is left where it is, under its old name.
    if (!Array.isArray(presets)) {
      return;
    }
    // Drops null and other non-objects. The horizontal screen is the vertical one with its sides
    // swapped, so 1 by 2 becomes 2 by 1.
    const devices = presets.filter(isDictionary).map(preset => ({
      title: preset.title,
      type: 'unknown',
      'user-agent': preset.userAgent,
      capabilities: [...(preset.touch ? ['touch'] : []), ...(preset.mobile ? ['mobile'] : [])],
      screen: {
        vertical: {width: preset.width, height: preset.height},
        horizontal: {width: preset.height, height: preset.width},
        'device-pixel-ratio': preset.deviceScaleFactor,
      },
      modes: [],
      'show-by-default': true,
      show: 'Default',
    }));
    // If no preset was usable, the new list isn't written, but the old entry still goes.
    if (devices.length) {
      this.#global<unknown[]>('customEmulatedDeviceList', []).set(devices);
    }
    removeSetting(oldSetting);
  }

  updateVersionFrom11To12(): void {
    this.migrateSettingsFromLocalStorage();
  }

  /**
   * Repeats the move of the previous step for profiles that start at version 12 and so never ran
   * that step.
   */
  updateVersionFrom12To13(): void {
    this.migrateSettingsFromLocalStorage();
    removeSetting(this.#global('timelineOverviewMode', ''));
  }

  updateVersionFrom13To14(): void {
    this.#global('networkConditions', {}).set({throughput: -1, latency: 0});
  }

  /**
   * A folder's list of objects with the path "a" becomes a list with the text "a". If a folder
   * holds something other than a list, map fails and the whole setting falls back to empty.
   */
  updateVersionFrom14To15(): void {
    this.#update(this.#local<Dictionary>('workspaceExcludedFolders', {}), folders =>
      mapValues(folders, entries => (entries as Array<{path: string}>).map(({path}) => path)),
    );
  }

  /**
   * Positions 0 and 1 become 10 and 20, which leaves room for other tabs before and between them.
   */
  updateVersionFrom15To16(): void {
    this.#update(this.#global<Dictionary<number>>('InspectorView.panelOrder', {}), order =>
      mapValues(order, position => (position + 1) * 10),
    );
  }

  updateVersionFrom16To17(): void {
    this.#update(this.#global<unknown>('networkConditionsCustomProfiles', []), profiles =>
      (Array.isArray(profiles) ? profiles : [])
        .filter(
          profile =>
            typeof profile?.title === 'string' &&
            typeof profile.value?.throughput === 'number' &&
            typeof profile.value.latency === 'number',
        )
        .map(({title, value: {throughput, latency}}) => ({
          title,
          value: {download: throughput, upload: throughput, latency},
        })),
    );
  }

  updateVersionFrom17To18(): void {
    this.#update(this.#local<Dictionary>('workspaceExcludedFolders', {}), folders =>
      mapKeys(folders, folder => {
        const path = folder.replaceAll('\\', '/');
        if (path.startsWith('file://')) {
          return path;
        }
        return path.startsWith('/') ? `file://${path}` : `file:///${path}`;
      }),
    );
  }

  updateVersionFrom18To19(): void {
    const oldSetting = this.#global<Dictionary<boolean>>('networkLogColumnsVisibility', DEFAULT_NETWORK_COLUMNS);
    // Name and timeline come after the spread and so override a stored false. Names are then put
    // in lower case, and a Status of true ends up as status with visible set to true. Timeline is
    // dropped again by the step from 20 to 21.
    const visibility = {...oldSetting.get(), name: true, timeline: true};
    const columns = mapValues(
      mapKeys(visibility, name => name.toLowerCase()),
      visible => ({visible}),
    );
    this.#global('networkLogColumns', {}).set(columns);
    removeSetting(oldSetting);
  }

  /**
   * The positions have been scaled by the step from 15 to 16 and are taken over as they are.
   */
  updateVersionFrom19To20(): void {
    const oldSetting = this.#global('InspectorView.panelOrder', {});
    this.#global('panel-tabOrder', {}).set(oldSetting.get());
    removeSetting(oldSetting);
  }

  updateVersionFrom20To21(): void {
    this.#update(this.#global<Dictionary>('networkLogColumns', {}), ({timeline, waterfall, ...columns}) => columns);
  }

  updateVersionFrom21To22(): void {
    this.#updateBreakpoints(({sourceFileId, ...breakpoint}) => ({...breakpoint, url: sourceFileId}));
  }

  updateVersionFrom22To23(): void {}

  updateVersionFrom23To24(): void {
    const oldSetting = this.#global('searchInContentScripts', false);
    this.#global('searchInAnonymousAndContentScripts', false).set(oldSetting.get());
    removeSetting(oldSetting);
  }

  updateVersionFrom24To25(): void {
    const setting = this.#global<Dictionary>('networkLogColumns', DEFAULT_NETWORK_COLUMNS);
    this.#update(setting, ({product, ...columns}) => columns);
  }

  updateVersionFrom25To26(): void {
    const oldSetting = this.#global('messageURLFilters', {});
    // Only the keys count. Filters for a and b with the old text "x" give "-url:a -url:b x";
    // without filters the text setting isn't touched.
    const filter = Object.keys(oldSetting.get())
      .map(url => `-url:${url}`)
      .join(' ');
    if (filter) {
      this.#update(this.#global('console.textFilter', ''), old => (old ? `${filter} ${old}` : filter));
    }
    removeSetting(oldSetting);
  }

  updateVersionFrom26To27(): void {
    this.#renameTab('audits2', 'audits');
  }

  updateVersionFrom27To28(): void {
    const setting = this.#global('uiTheme', 'systemPreferred');
    if (setting.get() === 'default') {
      setting.set('systemPreferred');
    }
  }

  /**
   * Continues the rename from 26 to 27, so a profile with audits2 reaches the final name by way of
   * "audits".
   */
  updateVersionFrom28To29(): void {
    this.#renameTab('audits', 'duzovirari');
  }

  updateVersionFrom29To30(): void {
    const panels = this.#global('panel-closeableTabs', {});
    const drawer = this.#global('drawer-view-closeableTabs', {});
    // Panels are spread last and win when both dictionaries hold the same tab.
    this.#global('closeableTabs', {}).set({...drawer.get(), ...panels.get()});
    removeSetting(panels);
    removeSetting(drawer);
  }

  updateVersionFrom30To31(): void {
    removeSetting(this.#global('recorder_recordings', []));
  }

  updateVersionFrom31To32(): void {
    this.#updateBreakpoints(breakpoint => ({...breakpoint, resourceTypeName: 'script'}));
  }

  /**
   * Files without a url, such as those stored with just a path, are dropped. An entry that isn't
   * an object makes the `in` operator throw, and the list is reset.
   */
  updateVersionFrom32To33(): void {
    this.#update(this.#local<Dictionary[]>('previouslyViewedFiles', []), files =>
      files.filter(file => 'url' in file).map(file => ({...file, resourceTypeName: 'script'})),
    );
  }

  updateVersionFrom33To34(): void {
    this.#updateBreakpoints(breakpoint => {
      // A missing condition becomes empty text, and other types become text as well, so startsWith
      // can't fail on them.
      const condition = String(breakpoint.condition ?? '');
      const isLogpoint = condition.startsWith(LOGPOINT_PREFIX) && condition.endsWith(LOGPOINT_SUFFIX);
      return {...breakpoint, isLogpoint};
    });
  }

  /**
   * Relies on isLogpoint from the step before. The lengths of prefix and suffix are cut off, which
   * leaves "x" of a logpoint that logs x; ordinary conditions stay whole.
   */
  updateVersionFrom34To35(): void {
    this.#updateBreakpoints(breakpoint =>
      breakpoint.isLogpoint
        ? {...breakpoint, condition: breakpoint.condition?.slice(LOGPOINT_PREFIX.length, -LOGPOINT_SUFFIX.length)}
        : breakpoint,
    );
  }

  /**
   * Stores true over an earlier choice as well.
   */
  updateVersionFrom35To36(): void {
    this.#global('showThirdPartyIssues', true).set(true);
  }

  /**
   * Works in two passes: first the names of the entries in all three storages, then the
   * identifiers inside some of the global values.
   */
  updateVersionFrom36To37(): void {
    const {globalStorage, syncedStorage, localStorage} = this.#settings;
    for (const storage of [globalStorage, syncedStorage, localStorage]) {
      // The names are collected in an array before the first rename, so entries that are added on
      // the way aren't visited.
      for (const name of namesIn(storage.object, storage)) {
        const newName = Settings.normalizeSettingName(name);
        if (newName !== name) {
          this.#renameEntry(storage, name, newName);
        }
      }
    }
    // Reads the names afresh, because the patterns below match just the new kebab case names.
    for (const name of namesIn(globalStorage.object, globalStorage)) {
      if (
        (name.startsWith('data-grid-') && name.endsWith('-column-weights')) ||
        name.endsWith('-tab-order') ||
        name === 'views-location-override' ||
        name === 'closeable-tabs'
      ) {
        // Here the keys of the value are identifiers too: a column weight stored for aB is found
        // under a-b afterwards.
        this.#update(this.#global<Dictionary>(name, {}), toKebabCaseKeys);
      }
      // The value is itself the identifier of a tab, so the text is converted and not the keys of
      // a dictionary.
      if (name.endsWith('-selected-tab')) {
        this.#update(this.#global(name, ''), toKebabCase);
      }
    }
  }

  /**
   * Insights that are on without finished onboarding are switched off. If both are set, nothing
   * changes. Without a registered setting the step does nothing.
   */
  updateVersionFrom37To38(): void {
    const insights = this.#settings.moduleSettings.get('console-insights-enabled') as Setting<boolean> | undefined;
    const onboarding = this.#local('console-insights-onboarding-finished', false);
    if (insights?.get() && !onboarding.get()) {
      insights.set(false);
    }
    // Reads the setting again on purpose: it also holds when the lines above have just switched it
    // off, so onboarding starts over in that case too.
    if (insights && !insights.get()) {
      onboarding.set(false);
    }
  }

  /** Moves all settings except the local ones from the page's local storage to the host's preferences. */
  migrateSettingsFromLocalStorage(): void {
    const storage = pageStorage();
    if (!storage) {
      return;
    }
    const {globalStorage} = this.#settings;
    for (const name of namesIn(storage, globalStorage)) {
      if (!LOCAL_SETTINGS.has(name)) {
        // namesIn has cut the prefix off, but the page's storage is addressed with the full key.
        const key = globalStorage.storagePrefix + name;
        const text = storage.getItem(key) ?? '';
        // The removal has to come before the write. The host may keep its preferences in this same
        // local storage, and the other order would delete the entry that was just moved.
        storage.removeItem(key);
        globalStorage.set(name, text);
      }
    }
  }

  clearBreakpointsWhenTooMany(breakpoints: Setting<unknown[]>, maxBreakpointsCount: number): void {
    // A list of exactly the maximum length is kept; a longer one is emptied as a whole and not
    // shortened.
    if (breakpoints.get().length > maxBreakpointsCount) {
      breakpoints.set([]);
    }
  }

  /**
   * Finds steps by text, so they must be public methods named exactly as stepName builds them.
   * Renaming one raises no type error; it would just be skipped.
   */
  #step(name: string): (() => void) | undefined {
    return (this as unknown as Record<string, (() => void) | undefined>)[name];
  }

  #global<T>(name: string, defaultValue: T): Setting<T> {
    return this.#settings.createSetting(name, defaultValue);
  }

  #local<T>(name: string, defaultValue: T): Setting<T> {
    return this.#settings.createLocalSetting(name, defaultValue);
  }

  /** A value that can't be updated is replaced by the default, so that the frontend still starts. */
  #update<T>(setting: Setting<T>, change: (value: T) => T): void {
    // Starts as the default, so a change that throws midway leaves a valid value to store.
    let value = setting.defaultValue;
    try {
      value = change(setting.get());
    } catch (error) {
      Console.instance().warn(`The setting ${setting.name} could not be converted and was reset: ${error}`);
    }
    // Also writes when nothing was stored before. It stands outside the try block, so a failing
    // write reaches the caller.
    setting.set(value);
  }

  /**
   * Entries that are null or no objects are dropped. If the stored value is no list at all, filter
   * fails and the breakpoints are reset to none.
   */
  #updateBreakpoints(change: (breakpoint: StoredBreakpoint) => StoredBreakpoint): void {
    this.#update(this.#local<StoredBreakpoint[]>('breakpoints', []), breakpoints =>
      breakpoints.filter(isDictionary).map(change),
    );
  }

  /**
   * Uses the camel case names, so it fits only steps that run before the entries are renamed.
   */
  #renameTab(oldName: string, newName: string): void {
    for (const name of ['panel-tabOrder', 'panel-closeableTabs']) {
      const setting = this.#global<Dictionary>(name, {});
      // Takes the old tab out and keeps its value, so an order of 10 for audits2 becomes 10 for
      // audits. A value already under the new name is replaced.
      const {[oldName]: value, ...others} = setting.get();
      if (value !== undefined) {
        setting.set({...others, [newName]: value});
      }
    }
    const selected = this.#global('panel-selectedTab', '');
    if (selected.get() === oldName) {
      selected.set(newName);
    }
  }

  /**
   * The global storage may be a copy, made at start, of the entries that the local storage writes to. Then both entries
   * go at once, and the local one had the newer text.
   */
  #renameEntry(storage: SettingsStorage, name: string, newName: string): void {
    const {localStorage} = this.#settings;
    // Must be read before the removal below, which may delete the local entry as well.
    const localText = localStorage.get(name);
    const text = storage.get(name) ?? '';
    storage.remove(name);
    // If the local entry vanished with the removal, both were one entry and its text is used. If
    // it is still there, the storages are separate and each keeps its own text.
    storage.set(newName, localText !== undefined && !localStorage.has(name) ? localText : text);
  }
}

function stepName(version: number): string {
  return `updateVersionFrom${version}To${version + 1}`;
}

/** Removes the stored entry, so the setting reads as its default again. */
function removeSetting<T>(setting: Setting<T>): void {
  setting.storage.remove(setting.name);
}

/** The names of the settings that the dictionary holds; keys with another prefix belong to another frontend. */
function namesIn(dictionary: object, {storagePrefix}: SettingsStorage): string[] {
  return Object.keys(dictionary)
    .filter(key => key.startsWith(storagePrefix))
    .map(key => key.slice(storagePrefix.length));
}

/**
 * Arrays pass as well, since their type is "object" too; the check mainly keeps out null and plain
 * values.
 */
function isDictionary(value: unknown): value is Dictionary {
  return typeof value === 'object' && value !== null;
}

function mapValues<T, U>(dictionary: Dictionary<T>, change: (value: T) => U): Dictionary<U> {
  return Object.fromEntries(Object.entries(dictionary).map(([key, value]) => [key, change(value)]));
}

/**
 * If two keys become equal, the later entry wins, as with a folder stored once with backslashes
 * and once with slashes.
 */
function mapKeys<T>(dictionary: Dictionary<T>, change: (key: string) => string): Dictionary<T> {
  return Object.fromEntries(Object.entries(dictionary).map(([key, value]) => [change(key), value]));
}
