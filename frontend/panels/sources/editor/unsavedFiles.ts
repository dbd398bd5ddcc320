import {reveal} from '#core/common/registration/Revealer.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {isSnippetsProject} from '#panels/snippets/ScriptSnippetFileSystem.ts';

/** Has the browser ask before the page is left with unsaved files of a folder, and shows those files meanwhile. */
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

const OWN_DRAFTS = 'script-snippet-drafts';

/** What this window leaves unsaved in a snippet, and the saved text that it knows. */
interface OwnDraft {
  text: string;
  saved: string;
}

/**
 * Keeps the unsaved text of snippets across page loads. The desktop program reloads the page whenever an app connects
 * or leaves. That must not ask the user anything, nor lose text.
 */
export function keepSnippetDrafts(workspace: WorkspaceImpl): void {
  const drafts = Settings.instance().createSetting<Record<string, string>>('script-snippet-drafts', {});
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
  const stored = globalThis.window?.sessionStorage.getItem(OWN_DRAFTS);
  globalThis.window?.sessionStorage.removeItem(OWN_DRAFTS);
  return new Map(JSON.parse(stored ?? '[]') as Array<[string, OwnDraft]>);
}

/**
 * Hands the unsaved text of the page's files on when the page is loaded again. That of style sheets already acts on the
 * page, and a reload is how the user gets rid of it. The returned function tells when a file has got its text, so that
 * editors need not show another one before.
 */
export function keepUnsavedTextOfPage(workspace: WorkspaceImpl): (file: UISourceCode) => Promise<void> | undefined {
  const restored = new WeakMap<UISourceCode, Promise<void>>();
  const unsaved = new Map<string, {saved: string; text: string}>();
  const keep = (file: UISourceCode) => {
    if (file.project().type() === 'network' && file.isDirty() && !file.contentType().isStyleSheet()) {
      unsaved.set(file.canonicalScriptId(), {saved: file.content(), text: file.workingCopy()});
    }
  };
  const restore = async (file: UISourceCode) => {
    const id = file.canonicalScriptId();
    const kept = file.project().type() === 'network' && unsaved.get(id);
    if (!kept) {
      return;
    }
    await file.requestContentData();
    await PersistenceImpl.instance().whenDecided(file);
    const url = file.url();
    if (PersistenceImpl.instance().binding(file) || NetworkPersistenceManager.instance().storedFileForUrl(url)) {
      // The file on the disk has kept its unsaved text itself.
      unsaved.delete(id);
    } else if (!file.isDirty() && file.content() === kept.saved && file.isPresent() && unsaved.delete(id)) {
      file.setWorkingCopy(kept.text);
    }
  };
  workspace.addEventListener('UISourceCodeRemoved', ({data}) => keep(data));
  workspace.addEventListener('ProjectRemoved', ({data}) => [...data.uiSourceCodes()].forEach(keep));
  workspace.addEventListener('UISourceCodeAdded', ({data}) => restored.set(data, restore(data)));
  return file => restored.get(file);
}
