import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import type {SavedLocation} from './SavedLocation.ts';

const UIStrings = {
  sensors: 'Sensors',
  showSensors: 'Show Sensors',
  geolocation: 'geolocation',
  timezones: 'timezones',
  locale: 'locale',
  locales: 'locales',
  accelerometer: 'accelerometer',
  deviceOrientation: 'device orientation',
  locations: 'Locations',
  showLocations: 'Show Locations',
} as const;
const str_ = i18n.registerUIStrings('panels/sensors/sensors-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

const DEFAULT_LOCATIONS = [
  ['Berlin', 52.520007, 13.404954, 'Europe/Berlin', 'de-DE'],
  ['London', 51.507351, -0.127758, 'Europe/London', 'en-GB'],
  ['Moscow', 55.755826, 37.6173, 'Europe/Moscow', 'ru-RU'],
  ['Mountain View', 37.386052, -122.083851, 'America/Los_Angeles', 'en-US'],
  ['Mumbai', 19.075984, 72.877656, 'Asia/Kolkata', 'mr-IN'],
  ['San Francisco', 37.774929, -122.419416, 'America/Los_Angeles', 'en-US'],
  ['Shanghai', 31.230416, 121.473701, 'Asia/Shanghai', 'zh-Hans-CN'],
  ['São Paulo', -23.55052, -46.633309, 'America/Sao_Paulo', 'pt-BR'],
  ['Tokyo', 35.689487, 139.691706, 'Asia/Tokyo', 'ja-JP'],
] as const;

/** The settings for touch, idle state and pressure stand in sdk-meta.ts, since every page's models read them. */
export function register(): void {
  registerViewExtension({
    location: 'drawer-view',
    id: 'sensors',
    title: i18nLazyString(UIStrings.sensors),
    commandPrompt: i18nLazyString(UIStrings.showSensors),
    order: 100,
    persistence: 'closeable',
    tags: [
      UIStrings.geolocation,
      UIStrings.timezones,
      UIStrings.locale,
      UIStrings.locales,
      UIStrings.accelerometer,
      UIStrings.deviceOrientation,
    ].map(tag => i18nLazyString(tag)),
    loadView: async () => new (await import('./SensorsView.ts')).SensorsView(),
  });
  registerViewExtension({
    location: 'settings-view',
    id: 'emulation-locations',
    title: i18nLazyString(UIStrings.locations),
    commandPrompt: i18nLazyString(UIStrings.showLocations),
    order: 40,
    iconName: 'location-on',
    settings: ['emulation.locations'],
    loadView: async () => new (await import('./LocationsSettingsTab.ts')).LocationsSettingsTab(),
  });
  registerSettingExtension({
    storageType: 'Synced',
    settingName: 'emulation.locations',
    settingType: 'array',
    entryShape: {title: 'string'},
    defaultValue: DEFAULT_LOCATIONS.map(
      ([title, lat, long, timezoneId, locale]): SavedLocation => ({title, lat, long, timezoneId, locale}),
    ),
  });
}
