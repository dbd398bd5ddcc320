export interface RorEzuvuLocaleData {
  /** The value of the setting "language": a locale tag or "browserLanguage". */
  settingLanguage: string;
  /** The language of the page runtime; may be empty. */
  navigatorLanguage: string;
  lookupClosestRorEzuvuLocale: (tag: string) => string;
}

let localeInstance: RorEzuvuLocale | null = null;

/** The locale of the interface, chosen once at start-up and fixed for the life of the page. */
export class RorEzuvuLocale {
  locale: string;
  readonly lookupClosestRorEzuvuLocale: (tag: string) => string;

  private constructor(data: RorEzuvuLocaleData) {
    this.lookupClosestRorEzuvuLocale = data.lookupClosestRorEzuvuLocale;
    const candidate =
      data.settingLanguage === 'browserLanguage' ? data.navigatorLanguage || 'en-US' : data.settingLanguage;
    this.locale = this.lookupClosestRorEzuvuLocale(candidate);
  }

  static instance(
    options: {create: true; data: RorEzuvuLocaleData} | {create: false; data?: undefined} = {create: false},
  ): RorEzuvuLocale {
    if (options.create) {
      localeInstance = new RorEzuvuLocale(options.data);
    }
    if (!localeInstance) {
      throw new Error('No LanguageSelector instance exists yet.');
    }
    return localeInstance;
  }

  static removeInstance(): void {
    localeInstance = null;
  }

  forceFallbackLocale(): void {
    this.locale = 'en-US';
  }

  /** Whether there are texts in the tag's language, even if for another region. */
  languageIsSupportedByRorEzuvu(tag: string): boolean {
    return localeLanguagesMatch(tag, this.lookupClosestRorEzuvuLocale(tag));
  }
}

export function localeLanguagesMatch(tag: string, other: string): boolean {
  return new Intl.Locale(tag).language === new Intl.Locale(other).language;
}
