import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {parseFields, plainDecimal, type Validation} from './validators.ts';

/** A window may inspect one page after another. */
const storageKey = (): string => `location of ${Runtime.queryParam('ws')}`;

const stored = new WeakSet<Setting<string>>();

/** The emulated location of a page. */
export class Location {
  /** In metres. */
  static readonly defaultGeoMockAccuracy = 150;

  latitude: number;
  longitude: number;
  timezoneId: string;
  locale: string;
  /** Makes the page's requests for its location fail. */
  unavailable: boolean;

  constructor(latitude: number, longitude: number, timezoneId: string, locale: string, unavailable: boolean) {
    this.latitude = latitude;
    this.longitude = longitude;
    this.timezoneId = timezoneId;
    this.locale = locale;
    this.unavailable = unavailable;
  }

  /** The last location in force in any window, as `toSetting` writes it; empty if it was switched off. */
  static setting(): Setting<string> {
    return Settings.instance().createSetting<string>('emulation.location-override', '');
  }

  /** The location that is emulated for the inspected page, as `toSetting` writes it. Lasts as long as the window. */
  static settingInForce(): Setting<string> {
    const setting = Settings.instance().createSetting<string>('emulation.location-in-force', '', 'Session');
    if (!stored.has(setting)) {
      stored.add(setting);
      setting.set(globalThis.sessionStorage?.getItem(storageKey()) ?? '');
      setting.addChangeListener(() => globalThis.sessionStorage?.setItem(storageKey(), setting.get()));
    }
    return setting;
  }

  /** Null if the page has its own location. */
  static inForce(): Location | null {
    return Location.#read(Location.settingInForce().get());
  }

  /** Reads a text written by `toSetting`. Any other text counts as an empty one. */
  static parseSetting(text: string): Location {
    return Location.#read(text) ?? new Location(0, 0, '', '', false);
  }

  static #read(text: string): Location | null {
    const [position, timezoneId = '', locale = '', unavailable] = String(text).split(':');
    const [latitude, longitude] = position.split('@').map(Number.parseFloat);
    const isReadable = Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;
    return isReadable ? new Location(latitude, longitude, timezoneId, locale, Boolean(unavailable)) : null;
  }

  static parseUserInput(latitude: string, longitude: string, timezoneId: string, locale: string): Location | null {
    const position = parseFields([latitude, Location.latitudeValidator], [longitude, Location.longitudeValidator]);
    return position && new Location(position[0], position[1], timezoneId, locale, false);
  }

  static latitudeValidator(text: string): Validation {
    return {valid: Math.abs(plainDecimal(text)) <= 90};
  }

  static longitudeValidator(text: string): Validation {
    return {valid: Math.abs(plainDecimal(text)) <= 180};
  }

  /** A rough check only; the page decides in the end. */
  static timezoneIdValidator(text: string): Validation {
    return {valid: /^$|[a-z]/i.test(text)};
  }

  static localeValidator(text: string): Validation {
    return {valid: /^$|[a-z]{2}/i.test(text)};
  }

  toSetting(): string {
    return `${this.latitude}@${this.longitude}:${this.timezoneId}:${this.locale}:${this.unavailable || ''}`;
  }
}
