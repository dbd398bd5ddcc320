/*
 * Marks the tokens in a paused function that a click can run to, and runs there. Holding the
 * modifier key starts a timer, after which #show asks the debugger for the function's possible
 * pauses, turns them into editor offsets and lets findContinueTargets pick the tokens. Targets and
 * marks are set and cleared together, so a click is matched by its offset alone. The key may be
 * released or the call frame replaced during the waits, so #show checks both again before it sets
 * marks.
 */
import {type EditorState, type Extension, Prec} from '@codemirror/state';
import {Decoration, EditorView} from '@codemirror/view';
import type {SyntaxNode} from '@lezer/common';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {Location} from '#core/sdk/debugger/Location.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {parsedTree} from '#ui/components/text_editor/parsedTree.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {DecorationField} from './DecorationField.ts';
import type {ScriptEditor} from './ScriptEditor.ts';

/** A shortcut such as Ctrl+C is released sooner, so it shows no marks. */
const SHOW_DELAY = 150;
const TOKENS = new Set(
  'this return new break continue VariableName VariableDefinition PropertyName PropertyDefinition'.split(' '),
);
const SCHEDULERS = new Set(['setTimeout', 'setInterval', 'postMessage']);
const plainMark = Decoration.mark({class: 'cm-continueToLocation'});
const asyncMark = Decoration.mark({class: 'cm-continueToLocation-async'});

interface Place {
  offset: number;
  isCall: boolean;
}

export interface ContinueTarget<P extends Place> {
  from: number;
  to: number;
  /** The token is a callback. The step leads into it when it is called. */
  async: boolean;
  place: P;
}

/** The tokens to mark for the places where a function can pause. The places must be sorted. */
export function findContinueTargets<P extends Place>(state: EditorState, places: P[]): Array<ContinueTarget<P>> {
  const targets = [];
  let lastCallLine = -1;
  for (const place of places.toReversed()) {
    const line = state.doc.lineAt(place.offset);
    // Walking backwards meets the calls of a line before the statement that holds them. With a
    // statement at 4, a call at 8 and a return at 20 on one line, 20 and 8 get marks and 4 is
    // skipped.
    if (line.number === lastCallLine && !place.isCall) {
      continue;
    }
    const tree = parsedTree(state, line.to);
    let token = tree.resolveInner(place.offset, 1);
    // In `obj.run()` a place at offset 3 is the dot, so the token that starts at 4, `run`, takes
    // the mark.
    if (token.name === '.') {
      token = tree.resolveInner(token.to, 1);
    }
    // A call rejected here doesn't set lastCallLine, so an earlier place on its line can still be
    // marked.
    if (!TOKENS.has(token.name) || token.from < line.from || token.to > line.to) {
      continue;
    }
    targets.push({from: token.from, to: token.to, async: false, place});
    if (place.isCall) {
      lastCallLine = line.number;
      const callback = asyncCallbackOf(state, token);
      if (callback) {
        targets.push({from: callback.from, to: callback.to, async: true, place});
      }
    }
  }
  return targets;
}

/**
 * Matches by name: `setTimeout(f)` and `window.setTimeout(f)` both count, but `then` only as a
 * member, so a plain function of that name is left out. `new Worker(url)` gives the variable as
 * its callback, while a string literal there gives null.
 */
function asyncCallbackOf(state: EditorState, token: SyntaxNode): SyntaxNode | null {
  const textOf = (node?: SyntaxNode | null) => (node ? state.sliceDoc(node.from, node.to) : '');
  const name = textOf(token);
  const startsWorker = token.name === 'new' && textOf(token.parent?.getChild('Expression')) === 'Worker';
  const isMethod = token.parent?.name === 'MemberExpression';
  if (!startsWorker && !SCHEDULERS.has(name) && !(name === 'then' && isMethod)) {
    return null;
  }
  // A member expression stands between a method's name and its call, which takes one more step up.
  const call = isMethod ? token.parent?.parent : token.parent;
  // The first child of the list is the opening parenthesis. In an empty list its sibling is the
  // closing one, which matches no name below.
  const argument = call?.getChild('ArgList')?.firstChild?.nextSibling;
  if (argument?.name === 'ArrowFunction' || argument?.name === 'FunctionExpression') {
    return argument.firstChild?.name === 'async' ? argument.firstChild.nextSibling : argument.firstChild;
  }
  return argument?.name === 'VariableName' ? argument : null;
}

