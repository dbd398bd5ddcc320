/*
 * Registers a closeable drawer view and a revealer for resource keys, with the panel's code left
 * to load on demand.
 */
import {RevealerDestination, registerRevealer} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ResourceKey} from '#core/sdk/page/PageResourceLoader.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  developerResources: 'Developer resources',
  showDeveloperResources: 'Show Developer resources',
} as const;
const str_ = i18n.registerUIStrings('panels/developer_resources/developer_resources-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  // A module is evaluated once however often it is imported, so the view and the revealer share
  // one copy. A static import here would load the panel at registration.
  const load = () => import('./DeveloperResourcesView.ts');
  registerViewExtension({
    id: 'developer-resources',
    location: 'drawer-view',
    title: i18nLazyString(UIStrings.developerResources),
    commandPrompt: i18nLazyString(UIStrings.showDeveloperResources),
    order: 100,
    persistence: 'closeable',
    loadView: async () => new (await load()).DeveloperResourcesView(),
  });
  registerRevealer({
    // The class itself is the key by which objects are matched to this revealer, so it is imported
    // as a value and not just as a type.
    contextTypes: () => [ResourceKey],
    destination: RevealerDestination.DEVELOPER_RESOURCES_PANEL,
    loadRevealer: async () => new (await load()).DeveloperResourcesRevealer(),
  });
}
