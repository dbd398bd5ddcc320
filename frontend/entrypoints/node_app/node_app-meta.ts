import * as i18n from '#core/i18n/i18n.ts';
import {registerNetworkNavigator} from '#panels/sources/navigator/registerNetworkNavigator.ts';
import {registerViewExtension} from '#ui/legacy/ViewRegistration.ts';

const UIStrings = {
  connection: 'Connection',
  showConnection: 'Show Connection',
  /** A word by which the command menu finds the panel. */
  node: 'node',
  navigatorTitle: 'Node',
  showNavigator: 'Show Node',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/node_app/node_app-meta', UIStrings);
const text = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'node-connection',
    title: text(UIStrings.connection),
    commandPrompt: text(UIStrings.showConnection),
    order: 0,
    tags: [text(UIStrings.node)],
    loadView: async () => new (await import('./NodeConnectionsPanel.ts')).NodeConnectionsPanel(),
  });
  registerNetworkNavigator(text(UIStrings.navigatorTitle), text(UIStrings.showNavigator));
}
