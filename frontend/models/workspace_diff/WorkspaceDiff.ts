/*
 * Keeps the set of files whose content differs from their original, and hands out one diff object
 * per file. Events of the workspace and of persistence lead to a new check of the file concerned,
 * which either decides at once or compares the texts asynchronously. Both ways end in the same
 * marking step, which announces a status just when it changes. Removal of a file or its project
 * cancels the check, disposes the diff and clears the mark.
 */
import type {EventListener} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {type EventTypes as DiffEventTypes, type DiffResponse, UISourceCodeDiff} from './UISourceCodeDiff.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({ModifiedStatusChanged: 'ModifiedStatusChanged'});

export interface EventTypes {
  ModifiedStatusChanged: {uiSourceCode: UISourceCode; isModified: boolean};
}

type DiffListener = EventListener<DiffEventTypes, 'DiffChanged'>;

let instance: WorkspaceDiffImpl | undefined;

/**
 * The workspace and persistence singletons are read on creation, so they have to be set up before
 * the first call.
 */
export function workspaceDiff({forceNew = false} = {}): WorkspaceDiffImpl {
  if (!instance || forceNew) {
    instance = new WorkspaceDiffImpl(WorkspaceImpl.instance());
  }
  return instance;
}

/** Tracks which files the user has changed, and how. */
export class WorkspaceDiffImpl extends ObjectWrapper<EventTypes> {
  readonly #persistence = PersistenceImpl.instance();
  /**
   * Keyed weakly, so that a diff object doesn't keep its file alive.
   */
  readonly #diffs = new WeakMap<UISourceCode, UISourceCodeDiff>();
  /** Only the latest check of a file may change its status. */
  readonly #pendingChecks = new Map<UISourceCode, Promise<unknown>>();
  /**
   * A set keeps the order of insertion. A file that is reverted and then edited again moves to the
   * end.
   */
  readonly #modified = new Set<UISourceCode>();

