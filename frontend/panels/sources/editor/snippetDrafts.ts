import {Settings} from '#core/common/settings/Settings.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {isSnippetsProject} from '#panels/snippets/ScriptSnippetFileSystem.ts';

/** The setting with the drafts of all windows. */
const DRAFTS = 'script-snippet-drafts';
/** In the window's session storage: the drafts that it had when it was left. */
const OWN_DRAFTS = 'script-snippet-drafts-of-window';

/** What this window leaves unsaved in a snippet, and the saved text that it knows. */
interface OwnDraft {
  text: string;
  saved: string;
}

/**
 * Keeps the unsaved text of snippets across reloads of the inspector. The desktop program reloads it whenever an app
 * connects or leaves. That must not ask the user anything, nor lose text.
 */
export function keepSnippetDrafts(workspace: WorkspaceImpl): void {
  const drafts = Settings.instance().createSetting<Record<string, string>>(DRAFTS, {});
  const store = (url: string, text?: string) => {
    // Another window may have stored drafts of its own.
    const {[url]: stored, ...others} = drafts.reread();
    if (stored !== text) {
      drafts.set(text === undefined ? others : {...others, [url]: text});
    }
  };
  const update = (file: UISourceCode) => {
    if (isSnippetsProject(file.project())) {
      store(file.url(), file.isDirty() ? file.workingCopy() : undefined);
    }
  };
  // Another window that edits or saves the same snippet replaces or removes its draft.
  const ownDrafts = takeOwnDrafts();
  globalThis.window?.addEventListener('pagehide', () => {
    const unsaved = workspace
      .uiSourceCodesForProjectType('filesystem')
      .filter(file => file.isDirty() && isSnippetsProject(file.project()))
      .map((file): [string, OwnDraft] => [file.url(), {text: file.workingCopy(), saved: file.content()}]);
    sessionStorage.setItem(OWN_DRAFTS, JSON.stringify(unsaved));
  });
  const restore = async (file: UISourceCode) => {
    const own = ownDrafts.get(file.url());
    if ((!own && drafts.get()[file.url()] === undefined) || !isSnippetsProject(file.project())) {
      return;
    }
    ownDrafts.delete(file.url());
    await file.requestContentData();
    const draft = own?.text ?? drafts.get()[file.url()];
    if (draft !== undefined && !file.isDirty()) {
      file.setWorkingCopy(draft);
      if (own && own.saved !== file.content()) {
        await file.offerSavedContent();
      }
    }
  };
  workspace.addEventListener('WorkingCopyChanged', ({data}) => update(data.uiSourceCode));
  workspace.addEventListener('WorkingCopyCommitted', ({data}) => update(data.uiSourceCode));
  workspace.addEventListener('UISourceCodeRenamed', ({data}) => {
    store(data.oldURL);
    update(data.uiSourceCode);
  });
  workspace.addEventListener('UISourceCodeRemoved', ({data: file}) => {
    if (isSnippetsProject(file.project())) {
      store(file.url());
    }
  });
  workspace.addEventListener('UISourceCodeAdded', ({data}) => void restore(data));
  for (const file of workspace.uiSourceCodesForProjectType('filesystem')) {
    void restore(file);
  }
}

function takeOwnDrafts(): Map<string, OwnDraft> {
  const storage = globalThis.window?.sessionStorage;
  // An earlier version, which had one name for both, may have left the window. Then its entry is the newer one.
  const stored = storage?.getItem(DRAFTS) ?? storage?.getItem(OWN_DRAFTS);
  storage?.removeItem(DRAFTS);
  storage?.removeItem(OWN_DRAFTS);
  return new Map(JSON.parse(stored ?? '[]') as Array<[string, OwnDraft]>);
}
