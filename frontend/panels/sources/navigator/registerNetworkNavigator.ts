import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

/** The tab with what the target has loaded. Each page names it after its kind of target. */
export function registerNetworkNavigator(title: () => string, commandPrompt: () => string): void {
  registerViewExtension({
    location: 'navigator-view',
    id: 'navigator-network',
    title,
    commandPrompt,
    order: 2,
    persistence: 'permanent',
    loadView: async () => (await import('./SourcesNavigator.ts')).NetworkNavigatorView.instance(),
  });
}
