/*
 * Declares the throttling view, its commands and the setting for custom profiles, so that they are
 * known before the code behind them is loaded. The view and the action delegate are imported only
 * when their loader functions are called.
 */
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  goOffline: 'Go offline',
  device: 'device',
  throttlingTag: 'throttling',
  enableSlowGThrottling: 'Enable slow `3G` throttling',
  enableFastGThrottling: 'Enable fast `3G` throttling',
  goOnline: 'Go online',
  throttling: 'Throttling',
  showThrottling: 'Show Throttling',
} as const;
const str_ = i18n.registerUIStrings('panels/mobile_throttling/mobile_throttling-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * These ids are what the action delegate receives in handleAction(), so an id has to be changed in
 * both places.
 */
const ACTIONS = [
  ['network-conditions.network-offline', UIStrings.goOffline],
  ['network-conditions.network-low-end-mobile', UIStrings.enableSlowGThrottling],
  ['network-conditions.network-mid-tier-mobile', UIStrings.enableFastGThrottling],
  ['network-conditions.network-online', UIStrings.goOnline],
] as const;

/** Registers the network throttling commands and the settings for custom profiles. */
export function register(): void {
  // ThrottlingSettingsTab passes the same id to its base class.
  registerViewExtension({
    location: 'settings-view',
    id: 'throttling-conditions',
    title: i18nLazyString(UIStrings.throttling),
    commandPrompt: i18nLazyString(UIStrings.showThrottling),
    order: 35,
    iconName: 'performance',
    settings: ['custom-network-conditions', 'calibrated-cpu-throttling'],
    // The module is evaluated at the first call only, but each call creates a new tab.
    loadView: async () => new (await import('./ThrottlingSettingsTab.ts')).ThrottlingSettingsTab(),
  });
  // All commands share one delegate class, which tells them apart by their id.
  for (const [actionId, title] of ACTIONS) {
    registerActionExtension({
      actionId,
      category: 'NETWORK',
      title: i18nLazyString(title),
      tags: [i18nLazyString(UIStrings.device), i18nLazyString(UIStrings.throttlingTag)],
      // Apps can't be throttled, only browsers.
      experiment: '!react-native-specific-ui',
      loadActionDelegate: async () => new (await import('./ThrottlingManager.ts')).ActionDelegate(),
    });
  }
  // ThrottlingSettingsTab reads the setting by this name. The empty array as default lets it use
  // the length and search the list without a check for a missing value.
  registerSettingExtension({
    storageType: 'Synced',
    settingName: 'custom-network-conditions',
    settingType: 'array',
    defaultValue: [],
    entryShape: {title: 'string'},
  });
}