  constructor(workspace: WorkspaceImpl) {
    super();
    workspace.addEventListener('WorkingCopyChanged', ({data}) => this.#updateModifiedState(data.uiSourceCode));
    workspace.addEventListener('WorkingCopyCommitted', ({data}) => this.#updateModifiedState(data.uiSourceCode));
    workspace.addEventListener('UISourceCodeAdded', ({data}) => this.#updateModifiedState(data));
    workspace.addEventListener('UISourceCodeRemoved', ({data}) => this.#removeUISourceCode(data));
    // The project still has its files during this event, so each of them can be cleaned up here.
    workspace.addEventListener('ProjectRemoved', ({data}) => {
      for (const uiSourceCode of data.uiSourceCodes()) {
        this.#removeUISourceCode(uiSourceCode);
      }
    });
    // Creating or removing a binding changes whether the file in the folder is tracked.
    for (const event of ['BindingCreated', 'BindingRemoved'] as const) {
      this.#persistence.addEventListener(event, ({data: {fileSystem}}) => {
        // A binding may also go away together with its file. A file that the workspace no longer
        // finds must not be marked again.
        if (workspace.uiSourceCode(fileSystem.project().id(), fileSystem.url()) === fileSystem) {
          void this.#updateModifiedState(fileSystem);
        }
      });
    }
    // Files that were there before the listeners were attached have sent their events already.
    for (const uiSourceCode of workspace.uiSourceCodes()) {
      void this.#updateModifiedState(uiSourceCode);
    }
  }

  /** In the order in which they were modified. */
  modifiedUISourceCodes(): UISourceCode[] {
    return [...this.#modified];
  }

  /**
   * Creates the diff on first use and returns the same object from then on, so listeners can be
   * removed again and a computed diff is shared between callers.
   */
  uiSourceCodeDiff(uiSourceCode: UISourceCode): UISourceCodeDiff {
    return getWithDefault(this.#diffs, uiSourceCode, () => new UISourceCodeDiff(uiSourceCode));
  }

  requestDiff(uiSourceCode: UISourceCode): Promise<DiffResponse | null> {
    return this.uiSourceCodeDiff(uiSourceCode).requestDiff();
  }

  subscribeToDiffChange(uiSourceCode: UISourceCode, listener: DiffListener, thisObject?: object): void {
    this.uiSourceCodeDiff(uiSourceCode).addEventListener('DiffChanged', listener, thisObject);
  }

  unsubscribeFromDiffChange(uiSourceCode: UISourceCode, listener: DiffListener, thisObject?: object): void {
    this.uiSourceCodeDiff(uiSourceCode).removeEventListener('DiffChanged', listener, thisObject);
  }

  requestOriginalContentForUISourceCode(uiSourceCode: UISourceCode): Promise<string | null> {
    return this.uiSourceCodeDiff(uiSourceCode).originalContent();
  }

  /** Does nothing if the original content can't be read. */
  async revertToOriginal(uiSourceCode: UISourceCode): Promise<void> {
    userMetrics.actionTaken(Action.RevisionApplied);
    const original = await this.uiSourceCodeDiff(uiSourceCode).original();
    // An edit in another panel doesn't load the file, which then couldn't tell that it is back at its first content.
    await uiSourceCode.requestContentData();
    if (original) {
      uiSourceCode.setContent(original.content, original.isEncoded);
    }
  }

  /** If a file in a folder is linked with a network file, only the network file is tracked. */
  #isTracked(uiSourceCode: UISourceCode): boolean {
    const type = uiSourceCode.project().type();
    return (
      type === 'network' || type === 'inspector' || (type === 'filesystem' && !this.#persistence.binding(uiSourceCode))
    );
  }

  /**
   * Up to the await this runs within the event's dispatch, so an unsaved edit is marked
   * immediately. Just the comparison of committed texts finishes later.
   */
  async #updateModifiedState(uiSourceCode: UISourceCode): Promise<void> {
    // Any new event makes a running check outdated, even if this call decides without starting
    // another.
    this.#pendingChecks.delete(uiSourceCode);
    const isTracked = this.#isTracked(uiSourceCode);
    // An untracked file, or one with neither unsaved edits nor commits, is unmodified without
    // reading any text.
    if (!isTracked || uiSourceCode.isDirty() || !uiSourceCode.hasCommits()) {
      this.#mark(uiSourceCode, isTracked && uiSourceCode.isDirty());
      return;
    }
    const check = Promise.all([
      this.requestOriginalContentForUISourceCode(uiSourceCode),
      uiSourceCode.requestContent(),
    ]);
    // Stored before waiting, so that a later event can replace or delete it.
    this.#pendingChecks.set(uiSourceCode, check);
    const [original, {content}] = await check;
    // The promise itself serves as the token. If an edit or a removal came in between, the entry
    // is gone or belongs to another check, and this result is dropped.
    if (this.#pendingChecks.get(uiSourceCode) === check) {
      this.#pendingChecks.delete(uiSourceCode);
      // A text that can't be read counts as unmodified, since there is nothing to compare.
      this.#mark(uiSourceCode, original !== null && content !== null && original !== content);
    }
  }

  #removeUISourceCode(uiSourceCode: UISourceCode): void {
    // Without this, a check that is still running could mark the file again after its removal.
    this.#pendingChecks.delete(uiSourceCode);
    // Looks up the diff without creating one. The disposed object stays in the map, so later
    // requests for this file get null.
    this.#diffs.get(uiSourceCode)?.dispose();
    this.#mark(uiSourceCode, false);
  }

  #mark(uiSourceCode: UISourceCode, isModified: boolean): void {
    // Repeated results are silent: editing, then committing a text that differs from the original
    // reports true once.
    if (isModified !== this.#modified.has(uiSourceCode)) {
      this.#modified[isModified ? 'add' : 'delete'](uiSourceCode);
      this.dispatchEventToListeners('ModifiedStatusChanged', {uiSourceCode, isModified});
    }
  }
}
