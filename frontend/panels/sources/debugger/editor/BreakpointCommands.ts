/*
 * Handles breakpoint input from four places in a script editor: shortcuts at the cursor, clicks in
 * the line number gutter, the gutter's menu, and markers inside a line. Each leads to adding a
 * breakpoint, changing or removing existing ones, or opening the edit dialog. The dialog's result
 * comes back through a callback, which updates the edited breakpoint or adds a new one. While the
 * markers are muted, shortcuts and plain gutter clicks show an explanation instead of making a
 * change.
 */
import type {Extension, Line} from '@codemirror/state';
import {EditorView, lineNumbers} from '@codemirror/view';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {
  type Breakpoint,
  EMPTY_BREAKPOINT_CONDITION,
  NEVER_PAUSE_HERE_CONDITION,
} from '#models/breakpoints/Breakpoint.ts';
import {type BreakpointLocation, BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {isBreakableLine} from '#ui/legacy/components/source_frame/breakableLines.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {BreakpointsSidebarController} from '../breakpoints/BreakpointsSidebarController.ts';
import {appendUILocationItems} from '../scriptMenuItems.ts';
import {BreakpointDialogs, type EditRequest} from './BreakpointDialogs.ts';
import type {BreakpointEditResult} from './BreakpointEditDialog.ts';
import type {BreakpointMarkers} from './BreakpointMarkers.ts';
import {measureTimeToMarker} from './measureTimeToMarker.ts';
import type {FilePosition, ScriptEditor} from './ScriptEditor.ts';

/**
 * Some texts depend on n, the number of breakpoints in the line: 1 gives "Remove breakpoint", 3
 * gives "Remove all breakpoints in line".
 */
const UIStrings = {
  removeBreakpoint: '{n, plural, =1 {Remove breakpoint} other {Remove all breakpoints in line}}',
  editBreakpoint: 'Edit breakpoint…',
  disableBreakpoint: '{n, plural, =1 {Disable breakpoint} other {Disable all breakpoints in line}}',
  enableBreakpoint: '{n, plural, =1 {Enable breakpoint} other {Enable all breakpoints in line}}',
  addBreakpoint: 'Add breakpoint',
  addConditionalBreakpoint: 'Add conditional breakpoint…',
  addLogpoint: 'Add logpoint…',
  neverPauseHere: 'Never pause here',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/editor/BreakpointCommands', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * What the commands need from the surrounding editor code. A null execution location is treated as
 * not being paused.
 */
interface Owner {
  executionLocation(): UILocation | null;
  recordFileDebugged(): void;
  explainMutedBreakpoints(): void;
}

/**
 * Turns clicks, menus and keys in an editor into changes of breakpoints. The breakpoint manager then updates the
 * markers.
 */
export class BreakpointCommands {
  readonly #editor: ScriptEditor;
  readonly #markers: BreakpointMarkers;
  readonly #owner: Owner;
  readonly #manager = BreakpointManager.instance();
  readonly #dialogs: BreakpointDialogs;

  constructor(editor: ScriptEditor, markers: BreakpointMarkers, owner: Owner) {
    this.#editor = editor;
    this.#markers = markers;
    this.#owner = owner;
    this.#dialogs = new BreakpointDialogs(editor);
  }

  get extension(): Extension {
    // Wraps a command for a shortcut. Without an editor state it answers false, so the key counts
    // as unhandled. With muted markers the key is handled, but by the explanation alone.
    const atCursor = (run: (line: Line) => unknown) => async () => {
      const {state} = this.#editor;
      if (!state) {
        return false;
      }
      if (this.#markers.isMuted) {
        this.#owner.explainMutedBreakpoints();
        return true;
      }
      // The head is the moving end of the selection, so a selection over several lines acts on the
      // line with the cursor.
      run(state.doc.lineAt(state.selection.main.head));
      return true;
    };
    const onShortcut = ShortcutRegistry.instance().getShortcutListener({
      'debugger.toggle-breakpoint': atCursor(line => this.#toggleBreakpoint(line, false)),
      'debugger.toggle-breakpoint-enabled': atCursor(line => this.#toggleBreakpoint(line, true)),
      'debugger.breakpoint-input-window': atCursor(line => this.#openEditDialogForLine(line)),
    });
    return [
      EditorView.domEventHandlers({
        keydown(event) {
          onShortcut(event);
          // The commands answer with promises, which is too late for the editor. Whether the key
          // was taken is therefore read from the event, and true keeps CodeMirror's other key
          // handlers from acting on it.
          return event.defaultPrevented;
        },
      }),
      lineNumbers({
        domEventHandlers: {
          click: ({state}, {from}, event) => this.#onGutterClick(state.doc.lineAt(from), event as MouseEvent),
        },
      }),
      this.#dialogs.extension,
    ];
  }

  dispose(): void {
    this.#dialogs.dispose();
  }

  // ---- Setting

  #isBreakable(line: Line): boolean {
    const {state} = this.#editor;
    return state !== null && isBreakableLine(state, line);
  }

  #supportsConditions(): boolean {
    return this.#manager.supportsConditionalBreakpoints(this.#editor.file);
  }

  /** Without a position, the breakpoint is set in the line. */
  async #add({line, position}: EditRequest, condition = EMPTY_BREAKPOINT_CONDITION, isLogpoint = false): Promise<void> {
    // Adding to a line that cannot hold a breakpoint silently does nothing, so callers need not
    // check first.
    if (!this.#isBreakable(line)) {
      return;
    }
    userMetrics.actionTaken(Action.ScriptsBreakpointSet);
    this.#owner.recordFileDebugged();
    const {lineNumber, columnNumber} = position ?? (await this.#defaultPosition(line));
    // Setting a breakpoint switches breakpoints back on if they were deactivated, as the new one
    // would otherwise have no effect.
    moduleSetting<boolean>('breakpoints-active').set(true);
    const {file} = this.#editor;
    await this.#manager.setBreakpoint(file, lineNumber, columnNumber, condition, true, isLogpoint, 'USER_ACTION');
  }

  /** In the line where the program is paused, this is the place of the pause. */
  async #defaultPosition(line: Line): Promise<FilePosition> {
    const wholeLine = this.#editor.positionOfLine(line);
    const paused = this.#owner.executionLocation();
    // Takes -1 when not paused, though the test below already returns in that case.
    const offset = paused ? this.#editor.offsetOf(paused) : -1;
    if (!paused || offset < line.from || offset > line.to) {
      return wholeLine;
    }
    // Asked for only when the pause lies in this line. In a line from offset 100 to 140, a pause
    // at 120 gets this far and is used if it is among the possible locations, while a pause at 160
    // gives the whole line.
    const possible = await this.#markers.linePossibleBreakpoints(line);
    return possible.some(location => location.compareTo(paused) === 0) ? paused : wholeLine;
  }

  #toggleBreakpoint(line: Line, onlyDisable: boolean): void {
    // An open dialog is cancelled first, so that it does not stay open over breakpoints that are
    // about to change.
    this.#dialogs.cancel();
    const breakpoints = this.#markers.lineBreakpoints(line);
    // An empty line gets a new breakpoint, even when the caller asked only to switch the enabled
    // state.
    if (!breakpoints.length) {
      void this.#add({line});
    } else if (onlyDisable) {
      // One disabled breakpoint is enough to enable the whole line. With one on and one off, the
      // first call turns both on and the next turns both off.
      setEnabled(
        breakpoints,
        breakpoints.some(breakpoint => !breakpoint.enabled()),
      );
    } else {
      remove(breakpoints, Action.BreakpointRemovedFromGutterToggle);
    }
  }

  // ---- The gutter

  #onGutterClick(line: Line, event: MouseEvent): boolean {
    // Other mouse buttons and Alt clicks are reported as unhandled and left to the editor.
    if (event.button !== 0 || event.altKey) {
      return false;
    }
    if (this.#markers.isMuted) {
      this.#owner.explainMutedBreakpoints();
      return true;
    }
    if (event.ctrlKey || event.metaKey) {
      // Shift together with Ctrl or Meta opens the dialog for a logpoint. Shift alone switches the
      // enabled state below.
      this.#openEditDialogForLine(line, event.shiftKey);
    } else {
      measureTimeToMarker(event);
      this.#editor.textEditor?.focus();
      this.#toggleBreakpoint(line, event.shiftKey);
    }
    return true;
  }

  populateGutterMenu(menu: ContextMenu, lineNumber: number): void {
    const {state, file} = this.#editor;
    if (!state) {
      return;
    }
    const line = state.doc.line(lineNumber + 1);
    const start = this.#editor.positionOfLine(line);
    // Added before the check for muted markers, so these items are offered in a muted editor too.
    appendUILocationItems(menu, file.uiLocation(start.lineNumber, start.columnNumber ?? 0));
    if (this.#markers.isMuted) {
      return;
    }
    const breakpoints = this.#markers.lineBreakpoints(line);
    const n = breakpoints.length;
    if (!n) {
      if (this.#isBreakable(line)) {
        addItem(menu, i18nString(UIStrings.addBreakpoint), 'add-breakpoint', () => this.#add({line}));
        this.#appendConditionItems(menu, {line});
      }
      return;
    }
    addItem(menu, i18nString(UIStrings.removeBreakpoint, {n}), 'remove-breakpoint', () =>
      remove(breakpoints, Action.BreakpointRemovedFromGutterContextMenu),
    );
    // With several breakpoints in the line, it would be unclear which one to edit, so the item is
    // left out.
    if (n === 1) {
      this.#appendConditionItems(menu, {line, breakpoint: breakpoints[0]});
    }
    if (breakpoints.some(breakpoint => breakpoint.enabled())) {
      const disable = () => setEnabled(breakpoints, false);
      addItem(menu, i18nString(UIStrings.disableBreakpoint, {n}), 'disable-breakpoint', disable);
    }
    // Not an alternative to the check above: a line with one enabled and one disabled breakpoint
    // offers both items.
    if (breakpoints.some(breakpoint => !breakpoint.enabled())) {
      const enable = () => setEnabled(breakpoints, true);
      addItem(menu, i18nString(UIStrings.enableBreakpoint, {n}), 'enable-breakpoint', enable);
    }
  }

  #appendConditionItems(menu: ContextMenu, request: EditRequest): void {
    if (!this.#supportsConditions()) {
      return;
    }
    // An existing breakpoint gets a single edit item. Without one, there are three ways to create
    // it, of which "Never pause here" skips the dialog and adds the breakpoint directly.
    if (request.breakpoint) {
      addItem(menu, i18nString(UIStrings.editBreakpoint), 'edit-breakpoint', () => this.#edit(request));
      return;
    }
    addItem(menu, i18nString(UIStrings.addConditionalBreakpoint), 'add-cnd-breakpoint', () => this.#edit(request));
    addItem(menu, i18nString(UIStrings.addLogpoint), 'add-logpoint', () => this.#edit({...request, isLogpoint: true}));
    addItem(menu, i18nString(UIStrings.neverPauseHere), 'never-pause-here', () =>
      this.#add(request, NEVER_PAUSE_HERE_CONDITION),
    );
  }

  // ---- Markers inside lines

  #requestAt(offset: number, breakpoint: Breakpoint | null): EditRequest | null {
    const line = this.#editor.state?.doc.lineAt(offset);
    if (!line) {
      return null;
    }
    // An existing breakpoint needs no position. Otherwise the offset is made relative to the line:
    // 112 in a line that starts at 100 becomes 12.
    return breakpoint ? {line, breakpoint} : {line, position: this.#editor.positionIn(line, offset - line.from)};
  }

  onInlineMarkerClick(event: MouseEvent, offset: number, breakpoint: Breakpoint | null): void {
    const request = this.#requestAt(offset, breakpoint);
    // On an existing marker, Shift switches the enabled state and a plain click removes the
    // breakpoint. A marker without a breakpoint adds one at its own position, not at the line's
    // default.
    if (breakpoint && event.shiftKey) {
      breakpoint.setEnabled(!breakpoint.enabled());
    } else if (breakpoint) {
      void breakpoint.remove(false);
    } else if (request) {
      void this.#add(request);
    }
  }

  onInlineMarkerContextMenu(event: MouseEvent, offset: number, breakpoint: Breakpoint | null): void {
    const request = this.#requestAt(offset, breakpoint);
    if (request && this.#isBreakable(request.line) && this.#supportsConditions()) {
      const menu = new ContextMenu(event);
      this.#appendConditionItems(menu, request);
      void menu.show();
    }
  }

  // ---- The dialog

  editBreakpointLocation({breakpoint, uiLocation}: BreakpointLocation): void {
    const request = this.#requestAt(this.#editor.offsetOf(uiLocation), breakpoint);
    if (request) {
      this.#edit(request);
    }
  }

  #openEditDialogForLine(line: Line, isLogpoint?: boolean): void {
    this.#dialogs.cancel();
    if (this.#isBreakable(line) && this.#supportsConditions()) {
      // Edits the first breakpoint of the line. If there is none, the undefined breakpoint makes
      // the dialog create one.
      this.#edit({line, breakpoint: this.#markers.lineBreakpoints(line)[0], isLogpoint});
    }
  }

  #edit(request: EditRequest): void {
    // The breakpoint may have been removed since the request was made, for example while a menu
    // was open. A request without a breakpoint passes this check.
    if (!request.breakpoint?.isRemoved) {
      this.#dialogs.open(request, result => this.#apply(request, result));
    }
  }

  #apply(request: EditRequest, {committed, condition, isLogpoint}: BreakpointEditResult): void {
    const {breakpoint} = request;
    // A new breakpoint is compared with the empty string, so committing it without a condition
    // does not count as an edit.
    const isEdited = committed && condition !== (breakpoint?.condition() ?? '');
    // Called before the early return, so the controller also learns that a cancelled dialog is
    // finished.
    BreakpointsSidebarController.instance().breakpointEditFinished(breakpoint ?? null, isEdited);
    if (!committed) {
      return;
    }
    if (breakpoint) {
      breakpoint.setCondition(condition, isLogpoint);
    } else {
      void this.#add(request, condition, isLogpoint);
    }
  }
}

function addItem(menu: ContextMenu, label: string, jslogContext: string, run: () => void): void {
  // Expects translated text, since labels with a plural need their number filled in by the caller.
  menu.debugSection().appendItem(label, run, {jslogContext});
}

function setEnabled(breakpoints: Breakpoint[], enabled: boolean): void {
  for (const breakpoint of breakpoints) {
    breakpoint.setEnabled(enabled);
  }
}

function remove(breakpoints: Breakpoint[], usage: number): void {
  for (const breakpoint of breakpoints) {
    // Counted per breakpoint, so removing three in one line records the action three times.
    userMetrics.actionTaken(usage);
    void breakpoint.remove(false);
  }
}
