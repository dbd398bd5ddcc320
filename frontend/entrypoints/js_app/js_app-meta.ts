/*
 * Registers the scripts navigator under a title and a command label that are translated lazily,
 * since registration runs before any locale data has been loaded.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerNetworkNavigator} from '#panels/sources/navigator/registerNetworkNavigator.ts';

const UIStrings = {
  scripts: 'Scripts',
  showScripts: 'Show Scripts',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/js_app/js_app-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerNetworkNavigator(i18nLazyString(UIStrings.scripts), i18nLazyString(UIStrings.showScripts));
}
