import {Settings} from '#core/common/settings/Settings.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {areVersions} from '#models/text_utils/editBetween.ts';
import {TextEdit, toText} from '#models/text_utils/TextEdit.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {type Draft, type StoredDraft, storeDrafts, storedDraftShape, wholeDraft} from './storedDrafts.ts';

/** The setting with what windows had unsaved when they were left. The next window that can show a draft takes it. */
const DRAFTS = 'page-file-drafts';

/**
 * Hands the unsaved text of the inspected page's files on when that page or the inspector is loaded again, or when the
 * inspector is closed and opened again. Unsaved style sheets already act on the page, and a reload is how the user gets
 * rid of them. The returned function tells when a file has got its text, so that editors need not show another one
 * before. For a new version of a script, it gives what was typed into the old one.
 */
export function keepPageFileDrafts(
  workspace: WorkspaceImpl,
): (file: UISourceCode) => Promise<TextEdit | null> | undefined {
  const restored = new WeakMap<UISourceCode, Promise<TextEdit | null>>();
  /** What this window has typed into files that the page has left. */
  const unsaved = new Map<string, Draft>();
  const stored = Settings.instance().createListSetting<StoredDraft>(DRAFTS, storedDraftShape);
  const storedIds = new Set(stored.get().map(({id}) => id));
  const keep = (file: UISourceCode, drafts = unsaved) => {
    // Snippets that have run are also files of the page, but `keepSnippetDrafts` knows what became of their text.
    const isKept = !file.contentType().isStyleSheet() && !file.url().startsWith('snippet://');
    if (file.project().type() === 'network' && file.isDirty() && isKept) {
      const id = file.canonicalScriptId();
      drafts.set(id, {id, saved: file.content(), text: file.workingCopy(), isOutdated: false});
    }
  };
  const restoreOwn = (file: UISourceCode, draft: Draft) => {
    if (PersistenceImpl.instance().binding(file) || NetworkPersistenceManager.instance().storedFileForUrl(file.url())) {
      // The file on the disk has kept its unsaved text itself.
      unsaved.delete(draft.id);
      return null;
    }
    if (!showsSavedText(file)) {
      return null;
    }
    const isSame = file.content() === draft.saved;
    // After a recording, the debugger finds all versions of a script again, beginning with the oldest. And a document may
    // only have given way to an error page.
    const [script] = DebuggerWorkspaceBinding.instance().scriptsForUISourceCode(file);
    draft.isOutdated ||= !isSame && file.contentType().isScript() && script?.wasFound === false;
    if (draft.isOutdated) {
      return editOf(draft);
    }
    if (isSame) {
      unsaved.delete(draft.id);
      file.setWorkingCopy(draft.text);
    }
    return null;
  };
  const restoreStored = (file: UISourceCode) => {
    const kept = showsSavedText(file) && stored.reread().findLast(({id}) => id === file.canonicalScriptId());
    const draft = kept && wholeDraft(kept, file.content());
    if (!draft) {
      return null;
    }
    const isSame = file.content() === draft.saved;
    if (draft.isOutdated || (!isSame && file.contentType().isScript())) {
      // Since then, another program may have come to the same address.
      return areVersions(draft.saved, file.content()) ? editOf(draft) : null;
    }
    if (isSame) {
      stored.set(stored.get().filter(other => other !== kept));
      file.setWorkingCopy(draft.text);
    }
    return null;
  };
  const restore = async (file: UISourceCode) => {
    const id = file.canonicalScriptId();
    if (file.project().type() !== 'network' || !(unsaved.has(id) || storedIds.has(id))) {
      return null;
    }
    await file.requestContentData();
    await PersistenceImpl.instance().whenDecided(file);
    const own = unsaved.get(id);
    return own ? restoreOwn(file, own) : restoreStored(file);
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
    storeDrafts(stored, [...drafts.values()]);
  });
  for (const file of storedIds.size ? workspace.uiSourceCodes() : []) {
    restored.set(file, restore(file));
  }
  return file => restored.get(file);
}

const showsSavedText = (file: UISourceCode) => !file.isDirty() && file.isPresent() && file.savedContent() !== null;

const editOf = ({saved, text}: Draft): TextEdit => TextEdit.between(toText(saved), toText(text));
