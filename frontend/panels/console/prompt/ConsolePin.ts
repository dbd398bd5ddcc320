/*
 * Keeps one live expression of the Console: an editor for its text, the latest value below it, and
 * the remote objects behind that value. Typed text becomes the committed expression when the
 * editor loses focus, and the pane then saves its pins. Each update evaluates the editor's text in
 * the execution context that is selected at that moment, and a result is shown only if no newer
 * evaluation has taken its place. If the value is a node, a click on the preview reveals it and
 * hovering highlights it. Disposal ends the highlight, drops a running evaluation and releases the
 * result.
 */
import {completionStatus} from '@codemirror/autocomplete';
import {javascriptLanguage} from '@codemirror/lang-javascript';
import {EditorState} from '@codemirror/state';
import {EditorView, keymap, placeholder} from '@codemirror/view';
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {type EvaluationResult, RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import * as Config from '#ui/components/text_editor/config.ts';
import * as JavaScript from '#ui/components/text_editor/javascript.ts';
import {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {JavaScriptREPL} from '#ui/legacy/components/object_ui/JavaScriptREPL.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {continueTyping} from '#ui/legacy/dom/typing.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {ConsolePinPane} from './ConsolePinPane.ts';

const UIStrings = {
  removeBlankExpression: 'Remove blank expression',
  /** @example {document.title} PH1 */
  removeExpressionS: 'Remove expression: {PH1}',
  liveExpressionEditor: 'Live expression editor',
  expression: 'Expression',
  evaluateAllowingSideEffects: 'Evaluate, allowing side effects',
  notAvailable: 'not available',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ConsolePin', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Limits an evaluation while the expression is being typed, in milliseconds. */
const TIMEOUT_WHILE_EDITED = 250;

/** One live expression: its editor, and its current value below. */
export class ConsolePin {
  readonly pinPane: ConsolePinPane;
  readonly focusOut: () => void;
  readonly pinElement = document.createElement('div');
  readonly editor: TextEditor;
  readonly deletePinIcon = new Button();
  readonly #previewElement: HTMLElement;
  /**
   * The text as of the last blur, trimmed. The editor's text may differ while the user types, and
   * Escape returns to this one.
   */
  committedExpression: string;
  /**
   * Owns remote objects until it is replaced or disposed of. Null means that there is nothing to
   * release.
   */
  lastResult: EvaluationResult | null = null;
  /**
   * Kept with the result because the user may select another context before the result is
   * released.
   */
  lastExecutionContext: ExecutionContext | null = null;
  lastNode: RemoteObject | null = null;
  #isHovered = false;
  /** The running evaluation. */
  #pending: {text: string; executionContext: ExecutionContext | null} | null = null;

  constructor(expression: string, pinPane: ConsolePinPane, focusOut: () => void) {
    // Has to be set first, since both the button's name and the editor's initial state are made
    // from it.
    this.committedExpression = expression;
    this.pinPane = pinPane;
    this.focusOut = focusOut;

    this.pinElement.className = 'console-pin';
    this.deletePinIcon.data = {variant: 'icon', iconName: 'cross', size: 'SMALL'};
    this.deletePinIcon.classList.add('close-button');
    this.deletePinIcon.setAttribute('jslog', `${VisualLogging.close().track({click: true})}`);
    this.deletePinIcon.addEventListener('click', () => this.pinPane.removePin(this));
    this.#nameDeleteButton();

    this.editor = new TextEditor(this.#createState());
    const nameElement = document.createElement('div');
    nameElement.className = 'console-pin-name';
    nameElement.append(this.editor);
    // The event bubbles, so the editor inside has already handled Escape when it is stopped here.
    // Elements further out don't see the key.
    nameElement.addEventListener('keydown', event => {
      if (event.key === 'Escape') {
        event.stopPropagation();
      }
    });

    this.#previewElement = document.createElement('div');
    this.#previewElement.className = 'console-pin-preview source-code';
    this.#previewElement.addEventListener('click', event => {
      if (this.lastNode) {
        event.stopPropagation();
        reveal(this.lastNode).catch(error => console.warn(error));
      }
    });
    this.#previewElement.addEventListener('mouseenter', () => this.setHovered(true));
    this.#previewElement.addEventListener('mouseleave', () => this.setHovered(false));
    this.pinElement.append(this.deletePinIcon, nameElement, this.#previewElement);
  }

  get expression(): string {
    return this.committedExpression;
  }

  get element(): HTMLElement {
    return this.pinElement;
  }

  focus(): void {
    this.editor.focus();
    continueTyping();
    this.editor.dispatch({selection: {anchor: this.editor.state.doc.length}});
  }

  /** While the pointer is over a preview of a node, the node is highlighted in the page. */
  setHovered(isHovered: boolean): void {
    if (isHovered === this.#isHovered) {
      return;
    }
    this.#isHovered = isHovered;
    if (this.lastNode && isHovered) {
      OverlayModel.highlightObjectAsDOMNode(this.lastNode);
    } else if (this.lastNode) {
      OverlayModel.hideDOMNodeHighlight();
    }
  }

  #createState(): EditorState {
    const leave = (): boolean => {
      this.focusOut();
      return true;
    };
    // The text is put back before the focus leaves. In the other order, the blur handler would
    // commit the edit that is being discarded.
    const takeBack = (): boolean => {
      this.#setText(this.committedExpression);
      return leave();
    };
    // Returning false while completions are open or pending leaves Tab to the other key bindings.
    // Otherwise Tab, with or without Shift, discards the edit just as Escape does.
    const leaveUnlessCompleting = ({state}: EditorView): boolean => completionStatus(state) === null && takeBack();
    return EditorState.create({
      doc: this.committedExpression,
      extensions: [
        EditorView.contentAttributes.of({'aria-label': i18nString(UIStrings.liveExpressionEditor)}),
        EditorView.lineWrapping,
        keymap.of([
          {key: 'Escape', run: takeBack},
          {key: 'Enter', run: leave},
          {key: 'Mod-Enter', run: leave},
          {key: 'Tab', run: leaveUnlessCompleting, shift: leaveUnlessCompleting},
        ]),
        EditorView.domEventHandlers({blur: () => this.#commit()}),
        placeholder(i18nString(UIStrings.expression)),
        javascriptLanguage,
        Runtime.queryParam('noJavaScriptCompletion') === 'true' ? [] : JavaScript.completion(),
        Config.showCompletionHint,
        Config.baseConfiguration(this.committedExpression),
        Config.closeBrackets.instance(),
        Config.autocompletion.instance(),
      ],
    });
  }

  /**
   * Writes the trimmed text back, so that the editor and the committed text are equal again and
   * updates no longer count as edited. For example, " a + 1 " becomes "a + 1" with the cursor at
   * 5.
   */
  #commit(): void {
    this.committedExpression = this.editor.state.doc.toString().trim();
    this.#setText(this.committedExpression);
    this.#nameDeleteButton();
    this.pinPane.savePins();
  }

  /**
   * The range refers to the old document, but the cursor to the new one. When "abc" is replaced by
   * "document", 0 to 3 is overwritten and the cursor lands at 8.
   */
  #setText(text: string): void {
    this.editor.dispatch({
      changes: {from: 0, to: this.editor.state.doc.length, insert: text},
      selection: {anchor: text.length},
    });
  }

  #nameDeleteButton(): void {
    const name = this.committedExpression
      ? i18nString(UIStrings.removeExpressionS, {PH1: this.committedExpression})
      : i18nString(UIStrings.removeBlankExpression);
    ARIAUtils.setLabel(this.deletePinIcon, name);
    Tooltip.install(this.deletePinIcon, name);
  }

  /**
   * Adds nothing if the evaluation gave no object. Once the menu has the object, the field is
   * null, so neither the next update nor the disposal passes it to release().
   */
  appendToContextMenu(menu: ContextMenu): void {
    if (this.lastResult && 'object' in this.lastResult && this.lastResult.object) {
      menu.appendApplicableItems(this.lastResult.object);
      // The object may still be in use, so the next evaluation releases it.
      this.lastResult = null;
    }
  }

  /** Evaluates the expression and shows the result. Does nothing while the same evaluation is still running. */
  async updatePreview(): Promise<void> {
    const text = Config.contentIncludingHint(this.editor.editor);
    const executionContext = Context.instance().flavor(ExecutionContext);
    if (this.#pending?.text === text && this.#pending.executionContext === executionContext) {
      return;
    }
    // Compared by identity, not by content. If the text goes from "a" to "ab" and back to "a", the
    // first evaluation still counts as outdated, although its text matches again.
    const evaluation = {text, executionContext};
    this.#pending = evaluation;
    // Unfinished text runs under restrictions: this flag is handed to the evaluation and also sets
    // the 250 ms timeout. Committed text has no timeout here, even while the pin has the focus.
    const isEdited = this.pinElement.hasFocus() && text !== this.committedExpression;
    const {preview, result} = await JavaScriptREPL.evaluateAndBuildPreview(
      text,
      isEdited,
      true,
      isEdited ? TIMEOUT_WHILE_EDITED : undefined,
      !this.pinElement.hasFocus(),
      'live-expression',
      true,
      true,
    );
    if (this.#pending !== evaluation) {
      // The expression was changed or removed meanwhile.
      release(result, executionContext);
      return;
    }
    this.#pending = null;
    // Must come before the two assignments, which overwrite the only references to the former
    // result and its context.
    release(this.lastResult, this.lastExecutionContext);
    this.lastResult = result;
    this.lastExecutionContext = executionContext;
    this.#showPreview(preview, result);
  }

  #showPreview(preview: DocumentFragment, result: EvaluationResult | null): void {
    const hasSideEffect = result !== null && RuntimeModel.isSideEffectFailure(result);
    if (hasSideEffect) {
      const element = document.createElement('span');
      element.textContent = '(…)';
      Tooltip.install(element, i18nString(UIStrings.evaluateAllowingSideEffects));
      preview.replaceChildren(element);
    } else if (!preview.textContent && !this.pinElement.hasFocus()) {
      // Removes elements without text before the notice is added. While the pin has the focus, an
      // empty preview stays blank instead.
      preview.replaceChildren();
      preview.createChild('span', 'object-value-unavailable').textContent = i18nString(UIStrings.notAvailable);
    }
    // Unchanged text keeps its elements, so that it can be selected.
    if (preview.textContent !== this.#previewElement.textContent) {
      Tooltip.install(this.#previewElement, hasSideEffect ? '' : preview.textContent);
      this.#previewElement.replaceChildren(preview);
    }
    const object = result && 'object' in result ? result.object : null;
    const node = object?.subtype === 'node' ? object : null;
    // A pointer that rests on the preview causes no new mouseenter, so the highlight is adjusted
    // here when the value changes.
    if (this.#isHovered && node) {
      OverlayModel.highlightObjectAsDOMNode(node);
    } else if (this.#isHovered && this.lastNode) {
      OverlayModel.hideDOMNodeHighlight();
    }
    // Assigned after the check above, which needs the former node to know whether a highlight must
    // be hidden. It is updated even if the text is unchanged, because two different nodes can look
    // alike and a click must reveal the current one.
    this.lastNode = node;
    const hasException = result !== null && 'exceptionDetails' in result && Boolean(result.exceptionDetails);
    // An evaluation that was stopped because of a side effect isn't marked as an error; it only
    // shows the placeholder.
    this.pinElement.classList.toggle('error-level', hasException && !hasSideEffect);
  }

  /** Releases the objects that the app keeps for this expression. */
  dispose(): void {
    // Hides a highlight that would otherwise remain in the page, as no mouseleave may follow.
    this.setHovered(false);
    // A running evaluation then finds that it is no longer the pending one, releases its own
    // result and shows nothing.
    this.#pending = null;
    release(this.lastResult, this.lastExecutionContext);
    this.lastResult = null;
  }
}

/**
 * Does nothing without a result or without a context, so callers can pass their fields unchecked.
 */
function release(result: EvaluationResult | null, executionContext: ExecutionContext | null): void {
  if (result) {
    executionContext?.runtimeModel.releaseEvaluationResult(result);
  }
}
