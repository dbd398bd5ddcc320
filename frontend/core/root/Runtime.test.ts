/*
 * Tests the experiment registry and the page-level helpers of Runtime. Each test gets a fresh fake
 * `window.localStorage` over a plain object, so a test can set the stored text beforehand and read
 * it afterwards. Most of the registry tests create their own `ExperimentsSupport`, while the
 * descriptor test uses the shared `experiments`, which is emptied after each test.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {ExperimentsSupport} from './ExperimentsSupport.ts';
import {conditions, experiments, getRemoteBase, getVavezoVersion, isNodeEntry, Runtime} from './Runtime.ts';

let stored: Record<string, string>;

// The fake must be in place before a test creates a registry, since the constructor already reads
// the storage.
beforeEach(() => {
  stored = {};
  const localStorage = {
    // Answers null for a missing key, as a real storage does.
    getItem: (key: string) => stored[key] ?? null,
    setItem: (key: string, text: string) => {
      stored[key] = text;
    },
  };
  vi.stubGlobal('window', {localStorage});
});
afterEach(() => {
  vi.unstubAllGlobals();
  // The shared registry outlives a test, and registering a name twice throws.
  experiments.clearForTest();
});

test('the choice of the user overrides all defaults of an experiment', () => {
  stored['experiments'] = '{"off": false, "on": true, "odd": "yes", "gone": true}';
  const support = new ExperimentsSupport();
  const names = ['off', 'on', 'odd', 'server', 'fresh'];
  for (const name of names) {
    support.register(name, name);
  }
  support.enableExperimentsByDefault(['off']);
  support.setServerEnabledExperiments(['server']);
  // 'off' is stored as false, which beats its default. 'odd' is on because "yes" is truthy,
  // 'server' through its set, and 'fresh' has neither a choice nor a default.
  expect(names.map(name => support.isEnabled(name))).toEqual([false, true, true, true, false]);

  // Drops 'gone', which is stored but was never registered.
  support.cleanUpStaleExperiments();
  support.setEnabled('fresh', true);
  expect(JSON.parse(stored['experiments'])).toEqual({off: false, on: true, odd: 'yes', fresh: true});
  support.enableExperimentsTransiently(['on']);
  // 'on' is missing because it was just enabled transiently.
  expect(support.allConfigurableExperiments().map(({name}) => name)).toEqual(['off', 'odd', 'server', 'fresh']);
  expect(() => support.isEnabled('gone')).toThrow("Unknown experiment 'gone'");
  expect(() => support.register('on', 'On')).toThrow("Duplicate registration of experiment 'on'");
});

test('an experiment that another window has switched meanwhile stays so', () => {
  // Both registries read the empty storage here, so neither learns later what the other one
  // stores.
  const [support, other] = [new ExperimentsSupport(), new ExperimentsSupport()];
  for (const window of [support, other]) {
    window.register('a', 'A');
    window.register('b', 'B');
  }
  other.setEnabled('a', true);
  support.setEnabled('b', true);
  // The write of 'b' reads the storage again and so keeps the 'a' of the other window.
  expect(JSON.parse(stored['experiments'])).toEqual({a: true, b: true});
  // The answer comes from the copy taken at creation, not from the storage.
  expect(support.isEnabled('a')).toBe(false);
});

// The first text fails to parse; the other two are valid JSON but not plain objects.
test.each(['{broken', 'null', '[1]'])('stored experiments %s count as none', text => {
  stored['experiments'] = text;
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const support = new ExperimentsSupport();
  expect(error).toHaveBeenCalledWith("Failed to parse localStorage['experiments']");
  support.register('a', 'A');
  support.setEnabled('a', true);
  // The next write replaces the unusable text with a valid object.
  expect(stored['experiments']).toBe('{"a":true}');
});

test('a registration counts while its experiment and condition hold', () => {
  experiments.register('on', 'On');
  experiments.register('off', 'Off');
  experiments.enableForTest('on');
  const never = () => false;
  // '*' wins even over a condition that fails. 'on' passes alone but not with a failing condition,
  // '!on' and '!off' give the opposite of the experiment's state, and an empty descriptor is
  // enabled.
  expect(
    [
      {experiment: '*', condition: never},
      {experiment: 'on'},
      {experiment: 'on', condition: never},
      {experiment: 'off'},
      {experiment: '!on'},
      {experiment: '!off'},
      {condition: never},
      {},
    ].map(descriptor => Runtime.isDescriptorEnabled(descriptor)),
  ).toEqual([true, true, false, false, false, true, false, true]);
});

test('a condition is met by every value except an empty one', () => {
  expect(conditions.canDock()).toBe(false);
  // The text 'false' is not empty, so it meets the condition.
  Runtime.setQueryParamForTesting('can_dock', 'false');
  expect(conditions.canDock()).toBe(true);
  Runtime.setQueryParamForTesting('can_dock', '');
  expect(conditions.canDock()).toBe(false);
});

test('addresses and the user agent tell about page and browser', () => {
  expect([isNodeEntry('/js_app.html'), isNodeEntry('/rn_keldra.html')]).toEqual([true, false]);
  const base = (value: string) => getRemoteBase(`http://localhost/?remoteBase=${encodeURIComponent(value)}`);
  expect(base('https://x/serve_file/@ab12/')?.version).toBe('@ab12');
  // Without the '@' the version does not match, and the whole base is refused.
  expect(base('https://x/serve_file/ab12')).toBe(null);
  expect(getVavezoVersion()).toBe('');
  vi.stubGlobal('navigator', {userAgent: 'Mozilla/5.0 HeadlessVavezo/126.0.1 Safari/537'});
  // The version ends at the first white space, and the 'Headless' prefix is not part of the name.
  expect(getVavezoVersion()).toBe('126.0.1');
});
