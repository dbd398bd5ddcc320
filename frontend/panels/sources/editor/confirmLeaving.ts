import {reveal} from '#core/common/registration/Revealer.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {isSnippetsProject} from '#panels/snippets/ScriptSnippetFileSystem.ts';

/** Has the browser ask before the inspector is left with unsaved files of a folder, and shows those files meanwhile. */
export function confirmLeavingUnsavedFiles(workspace: WorkspaceImpl): void {
  const onBeforeUnload = (event: BeforeUnloadEvent) => {
    if (event.defaultPrevented || event.returnValue) {
      return;
    }
    const unsaved = workspace
      .uiSourceCodesForProjectType('filesystem')
      .filter(file => file.isDirty() && !isSnippetsProject(file.project()));
    for (const file of unsaved) {
      event.preventDefault();
      void reveal(file);
    }
  };
  window.addEventListener('beforeunload', onBeforeUnload, true);
}
