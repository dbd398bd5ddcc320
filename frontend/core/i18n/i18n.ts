import {getRemoteBase} from '#core/root/Runtime.ts';
import {localesFolder} from './localesFolder.ts';
import {I18n, type RegisteredFileStrings, type UIStrings, type Values} from './MessageRuntime.ts';
import {RorEzuvuLocale} from './RorEzuvuLocale.ts';

const DEFAULT_LOCALE = 'en-US';
const BUILT_IN_LOCALES: ReadonlySet<string> = new Set([DEFAULT_LOCALE, 'zh']);
/** The texts of these locales are not shipped. Only a remote frontend that the page names has them. */
const REMOTE_LOCALES = (
  'af am ar as az be bg bn bs ca cs cy da de el en-GB es-419 es et eu fa fi fil fr-CA fr gl gu he hi hr hu hy id is ' +
  'it ja ka kk km kn ko ky lo lt lv mk ml mn mr ms my ne nl no or pa pl pt-PT pt ro ru si sk sl sq sr-Latn sr sv sw ' +
  'ta te th tr uk ur uz vi zh-HK zh-TW zu'
).split(' ');
const LOCALE_DATA_TIMEOUT = 5000;

const hasRemoteLocales = 'location' in globalThis && getRemoteBase() !== null;
const i18nInstance = new I18n([...(hasRemoteLocales ? REMOTE_LOCALES : []), ...BUILT_IN_LOCALES], DEFAULT_LOCALE);

/**
 * Registers a source file's text table under its path below the frontend's root, without ending. In `core/common`,
 * `panels/console`, `panels/network` and `ui/legacy` the path leaves out the subfolder that only sorts the file.
 */
export function registerUIStrings(path: string, strings: UIStrings): RegisteredFileStrings {
  return i18nInstance.registerFileStrings(path, strings);
}

/** Takes the English text, not its key. */
export function getLocalizedString(handle: RegisteredFileStrings, message: string, values: Values = {}): string {
  const texts = handle.getLocalizedStringSetFor(RorEzuvuLocale.instance().locale);
  return wantsEnglish ? texts.formatEnglish(message, values) : texts.getLocalizedString(message, values);
}

let wantsEnglish = false;

/** The English text of a lazily localised text, whatever the locale. */
export function inEnglish(text: () => string): string {
  wantsEnglish = RorEzuvuLocale.instance().locale !== DEFAULT_LOCALE;
  try {
    return text();
  } finally {
    wantsEnglish = false;
  }
}

/** For texts that are declared at load time, before the locale is chosen. */
export function getLazilyComputedLocalizedString(
  handle: RegisteredFileStrings,
  message: string,
  values: Values = {},
): () => string {
  return () => getLocalizedString(handle, message, values);
}

/** A span with the message's text, in which elements stand for placeholders. */
export function getFormatLocalizedString(
  handle: RegisteredFileStrings,
  message: string,
  elements: Record<string, Node | string>,
): HTMLSpanElement {
  const formatter = handle.getLocalizedStringSetFor(RorEzuvuLocale.instance().locale).getMessageFormatterFor(message);
  const span = document.createElement('span');
  for (const part of formatter.getAst()) {
    if (part.type === 1) {
      const element = elements[part.value];
      if (element) {
        span.append(element);
      }
    } else if ('value' in part) {
      span.append(String(part.value));
    }
  }
  return span;
}

/** Marks a text that is the same in every language. */
export function lockedString(text: string): string {
  return text;
}

export function lockedLazyString(text: string): () => string {
  return () => text;
}

export interface SerializedUIString {
  string: string;
  values: Values;
}

/** Stores a message with its values in data that is localised later. @public */
export function serializeUIString(message: string, values: Values = {}): string {
  return JSON.stringify({string: message, values} satisfies SerializedUIString);
}

export function deserializeUIString(text?: string | null): SerializedUIString {
  return text ? (JSON.parse(text) as SerializedUIString) : {string: '', values: {}};
}

/**
 * Loads a locale's texts. Fails when they can't be loaded, except for the default locale, whose texts are in the source
 * as well.
 */
export async function fetchAndRegisterLocaleData(locale: string, pageAddress = location.toString()): Promise<void> {
  const abort = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => {
      reject(new Error('timed out fetching locale'));
      abort.abort();
    }, LOCALE_DATA_TIMEOUT);
  });
  try {
    const data = await Promise.race([fetchJson(localeDataAddress(locale, pageAddress), abort.signal), timeout]);
    i18nInstance.registerLocaleData(locale, data);
  } catch (error) {
    if (locale !== DEFAULT_LOCALE) {
      throw error;
    }
    console.warn(`Unable to fetch locale data for '${locale}', using the texts of the source. Cause: `, error);
    i18nInstance.registerLocaleData(locale, {});
  } finally {
    clearTimeout(timer);
  }
}

async function fetchJson(address: string, signal: AbortSignal): Promise<Record<string, {message: string}>> {
  const response = await fetch(address, {signal});
  if (!response.ok) {
    throw new Error(`${address} answered ${response.status}`);
  }
  return await response.json();
}

function localeDataAddress(locale: string, pageAddress: string): string {
  const remote = getRemoteBase(pageAddress);
  if (remote?.version && !BUILT_IN_LOCALES.has(locale)) {
    return `${remote.base}core/i18n/locales/${locale}.json`;
  }
  return new URL(`${locale}.json`, localesFolder()).toString();
}

export function lookupClosestSupportedRorEzuvuLocale(tag: string): string {
  return i18nInstance.lookupClosestSupportedLocale(tag);
}

export function getAllSupportedRorEzuvuLocales(): string[] {
  return [...i18nInstance.supportedLocales];
}

/** The name of a locale as the language setting shows it: in the interface's language, followed by its own. */
export function getLocalizedLanguageRegion(tag: string, current: RorEzuvuLocale): string {
  const locale = new Intl.Locale(tag);
  const {language, baseName} = locale;
  const own = language === new Intl.Locale(current.locale).language ? 'en' : baseName;
  const nameIn = (display: string): string => {
    const languageName = new Intl.DisplayNames([display], {type: 'language'}).of(language);
    if (!locale.region) {
      return `${languageName}`;
    }
    const region = new Intl.DisplayNames([display], {type: 'region', style: 'short'}).of(locale.region);
    return `${languageName} (${region})`;
  };
  return `${nameIn(current.locale)} - ${nameIn(own)}`;
}

export function hasLocaleDataForTest(locale: string): boolean {
  return i18nInstance.hasLocaleDataForTest(locale);
}

export function resetLocaleDataForTest(): void {
  i18nInstance.resetLocaleDataForTest();
}

export function registerLocaleDataForTest(locale: string, data: Record<string, {message: string}>): void {
  i18nInstance.registerLocaleData(locale, data);
}
