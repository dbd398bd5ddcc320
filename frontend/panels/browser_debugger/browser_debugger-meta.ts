/*
 * Entry point that registers the browser-specific views of the Sources panel. register() first
 * adds the breakpoint panes, then the navigator tabs for the page, overrides and content scripts.
 * The overrides and content scripts tabs import their shared module only when one of them is
 * opened.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerNetworkNavigator} from '#panels/sources/navigator/registerNetworkNavigator.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import {registerBreakpointPanes} from './breakpointPanes-meta.ts';

const UIStrings = {
  page: 'Page',
  showPage: 'Show Page',
  overrides: 'Overrides',
  showOverrides: 'Show Overrides',
  contentScripts: 'Content scripts',
  showContentScripts: 'Show Content scripts',
} as const;
const str_ = i18n.registerUIStrings('panels/browser_debugger/browser_debugger-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** Adds the views that the Sources panel has for targets in a browser. */
export function register(): void {
  registerBreakpointPanes();
  registerNavigators();
}

function registerNavigators(): void {
  // Both loaders below call this. A repeated dynamic import yields the same module, so no cache is
  // needed here.
  const load = () => import('#panels/sources/navigator/SourcesNavigator.ts');
  registerNetworkNavigator(i18nLazyString(UIStrings.page), i18nLazyString(UIStrings.showPage));
  registerViewExtension({
    location: 'navigator-view',
    id: 'navigator-overrides',
    title: i18nLazyString(UIStrings.overrides),
    commandPrompt: i18nLazyString(UIStrings.showOverrides),
    order: 4,
    persistence: 'permanent',
    loadView: async () => (await load()).OverridesNavigatorView.instance(),
  });
  registerViewExtension({
    location: 'navigator-view',
    id: 'navigator-content-scripts',
    title: i18nLazyString(UIStrings.contentScripts),
    commandPrompt: i18nLazyString(UIStrings.showContentScripts),
    order: 5,
    persistence: 'permanent',
    // Leaves the tab out on a page whose path ends in /worker_app.html. Where there is no location
    // the optional chain gives undefined, and its negation keeps the tab.
    condition: () => !globalThis.location?.pathname.endsWith('/worker_app.html'),
    loadView: async () => new (await load()).ContentScriptsNavigatorView(),
  });
}
