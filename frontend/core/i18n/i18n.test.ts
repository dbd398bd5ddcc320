/*
 * Checks text lookup, the choice of locale and the loading of locale data through the public
 * functions of `i18n.ts`. The tests share that module's registered data and the single
 * RorEzuvuLocale instance, so `beforeEach` sets both again. Each test registers its own handle,
 * because a handle keeps the first locale it was used with. Loading is tested against a stubbed
 * `fetch`, without a network.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import * as i18n from './i18n.ts';
import {RorEzuvuLocale} from './RorEzuvuLocale.ts';

/**
 * `same` repeats the text of `plain`: lookup goes by text and stops at the first matching key, so
 * the translation of `same` is not used. `counted` has `=1` and not `one`, because the English
 * fallback is formatted under the zh locale, whose plural rules have no "one".
 */
const UIStrings = {
  plain: "It's plain",
  marked: 'Use `Content-Type`',
  same: "It's plain",
  named: 'Hello {PH1}',
  counted: '{n, plural, =0 {No messages} =1 {# message} other {# messages}}',
  markup: '<b>{PH1}</b>',
} as const;

function useLocale(settingLanguage: string, navigatorLanguage = 'en-US'): string {
  return RorEzuvuLocale.instance({
    create: true,
    data: {settingLanguage, navigatorLanguage, lookupClosestRorEzuvuLocale: i18n.lookupClosestSupportedRorEzuvuLocale},
  }).locale;
}

