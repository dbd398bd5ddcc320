import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {TextEdit, toText} from '#models/text_utils/TextEdit.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

interface Draft {
  saved: string;
  text: string;
  /** The script has come with another text. Nobody expects what was typed before to come back by itself. */
  isOutdated: boolean;
}

/** In the window's session storage: the drafts that it had when it was left. */
const DRAFTS = 'page-file-drafts';

/**
 * Hands the unsaved text of the inspected page's files on when that page or the inspector is loaded again. Unsaved style
 * sheets already act on the page, and a reload is how the user gets rid of them. The returned function tells when a file
 * has got its text, so that editors need not show another one before. For a new version of a script, it gives what was
 * typed into the old one.
 */
export function keepPageFileDrafts(
  workspace: WorkspaceImpl,
): (file: UISourceCode) => Promise<TextEdit | null> | undefined {
  const restored = new WeakMap<UISourceCode, Promise<TextEdit | null>>();
  const unsaved = takeDrafts();
  const keep = (file: UISourceCode, drafts = unsaved) => {
    if (file.project().type() === 'network' && file.isDirty() && !file.contentType().isStyleSheet()) {
      drafts.set(file.canonicalScriptId(), {saved: file.content(), text: file.workingCopy(), isOutdated: false});
    }
  };
  const restore = async (file: UISourceCode) => {
    const id = file.canonicalScriptId();
    const kept = file.project().type() === 'network' && unsaved.get(id);
    if (!kept) {
      return null;
    }
    await file.requestContentData();
    await PersistenceImpl.instance().whenDecided(file);
    const url = file.url();
    if (PersistenceImpl.instance().binding(file) || NetworkPersistenceManager.instance().storedFileForUrl(url)) {
      // The file on the disk has kept its unsaved text itself.
      unsaved.delete(id);
    } else if (!file.isDirty() && file.isPresent() && file.savedContent()) {
      const isSame = file.content() === kept.saved;
      // After a recording, the debugger finds all versions of a script again, beginning with the oldest. And a document
      // may only have given way to an error page.
      const [script] = DebuggerWorkspaceBinding.instance().scriptsForUISourceCode(file);
      kept.isOutdated ||= !isSame && script?.wasFound === false && file.contentType().isScript();
      if (kept.isOutdated) {
        return TextEdit.between(toText(kept.saved), toText(kept.text));
      }
      if (isSame && unsaved.delete(id)) {
        file.setWorkingCopy(kept.text);
      }
    }
    return null;
  };
  workspace.addEventListener('UISourceCodeRemoved', ({data}) => keep(data));
  workspace.addEventListener('ProjectRemoved', ({data}) => {
    for (const file of data.uiSourceCodes()) {
      keep(file);
    }
  });
  workspace.addEventListener('UISourceCodeAdded', ({data}) => restored.set(data, restore(data)));
  window.addEventListener('pagehide', () => {
    const drafts = new Map(unsaved);
    for (const file of workspace.uiSourceCodes()) {
      keep(file, drafts);
    }
    storeDrafts(drafts);
  });
  for (const file of unsaved.size ? workspace.uiSourceCodes() : []) {
    restored.set(file, restore(file));
  }
  return file => restored.get(file);
}

function takeDrafts(): Map<string, Draft> {
  const stored = sessionStorage.getItem(DRAFTS) ?? '[]';
  sessionStorage.removeItem(DRAFTS);
  return new Map(JSON.parse(stored) as Array<[string, Draft]>);
}

/** The storage holds some megabytes. If that isn't enough, the largest files are left out. */
function storeDrafts(drafts: ReadonlyMap<string, Draft>): void {
  const sorted = [...drafts].sort(([, a], [, b]) => a.text.length - b.text.length);
  for (; sorted.length; sorted.pop()) {
    try {
      sessionStorage.setItem(DRAFTS, JSON.stringify(sorted));
      return;
    } catch (error) {
      console.warn(error);
    }
  }
}
