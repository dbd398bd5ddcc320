/*
 * Joins the breakpoint manager, the pause settings and the current pause into snapshots that a
 * pane can draw, sent out as DataChanged events. Changes in any of these sources call update(),
 * which runs one snapshot after another. Each entry of a snapshot is tied to the breakpoint
 * locations behind it, so user actions must pass back the very entry object they were given. The
 * collapsed files are kept in a setting, which building a snapshot can change too.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {Breakpoint} from '#models/breakpoints/Breakpoint.ts';
import {type BreakpointLocation, BreakpointManager, Events} from '#models/breakpoints/BreakpointManager.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {WasmDisassembly} from '#models/text_utils/WasmDisassembly.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {ContextFlavorListener} from '#ui/legacy/actions/ContextFlavorListener.ts';

export type BreakpointEntryStatus = 'ENABLED' | 'DISABLED' | 'INDETERMINATE';
export type BreakpointEntryKind = 'REGULAR_BREAKPOINT' | 'CONDITIONAL_BREAKPOINT' | 'LOGPOINT';

/** One row: a place that holds one breakpoint or several. */
export interface BreakpointEntry {
  /**
   * Storage ID of the first breakpoint in the row.
   */
  id: string;
  location: string;
  codeSnippet: string;
  isHit: boolean;
  status: BreakpointEntryStatus;
  type: BreakpointEntryKind;
  /** The condition or the log message. */
  hoverText?: string;
}

export interface BreakpointFileGroup {
  url: string;
  name: string;
  /** Whether its breakpoints can have conditions. */
  editable: boolean;
  /**
   * Taken from the stored collapsed files. A file not listed there is expanded.
   */
  expanded: boolean;
  breakpointItems: BreakpointEntry[];
}

export interface BreakpointsPaneData {
  breakpointsActive: boolean;
  pauseOnUncaughtExceptions: boolean;
  pauseOnCaughtExceptions: boolean;
  groups: BreakpointFileGroup[];
}

let instance: BreakpointsSidebarController | undefined;

