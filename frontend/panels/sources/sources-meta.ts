/*
 * Tells the rest of the application what the Sources panel offers, without loading the panel
 * itself. Views, quick open providers and revealers are described by plain data plus a loader
 * function, and the dynamic import inside a loader runs only when that loader is called. The
 * classes that revealers are chosen by are the exception: they are imported as values, because the
 * registrations refer to them directly. One exported function starts it all and also calls the
 * registration of the debugger, the actions and the settings.
 */
import {RevealerDestination, registerRevealer} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {conditions} from '#core/root/Runtime.ts';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import {Location} from '#core/sdk/debugger/Location.ts';
import {UILocation, UILocationRange} from '#models/workspace/UILocation.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {registerProvider as registerQuickOpenProvider} from '#ui/legacy/components/quick_open/ProviderRegistration.ts';
import {registerLocationResolver, registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import {registerDebugger} from './debugger/debuggerRegistrations.ts';
import {SearchSources} from './forward/SearchSources.ts';
import {loadPanelModule} from './loadPanel.ts';
import {registerActions} from './sourcesActions.ts';
import {registerSettings} from './sourcesSettings.ts';

const UIStrings = {
  sources: 'Sources',
  showSources: 'Show Sources',
  workspace: 'Workspace',
  showWorkspace: 'Show Workspace',
  snippets: 'Snippets',
  showSnippets: 'Show Snippets',
  search: 'Search',
  showSearch: 'Show Search',
  quickSource: 'Quick source',
  showQuickSource: 'Show Quick source',
  goToSymbol: 'Go to symbol',
  goToLine: 'Go to line',
  openFile: 'Open file',
  goTo: 'Go to',
  open: 'Open',
  symbol: 'Symbol',
  line: 'Line',
  file: 'File',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/sources-meta', UIStrings);
/**
 * Gives a function that looks the text up when called, so registering a title does not yet need
 * the translation.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * Goes through the shared instance, so the panel view, the four view locations and the quick
 * source view all get the same panel.
 */
const loadPanel = async () => (await loadPanelModule()).SourcesPanel.instance();

/**
 * Call it once: it keeps no note of having run, and a repeat would hand over every registration
 * again.
 */
export function register(): void {
  registerViews();
  registerDebugger();
  registerActions();
  registerSettings();
  // The panel itself holds these view locations, so resolving one by name loads the panel. A view
  // registered below for 'navigator-view' ends up in the first of them.
  for (const name of ['navigator-view', 'sources.sidebar-top', 'sources.sidebar-bottom', 'sources.sidebar-tabs']) {
    registerLocationResolver({name, category: 'SOURCES', loadResolver: loadPanel});
  }
  registerRevealers();
  registerQuickOpenProviders();
}

function registerViews(): void {
  registerViewExtension({
    location: 'panel',
    id: 'sources',
    title: i18nLazyString(UIStrings.sources),
    commandPrompt: i18nLazyString(UIStrings.showSources),
    order: 30,
    loadView: loadPanel,
  });
  registerViewExtension({
    location: 'navigator-view',
    id: 'navigator-files',
    title: i18nLazyString(UIStrings.workspace),
    commandPrompt: i18nLazyString(UIStrings.showWorkspace),
    order: 3,
    persistence: 'permanent',
    condition: conditions.notSourcesHideAddFolder,
    // Loads the navigator module alone. The snippets view below imports the same module, which is
    // evaluated just once.
    loadView: async () => new (await import('./navigator/SourcesNavigator.ts')).FilesNavigatorView(),
  });
  registerViewExtension({
    location: 'navigator-view',
    id: 'navigator-snippets',
    title: i18nLazyString(UIStrings.snippets),
    commandPrompt: i18nLazyString(UIStrings.showSnippets),
    order: 6,
    persistence: 'permanent',
    loadView: async () => new (await import('./navigator/SourcesNavigator.ts')).SnippetsNavigatorView(),
  });
  registerViewExtension({
    location: 'drawer-view',
    id: 'sources.search-sources-tab',
    title: i18nLazyString(UIStrings.search),
    commandPrompt: i18nLazyString(UIStrings.showSearch),
    order: 7,
    persistence: 'closeable',
    loadView: async () => new (await import('./SearchSourcesView.ts')).SearchSourcesView(),
  });
  registerViewExtension({
    location: 'drawer-view',
    id: 'sources.quick',
    title: i18nLazyString(UIStrings.quickSource),
    commandPrompt: i18nLazyString(UIStrings.showQuickSource),
    order: 1000,
    persistence: 'closeable',
    // Unlike the search view above, this one is made by the panel, so opening the drawer tab
    // creates the panel first if need be.
    loadView: async () => (await loadPanel()).createQuickSourceView(),
  });
}

/**
 * The prefix typed into the quick open box picks the provider: '@' leads to the symbols of a file,
 * ':' to a line. The title comes in two halves, such as 'Go to' and 'Line', next to a full help
 * title.
 */
function registerQuickOpenProviders(): void {
  registerQuickOpenProvider({
    prefix: '@',
    iconName: 'symbol',
    provider: async () => new (await import('./quick_open/OutlineQuickOpen.ts')).OutlineQuickOpen(),
    helpTitle: i18nLazyString(UIStrings.goToSymbol),
    titlePrefix: i18nLazyString(UIStrings.goTo),
    titleSuggestion: i18nLazyString(UIStrings.symbol),
  });
  registerQuickOpenProvider({
    prefix: ':',
    iconName: 'colon',
    provider: async () => new (await import('./quick_open/GoToLineQuickOpen.ts')).GoToLineQuickOpen(),
    helpTitle: i18nLazyString(UIStrings.goToLine),
    titlePrefix: i18nLazyString(UIStrings.goTo),
    titleSuggestion: i18nLazyString(UIStrings.line),
  });
  registerQuickOpenProvider({
    prefix: '',
    iconName: 'document',
    provider: async () => new (await import('./quick_open/OpenFileQuickOpen.ts')).OpenFileQuickOpen(),
    helpTitle: i18nLazyString(UIStrings.openFile),
    titlePrefix: i18nLazyString(UIStrings.open),
    titleSuggestion: i18nLazyString(UIStrings.file),
  });
}

function registerRevealers(): void {
  // Waits for both modules and returns the first, since Promise.all keeps the order of its input
  // whichever import ends sooner. If either import fails, so does the loader.
  const load = async () => (await Promise.all([import('./revealers.ts'), loadPanelModule()]))[0];
  const destination = RevealerDestination.SOURCES_PANEL;
  registerRevealer({
    // The class here and the revealer loaded below must fit together: nothing else ties a
    // UILocation to the code that can show it.
    contextTypes: () => [UILocation],
    destination,
    loadRevealer: async () => new (await load()).UILocationRevealer(),
  });
  registerRevealer({
    contextTypes: () => [CSSLocation],
    destination,
    loadRevealer: async () => new (await load()).CSSLocationRevealer(),
  });
  registerRevealer({
    contextTypes: () => [UILocationRange],
    destination,
    loadRevealer: async () => new (await load()).UILocationRangeRevealer(),
  });
  registerRevealer({
    contextTypes: () => [Location],
    destination,
    loadRevealer: async () => new (await load()).DebuggerLocationRevealer(),
  });
  registerRevealer({
    contextTypes: () => [UISourceCode],
    destination,
    loadRevealer: async () => new (await load()).UISourceCodeRevealer(),
  });
  registerRevealer({
    contextTypes: () => [DebuggerPausedDetails],
    destination,
    loadRevealer: async () => new (await load()).DebuggerPausedDetailsRevealer(),
  });
  // Has no destination and skips the shared loader, because its revealer lives in the module of
  // the search view.
  registerRevealer({
    contextTypes: () => [SearchSources],
    loadRevealer: async () => new (await import('./SearchSourcesView.ts')).Revealer(),
  });
}
