/*
 * Exercises settings from registration to stored text, with plain objects in place of real
 * storage. A test usually fills those objects, calls createSettings, which registers first and
 * then builds the shared instance, and then compares values, raw JSON text and console messages.
 * Registrations, the instance and the experiments outlive a single test, so the hooks around each
 * test replace or clear them.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {experiments, Runtime} from '#core/root/Runtime.ts';
import {
  getLocalizedSettingsCategory,
  registerSettingExtension,
  resetSettingExtensionsForTest,
  type SettingRegistration,
} from './SettingRegistration.ts';
import {moduleSetting, type RegExpSetting, Settings} from './Settings.ts';
import {SettingsStorage} from './SettingsStorage.ts';

/**
 * Serves as both the synced and the global storage, so entries of either kind show up here, as
 * JSON text under the setting's name.
 */
let preferences: Record<string, string>;
let local: Record<string, string>;
const accesses = vi.fn();

/**
 * Fills in whatever a registration leaves out: the first becomes a boolean named "s0" with the
 * default false, the second "s1". Registrations pile up across calls, so a test that calls this
 * twice has to reset them in between.
 */
function createSettings(...registrations: Array<Partial<SettingRegistration>>): Settings {
  for (const [index, registration] of registrations.entries()) {
    registerSettingExtension({settingName: `s${index}`, settingType: 'boolean', defaultValue: false, ...registration});
  }
  return Settings.instance({
    forceNew: true,
    syncedStorage: new SettingsStorage(preferences),
    globalStorage: new SettingsStorage(preferences),
    localStorage: new SettingsStorage(local),
    logSettingAccess: accesses,
  });
}

const messages = () =>
  Console.instance()
    .messages()
    .map(({level, text}) => `${level}: ${text}`);

beforeEach(() => {
  preferences = {};
  local = {};
  accesses.mockClear();
  Console.instance({forceNew: true});
});
// Without the reset, the "s0" of one test would still be registered when the next one adds its
// own, and duplicate names are refused.
afterEach(() => {
  resetSettingExtensionsForTest();
  Settings.removeInstance();
  experiments.clearForTest();
});

test('a setting is read once, written through and announced each time', () => {
  const settings = createSettings();
  const setting = settings.createSetting('a', {deep: 1});
  // The second call returns the existing object, and its different default has no effect.
  expect(settings.createSetting('a', {deep: 2})).toBe(setting);
  expect(setting.get()).toEqual({deep: 1});
  // Reading a default must not write it to the storage.
  expect(preferences).toEqual({});
  const listener = vi.fn();
  setting.addChangeListener(({data}) => listener(data));
  const value = {deep: 3};
  setting.set(value);
  // Setting the same object again still counts as a change. An object may have been altered in
  // place, which a comparison by identity would not notice.
  setting.set(value);
  expect(preferences).toEqual({a: '{"deep":3}'});
  expect(listener.mock.calls).toEqual([[value], [value]]);
  expect(accesses.mock.calls).toEqual([
    ['a', '{"deep":1}'],
    ['a', '{"deep":3}'],
    ['a', '{"deep":3}'],
  ]);
});

test.each([
  ['{broken', []],
  ['null', []],
  ['{}', []],
  ['[1]', [1]],
])('the stored text %s gives a list setting a usable value', (text, value) => {
  preferences['list'] = text;
  const setting = createSettings().createSetting<unknown[]>('list', []);
  // Reads twice, because the second read has to give the same value without adding another
  // message. The damaged entry is also expected to be gone from the storage afterwards.
  expect([setting.get(), setting.get()]).toEqual([value, value]);
  const isUsable = value.length > 0;
  expect('list' in preferences).toBe(isUsable);
  expect(messages()).toHaveLength(isUsable ? 0 : 1);
});