/** While Ctrl (Meta on macOS) is held in a pause, marks the places of the function that a click runs to. */
export class ContinueToLocations {
  readonly #editor: ScriptEditor;
  readonly #popover: {hide(): void};
  readonly #marks: DecorationField;
  #frame: CallFrame | null = null;
  #targets: Array<ContinueTarget<Place & {location: Location}>> = [];
  #isControlDown = false;
  #timer?: number;

  constructor(editor: ScriptEditor, popover: {hide(): void}) {
    this.#editor = editor;
    this.#popover = popover;
    this.#marks = new DecorationField(editor);
  }

  get extension(): Extension {
    const isHeld = KeyboardShortcut.eventHasCtrlEquivalentKey;
    const handlers = EditorView.domEventHandlers({
      keydown: event => this.#setControlDown(isHeld(event)),
      keyup: event => this.#setControlDown(isHeld(event)),
      // The key may have gone down while the focus was elsewhere.
      mousemove: event => this.#setControlDown(isHeld(event)),
      focusout: () => this.#setControlDown(false),
      mousedown: (event, view) => isHeld(event) && this.#click(view.posAtCoords(event)),
      wheel: event => isHeld(event) && this.#frame !== null,
    });
    // High precedence lets #click see the mouse before the editor's own handling. With the lowest,
    // the marks enclose the highlighting elements instead of being split by them.
    return [Prec.high(handlers), Prec.lowest(this.#marks.extension)];
  }

  /** The selected call frame while it stands in this file. */
  setCallFrame(frame: CallFrame | null): void {
    this.#frame = frame;
    this.#clear();
    void this.#show();
  }

  #setControlDown(isDown: boolean): void {
    // Key repeats and mouse moves report the same state again and must not restart the timer.
    if (isDown !== this.#isControlDown) {
      this.#isControlDown = isDown;
      this.#clear();
      if (isDown && this.#frame) {
        this.#timer = window.setTimeout(() => this.#show(), SHOW_DELAY);
      }
    }
  }

  #clear(): void {
    window.clearTimeout(this.#timer);
    this.#targets = [];
    this.#marks.clear();
  }

  async #show(): Promise<void> {
    const frame = this.#frame;
    if (!frame || !this.#isControlDown) {
      return;
    }
    this.#popover.hide();
    const start = frame.functionLocation() ?? frame.location();
    const locations = await frame.debuggerModel.getPossibleBreakpoints(start, null, true);
    const binding = DebuggerWorkspaceBinding.instance();
    const uiLocations = await Promise.all(locations.map(location => binding.rawLocationToUILocation(location)));
    const {state} = this.#editor;
    if (!state || frame !== this.#frame || !this.#isControlDown) {
      return;
    }
    const places = locations.flatMap((location, index) => {
      const uiLocation = uiLocations[index];
      return uiLocation && this.#editor.shows(uiLocation)
        ? {location, offset: this.#editor.offsetOf(uiLocation), isCall: location.type === 'call'}
        : [];
    });
    this.#targets = findContinueTargets(state, places);
    const marks = this.#targets.map(({from, to, async}) => (async ? asyncMark : plainMark).range(from, to));
    // The targets run from the end of the function to its start, so the set has to sort them.
    this.#marks.set(Decoration.set(marks, true));
  }

  /** While marks show, the editor must not handle the click, because it would add a cursor. */
  #click(offset: number | null): boolean {
    const target = this.#targets.find(({from, to}) => offset !== null && offset >= from && offset <= to);
    if (target) {
      const {location} = target.place;
      const stepIn = () => void location.debuggerModel.scheduleStepIntoAsync();
      // If the pause is already at this call, there is nowhere to run to, so the step into the
      // callback is scheduled at once. Otherwise it is handed over with the run.
      if (target.async && location.id() === this.#frame?.location().id()) {
        stepIn();
      } else {
        location.continueToLocation(target.async ? stepIn : undefined);
      }
    }
    return this.#targets.length > 0;
  }
}
