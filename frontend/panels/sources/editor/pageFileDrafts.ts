import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

/**
 * Hands the unsaved text of the inspected page's files on when that page is loaded again. Unsaved style sheets already
 * act on the page, and a reload is how the user gets rid of them. The returned function tells when a file has got its
 * text, so that editors need not show another one before.
 */
export function keepPageFileDrafts(workspace: WorkspaceImpl): (file: UISourceCode) => Promise<void> | undefined {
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