// In "rules", null, 5 and the empty array are not objects, and the entry for "b" lacks its "on"
// property, so "a" and "c" remain.
test('damaged entries of a stored list are left out, and the others stay', () => {
  preferences['rules'] = '[null,{"url":"a","on":true},5,{"url":"b"},[],{"url":"c","on":false}]';
  preferences['names'] = '["a",null,{},"b"]';
  preferences['s0'] = '[{"pattern":"a"},null,{"pattern":"b"}]';
  const settings = createSettings({settingType: 'regex', defaultValue: ''});
  const rules = settings.createListSetting<unknown>('rules', {url: 'string', on: 'boolean'});
  const names = settings.createListSetting<string>('names', 'string');
  expect([rules.get(), names.get(), moduleSetting('s0').get()]).toEqual([
    [
      {url: 'a', on: true},
      {url: 'c', on: false},
    ],
    ['a', 'b'],
    'a|b',
  ]);
  // One message for each damaged list, not for each entry: seven entries are dropped here in all.
  expect(messages()).toHaveLength(3);
});

// Both texts are valid JSON but of the wrong kind, a string for a switch and a number for a choice
// whose default is a string, so the defaults apply.
test('a registered switch or choice takes no value of another kind from the storage', () => {
  preferences['s0'] = '"yes"';
  preferences['s1'] = '5';
  createSettings({}, {settingType: 'enum', defaultValue: 'auto'});
  expect([moduleSetting('s0').get(), moduleSetting('s1').get()]).toEqual([false, 'auto']);
  expect(() => moduleSetting('s2')).toThrow('No setting registered: s2');
});

test('a value that cannot be stored still takes effect', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const settings = createSettings();
  const circular: {self?: unknown} = {};
  // An object that contains itself makes JSON.stringify throw, so this value can live in memory
  // but not in the storage.
  circular.self = circular;
  settings.createSetting<unknown>('a', null).set(circular);
  expect(settings.createSetting('a', null).get()).toBe(circular);

  const full = settings.createSetting('b', '', 'Local');
  local['big'] = 'x'.repeat(20);
  // Adding a key to a frozen object throws in module code, which stands in for a storage that is
  // full. The large entry has to be put in before this.
  Object.freeze(local);
  full.set('text');
  expect(full.get()).toBe('text');
  // The length 6 is that of the JSON text, four letters and two quotation marks. The size 20
  // covers the value of "big" without its key.
  expect(messages()).toEqual([
    expect.stringContaining('error: Cannot stringify setting with name: a, error: '),
    expect.stringContaining('error: Error saving setting with name: b, value length: 6. Error: '),
    'info: Ten largest settings: ',
    "info: Setting: 'big', size: 20",
  ]);
});

test('registrations decide on default, storage and availability', () => {
  // The experiment is registered but not switched on. That keeps "lab-only" out, yet it is enough
  // to save a deprecated setting from being disabled.
  experiments.register('lab', 'Lab');
  Runtime.setQueryParamForTesting('hasOtherClients', 'true');
  local['careful'] = 'true';
  createSettings(
    {settingName: 'made', defaultValue: () => true, storageType: 'Local'},
    {settingName: 'careful', storageType: 'Local', userActionCondition: 'hasOtherClients'},
    {settingName: 'lab-only', experiment: 'lab'},
    {settingName: 'old', deprecationNotice: {disabled: true, warning: () => 'Gone'}},
    {settingName: 'saved-by-lab', deprecationNotice: {disabled: true, warning: () => 'Gone', experiment: 'lab'}},
    {settingName: 'kept', disabledCondition: () => ({disabled: true, reasons: ['Policy']})},
  );
  expect(moduleSetting('made').get()).toBe(true);
  const careful = moduleSetting('careful');
  // The storage holds true, but the query parameter makes the setting read as its default until a
  // value is set.
  expect(careful.get()).toBe(false);
  careful.set(true);
  expect(careful.get()).toBe(true);
  expect(Settings.instance().moduleSettings.has('lab-only')).toBe(false);
  expect([moduleSetting('old').disabled(), moduleSetting('saved-by-lab').disabled()]).toEqual([true, false]);
  expect(moduleSetting('saved-by-lab').deprecation?.experiment?.name).toBe('lab');
  expect(moduleSetting('kept').getIfNotDisabled()).toBe(undefined);
  expect(moduleSetting('kept').disabledReasons()).toEqual(['Policy']);
});

