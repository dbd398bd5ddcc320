import * as i18n from '#core/i18n/i18n.ts';
import {registerActionExtension} from '#ui/legacy/ActionRegistration.ts';
import {registerViewExtension} from '#ui/legacy/ViewRegistration.ts';

const UIStrings = {
  application: 'Application',
  showApplication: 'Show Application',
  pwa: 'pwa',
  clearSiteData: 'Clear site data',
  clearSiteDataIncludingThirdparty: 'Clear site data (including third-party cookies)',
} as const;
const str_ = i18n.registerUIStrings('panels/application/application-meta', UIStrings);

const text = (message: string) => i18n.getLazilyComputedLocalizedString(str_, message);

export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'resources',
    title: text(UIStrings.application),
    commandPrompt: text(UIStrings.showApplication),
    order: 70,
    tags: [text(UIStrings.pwa)],
    loadView: async () => (await import('./ResourcesPanel.ts')).ResourcesPanel.instance(),
  });
  const clearActions = {
    'resources.clear': UIStrings.clearSiteData,
    'resources.clear-incl-third-party-cookies': UIStrings.clearSiteDataIncludingThirdparty,
  };
  for (const [actionId, title] of Object.entries(clearActions)) {
    registerActionExtension({
      actionId,
      category: 'RESOURCES',
      title: text(title),
      loadActionDelegate: async () => new (await import('./storage/clearSiteData.ts')).ActionDelegate(),
    });
  }
}
