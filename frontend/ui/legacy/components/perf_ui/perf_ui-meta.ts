import {registerSettingExtension} from '#core/common/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  flamechartSelectedNavigation: 'Flamechart navigation:',
  modern: 'Modern',
  classic: 'Classic',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/perf_ui/perf_ui-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** What a page needs that shows charts with a viewport. */
export function register(): void {
  registerSettingExtension({
    category: 'PERFORMANCE',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.flamechartSelectedNavigation),
    settingName: 'flamechart-selected-navigation',
    settingType: 'enum',
    defaultValue: 'classic',
    options: [
      {value: 'modern', title: i18nLazyString(UIStrings.modern), text: i18nLazyString(UIStrings.modern)},
      {value: 'classic', title: i18nLazyString(UIStrings.classic), text: i18nLazyString(UIStrings.classic)},
    ],
  });
}
