/*
 * Hands four find actions to a searchable view, which is looked up afresh for each action, so no
 * reference to a view is held between them.
 */
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import {SearchableView} from '#ui/legacy/views/SearchableView.ts';

/** Works the search bar around the focus, else that of the current panel. */
export class SearchActionDelegate implements ActionDelegate {
  handleAction(_context: Context, actionId: string): boolean {
    const view = SearchableView.fromElement(deepActiveElement(document)) ?? searchableViewOfPanel();
    switch (actionId) {
      case 'main.search-in-panel.find':
        // The view itself decides whether it handled the shortcut. With no view at all the answer
        // is false, as it is for an unknown id.
        return view?.handleFindShortcut() ?? false;
      case 'main.search-in-panel.cancel':
        return view?.handleCancelSearchShortcut() ?? false;
      case 'main.search-in-panel.find-next':
        return view?.handleFindNextShortcut() ?? false;
      case 'main.search-in-panel.find-previous':
        return view?.handleFindPreviousShortcut() ?? false;
    }
    return false;
  }
}

function searchableViewOfPanel(): SearchableView | null {
  const panel = InspectorView.instance().currentPanelDeprecated();
  // The check also covers the case of no current panel, because instanceof is false for null.
  return panel instanceof Panel ? panel.searchableView() : null;
}
