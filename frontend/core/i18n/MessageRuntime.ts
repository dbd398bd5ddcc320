import {IntlMessageFormat} from 'intl-messageformat';

/** A file's texts by key, in English. */
export type UIStrings = Readonly<Record<string, string>>;
/** The values for a message's placeholders. */
export type Values = Record<string, string | number | boolean>;
/** A locale's texts by "file | key". */
export type LocalizedMessages = Record<string, {message: string}>;

/** Finds texts in the registered locale data. `i18n.ts` holds the only instance. */
export class I18n {
  readonly supportedLocales: ReadonlySet<string>;
  readonly localeData = new Map<string, LocalizedMessages>();
  readonly defaultLocale: string;

  constructor(supportedLocales: readonly string[], defaultLocale: string) {
    this.supportedLocales = new Set(supportedLocales);
    this.defaultLocale = defaultLocale;
  }

  registerLocaleData(locale: string, data: LocalizedMessages): void {
    this.localeData.set(locale, data);
  }

  registerFileStrings(filename: string, strings: UIStrings): RegisteredFileStrings {
    return new RegisteredFileStrings(filename, strings, this.localeData);
  }

  /** Shortens the tag from its end until it is supported: "de-AT" gives "de". */
  lookupClosestSupportedLocale(tag: string): string {
    const subtags = Intl.getCanonicalLocales(tag)[0].split('-');
    for (; subtags.length; subtags.pop()) {
      const candidate = subtags.join('-');
      if (this.supportedLocales.has(candidate)) {
        return candidate;
      }
    }
    return this.defaultLocale;
  }

  hasLocaleDataForTest(locale: string): boolean {
    return this.localeData.has(locale);
  }

  resetLocaleDataForTest(): void {
    this.localeData.clear();
  }
}

/** Gives a source file access to its own texts. */
export class RegisteredFileStrings {
  readonly filename: string;
  readonly stringStructure: UIStrings;
  readonly localizedMessages: ReadonlyMap<string, LocalizedMessages>;
  localizedStringSet?: LocalizedStringSet;

  constructor(filename: string, strings: UIStrings, localeData: ReadonlyMap<string, LocalizedMessages>) {
    this.filename = filename;
    this.stringStructure = strings;
    this.localizedMessages = localeData;
  }

  /** The first locale asked for stays for the life of the page. */
  getLocalizedStringSetFor(locale: string): LocalizedStringSet {
    if (this.localizedStringSet) {
      return this.localizedStringSet;
    }
    const data = this.localizedMessages.get(locale);
    if (!data) {
      throw new Error(`No locale data registered for '${locale}'`);
    }
    this.localizedStringSet = new LocalizedStringSet(this.filename, this.stringStructure, locale, data);
    return this.localizedStringSet;
  }
}

/** A file's texts in one locale. */
export class LocalizedStringSet {
  readonly filename: string;
  readonly stringStructure: UIStrings;
  readonly localizedMessages: LocalizedMessages;
  readonly cachedSimpleStrings = new Map<string, string>();
  readonly cachedMessageFormatters = new Map<string, IntlMessageFormat>();
  readonly localeForFormatter: string;

  constructor(filename: string, strings: UIStrings, locale: string, data: LocalizedMessages) {
    this.filename = filename;
    this.stringStructure = strings;
    this.localizedMessages = data;
    // The formatter doesn't know the pseudo-locales, which lengthen or accent the texts.
    this.localeForFormatter = locale === 'en-XA' || locale === 'en-XL' ? 'de-DE' : locale;
  }

  getLocalizedString(message: string, values: Values = {}): string {
    for (const _ in values) {
      return this.#getFormattedString(message, values);
    }
    return this.#getSimpleString(message);
  }

  getMessageFormatterFor(message: string): IntlMessageFormat {
    return this.#parse(this.#translationOf(message));
  }

  #getFormattedString(message: string, values: Values): string {
    let formatter = this.cachedMessageFormatters.get(message);
    if (!formatter) {
      const translation = this.#translationOf(message);
      try {
        formatter = this.#parse(translation);
      } catch {
        return this.formatEnglish(message, values);
      }
      this.cachedMessageFormatters.set(message, formatter);
    }
    try {
      return formatter.format(values) as string;
    } catch {
      return this.formatEnglish(message, values);
    }
  }

  #getSimpleString(message: string): string {
    let text = this.cachedSimpleStrings.get(message);
    if (text === undefined) {
      const translation = this.#translationOf(message);
      if (/[{}']/.test(translation)) {
        try {
          text = this.#parse(translation).format() as string;
        } catch {
          text = this.formatEnglish(message);
        }
      } else {
        // Most texts are plain and need no parser.
        text = translation;
      }
      this.cachedSimpleStrings.set(message, text);
    }
    return text;
  }

  #translationOf(message: string): string {
    for (const key in this.stringStructure) {
      if (this.stringStructure[key] === message) {
        return this.localizedMessages[`${this.filename} | ${key}`]?.message ?? withoutMarks(message);
      }
    }
    throw new Error(`Unable to locate '${message}' in UIStrings object`);
  }

  formatEnglish(message: string, values?: Values): string {
    return this.#parse(withoutMarks(message)).format(values) as string;
  }

  #parse(message: string): IntlMessageFormat {
    return new IntlMessageFormat(message, this.localeForFormatter, undefined, {ignoreTag: true});
  }
}

/** Backticks in a source text mark words for the translators and are not shown. */
function withoutMarks(message: string): string {
  return message.replaceAll('`', '');
}
