/*
 * Registers the coverage view and its four actions without loading the code behind them. The view
 * module is imported when the view or an action delegate is first requested, and loadViewModule()
 * keeps it in viewModule for both. The actions that need an existing view look at that same
 * variable to find their context type.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {type ActionRegistration, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {isViewRegistered, registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  coverage: 'Coverage',
  showCoverage: 'Show Coverage',
  instrumentCoverage: 'Instrument coverage',
  stopInstrumentingCoverageAndShow: 'Stop instrumenting coverage and show results',
  startInstrumentingCoverageAnd: 'Start instrumenting coverage and reload page',
  clearCoverage: 'Clear coverage',
  exportCoverage: 'Export coverage',
} as const;
const str_ = i18n.registerUIStrings('panels/coverage/coverage-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

let viewModule: typeof import('./CoverageView.ts') | undefined;

async function loadViewModule() {
  // Calls that overlap may each reach the import, but the module system gives them the same
  // module. A failed import leaves the variable unset, so a later call tries again.
  viewModule ??= await import('./CoverageView.ts');
  return viewModule;
}

export function register(): void {
  registerViewExtension({
    id: 'coverage',
    location: 'drawer-view',
    title: i18nLazyString(UIStrings.coverage),
    commandPrompt: i18nLazyString(UIStrings.showCoverage),
    persistence: 'closeable',
    order: 100,
    loadView: async () => (await loadViewModule()).CoverageView.instance(),
  });
  // A function, because the class isn't known at registration. Until the module is loaded the list
  // is empty; afterwards it holds CoverageView.
  const contextTypes = () => (viewModule ? [viewModule.CoverageView] : []);
  const actions: ActionRegistration[] = [
    {
      actionId: 'coverage.toggle-recording',
      toggleable: true,
      iconClass: 'record-start',
      toggledIconClass: 'record-stop',
      toggleWithRedColor: true,
      options: [
        {value: true, title: i18nLazyString(UIStrings.instrumentCoverage)},
        {value: false, title: i18nLazyString(UIStrings.stopInstrumentingCoverageAndShow)},
      ],
    },
    {
      actionId: 'coverage.start-with-reload',
      iconClass: 'refresh',
      title: i18nLazyString(UIStrings.startInstrumentingCoverageAnd),
    },
    {actionId: 'coverage.clear', iconClass: 'clear', title: i18nLazyString(UIStrings.clearCoverage), contextTypes},
    {actionId: 'coverage.export', iconClass: 'download', title: i18nLazyString(UIStrings.exportCoverage), contextTypes},
  ];
  for (const action of actions) {
    registerActionExtension({
      category: 'PERFORMANCE',
      // A page may withdraw the view.
      condition: () => isViewRegistered('coverage'),
      // Each load creates a new delegate, while the module behind it is shared.
      loadActionDelegate: async () => new (await loadViewModule()).ActionDelegate(),
      ...action,
    });
  }
}
