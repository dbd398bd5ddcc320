import {RevealerDestination, registerRevealer} from '#core/common/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {conditions} from '#core/root/Runtime.ts';
import {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import {Location} from '#core/sdk/debugger/Location.ts';
import {UILocation, UILocationRange} from '#models/workspace/UILocation.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {registerProvider as registerQuickOpenProvider} from '#ui/legacy/components/quick_open/ProviderRegistration.ts';
import {registerLocationResolver, registerViewExtension} from '#ui/legacy/ViewRegistration.ts';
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
const text = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

const loadPanel = async () => (await loadPanelModule()).SourcesPanel.instance();

export function register(): void {
  registerViews();
  registerDebugger();
  registerActions();
  registerSettings();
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
    title: text(UIStrings.sources),
    commandPrompt: text(UIStrings.showSources),
    order: 30,
    loadView: loadPanel,
  });
  registerViewExtension({
    location: 'navigator-view',
    id: 'navigator-files',
    title: text(UIStrings.workspace),
    commandPrompt: text(UIStrings.showWorkspace),
    order: 3,
    persistence: 'permanent',
    condition: conditions.notSourcesHideAddFolder,
    loadView: async () => new (await import('./navigator/SourcesNavigator.ts')).FilesNavigatorView(),
  });
  registerViewExtension({
    location: 'navigator-view',
    id: 'navigator-snippets',
    title: text(UIStrings.snippets),
    commandPrompt: text(UIStrings.showSnippets),
    order: 6,
    persistence: 'permanent',
    loadView: async () => new (await import('./navigator/SourcesNavigator.ts')).SnippetsNavigatorView(),
  });
  registerViewExtension({
    location: 'drawer-view',
    id: 'sources.search-sources-tab',
    title: text(UIStrings.search),
    commandPrompt: text(UIStrings.showSearch),
    order: 7,
    persistence: 'closeable',
    loadView: async () => new (await import('./SearchSourcesView.ts')).SearchSourcesView(),
  });
  registerViewExtension({
    location: 'drawer-view',
    id: 'sources.quick',
    title: text(UIStrings.quickSource),
    commandPrompt: text(UIStrings.showQuickSource),
    order: 1000,
    persistence: 'closeable',
    loadView: async () => (await loadPanel()).createQuickSourceView(),
  });
}

function registerQuickOpenProviders(): void {
  registerQuickOpenProvider({
    prefix: '@',
    iconName: 'symbol',
    provider: async () => new (await import('./quick_open/OutlineQuickOpen.ts')).OutlineQuickOpen(),
    helpTitle: text(UIStrings.goToSymbol),
    titlePrefix: text(UIStrings.goTo),
    titleSuggestion: text(UIStrings.symbol),
  });
  registerQuickOpenProvider({
    prefix: ':',
    iconName: 'colon',
    provider: async () => new (await import('./quick_open/GoToLineQuickOpen.ts')).GoToLineQuickOpen(),
    helpTitle: text(UIStrings.goToLine),
    titlePrefix: text(UIStrings.goTo),
    titleSuggestion: text(UIStrings.line),
  });
  registerQuickOpenProvider({
    prefix: '',
    iconName: 'document',
    provider: async () => new (await import('./quick_open/OpenFileQuickOpen.ts')).OpenFileQuickOpen(),
    helpTitle: text(UIStrings.openFile),
    titlePrefix: text(UIStrings.open),
    titleSuggestion: text(UIStrings.file),
  });
}

function registerRevealers(): void {
  const load = async () => (await Promise.all([import('./revealers.ts'), loadPanelModule()]))[0];
  const destination = RevealerDestination.SOURCES_PANEL;
  registerRevealer({
    contextTypes: () => [UILocation],
    destination,
    loadRevealer: async () => new (await load()).UILocationRevealer(),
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
  registerRevealer({
    contextTypes: () => [SearchSources],
    loadRevealer: async () => new (await import('./SearchSourcesView.ts')).Revealer(),
  });
}
