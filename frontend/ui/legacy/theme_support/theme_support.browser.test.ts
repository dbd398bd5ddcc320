/*
 * Checks how `ThemeSupport` picks a theme, applies it to documents and announces changes.
 * `environment` replaces the system's answers and supplies a setting whose `set` plays the part of
 * the user. Tests after the first pass `forceNew`, since the instance is shared and would
 * otherwise keep an earlier test's setting.
 */
import {afterEach, describe, expect, it, vi} from 'vitest';
import type {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {InspectorFrontendHostInstance as host} from '#core/host/InspectorFrontendHost.ts';
import {Events, type EventTypes} from '#core/host/InspectorFrontendHostAPI.ts';
import {createSettings} from '#testing/settings.ts';
import {ThemeChangeEvent, type ThemeSetting, ThemeSupport} from './theme_support.ts';

/** The system's preferences and the setting, both to be changed by the test. */
function environment({value, dark = false, forced = false}: {value: string; dark?: boolean; forced?: boolean}) {
  const listeners = new Set<() => void>();
  const setting: ThemeSetting & {set(next: string): void} = {
    get: () => value,
    set(next) {
      value = next;
      listeners.forEach(listener => void listener());
    },
    addChangeListener: listener => listeners.add(listener),
    removeChangeListener: listener => void listeners.delete(listener),
  };
  // A query that contains 'dark' gets `dark` and any other gets `forced`, so a new kind of query
  // would be answered as if it asked for forced colours.
  vi.spyOn(window, 'matchMedia').mockImplementation(
    query =>
      Object.assign(new EventTarget(), {matches: query.includes('dark') ? dark : forced}) as unknown as MediaQueryList,
  );
  return setting;
}

afterEach(() => {
  vi.restoreAllMocks();
  document.documentElement.removeAttribute('style');
});

// Must stay the first test: nothing here takes an instance away again, so `hasInstance` would be
// true after any other.
it('is made only with a setting', () => {
  expect(ThemeSupport.hasInstance()).toBe(false);
  expect(() => ThemeSupport.instance()).toThrow('Unable to create theme support: setting must be provided: ');
  expect(ThemeSupport.hasInstance()).toBe(false);
});

// With `forced` the system's preference wins over the setting: 'dark' without a dark system gives
// 'default', and 'default' with one gives 'dark'.
it.each([
  [{value: 'systemPreferred', dark: true}, 'dark'],
  [{value: 'systemPreferred'}, 'default'],
  [{value: 'default', dark: true}, 'default'],
  [{value: 'dark', forced: true}, 'default'],
  [{value: 'default', forced: true, dark: true}, 'dark'],
])('%o gives the theme %s', (given, name) => {
  const theme = ThemeSupport.instance({forceNew: true, setting: environment(given)});
  theme.fetchColorsAndApplyHostTheme();
  expect(theme.themeName()).toBe(name);
  expect(document.documentElement.classList.contains('theme-with-dark-background')).toBe(name === 'dark');
});

describe('a change', () => {
  it('reaches every document, is told once for each, and drops remembered values', () => {
    const setting = environment({value: 'default'});
    const replaced = ThemeSupport.instance({forceNew: true, setting});
    const theme = ThemeSupport.instance({forceNew: true, setting});
    const other = document.implementation.createHTMLDocument();
    theme.addDocumentToTheme(other);
    const changed = vi.fn();
    theme.addEventListener(ThemeChangeEvent.eventName, changed);
    // Both instances were given the same setting, so this fails if the replaced one still
    // announces its changes.
    replaced.addEventListener(ThemeChangeEvent.eventName, () => expect.unreachable());

    document.documentElement.style.setProperty('--test-colour', ' red ');
    expect(theme.getComputedValue('--test-colour')).toBe('red');
    expect(theme.getComputedValue('--test-missing')).toBe('');
    document.documentElement.style.setProperty('--test-colour', 'blue');
    document.documentElement.style.setProperty('--test-missing', 'found');
    // The found value is remembered and stays 'red', while the empty result is not, so the second
    // look finds the new value.
    expect(['--test-colour', '--test-missing'].map(name => theme.getComputedValue(name))).toEqual(['red', 'found']);

    setting.set('dark');
    // One event for the page's document and one for the added one. The host's event below makes it
    // four.
    expect(changed).toHaveBeenCalledTimes(2);
    expect(other.documentElement.className).toBe('baseline-grayscale theme-with-dark-background');
    expect(theme.getComputedValue('--test-colour')).toBe('blue');

    (host.events as ObjectWrapper<EventTypes>).dispatchEventToListeners(Events.ColorThemeChanged);
    expect(changed).toHaveBeenCalledTimes(4);
  });
});

it('follows the colours of a host that embeds the page', () => {
  createSettings({'vavezo-theme-colors': true});
  vi.spyOn(host, 'isHostedMode').mockReturnValue(false);
  const theme = ThemeSupport.instance({forceNew: true, setting: environment({value: 'dark'})});
  const links = () => [...document.querySelectorAll<HTMLLinkElement>('link[href*="colors.css"]')];

  theme.fetchColorsAndApplyHostTheme();
  const [first] = links();
  expect(first!.href).toMatch(/\/colors\.css\?sets=ui,vavezo&version=\d+$/);
  first!.dispatchEvent(new Event('load'));
  expect(theme.themeName()).toBe('dark');

  (host.events as ObjectWrapper<EventTypes>).dispatchEventToListeners(Events.ColorThemeChanged);
  // The old sheet stays until the new one has loaded, so the page isn't without colours in
  // between.
  expect(links()).toEqual([first, expect.anything()]);
  const second = links()[1]!;
  second.dispatchEvent(new Event('load'));
  expect(links()).toEqual([second]);
  // `afterEach` leaves link elements alone, and this one would be found by a later test's `links`.
  second.remove();
});
