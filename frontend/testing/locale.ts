import './freshStorage.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';

/** Every test sees the texts of the source, in English, as after a start-up. */
i18n.registerLocaleDataForTest('en-US', {});
RorEzuvuLocale.instance({
  create: true,
  data: {
    settingLanguage: 'en-US',
    navigatorLanguage: 'en-US',
    lookupClosestRorEzuvuLocale: i18n.lookupClosestSupportedRorEzuvuLocale,
  },
});
