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

/**
 * Hands the unsaved text of the inspected page's files on when that page is loaded again. Unsaved style sheets already
 * act on the page, and a reload is how the user gets rid of them. The returned function tells when a file has got its
 * text, so that editors need not show another one before. For a new version of a script, it gives what was typed into
 * the old one.
 */
export function keepPageFileDrafts(
  workspace: WorkspaceImpl,
): (file: UISourceCode) => Promise<TextEdit | null> | undefined {
  const restored = new WeakMap<UISourceCode, Promise<TextEdit | null>>();
  const unsaved = new Map<string, Draft>();
  const keep = (file: UISourceCode) => {
    if (file.project().type() === 'network' && file.isDirty() && !file.contentType().isStyleSheet()) {
      unsaved.set(file.canonicalScriptId(), {saved: file.content(), text: file.workingCopy(), isOutdated: false});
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
  workspace.addEventListener('ProjectRemoved', ({data}) => [...data.uiSourceCodes()].forEach(keep));
  workspace.addEventListener('UISourceCodeAdded', ({data}) => restored.set(data, restore(data)));
  return file => restored.get(file);
}
