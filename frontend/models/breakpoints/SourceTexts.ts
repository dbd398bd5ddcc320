import {getWithDefault, Multimap} from '#core/platform/MapUtilities.ts';
import type {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {areVersions, editBetween} from '#models/text_utils/editBetween.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {Breakpoint} from './Breakpoint.ts';
import {type StoredBreakpoint, storageId} from './BreakpointStorage.ts';

interface SourceText {
  text: string;
  /** The target that ran it. */
  targetId: string;
  /** The text before, and its breakpoints by their present ids. Those whose lines were deleted may share one. */
  previous?: {text: string; records: Multimap<string, StoredBreakpoint>};
}

/**
 * Knows in which texts of original sources their breakpoints are set. A hot update or a reload may bring a new text, and
 * tells where the breakpoints belong in that.
 */
export class SourceTexts {
  readonly #binding: DebuggerWorkspaceBinding;
  readonly #texts = new Map<string, SourceText>();

  constructor(binding: DebuggerWorkspaceBinding) {
    this.#binding = binding;
  }

  /** To be called when a breakpoint is set in the file. */
  remember(file: UISourceCode): void {
    const newest = this.#newestText(file);
    if (newest && this.#texts.get(file.url())?.text !== newest.text) {
      this.#texts.set(file.url(), newest);
    }
  }

  /** Whether the file has a later text than that of its breakpoints. */
  isLater(file: UISourceCode): boolean {
    const known = this.#texts.get(file.url());
    const newest = known ? this.#newestText(file) : null;
    if (!known || !newest || newest.text === known.text) {
      return false;
    }
    // The inspector finds the scripts of all earlier texts when it connects, but stored breakpoints belong to the last. A
    // process that was started again has only one.
    const [{wasFound, debuggerModel, sourceURL}] = this.#binding.scriptsForUISourceCode(file);
    const isRestarted =
      !debuggerModel.target().targetManager().targetById(known.targetId) &&
      debuggerModel.scriptsForSourceURL(sourceURL).length === 1;
    return (!wasFound || isRestarted) && areVersions(known.text, newest.text);
  }

  /**
   * Compares the file's text with that of its breakpoints. The result takes the file's breakpoints and tells where those
   * belong whose lines have moved or changed, and which have come back with their lines. From then on, they are expected
   * to be set in the file's text.
   */
  async compare(
    file: UISourceCode,
  ): Promise<(breakpoints: Breakpoint[]) => {moves: Map<Breakpoint, StoredBreakpoint>; returned: StoredBreakpoint[]}> {
    const known = this.#texts.get(file.url());
    const newest = this.#newestText(file);
    const edit = known && newest ? await editBetween(known.text, newest.text) : undefined;
    return breakpoints => {
      const moves = new Map<Breakpoint, StoredBreakpoint>();
      const returned: StoredBreakpoint[] = [];
      if (!edit || !known || !newest || this.#texts.get(file.url()) !== known) {
        return {moves, returned};
      }
      // What comes back with the previous text, as after an undo, has its breakpoints again.
      const before = known.previous?.text === newest.text ? known.previous.records : undefined;
      const records = new Multimap<string, StoredBreakpoint>();
      const placed = new Map<string, StoredBreakpoint>();
      const keptLines = edit.keptLines();
      // If several meet at a line, the one that was set for its code stays.
      const isKept = ({storageState}: Breakpoint) => Number(keptLines.has(storageState.lineNumber));
      for (const breakpoint of breakpoints.toSorted((a, b) => isKept(b) - isKept(a))) {
        const state = breakpoint.storageState;
        const [own, ...others] = before?.get(breakpoint.breakpointStorageId()) ?? [];
        const {lineNumber, columnNumber} = own ?? edit.place(state);
        const hasMoved = lineNumber !== state.lineNumber || keptLines.get(lineNumber) !== lineNumber;
        const record = hasMoved ? {...state, lineNumber, columnNumber, resolvedState: undefined} : state;
        const id = storageId(record);
        const stays = getWithDefault(placed, id, () => record);
        if (hasMoved) {
          moves.set(breakpoint, stays);
        }
        records.set(id, state);
        returned.push(...others);
      }
      this.#texts.set(file.url(), {...newest, previous: {text: known.text, records}});
      return {moves, returned};
    };
  }

  /** The first one gives way to the other. If its line had been deleted, it still comes back with that. */
  merge(breakpoint: Breakpoint, other: Breakpoint): void {
    const records = this.#texts.get(breakpoint.url())?.previous?.records;
    for (const record of records?.get(breakpoint.breakpointStorageId()) ?? []) {
      records!.set(other.breakpointStorageId(), record);
    }
  }

  /** Null if the file isn't an original source, or if its source map doesn't contain the text. */
  #newestText(file: UISourceCode): SourceText | null {
    const [script] = file.contentType().isFromSourceMap() ? this.#binding.scriptsForUISourceCode(file) : [];
    const text = script?.sourceMap()?.embeddedContentByURL(file.url()) ?? null;
    return text === null ? null : {text, targetId: script.target().id()};
  }
}