beforeEach(() => {
  useLocale('zh');
  // Two entries are unusable on purpose: `named` asks for a PH2 that no caller supplies, and
  // `counted` lacks its closing braces. `marked` and `markup` have no entry at all.
  i18n.registerLocaleDataForTest('zh', {
    'a/B | plain': {message: '普通'},
    'a/B | same': {message: '不用'},
    'a/B | named': {message: '{PH1}，你好，{PH2}'},
    'a/B | counted': {message: '{n, plural, other {# 条消息'},
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a text comes translated, or in English when its translation is missing or unusable', () => {
  const handle = i18n.registerUIStrings('a/B', UIStrings);
  const text = i18n.getLocalizedString.bind(undefined, handle);
  expect(text(UIStrings.plain)).toBe('普通');
  expect(text(UIStrings.marked)).toBe('Use Content-Type');
  expect(text(UIStrings.named, {PH1: 'Li'})).toBe('Hello Li');
  expect(text(UIStrings.counted, {n: 1})).toBe('1 message');
  expect(text(UIStrings.markup, {PH1: 2})).toBe('<b>2</b>');
  // Without PH1 the English text can't be formatted either, so no fallback is left.
  expect(() => text(UIStrings.named)).toThrow();
  expect(() => text('Unheard of')).toThrow("Unable to locate 'Unheard of' in UIStrings object");
});

test('a text that is named before the locale is chosen is looked up later', () => {
  RorEzuvuLocale.removeInstance();
  const handle = i18n.registerUIStrings('a/B', UIStrings);
  const lazy = i18n.getLazilyComputedLocalizedString(handle, UIStrings.plain);
  expect(() => i18n.getLocalizedString(handle, UIStrings.plain)).toThrow('No LanguageSelector instance exists yet.');
  useLocale('zh');
  expect(lazy()).toBe('普通');
  // Set directly, because the lookup would have turned 'fr' into the default locale.
  RorEzuvuLocale.instance().locale = 'fr';
  expect(() => i18n.getLocalizedString(i18n.registerUIStrings('a/B', UIStrings), UIStrings.plain)).toThrow(
    "No locale data registered for 'fr'",
  );
});

// Shortening "en-AU" gives "en", which is not in the list itself, so the result is the default
// locale and not a match by language.
test.each([
  ['zh-Hans-CN', 'zh'],
  ['zh-TW', 'zh'],
  ['pt-BR', 'en-US'],
  ['EN-us', 'en-US'],
  ['nb-NO', 'en-US'],
  ['en-AU', 'en-US'],
])('the closest supported locale of %s is %s', (tag, closest) => {
  expect(i18n.lookupClosestSupportedRorEzuvuLocale(tag)).toBe(closest);
});

test('the browser decides on the locale only when it is asked to', () => {
  expect(useLocale('browserLanguage', 'zh-CN')).toBe('zh');
  expect(useLocale('browserLanguage', '')).toBe('en-US');
  expect(useLocale('en-US', 'zh')).toBe('en-US');
  expect(RorEzuvuLocale.instance().languageIsSupportedByRorEzuvu('de')).toBe(false);
});

test('the language setting shows each locale in two languages', () => {
  // The first name is in the interface's language, which `beforeEach` had set to Chinese.
  useLocale('en-US');
  const label = (tag: string) => i18n.getLocalizedLanguageRegion(tag, RorEzuvuLocale.instance());
  expect(label('fr-CA')).toBe('French (Canada) - français (Canada)');
  expect(label('en-GB')).toBe('English (UK) - English (UK)');
});

test('only languages with available texts are offered', async () => {
  expect(i18n.getAllSupportedRorEzuvuLocales()).toEqual(['en-US', 'zh']);
  vi.stubGlobal('location', new URL('http://localhost/?remoteBase=https://files.example/serve_file/@a1b2/'));
  // The module imported above has already settled its list of locales. After the reset, `import`
  // evaluates a fresh copy that sees the stubbed location.
  vi.resetModules();
  const withRemote = await import('./i18n.ts');
  expect(withRemote.lookupClosestSupportedRorEzuvuLocale('sr-Latn-RS')).toBe('sr-Latn');
});

test('missing locale data is an error, except for the default locale', async () => {
  const page = 'http://localhost/rn_keldra.html';
  // The body is valid JSON, so only the status tells that this is not locale data.
  const fetch = vi.fn(async () => Response.json({error: 'not_found'}, {status: 404}));
  vi.stubGlobal('fetch', fetch);
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  i18n.resetLocaleDataForTest();
  await expect(i18n.fetchAndRegisterLocaleData('fr', page)).rejects.toThrow('404');
  expect(i18n.hasLocaleDataForTest('fr')).toBe(false);
  await i18n.fetchAndRegisterLocaleData('en-US', page);
  expect(warn).toHaveBeenCalledOnce();
  useLocale('en-US');
  expect(i18n.getLocalizedString(i18n.registerUIStrings('a/B', UIStrings), UIStrings.plain)).toBe("It's plain");

  // The fake clock must be in place before the call, or the timeout would be set on the real one.
  vi.useFakeTimers();
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  // The expectation is attached before the clock moves; otherwise the promise would reject with no
  // handler.
  const hanging = expect(i18n.fetchAndRegisterLocaleData('fr', page)).rejects.toThrow('timed out fetching locale');
  await vi.advanceTimersByTimeAsync(5000);
  await hanging;
});

test('other locales come from the remote frontend that the page names', async () => {
  // The unused parameter gives `mock.calls` a typed first argument for the checks below.
  const fetch = vi.fn(async (_address: string) => Response.json({}));
  vi.stubGlobal('fetch', fetch);
  const page = 'http://localhost/?remoteBase=https://files.example/serve_file/@a1b2/';
  await i18n.fetchAndRegisterLocaleData('fr', page);
  await i18n.fetchAndRegisterLocaleData('zh', page);
  expect(fetch.mock.calls[0][0]).toMatch(/^https:.*\/remote\/serve_file\/@a1b2\/core\/i18n\/locales\/fr\.json$/);
  // 'zh' belongs to the locales that need no remote, so it is read from beside the module even
  // when the page names one.
  expect(fetch.mock.calls[1][0]).toMatch(/^file:.*\/core\/i18n\/locales\/zh\.json$/);
});