/** Makes snapshots of all breakpoints for the Breakpoints pane, and does what the user asks for there. */
export class BreakpointsSidebarController
  extends ObjectWrapper<{DataChanged: BreakpointsPaneData}>
  implements ContextFlavorListener
{
  readonly #manager = BreakpointManager.instance();
  readonly #active = moduleSetting<boolean>('breakpoints-active');
  readonly #pauseOnUncaught = moduleSetting<boolean>('pause-on-uncaught-exception');
  readonly #pauseOnCaught = moduleSetting<boolean>('pause-on-caught-exception');
  readonly #collapsedSetting = Settings.instance().createListSetting<string>('collapsed-files', 'string');
  readonly #collapsed = new Set(this.#collapsedSetting.get());
  /**
   * Keyed by the entry object itself, so a copy of an entry isn't found. The weak keys let the
   * locations of old snapshots go along with their entries.
   */
  readonly #locationsOfEntry = new WeakMap<BreakpointEntry, BreakpointLocation[]>();
  /**
   * Set while an edit that began with the pane's edit button is open, so that
   * breakpointEditFinished() can tell it from other edits.
   */
  #editedFromButton: Breakpoint | null = null;
  #isUpdateRequested = false;
  #isUpdating = false;

  private constructor() {
    super();
    const update = () => void this.update();
    this.#manager.addEventListener(Events.BreakpointAdded, ({data: {breakpoint, uiLocation}}) => {
      // A breakpoint the user has just set should be visible, so its file is expanded. Those of
      // other origins leave a collapsed file as it is.
      if (breakpoint.origin === 'USER_ACTION') {
        this.expandedStateChanged(uiLocation.uiSourceCode.url(), true);
      }
      update();
    });
    this.#manager.addEventListener(Events.BreakpointRemoved, ({data: {breakpoint, uiLocation}}) => {
      const url = uiLocation.uiSourceCode.url();
      const isInFile = (other: BreakpointLocation) => other.uiLocation.uiSourceCode.url() === url;
      // Once the last breakpoint of a collapsed file is removed, its URL leaves the setting.
      // Otherwise the list would keep files without breakpoints, and the next breakpoint there
      // could start out hidden. Locations that vanish while the breakpoint itself still exists
      // don't count.
      if (breakpoint.isRemoved && this.#collapsed.has(url) && !this.#manager.allBreakpointLocations().some(isInFile)) {
        this.expandedStateChanged(url, true);
      }
      update();
    });
    this.#manager.edits.addEventListener('Changed', ({data: file}) => {
      // Rows show code, so an edit matters just for files that have breakpoints.
      if (this.#manager.breakpointLocationsForUISourceCode(file).length) {
        update();
      }
    });
    for (const setting of [this.#active, this.#pauseOnUncaught, this.#pauseOnCaught]) {
      setting.addChangeListener(update);
    }
    TargetManager.instance().observeTargets({targetAdded: update, targetRemoved: update});
  }

  static instance({forceNew = false} = {}): BreakpointsSidebarController {
    if (!instance || forceNew) {
      instance = new BreakpointsSidebarController();
    }
    return instance;
  }

  static removeInstance(): void {
    instance = undefined;
  }

  /**
   * Which row is hit depends on the current pause, so a new context needs a new snapshot.
   */
  flavorChanged(): void {
    void this.update();
  }

  /** Makes one snapshot at a time. All requests that arrive meanwhile share the next one. */
  async update(): Promise<void> {
    this.#isUpdateRequested = true;
    // The running loop will serve this request. This call therefore resolves before the snapshot
    // that it asked for is sent.
    if (this.#isUpdating) {
      return;
    }
    this.#isUpdating = true;
    while (this.#isUpdateRequested) {
      // Must be reset before the wait: a request that comes during the snapshot sets it again and
      // causes one more round. Three requests in that time still make one extra snapshot.
      this.#isUpdateRequested = false;
      try {
        this.dispatchEventToListeners('DataChanged', await this.getUpdatedBreakpointViewData());
      } catch (error) {
        console.error(error);
      }
    }
    this.#isUpdating = false;
  }

  // ---- The snapshot

  async getUpdatedBreakpointViewData(): Promise<BreakpointsPaneData> {
    // Sorting comes before grouping because Map.groupBy keeps the order in which it meets the
    // items. Rows and file groups thus come out in sorted order.
    const locations = this.#manager
      .allBreakpointLocations()
      // While a source map is loading, its script has a placeholder of the type "service".
      .filter(({uiLocation}) => !['debugger', 'service'].includes(uiLocation.uiSourceCode.project().type()))
      .sort((a, b) => a.uiLocation.compareTo(b.uiLocation));
    // A file that several targets have loaded has a location in each; these share a row.
    const rows = [...Map.groupBy(locations, ({uiLocation}) => placeOf(uiLocation)).values()];
    // Tells which rows share a line. With breakpoints at columns 4 and 20 of one line, both rows
    // ask for a location text that includes the column.
    const rowsByLine = Map.groupBy(rows, ([{uiLocation}]) => lineOf(uiLocation));
    // Promise.all keeps the order of its input, so the snippet at an index belongs to the row at
    // the same index.
    const [pausedAt, ...snippets] = await Promise.all([
      this.#pausedPlace(),
      ...rows.map(([{uiLocation}]) => this.#codeAt(uiLocation)),
    ]);
    const details = Context.instance().flavor(DebuggerPausedDetails);
    const hit = details ? this.#manager.hitBreakpoints(details) : [];

    const groups = new Map<string, BreakpointFileGroup>();
    for (const [index, row] of rows.entries()) {
      const [{breakpoint, uiLocation}] = row;
      const file = uiLocation.uiSourceCode;
      const sharesLine = rowsByLine.get(lineOf(uiLocation))!.length > 1;
      const entry: BreakpointEntry = {
        id: breakpoint.breakpointStorageId(),
        location: uiLocation.lineAndColumnText(sharesLine) ?? '',
        codeSnippet: snippets[index],
        isHit: placeOf(uiLocation) === pausedAt || row.some(({breakpoint}) => hit.includes(breakpoint)),
        ...stateOf(row.map(({breakpoint}) => breakpoint)),
      };
      // Every entry must be registered here, or the actions below throw for it.
      this.#locationsOfEntry.set(entry, row);
      // Opens a collapsed file when the program stops at one of its breakpoints. This also changes
      // the stored setting, so the file stays open after the program resumes.
      if (entry.isHit) {
        this.expandedStateChanged(file.url(), true);
      }
      const group = getWithDefault(groups, file.canonicalScriptId(), () => ({
        url: file.url(),
        name: file.displayName(),
        editable: this.#manager.supportsConditionalBreakpoints(file),
        expanded: true,
        breakpointItems: [],
      }));
      // Set again for each row, since a hit further down the file may have expanded it after the
      // group was made.
      group.expanded = !this.#collapsed.has(file.url());
      group.breakpointItems.push(entry);
    }
    return {
      breakpointsActive: this.#active.get(),
      pauseOnUncaughtExceptions: this.#pauseOnUncaught.get(),
      pauseOnCaughtExceptions: this.#pauseOnCaught.get(),
      groups: [...groups.values()],
    };
  }

  async #codeAt(location: UILocation): Promise<string> {
    // Unsaved or pending text from the edits takes precedence. The comparison with undefined
    // matters: a line edited to be empty is a valid result and must not fall back on the old
    // content.
    const edited = this.#manager.edits.lineText(location.uiSourceCode, location.lineNumber);
    return edited === undefined ? codeAt(location) : relevantPart(edited, location);
  }

  async #pausedPlace(): Promise<string> {
    const top = Context.instance().flavor(DebuggerPausedDetails)?.callFrames[0];
    const location = top && (await this.#manager.debuggerWorkspaceBinding.rawLocationToUILocation(top.location()));
    // The empty string stands for no pause or no known location. It equals no row's place, because
    // a place contains colons.
    return location ? placeOf(location) : '';
  }

  // ---- What the user does

  #locationsOf(entry: BreakpointEntry): BreakpointLocation[] {
    const locations = this.#locationsOfEntry.get(entry);
    if (!locations) {
      // Reached for entries that the caller built or copied, since these have no locations.
      throw new Error('The entry is not of a snapshot.');
    }
    return locations;
  }

  /**
   * Applies to all breakpoints in the row, so a row with mixed states becomes uniform.
   */
  breakpointStateChanged(entry: BreakpointEntry, enabled: boolean): void {
    for (const {breakpoint} of this.#locationsOf(entry)) {
      breakpoint.setEnabled(enabled);
    }
  }

  breakpointsRemoved(entries: BreakpointEntry[]): void {
    for (const {breakpoint} of entries.flatMap(entry => this.#locationsOf(entry))) {
      void breakpoint.remove(false);
    }
  }

  async breakpointEdited(entry: BreakpointEntry, editButtonClicked: boolean): Promise<void> {
    const [location] = this.#locationsOf(entry);
    // Noted before revealing, so that it is in place when the edit finishes. An edit that began in
    // another way clears an earlier note.
    this.#editedFromButton = editButtonClicked ? location.breakpoint : null;
    await reveal(location);
  }

  breakpointEditFinished(breakpoint: Breakpoint | null, edited: boolean): void {
    // The check for null is needed because #editedFromButton is null too when no such edit is
    // open.
    if (breakpoint && breakpoint === this.#editedFromButton) {
      if (edited) {
        userMetrics.actionTaken(Action.BreakpointConditionEditedFromSidebar);
      }
      this.#editedFromButton = null;
    }
  }

  async jumpToSource(entry: BreakpointEntry): Promise<void> {
    await reveal(this.#locationsOf(entry)[0].uiLocation);
  }

  expandedStateChanged(url: string, expanded: boolean): void {
    // Does nothing if the file is already in the wanted state, which avoids writing the setting
    // for each hit row. The two sides differ exactly then: a file absent from the set is expanded,
    // one in it is collapsed.
    if (this.#collapsed.has(url) !== expanded) {
      return;
    }
    if (expanded) {
      this.#collapsed.delete(url);
    } else {
      this.#collapsed.add(url);
    }
    this.#collapsedSetting.set([...this.#collapsed]);
  }

  setPauseOnUncaughtExceptions(value: boolean): void {
    this.#pauseOnUncaught.set(value);
  }

  setPauseOnCaughtExceptions(value: boolean): void {
    this.#pauseOnCaught.set(value);
  }
}

/**
 * Uses the canonical script ID, so that locations from different targets can match when they
 * belong to the same script.
 */
function lineOf({uiSourceCode, lineNumber}: UILocation): string {
  return `${uiSourceCode.canonicalScriptId()}:${lineNumber}`;
}

function placeOf(location: UILocation): string {
  return `${lineOf(location)}:${location.columnNumber}`;
}

/**
 * Expects at least one breakpoint. With 2 of 3 enabled the status is INDETERMINATE, with none it
 * is DISABLED. The first breakpoint that has a condition decides the type and the hover text for
 * the whole row.
 */
function stateOf(breakpoints: Breakpoint[]): Pick<BreakpointEntry, 'status' | 'type' | 'hoverText'> {
  const enabled = breakpoints.filter(breakpoint => breakpoint.enabled()).length;
  const status = enabled === breakpoints.length ? 'ENABLED' : enabled ? 'INDETERMINATE' : 'DISABLED';
  const special = breakpoints.find(breakpoint => breakpoint.condition());
  return special
    ? {status, type: special.isLogpoint() ? 'LOGPOINT' : 'CONDITIONAL_BREAKPOINT', hoverText: special.condition()}
    : {status, type: 'REGULAR_BREAKPOINT'};
}

/** Beyond this column the line is minified code, and the row shows the code at the breakpoint, not the line's start. */
const FAR_COLUMN = 80;

/**
 * At column 80 the whole line is still returned; at column 300 the text starts at its 301st
 * character. A location without a column counts as column 0.
 */
function relevantPart(lineText: string, {columnNumber = 0}: UILocation): string {
  return lineText.slice(columnNumber > FAR_COLUMN ? columnNumber : 0);
}

/** Empty when the text isn't available. A WebAssembly module isn't disassembled just for this. */
async function codeAt(location: UILocation): Promise<string> {
  const {uiSourceCode, lineNumber, columnNumber = 0} = location;
  const content = await uiSourceCode.requestContentData({cachedWasmOnly: true});
  if (content instanceof WasmDisassembly) {
    // For WebAssembly the column is a bytecode offset into the module, so it has to be mapped to a
    // line of the disassembly first. An offset without a line gives an empty snippet.
    return content.lines[content.bytecodeOffsetToLineNumber(columnNumber)] ?? '';
  }
  if (ContentData.isError(content) || !content.isTextContent) {
    return '';
  }
  return relevantPart(content.textObj.lineAt(lineNumber), location);
}
