/*
 * Adds a network navigator titled "React Native" once its register function is called. Both titles
 * go in as lazily computed strings, so they are translated when read, not when registered.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerNetworkNavigator} from '#panels/sources/navigator/registerNetworkNavigator.ts';

const UIStrings = {
  reactNative: 'React Native',
  showReactNative: 'Show React Native',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/rn_keldra/rn_keldra-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerNetworkNavigator(i18nLazyString(UIStrings.reactNative), i18nLazyString(UIStrings.showReactNative));
}
