/*
 * Registers the Changes view for the drawer and two actions on the current file, without loading
 * the code behind them. `register` hands over descriptions whose callbacks import the view module
 * on first use. The module is then kept in a variable that the view, the action delegates and the
 * context check share.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  changes: 'Changes',
  showChanges: 'Show Changes',
  revertAllChangesToCurrentFile: 'Revert all changes to current file',
  copyAllChangesFromCurrentFile: 'Copy all changes from current file',
} as const;
const str_ = i18n.registerUIStrings('panels/changes/changes-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * Stays undefined until the first import is done, which `contextTypes` below relies on.
 */
let viewModule: typeof import('./ChangesView.ts') | undefined;

/**
 * Calls that overlap during the first import may each import, but the module system gives them the
 * same module.
 */
async function loadViewModule() {
  viewModule ??= await import('./ChangesView.ts');
  return viewModule;
}

export function register(): void {
  registerViewExtension({
    id: 'changes.changes',
    location: 'drawer-view',
    title: i18nLazyString(UIStrings.changes),
    commandPrompt: i18nLazyString(UIStrings.showChanges),
    persistence: 'closeable',
    loadView: async () => new (await loadViewModule()).ChangesView(),
  });
  for (const [actionId, title, iconClass] of [
    ['changes.revert', UIStrings.revertAllChangesToCurrentFile, 'undo'],
    ['changes.copy', UIStrings.copyAllChangesFromCurrentFile, 'copy'],
  ]) {
    registerActionExtension({
      actionId,
      category: 'CHANGES',
      title: i18nLazyString(title),
      iconClass,
      // This callback answers synchronously and so can't import the class. Until the module is
      // loaded, it gives an empty list.
      contextTypes: () => (viewModule ? [viewModule.ChangesView] : []),
      loadActionDelegate: async () => new (await loadViewModule()).ActionDelegate(),
    });
  }
}
