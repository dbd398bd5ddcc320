/*
 * Calling register() adds a connection panel and a Sources navigator for Node to the workbench;
 * importing the module registers just its strings. Titles and command names are handed over as
 * lazy strings, so that their text is worked out when it is read, not at registration.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerNetworkNavigator} from '#panels/sources/navigator/registerNetworkNavigator.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  connection: 'Connection',
  showConnection: 'Show Connection',
  /** A word by which the command menu finds the panel. */
  node: 'node',
  navigatorTitle: 'Node',
  showNavigator: 'Show Node',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/node_app/node_app-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'node-connection',
    title: i18nLazyString(UIStrings.connection),
    commandPrompt: i18nLazyString(UIStrings.showConnection),
    order: 0,
    tags: [i18nLazyString(UIStrings.node)],
    // The dynamic import keeps the panel's code out of the start-up load until the view is asked
    // for.
    loadView: async () => new (await import('./NodeConnectionsPanel.ts')).NodeConnectionsPanel(),
  });
  registerNetworkNavigator(i18nLazyString(UIStrings.navigatorTitle), i18nLazyString(UIStrings.showNavigator));
}
