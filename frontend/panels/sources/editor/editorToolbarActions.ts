import type {ToolbarButton} from '#ui/legacy/Toolbar.ts';
import type {SourcesView} from './SourcesView.ts';

/** A button that stands before the current file's own toolbar items. */
export interface EditorToolbarAction {
  getOrCreateButton(sourcesView: SourcesView): ToolbarButton;
}

const registrations = new Set<() => EditorToolbarAction>();

export function registerEditorToolbarAction(action: () => EditorToolbarAction): void {
  registrations.add(action);
}

export function editorToolbarActions(): EditorToolbarAction[] {
  return [...registrations].map(action => action());
}
