import {registerSettingExtension} from '#core/common/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/ViewRegistration.ts';

const UIStrings = {
  network: 'Network',
  showNetwork: 'Show Network',
} as const;
const str_ = i18n.registerUIStrings('panels/network/network-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** STOPGAP: the records that the log itself needs, until all of the panel's are here. */
export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'network',
    title: i18nLazyString(UIStrings.network),
    commandPrompt: i18nLazyString(UIStrings.showNetwork),
    order: 40,
    loadView: async () => {
      const {NetworkPanel} = await import('./NetworkPanel.ts');
      return NetworkPanel.instance();
    },
  });
  for (const settingName of ['network-color-code-resource-types', 'network.group-by-frame']) {
    registerSettingExtension({
      category: 'NETWORK',
      storageType: 'Synced',
      settingName,
      settingType: 'boolean',
      defaultValue: false,
    });
  }
}
