import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';

const UIStrings = {
  reloadRequired: 'Reload the page to apply the controls for third-party cookies.',
} as const;
const str_ = i18n.registerUIStrings('panels/security/cookieControls', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export type CookieControl = Setting<boolean | undefined>;

/** None has a value before the user has chosen. The network models send each change to the browser. */
export function cookieControlSettings(): Record<
  'override' | 'gracePeriodDisabled' | 'heuristicsDisabled',
  CookieControl
> {
  const setting = (name: string) => Settings.instance().createSetting<boolean | undefined>(name, undefined);
  return {
    override: setting('cookie-control-override-enabled'),
    gracePeriodDisabled: setting('grace-period-mitigation-disabled'),
    heuristicsDisabled: setting('heuristic-mitigation-disabled'),
  };
}

export function isBlockedByEnterprise(): boolean {
  return hostConfig.thirdPartyCookieControls?.managedBlockThirdPartyCookies === true;
}

export function showInfobar(): void {
  InspectorView.instance().displayDebuggedTabReloadRequiredWarning(i18nString(UIStrings.reloadRequired));
}

/** Whether the page was loaded under other rules than those that the user has chosen. */
export function cookieControlsDifferFromBrowser(): boolean {
  const {override, gracePeriodDisabled, heuristicsDisabled} = cookieControlSettings();
  const browser = hostConfig.thirdPartyCookieControls ?? {};
  if (isBlockedByEnterprise() || override.get() === undefined) {
    return false;
  }
  const exceptionsDiffer =
    browser.thirdPartyCookieMetadataEnabled === gracePeriodDisabled.get() ||
    browser.thirdPartyCookieHeuristicsEnabled === heuristicsDisabled.get();
  return browser.thirdPartyCookieRestrictionEnabled !== override.get() || (Boolean(override.get()) && exceptionsDiffer);
}
