/*
 * Shows variable values at line ends while the debugger is paused. `show` takes a frame, #compute
 * finds the function's stretch up to the pause, waits for the parser, pairs the names in it with
 * the values of the scopes and builds one widget per line. This takes several waits, so each
 * request has a number, and its result is dropped if a newer request or an edit came in between.
 */
import {ensureSyntaxTree, language} from '@codemirror/language';
import type {Extension} from '@codemirror/state';
import {Decoration, type DecorationSet, WidgetType} from '@codemirror/view';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {Location} from '#core/sdk/debugger/Location.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import objectValueStyles from '#ui/legacy/components/object_ui/objectValue.css?inline';
import {createPropertyValue} from '#ui/legacy/components/object_ui/propertyValue.ts';
import {RemoteObjectPreviewFormatter} from '#ui/legacy/components/object_ui/RemoteObjectPreviewFormatter.ts';
import {DecorationField} from './DecorationField.ts';
import type {ScriptEditor} from './ScriptEditor.ts';
import {computeScopeMappings, getVariableNamesByLine, getVariableValuesByLine} from './variableOccurrences.ts';

const LONGEST_FUNCTION = 10_000;
const MOST_VALUES_IN_LINE = 10;
const LONGEST_PREVIEW = 10;
/** Milliseconds of parsing between two idle periods. */
const PARSE_BUDGET = 16;

type Pair = [name: string, value: RemoteObject];

class VariableValuesWidget extends WidgetType {
  readonly #pairs: Pair[];

  constructor(pairs: Pair[]) {
    super();
    this.#pairs = pairs;
  }

  /**
   * Compares names as text and values as objects. If nothing differs, CodeMirror keeps the
   * existing element, so a redraw with the same values costs no new DOM.
   */
  override eq(other: VariableValuesWidget): boolean {
    const [own, others] = [this.#pairs.flat(), other.#pairs.flat()];
    return own.length === others.length && own.every((part, index) => part === others[index]);
  }

  toDOM(): HTMLElement {
    const element = document.createElement('span');
    element.className = 'cm-variableValues';
    // Values need their own style sheet, which the editor's root doesn't have.
    const root = element.attachShadow({mode: 'open'});
    adoptStyles(root, objectValueStyles);
    for (const [index, [name, value]] of this.#pairs.entries()) {
      root.append(index ? ', ' : '');
      const pair = root.createChild('span');
      pair.append(`${name} = `);
      const {preview} = value;
      // Properties and entries count together: 6 and 3 make 9 and are written as a preview, while
      // 10 are left to the plain property value.
      if (preview && preview.properties.length + (preview.entries?.length ?? 0) < LONGEST_PREVIEW) {
        new RemoteObjectPreviewFormatter().appendObjectPreview(pair, preview, false);
      } else {
        pair.append(createPropertyValue(value, false, false).element);
      }
    }
    return element;
  }
}

/** Writes the values of the paused function's variables at the ends of its lines above the execution line. */
export class InlineValues {
  readonly #editor: ScriptEditor;
  readonly #field: DecorationField;
  #lastRequest = 0;

  constructor(editor: ScriptEditor) {
    this.#editor = editor;
    this.#field = new DecorationField(editor);
  }

  get extension(): Extension {
    return this.#field.extension;
  }

  /** Null removes the values. */
  async show(frame: CallFrame | null): Promise<void> {
    const request = ++this.#lastRequest;
    const doc = this.#editor.state?.doc;
    // The offsets belong to the document of the request, so a result for an older text would land
    // in the wrong places.
    const isWanted = () => request === this.#lastRequest && this.#editor.state?.doc === doc;
    const isOn = frame && moduleSetting<boolean>('inline-variable-values').get();
    const widgets = isOn ? await this.#compute(frame, isWanted) : null;
    if (isWanted()) {
      this.#field.set(widgets ?? Decoration.none);
    }
  }

  async #offsetOf(location: Location | null): Promise<number | null> {
    const uiLocation = location && (await DebuggerWorkspaceBinding.instance().rawLocationToUILocation(location));
    return uiLocation && this.#editor.shows(uiLocation) ? this.#editor.offsetOfRunning(uiLocation) : null;
  }

  async #compute(frame: CallFrame, isWanted: () => boolean): Promise<DecorationSet | null> {
    const [start, current] = await Promise.all([
      this.#offsetOf(frame.functionLocation()),
      this.#offsetOf(frame.location()),
    ]);
    // With a start at 200, a pause at 10200 is still handled, and one at 10201 is not.
    if (start === null || current === null || start >= current || current - start > LONGEST_FUNCTION) {
      return null;
    }
    // Parsing goes on in short slices with idle time in between, so a long file doesn't block the
    // page. An outdated request leaves the loop early.
    while (isWanted() && this.#isParsingUpTo(current)) {
      await new Promise(resolve => requestIdleCallback(resolve, {timeout: 100}));
    }
    const {state} = this.#editor;
    const occurrences = state && isWanted() ? getVariableNamesByLine(state, start, current, current) : [];
    if (!state || !occurrences.length) {
      return null;
    }
    const mappings = await computeScopeMappings(frame, location => this.#offsetOf(location));
    const lines = getVariableValuesByLine(mappings, occurrences);
    const widgets = [...lines].flatMap(([line, values]) => {
      // A value that the line above shows is not repeated.
      const pairs = [...values].filter(([name, value]) => lines.get(line - 1)?.get(name) !== value);
      const widget = new VariableValuesWidget(pairs.slice(0, MOST_VALUES_IN_LINE));
      // The map counts lines from 0 and the document from 1. The widget goes to the end of the
      // line.
      return pairs.length ? Decoration.widget({widget, side: 1}).range(state.doc.line(line + 1).to) : [];
    });
    return Decoration.set(widgets, true);
  }

  #isParsingUpTo(offset: number): boolean {
    const {state} = this.#editor;
    // Without a language there is never a tree, so the loop in #compute would not end if this case
    // counted as parsing.
    return Boolean(state?.facet(language) && !ensureSyntaxTree(state, offset, PARSE_BUDGET));
  }
}
