import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {areVersions} from '#models/text_utils/editBetween.ts';
import {TextEdit, toText} from '#models/text_utils/TextEdit.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

interface Draft {
  /** The canonical id of the file. */
  id: string;
  saved: string;
  text: string;
  /** The script has come with another text. Nobody expects what was typed before to come back by itself. */
  isOutdated: boolean;
}

/** The setting with what windows had unsaved when they were left. The next window that can show a draft takes it. */
const DRAFTS = 'page-file-drafts';
/** In characters. The rest of the storage is for the other settings. */
const MAX_SIZE_OF_DRAFTS = 2_000_000;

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
  const stored = Settings.instance().createListSetting<Draft>(DRAFTS, {id: 'string', saved: 'string', text: 'string'});
  const storedIds = new Set(stored.get().map(({id}) => id));
  const keep = (file: UISourceCode, drafts = unsaved) => {
    // Snippets that have run are also files of the page, but `keepSnippetDrafts` knows what became of their text.
    const isKept = !file.contentType().isStyleSheet() && !file.url().startsWith('snippet://');
    if (file.project().type() === 'network' && file.isDirty() && isKept) {
      const id = file.canonicalScriptId();
      drafts.set(id, {id, saved: file.content(), text: file.workingCopy(), isOutdated: false});
    }
  };
  const restore = async (file: UISourceCode) => {
    const id = file.canonicalScriptId();
    if (file.project().type() !== 'network' || !(unsaved.has(id) || storedIds.has(id))) {
      return null;
    }
    await file.requestContentData();
    await PersistenceImpl.instance().whenDecided(file);
    const url = file.url();
    const own = unsaved.get(id);
    const kept = own ?? stored.reread().findLast(draft => draft.id === id);
    if (
      own &&
      (PersistenceImpl.instance().binding(file) || NetworkPersistenceManager.instance().storedFileForUrl(url))
    ) {
      // The file on the disk has kept its unsaved text itself.
      unsaved.delete(id);
    } else if (kept && !file.isDirty() && file.isPresent() && file.savedContent()) {
      const isSame = file.content() === kept.saved;
      // After a recording, the debugger finds all versions of a script again, beginning with the oldest. And a document
      // may only have given way to an error page.
      const [script] = DebuggerWorkspaceBinding.instance().scriptsForUISourceCode(file);
      kept.isOutdated ||= !isSame && file.contentType().isScript() && (!own || script?.wasFound === false);
      if (kept.isOutdated) {
        // Since then, another program may have come to the same address.
        const isVersion = own || areVersions(kept.saved, file.content());
        return isVersion ? TextEdit.between(toText(kept.saved), toText(kept.text)) : null;
      }
      if (isSame) {
        if (!unsaved.delete(id)) {
          stored.set(stored.get().filter(draft => draft !== kept));
        }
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
    storeDrafts(stored, [...drafts.values()]);
  });
  for (const file of storedIds.size ? workspace.uiSourceCodes() : []) {
    restored.set(file, restore(file));
  }
  return file => restored.get(file);
}

/** One by one, so that a large text for which the storage has no room doesn't cost the others. */
function storeDrafts(stored: Setting<Draft[]>, drafts: readonly Draft[]): void {
  const size = ({saved, text}: Draft) => saved.length + text.length;
  for (const draft of drafts.toSorted((a, b) => size(a) - size(b))) {
    // A window that the browser has brought back as it was leaves the same draft again.
    const others = stored.reread().filter(({id, text}) => id !== draft.id || text !== draft.text);
    let room = MAX_SIZE_OF_DRAFTS;
    const newestFirst = [draft, ...others.reverse()].filter(each => size(each) <= room && (room -= size(each)) >= 0);
    stored.set(newestFirst.reverse());
  }
}