test('two registrations with the same name or order are refused', () => {
  const place = {category: 'CONSOLE', order: 1} as const;
  expect(() => createSettings(place, place)).toThrow("Duplicate order value '1' for settings category 'CONSOLE'");
  // The refused registrations are still in the list after the error and would make the next call
  // fail as well.
  resetSettingExtensionsForTest();
  // Unlike the order 1 above, the order 0 may occur twice within a category.
  expect(() => createSettings({...place, order: 0}, {...place, order: 0})).not.toThrow();
  resetSettingExtensionsForTest();
  expect(() => createSettings({settingName: 'a'}, {settingName: 'a'})).toThrow("Duplicate Setting name 'a'");
});

test('a list of patterns reads as one expression', () => {
  createSettings({settingName: 'ignored', settingType: 'regex', defaultValue: '/node_modules/'});
  const setting = moduleSetting('ignored') as RegExpSetting;
  expect(setting.asRegExp()?.test('a/node_modules/b')).toBe(true);
  // Disabled and empty patterns are left out of the expression. An empty alternative would match
  // every text.
  setting.setAsArray([{pattern: 'a'}, {pattern: 'b', disabled: true}, {pattern: ''}, {pattern: 'c'}]);
  expect([setting.get(), setting.asRegExp()]).toEqual(['a|c', /a|c/]);
  setting.set('(');
  // Plain text is stored as a list with one enabled pattern. Text that is no valid expression is
  // kept all the same, and asRegExp answers null instead of throwing.
  expect([preferences['ignored'], setting.asRegExp()]).toEqual(['[{"pattern":"(","disabled":false}]', null]);
});

test('a value that another window has written is read on request', async () => {
  const elsewhere: Record<string, string> = {shared: '"new"'};
  const backingStore = {
    register: () => {},
    set: (key: string, text: string) => {
      elsewhere[key] = text;
    },
    get: async (key: string) => elsewhere[key],
    remove: (key: string) => {
      delete elsewhere[key];
    },
    clear: () => {},
  };
  const settings = Settings.instance({
    forceNew: true,
    syncedStorage: new SettingsStorage({}),
    globalStorage: new SettingsStorage({shared: '"old"'}, backingStore),
    localStorage: new SettingsStorage(local),
  });
  const shared = settings.createSetting('shared', '');
  const changes: string[] = [];
  shared.addChangeListener(({data}) => changes.push(data));
  // The plain read gives the value the storage was built with, and the forced one asks the backing
  // store. The second forced read finds nothing new and so must not announce a change.
  expect([shared.get(), await shared.forceGet(), await shared.forceGet()]).toEqual(['old', 'new', 'new']);
  delete elsewhere['shared'];
  // An entry that has vanished from the backing store makes the setting fall back to its default,
  // which is announced as a change.
  expect(await shared.forceGet()).toBe('');
  expect(changes).toEqual(['new', '']);

  const own = settings.createLocalSetting('own', '');
  own.set('kept');
  // This storage was given no backing store, so a forced read has to return what was set here.
  expect(await own.forceGet()).toBe('kept');
});

test('clearing leaves the session alone and starts in the current layout', () => {
  const settings = createSettings();
  settings.createSetting('a', 1).set(2);
  settings.createLocalSetting('b', 1).set(2);
  settings.createSetting('c', 1, 'Session').set(2);
  settings.clearAll();
  // Both version entries land in one object because the synced and the global storage share it. A
  // new layout version has to be entered in these expectations too.
  expect(preferences).toEqual({inspectorVersion: '38', syncedInspectorVersion: '38'});
  expect(local).toEqual({localInspectorVersion: '38'});
  expect(settings.createSetting('c', 1, 'Session').get()).toBe(2);
});

test('names are normalised and categories have titles', () => {
  // The method is passed to map without its class, so it must work without "this". The last name
  // shows that some camel-case names are kept as they are.
  expect(['uiTheme', 'network-log.preserve-log', 'currentDockState'].map(Settings.normalizeSettingName)).toEqual([
    'ui-theme',
    'network-log.preserve-log',
    'currentDockState',
  ]);
  expect([getLocalizedSettingsCategory('EMULATION'), getLocalizedSettingsCategory('')]).toEqual(['Console', '']);
});
