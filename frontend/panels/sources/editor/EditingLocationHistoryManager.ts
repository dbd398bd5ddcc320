/*
 * Keeps a list of cursor places and an index into it, so that one can step back and forth. Editor
 * updates feed the list: edits shift the stored offsets, and jumps add a place behind the index.
 * Stepping moves the index and asks the viewer to show the place there. That can move the cursor
 * in turn, so a shared flag keeps such moves out of the list.
 */
import type {ViewUpdate} from '@codemirror/view';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {UISourceCodeFrame} from './UISourceCodeFrame.ts';

const HISTORY_DEPTH = 20;
const JUMPS = ['select.pointer', 'select.reveal', 'select.search'];

interface EditingLocationRecord {
  readonly projectId: string;
  readonly url: string;
  /** An offset in the editor's document. */
  position: number;
}

interface LocationViewer {
  showSourceLocation(file: UISourceCode, position: number, omitFocus: boolean, omitHighlight: boolean): void;
}

function matches(entry: EditingLocationRecord, file: UISourceCode): boolean {
  return entry.url === file.url() && entry.projectId === file.project().id();
}

/** The places that the cursor has jumped to, for going back and forth between them. */
export class EditingLocationHistoryManager {
  readonly #viewer: LocationViewer;
  #entries: EditingLocationRecord[] = [];
  /**
   * -1 means that no entry is current, as before the first jump.
   */
  #current = -1;
  #isRevealing = false;

  constructor(viewer: LocationViewer) {
    this.#viewer = viewer;
  }

  trackSourceFrameCursorJumps(frame: UISourceCodeFrame): void {
    frame.addEventListener('EditorUpdate', ({data}) => this.#onEditorUpdate(data, frame.uiSourceCode()));
  }

  #onEditorUpdate({docChanged, changes, startState, state, transactions}: ViewUpdate, file: UISourceCode): void {
    if (docChanged) {
      for (const entry of this.#entries.filter(entry => matches(entry, file))) {
        // The whole text may have been replaced by a shorter one, in which the old position doesn't exist.
        entry.position = changes.mapPos(Math.min(entry.position, changes.length));
      }
    }
    const [before, after] = [startState.selection.main, state.selection.main];
    const isJump = transactions.some(transaction => JUMPS.some(event => transaction.isUserEvent(event)));
    if (this.#isRevealing || !isJump || before.anchor === after.anchor) {
      return;
    }
    // Refreshes the place being left, so that going back leads to where the cursor was just before
    // the jump, even if it had wandered since the last one.
    this.updateCurrentState(file, before.head);
    const entry = {projectId: file.project().id(), url: file.url(), position: after.head};
    // Drops the places ahead of the index, then the oldest beyond the limit. With 20 places and
    // the last one current, a 21st pushes out the first, and the index stays 19.
    this.#entries = [...this.#entries.slice(0, this.#current + 1), entry].slice(-HISTORY_DEPTH);
    this.#current = this.#entries.length - 1;
  }

  updateCurrentState(file: UISourceCode, position: number): void {
    const entry = this.#entries[this.#current];
    if (!this.#isRevealing && entry && matches(entry, file)) {
      entry.position = position;
    }
  }

  rollback(): void {
    if (this.#current > 0) {
      this.#reveal(this.#entries[--this.#current]);
    }
  }

  rollover(): void {
    if (this.#current < this.#entries.length - 1) {
      this.#reveal(this.#entries[++this.#current]);
    }
  }

  #reveal({projectId, url, position}: EditingLocationRecord): void {
    const file = WorkspaceImpl.instance().uiSourceCode(projectId, url);
    if (!file) {
      return;
    }
    this.#isRevealing = true;
    try {
      this.#viewer.showSourceLocation(file, position, false, true);
    } finally {
      this.#isRevealing = false;
    }
  }

  removeHistoryForSourceCode(file: UISourceCode): void {
    // Counts the matching places up to the index before they go. With files A, B, A, B and index
    // 2, removing A takes off 2, and index 0 is the B that stood before.
    this.#current -= this.#entries.slice(0, this.#current + 1).filter(entry => matches(entry, file)).length;
    this.#entries = this.#entries.filter(entry => !matches(entry, file));
  }
}
