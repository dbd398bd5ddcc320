/*
 * Registers the snippet provider for the quick-open prefix `!`. The provider's module is imported
 * only when the provider is asked for, and the titles are passed as lazy strings, so registering
 * loads and translates neither.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerProvider} from '#ui/legacy/components/quick_open/ProviderRegistration.ts';

const UIStrings = {
  run: 'Run',
  snippet: 'Snippet',
  runSnippet: 'Run snippet',
} as const;
const str_ = i18n.registerUIStrings('panels/snippets/snippets-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerProvider({
    prefix: '!',
    iconName: 'exclamation',
    provider: async () => (await import('./SnippetsQuickOpen.ts')).SnippetsQuickOpen.instance(),
    helpTitle: i18nLazyString(UIStrings.runSnippet),
    titlePrefix: i18nLazyString(UIStrings.run),
    titleSuggestion: i18nLazyString(UIStrings.snippet),
  });
}
