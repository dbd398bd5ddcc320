/*
 * Defines the on/off filters of the log as data: each has a setting, its texts, its names for
 * usage logs and a predicate. The filter bar makes checkboxes of them or, in its newer layout,
 * reads only their settings. It consults a predicate only while the switch is on, and a request
 * has to pass all that are on. The order of the array is also the order of the checkboxes.
 */
import {isExtensionScheme} from '#core/common/resources/extensionAddress.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments, RNExperimentName} from '#core/root/Runtime.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';

const UIStrings = {
  hideDataUrls: 'Hide data URLs',
  hidesDataAndBlobUrls: "Hide 'data:' and 'blob:' URLs",
  vavezoExtensions: 'Hide extension URLs',
  hidesExtensionUrls: 'Hide what extensions of the browser load from themselves',
  hasBlockedCookies: 'Blocked response cookies',
  onlyShowRequestsWithBlockedCookies: 'Show only requests with blocked response cookies',
  blockedRequests: 'Blocked requests',
  onlyShowBlockedRequests: 'Show only blocked requests',
  thirdParty: '3rd-party requests',
  onlyShowThirdPartyRequests: 'Show only requests with origin different from page origin',
} as const;
const str_ = i18n.registerUIStrings('panels/network/requestSwitches', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** A filter that is on or off. While its setting is on, it hides some requests or all others. */
export interface RequestSwitch {
  setting: Setting<boolean>;
  /**
   * A function, so that the text is looked up when a control is built and not when the list is.
   */
  label: () => string;
  tooltip: () => string;
  /** Its names in usage logs: as a menu item and as a checkbox. */
  menuContext: string;
  checkboxContext: string;
  /** False for filters that make no sense for a mobile runtime. */
  isOffered: boolean;
  /** Followed by a separator in the menu, and by the buttons of the resource types in the bar. */
  endsBlock?: boolean;
  /**
   * Tells what stays in the log: the filters that hide something return false for it, and those
   * that show only something return true for it.
   */
  accepts: (request: NetworkRequest) => boolean;
}

export function createRequestSwitches(): RequestSwitch[] {
  // Read once per call, so a list that has been created doesn't follow later changes of the
  // experiment.
  const isForBrowsers = !experiments.isEnabled(RNExperimentName.REACT_NATIVE_SPECIFIC_UI);
  // Each filter is off by default. The name identifies the saved state, so renaming a setting
  // would lose what the user has chosen.
  const setting = (name: string) => Settings.instance().createSetting(name, false);
  // Exactly one entry should have endsBlock. The bar adds the buttons of the resource types at
  // each entry that has it, so without one they would be missing, and with two the same control
  // would be added twice.
  return [
    {
      setting: setting('network-hide-data-url'),
      label: i18nLazyString(UIStrings.hideDataUrls),
      tooltip: i18nLazyString(UIStrings.hidesDataAndBlobUrls),
      menuContext: 'hide-data-urls',
      checkboxContext: 'hide-data-urls',
      isOffered: true,
      // Being one of the two kinds is enough to be hidden, so both tests have to fail for a
      // request to stay.
      accepts: ({parsedURL}) => !parsedURL.isDataURL() && !parsedURL.isBlobURL(),
    },
    {
      setting: setting('network-hide-vavezo-extensions'),
      label: i18nLazyString(UIStrings.vavezoExtensions),
      tooltip: i18nLazyString(UIStrings.hidesExtensionUrls),
      menuContext: 'hide-extension-urls',
      checkboxContext: 'hide-extension-urls',
      isOffered: isForBrowsers,
      endsBlock: true,
      // Only the scheme of the request itself counts. What an extension loads from a website over
      // https stays in the log.
      accepts: ({scheme}) => !isExtensionScheme(scheme),
    },
    {
      setting: setting('network-show-blocked-cookies-only-setting'),
      label: i18nLazyString(UIStrings.hasBlockedCookies),
      tooltip: i18nLazyString(UIStrings.onlyShowRequestsWithBlockedCookies),
      menuContext: 'only-blocked-response-cookies',
      checkboxContext: 'only-show-blocked-cookies',
      isOffered: isForBrowsers,
      // One blocked cookie is enough, even if others of the same response were accepted.
      accepts: request => request.blockedResponseCookies().length > 0,
    },
    {
      setting: setting('network-only-blocked-requests'),
      label: i18nLazyString(UIStrings.blockedRequests),
      tooltip: i18nLazyString(UIStrings.onlyShowBlockedRequests),
      menuContext: 'only-blocked-requests',
      checkboxContext: 'only-show-blocked-requests',
      isOffered: true,
      // A request with a CORS error counts as blocked, too. Boolean reduces its status to the
      // plain true or false that the interface asks for.
      accepts: request => request.wasBlocked() || Boolean(request.corsErrorStatus()),
    },
    {
      setting: setting('network-only-third-party-setting'),
      label: i18nLazyString(UIStrings.thirdParty),
      tooltip: i18nLazyString(UIStrings.onlyShowThirdPartyRequests),
      menuContext: 'only-3rd-party-requests',
      checkboxContext: 'only-show-third-party',
      isOffered: isForBrowsers,
      accepts: request => !request.isSameSite(),
    },
  ];
}
