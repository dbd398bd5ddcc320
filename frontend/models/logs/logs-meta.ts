/*
 * Registers the text of the network log's settings on import, but the two settings themselves not
 * until register() is called.
 */
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  preserveLog: 'Preserve log',
  preserve: 'preserve',
  clear: 'clear',
  reset: 'reset',
  preserveLogOnPageReload: 'Preserve log on page reload / navigation',
  doNotPreserveLogOnPageReload: 'Do not preserve log on page reload / navigation',
  recordNetworkLog: 'Record network log',
} as const;
const str_ = i18n.registerUIStrings('models/logs/logs-meta', UIStrings);
/**
 * With str_ bound, a call needs just the string, and the translation is looked up when the title
 * is used, not when this module loads.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** The settings of the network log. */
export function register(): void {
  registerSettingExtension({
    category: 'NETWORK',
    title: i18nLazyString(UIStrings.preserveLog),
    settingName: 'network-log.preserve-log',
    settingType: 'boolean',
    defaultValue: false,
    tags: [i18nLazyString(UIStrings.preserve), i18nLazyString(UIStrings.clear), i18nLazyString(UIStrings.reset)],
    options: [
      {value: true, title: i18nLazyString(UIStrings.preserveLogOnPageReload)},
      {value: false, title: i18nLazyString(UIStrings.doNotPreserveLogOnPageReload)},
    ],
  });
  // Recording is on by default, and a change is kept for the session, unlike the setting above,
  // which names no storage type.
  registerSettingExtension({
    category: 'NETWORK',
    title: i18nLazyString(UIStrings.recordNetworkLog),
    settingName: 'network-log.record-log',
    settingType: 'boolean',
    defaultValue: true,
    storageType: 'Session',
  });
}
