/*
 * Turns a pointer position into an expression, evaluates it in the selected call frame and shows
 * the result beside the highlighted text. `install` creates the helper that asks for a request on
 * pointer events, while `extension` has to be part of the editor for the highlight and the Escape
 * key to work. A request is made only during a pause, and its `show` and `hide` share the
 * popover's content, the highlight and one object group. Evaluation is asynchronous, so `show`
 * checks afterwards that frame and text are still the same.
 */
import {ensureSyntaxTree} from '@codemirror/language';
import {type EditorState, type Extension, Prec} from '@codemirror/state';
import {Decoration, EditorView} from '@codemirror/view';
import type {SyntaxNode} from '@lezer/common';
import {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {formatterWorkerPool} from '#models/formatter/FormatterWorkerPool.ts';
import {allVariablesInCallFrame} from '#models/source_map_scopes/NamesResolver.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ObjectPopoverHelper} from '#ui/legacy/components/object_ui/ObjectPopoverHelper.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import type {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import {PopoverHelper, type PopoverRequest} from '#ui/legacy/overlays/PopoverHelper.ts';
import {DecorationField} from './DecorationField.ts';
import type {ScriptEditor} from './ScriptEditor.ts';

const DELAY = 250;
/**
 * Remote objects of an evaluation stay alive in the runtime until their group is released, which
 * `hide` does by this name.
 */
const OBJECT_GROUP = 'popover';
/** Pixels beside a character that still count as pointing at it. */
const REACH = 30;
/**
 * Milliseconds. If they don't suffice, `ensureSyntaxTree` returns null and no popover appears.
 */
const PARSE_BUDGET = 5000;
/** Characters behind the pointer that are parsed, too. Without them, the key in `{total: sum}` looks like a variable. */
const LOOKAHEAD = 1000;
/** Without a timeout, a selected loop that waits for something would never end during a pause. */
const EVALUATION_TIMEOUT = 1000;
const JAVASCRIPT_TYPES = new Set([
  'text/html',
  'text/javascript',
  'text/jsx',
  'text/typescript',
  'text/typescript-jsx',
]);
/**
 * The innermost match wins. On `order` in `order.lines` that is the variable alone, but on `lines`
 * it is the whole member expression, because a property name isn't in this set.
 */
const EXPRESSIONS = new Set(['this', 'VariableDefinition', 'VariableName', 'MemberExpression']);
const LABELLED_INSTRUCTIONS = new Set(['block', 'loop', 'if', 'else', 'end', 'br', 'br_if', 'br_table']);
/** A call, an assignment or an increment in the languages that are compiled to WebAssembly. */
const MAY_CHANGE_SOMETHING = /[(=]|\+\+|--/;
const evaluatedMark = Decoration.mark({class: 'cm-evaluatedExpression'});

interface Range {
  from: number;
  to: number;
}

/** The range of the expression at the offset. A selection takes precedence over the syntax. */
export function computePopoverHighlightRange(state: EditorState, mimeType: string, offset: number): Range | null {
  const {from, to, empty} = state.selection.main;
  if (!empty) {
    // Both ends count as inside. Outside the selection there is no result, even on a variable.
    return offset >= from && offset <= to ? {from, to} : null;
  }
  const parsedEnd = Math.min(offset + LOOKAHEAD, state.doc.length);
  const token = ensureSyntaxTree(state, parsedEnd, PARSE_BUDGET)?.resolveInner(offset, 1);
  // A node with children means that the offset lies between tokens, such as in white space.
  if (!token || token.firstChild) {
    return null;
  }
  const textOf = (node: SyntaxNode) => state.sliceDoc(node.from, node.to);
  const path = [];
  for (let node: SyntaxNode | null = token; node; node = node.parent) {
    path.push(node);
  }
  let found: SyntaxNode | undefined;
  if (mimeType === 'application/wasm') {
    const isLabel = path.some(({name, firstChild}) => {
      const keyword = name === 'App' ? firstChild?.nextSibling : null;
      return keyword?.name === 'Keyword' && LABELLED_INSTRUCTIONS.has(textOf(keyword));
    });
    // Without parentheses, a label directly follows its instruction. In `br $label` the previous
    // sibling is `br`, so nothing is found, whereas `local.get $var0` yields `$var0`.
    const instruction = token.prevSibling;
    const followsBranch = instruction?.name === 'Keyword' && LABELLED_INSTRUCTIONS.has(textOf(instruction));
    found = token.name === 'Identifier' && !isLabel && !followsBranch ? token : undefined;
  } else if (JAVASCRIPT_TYPES.has(mimeType)) {
    found = path.find(node => EXPRESSIONS.has(node.name) || isShorthand(node));
  } else {
    // Other languages are judged by the token's text alone: 1 to 50 word characters, `$` or `-`. A
    // name of 51 letters is refused.
    found = /^[\w$-]{1,50}$/.test(textOf(token)) ? token : undefined;
  }
  return found ? {from: found.from, to: found.to} : null;
}

/** The `a` of `{a}`, in a pattern or in a literal. */
function isShorthand({name, parent, nextSibling}: SyntaxNode): boolean {
  // A shorthand key is also a variable, unlike the key in `{a: b}`, which the colon after it gives
  // away.
  const isKey =
    (name === 'PropertyName' && parent?.name === 'PatternProperty') ||
    (name === 'PropertyDefinition' && parent?.name === 'Property');
  return isKey && nextSibling?.name !== ':';
}

/** Shows the value of the expression under the pointer while the debugger is paused. It never changes the program. */
export class ValuePopover {
  readonly #editor: ScriptEditor;
  readonly #mark: DecorationField;
  #helper?: PopoverHelper;

  constructor(editor: ScriptEditor) {
    this.#editor = editor;
    this.#mark = new DecorationField(editor);
  }

  get extension(): Extension {
    const hideOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || !this.#helper?.isPopoverVisible()) {
        // Leaves Escape to other handlers while no popover is open.
        return false;
      }
      this.hide();
      event.consume(true);
      return true;
    };
    return [Prec.highest(EditorView.domEventHandlers({keydown: hideOnEscape})), Prec.lowest(this.#mark.extension)];
  }

  install(container: HTMLElement): void {
    this.#helper = new PopoverHelper(container, event => this.#requestFor(event), 'sources.object-properties');
    this.#helper.setDisableOnClick(true);
    this.#helper.setTimeout(DELAY, DELAY);
  }

  hide(): void {
    this.#helper?.hidePopover();
  }

  dispose(): void {
    this.hide();
    this.#helper?.dispose();
  }

  #requestFor(event: MouseEvent | KeyboardEvent): PopoverRequest | null {
    const frame = Context.instance().flavor(CallFrame);
    if (event instanceof KeyboardEvent || KeyboardShortcut.eventHasCtrlEquivalentKey(event)) {
      return null;
    }
    const view = frame?.debuggerModel.isPaused() ? this.#editor.textEditor?.editor : undefined;
    const range = view && this.#rangeUnder(view, event);
    if (!frame || !view || !range) {
      return null;
    }
    // The sides make both boxes belong to the expression's own characters, which matters where a
    // wrapped line breaks at one of its ends. Either box is null if its position isn't rendered.
    const [start, end] = [view.coordsAtPos(range.from, 1), view.coordsAtPos(range.to, -1)];
    if (!start || !end) {
      return null;
    }
    const text = view.state.sliceDoc(range.from, range.to);
    // Kept outside `show` so that `hide` can dispose of it. It is still null if the evaluation
    // failed or hasn't finished.
    let content: ObjectPopoverHelper | null = null;
    const hide = () => {
      content?.dispose();
      frame.debuggerModel.runtimeModel().releaseObjectGroup(OBJECT_GROUP);
      this.#mark.clear();
    };
    const show = async (popover: GlassPane) => {
      content = await buildPopover(frame, text, this.#editor.file.mimeType(), popover);
      // The user may have selected another frame, resumed or edited during the evaluation.
      // Documents are immutable, so comparing identity is enough to notice an edit that would
      // leave `range` on the wrong text.
      if (!content || Context.instance().flavor(CallFrame) !== frame || this.#editor.state?.doc !== doc) {
        hide();
        return false;
      }
      this.#mark.set(Decoration.set(evaluatedMark.range(range.from, range.to)));
      return true;
    };
    const {doc} = view.state;
    return {box: new AnchorBox(start.left, start.top - 2, end.right - start.left, end.bottom - start.top), show, hide};
  }

  #rangeUnder(view: EditorView, {clientX: x, clientY: y}: MouseEvent): Range | null {
    let offset = view.posAtCoords({x, y});
    const box = offset === null ? null : view.coordsAtPos(offset);
    // `posAtCoords` may answer with the nearest position, even for a pointer in the empty space
    // after a line. With a right edge at 200, x = 230 still counts and x = 231 doesn't.
    if (offset === null || !box || y < box.top || y > box.bottom || x < box.left - REACH || x > box.right + REACH) {
      return null;
    }
    const {state} = view;
    // Over the right half of a character, the nearest position is the one behind it, so this steps
    // back to the character itself. At the start of a line, that would lead into the previous
    // line.
    if (x < box.left && offset > state.doc.lineAt(offset).from) {
      offset--;
    }
    const range = computePopoverHighlightRange(state, this.#editor.file.mimeType(), offset);
    // An expression that goes on in another line gets no popover, since one box couldn't enclose
    // it properly.
    return range && range.to <= state.doc.lineAt(range.from).to ? range : null;
  }
}

async function buildPopover(
  frame: CallFrame,
  text: string,
  mimeType: string,
  popover: GlassPane,
): Promise<ObjectPopoverHelper | null> {
  const isJavaScript = frame.script.isJavaScript();
  const {pluginManager} = DebuggerWorkspaceBinding.instance();
  // A language plugin can't refuse changes, so it only gets harmless text.
  const isForPlugin = mimeType !== 'application/wasm' && pluginManager.hasPluginForScript(frame.script);
  // JavaScript is first rewritten to the names in the running code, and the text is used as it
  // stands if that fails. For a plugin, `total` is evaluated without the side effect check, but
  // `launch()` contains `(` and keeps it.
  const result = await frame.evaluate({
    expression: (isJavaScript && (await withGeneratedNames(text, frame).catch(() => text))) || text,
    objectGroup: OBJECT_GROUP,
    includeCommandLineAPI: false,
    silent: true,
    returnByValue: false,
    generatePreview: false,
    // Even a plain name may be a getter. The runtime refuses whatever would change something.
    throwOnSideEffect: !isForPlugin || MAY_CHANGE_SOMETHING.test(text),
    timeout: EVALUATION_TIMEOUT,
  });
  if ('error' in result || result.exceptionDetails || result.object.subtype === 'error') {
    return null;
  }
  return ObjectPopoverHelper.buildObjectPopover(result.object, popover);
}

async function withGeneratedNames(text: string, frame: CallFrame): Promise<string> {
  const names = await allVariablesInCallFrame(frame);
  // With nothing to rename, the formatter's worker isn't needed.
  return names.size ? formatterWorkerPool().javaScriptSubstitute(text, names) : text;
}
