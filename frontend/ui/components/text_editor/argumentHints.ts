/*
 * Keeps a tooltip with the parameters of the call around the cursor up to date. The view plugin
 * reacts to changes of text, selection and focus, looks up the argument list in the syntax tree,
 * evaluates the callee's text in the selected execution context and has signatures found for the
 * resulting function. It hands the finished tooltip to the state field through an effect, and the
 * field provides it to CodeMirror. Closing takes the same way with an effect of its own, which the
 * plugin also watches so that a closed hint stays closed for that call.
 */
import {type EditorState, type Extension, StateEffect, StateField} from '@codemirror/state';
import {type EditorView, showTooltip, type Tooltip, ViewPlugin, type ViewUpdate} from '@codemirror/view';
import type {SyntaxNode} from '@lezer/common';
import type {Signature} from '#models/javascript_metadata/NativeFunctions.ts';
import {selectedExecutionContext, withObjectGroup} from './evaluateForEditor.ts';
import {parsedTree} from './parsedTree.ts';
import {findSignatures} from './signatures.ts';

export type HintField = StateField<Tooltip | null>;

const setHint = StateEffect.define<Tooltip | null>();
/** The user has closed the hint for this call. */
const closeHint = StateEffect.define<null>();

const hintField: HintField = StateField.define<Tooltip | null>({
  create: () => null,
  update(hint, {changes, docChanged, effects}) {
    // Edits made before the call shift the tooltip along with it until the next computation
    // replaces it.
    let updated = hint && docChanged ? {...hint, pos: changes.mapPos(hint.pos)} : hint;
    for (const effect of effects) {
      if (effect.is(setHint) || effect.is(closeHint)) {
        updated = effect.value;
      }
    }
    return updated;
  },
  provide: field => showTooltip.from(field),
});

/** Shows the parameters of the function whose arguments are being typed. The first member holds the open hint. */
export function argumentHints(): [HintField, ...Extension[]] {
  return [hintField, hintPlugin];
}

/** False when no hint was open. */
export function closeArgumentsHintsTooltip(view: EditorView, field: HintField): boolean {
  // Passing false makes a state without this field give undefined instead of throwing, so such an
  // editor also returns false.
  if (!view.state.field(field, false)) {
    return false;
  }
  view.dispatch({effects: closeHint.of(null)});
  return true;
}

/** The arguments around a position, when there are such. */
function findArguments(state: EditorState, position: number): SyntaxNode | null {
  // With the closing parenthesis still missing, as in `f(a, `, the list can end before the cursor;
  // entering unfinished nodes finds it anyway. The innermost node must be the list itself, so a
  // cursor in the middle of a name such as `ab` in `f(ab)` yields null.
  const node = parsedTree(state, position).resolveInner(position).enterUnfinishedNodesBefore(position);
  return node.name === 'ArgList' ? node : null;
}

/** Builds the hint for a position; null where there is none. */
export async function computeArgumentHint(state: EditorState, position: number): Promise<(() => HTMLElement) | null> {
  const list = findArguments(state, position);
  const callee = list?.parent?.getChild('Expression');
  const context = selectedExecutionContext();
  if (!list || !callee || !context) {
    return null;
  }
  const textOf = ({from, to}: SyntaxNode) => state.sliceDoc(from, to);
  const signatures = await withObjectGroup(context, 'argumentsHint', async evaluate => {
    const calledFunction = await evaluate(textOf(callee));
    if (calledFunction?.type !== 'function') {
      return null;
    }
    // For `a.b.push(` the receiver is `a.b`; a plain name has none. It is evaluated only if the
    // signature search calls for it.
    const object = callee.name === 'MemberExpression' ? callee.firstChild : null;
    const getReceiver = async () => (object ? evaluate(textOf(object)) : null);
    return findSignatures(context, calledFunction, getReceiver, textOf(callee));
  });
  return signatures && (() => createHint(signatures, indexOfArgument(list, position)));
}

/** The index of the argument that is being typed. */
function indexOfArgument(list: SyntaxNode, position: number): number {
  // Only commas directly in this list count, not those of nested calls. In `f(a, b` the comma ends
  // at 4, so position 3 gives 0 and position 5 gives 1.
  return list.getChildren(',').filter(({to}) => to <= position).length;
}

function createHint(signatures: Signature[], current: number): HTMLElement {
  const hint = document.createElement('div');
  hint.className = 'cm-argumentHints';
  for (const signature of signatures) {
    const line = document.createElement('div');
    line.className = 'source-code';
    line.append('ƒ(');
    signature.forEach((parameter, index) => {
      // A rest parameter stays bold for all further arguments: with `a, ...rest` and current 3,
      // index 1 is still marked.
      const isCurrent = index === current || (index < current && parameter.startsWith('...'));
      const element = isCurrent ? document.createElement('b') : null;
      element?.append(parameter);
      line.append(index ? ', ' : '', element ?? parameter);
    });
    line.append(')');
    hint.append(line);
  }
  return hint;
}

class HintPlugin {
  readonly #view: EditorView;
  #isComputing = false;
  #isOutdated = false;
  #isDestroyed = false;
  /** The start of the arguments whose hint the user has closed. */
  #closedFor: number | null = null;

  constructor(view: EditorView) {
    this.#view = view;
  }

  update({docChanged, selectionSet, focusChanged, startState, transactions}: ViewUpdate): void {
    if (transactions.some(({effects}) => effects.some(effect => effect.is(closeHint)))) {
      // The field in the new state has already been cleared by this effect, so the position has to
      // come from the state before it.
      this.#closedFor = startState.field(hintField)?.pos ?? null;
    }
    if (docChanged || selectionSet || focusChanged) {
      void this.#refresh();
    }
  }

  destroy(): void {
    this.#isDestroyed = true;
  }

  /** Runs one computation at a time, and another one if the text or the cursor has changed meanwhile. */
  async #refresh(): Promise<void> {
    // Set before the check below, so that a computation already under way notices the change and
    // its loop runs once more.
    this.#isOutdated = true;
    if (this.#isComputing) {
      return;
    }
    this.#isComputing = true;
    let hint: Tooltip | null = null;
    while (this.#isOutdated) {
      this.#isOutdated = false;
      // A function whose source can't be read has no hint.
      hint = await this.#computeHint().catch(() => null);
    }
    this.#isComputing = false;
    // The user may have closed the hint while it was being computed.
    if (hint?.pos === this.#closedFor) {
      hint = null;
    }
    if (!this.#isDestroyed && (hint || this.#view.state.field(hintField))) {
      this.#view.dispatch({effects: setHint.of(hint)});
    }
  }

  async #computeHint(): Promise<Tooltip | null> {
    const {state, hasFocus} = this.#view;
    const {head} = state.selection.main;
    const list = hasFocus ? findArguments(state, head) : null;
    // When the arguments span several lines, the hint sits at the cursor's line: a list from 10
    // and a line from 30 give 30. Moving to another position of this kind, or losing focus,
    // forgets the closed hint, so coming back shows it again.
    const pos = list ? Math.max(list.from, state.doc.lineAt(head).from) : null;
    if (pos !== this.#closedFor) {
      this.#closedFor = null;
    }
    const create = pos !== null && this.#closedFor === null ? await computeArgumentHint(state, head) : null;
    return create && {pos: pos!, above: true, create: () => ({dom: create()})};
  }
}

const hintPlugin = ViewPlugin.fromClass(HintPlugin);
