/*
 * Connects action ids with the sources view that is current in the context. Simple actions are
 * looked up in a table and run on that view, while switching between files of the same name works
 * out the next file first. Both delegates return whether they handled the action, and without a
 * current view they return false.
 */
import {naturalOrderComparator} from '#core/platform/StringUtilities.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {SourcesView} from './SourcesView.ts';

/** An action is handled unless it returns false. */
const ACTIONS: Readonly<Record<string, (view: SourcesView) => unknown>> = {
  'sources.close-all': view => view.editorContainer.closeAllFiles(),
  'sources.jump-to-previous-location': view => view.historyManager.rollback(),
  'sources.jump-to-next-location': view => view.historyManager.rollover(),
  'sources.next-editor-tab': view => view.editorContainer.selectNextTab(),
  'sources.previous-editor-tab': view => view.editorContainer.selectPrevTab(),
  'sources.close-editor-tab': view => view.onCloseEditorTab(),
  'sources.go-to-line': view => view.showGoToLineQuickOpen(),
  'sources.go-to-member': view => view.showOutlineQuickOpen(),
  'sources.save': view => view.save(),
  'sources.save-all': view => view.saveAll(),
};

export class ActionDelegate implements ActionDelegateInterface {
  handleAction(context: Context, actionId: string): boolean {
    const view = context.flavor(SourcesView);
    // Only an exact `false` counts as not handled; a function that returns nothing or a promise
    // has handled the action.
    return view !== null && actionId in ACTIONS && ACTIONS[actionId](view) !== false;
  }
}

/** Cycles through the files of one folder whose names differ only in their extension. */
export class SwitchFileActionDelegate implements ActionDelegateInterface {
  static nextFile(file: UISourceCode): UISourceCode | null {
    // Cuts off the last extension only and ignores case: "App.test.ts" becomes "app.test".
    const baseName = (other: UISourceCode) =>
      other
        .name()
        .replace(/\.[^.]*$/, '')
        .toLowerCase();
    const siblings = [...file.project().uiSourceCodes()]
      .filter(other => other.parentURL() === file.parentURL() && baseName(other) === baseName(file))
      .sort((a, b) => naturalOrderComparator(a.name(), b.name()));
    // The remainder leads from the last file back to the first: with app.css, app.html and app.js,
    // index 2 gives 3 % 3 = 0. A file without siblings gets itself, which the next line turns into
    // null.
    const next = siblings[(siblings.indexOf(file) + 1) % siblings.length];
    return next && next !== file ? next : null;
  }

  handleAction(context: Context): boolean {
    const view = context.flavor(SourcesView);
    const file = view?.currentUISourceCode();
    const next = file && SwitchFileActionDelegate.nextFile(file);
    if (next) {
      view?.showSourceLocation(next);
    }
    return Boolean(next);
  }
}
